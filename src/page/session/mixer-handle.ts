/** What the page asks of the mixer that plays the preview's sound (sound/preview-mixer.ts). */
import type { Master } from '#core/records/project.ts';
import type { FxBar } from '#core/sound/audio-fx.ts';
import type { MeterReading } from '#core/sound/types.ts';

export interface MixerChange {
  /** Glides to the new value within some hundredths of a second; a jump would click while something plays. */
  smooth?: boolean;
}

export interface PreviewMixer {
  /** Null until the first clip is attached. */
  readonly context: AudioContext | null;
  has(clipId: string): boolean;
  /**
   * False when the page has no audio graph or refuses the element, which then sounds on its own. A clip can go on in another
   * element: the one before is heard until that plays.
   */
  attach(clipId: string, element: HTMLMediaElement, trackId: string | undefined): boolean;
  /** Each of two clips goes on in the other's element, with the level and the effects that are at work there. */
  exchange(clipId: string, otherId: string): void;
  /** A clip is silent until its first gain. */
  setGain(clipId: string, gain: number, change?: MixerChange): void;
  setPan(clipId: string, pan: number): void;
  /** Decibels, and −1 for left to 1 for right. Remembered for tracks that sound later. */
  setTrack(trackId: string, settings: { gain?: number | undefined; pan?: number | undefined }): void;
  /** The pitch on a clip's curve; null for a clip without one. */
  setPitch(clipId: string, semitones: number | null, change?: MixerChange): void;
  setFx(clipId: string, bars: readonly FxBar[] | null): void;
  /** The present time of what the bars' times count from, so that its effects begin and end on time. */
  setFxClock(clipId: string, clipTime: number): void;
  /** By how many seconds the clip's sound comes out late; its element has to run so far ahead. */
  delay(clipId: string): number;
  /** Seconds from the mixer's input to the ear, as far as the device tells. */
  readonly latency: number;
  detach(clipId: string): void;
  detachAll(): void;
  setMaster(settings?: Partial<Master>): void;
  /** About ten readings a second, to one listener. */
  onMeter(listener: (reading: MeterReading) => void): void;
  resetMeter(): void;
  readonly metering: boolean;
  /** Wakes the audio graph. The browser allows it in a click or a key press only. */
  resume(): void;
  /**
   * Nothing plays any more. The audio graph soon sleeps until `resume`: it would keep a processor busy, and every element that
   * has ever played in memory.
   */
  restSoon(): void;
  /** The audio graph was just made or woken and doesn't run yet, which takes it a moment: no attached element plays. */
  readonly waking: boolean;
  /** The mixer can't be used afterwards. */
  dispose(): void;
}
