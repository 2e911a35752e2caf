/** What follows from other edits, or only makes sense as a whole, is one side's or made anew: nobody has to choose between halves. */
import { clone } from '../base/clone.ts';
import { clipTrackId } from '../clips/clips.ts';
import { conflictAt, projectEqual } from '../document/project-merge.ts';
import type { Conflict, Layer, Project, Track } from '../records/project.ts';
import { bothWays, byId, clipsById, type Sides } from './sides.ts';

export function sharePlaces(sides: Sides, conflicts: Conflict[]): void {
  const [base, local, remote] = sides;
  shareLengths(sides);
  renameMarkers(base, local, remote);
  for (const [side, other] of bothWays([local, remote])) showTracks(base, side, other);
  const [before, theirs] = clipsById([base, remote]);
  const known = byId(base.tracks);
  const mine = byId(local.layers);
  /** Whoever dissolves a group has its clips one level higher: nobody has chosen that place for them. */
  const isFreed = ({ groupId }: Layer, clip: Layer, left: ReadonlyMap<string, Layer>) =>
    groupId !== undefined && !left.has(groupId) && clip.groupId === before.get(groupId)?.groupId;
  for (const clip of local.layers) {
    const [old, other] = [before.get(clip.id), theirs.get(clip.id)];
    if (!old || !other || (clip.groupId === old.groupId && clip.trackId === old.trackId)) continue;
    const areGroups = [clip, other].every(({ groupId }) => groupId !== old.groupId);
    if (areGroups && isFreed(old, other, theirs)) takePlace(other, clip);
    else if (areGroups && isFreed(old, clip, mine)) takePlace(clip, other);
    else sharePlace([old, clip, other], known, conflicts);
  }
}

/** The timeline grows with what lies on it. */
export function shareLengths(sides: Sides): void {
  const [base, local, remote] = sides.map((side) => side.durationInFrames) as [number, number, number];
  if (local === base || remote === base) return;
  for (const side of sides) side.durationInFrames = Math.max(local, remote);
}

/**
 * What finds no room on a hidden track gets a hidden one right behind it, or in front of the clip from which it takes over. Where one side
 * shows the first, it shows both.
 */
function showTracks(base: Project, { tracks }: Project, other: Project): void {
  const hidden = base.tracks?.filter(({ visible }) => visible === false) ?? [];
  if (!hidden.length) return;
  const [before, now] = [base.tracks, tracks].map(byId);
  const isShownAgain = ({ id, visible }: Track) => visible === false && now!.get(id)?.visible !== false;
  const areAllShown = hidden.every(isShownAgain);
  const clips = byId(base.layers);
  const wasSeen = (clip: Layer) => {
    const old = clips.get(clip.id);
    return old !== undefined && hidden.every(({ id }) => id !== clipTrackId(old));
  };
  // Subtitles never lie on a film's track: who hides theirs wants that, and who hides what was seen.
  const isWanted = (clip: Layer) => clip.text?.role === 'subtitle' || wasSeen(clip);
  const wanted = new Set(other.layers.filter(isWanted).map(clipTrackId));
  let isShown = false;
  for (const track of other.tracks ?? []) {
    const old = before!.get(track.id);
    if (old) isShown = isShownAgain(old);
    else if ((isShown || areAllShown) && !wanted.has(track.id)) delete track.visible;
  }
}

/** A clip's track and its group go together where both sides have changed one of them. */
function sharePlace(
  [base, local, remote]: readonly [Layer, Layer, Layer],
  known: ReadonlyMap<string, Track>,
  conflicts: Conflict[],
): void {
  const isNew = (clip: Layer, key: 'groupId' | 'trackId') => clip[key] !== base[key];
  const areGroups = isNew(local, 'groupId') && isNew(remote, 'groupId');
  const areTracks = isNew(local, 'trackId') && isNew(remote, 'trackId');
  if (!areGroups && !areTracks) return;
  // Who puts a clip into a group may have to give it another track.
  if (!areGroups && isNew(remote, 'groupId')) {
    takePlace(local, remote);
    return;
  }
  const key = areGroups ? 'groupId' : 'trackId';
  // Tracks of its own are all the same.
  const isWanted =
    areGroups || (!isNew(local, 'groupId') && known.has(local.trackId!) && known.has(remote.trackId!));
  if (isWanted && local[key] !== remote[key]) {
    const values = { base: base[key], local: local[key], remote: remote[key] };
    conflicts.push(conflictAt(['layers', base.id, key], values));
  }
  takePlace(remote, local);
}

function takePlace(clip: Layer, { groupId, trackId }: Layer): void {
  Object.assign(clip, { groupId, trackId });
  if (groupId === undefined) delete clip.groupId;
  if (trackId === undefined) delete clip.trackId;
}

/** Without a range of its own, a project is put out as far as its clips and scenes go. */
export function shareOutput([base, local, remote]: Sides, conflicts: Conflict[]): void {
  const [b, l, r] = [base.output, local.output, remote.output];
  if (projectEqual(b, l) || projectEqual(b, r) || projectEqual(l, r)) return;
  const follows = (project: Project) => {
    const ends = [
      // Of what a trimmed group holds, nobody sees the rest.
      ...project.layers.flatMap(({ groupId, timing }) => (groupId ? [] : (timing?.end ?? 0))),
      ...(project.scenes ?? []).map(({ end }) => end),
    ];
    return (
      project.output?.start === 0 &&
      (!ends.length || Math.abs(project.output.end - Math.max(...ends)) <= 1 / project.fps)
    );
  };
  const isAsked = !follows(remote);
  if (isAsked && follows(local)) {
    local.output = clone(r!);
    return;
  }
  if (isAsked) conflicts.push(conflictAt(['output'], { base: b, local: l, remote: r }));
  if (l) remote.output = clone(l);
  else delete remote.output;
}

/** Markers get numbers for names: both sides' next one has the same. */
function renameMarkers(base: Project, local: Project, remote: Project): void {
  const [before, mine] = [base, local].map(({ markers }) => byId(markers));
  const taken = new Set([...(local.markers ?? []), ...(remote.markers ?? [])].map(({ id }) => id));
  for (const marker of remote.markers ?? []) {
    const own = mine!.get(marker.id);
    if (!own || before!.has(marker.id) || projectEqual(own, marker)) continue;
    let number = 1;
    while (taken.has(`m${number}`)) number++;
    marker.id = `m${number}`;
    taken.add(marker.id);
  }
}
