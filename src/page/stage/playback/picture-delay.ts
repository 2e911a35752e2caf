/**
 * Sound needs time from the mixer to the ear: a frame or so with speakers, six and more with wireless headphones. A film
 * can't be played ahead of its own sound, so the stage is late instead. Elements, fades and cuts go by `session.frame`;
 * each frame then waits here, with the pictures that its films had, until its sound is heard.
 */
import { panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';

// Milliseconds.
/** A frame that is due waits for an animation frame, and is on the screen one after that. */
const TO_SCREEN = 25;
const LONGEST = 400;

/** The pictures are not copies: their decoder lacks them for as long as they wait. */
const MOST_FRAMES = 10;
/** Seconds by which an element is aimed past the beginning of its picture, at most. */
const SAME_PICTURE = 0.002;

interface WaitingFrame {
  frame: number;
  /** When it began for the elements, on the page's clock. */
  at: number;
  /** By clip id. */
  pictures?: Map<string, VideoFrame>;
}

/** The first is on the stage. Empty while stopped. */
const line: WaitingFrame[] = [];

function delay(): number {
  // Without the GPU the elements themselves are seen.
  if (!panels.stage?.hasGpu || typeof VideoFrame !== 'function') return 0;
  const latency = (panels.sound?.mixer.latency ?? 0) * 1000;
  return Math.max(0, Math.min(LONGEST, latency - TO_SCREEN));
}

function dropFirst(): void {
  for (const picture of line.shift()?.pictures?.values() ?? []) picture.close();
}

/** In each animation frame of a playback. Tells whether the stage has another frame to show. */
export function passTime(now: number): boolean {
  const { frame, last } = session;
  const frameTime = 1000 / session.state.fps;
  const [shown, newest] = [line[0], line.at(-1)];
  // A clock that is held stays on its frame, while the films' pictures may still change.
  const isHeldAnew = panels.media?.waiting && newest && last - newest.at >= frameTime;
  if (frame !== newest?.frame || isHeldAnew) line.push({ frame, at: last });
  else if (newest !== shown && newest.pictures) renewPictures(newest.pictures);

  const late = delay();
  // Where frames were dropped, the nearer of those around the gap is shown.
  const isOver = () => !late || now - late >= (line[0]!.at + frameTime + line[1]!.at) / 2;
  while (line.length > MOST_FRAMES || (line.length > 1 && isOver())) dropFirst();
  session.heardFrame = line[0]!.frame;
  return line[0] !== shown;
}

/** Once the elements were brought to the playhead: keeps what the films show there. */
export function keepPictures(): void {
  if (!session.playing) {
    while (line.length) dropFirst();
    session.heardFrame = null;
    return;
  }
  const newest = line.at(-1);
  if (!newest || newest.pictures || !delay()) return;
  newest.pictures = new Map();
  for (const [id, { image }] of session.views) {
    if (!('videoWidth' in image) || !image.hasAttribute('src')) continue;
    // One that seeks stays on its last picture.
    const picture = (!image.seeking && pictureOf(image)) || line.at(-2)?.pictures?.get(id)?.clone();
    if (picture) newest.pictures.set(id, picture);
  }
}

/** At the very beginning of a frame a film may still show the one before. While the frame waits, there is time for another look. */
function renewPictures(pictures: Map<string, VideoFrame>): void {
  for (const [id, kept] of pictures) {
    const view = session.views.get(id);
    if (!view?.wasPlaying || kept.timestamp / 1e6 > (view.target ?? 0) - SAME_PICTURE) continue;
    const film = view.image as HTMLVideoElement;
    const picture = !film.seeking && pictureOf(film);
    if (!picture) continue;
    kept.close();
    pictures.set(id, picture);
  }
}

function pictureOf(film: HTMLVideoElement): VideoFrame | undefined {
  try {
    const picture = new VideoFrame(film);
    // Older browsers don't turn the pictures of a film that was shot upright.
    if (picture.displayWidth > picture.displayHeight === film.videoWidth > film.videoHeight) return picture;
    picture.close();
  } catch {
    // It has none yet.
  }
  return undefined;
}

/** What a clip's film showed at the frame that is on the stage. */
export function delayedPicture(clipId: string): VideoFrame | undefined {
  return line[0]?.pictures?.get(clipId);
}
