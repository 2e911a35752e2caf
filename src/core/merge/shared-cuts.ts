/**
 * A cut changes nothing of the film. So whatever one side has cut is cut in all copies before they are merged: then the other
 * side's work lies in both parts.
 */
import { derivedId } from '../base/ids.ts';
import { clipEnd, clipStart } from '../clips/clips.ts';
import { clipContent, contentStart, partAt } from '../clips/content.ts';
import { clipSpan, nearestFrame, projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import { groupDescendants, isGroup } from '../document/group-model.ts';
import { cutClip } from '../edits/clip-cuts.ts';
import { clipRanges } from '../edits/clip-shift.ts';
import { dealEffects, partsInPlace } from '../edits/deal-effects.ts';
import { followSplit } from '../edits/follow-split.ts';
import { createGroup, splitGroup } from '../edits/groups/group-edit.ts';
import { partName, renamedPart } from '../edits/part-names.ts';
import { cutWithStill, shiftClip } from '../edits/ripple.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Conflict, Layer, Project, VideoSettings } from '../records/project.ts';
import { fits, fitToContent } from './group-lengths.ts';
import { byId, lanesOf, type Sides } from './sides.ts';

interface Cut {
  whole: string;
  part: string;
  /** Seconds of the content. */
  from: number;
  /** Where the second part ends. */
  to: number;
  isGroup: boolean;
  /** A still that was put between the two parts. */
  still?: Still;
  /** How much later the second part goes on, in seconds: a film with a still in it pauses with its sound. */
  pause: number;
}

interface Still {
  id: string;
  duration: number;
  /** What it shows, also of a film whose frames lie elsewhere at another speed. */
  picture: Pick<VideoSettings, 'start' | 'end' | 'freeze'>;
  /** That of the film when it was frozen. */
  speed: number;
}

export interface SharedCuts {
  /** The clips that each side had before. */
  own: ReadonlySet<string>[];
  /** The parts of which a trim of the other side has left nothing: nobody has deleted them. */
  trimmed: ReadonlySet<string>;
  /** The new groups of either side that all copies have now. */
  shared: ReadonlySet<string>;
}

export function shareCuts(sides: Sides, conflicts: Conflict[]): SharedCuts {
  const [base, local, remote] = sides;
  const mine = cutsSince(base, local);
  const theirs = cutsSince(base, remote);
  const trimmed = new Set<string>();
  const idsNow = () => sides.map(({ layers }) => new Set(layers.map(({ id }) => id)));
  const groups = [newGroups(base, local, remote), newGroups(base, remote, local)];
  if (![mine, theirs, ...groups].some((list) => list.length))
    return { own: idsNow(), trimmed, shared: new Set() };
  endLoops(base, remote, mine, conflicts);
  endLoops(base, local, theirs, conflicts);
  const frame = 1 / base.fps;
  for (const cut of theirs) {
    const same = mine.find(({ whole, from }) => whole === cut.whole && Math.abs(from - cut.from) < frame / 2);
    if (!same) {
      nameApart(local, remote, cut);
      continue;
    }
    const areTaken = [local, remote].map(({ layers }) =>
      layers.filter(({ id }) => id === same.part || id === cut.part),
    );
    if (areTaken.some((clips) => clips.length !== 1)) continue;
    renameClip(remote, cut.part, same.part);
    cut.part = same.part;
    if (same.still && cut.still) {
      renameClip(remote, cut.still.id, same.still.id);
      cut.still.id = same.still.id;
    } else {
      // Who only cut it there has no still to lose.
      delete same.still;
      delete cut.still;
      same.pause = cut.pause = Math.min(same.pause, cut.pause);
    }
  }
  const own = idsNow();
  // Both halves of a cut group hold what was cut in it before. The last part of a clip was cut off first.
  const cuts = [...mine, ...theirs].sort((a, b) => Number(b.isGroup) - Number(a.isGroup) || b.from - a.from);
  const waiting = sides.map(() => cuts);
  const shared = new Map<string, NewGroup>();
  for (let isDone = false; !isDone; ) {
    isDone = true;
    // What a group holds may have been cut off first.
    for (const [index, others] of [[remote, base] as const, [local, base] as const].entries()) {
      groups[index] = groups[index]!.filter((group) => {
        const isShared = shareGroup(group, others);
        if (isShared) shared.set(group.id, group);
        return !isShared;
      });
    }
    for (const [index, side] of sides.entries()) {
      const left = waiting[index]!.filter((cut) => !makeCut(side, cut, trimmed));
      if (left.length < waiting[index]!.length) isDone = false;
      waiting[index] = left;
    }
  }
  for (const side of sides) {
    for (const group of side.layers) {
      const made = shared.get(group.id);
      if (made && (made.fits || side !== made.side)) fitToContent(side, group);
    }
  }
  for (const ids of own) for (const id of shared.keys()) ids.add(id);
  return { own, trimmed, shared: new Set(shared.keys()) };
}

interface NewGroup {
  side: Project;
  /** Whether it is as long as its clips. */
  fits: boolean;
  id: string;
  members: readonly string[];
  /** All clips of the side. */
  known: ReadonlySet<string>;
}

/** The groups that only one side has made, but for the second halves of cut ones. */
function newGroups(base: Project, side: Project, other: Project): NewGroup[] {
  const old = new Set([...base.layers, ...other.layers].map(({ id }) => id));
  const known = new Set(side.layers.map(({ id }) => id));
  return side.layers
    .filter((clip) => isGroup(clip) && !clip.partOf && !old.has(clip.id))
    .map((group) => ({
      id: group.id,
      side,
      fits: fits(side, group),
      members: side.layers.flatMap((clip) => (clip.groupId === group.id ? [clip.id] : [])),
      known,
    }));
}

/** What a new group holds begins at one time in all copies, unless all of it has moved. */
function alignOrigins(id: string, members: readonly string[], others: readonly Project[]): void {
  const [other, base] = others.map(({ layers }) => byId(layers)) as [Map<string, Layer>, Map<string, Layer>];
  const ways = members.map((member) => clipStart(other.get(member)!) - clipStart(base.get(member)!));
  const isMoved = ways.every((way) => Math.abs(way - ways[0]!) < SAME_TIME);
  other.get(id)!.groupOrigin = base.get(id)!.groupOrigin! + (isMoved ? ways[0]! : 0);
}

/** Makes a group in the other copies too, if they all have its clips, and have them in one place. */
function shareGroup({ id, members, known }: NewGroup, others: readonly Project[]): boolean {
  const before = others.map((project) => ({ ...project }));
  const held = others.map(({ layers }) =>
    // What the other side has cut off a clip goes with it.
    layers.filter((clip) => members.includes(known.has(clip.id) ? clip.id : (clip.partOf?.clip ?? ''))),
  );
  const isWhole = held.every((clips) => members.every((member) => clips.some((clip) => clip.id === member)));
  if (!isWhole || new Set(held.flat().map(({ groupId }) => groupId)).size !== 1) return false;
  try {
    for (const [index, project] of others.entries()) {
      const ids = held[index]!.map((clip) => clip.id);
      createGroup(project, ids, { id });
    }
    alignOrigins(id, members, others);
    return true;
  } catch {
    for (const [index, project] of others.entries()) Object.assign(project, before[index]);
    return false;
  }
}

/** Agents' cuts are named after the clip: those of two agents at two places may have got the same names. */
function nameApart(local: Project, remote: Project, cut: Cut): void {
  const clipsOf = (id: string) => [local, remote].map(({ layers }) => layers.find((clip) => clip.id === id));
  const freeId = (id: string) => {
    let free = id;
    for (let count = 2; clipsOf(free).some(Boolean); count++) free = derivedId(id, `-${count}`);
    return free;
  };
  const isTheirs = (id: string) => {
    const [own, other] = clipsOf(id);
    // Of what plays no film, a trim changes where the part begins.
    return own?.partOf && other?.video && Math.abs(own.partOf.from - other.partOf!.from) > 0.5 / remote.fps;
  };
  for (const record of [cut.still, cut].filter((one) => one !== undefined)) {
    const key = 'part' in record ? 'part' : 'id';
    const id: string = Reflect.get(record, key);
    if (!isTheirs(id)) continue;
    const next = freeId(id);
    renameClip(remote, id, next);
    Reflect.set(record, key, next);
  }
}

/** What loops can't be cut: where one side has cut what the other one lets loop, the cut stays. */
function endLoops(base: Project, side: Project, cuts: readonly Cut[], conflicts: Conflict[]): void {
  for (const whole of new Set(cuts.map((cut) => cut.whole))) {
    if (base.layers.find(({ id }) => id === whole)?.video?.loop !== false) continue;
    for (const clip of side.layers) {
      const isOfWhole = clip.id === whole || clip.partOf?.clip === whole;
      if (!isOfWhole || !clip.video?.loop || isHeld(clip)) continue;
      clip.video = { ...clip.video, loop: false };
      const path = ['layers', clip.id, 'video', 'loop'];
      conflicts.push({ key: JSON.stringify(path), path, base: false, local: false, remote: true });
    }
  }
}

function cutsSince(base: Project, side: Project): Cut[] {
  const before = byId(base.layers);
  const parts = side.layers.filter(({ id, partOf }) => partOf && partOf.clip !== id && !before.has(id));
  const isStill = (clip: Layer) => isHeld(clip) && !isHeld(before.get(clip.partOf!.clip) ?? clip);
  const stills = parts.filter(isStill);
  return parts.flatMap((clip) => {
    const { clip: whole, from } = clip.partOf!;
    const to = clipContent(clip, projectSeconds(side)).end;
    if (stills.includes(clip)) {
      const isFollowed = parts.some(
        (part) =>
          part !== clip && part.partOf!.clip === whole && Math.abs(part.partOf!.from - from) < SAME_TIME,
      );
      if (isFollowed) return [];
      // What came after the still has been deleted since.
      const still = stillOf(clip, side);
      return [
        { whole, part: partName(clip.id, whole), from, to, isGroup: false, still, pause: still.duration },
      ];
    }
    const held = stills.find(
      ({ partOf }) => partOf!.clip === whole && Math.abs(partOf!.from - from) < SAME_TIME,
    );
    const still = held && stillOf(held, side);
    const pause = still?.duration ?? pauseBefore(clip, side, stills);
    return [{ whole, part: clip.id, from, to, isGroup: isGroup(clip), ...(still && { still }), pause }];
  });
}

/** How long a sound has paused before one of its parts: it plays the same second of a film as the still shows. */
function pauseBefore({ partOf, timing }: Layer, side: Project, stills: readonly Layer[]): number {
  const { clip: whole, from } = partOf!;
  const still = stills.find((clip) => Math.abs(clip.partOf!.from - from) < SAME_TIME);
  if (!still) return 0;
  const seconds = projectSeconds(side);
  const goesOn = side.layers.some(
    (other) =>
      (other.id === whole || other.partOf?.clip === whole) &&
      Math.abs(clipContent(other, seconds).end - from) < SAME_TIME &&
      Math.abs(clipEnd(other, seconds) - (timing?.start ?? 0)) < SAME_TIME,
  );
  return goesOn ? 0 : stillOf(still, side).duration;
}

function stillOf(clip: Layer, side: Project): Still {
  const { start, end } = clipSpan(clip, projectSeconds(side));
  const { start: from, end: to, freeze, speed } = clip.video!;
  return { id: clip.id, duration: end - start, picture: { start: from, end: to, freeze }, speed: speed ?? 1 };
}

const isHeld = ({ video }: Layer) => video?.freeze !== undefined;

/** Tells whether the copy has the cut now, or can't have it. */
function makeCut(project: Project, cut: Cut, trimmed: Set<string>): boolean {
  const { whole, part, from } = cut;
  if (project.layers.some(({ id }) => id === part)) return true;
  const family = project.layers.filter(({ id, partOf }) => id === whole || partOf?.clip === whole);
  if (!family.length) return false;
  const playing = family.filter((clip) => !isHeld(clip));
  const pieces = playing.length ? playing : family;
  const seconds = projectSeconds(project);
  // A group may have been cut where it had grown before.
  const last = cut.isGroup ? pieces.at(-1) : undefined;
  if (last && clipContent(last, seconds).end < from + SAME_TIME) {
    const { end, rate } = clipContent(last, seconds);
    last.timing!.end = clipEnd(last, seconds) + (cut.to - end) / rate;
  }
  const piece = pieces.find((clip) => {
    const { start, end } = clipContent(clip, seconds);
    return from > start + SAME_TIME && from < end - SAME_TIME;
  });
  if (!piece) {
    // Trimmed to what lies behind the cut, the clip is the second part.
    const rest = pieces.find(
      (clip) =>
        (clip.id === whole || clip.partOf!.from < from - SAME_TIME) && contentStart(clip) >= from - SAME_TIME,
    );
    trimmed.add(rest?.id ?? part);
    if (rest) {
      shiftFrom(project, rest, clipStart(rest), cut.pause);
      becomePart(project, rest, cut);
    }
    if (cut.still) trimmed.add(cut.still.id);
    return true;
  }
  const content = clipContent(piece, seconds);
  const time = (piece.timing?.start ?? 0) + (from - content.start) / content.rate;
  try {
    // At another speed it may lie between two frames.
    const frame = nearestFrame(time, project.fps) / project.fps;
    cutAt(project, piece, Math.abs(frame - time) < SAME_TIME ? frame : time, cut);
  } catch {
    // It has become too short to be cut.
  }
  return true;
}

function becomePart(project: Project, clip: Layer, { whole, part, from }: Cut): void {
  renameClip(project, clip.id, part);
  for (const { partOf } of project.layers) if (partOf?.clip === part) partOf.clip = whole;
  clip.partOf = { clip: whole, from: clip.video ? from : contentStart(clip) };
  for (const range of lanesOf(project).flatMap((lane) => lane.effects)) {
    if (range.clipId === part) range.id = partName(part, range.id);
  }
}

/** Moves those parts of what a clip belongs to that lie behind a time. */
function shiftFrom(project: Project, clip: Layer, time: number, way: number): void {
  const whole = clip.partOf?.clip ?? clip.id;
  const later = project.layers.filter(
    (other) => (other.id === whole || other.partOf?.clip === whole) && clipStart(other) >= time - SAME_TIME,
  );
  if (way) for (const other of later) shiftClip(project, other, way);
}

function cutAt(project: Project, clip: Layer, time: number, { part, from, still, pause }: Cut): void {
  if (isGroup(clip)) {
    splitGroup(project, clip.id, time, { partId: part });
    return;
  }
  const { video } = clip;
  shiftFrom(project, clip, clipEnd(clip, projectSeconds(project)), pause);
  if (still) {
    const ids = { holdId: still.id, rightId: part };
    const [left, hold, right] = cutWithStill(project, clip, time, still.duration, ids);
    Object.assign(hold.video!, still.picture);
    hold.partOf = partAt(clip, from);
    const factor = (video!.speed ?? 1) / still.speed;
    for (const range of clipRanges(project, [hold])) stretchMotion(range, factor, 1 / project.fps);
    followSplit(project, left, hold);
    followSplit(project, hold, right);
    return;
  }
  const whole = video?.loop && !isHeld(clip) ? { ...clip, video: { ...video, loop: false } } : clip;
  const parts = cutClip(whole, time, part);
  if (video?.loop) for (const { video: played } of parts) played!.loop = true;
  dealEffects(project, clip, partsInPlace(project, ...parts));
  project.layers.splice(project.layers.indexOf(clip), 1, ...parts);
  followSplit(project, ...parts);
  if (pause) shiftClip(project, parts[1], pause);
}

/** An effect stands in a still as it does in a film of its speed. */
function stretchMotion({ motion }: EffectSegment, factor: number, frame: number): void {
  if (!motion || factor === 1) return;
  const { before, after, until = 0 } = motion;
  motion.before = before * factor;
  if (until > 0) motion.after = Math.max(0, (after + frame) * factor - frame);
  else motion.until = until * factor;
}

/** Gives a clip, and all that is named after it, another id. */
function renameClip(project: Project, old: string, next: string): void {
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
