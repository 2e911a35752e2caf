/** Makes cuts of one side in another copy of the project. */
import { definedOnly } from '../../base/clone.ts';
import { listsBy } from '../../base/lists-by.ts';
import { clipEnd, clipStart, clipTrackId } from '../../clips/clips.ts';
import { clipContent, contentStart, partAt } from '../../clips/content.ts';
import { withProjectIndex } from '../../clips/project-index.ts';
import { frameTime, projectSeconds, SAME_TIME, timeRange } from '../../clips/time-span.ts';
import { groupDescendants, isGroup } from '../../document/group-model.ts';
import { cutSharing } from '../../edits/clip-cuts.ts';
import { dealEffects, partsInPlace } from '../../edits/deal-effects.ts';
import { followSplit } from '../../edits/follow-split.ts';
import { fitGroups } from '../../edits/groups/fit-groups.ts';
import { splitGroup } from '../../edits/groups/group-edit.ts';
import { partName, renamedPart } from '../../edits/part-names.ts';
import { removeClips } from '../../edits/remove-clips.ts';
import { cutWithStill, shiftClip, shiftClips } from '../../edits/ripple.ts';
import type { Layer, Project } from '../../records/project.ts';
import { seamsOf } from '../groups/group-lengths.ts';
import { lanesOf, timedCopy } from '../sides.ts';
import { type Cut, familyOf, isHeld, partsAt, partsOf } from './cuts-since.ts';

/** Returns those that have to wait for others. */
export function makeCuts(project: Project, cuts: readonly Cut[], trimmed: Set<string>): Cut[] {
  const plain = new Set(plainCuts(project, cuts));
  if (plain.size) cutByPieces(project, [...plain], trimmed);
  return cuts.filter((cut) => !plain.has(cut) && !makeCut(project, cut, trimmed));
}

/** Those that change nothing but the part of a clip in which they lie. */
function plainCuts({ layers }: Project, cuts: readonly Cut[]): Cut[] {
  if (!cuts.length) return [];
  const families = listsBy(layers, familyOf);
  /** What takes over from another clip, or follows its outline, with that. */
  const bound = new Set(
    layers.flatMap(({ id, transitionIn, followContour }) => [
      ...(transitionIn ? [id, transitionIn.from] : []),
      ...(followContour ? [followContour.sourceId] : []),
    ]),
  );
  const areGroupsCut = cuts.some(({ isGroup }) => isGroup);
  const isAlone = ({ id, groupId }: Layer) => !bound.has(id) && !(groupId && areGroupsCut);
  const isPlain = ({ still, pause, freeze, isGroup }: Cut) =>
    !still && !pause && freeze === undefined && !isGroup;
  return [...listsBy(cuts, ({ whole }) => whole)].flatMap(([whole, own]) => {
    const family = families.get(whole) ?? [];
    return family.every(isAlone) && !family.every(isHeld) && own.every(isPlain) ? own : [];
  });
}

/** Somebody may have cut a thousand pauses out of a film: nobody looks through all its parts for each. */
function cutByPieces(project: Project, cuts: readonly Cut[], trimmed: Set<string>): void {
  const { layers } = project;
  const ids = new Set(layers.map(({ id }) => id));
  const families = listsBy(
    layers.filter((clip) => !isHeld(clip)),
    familyOf,
  );
  /** Those that begin later than they were cut, or may do so. */
  const isLate = (clip: Layer) => clip.id === familyOf(clip) || clip.partOf!.from < contentStart(clip);
  const late = listsBy([...families.values()].flat().filter(isLate), familyOf);
  const pieceFor = (cut: Cut): Layer => {
    const near = partsAt(project, cut.whole, cut.from).filter((clip) => !isHeld(clip));
    return (
      pieceIn(project, near, cut) ?? restIn(late.get(cut.whole) ?? [], cut) ?? families.get(cut.whole)![0]!
    );
  };
  // Only those may get another id meanwhile.
  const isMissing = ({ whole, part }: Cut) =>
    !ids.has(part) || late.get(whole)?.some(({ id }) => id === part);
  const missing = cuts.filter(isMissing);
  const pieces = withProjectIndex(() => missing.map(pieceFor));
  const parted = new Map<Layer, { alone: Project; parts: Layer[] }>();
  for (const [index, cut] of missing.entries()) {
    if (ids.has(cut.part)) continue;
    const piece = pieces[index]!;
    if (!parted.has(piece)) parted.set(piece, { alone: { ...project, layers: [piece] }, parts: [] });
    const { alone, parts } = parted.get(piece)!;
    const first = alone.layers[0]!;
    ids.add(cut.part);
    if (shows(alone, first, cut.from)) {
      cutPiece(alone, first, cut);
      parts.push(...alone.layers.splice(1));
      continue;
    }
    // Trimmed to what lies behind the cut, it gets another id.
    ids.delete(first.id);
    makeCut(alone, cut, trimmed);
    ids.add(first.id);
  }
  project.layers = layers.flatMap((clip) => {
    const own = parted.get(clip);
    return own ? [...own.alone.layers, ...own.parts.reverse()] : clip;
  });
}

/** Tells whether the copy has the cut now, or can't have it. Groups grow over what a pause in it makes later. */
export function makeCut(project: Project, cut: Cut, trimmed: Set<string>): boolean {
  const isLater = cut.pause && cut.leftIn !== project && project.layers.some(isGroup);
  const before = isLater ? project.layers.map(timedCopy) : undefined;
  const isDone = cutOrTrimmed(project, cut, trimmed);
  if (before) fitGroups(project, before, projectSeconds(project), seamsOf(project));
  return isDone;
}

function cutOrTrimmed(project: Project, cut: Cut, trimmed: Set<string>): boolean {
  const { whole, part, still } = cut;
  // Who has frozen a film may have deleted the rest of it since.
  if (project.layers.some(({ id }) => id === part || id === still?.id)) return true;
  const family = partsOf(project, whole);
  if (!family.length) return false;
  const pieces = family.filter((clip) => clip.video?.freeze === cut.freeze);
  // One side may have made the still that it has cut.
  if (!pieces.length && cut.freeze !== undefined) return false;
  if (cut.isGroup) growOver(project, inOrder(pieces), cut);
  const piece = pieceIn(project, pieces, cut);
  if (!piece) {
    const rest = restIn(pieces, cut);
    trimmed.add(rest?.id ?? part);
    makePause(project, cut);
    if (rest && isGroup(rest)) becomeSecondHalf(project, rest, cut, trimmed);
    else if (rest) becomePart(project, rest, cut);
    if (still) trimmed.add(still.id);
    return true;
  }
  cutPiece(project, piece, cut);
  return true;
}

function cutPiece(project: Project, piece: Layer, cut: Cut): void {
  const { part, from } = cut;
  const seconds = projectSeconds(project);
  const content = clipContent(piece, seconds);
  const time = (piece.timing?.start ?? 0) + (from - content.start) / content.rate;
  // What lasts as long as the project does so behind the cut.
  const isOpen = piece.timing?.end === null;
  if (isOpen) piece.timing = timeRange(clipStart(piece), seconds);
  try {
    // At another speed it may lie between two frames.
    const frame = frameTime(time, project.fps);
    cutAt(project, piece, Math.abs(frame - time) < SAME_TIME ? frame : time, cut);
    const [first, next] = [piece.id, part].map((id) => project.layers.find((clip) => clip.id === id)!);
    for (const [field, name] of Object.entries(cut.names)) {
      if (name === undefined) Reflect.deleteProperty(next!, field);
      else Reflect.set(next!, field, name);
    }
    joinAt(first!, next!, from);
    if (isOpen) next!.timing = timeRange(clipStart(next!), null);
  } catch {
    // It has become too short to be cut.
    if (isOpen) piece.timing = timeRange(clipStart(piece), null);
  }
}

/** Whether a clip shows what lies before and behind a moment of its content. */
const shows = (project: Project, clip: Layer, moment: number): boolean =>
  moment > contentStart(clip) + SAME_TIME &&
  moment < clipContent(clip, projectSeconds(project)).end - SAME_TIME;

/** What shows the moment of a cut. Drawn out, an earlier part may do so, too, by now. */
function pieceIn(project: Project, pieces: readonly Layer[], { piece, from }: Cut): Layer | undefined {
  const shown = inOrder(pieces.filter((clip) => shows(project, clip, from)));
  return shown.find(({ id }) => id === piece) ?? shown[0];
}

/** Trimmed to what lies behind a cut, a clip is its second part. */
function restIn(pieces: readonly Layer[], { whole, from }: Cut): Layer | undefined {
  const isRest = (clip: Layer) =>
    (clip.id === whole || clip.partOf!.from < from - SAME_TIME) && contentStart(clip) >= from - SAME_TIME;
  return inOrder(pieces.filter(isRest))[0];
}

/** Sums have rounding errors, and would look like a change of whoever has made the cut. */
function joinAt({ video: shown }: Layer, { partOf, video }: Layer, from: number): void {
  if (partOf) partOf.from = from;
  if (!shown || !video || video.freeze !== undefined) return;
  shown.end = video.start = from;
}

/**
 * A group may have been cut where it had grown before, or where the other side's has got shorter with its clips. What that has cut off
 * itself stays away.
 */
function growOver(project: Project, parts: readonly Layer[], { from, shown }: Cut): void {
  const seconds = projectSeconds(project);
  const [first, last] = [parts[0]!, parts.at(-1)!];
  const [{ start, rate }, { end }] = [clipContent(first, seconds), clipContent(last, seconds)];
  if (end < from + SAME_TIME) {
    if (!last.groupTrimmed) last.timing!.end = clipEnd(last, seconds) + (shown.end - end) / rate;
  } else if (start > from - SAME_TIME && !first.groupTrimmed)
    first.timing!.start -= (start - shown.start) / rate;
}

/** What a group holds is called otherwise in its second half. So the group is cut where it would be if it weren't trimmed. */
function becomeSecondHalf(project: Project, group: Layer, cut: Cut, trimmed: Set<string>): void {
  const { start, rate } = clipContent(group, projectSeconds(project));
  const begin = clipStart(group);
  const time = begin - (start - cut.from) / rate;
  group.timing = { ...group.timing!, start: time - 1 };
  splitGroup(project, group.id, time, { partId: cut.part, mayLeaveScenes: true });
  for (const { id } of groupDescendants(project, group.id)) trimmed.add(id);
  removeClips(project, [group.id]);
  const part = project.layers.find(({ id }) => id === cut.part)!;
  part.timing = timeRange(begin, part.timing!.end);
  part.partOf!.from = cut.from;
  if (group.transitionIn) part.transitionIn = group.transitionIn;
}

function becomePart(project: Project, clip: Layer, { whole, part, from }: Cut): void {
  renameClip(project, clip.id, part);
  // All that was cut off it goes on being a part of the whole.
  for (const other of project.layers)
    if (other.partOf?.clip === part) other.partOf = { ...other.partOf, clip: whole };
  clip.partOf = { clip: whole, from: clip.video ? from : contentStart(clip) };
  for (const range of lanesOf(project).flatMap((lane) => lane.effects)) {
    if (range.clipId === part) range.id = partName(part, range.id);
  }
}

/** What lies behind a pause in a clip goes on later, wherever its parts lie. Returns how long it is. */
function makePause(project: Project, cut: Cut): number {
  const { whole, from, leftIn, pause } = cut;
  if (!pause || leftIn === project) return 0;
  const later = partsOf(project, whole).filter((clip) => contentStart(clip) >= from - SAME_TIME);
  shiftClips(
    project,
    later.map((clip) => ({ clip, delta: pause })),
  );
  return pause;
}

/** In the order of their content, whatever lies in front. */
const inOrder = (parts: readonly Layer[]) => parts.toSorted((a, b) => contentStart(a) - contentStart(b));

function cutAt(project: Project, clip: Layer, time: number, cut: Cut): void {
  const { part, from, still } = cut;
  if (isGroup(clip)) {
    splitGroup(project, clip.id, time, { partId: part, mayLeaveScenes: true });
    return;
  }
  const { video } = clip;
  const pause = makePause(project, cut);
  // Documents needn't say that a film plays once.
  if (video && video.loop === undefined && !isHeld(clip)) clip.video = { ...video, loop: false };
  if (still) {
    const ids = { holdId: still.id, rightId: part };
    const [left, hold, right] = cutWithStill(project, clip, time, still.duration, ids);
    Object.assign(hold, cut.names);
    Object.assign(hold.video!, still.picture);
    hold.partOf = partAt(clip, from);
    followSplit(project, left, hold);
    followSplit(project, hold, right);
    return;
  }
  const whole = video?.loop && !isHeld(clip) ? { ...clip, video: { ...video, loop: false } } : clip;
  const parts = cutSharing(whole, time, part, definedOnly(cut.names));
  if (video?.loop) for (const { video: played } of parts) played!.loop = true;
  // They lie on the lanes of its own track.
  const tracks = project.tracks?.filter(({ id }) => id === clipTrackId(clip));
  dealEffects({ ...project, tracks }, clip, partsInPlace(project, ...parts));
  project.layers.splice(project.layers.indexOf(clip), 1, ...parts);
  followSplit(project, ...parts);
  if (pause) shiftClip(project, parts[1], pause);
}

/** Gives a clip, and all that is named after it, another id. */
export const renameClip = (project: Project, old: string, next: string): void =>
  renameClips(project, new Map([[old, next]]));

/** The same for many, by their ids. */
export function renameClips(project: Project, names: ReadonlyMap<string, string>): void {
  if (![...names].some(([old, next]) => old !== next)) return;
  const clips = new Map<string, string>();
  /** The renamed clip around each that is named after it, and itself. */
  const wholes = new Map<string, string>();
  withProjectIndex(() => {
    for (const [whole, next] of names) {
      for (const { id } of groupDescendants(project, whole)) {
        clips.set(id, renamedPart(id, whole, next));
        wholes.set(id, whole);
      }
    }
  });
  for (const [old, next] of names) {
    clips.set(old, next);
    wholes.set(old, old);
  }
  const clipId = <Id extends string | undefined>(id: Id) => (clips.get(id!) ?? id) as Id;
  const owned = new Map(
    project.tracks?.flatMap(({ id, groupId }) => {
      const whole = wholes.get(groupId!);
      return whole === undefined ? [] : [[id, whole]];
    }),
  );
  const trackId = (id: string, track = id) => {
    const whole = owned.get(track);
    return whole === undefined ? id : renamedPart(id, whole, names.get(whole)!);
  };
  for (const clip of project.layers) {
    const { partOf, transitionIn, followContour } = clip;
    clip.id = clipId(clip.id);
    if (clip.trackId) clip.trackId = trackId(clip.trackId);
    if (clip.groupId) clip.groupId = clipId(clip.groupId);
    if (partOf) clip.partOf = { ...partOf, clip: clipId(partOf.clip) };
    if (transitionIn) clip.transitionIn = { ...transitionIn, from: clipId(transitionIn.from) };
    if (followContour) clip.followContour = { ...followContour, sourceId: clipId(followContour.sourceId) };
  }
  for (const track of project.tracks ?? []) {
    for (const lane of track.effectTracks ?? []) {
      lane.id = trackId(lane.id, track.id);
      for (const range of lane.effects) {
        const { clipId: owner, effect } = range;
        if (owner && clips.has(owner)) {
          range.id = renamedPart(range.id, owner, clipId(owner));
          range.clipId = clipId(owner);
        }
        if (effect.lightSource) range.effect = { ...effect, lightSource: clipId(effect.lightSource) };
      }
    }
    track.id = trackId(track.id);
    if (track.groupId) track.groupId = clipId(track.groupId);
  }
}
