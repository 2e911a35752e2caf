/**
 * Merges two edited copies of a project: what comes out is what both would have got one after the other.
 *
 * What an edit means is spread over many values: a cut makes new clips, and a moved clip changes the times of its effects. So
 * cuts and times of either side are first given to all copies, by the functions that edits use, and each clip holds its effects.
 * Then independent edits change different values, and `mergeProject` joins them.
 */
import { isRecord } from '../base/checks.ts';
import { type Merged, mergeProject } from '../document/project-merge.ts';
import { fontUsers } from '../graphics/text/text-fonts.ts';
import type { Conflict, Layer, Project } from '../records/project.ts';
import { mergeApart } from './apart.ts';
import { mergeLooks } from './changed-looks.ts';
import {
  holdRanges,
  keepRangeIds,
  layRanges,
  shareLeftovers,
  shareLooks,
  trimRanges,
} from './clip-ranges.ts';
import { nameCuts, shareCuts } from './cuts/shared-cuts.ts';
import { redoCuts } from './cuts/undone-cuts.ts';
import { forgetLengths, holdEnds, holdLengths } from './forms/film-lengths.ts';
import { giveFrameRate, holdFrameRate } from './forms/frame-rates.ts';
import { changeWhatIsLeft, holdFilms, playFiles, shareFiles } from './forms/played-files.ts';
import { partNames, shareNames } from './forms/renamed-clips.ts';
import { dropRepeatedRests } from './forms/repeated-rests.ts';
import { holdStills, playStills } from './forms/replaced-stills.ts';
import { settleRounding } from './forms/rounded-times.ts';
import { keepInCanvas, shareCanvas } from './forms/shared-canvas.ts';
import { shareWords } from './forms/shared-words.ts';
import { holdSlips, playSlipped } from './forms/slipped-films.ts';
import { keepSoundTracks } from './forms/sound-tracks.ts';
import { giveTextSizes, holdTextSizes } from './forms/text-sizes.ts';
import { holdWordNames, nameByWords } from './forms/word-names.ts';
import { forgetParts, leaveOutEffects, noteParts } from './forms/written-parts.ts';
import { groupRests } from './forms/written-rests.ts';
import { partCrossedGroups } from './groups/crossed-groups.ts';
import { shareDissolved } from './groups/dissolved-groups.ts';
import {
  beginWithFilm,
  fittingGroups,
  groupBeginnings,
  groupEdges,
  growGroups,
} from './groups/group-lengths.ts';
import { keepOrigins } from './groups/group-origins.ts';
import { disputeSpeeds, shareSpeeds } from './groups/group-speeds.ts';
import { shareHalves } from './groups/joined-halves.ts';
import { nameGroupsApart } from './groups/named-apart.ts';
import { restageClips } from './groups/regrouped-places.ts';
import { dropCovered, showUncovered } from './groups/uncovered-clips.ts';
import { areOneSided, joinValues } from './joined-values.ts';
import { type KeptClip, withNotes } from './kept-clips.ts';
import { listedOnce } from './listed-once.ts';
import { shareFollowing } from './places/followed-ends.ts';
import { nameApart, replayFilms } from './places/replayed-groups.ts';
import { disputeWrittenSpeeds, leaveWrittenSpeeds } from './places/written-speeds.ts';
import { returnSounds, sharePartings } from './returned-sounds.ts';
import { alignRanges } from './settled-ranges.ts';
import { moveWithScenes, settleScenes, shareScenes } from './settled-scenes.ts';
import { growToContent, leaveGoneGroups, overlapsIn, settleTracks } from './settled-tracks.ts';
import { keepAllElse, shareContents } from './shared-contents.ts';
import { keptGroups, movedAlong, partsInTwins, shareDeletions } from './shared-deletions.ts';
import { shareEdits } from './shared-edits.ts';
import { leaveOutEmpty, shareLists, withSceneFolders } from './shared-lists.ts';
import { shareOutput, sharePlaces } from './shared-places.ts';
import { shareTimes } from './shared-times.ts';
import { byId, isFilm, leaveOut, type Sides, wholeCopy } from './sides.ts';
import { keepInStep, pairsIn, pairsInStep } from './sounds-in-step.ts';
import {
  disputeOverlaps,
  dropTakeovers,
  keepTakeovers,
  layBehind,
  overlapsOf,
  takeoversSince,
  withParts,
  withTakeover,
} from './takeovers.ts';
import { inDocument } from './told-conflicts.ts';

/**
 * Local is the person's side: it wins where both changed one thing, and the other value is named. `tell` hears of faults, with which only plain
 * values were joined.
 */
export function mergeDocuments<T>(
  base: T,
  local: T,
  remote: T,
  tell: (fault: unknown) => void = () => {},
): Merged<T> {
  // The steps of `mergeFilms` may throw at any point. Nothing has been returned by then, so the
  // fallback starts again from the same three arguments.
  try {
    return mergeFilms(base, local, remote);
  } catch (error) {
    // `tell` runs before the fallback, so it must not throw: its own error would go to the caller
    // and the plain join would not be reached.
    tell(error);
    // No save may fail for a fault of the merge: plain values can always be joined.
    return mergeProject(base, local, remote);
  }
}

/** The merge by itself, whose faults are thrown. */
export function mergeFilms<T>(base: T, local: T, remote: T): Merged<T> {
  // Past this check all three values are films, which the steps below rely on. One value of
  // another kind is enough to send all three to the plain join.
  if (areOneSided(base, local, remote) || !isFilm(base) || !isFilm(local) || !isFilm(remote))
    return mergeProject(base, local, remote);
  const sides = withSceneFolders(listedOnce<Project>(base, local, remote));
  // Each way is tried only if the one before it gave null or undefined, so `mergeEdits` is the
  // last resort and must always give a result.
  return (mergeLooks(sides) ?? mergeApart(sides) ?? mergeEdits(...sides)) as Merged<T & Project>;
}

/**
 * Works in two halves around `joinValues`. Before it, the steps rewrite three copies so that
 * independent edits touch different values; after it, they repair the one joined project. Many
 * steps come in pairs: an early one takes something out of the sides and returns what a late one
 * needs to settle it. Moving a step means checking its partner too. All steps report into the one
 * `conflicts` array.
 */
function mergeEdits(base: Project, local: Project, remote: Project): Merged<Project> {
  // The order base, local, remote is fixed, and indexes 0, 1 and 2 are used for it below. The
  // parameters keep their own names because the last steps read them again.
  const sides = [base, local, remote].map(wholeCopy) as unknown as Sides;
  const conflicts: Conflict[] = [];
  const giveNames = partNames(sides);
  shareNames(sides);
  nameGroupsApart(sides);
  partCrossedGroups(sides, conflicts);
  sharePartings(sides);
  groupRests(sides);
  const noted = noteParts(sides);
  dropRepeatedRests(sides);
  const rates = holdFrameRate(sides);
  settleRounding(sides);
  // Unlike the other things held here, the ends are released on the sides, just before the values
  // are joined, and not on the project.
  const releaseEnds = holdEnds(sides);
  const lengths = holdLengths(sides);
  shareCanvas(sides, conflicts);
  keepRangeIds(sides);
  keepSoundTracks(sides);
  const named = holdWordNames(sides);
  const drawn = holdTextSizes(sides);
  shareOutput(sides, conflicts);
  shareScenes(sides, conflicts);
  moveWithScenes(sides);
  holdStills(sides);
  holdFilms(sides);
  const slips = holdSlips(sides);
  redoCuts(sides);
  // Read from the base before edits are shared, since `returnSounds` needs the films that were
  // paired with sounds at this point.
  const inStep = new Set(pairsIn(sides[0]).map(({ film }) => film.id));
  shareEdits(sides);
  returnSounds(sides, inStep);
  // Overlaps and pairs are noted here, before cuts, speeds and times are shared, and are used only
  // once the joined project is settled.
  const overlaps = overlapsIn(sides);
  const pairs = pairsInStep(sides);
  const dissolved = shareDissolved(sides);
  restageClips(sides);
  const written = leaveWrittenSpeeds(sides);
  shareFollowing(sides, conflicts);
  changeWhatIsLeft(sides);
  keepOrigins(sides);
  const joined = sides.map(overlapsOf);
  const disputed = shareSpeeds(sides);
  const beginnings = groupBeginnings(sides);
  // Each side is compared with the base and with the opposite side: local gets [base, local,
  // remote], remote gets [base, remote, local], and the base itself gets [base, base, local].
  // `joined` was read before speeds were shared.
  const takeovers = sides.map((side, index) =>
    takeoversSince([sides[0], side, sides[index === 1 ? 2 : 1]], joined[index]!),
  );
  const reaches = sides.map((side, index) => dropTakeovers(side, takeovers[index]!));
  const layInFront = layBehind(sides, takeovers);
  nameCuts(sides);
  // The names given here last only while `replayFilms` runs; `nameAgain` ends that before cuts are
  // shared.
  const nameAgain = nameApart(sides);
  // Only the first half of the replay. The returned function runs after cuts, looks and halves are
  // shared, and gives the speeds that `shareTimes` takes.
  const replayParts = replayFilms(sides, dissolved);
  nameAgain();
  layInFront();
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
  shareWords(sides, conflicts);
  // Kept as well as reported: `keepAllElse` needs the same list once there is a project.
  const contents = shareContents(sides);
  conflicts.push(...contents);
  shareLists(sides);
  // Local and remote are each measured against the base while the sides are still apart;
  // `growGroups` uses both results after the join.
  const made = [fittingGroups(sides[0], sides[1]), fittingGroups(sides[0], sides[2])];
  // `beginnings` is spread last, so it wins over a field of the same name from `groupEdges`.
  const edges = { ...groupEdges(sides, cuts.own, reaches), ...beginnings };
  const dropped = sides.map((side, index) => withParts(side, takeovers[index]!, cuts.own[index]!));
  // Holds ids from all three sides, so a clip counts as following even if only one side has it in
  // its list.
  const following = new Set(dropped.flat().map(({ id }) => id));
  const notes = { groups: keptGroups(sides), along: movedAlong(sides) };
  const before = shareTimes(sides, { ...cuts, speeds, following }, edges, conflicts);
  shareDeletions(sides, cuts, notes, conflicts);
  sharePlaces(sides, conflicts);
  releaseEnds();
  // From here on the steps change `project`; where they still take `sides`, it is for comparison.
  const { project, conflicts: found } = joinValues(sides, cuts.shared);
  // Goes from the last side back to the first: [[a], [b, c], [d]] is handled as d, c, b, a.
  // `toReversed` makes a new array, so `dropped` keeps its order for the steps below.
  keepTakeovers(project, dropped.flat().toReversed());
  growGroups(project, { before, made, edges });
  disputeSpeeds(project, disputed, conflicts);
  disputeWrittenSpeeds(project, written, conflicts);
  leaveGoneGroups(project, sides);
  beginWithFilm(project);
  keepInStep(project, pairs);
  settleTracks(project, sides, overlaps);
  disputeOverlaps(project, dropped, conflicts);
  keepAllElse(project, contents);
  // Needs the held frame rates, and comes before `giveFrameRate` puts a rate on the project.
  trimRanges(project, rates);
  layRanges(project, sides);
  growToContent(project);
  giveFrameRate(project, rates, conflicts);
  settleScenes(project);
  keepInCanvas(project);
  withUsedFonts(project, sides);
  conflicts.push(...found.flatMap((conflict) => inDocument(conflict, project, sides)));
  // Clips inside a conflict are named too, so that either choice carries its name, not just the
  // one now in the project.
  nameByWords([...project.layers, ...conflicts.flatMap(disputedClips)], named);
  giveTextSizes(project, drawn, conflicts);
  playSlipped(project, slips, conflicts);
  playFiles(project, conflicts);
  playStills(project, conflicts);
  forgetLengths(project, lengths, conflicts);
  giveNames(project, conflicts);
  // Compares with the documents as they were passed in, not with the reworked copies.
  leaveOut(project, [local, remote]);
  leaveOutEmpty(project, [local, remote]);
  forgetParts(project, noted);
  // Without conflicts nothing asks for these ids, so an empty list will do.
  const left = byId(conflicts.length ? project.layers : []);
  const isOfGone = ({ path: [list, id, field], remote }: Conflict) =>
    list === 'layers' &&
    field &&
    (!left.has(id!) || (field === 'groupId' && remote && !left.has(`${remote}`)));
  // Drops a conflict about one field of a clip that is no longer there, and one about `groupId`
  // whose remote group is gone. A conflict about a whole clip has no field and stays, even if the
  // clip is gone. A null remote `groupId` stays too while its clip is there, as it names no group.
  const open = conflicts.filter((conflict) => !isOfGone(conflict));
  const told = open.map((conflict) =>
    withNotes(withTakeover(conflict, remote, dropped[2]!), [base, local, remote]),
  );
  return { project, conflicts: told };
}

/** The clips that somebody chooses as a whole, with all that they hold. */
function disputedClips({ path: [list, _, field], local, remote }: Conflict): Layer[] {
  // With a field in the path, only one value is disputed and not the clip.
  if (list !== 'layers' || field) return [];
  // A side that deleted the clip has no record here and is passed over.
  const clips = [local, remote].filter(isRecord) as unknown as KeptClip[];
  // Goes one level down: the clip and its own `layers`, but not what those hold in turn.
  return clips.flatMap((clip) => [clip, ...(clip.layers ?? [])]);
}

/** Gives back the fonts that one side let go of while the other gave them to a text. */
function withUsedFonts(project: Project, sides: Sides): void {
  // A copy, so the project's own list stays as it is until something is added.
  const fonts = [...(project.fonts ?? [])];
  for (const font of sides.flatMap((side) => side.fonts ?? [])) {
    // Checked against the growing list, so a font found on several sides is added once, from the
    // first side that has it: base, then local, then remote.
    const isThere = fonts.some(({ id }) => id === font.id);
    // A font without users in the joined project stays out, so deleting an unused font holds.
    if (!isThere && fontUsers(project.layers, font.id).length) fonts.push(font);
  }
  // Assigned only if a font was added, so a project without `fonts` does not gain an empty list.
  if (fonts.length > (project.fonts?.length ?? 0)) project.fonts = fonts;
}
