/** The playhead, and the clock that moves it while the project plays. */
import { isAudioSource } from '#core/clips/playback.ts';
import { nearestFrame } from '#core/clips/time-span.ts';
import { t } from '#core/language/i18n.ts';
import {
  operationPerformance,
  type PerformanceOverlay,
  previewPerformance,
} from '../kit/diagnostics/performance-overlay.ts';
import { listen, seenWindow } from '../kit/elements.ts';
import { outputFrames } from './output-range.ts';
import { panels } from './panels.ts';
import { draw, scheduleDraw, syncControls } from './refresh.ts';
import { playheadTime, seenFrame, session } from './session.ts';

/** The frames on which the playhead may stand. */
export function playheadBounds(): { min: number; max: number } {
  const last = session.state.durationInFrames - 1;
  // Who types into a text sees it, wherever it lies.
  if (session.inlineTextId !== null || !panels.transport?.locked()) return { min: 0, max: last };
  const { start, end } = outputFrames();
  const min = Math.max(0, start);
  // The end itself is included: there the stage shows that the frame is outside the output.
  return { min, max: Math.max(min, Math.min(last, end)) };
}

/** Moves the playhead, and stops playback. Many seeks within one display frame draw once. */
export function seekTo(frame: number): void {
  const { min, max } = playheadBounds();
  session.frame = Math.max(min, Math.min(max, nearestFrame(frame, 1)));
  if (session.playing) {
    setPlaying(false);
    return;
  }
  panels.timeline?.placePlayhead();
  panels.transport?.updateTime();
  panels.presentation?.syncBar();
  scheduleDraw();
}

/** The frame that the canvas shows: while stopped, the playhead kept inside the output range, unless somebody types there. */
export function shownFrame(): number {
  if (session.playing) return seenFrame();
  if (session.inlineTextId !== null) return session.frame;
  const { start, end } = outputFrames();
  return Math.max(start, Math.min(Math.max(start + 1, end) - 1, session.frame));
}

/** Whether the playhead stands where the output has no frame. */
export function isOutsideOutput(): boolean {
  const { start, end } = outputFrames();
  return session.frame < start || session.frame >= end;
}

export function setPlaying(on: boolean): void {
  const now = performance.now();
  if (on) panels.library?.takeStage();
  previewPerformance.ui(now, 0, on);
  queueMicrotask(() => panels.presentation?.syncBar());
  panels.media?.playbackChanged();
  if (on) {
    panels.sound?.resume();
    const { start, end } = outputFrames();
    if (session.frame < start || session.frame >= end - 1) session.frame = start;
  }
  session.playing = on;
  panels.transport?.showPlaying(on);
  session.last = now;
  draw();
  if (on) return;
  panels.sound?.mixer.restSoon();
  panels.files?.playbackStopped();
  if (session.panelRefreshPending) {
    session.panelRefreshPending = false;
    syncControls();
  }
}

/**
 * Turns the time since `session.last` into whole frames. The rest of a frame stays for the next time, so playback keeps
 * the project's rate whatever the display's. Tells whether the playhead moved.
 */
export function advance(now: number): boolean {
  const frameTime = 1000 / session.state.fps;
  // A whole frame stays one when its last binary digit is missing.
  const steps = Math.floor((now - session.last) / frameTime + 1e-6);
  if (steps <= 0) return false;
  const { start, end } = outputFrames();
  const after = Math.max(start + 1, end);
  const next = session.frame + steps;
  session.last += steps * frameTime;
  if (next < after) {
    session.frame = next;
  } else if (panels.transport?.loops() ?? true) {
    session.frame = start + ((next - start) % (after - start));
    panels.media?.playbackChanged();
  } else {
    session.frame = after - 1;
    setPlaying(false);
  }
  return true;
}

/** Whether a picture of the present frame is still loading. One that failed holds nothing up. */
export function picturesLoading(): boolean {
  const time = playheadTime();
  return session.state.layers.some((clip) => {
    if (clip.video || clip.visible === false || isAudioSource(clip.src)) return false;
    const { start, end } = clip.timing ?? { start: 0, end: null };
    if (time < start || (end !== null && time >= end)) return false;
    const image = session.views.get(clip.id)?.image;
    return image !== undefined && 'complete' in image && !image.complete;
  });
}

/** A busy page gets its animation frames late, stamped with when they were due. Milliseconds. */
const STALE_STAMP = 8;

let overlay: PerformanceOverlay | null = null;
let lastTick: number | null = null;
let density = 0;

/** Milliseconds between two passes of the clock on a page that isn't seen. */
const HIDDEN_PASS = 16;
let stopHiddenPasses = () => {};

/** Starts the page's only perpetual loop. */
export function startClock(profile: PerformanceOverlay | null = null): void {
  overlay = profile;
  density = globalThis.devicePixelRatio || 1;
  requestAnimationFrame(tick);
  listen(document, 'visibilitychange', playHidden);
}

/**
 * A hidden page gets no animation frames. Its sounds would play on past their cuts and the output's end, and the playhead would
 * stand in a timeline that is seen in a window of its own.
 */
function playHidden(): void {
  stopHiddenPasses();
  if (!document.hidden) return;
  const win = seenWindow();
  const timer = win.setInterval(() => session.playing && play(performance.now()), HIDDEN_PASS);
  stopHiddenPasses = () => win.clearInterval(timer);
}

/** One pass of a playback. Tells whether a frame was drawn. */
function play(time: number): boolean {
  const held = panels.media?.waiting || picturesLoading();
  panels.transport?.showHeld(held);
  // Held time never becomes frames, so the clips start together.
  if (held) session.last = time;
  const moved = !held && advance(time);
  // The output's end has stopped it, and is drawn.
  if (!session.playing) return true;
  const isDue = (panels.stage?.passTime(time) ?? moved) || held;
  if (isDue) draw();
  else if (moved) panels.stage?.playOn();
  return isDue;
}

/** One pass of the clock, in every animation frame. While stopped it draws nothing. */
function tick(now: number): void {
  const ratio = globalThis.devicePixelRatio || 1;
  if (ratio !== density) panels.window?.notifyResize();
  density = ratio;
  if (lastTick !== null) operationPerformance.record('uiFrameInterval', now - lastTick);
  lastTick = now;
  const began = performance.now();
  const time = Math.max(now, began - STALE_STAMP);

  const isDrawn = session.playing && play(time);
  const cost = performance.now() - began;
  // Films go on meanwhile: an animation frame later they would be ahead of everything else in the picture.
  if (isDrawn) panels.stage?.flushPreview();
  previewPerformance.ui(now, cost, session.playing);
  overlay?.(now, cost, session.playing);
  requestAnimationFrame(tick);
}

/** The length of the export, counted as the exporter counts it. */
export function outputLengthText(): string {
  const { start, end } = outputFrames();
  const frames = Math.max(1, end - start);
  const total = frames / session.state.fps;
  const hours = Math.floor(total / 3600);
  const minutes = Math.floor((total % 3600) / 60);
  const text = [
    hours ? t('{0}시간 ', hours) : '',
    hours || minutes ? t('{0}분 ', minutes) : '',
    t('{0}초', Number((total % 60).toFixed(2))),
  ].join('');
  return t('출력 영상 길이 {0} ({1}프레임)', text, frames);
}
