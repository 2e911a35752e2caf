/**
 * Programs may give one id to new groups that have nothing to do with each other. Merged as one, it would hold the clips of only one
 * side, so the other side's gets an id of its own.
 */
import { derivedId } from '../../base/ids.ts';
import { isGroup } from '../../document/group-model.ts';
import type { Layer, Project, Track } from '../../records/project.ts';
import { renameClip } from '../cuts/make-cut.ts';
import { byId, clipsById, type Sides } from '../sides.ts';

type Clips = Pick<Project, 'layers'>;

const heldBy = ({ layers }: Clips, group: string) =>
  layers.flatMap(({ id, groupId }) => (groupId === group ? [id] : []));

const isNewGroup = (clip: Layer | undefined, before: ReadonlyMap<string, Layer>): boolean =>
  clip !== undefined && isGroup(clip) && !clip.partOf && !before.has(clip.id);

/** One side may have put more into it since. */
const isSame = (held: readonly string[], others: readonly string[]): boolean =>
  held.every((id) => others.includes(id)) || others.every((id) => held.includes(id));

/** The other side's new groups whose ids the person's side has given to groups that hold something else. */
export function groupsOfOneName([base, local, remote]: readonly [Clips, Clips, Clips]): Layer[] {
  const [before, mine] = clipsById([base, local]);
  const isTaken = ({ id }: Layer) =>
    isNewGroup(mine.get(id), before) && !isSame(heldBy(local, id), heldBy(remote, id));
  return remote.layers.filter((clip) => isNewGroup(clip, before) && isTaken(clip));
}

export function nameGroupsApart(sides: Sides): void {
  const [base, local, remote] = sides;
  const isTaken = (id: string) =>
    sides.some(({ layers, tracks }) => byId(layers).has(id) || byId(tracks).has(id));
  for (const { id, trackId } of groupsOfOneName(sides)) {
    const held = heldBy(remote, id);
    const isShared = (track: Track) => byId(local.tracks).has(track.id) && !byId(base.tracks).has(track.id);
    const isOwn = (track: Track) => track.id === trackId || track.groupId === id;
    const tracks = remote.tracks?.filter((track) => isOwn(track) && isShared(track)) ?? [];
    const isFree = ([group, ...others]: string[]) =>
      // A proposal that comes once more meets the group that was made of it.
      isNewGroup(byId(local.layers).get(group!), byId(base.layers))
        ? isSame(heldBy(local, group!), held)
        : ![group!, ...others].some(isTaken);
    let number = 1;
    let names: string[];
    do {
      number += 1;
      names = [id, ...tracks.map((track) => track.id)].map((name) => derivedId(name, `-${number}`));
    } while (!isFree(names));
    renameClip(remote, id, names[0]!);
    for (const [index, track] of tracks.entries()) renameTrack(remote, track, names[index + 1]!);
  }
}

function renameTrack({ layers }: Project, track: Track, next: string): void {
  for (const clip of layers) if (clip.trackId === track.id) clip.trackId = next;
  track.id = next;
  for (const [index, lane] of (track.effectTracks ?? []).entries()) lane.id = derivedId(next, `-fx-${index}`);
}
