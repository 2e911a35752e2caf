/** What editors ask of the live document and of the page. */

import { isAudioSource } from '#core/clips/playback.ts';
import { nearestFrame, spansOverlap } from '#core/clips/time-span.ts';
import { normalizeProject } from '#core/document/project.ts';
import { wholeRange } from '#core/effects/motion/moment.ts';
import { chainAt, rotationStateAt, zoomScaleAt } from '#core/effects/motion/motion.ts';
import { effectsForLayer, withRange } from '#core/effects/time-range.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer, ProjectFont } from '#core/records/project.ts';
import { seekTo, setPlaying } from '../clock.ts';
import { commit } from '../history/history.ts';
import { snapshot } from '../history/snapshot.ts';
import { motionSegment } from '../live-clips.ts';
import { panels } from '../panels.ts';
import { draw, schedulePreview, syncControls } from '../refresh.ts';
import { selectAlone } from '../selection.ts';
import { clipById, findSegment, seenSpan } from '../selection-sets.ts';
import { active, sceneSeconds, session } from '../session.ts';

export function selectLamp(id: string): void {
  const clip = session.state.layers.find((other) => other.id === id);
  if (!clip) return;
  selectAlone(clip);
  setPlaying(false);
  syncControls();
  panels.inspector?.showTab('lamp');
  draw();
}

/** Throws, with nothing changed, when the document can't hold the font. */
export function addFont(font: ProjectFont): void {
  const fonts = [...(session.state.fonts ?? []), font];
  normalizeProject({ ...snapshot(), fonts });
  session.state.fonts = fonts;
  commit();
}

export function removeFont(id: string): void {
  const fonts = session.state.fonts?.filter((font) => font.id !== id);
  if (fonts?.length) session.state.fonts = fonts;
  else delete session.state.fonts;
  commit();
}

/** The preview leaves out the clip that is typed into: its overlay shows it. */
export function setInlineEditing(id: string | null): void {
  session.inlineTextId = id;
  schedulePreview();
}

/** A frame behind all effects. */
export const AFTER_ALL = Number.POSITIVE_INFINITY;

/**
 * The ranges of a clip that have their say before one of its own does: that starts from what they leave behind, also where they still run
 * when it begins.
 */
export function rangesBefore(
  clip: Layer,
  { id, effect }: Pick<EffectSegment, 'id' | 'effect'>,
): EffectSegment[] {
  const { tracks, durationInFrames, fps } = session.state;
  const all = effectsForLayer(clip, tracks) ?? [];
  const range = findSegment(id)?.seg;
  const ranges = (range ? withRange(all, range) : all).map(wholeRange);
  const chain = chainAt(ranges, effect.preset, AFTER_ALL, durationInFrames, fps).map((link) => link.range);
  return chain.slice(
    0,
    chain.findIndex((other) => other.id === id),
  );
}

function heldBefore<State>(
  range: Pick<EffectSegment, 'id' | 'clipId' | 'effect'> | null,
  stateAt: (...args: Parameters<typeof rotationStateAt>) => State,
): State {
  const clip = clipById(range?.clipId) ?? active();
  const { durationInFrames, fps } = session.state;
  return stateAt(clip && range ? rangesBefore(clip, range) : [], AFTER_ALL, durationInFrames, fps);
}

/** The size that the zooms before a range, by default the edited one, leave its clip with. */
export const heldZoom = (range: Parameters<typeof heldBefore>[0] = motionSegment()): number =>
  heldBefore(range, zoomScaleAt);

/** The degrees that the turns before a range, by default the edited one, leave its clip with. */
export const heldRotation = (range: Parameters<typeof heldBefore>[0] = motionSegment()): number =>
  heldBefore(range, rotationStateAt).angle;

/** Only still pictures of files can be cut into the cells of a sprite sheet. */
export function canSprite(clip: Layer): boolean {
  const { text, shape, group, video, lamp, focus, followContour, brushMask, src } = clip;
  const other = text || shape || group || video || lamp || focus || followContour || brushMask;
  return typeof src === 'string' && !other && !isAudioSource(src);
}

/** Shows the first frame of a clip. */
export function seekToClip(clip: Layer): void {
  seekTo(seenSpan(clip).start * session.state.fps);
}

/** The first and the last frame in which an effect is seen. That may be a part of its motion. */
export function seenFrames(range: EffectSegment): [first: number, last: number] {
  const { fps } = session.state;
  const whole = { start: range.start, end: range.end ?? sceneSeconds() };
  const clip = clipById(range.clipId) ?? active();
  const seen = clip ? seenSpan(clip) : whole;
  const isSeen = spansOverlap(whole, seen);
  const first = nearestFrame(isSeen ? Math.max(whole.start, seen.start) : whole.start, fps);
  const last = nearestFrame(isSeen ? Math.min(whole.end, seen.end) : whole.end, fps) - 1;
  return [first, Math.max(first, last)];
}

/** Shows the first or the last frame of a range. */
export function seekSide(range: EffectSegment, side: 'from' | 'to'): void {
  session.selectedId = range.clipId ?? session.selectedId;
  setPlaying(false);
  seekTo(seenFrames(range)[side === 'from' ? 0 : 1]);
}
