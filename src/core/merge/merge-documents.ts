/**
 * Merges two edited copies of a project: what comes out is what both would have got one after the other.
 *
 * What an edit means is spread over many values: a cut makes new clips, and a moved clip changes the times of its effects. So
 * cuts and times of either side are first given to all copies, by the functions that edits use, and each clip holds its effects.
 * Then independent edits change different values, and `mergeProject` joins them.
 */
import { isRecord } from '../base/checks.ts';
import { definedOnly, setOwn } from '../base/clone.ts';
import { clipStart, clipTrackId } from '../clips/clips.ts';
import { shiftSpan } from '../clips/time-span.ts';
import {
  conflictAt,
  entities,
  joinProject,
  type Merged,
  mergeProject,
  ORDER,
  projectEqual,
} from '../document/project-merge.ts';
import { fontUsers } from '../graphics/text/text-fonts.ts';
import type { Conflict, Layer, Project, Track } from '../records/project.ts';

import { mergeLooks } from './changed-looks.ts';
import {
  type HeldRange,
  holdRanges,
  keepRangeIds,
  laidRange,
  layRanges,
  shareLeftovers,
  shareLooks,
  trimRanges,
} from './clip-ranges.ts';
import { shareDissolved } from './dissolved-groups.ts';
import { forgetLengths, holdEnds, holdLengths } from './film-lengths.ts';
import { shareFollowing } from './followed-ends.ts';
import { giveFrameRate, holdFrameRate } from './frame-rates.ts';
import { exactly } from './given-times.ts';
import {
  beginWithFilm,
  earlyGroups,
  fittingGroups,
  groupEdges,
  growGroups,
  keepOrigins,
} from './group-lengths.ts';
import { disputeSpeeds, shareSpeeds } from './group-speeds.ts';
import { shareHalves } from './joined-halves.ts';
import { type KeptClip, withNotes } from './kept-clips.ts';
import { changeWhatIsLeft, holdFilms, playFiles, shareFiles } from './played-files.ts';
import { restageClips } from './regrouped-places.ts';
import { dropRepeatedRests } from './repeated-rests.ts';
import { holdStills, playStills } from './replaced-stills.ts';
import { nameApart, replayFilms } from './replayed-groups.ts';
import { returnSounds } from './returned-sounds.ts';
import { alignRanges } from './settled-ranges.ts';
import { moveWithScenes, settleScenes } from './settled-scenes.ts';
import { growToContent, leaveGoneGroups, overlapsIn, settleTracks } from './settled-tracks.ts';
import { keepInCanvas, shareCanvas } from './shared-canvas.ts';
import { keepAllElse, shareContents } from './shared-contents.ts';
import { nameCuts, shareCuts } from './shared-cuts.ts';
import { keptGroups, movedAlong, partsInTwins, shareDeletions } from './shared-deletions.ts';
import { leaveOutEmpty, shareLists } from './shared-lists.ts';
import { shareOutput, sharePlaces } from './shared-places.ts';
import { shareRows } from './shared-rows.ts';
import { shareTimes } from './shared-times.ts';
import { byId, clipsById, isFilm, leaveOut, type Sides, wholeCopy } from './sides.ts';
import { keepSoundTracks } from './sound-tracks.ts';
import { keepInStep, pairsInStep } from './sounds-in-step.ts';
import {
  disputeOverlaps,
  dropTakeovers,
  keepTakeovers,
  overlapsOf,
  takeoversSince,
  withParts,
  withTakeover,
} from './takeovers.ts';
import { giveTextSizes, holdTextSizes } from './text-sizes.ts';
import { dropCovered, showUncovered } from './uncovered-clips.ts';
import { redoCuts } from './undone-cuts.ts';
import { holdWordNames, isCalled, nameByWords } from './word-names.ts';
import { forgetParts, leaveOutEffects, noteParts } from './written-parts.ts';

/** Local is the person's side: it wins where both changed one thing, and the other value is named. */
export function mergeDocuments<T>(base: T, local: T, remote: T): Merged<T> {
  try {
    return mergeFilms(base, local, remote);
  } catch {
    // No save may fail for a fault of the merge: plain values can always be joined.
    return mergeProject(base, local, remote);
  }
}

/** The merge by itself, whose faults are thrown. */
export function mergeFilms<T>(base: T, local: T, remote: T): Merged<T> {
  if (areOneSided(base, local, remote) || !isFilm(base) || !isFilm(local) || !isFilm(remote))
    return mergeProject(base, local, remote);
  const sides: Sides = [base, local, remote];
  return (mergeLooks(sides) ?? mergeEdits(...sides)) as Merged<T & Project>;
}

function mergeEdits(base: Project, local: Project, remote: Project): Merged<Project> {
  const sides = [base, local, remote].map(wholeCopy) as unknown as Sides;
  const conflicts: Conflict[] = [];
  const noted = noteParts(sides);
  dropRepeatedRests(sides);
  const rates = holdFrameRate(sides);
  const releaseEnds = holdEnds(sides);
  const lengths = holdLengths(sides);
  shareCanvas(sides, conflicts);
  keepRangeIds(sides);
  keepSoundTracks(sides);
  const named = holdWordNames(sides);
  const drawn = holdTextSizes(sides);
  shareOutput(sides, conflicts);
  moveWithScenes(sides);
  holdStills(sides);
  holdFilms(sides, [base, local, remote]);
  redoCuts(sides);
  returnSounds(sides);
  const overlaps = overlapsIn(sides);
  const pairs = pairsInStep(sides);
  const dissolved = shareDissolved(sides);
  restageClips(sides);
  shareRows(sides, conflicts);
  shareFollowing(sides, conflicts);
  changeWhatIsLeft(sides);
  keepOrigins(sides);
  const joined = sides.map(overlapsOf);
  const disputed = shareSpeeds(sides);
  const early = earlyGroups(sides);
  const takeovers = sides.map((side, index) =>
    takeoversSince([sides[0], side, sides[index === 1 ? 2 : 1]], joined[index]!),
  );
  const reaches = sides.map((side, index) => dropTakeovers(side, takeovers[index]!));
  nameCuts(sides);
  const nameAgain = nameApart(sides);
  const replayParts = replayFilms(sides, dissolved);
  nameAgain();
  const shared = shareCuts(sides, conflicts);
  shareFiles(sides);
  dropCovered(sides);
  holdRanges(sides);
  alignRanges(sides);
  showUncovered(sides);
  leaveOutEffects(sides, noted);
  // Nothing of anybody's work is lost with either.
  const cuts = { ...shared, trimmed: new Set([...shared.trimmed, ...partsInTwins(sides)]) };
  shareLooks(sides);
  shareLeftovers(sides);
  shareHalves(sides);
  const speeds = replayParts();
  const contents = shareContents(sides);
  conflicts.push(...contents);
  shareLists(sides);
  const made = [fittingGroups(sides[0], sides[1]), fittingGroups(sides[0], sides[2])];
  const edges = { ...groupEdges(sides, cuts.own, reaches), early };
  const dropped = sides.map((side, index) => withParts(side, takeovers[index]!, cuts.own[index]!));
  const following = new Set(dropped.flat().map(({ id }) => id));
  const notes = { groups: keptGroups(sides), along: movedAlong(sides) };
  const before = shareTimes(sides, { ...cuts, speeds, following }, edges, conflicts);
  shareDeletions(sides, cuts, notes, conflicts);
  sharePlaces(sides, conflicts);
  releaseEnds();
  const settled = settledClips(sides);
  const [b, l, r] = sides.map((side) => packed(side, settled)) as [Project, Project, Project];
  const merged = joinProject(withBegun(withListedTracks(b, l, r), l, r) as Project, l, r);
  const project = unpacked(wholeCopy(merged.project), sides, settled);
  // The library shows its files by their names, or as they came.
  const isOrder = ([list, id]: readonly string[]) =>
    id === ORDER && (isOrdered(project, list!, sides, cuts.shared) || list === 'assets');
  const found = merged.conflicts.filter(({ path }) => !isOrder(path));
  keepTakeovers(project, dropped.flat().toReversed());
  growGroups(project, { before, made, edges });
  disputeSpeeds(project, disputed, conflicts);
  leaveGoneGroups(project, sides);
  beginWithFilm(project);
  keepInStep(project, pairs);
  settleTracks(project, sides, overlaps);
  disputeOverlaps(project, dropped, conflicts);
  keepAllElse(project, contents);
  trimRanges(project, rates);
  layRanges(project, sides);
  growToContent(project);
  giveFrameRate(project, rates, conflicts);
  settleScenes(project);
  keepInCanvas(project);
  withUsedFonts(project, sides);
  conflicts.push(...found.flatMap((conflict) => inDocument(conflict, project, sides)));
  nameByWords([...project.layers, ...conflicts.flatMap(disputedClips)], named);
  giveTextSizes(project, drawn, conflicts);
  playFiles(project, conflicts);
  playStills(project, conflicts);
  forgetLengths(project, lengths, conflicts);
  leaveOut(project, [local, remote]);
  leaveOutEmpty(project, [local, remote]);
  forgetParts(project, noted);
  const left = byId(project.layers);
  const isOfGone = ({ path: [list, id, field], remote }: Conflict) =>
    list === 'layers' &&
    field &&
    (!left.has(id!) || (field === 'groupId' && remote && !left.has(`${remote}`)));
  const open = conflicts.filter((conflict) => !isOfGone(conflict));
  const told = open.map((conflict) =>
    withNotes(withTakeover(conflict, remote, dropped[2]!), [base, local, remote]),
  );
  return { project, conflicts: told };
}

/** The clips that somebody chooses as a whole, with all that they hold. */
function disputedClips({ path: [list, _, field], local, remote }: Conflict): Layer[] {
  if (list !== 'layers' || field) return [];
  const clips = [local, remote].filter(isRecord) as unknown as KeptClip[];
  return clips.flatMap((clip) => [clip, ...(clip.layers ?? [])]);
}

/** Whether no two sides have to be joined, since one of them has it all. */
const areOneSided = (base: unknown, local: unknown, remote: unknown): boolean =>
  withAll(base, local, remote) !== undefined;

/** The side that has all that was changed, if one does. */
function withAll<T>(base: T, local: T, remote: T): { value: T } | undefined {
  if (projectEqual(local, remote) || projectEqual(base, remote)) return { value: local };
  return projectEqual(base, local) ? { value: remote } : undefined;
}

/** What holds the time of an effect is one value, and so is the frame of a group. The lane of an effect is nobody's wish. */
type PackedRange = Omit<HeldRange, 'start' | 'end' | 'lane' | 'own'> & { when: [Partial<HeldRange>] };

/** The clips of which one side has all that was changed, as that side has them. Most of a long film is so, and needn't be joined. */
function settledClips([base, local, remote]: Sides): Map<string, Layer> {
  const [before, theirs] = clipsById([base, remote]);
  const settled = new Map<string, Layer>();
  for (const clip of local.layers) {
    const found = withAll(before.get(clip.id), clip, theirs.get(clip.id));
    if (found?.value) settled.set(clip.id, found.value);
  }
  return settled;
}

function packed(project: Project, settled: ReadonlyMap<string, Layer>): Project {
  const layers = project.layers.map((clip) => {
    const known = settled.get(clip.id);
    if (known) return known;
    const held = (clip.effects ?? []) as HeldRange[];
    const effects = held.map(({ start, end, preRoll, motion, lane: _, own: __, ...range }): PackedRange => {
      const when = { start, end, ...(preRoll && { preRoll }), ...(motion && { motion }) };
      return { ...range, when: [when] };
    });
    const { frame } = clip;
    return { ...clip, effects, ...(frame && { frame: [frame] }) } as unknown as Layer;
  });
  return { ...project, layers };
}

function unpacked(project: Project, sides: Sides, settled: ReadonlyMap<string, Layer>): Project {
  const [before, mine, theirs] = clipsById(sides);
  for (const clip of project.layers) {
    if (settled.has(clip.id)) continue;
    if (clip.frame) clip.frame = (clip.frame as unknown as [Layer['frame']])[0];
    if (!clip.effects) continue;
    const [b, l, r] = [before, mine, theirs].map((known) => byId(known.get(clip.id)?.effects as HeldRange[]));
    clip.effects = (clip.effects as unknown as PackedRange[]).map((range) => {
      const [old, own, other] = [b, l, r].map((ranges) => ranges!.get(range.id));
      const isMoved = other && own && old && other.lane !== old.lane && own.lane === old.lane;
      return unpackedRange(range, (isMoved ? other : own) ?? other!);
    });
  }
  return project;
}

function unpackedRange(range: PackedRange, { lane, own }: HeldRange): HeldRange {
  const { id, when, effect, enabled, ...rest } = range;
  const { start, end, preRoll, motion } = when[0];
  return definedOnly({ id, start, end, preRoll, effect, enabled, motion, ...rest, lane, own }) as HeldRange;
}

/**
 * Orders a list in which both sides have put new records where no order suits all. Only when both also changed the order of what was
 * there, somebody has to choose. `groups` are the new ones that all copies have got.
 */
function isOrdered(project: Project, list: string, sides: Sides, groups: ReadonlySet<string>): boolean {
  const records = Reflect.get(project, list) as { id: string }[];
  const [base, local, remote] = sides.map((side) =>
    (Reflect.get(side, list) as { id: string }[]).map(({ id }) => id),
  );
  // Programs put the track of a film's sound in places of their own, where it covers nothing. New groups were in no order before.
  const isLoose = (record: { id: string }) =>
    groups.has(record.id) || Reflect.get(record, 'kind') === 'audio';
  const loose = new Set(records.filter(isLoose).map(({ id }) => id));
  const isKept = (order: readonly string[]) => {
    const there = new Set(order);
    const old = base!.filter((id) => there.has(id) && !loose.has(id));
    const known = new Set(old);
    return projectEqual(
      old,
      order.filter((id) => known.has(id)),
    );
  };
  const [host, guest] = isKept(remote!) ? [local!, remote!] : [remote!, local!];
  if (!isKept(guest)) return false;
  const order = [...host];
  const listed = new Set(host);
  const before = new Set(base);
  const isOld = (id: string) => before.has(id) && !loose.has(id);
  const [last, front] = [guest.findLastIndex(isOld), host.findLastIndex(isOld)];
  for (const [place, id] of guest.entries()) {
    // What lay in front of everything does so in the other order, too.
    const behind = place === last + 1 ? host[front] : guest[place - 1];
    if (!listed.has(id)) order.splice(order.indexOf(behind!) + 1, 0, id);
  }
  const places = new Map(order.map((id, place) => [id, place]));
  records.sort((a, b) => (places.get(a.id) ?? -1) - (places.get(b.id) ?? -1));
  return true;
}

/** A conflict as one of the document, in which effects lie on lanes. */
function inDocument(conflict: Conflict, project: Project, sides: Sides): Conflict[] {
  const [list, id, field, rangeId, part, ...rest] = conflict.path;
  if (list === 'layers' && !field && id !== ORDER) {
    // Effects were packed for the comparison alone.
    const [base, local, remote] = sides.map(({ layers }) => layers.find((clip) => clip.id === id));
    return [{ ...conflict, base, local, remote }];
  }
  if (list === 'layers' && field === 'frame') {
    const [base, local, remote] = [conflict.base, conflict.local, conflict.remote].map((value) =>
      Array.isArray(value) ? value[0] : value,
    );
    return [{ ...conflict, base, local, remote }];
  }
  if (list !== 'layers' || field !== 'effects' || !rangeId) {
    // The order of clips follows from that of their tracks, and those come and go with their clips, and lie in their groups.
    const isTheirs =
      list === 'layers'
        ? id === ORDER && project.tracks
        : list === 'tracks' && (field === 'groupId' || (!field && isGone(conflict)));
    return isTheirs || isMadeUp(conflict, sides) ? [] : [conflict];
  }
  // Which effect comes first on a lane follows from their times.
  if (rangeId === ORDER) return [];
  const clip = project.layers.find((layer) => layer.id === id)!;
  const ranges = sides.map((side) => heldRange(side, clip, rangeId));
  const held = ranges[1] ?? ranges[2] ?? ranges[0]!;
  const { lane, own = rangeId } = held;
  // The side whose effect it is now may have none on lanes.
  const isOnClip = lane === undefined || clip.effects?.some(({ id }) => id === own);
  const now = isOnClip ? undefined : laidPlace(project, clip, own);
  const path = now
    ? ['tracks', now.track, 'effectTracks', now.lane, 'effects', own]
    : isOnClip
      ? ['layers', id!, 'effects', own]
      : ['tracks', clipTrackId(clip), 'effectTracks', lane, 'effects', own];
  if (part !== undefined && part !== 'when') {
    const inside = [...path, part, ...rest];
    return [conflictAt(inside, conflict)];
  }
  const [base, local, remote] = ranges.map((range) => range && laidRange(clip, range));
  return [conflictAt(path, { base, local, remote })];
}

/** Whether nobody has chosen a name: programs number tracks, or call them after what lies first on them. */
function isMadeUp({ path: [list, id, field] }: Conflict, [, ...sides]: Sides): boolean {
  if (field !== 'name' || list !== 'tracks') return field === 'autoName';
  return sides.every(({ tracks, layers }) => {
    const { name, autoName } = tracks!.find((track) => track.id === id)!;
    return autoName || layers.some((clip) => clipTrackId(clip) === id && isCalled(clip, name));
  });
}

const isGone = ({ local, remote }: Conflict) => local === undefined || remote === undefined;

/** An effect of one side, at its time in the merged clip, which a transition may have moved since. */
function heldRange({ layers }: Project, clip: Layer, id: string): HeldRange | undefined {
  const own = layers.find((other) => other.id === clip.id);
  const range = own?.effects?.find((effect) => effect.id === id);
  const delta = own ? clipStart(clip) - clipStart(own) : 0;
  if (!range || !delta) return range;
  const moved = { ...range };
  shiftSpan(moved, delta, exactly);
  return moved;
}

function laidPlace(project: Project, clip: Layer, id: string): { track: string; lane: string } | undefined {
  for (const track of project.tracks ?? []) {
    const lane = track.effectTracks?.find(({ effects }) =>
      effects.some((range) => range.clipId === clip.id && range.id === id),
    );
    if (lane) return { track: track.id, lane: lane.id };
  }
  return undefined;
}

/** Gives back the fonts that one side let go of while the other gave them to a text. */
function withUsedFonts(project: Project, sides: Sides): void {
  const fonts = [...(project.fonts ?? [])];
  for (const font of sides.flatMap((side) => side.fonts ?? [])) {
    const isThere = fonts.some(({ id }) => id === font.id);
    if (!isThere && fontUsers(project.layers, font.id).length) fonts.push(font);
  }
  if (fonts.length > (project.fonts?.length ?? 0)) project.fonts = fonts;
}

/** Documents may leave out the tracks of their clips: what both sides list alike of one was there before. */
function withListedTracks(base: Project, local: Project, remote: Project): Project {
  const [before, theirs] = [base, remote].map(({ tracks }) => byId(tracks));
  const listed = (local.tracks ?? []).flatMap((track): Track[] => {
    const other = theirs!.get(track.id);
    if (!other || before!.has(track.id)) return [];
    const alike = Object.entries(track).filter(([key, value]) =>
      projectEqual(value, Reflect.get(other, key)),
    );
    return [Object.fromEntries(alike) as unknown as Track];
  });
  return listed.length ? { ...base, tracks: [...(base.tracks ?? []), ...listed] } : base;
}

/** Records of values that are each set by themselves. Others, as masks, only make sense whole. */
const LOOSE = new Set(['placement', 'video']);

/** The base with an empty list or record wherever both sides began one, so that they are joined. */
function withBegun(base: unknown, local: unknown, remote: unknown): unknown {
  if (areOneSided(base, local, remote)) return base;
  if (isRecord(base) && isRecord(local) && isRecord(remote)) {
    const copy = { ...base };
    for (const key of Object.keys(local)) {
      if (!Object.hasOwn(remote, key)) continue;
      const own = Object.hasOwn(base, key) ? base[key] : undefined;
      const before = key === 'video' && isRecord(own) ? withUsual(own, [local[key], remote[key]]) : own;
      const value =
        begun(key, before, [local[key], remote[key]]) ?? withBegun(before, local[key], remote[key]);
      if (value !== own) setOwn(copy, key, value);
    }
    return copy;
  }
  const [b, l, r] = [base, local, remote].map(entities);
  if (!b || !l || !r) return base;
  return [...b].map(([id, item]) => (l.has(id) && r.has(id) ? withBegun(item, l.get(id), r.get(id)) : item));
}

/** How a film plays where a document doesn't say so. Who writes that out has changed nothing. */
const USUAL = { loop: false, volume: 1 };

function withUsual(base: Record<string, unknown>, sides: readonly unknown[]): Record<string, unknown> {
  const isWrittenOut = ([key, usual]: [string, unknown]) => {
    const values = sides.map((side) => isRecord(side) && side[key]);
    return base[key] === undefined && !values.includes(undefined) && values.includes(usual);
  };
  const written = Object.entries(USUAL).filter(isWrittenOut);
  return written.length ? { ...base, ...Object.fromEntries(written) } : base;
}

function begun(key: string, before: unknown, values: readonly unknown[]): object | undefined {
  if (before !== undefined) return undefined;
  if (values.every(entities)) return [];
  return LOOSE.has(key) && values.every(isRecord) ? {} : undefined;
}
