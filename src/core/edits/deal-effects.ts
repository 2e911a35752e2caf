/** What becomes of a clip's effects when parts are cut off it: each part takes those that it needs to look as before. */
import { clamp } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { DEFAULT_CANVAS } from '../clips/canvas.ts';
import { clipStart } from '../clips/clips.ts';
import { layerBounds, withinReach } from '../clips/placement.ts';
import { clipSpan, projectSeconds, SAME_TIME, type Span, timeRange } from '../clips/time-span.ts';
import { normalizeEffect } from '../effects/effects.ts';
import { wayOnCanvas } from '../effects/motion/effect-geometry.ts';
import { VISUAL_LIMITS } from '../effects/motion/extended-motion.ts';
import { carriedBy, heldMotions } from '../effects/motion/held-motion.ts';
import { effectAlone, effectPart } from '../effects/motion/motion-part.ts';
import { effectsForLayer } from '../effects/time-range.ts';
import type { EffectSegment, PresetId } from '../records/effects.ts';
import type { Layer, Project } from '../records/project.ts';
import { clipRanges } from './clip-shift.ts';
import { completePlacement } from './reframe.ts';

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
  const { fps } = { ...DEFAULT_CANVAS, ...project };
  const shown = effectsForLayer(clip, project.tracks)?.filter(({ enabled }) => enabled !== false) ?? [];
  const hidden = clipRanges(project, [clip]).filter((range) => !shown.includes(range));
  const held = parts.map(
    ({ start }) => new Map([shown, hidden].flatMap((ranges) => [...heldMotions(clip, ranges, start, fps)])),
  );
  for (const part of parts) carryAlong(project, part.clip, carriedBy(shown, part.start, fps));
  const frame = 1 / fps;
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
    const isBegun = whole.start < part.start - SAME_TIME;
    const before = shown.filter((other) => other !== range);
    const alone = isBegun ? effectAlone(clip, before, whole, fps) : range.effect;
    const effect = rest ?? (isCut ? clone(effectPart(clip, chain, whole, span, fps)) : alone);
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

/** Places a clip where motions have left it that it has no longer. */
function carryAlong(project: Project, clip: Layer, { move, zoom }: ReturnType<typeof carriedBy>): void {
  if (!move.x && !move.y && !zoom.x && !zoom.y) return;
  const { width, height } = { ...DEFAULT_CANVAS, ...project };
  const { focus } = clip;
  if (focus) {
    const { focusX = 0.5, focusY = 0.5 } = focus;
    const at = (place: number) => clamp(place, ...VISUAL_LIMITS.focusX);
    clip.focus = { ...focus, focusX: at(focusX + move.x / width), focusY: at(focusY + move.y / height) };
    return;
  }
  const placement = completePlacement(clip, { width, height });
  const box = layerBounds(clip, placement, { width, height });
  const grown = wayOnCanvas(placement, zoom.x * box.width, zoom.y * box.height);
  const centre = { x: placement.x + move.x + grown.x, y: placement.y + move.y + grown.y };
  clip.placement = { ...placement, ...withinReach(centre, { width, height }) };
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
