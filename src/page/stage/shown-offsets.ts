/** The placement fields show where effects have carried the clip, so they follow when that changes. */
import { isAudioSource } from '#core/clips/playback.ts';
import { effectOffsets } from '../session/live-clips.ts';
import { syncControls } from '../session/refresh.ts';
import { active, session } from '../session/session.ts';
import { stagePreview } from './preview.ts';

/** Tells the offsets of one clip from those of others, and from those at another time. */
let shown = '';

function offsetKey(): string {
  const clip = active();
  const offsets = clip && stagePreview() && !isAudioSource(clip.src) ? effectOffsets(clip) : null;
  return clip ? clip.id + JSON.stringify(offsets) : '';
}

/** The fields have just been filled in. */
export function offsetsShown(): void {
  shown = offsetKey();
}

/** After a drawn frame. */
export function followOffsets(): void {
  const key = offsetKey();
  if (key === shown) return;
  shown = key;
  if (session.drag) return;
  // Rebuilding the inspector costs more than a frame of playback has.
  if (session.playing) session.panelRefreshPending = true;
  else queueMicrotask(syncControls);
}
