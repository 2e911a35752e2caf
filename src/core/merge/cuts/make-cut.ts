/** Makes cuts of one side in another copy of the project. */
import { listsBy } from '../../base/lists-by.ts';
import { clipEnd, clipStart, clipTrackId } from '../../clips/clips.ts';
import { clipContent, contentStart, partAt } from '../../clips/content.ts';
import { frameTime, projectSeconds, SAME_TIME, timeRange } from '../../clips/time-span.ts';
import { groupDescendants, isGroup } from '../../document/group-model.ts';
import { cutClip } from '../../edits/clip-cuts.ts';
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
import { type Cut, familyOf, isHeld, partsOf } from './cuts-since.ts';

/** Returns those that have to wait for others. */
export function makeCuts(project: Project, cuts: readonly Cut[], trimmed: Set<string>): Cut[] {
  const made = new Set<Cut>();
  const parted = new Map<Layer, Layer[]>();
  // Somebody may have cut a thousand pauses out of a film: nobody looks through all its parts for each.
  for (const [clip, own] of plainCuts(project, cuts)) {
    const alone = { ...project, layers: [clip] };
    const parts = new Map<string, Layer[]>();
    for (const cut of own) {
      made.add(cut);
      if (parts.has(cut.part)) continue;
      makeCut(alone, cut, trimmed);
      parts.set(cut.part, alone.layers.splice(1));
    }
    parted.set(clip, [...alone.layers, ...[...parts.values()].reverse().flat()]);
  }
  if (parted.size) project.layers = project.layers.flatMap((clip) => parted.get(clip) ?? clip);
  return cuts.filter((cut) => !made.has(cut) && !makeCut(project, cut, trimmed));
}

/** Those that change nothing but a whole clip, which lies in no group, by that clip. */
function plainCuts({ layers }: Project, cuts: readonly Cut[]): Map<Layer, Cut[]> {
  const plain = new Map<Layer, Cut[]>();
  if (!cuts.length) return plain;
  const ids = new Set(layers.map(({ id }) => id));
  const families = listsBy(layers, familyOf);
  /** What takes over from another clip, or follows its outline, with that. */
  const bound = new Set(
    layers.flatMap(({ id, transitionIn, followContour }) => [
      ...(transitionIn ? [id, transitionIn.from] : []),
      ...(followContour ? [followContour.sourceId] : []),
    ]),
  );
  const isPlain = ({ part, still, pause, freeze, isGroup }: Cut) =>
    !still && !pause && freeze === undefined && !isGroup && !ids.has(part);
  for (const [whole, own] of listsBy(cuts, (cut) => cut.whole)) {
    const [clip, ...others] = families.get(whole) ?? [];
    if (clip && !others.length && !clip.groupId && !bound.has(clip.id) && own.every(isPlain))
      plain.set(clip, own);
  }
  return plain;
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
  const { whole, part, from, still } = cut;
  // Who has frozen a film may have deleted the rest of it since.
  if (project.layers.some(({ id }) => id === part || id === still?.id)) return true;
  const family = partsOf(project, whole);
  if (!family.length) return false;
  const pieces = family.filter((clip) => clip.video?.freeze === cut.freeze);
  // One side may have made the still that it has cut.
  if (!pieces.length && cut.freeze !== undefined) return false;
  const seconds = projectSeconds(project);
  if (cut.isGroup) growOver(project, inOrder(pieces), cut);
  const isCut = (clip: Layer) =>
    from > contentStart(clip) + SAME_TIME && from < clipContent(clip, seconds).end - SAME_TIME;
  const shown = inOrder(pieces.filter(isCut));
  // Drawn out, an earlier part may show the same moment by now.
  const piece = shown.find(({ id }) => id === cut.piece) ?? shown[0];
  if (!piece) {
    // Trimmed to what lies behind the cut, the clip is the second part.
    const [rest] = inOrder(pieces).filter(
      (clip) =>
        (clip.id === whole || clip.partOf!.from < from - SAME_TIME) && contentStart(clip) >= from - SAME_TIME,
    );
    trimmed.add(rest?.id ?? part);
    makePause(project, cut);
    if (rest && isGroup(rest)) becomeSecondHalf(project, rest, cut, trimmed);
    else if (rest) becomePart(project, rest, cut);
    if (still) trimmed.add(still.id);
    return true;
  }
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
  return true;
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
  const parts = cutClip(whole, time, part);
  if (video?.loop) for (const { video: played } of parts) played!.loop = true;
  // They lie on the lanes of its own track.
  const tracks = project.tracks?.filter(({ id }) => id === clipTrackId(clip));
  dealEffects({ ...project, tracks }, clip, partsInPlace(project, ...parts));
  project.layers.splice(project.layers.indexOf(clip), 1, ...parts);
  followSplit(project, ...parts);
  if (pause) shiftClip(project, parts[1], pause);
}

/** Gives a clip, and all that is named after it, another id. */
export function renameClip(project: Project, old: string, next: string): void {
  const clips = new Map([[old, next]]);
  for (const { id } of groupDescendants(project, old)) clips.set(id, renamedPart(id, old, next));
  const clipId = <Id extends string | undefined>(id: Id) => (clips.get(id!) ?? id) as Id;
  const owned = new Set(project.tracks?.flatMap(({ id, groupId }) => (clips.has(groupId!) ? [id] : [])));
  const trackId = (id: string) => (owned.has(id) ? renamedPart(id, old, next) : id);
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
    const isOwned = owned.has(track.id);
    track.id = trackId(track.id);
    if (track.groupId) track.groupId = clipId(track.groupId);
    for (const lane of track.effectTracks ?? []) {
      if (isOwned) lane.id = renamedPart(lane.id, old, next);
      for (const range of lane.effects) {
        const { clipId: owner, effect } = range;
        if (owner && clips.has(owner)) {
          range.id = renamedPart(range.id, owner, clipId(owner));
          range.clipId = clipId(owner);
        }
        if (effect.lightSource) range.effect = { ...effect, lightSource: clipId(effect.lightSource) };
      }
    }
  }
}
