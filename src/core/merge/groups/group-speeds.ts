/**
 * Another speed of a group is an edit of all that it holds. So who has given a group one gives it to that in all copies, by the function that
 * edits use. Then what both sides have done in it lies in the same seconds.
 */
import { TIMES, timesOf } from '../../clips/clip-times.ts';
import { clipEnd, clipStart, clipTrackId } from '../../clips/clips.ts';
import { contentRate, contentStart } from '../../clips/content.ts';
import { leastOverlap, nearestFrame, timeRange } from '../../clips/time-span.ts';
import { groupDescendants, groupWindow, isGroup, withDescendants } from '../../document/group-model.ts';
import { conflictAt } from '../../document/project-merge.ts';
import { cutToSpan } from '../../edits/groups/cut-away.ts';
import { nameBefore } from '../../edits/part-names.ts';
import { shiftClips } from '../../edits/ripple.ts';
import type { Conflict, Layer, Project } from '../../records/project.ts';
import { familyOf } from '../cuts/cuts-since.ts';
import { giveTimes, levelsOf, movedTo } from '../given-times.ts';
import { deltaOf, isSameDelta, timesIn } from '../joined-times.ts';
import { SLACK } from '../places/film-places.ts';
import { byId, clipsById, type Sides, timedCopy } from '../sides.ts';
import { cutFrom } from './new-groups.ts';
import {
  type Clips,
  isOneOf,
  originOf,
  playApart,
  playAround,
  playUnmoved,
  regrouped,
} from './paced-clips.ts';

/** A group to which the other side has given another speed than the person. */
interface Disputed {
  id: string;
  rate: number;
}

/** `side` has changed a speed. */
type Copies = readonly [base: Project, side: Project, other: Project];

export function shareSpeeds([base, local, remote]: Sides): Disputed[] {
  const before = byId(base.layers);
  const isChanged = (clip: Layer) =>
    isGroup(clip) && contentRate(clip) !== (before.get(clip.id)?.groupSpeed ?? 1);
  if (![local, remote].some(({ layers }) => layers.some(isChanged))) return [];
  const [mine, theirs] = [newGroups(base, local), newGroups(base, remote)];
  const disputed: Disputed[] = [];
  const [myPaced, theirPaced] = [pacedClips(before, local), pacedClips(before, remote)];
  for (const { id } of levelsOf(base, base.layers.filter(isGroup)).flat()) {
    const [was, own, other] = [base, local, remote].map((project) => rateOf(partsOf(project, before, id)));
    if (!was || !own || !other) continue;
    // What a new group has made faster gets so with that.
    const [isMine, isTheirs] = [own, other].map(
      (rate, index) => !isSameDelta(rate / newPaceAround([local, remote][index]!, before, id), was),
    );
    if (isMine) shareSpeed([base, local, remote], id, true, myPaced);
    else if (isTheirs) shareSpeed([base, remote, local], id, false, theirPaced);
    if (isMine && isTheirs && !isSameDelta(own, other)) disputed.push({ id, rate: other });
  }
  for (const group of mine) shareNewSpeed([base, local, remote], group);
  for (const group of theirs) shareNewSpeed([base, remote, local], group);
  return disputed;
}

/**
 * Who gives a film a speed says how fast it is to play. One that fills its group, as a film with its sound does, got that speed after the
 * group has become so much faster, and doesn't get faster again.
 */
function filmsWithSpeeds({ copies: [, , other], before, old, was, theirRate }: Faster): Layer[] {
  const cameIn = ({ id }: Layer) => before.has(id) && before.get(id)!.groupId !== old.id;
  const held = other.layers.filter((clip) => clip.groupId === old.id && !cameIn(clip));
  const isFilling = (clip: Layer | undefined) =>
    clip?.video && isSameDelta(clipStart(clip), clipStart(old)) && isSameDelta(clipEnd(clip), clipEnd(old));
  if (!isSameDelta(theirRate, was) || !held.every(({ id }) => isFilling(before.get(id)))) return [];
  return held.filter((clip) => !isSameDelta(contentRate(clip), contentRate(before.get(clip.id)!)));
}

/** The clips to which one side has given another speed themselves, and not by the group that they were in. */
function pacedClips(before: Clips, { layers }: Project): Set<string> {
  const now = byId(layers);
  const changeOf = (id = '') => {
    const [was, is] = [before.get(id), now.get(id)];
    return was && is ? contentRate(is) / contentRate(was) : 1;
  };
  const isPaced = ([id, { groupId }]: [string, Layer]) => !isSameDelta(changeOf(id), changeOf(groupId));
  return new Set([...before].filter(isPaced).map(([id]) => id));
}

/** How fast the new groups play into which one side has put a group. */
function newPaceAround({ layers }: Project, before: Clips, id: string): number {
  const clips = byId(layers);
  const around = clips.get(clips.get(id)?.groupId ?? '');
  return around && !before.has(around.id) ? contentRate(around) : 1;
}

/** What has become of a group of the base, in the order of its content: itself, and what was cut off it since. */
function partsOf({ layers }: Project, before: Clips, id: string): Layer[] {
  const known = [...before.values()];
  const isPart = (clip: Layer) =>
    clip.id === id || (clip.partOf && !before.has(clip.id) && cutFrom(clip, known, before) === id);
  const parts = layers.filter((clip) => isGroup(clip) && isPart(clip));
  return parts.sort((a, b) => contentStart(a) - contentStart(b));
}

/** What one side has dissolved has no speed there, and the parts of a group may have got several. */
function rateOf(parts: readonly Layer[]): number | undefined {
  const [first, ...others] = parts.map(contentRate);
  return others.every((rate) => isSameDelta(rate, first!)) ? first : undefined;
}

const isIn = ({ groupId }: Layer, groups: readonly Layer[]) => groups.some(({ id }) => id === groupId);
const idsOf = (clips: readonly Layer[]) => new Set(clips.map(({ id }) => id));

/** A group to which one side has given another speed. */
interface Faster {
  copies: Copies;
  before: Clips;
  /** The group as it was, and what it has become on both sides: itself, and what was cut off it since. */
  old: Layer;
  parts: readonly Layer[];
  others: readonly Layer[];
  isByPerson: boolean;
  /** Its speed in all copies. */
  was: number;
  rate: number;
  theirRate: number;
  /** What the side with the speed has made faster by itself. */
  paced: ReadonlySet<string>;
}

/** The clips that have changed groups. */
interface Regrouped {
  /** What the side with the speed has put into the group, and what of that got faster with it. */
  came: readonly Layer[];
  joined: ReadonlySet<string>;
  /** What it had taken out before. */
  left: ReadonlySet<string>;
  /** What the other side has put there, and what of that gets faster now. */
  late: readonly Layer[];
  taken: readonly Layer[];
  /** What lasts as long there at any speed: it is new, or has got a speed of its own. */
  added: readonly Layer[];
}

/** The person's work comes first, unless they have put clips behind the last group of its track. */
function shareSpeed(copies: Copies, id: string, isByPerson: boolean, paced: ReadonlySet<string>): void {
  const [base, side, other] = copies;
  const before = byId(base.layers);
  const [old, parts, others] = [before.get(id)!, partsOf(side, before, id), partsOf(other, before, id)];
  const rates = [old, parts[0]!, others[0]!].map(contentRate) as [number, number, number];
  const [was, rate, theirRate] = rates;
  const faster: Faster = { copies, before, old, parts, others, isByPerson, was, rate, theirRate, paced };
  const { isFollowed, follow } = followersOf(faster);
  // What lies behind the last one of its track came there later, and follows that: so the speed came first.
  const isFirst = isByPerson || (isFollowed && !behind(base, old).length);
  const clips = regroupedClips(faster, isFirst);
  const { came, joined, left, late, taken } = clips;
  const { pivot, second, shift, after, theirAfter } = keptMoment(
    faster,
    clips,
    isFirst,
    isByPerson || !isFollowed,
  );

  const apartAt = (moment: number) => ({ at: originOf(old) + moment / was, factor: rate / was });
  playUnmoved([base, side], idsOf(taken), apartAt(second));
  const isReleased = (clip: Layer) => !clip.groupId && before.get(clip.id)?.groupId === id;
  const released = isFirst ? other.layers.filter(isReleased) : [];
  const along = released.filter((clip) => hasGoneAlong(faster, clip));
  // What has left the group since has got faster when that began as on this side.
  playUnmoved([base, other], idsOf(released.filter((clip) => !along.includes(clip))), apartAt(pivot));

  // What lies outside of a group with a speed of its own doesn't follow from that.
  const apart = isSameDelta(theirRate, was) ? new Set<string>() : joined;
  playUnmoved([base, other], apart, apartAt(pivot));

  const following = new Set([...joined, ...idsOf(taken)]);
  const stayed = late.filter((clip) => !taken.includes(clip));
  const staying = new Set([...left, ...idsOf(stayed)]);
  const play = (
    project: Project,
    groups: readonly Layer[],
    start: number,
    { more, added }: Record<'more' | 'added', readonly Layer[]> = { more: [], added: [] },
  ) => {
    const isFollowing = (clip: Layer) =>
      isOneOf(clip, following, before) &&
      !isIn(clip, groups) &&
      !(project === other && isOneOf(clip, apart, before));
    const isStaying = (clip: Layer) =>
      isIn(clip, groups) && (isOneOf(clip, staying, before) || added.includes(clip));
    const ins = [...more, ...project.layers.filter(isFollowing)];
    regrouped(project, groups, { ins, outs: project.layers.filter(isStaying) }, () =>
      playAround(project, groups, added, { rate, second, after: start }),
    );
  };
  play(other, others, theirAfter, { more: along, added: clips.added });
  play(base, [old], after);
  endBetweenFrames(faster);
  if (!isSameDelta(theirRate, was)) dropRounding(faster);
  const now = byId(side.layers);
  for (const clip of parts.length === 1 ? released : []) {
    // What the group had cut away of it stays behind.
    const own = along.includes(clip) ? undefined : now.get(clip.id);
    const isThere =
      own && isSameDelta(clipStart(own), clipStart(clip)) && isSameDelta(clipEnd(own), clipEnd(clip));
    if (isThere && own.groupId) cutToSpan(other, clip, groupWindow(side, own));
  }
  const own = came.filter((clip) => !joined.has(clip.id));
  if (shift)
    regrouped(side, parts, { ins: [], outs: own }, () =>
      shiftClips(
        side,
        parts.map((clip) => ({ clip, delta: shift })),
      ),
    );
  follow();
}

/** What a group holds ends on whole frames, but the group itself may end between two of them. Where the other side has trimmed it, that was no trim. */
function endBetweenFrames({ copies: [base], old, parts: [part, ...more], others }: Faster): void {
  const late = clipEnd(part!) - clipStart(part!) - clipEnd(old) + clipStart(old);
  if (others[0]!.groupTrimmed && !more.length && Math.abs(late) < 1 / base.fps)
    old.timing = timeRange(clipStart(old), clipEnd(old) + late);
}

/** Both speeds have rounded to frames what a group holds: what lies beside its place in the base by no more than that lies there. */
function dropRounding({ copies: [base, , other], old, rate, theirRate }: Faster): void {
  const most = (1 + theirRate / rate) / 2 / base.fps + SLACK;
  const clips = byId(other.layers);
  const like = groupDescendants(base, old.id).flatMap((clip): [string, Layer][] => {
    const own = clips.get(clip.id);
    const isNear = (timeOf: (clip: Layer) => number) => Math.abs(timeOf(own!) - timeOf(clip)) < most;
    return own && isNear(clipStart) && isNear(clipEnd) ? [[clip.id, timedCopy(clip)]] : [];
  });
  giveTimes(other, new Map(like));
}

/** Whether the parts of a group go on in each other. */
const areInRow = (parts: readonly Layer[]): boolean =>
  parts.every(
    (part, index) =>
      !index ||
      (clipTrackId(part) === clipTrackId(parts[0]!) &&
        isSameDelta(clipStart(part), clipEnd(parts[index - 1]!))),
  );

/** What lies behind a group on its track. */
function behind({ layers, fps }: Project, group: Layer): Layer[] {
  const from = clipEnd(group) - leastOverlap({ fps });
  return layers.filter((clip) => clipTrackId(clip) === clipTrackId(group) && clipStart(clip) > from);
}

/** The clips on other tracks that have moved as far as the end of the group, or farther, and still lie behind its start on the other side. */
function alongElsewhere({ copies: [base, side, other], old, others }: Faster, way: number): Set<string> {
  const [now, theirs] = clipsById([side, other]);
  const [from, begin] = [clipEnd(old) - leastOverlap(base), clipStart(others[0]!) - Math.min(way, 0) - SLACK];
  const isAlong = (clip: Layer) => {
    const [own, their] = [now.get(clip.id), theirs.get(clip.id)];
    if (!own || !their || !way || clip.groupId || their.groupId) return false;
    const isBehind = clipTrackId(clip) !== clipTrackId(old) && clipStart(clip) > from;
    return isBehind && clipStart(their) > begin && (clipStart(own) - clipStart(clip)) / way > 1 - SLACK;
  };
  return idsOf(base.layers.filter(isAlong));
}

/**
 * What follows the group on its track moves with its end in all copies, where it has on the side with the speed. Agents also move what lies on
 * other tracks.
 */
function followersOf(faster: Faster): { isFollowed: boolean; follow: () => void } {
  const { copies, before, old, parts, others, isByPerson } = faster;
  const [base, side, other] = copies;
  const wayOf = (from: number, to: number) =>
    (nearestFrame(to, base.fps) - nearestFrame(from, base.fps)) / base.fps;
  const later = behind(base, old);
  const [next] = later.toSorted((a, b) => clipStart(a) - clipStart(b));
  const moved = next && byId(side.layers).get(next.id);
  const way = wayOf(clipEnd(old), clipEnd(parts[0]!));
  // A new clip may have moved it on besides.
  const ways = [
    0,
    ...side.layers.flatMap((clip) => (before.has(clip.id) ? [] : clipEnd(clip) - clipStart(clip))),
  ];
  const late = moved ? clipStart(moved) - clipStart(next!) - way : Infinity;
  // Behind the last one of its track the other side may have put others.
  const isAlong = !next || ways.some((length) => isSameDelta(length, late));
  if (!isAlong || parts.length > 1 || !areInRow(others)) return { isFollowed: false, follow: () => {} };
  const elsewhere = isByPerson ? new Set<string>() : alongElsewhere(faster, way);
  // What others have put into groups since goes along if it lay behind this one.
  const joined = other.layers.filter(
    ({ id, groupId }) => groupId && before.has(id) && before.get(id)!.groupId !== groupId,
  );
  const { group, theirs } = theirFollowers(faster, later, joined);
  /** Whether the other side has put a clip there, which has moved the next one on. */
  const isBefore = (clip: Layer, next: Layer) =>
    isSameDelta(clipEnd(clip), clipStart(next)) &&
    isSameDelta(clipStart(clip), clipStart(before.get(next.id) ?? next));
  const put = other.layers.filter(
    (clip) =>
      !clip.groupId &&
      !before.has(clip.id) &&
      !theirs.includes(clip) &&
      theirs.some((next) => isBefore(clip, next)),
  );
  /** Whether a clip has made room for the group, which was the last one of its track. */
  const hasMadeRoom = (clip: Layer) =>
    !clip.groupId &&
    before.has(clip.id) &&
    isSameDelta(clipStart(clip) - clipStart(before.get(clip.id)!), clipEnd(old) - clipStart(old));
  const pushed = isByPerson || next || !theirs.length ? [] : other.layers.filter(hasMadeRoom);
  const rows = [
    { project: base, group: old, later },
    { project: other, group, later: [...theirs, ...put, ...pushed] },
    { project: side, group: parts[0]!, later: behind(side, parts[0]!) },
  ].map((row) => ({ ...row, end: clipEnd(row.group) }));
  const following = next ? withDescendants(base, idsOf(later)) : withDescendants(other, idsOf(theirs));
  const homes = other.layers.filter(({ id }) => joined.some(({ groupId }) => groupId === id));
  const follow = () => {
    for (const project of [base, other]) {
      const along = project.layers.filter(({ id }) => elsewhere.has(id));
      shiftClips(
        project,
        along.map((clip) => ({ clip, delta: way })),
      );
    }
    for (const { project, group, end, later } of rows) {
      const delta = wayOf(end, clipEnd(group));
      const [around, own] = project === other ? [[others[0]!, ...homes], joined] : [[group], []];
      // What is around them ends with them.
      regrouped(project, around, { ins: [], outs: [] }, () =>
        shiftClips(project, [
          ...later.map((clip) => ({ clip, delta })),
          ...own.map((clip) => ({ clip, delta: following.has(clip.id) ? delta : 0 })),
        ]),
      );
    }
  };
  return { isFollowed: theirs.length > 0, follow };
}

/**
 * What follows the group on the other side, and the group with whose end that moves. Who has put clips that were there into groups (`joined`),
 * trimmed this one, or made it slower, has moved nothing: then what lay behind it does so.
 */
function theirFollowers(
  faster: Faster,
  later: readonly Layer[],
  joined: readonly Layer[],
): { group: Layer; theirs: readonly Layer[] } {
  const { copies, old, others, isByPerson, was, theirRate } = faster;
  const [other, group] = [copies[2], others.at(-1)!];
  const asIs = { group, theirs: behind(other, group) };
  const isTrimmed =
    !isByPerson &&
    others.length === 1 &&
    !isSameDelta(clipEnd(group) - clipStart(group), clipEnd(old) - clipStart(old));
  if (!joined.length && isSameDelta(theirRate, was) && !filmsWithSpeeds(faster).length && !isTrimmed)
    return asIs;
  const placeOf = (clip: Layer) => (isGroup(clip) ? originOf(clip) : clipStart(clip));
  const delta = placeOf(group) - placeOf(old);
  const now = byId(other.layers);
  const staying = later.flatMap((clip) => {
    const own = now.get(clip.id);
    return own && !own.groupId && isSameDelta(placeOf(own) - placeOf(clip), delta) ? own : [];
  });
  const whole = movedTo(old, clipStart(old) + delta);
  const onTrack = behind(other, whole);
  const isFollowed = onTrack.some((clip) => isSameDelta(clipStart(clip), clipEnd(whole)));
  const ids = idsOf(later);
  return staying.length || isFollowed || joined.some(({ id }) => ids.has(id))
    ? { group: old, theirs: [...new Set([...onTrack, ...staying])] }
    : asIs;
}

function regroupedClips(faster: Faster, isFirst: boolean): Regrouped {
  const { copies, before, old, parts, others, was, rate, paced } = faster;
  const [base, side, other] = copies;
  const wasIn = (clip: Layer) => before.get(clip.id)?.groupId === old.id;
  // What lay in a group inside of it got faster with that.
  const held = new Set(groupDescendants(base, old.id).map(({ id }) => id));
  const cameInto = (project: Project, groups: readonly Layer[]) =>
    project.layers.filter((clip) => isIn(clip, groups) && before.has(clip.id) && !held.has(clip.id));
  const hasFollowed = (clip: Layer) => isFaster(clip, before, rate / was, base.fps);
  // What came into the group before that got faster, too.
  const came = cameInto(side, parts);
  const joined = idsOf(came.filter(hasFollowed));
  const late = cameInto(other, others).filter((clip) => !joined.has(clip.id));
  // A part of a clip that was left outside doesn't get faster, nor does the other one then.
  const isWhole = (clip: Layer) =>
    other.layers.every((part) => familyOf(part) !== familyOf(clip) || isIn(part, others));
  const isCut = cutAwayBy(faster);
  // A group keeps the start that the other side has given it: then all of that came before the speed.
  const isTrimmed = others[0]!.groupTrimmed && contentStart(others[0]!) > contentStart(old) + SLACK;
  // What the side with the speed has moved, or made faster by itself, came there after that: otherwise it would do so twice.
  const now = byId(side.layers);
  const isMoved = ({ id }: Layer) =>
    now.has(id) && deltaOf(timesIn(before.get(id)!, base), timesIn(now.get(id)!, side)) !== 0;
  const isAsWas = (clip: Layer) => !paced.has(clip.id) && !isMoved(clip);
  const taken =
    isFirst && !isTrimmed ? [] : late.filter((clip) => isWhole(clip) && !isCut(clip) && isAsWas(clip));
  const left = idsOf(side.layers.filter((clip) => wasIn(clip) && !clip.groupId && !hasFollowed(clip)));
  // A new group, a part, or what a cut group holds in its second half is of clips that were there.
  const isNew = (clip: Layer) =>
    !isGroup(clip) && ![clip.id, familyOf(clip), nameBefore(clip.id)].some((id) => before.has(id));
  const added = other.layers.filter((clip) => isIn(clip, others) && isNew(clip) && isCut(clip));
  return { came, joined, left, late, taken, added: [...added, ...filmsWithSpeeds(faster)] };
}

/**
 * Finds what the other side has put where the side with the speed has trimmed the group. That grows over it again: it came there after both.
 */
function cutAwayBy({ old, parts, others, was, rate, theirRate }: Faster): (clip: Layer) => boolean {
  const [[begin, end], [first, last]] = [shownOf([old], was), shownOf(parts, rate)];
  const origin = originOf(others[0]!);
  const secondOf = (time: number) => (time - origin) * theirRate;
  return (clip) =>
    (first > begin + SLACK && secondOf(clipStart(clip)) < first - SLACK) ||
    (last < end - SLACK && secondOf(clipEnd(clip)) > last + SLACK);
}

/** The seconds of its content that a group shows, with what was cut off it since. */
function shownOf(parts: readonly Layer[], rate: number): readonly [first: number, last: number] {
  const last = parts.at(-1)!;
  return [contentStart(parts[0]!), contentStart(last) + (clipEnd(last) - clipStart(last)) * rate];
}

interface KeptMoment {
  /** The second of its content that has gone on playing when it did on the side with the speed. */
  pivot: number;
  /** The second of its content that a group goes on playing when it did. */
  second: number;
  /** How long after its origin that plays then in the base, and on the other side. */
  after: number;
  theirAfter: number;
  /** How much later the group of the side with the speed plays. */
  shift: number;
}

function keptMoment(faster: Faster, clips: Regrouped, isFirst: boolean, keepsStart: boolean): KeptMoment {
  const { copies, old, parts, others, was, rate, theirRate } = faster;
  const [pivot, theirPivot] = [pivotOf(old, parts[0]!), pivotOf(old, others[0]!)];
  const second =
    disputedSecond(faster, pivot, isFirst) ?? (keepsStart ? keptSecond(faster, clips, pivot) : pivot);
  const theirTime = theirPivot / theirRate + (second - theirPivot) / was;
  // Where both have given it a speed, the other one came first.
  const drift = second === pivot ? 0 : second / theirRate - theirTime;
  const way = (second - pivot) * (1 / was - 1 / rate);
  const shift = Math.round((way + drift) * copies[0].fps) / copies[0].fps;
  return { pivot, second, shift, after: second / was + shift - way, theirAfter: theirTime + shift - way };
}

/** Where both have trimmed its start, or nothing would be left of both, the person's trim counts. */
function disputedSecond(
  { old, parts, others, rate, theirRate }: Faster,
  pivot: number,
  isFirst: boolean,
): number | undefined {
  const [begun, [own, ownEnd], [their, theirEnd]] = [
    contentStart(old),
    shownOf(parts, rate),
    shownOf(others, theirRate),
  ];
  const isNothingLeft = Math.min(ownEnd, theirEnd) < Math.max(own, their) + SLACK;
  if (isFirst) return isNothingLeft || own > begun + SLACK ? pivot : undefined;
  return isNothingLeft ? their : undefined;
}

/** A group keeps its start, also that which the other side has given it. */
function keptSecond(
  { copies: [base, , other], old, others, was, theirRate }: Faster,
  { joined, late, taken }: Regrouped,
  pivot: number,
): number {
  const like = others[0]!;
  const contentOf = (clip: Layer) => (clipStart(clip) - originOf(like)) * theirRate;
  const [begun, now] = [old, like].map(contentStart) as [number, number];
  const isForLate = late.some((clip) => !taken.includes(clip) && isSameDelta(contentOf(clip), now));
  const joinedIn = ({ layers }: Project) => layers.filter(({ id }) => joined.has(id));
  const start = Math.min(isForLate ? begun : now, ...joinedIn(other).map(contentOf));
  const first = Math.min(begun, ...joinedIn(base).map((clip) => (clipStart(clip) - originOf(old)) * was));
  return isSameDelta(start, first) ? pivot : start;
}

/** Whether a clip was moved with the group, and got as fast, before it was taken out. */
function hasGoneAlong({ copies: [base], before, old, others, was, theirRate }: Faster, clip: Layer): boolean {
  const from = clipStart(before.get(clip.id)!) - originOf(old);
  const origin = originOf(others[0]!);
  const start = origin + (from * was) / theirRate;
  const isThere = Math.abs(clipStart(clip) - start) < 1 / base.fps;
  const isLeft = isSameDelta(origin, originOf(old)) && isSameDelta(theirRate, was);
  return isThere && !isLeft && isFaster(clip, before, theirRate / was, base.fps);
}

/** Whether a clip plays so much faster than before. */
function isFaster(clip: Layer, before: Clips, factor: number, fps: number): boolean {
  const old = before.get(clip.id)!;
  if (old.video || isGroup(old)) return isSameDelta(contentRate(clip) / contentRate(old), factor);
  const [length, now] = [old, clip].map((one) => clipEnd(one) - clipStart(one)) as [number, number];
  return Math.abs(length / factor - now) < 1 / fps;
}

/** The second of its content that has gone on playing when it did: that with which the group began then, or does since. */
function pivotOf(old: Layer, group: Layer): number {
  const [was, rate] = [old, group].map(contentRate) as [number, number];
  const moved = (pivot: number) => Math.abs(originOf(group) - originOf(old) - pivot / was + pivot / rate);
  const [first, own] = [old, group].map(contentStart) as [number, number];
  return moved(own) < Math.min(moved(first), 0.02) ? own : first;
}

interface NewGroup {
  group: Layer;
  /** How much faster it plays than what is around it. */
  factor: number;
}

function newGroups({ layers }: Project, side: Project): NewGroup[] {
  const [before, now] = [byId(layers), byId(side.layers)];
  const isNew = (clip: Layer) => isGroup(clip) && !before.has(clip.id) && !before.has(familyOf(clip));
  return levelsOf(side, side.layers.filter(isNew))
    .flat()
    .map((group) => ({ group, factor: contentRate(group) / (now.get(group.groupId!)?.groupSpeed ?? 1) }))
    .filter(({ factor }) => !isSameDelta(factor, 1));
}

/** What a new group holds gets as fast before the others have that. */
function shareNewSpeed([base, side, other]: Copies, { group, factor }: NewGroup): void {
  const before = byId(base.layers);
  const held = side.layers.filter((clip) => clip.groupId === group.id && before.has(clip.id));
  const followed = held.filter((clip) => isFaster(clip, before, factor, base.fps));
  if (!followed.length) return;
  const ids = idsOf(held);
  const startIn = ({ layers }: Project) =>
    Math.min(...layers.flatMap((clip) => (ids.has(clip.id) ? clipStart(clip) : [])));
  const [begun, now] = [base, other].map(startIn) as [number, number];
  // Some may have moved in it since.
  const [at] = followed
    .map((clip) => clipStart(before.get(clip.id)!) - (clipStart(clip) - clipStart(group)) * factor)
    .sort((a, b) => Math.abs(a - begun) - Math.abs(b - begun));
  playApart(base, ids, before, { at: at!, factor });
  // It begins where its clips do by now.
  playApart(other, ids, before, { at: isSameDelta(at!, begun) ? now : at!, factor });
}

/** The other side's speed can be chosen. */
export function disputeSpeeds(
  { layers }: Project,
  disputed: readonly Disputed[],
  conflicts: Conflict[],
): void {
  for (const { id, rate } of disputed) {
    const group = layers.find((clip) => clip.id === id);
    if (!group) continue;
    const [start, factor] = [clipStart(group), contentRate(group) / rate];
    const timing = timeRange(start, start + (clipEnd(group) - start) * factor);
    const other = {
      ...group,
      timing,
      groupSpeed: rate,
      groupOrigin: start - (start - originOf(group)) * factor,
    };
    conflicts.push(
      conflictAt(['layers', id, TIMES], { base: undefined, local: timesOf(group), remote: timesOf(other) }),
    );
  }
}
