/**
 * One side cuts a clip while the other changes how it looks or sounds: the change reaches all parts. What is about time, as
 * a trim or a move, stays with the part that keeps the clip's id.
 */
import { clone } from '../base/clone.ts';
import { clipSpan, SAME_TIME } from '../clips/time-span.ts';
import type { EffectSegment, EffectTrack } from '../records/effects.ts';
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
/** What a clip, and its playback, have from the file. */
const OF_FILE: ReadonlySet<string> = new Set<keyof Layer>([
  ...(['src', 'originalSrc', 'assetId', 'dimensions', 'poster', 'alphaSelection', 'sprite'] as const),
]);
const FILE_FACTS: readonly (keyof VideoSettings)[] = ['duration', 'fps', 'hasAudio', 'alpha'];

/** Both sides, each with what the other one has changed since `base` also in the parts of the clips that it has cut. */
export function followCuts<Side extends Film>(base: Film, local: Side, remote: Side): [Side, Side] {
  const [mine, theirs] = withChangedParts(base, local, remote);
  const [others, own] = withChangedParts(base, theirs, mine);
  return [own, others];
}

function withChangedParts<Side extends Film>(base: Film, cut: Side, other: Side): [Side, Side] {
  const wholes = cutClips(base, cut);
  if (!wholes.size) return [cut, other];
  const sides: [Side, Side] = [clone(cut), clone(other)];
  const [parted, changing] = sides;
  const theirs = new Map(changing.layers.map((clip) => [clip.id, clip]));
  parted.layers = parted.layers.map((part) => {
    const whole = wholes.get(part.id);
    const changed = whole && theirs.get(whole.id);
    return changed ? unlessOther(theirs.get(part.id), part, withLooks(part, whole, changed)) : part;
  });
  changeRanges(base, parted, changing, wholes);
  return sides;
}

/**
 * Who has a part too has changed the first one alone. Only a save that comes twice, as its answer was lost, meets a part that
 * has followed already.
 */
function unlessOther<Item>(theirs: Item | undefined, part: Item, followed: Item): Item {
  return theirs && !projectEqual(theirs, followed) ? part : followed;
}

function withLooks(part: Layer, whole: Layer, changed: Layer): Layer {
  const copy = clone(part);
  const { video } = copy;
  // A part that lies behind the end of a new file goes on with the old one.
  const isInFile = video ? video.end <= (changed.video?.duration ?? 0) : !changed.video;
  const fields = Object.keys({ ...whole, ...changed });
  const looks = fields.filter((field) => !OWN.has(field) && (isInFile || !OF_FILE.has(field)));
  takeChanges(copy, whole, changed, looks);
  if (video) {
    takeChanges(video, whole.video, changed.video, isInFile ? [...HEARD, ...FILE_FACTS] : HEARD);
  }
  return copy;
}

/** Changes both sides: an effect that lies in a later part as a whole is no longer one of the first part's. */
function changeRanges(base: Film, cut: Film, other: Film, wholes: ReadonlyMap<string, Layer>): void {
  const before = rangesOf(base);
  const left = new Set(rangesOf(cut).map(keyOf));
  const theirs = new Map(rangesOf(other).map((range) => [keyOf(range), range]));
  const moved = new Map<EffectSegment, EffectSegment>();
  changeEach(cut, (piece) => {
    const clipId = wholes.get(piece.clipId ?? '')?.id;
    const range = clipId === undefined ? undefined : wholeRange(piece, before, clipId);
    const changed = range && theirs.get(keyOf(range));
    if (!changed) return piece;
    const { effect, enabled } = range;
    if (!left.has(keyOf(range)) && projectEqual({ ...changed, effect, enabled }, range))
      moved.set(changed, range);
    const copy = clone(piece);
    takeChanges(copy, range, changed, ['effect', 'enabled']);
    return unlessOther(theirs.get(keyOf(piece)), piece, copy);
  });
  changeEach(other, (range) => moved.get(range) ?? range);
}

/** The range that a piece was cut from: of those that are alike, the last one that had begun. */
function wholeRange(
  piece: EffectSegment,
  before: readonly EffectSegment[],
  id: string,
): EffectSegment | undefined {
  const alike = before.filter(({ clipId, effect }) => clipId === id && projectEqual(effect, piece.effect));
  const begun = alike.filter(({ start }) => start < piece.start + SAME_TIME);
  return begun.toSorted((a, b) => b.start - a.start)[0] ?? alike[0];
}

/** Of each part that was cut off a clip since `base`, that clip as it was. */
function cutClips(base: Film, cut: Film): Map<string, Layer> {
  const before = new Set(base.layers.map(({ id }) => id));
  const now = new Map(cut.layers.map((clip) => [clip.id, clip]));
  const wholes = new Map<string, Layer>();
  for (const part of cut.layers) {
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

const lanesOf = ({ tracks = [] }: Film): EffectTrack[] => tracks.flatMap((track) => track.effectTracks ?? []);
const rangesOf = (film: Film): EffectSegment[] => lanesOf(film).flatMap((lane) => lane.effects);
/** Ids of ranges are unique only within their lane. */
const keyOf = ({ id, clipId }: EffectSegment): string => `${id} ${clipId}`;

function changeEach(film: Film, change: (range: EffectSegment) => EffectSegment): void {
  for (const lane of lanesOf(film)) lane.effects = lane.effects.map(change);
}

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
