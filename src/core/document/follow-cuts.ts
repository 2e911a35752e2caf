/**
 * One side cuts a clip while the other changes how it looks or sounds: the change reaches all parts. What is about time, as
 * a trim or a move, stays with the part that keeps the clip's id.
 */
import { clone } from '../base/clone.ts';
import { clipSpan, SAME_TIME } from '../clips/time-span.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Layer, Track, VideoSettings } from '../records/project.ts';
import { mergeProject, projectEqual } from './project-merge.ts';

interface Film {
  layers: Layer[];
  tracks?: Track[];
}

/** What a part has of its own: its name, its time and its place in the document. */
const OWN: ReadonlySet<string> = new Set<keyof Layer>([
  ...(['id', 'name', 'nameCustom', 'autoName', 'timing', 'motion', 'video', 'transitionIn'] as const),
  ...(['effect', 'effects', 'followContour', 'trackId', 'groupId', 'sceneId', 'sceneOverflow'] as const),
  ...(['groupSpeed', 'groupOrigin', 'groupTrimmed'] as const),
]);
const HEARD: readonly (keyof VideoSettings)[] = ['volume', 'muted', 'pan', 'pitch'];

/** The side that cut, with what the other one has changed since `base` in the parts too. */
export function withChangedParts<Side extends Film>(base: Film, cut: Side, other: Film): Side {
  const theirs = new Map(other.layers.map((clip) => [clip.id, clip]));
  // Who has a part too has changed the first one alone.
  const parts = cut.layers.filter(({ id }) => !theirs.has(id));
  const wholes = cutClips(base, cut, parts);
  if (!wholes.size) return cut;
  const copy = clone(cut);
  for (const part of copy.layers) {
    const whole = wholes.get(part.id);
    const changed = whole && theirs.get(whole.id);
    if (!changed) continue;
    const looks = Object.keys({ ...whole, ...changed }).filter((field) => !OWN.has(field));
    takeChanges(part, whole, changed, looks);
    if (part.video) takeChanges(part.video, whole.video, changed.video, HEARD);
  }
  const [before, now] = [rangesOf(base), new Map(rangesOf(other).map((range) => [range.id, range]))];
  for (const piece of rangesOf(copy)) {
    const clipId = wholes.get(piece.clipId ?? '')?.id;
    const whole = before.find((range) => range.clipId === clipId && projectEqual(range.effect, piece.effect));
    const changed = clipId !== undefined && whole && now.get(whole.id);
    if (changed) takeChanges(piece, whole, changed, ['effect', 'enabled']);
  }
  return copy;
}

/** Of each part that was cut off a clip since `base`, that clip as it was. */
function cutClips(base: Film, cut: Film, parts: readonly Layer[]): Map<string, Layer> {
  const before = new Set(base.layers.map(({ id }) => id));
  const now = new Map(cut.layers.map((clip) => [clip.id, clip]));
  const wholes = new Map<string, Layer>();
  for (const part of parts) {
    if (before.has(part.id)) continue;
    // A group comes before its members, which it holds whole.
    const group = part.groupId && wholes.get(part.groupId);
    const isPart = (clip: Layer) =>
      part.src === clip.src &&
      (group
        ? clip.groupId === group.id && projectEqual(part.timing, clip.timing)
        : clip.groupId === part.groupId && clip.trackId === part.trackId && liesBehind(part, clip, now));
    const whole = base.layers.find(isPart);
    if (whole) wholes.set(part.id, whole);
  }
  return wholes;
}

/** Whether a part has time that the clip had, and that its first part has no more. */
function liesBehind(part: Layer, whole: Layer, now: ReadonlyMap<string, Layer>): boolean {
  const first = now.get(whole.id);
  if (!first) return false;
  const [own, old, left] = [part, whole, first].map((clip) => clipSpan(clip, Infinity));
  return own!.start >= left!.end - SAME_TIME && own!.end <= old!.end + SAME_TIME;
}

const rangesOf = ({ tracks = [] }: Film): EffectSegment[] =>
  tracks.flatMap((track) => (track.effectTracks ?? []).flatMap((lane) => lane.effects));

/** Takes what changed of some fields, where the part itself hasn't been changed since. */
function takeChanges(
  part: object,
  whole: object = {},
  changed: object = {},
  fields: readonly string[],
): void {
  for (const field of fields) {
    const [old, mine, next] = [whole, part, changed].map((record): unknown => Reflect.get(record, field));
    if (projectEqual(old, next)) continue;
    const { project: value } = mergeProject(old, mine, next);
    if (value === undefined) Reflect.deleteProperty(part, field);
    else Reflect.set(part, field, value);
  }
}
