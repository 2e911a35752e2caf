/** What becomes of a clip's effects when parts are cut off it: each part takes those that it needs to look as before. */
import { clone } from '../../base/clone.ts';
import { normalizeEffect } from '../../effects/effects.ts';
import { heldMotions } from '../../effects/motion/held-motion.ts';
import { effectPart } from '../../effects/motion/motion-part.ts';
import { effectsForLayer } from '../../effects/time-range.ts';
import type { EffectSegment, PresetId } from '../../effects/types.ts';
import { clipStart } from '../clips.ts';
import { clipSpan, projectSeconds, SAME_TIME, type Span, timeRange } from '../time-span.ts';
import type { Layer, Project } from '../types.ts';
import { clipRanges } from './clip-shift.ts';

/** A part of a clip, as it is now, and the time that it had in the clip. One without length shows that moment as a still. */
export interface ClipPart extends Span {
  clip: Layer;
}

/** What a still takes of the effects that run at its moment. Loops would set it in motion. */
const ON_STILLS: ReadonlySet<PresetId> = new Set([
  ...(['zoom', 'rotate', 'move', 'frameZoom'] as const),
  ...(['blur', 'color', 'key', 'shapeStyle', 'light'] as const),
]);

/** Parts that lie where they were in the clip. */
export function partsInPlace(project: Project, ...clips: readonly Layer[]): ClipPart[] {
  return clips.map((clip) => ({ clip, ...clipSpan(clip, projectSeconds(project)) }));
}

/** Names the second and later pieces of a range; `others` lie in the same list. */
export type NamePiece = (range: EffectSegment, part: Layer, others: readonly EffectSegment[]) => string;

/**
 * Deals the effect ranges of a clip, in its own list and on lanes, to its parts in the order of time. An entrance stays
 * with the first one and an exit with the last one, as long as they were. The parts must already have their time.
 */
export function dealEffects(
  project: Project,
  clip: Layer,
  parts: readonly ClipPart[],
  nameOf: NamePiece = () => `effect-${crypto.randomUUID()}`,
): void {
  const shown = effectsForLayer(clip, project.tracks)?.filter(({ enabled }) => enabled !== false) ?? [];
  const hidden = clipRanges(project, [clip]).filter((range) => !shown.includes(range));
  const held = parts.map(
    ({ start }) => new Map([shown, hidden].flatMap((ranges) => [...heldMotions(ranges, start, project.fps)])),
  );
  const frame = 1 / project.fps;
  const pieces = (range: EffectSegment, part: ClipPart, index: number, others: readonly EffectSegment[]) => {
    // Documents that agents write may leave out both: then they are the clip's.
    const { start = parts[0]!.start } = range;
    const whole = { ...range, start, end: range.end ?? parts.at(-1)!.end };
    const rest = held[index]!.get(range);
    const isStill = part.end === part.start;
    const moment = { start: part.start, end: part.start + frame };
    const span = rest || isStill ? moment : shared(whole, part, parts);
    const isShown = rest || !isStill || isOnStill(whole, part.start);
    if (!isShown || span.end - span.start < frame - SAME_TIME) return [];
    // A clip that is only trimmed fits its motions into its new length.
    const isCut = !rest && parts.length > 1;
    const chain = shown.includes(range) ? shown : withHidden(shown, whole);
    const effect = rest ?? (isCut ? clone(effectPart(chain, whole, span, project.fps)) : range.effect);
    const way = clipStart(part.clip) - part.start;
    const time = isStill && !rest ? part.clip.timing! : timeRange(span.start + way, span.end + way);
    return [{ ...range, id: index ? nameOf(range, part.clip, others) : range.id, effect, ...time }];
  };

  const own = clip.effects;
  if (own) {
    parts.forEach((part, index) => {
      part.clip.effects = own.flatMap((range) => pieces(range, part, index, own));
    });
  }
  for (const lane of (project.tracks ?? []).flatMap((track) => track.effectTracks ?? [])) {
    const { effects } = lane;
    lane.effects = effects.flatMap((range) =>
      range.clipId === clip.id
        ? parts.flatMap((part, index) =>
            pieces(range, part, index, effects).map((piece) => ({ ...piece, clipId: part.clip.id })),
          )
        : [range],
    );
  }
}

/** The ranges after which a hidden one would play, and that one as if it were shown. */
function withHidden(shown: readonly EffectSegment[], hidden: EffectSegment): EffectSegment[] {
  const earlier = shown.filter(({ end }) => end !== null && end <= hidden.start + SAME_TIME);
  return [...earlier, { ...hidden, enabled: true }];
}

function isOnStill({ start, end, effect }: EffectSegment & Span, time: number): boolean {
  const { preset, repeat } = normalizeEffect(effect);
  return ON_STILLS.has(preset) && !repeat && start <= time + SAME_TIME && time < end - SAME_TIME;
}

/** The time that a range and a part share; none when it ends before it starts. */
function shared(
  { start, end, effect }: EffectSegment & Span,
  part: ClipPart,
  parts: readonly ClipPart[],
): Span {
  const { preset } = normalizeEffect(effect);
  if (preset === 'enter') {
    return {
      start: part.start,
      end: part === parts[0] ? Math.min(part.end, part.start + end - start) : part.start,
    };
  }
  if (preset === 'exit') {
    return {
      start: part === parts.at(-1) ? Math.max(part.start, part.end - end + start) : part.end,
      end: part.end,
    };
  }
  return { start: Math.max(start, part.start), end: Math.min(end, part.end) };
}
