/** What a clip has on the stage: its box, its media element and what is known of that element. */

export type MediaElement = HTMLImageElement | HTMLVideoElement | HTMLAudioElement;

/** One displacement step of a clip's warp filter, used where there is no GPU preview. */
export interface WarpStage {
  map: SVGFEImageElement;
  displacement: SVGFEDisplacementMapElement;
  /** The displacement map that is shown now. */
  key: string;
  scale: number;
}

/**
 * Made anew by every `rebuild`; the media element stays while its source does. Times are milliseconds of the
 * page's clock unless they say otherwise.
 */
export interface StageView {
  box: HTMLDivElement;
  image: MediaElement;
  /** The address that the element is to play, or nothing. A film or sound gets it when it is first needed. */
  mediaSrc: string;
  filter: SVGFilterElement;

  // Owned by stage/draw.ts: what was drawn last.
  boxStyle: string | null;
  stages: WarpStage[];
  key: string;
  regionKey: string;
  shapeRasterKey: string;

  // Owned by the media synchronisation.
  /** A muted copy of a video that seeks fast, shown while the playhead is dragged. */
  proxy: HTMLVideoElement | null;
  /** The proxy has been where the playhead is. */
  framed?: boolean;
  /** The element's time, in seconds, that matches the playhead. */
  target?: number;
  moved: number;
  /** Timers of redraws after the playhead came to rest. */
  settle: number;
  rest?: number;
  metaWait?: boolean;
  /** The target that the paused element was last sent to. */
  parkedAt?: number | null;
  /** Of a clip that repeats: the element that plays the next pass, and the time that it was last sent to. */
  nextPass?: { media: HTMLMediaElement; parkedAt: number | null } | undefined;
  /** Timer of the start of a clip, or of its next pass, that is about to begin. */
  cue?: number;
  startedAt: number;
  playAt: number;
  waitingAt: number;
  lastSeek: number;
  seekCost?: number;
  startSeeked: boolean;
  wasPlaying: boolean;
  playPending?: boolean;
  /** The element's time, in seconds, at the frame before. */
  lastTime?: number | undefined;
  /** By which part of its speed the element runs faster, to get level with the others. */
  pace?: number;
  /** Seconds of media time that the element runs ahead to make up for the pitch processor's delay. */
  ahead: number;
}
