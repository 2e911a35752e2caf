/** When a patch is seen: a comparison shows only some moments. */
import { isFiniteNumber, roundTo } from '../base/checks.ts';
import type { Span } from '../clips/time-span.ts';
import { sameJson } from '../document/edit-history.ts';
import { absoluteEffectRanges } from '../document/project-validation.ts';
import { holds } from '../effects/motion/hold.ts';
import type { StoredProject } from '../files/package.ts';
import type { Effect, EffectSegment } from '../records/effects.ts';
import type { Layer } from '../records/project.ts';
import { laidOverPreset } from './agent-effects.ts';
import { actingTimes, byId, effectRanges, seenDifferences, writtenOut } from './patch-summary.ts';
import { soundOnly } from './stored-documents.ts';

/** The times of the clips and effects that change, in order. None where the canvas or a whole track changes: that is seen everywhere. */
export function changedTimes(before: StoredProject, after: StoredProject): Span[] {
  // An empty list here doesn't mean that nothing changed, only that no stretch of time is better
  // to look at than another.
  if (!sameJson(seenEverywhere(before), seenEverywhere(after))) return [];
  // A span whose end is unknown carries NaN and is dropped here, as are empty ones. The order by
  // start is what lets the loop below join spans by looking at the last one only.
  const spans = [...clipTimes(before, after), ...effectTimes(before, after)]
    .filter(({ start, end }) => isFiniteNumber(start) && isFiniteNumber(end) && end > start)
    .sort((a, b) => a.start - b.start);
  const joined: Span[] = [];
  for (const { start, end } of spans) {
    const last = joined.at(-1);
    // Spans that touch are joined too: 0–10 and 10–12 become 0–12. The maximum keeps a long span
    // whole when a shorter one lies inside it.
    if (last && start <= last.end) last.end = Math.max(last.end, end);
    else joined.push({ start, end });
  }
  return joined;
}

/**
 * Only hidden tracks are listed, so renaming a track or adding a visible one doesn't count as a
 * change everywhere.
 */
const seenEverywhere = ({ width, height, tracks = [] }: StoredProject) => [
  ...[width, height],
  ...tracks.filter(({ visible }) => visible === false).map(({ id }) => id),
];

/**
 * Without a written end the span gets NaN, which changedTimes filters out.
 */
const spanOf = ({ timing }: Layer): Span => ({ start: timing?.start ?? 0, end: timing?.end ?? Number.NaN });

function clipTimes(before: StoredProject, after: StoredProject): Span[] {
  const [old, now] = [byId(before.layers), byId(after.layers)];
  return [...new Set([...old.keys(), ...now.keys()])].flatMap((id) => {
    // A side where the clip is missing or only heard drops out. With one side left, as for an
    // added or removed clip, its whole span counts; with none, nothing does.
    const sides = [old.get(id), now.get(id)].filter((clip) => clip && !soundOnly(clip)) as Layer[];
    const [was, is] = sides;
    if (!was || !is) return sides.map(spanOf);
    // A new name, for example, gives no path here, so the clip counts as unchanged.
    const paths = seenDifferences(was, is);
    if (!paths.length) return [];
    // Any change besides the end gives both spans, so a moved clip is seen where it was and where
    // it is now.
    const [a, b] = [spanOf(was), spanOf(is)];
    if (!paths.every((path) => path === 'timing.end')) return [a, b];
    // Only what is cut off or comes in addition looks otherwise.
    return [{ start: Math.min(a.end, b.end), end: Math.max(a.end, b.end) }];
  });
}

function effectTimes(before: StoredProject, after: StoredProject): Span[] {
  // Clips of both versions are needed, since an effect that went away with its clip still has to
  // find that clip.
  const clips = byId([...(before.layers ?? []), ...(after.layers ?? [])]);
  const [old, now] = [before, after].map((side) => effectRanges(absoluteEffectRanges(side))) as [
    ReturnType<typeof effectRanges>,
    ReturnType<typeof effectRanges>,
  ];
  return [...new Set([...old.keys(), ...now.keys()])].flatMap((id) => {
    const sides = [old.get(id), now.get(id)];
    // An added or removed effect has no range on one side, so the comparison finds a difference
    // there too.
    const [was, is] = sides.map((range) => range && writtenOut(range, clips));
    if (sameJson(was, is)) return [];
    return sides.flatMap((range) => {
      const clip = range && clips.get(range.clipId ?? '');
      if (!clip || soundOnly(clip)) return [];
      const { start, end } = actingTimes(range, clip);
      // A zoom from 41 to 42 on a clip that lasts until 50 gives 41–50, as the clip stays zoomed.
      // A blur that acts from 42 to 43 gives just that.
      return [{ start, end: staysSeen(range) ? spanOf(clip).end : (end ?? spanOf(clip).end) }];
    });
  });
}

/** Whether the clip goes on looking as the effect has left it. */
function staysSeen({ effect }: EffectSegment): boolean {
  // An effect that can't be laid over its preset throws. It then counts as one that leaves nothing
  // behind, so that the comparison still gets its times.
  try {
    return holds(laidOverPreset(effect) as Effect);
  } catch {
    return false;
  }
}

/** What to ask for where none of a comparison's frames lies at such a time. */
export function betterTimes(changed: readonly Span[], shown: readonly number[]): string | undefined {
  const [first] = changed;
  // The end itself is excluded: a frame at exactly 43.5 no longer shows a change that lasts until
  // 43.5.
  const isSeen = shown.some((time) => changed.some(({ start, end }) => time >= start && time < end));
  if (!first || isSeen) return undefined;
  const seconds = (time: number) => roundTo(time, 100);
  const times = changed.map(({ start, end }) => `${seconds(start)}–${seconds(end)} s`).slice(0, 5);
  // Up to five stretches are named, but the suggested range covers only the first.
  return `These frames show nothing of the change, which is seen at ${times.join(', ')}: compare again with --from ${seconds(first.start)} --to ${seconds(first.end)}.`;
}
