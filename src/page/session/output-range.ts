/** The output range: the part of the timeline that an export renders. */
import { MAX_SECONDS } from '#core/base/limits.ts';
import { nearestFrame } from '#core/clips/time-span.ts';
import { t } from '#core/language/i18n.ts';
import type { Output } from '#core/records/project.ts';
import { draw, syncControls } from './refresh.ts';
import { sceneSeconds, session } from './session.ts';
import { status } from './status.ts';
import { formatTime } from './time-format.ts';

/** The part of the timeline that is rendered, in seconds. */
export function outputRange(): Output {
  const { output, fps } = session.state;
  const seconds = sceneSeconds();
  return {
    start: Math.min(output?.start ?? 0, seconds - 1 / fps),
    end: Math.min(output?.end ?? seconds, seconds),
  };
}

/** The output range in whole frames. Its last frame is `end` − 1, but one frame is shown in any case. */
export function outputFrames(): { start: number; end: number } {
  const { start, end } = outputRange();
  const { fps } = session.state;
  return { start: nearestFrame(start, fps), end: nearestFrame(end, fps) };
}

export interface OutputOptions {
  /** Says nothing, as while a flag is dragged. */
  quiet?: boolean;
  /** An edge set beyond the other one pushes that on, instead of stopping before it. */
  release?: boolean;
}

/** Sets one or both ends, in seconds. Tells whether anything changed; the caller commits. */
export function setOutput(
  patch: Partial<Output>,
  { quiet = false, release = false }: OutputOptions = {},
): boolean {
  const { state } = session;
  const next = changedRange(patch, release);
  const { output } = state;
  if (output && output.start === next.start && output.end === next.end) return false;
  state.output = next;
  state.durationInFrames = Math.max(state.durationInFrames, Math.round(next.end * state.fps));
  if (!quiet) {
    const { start, end } = next;
    status(t('출력 구간 {0} ~ {1} ({2})', formatTime(start), formatTime(end), formatTime(end - start)));
  }
  syncControls();
  draw();
  return true;
}

function changedRange(patch: Partial<Output>, release: boolean): Output {
  const { fps, durationInFrames } = session.state;
  const last = Math.floor(MAX_SECONDS * fps);
  const now = outputFrames();
  let start = patch.start === undefined ? now.start : nearestFrame(patch.start, fps);
  let end = patch.end === undefined ? now.end : nearestFrame(patch.end, fps);
  if (release) {
    if (patch.start !== undefined && start >= now.end) {
      end = Math.min(last, Math.max(start + fps, durationInFrames));
    }
    if (patch.end !== undefined && end <= now.start) start = 0;
  }
  if (patch.start !== undefined) start = Math.max(0, Math.min(start, end - 1));
  if (patch.end !== undefined) end = Math.min(last, Math.max(end, start + 1));
  if (patch.start !== undefined && start >= end) end = Math.min(last, start + 1);
  return { start: start / fps, end: end / fps };
}
