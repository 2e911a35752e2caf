/**
 * Programs may give one id to new groups that have nothing to do with each other. Merged as one, it would hold the clips of only one
 * side, so the other side's gets an id of its own.
 */
import { derivedId } from '../base/ids.ts';
import { isGroup } from '../document/group-model.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { renameClip } from './make-cut.ts';
import { byId, type Sides } from './sides.ts';

export function nameGroupsApart(sides: Sides): void {
  const [base, local, remote] = sides;
  const [before, mine] = [byId(base.layers), byId(local.layers)];
  const isNew = (clip: Layer | undefined) => clip && isGroup(clip) && !clip.partOf && !before.has(clip.id);
  const isTaken = (id: string) =>
    sides.some(({ layers, tracks }) => byId(layers).has(id) || byId(tracks).has(id));
  for (const { id, trackId } of remote.layers.filter((clip) => isNew(clip) && isNew(mine.get(clip.id)))) {
    const held = heldBy(remote, id);
    /** One side may have put more into it since. */
    const isSame = (group: string) => {
      const own = heldBy(local, group);
      return own.every((member) => held.includes(member)) || held.every((member) => own.includes(member));
    };
    if (isSame(id)) continue;
    const isShared = (track: Track) => byId(local.tracks).has(track.id) && !byId(base.tracks).has(track.id);
    const isOwn = (track: Track) => track.id === trackId || track.groupId === id;
    const tracks = remote.tracks?.filter((track) => isOwn(track) && isShared(track)) ?? [];
    let number = 1;
    let names: string[];
    const isFree = ([group, ...others]: string[]) =>
      // A proposal that comes once more meets the group that was made of it.
      isNew(mine.get(group!)) ? isSame(group!) : ![group!, ...others].some(isTaken);
    do {
      number += 1;
      names = [id, ...tracks.map((track) => track.id)].map((name) => derivedId(name, `-${number}`));
    } while (!isFree(names));
    renameClip(remote, id, names[0]!);
    for (const [index, track] of tracks.entries()) renameTrack(remote, track, names[index + 1]!);
  }
}

const heldBy = ({ layers }: Project, group: string) =>
  layers.flatMap(({ id, groupId }) => (groupId === group ? [id] : []));

function renameTrack({ layers }: Project, track: Track, next: string): void {
  for (const clip of layers) if (clip.trackId === track.id) clip.trackId = next;
  track.id = next;
  for (const [index, lane] of (track.effectTracks ?? []).entries()) lane.id = derivedId(next, `-fx-${index}`);
}
