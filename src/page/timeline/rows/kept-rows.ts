/** While something is dragged only times change: rows of tracks whose times stay are taken from the step before. */

import { isGroup } from '#core/document/group-model.ts';
import type { RowHalves } from '../../session/panels.ts';
import type { TrackNode } from './track-tree.ts';

export type KeepRow = (track: TrackNode, make: () => RowHalves) => RowHalves;

/** It lasts as long as nothing but times has changed. */
export function createRowKeeper(): KeepRow {
  const kept = new Map<string, { times: readonly unknown[]; row: RowHalves }>();
  return (track, make) => {
    // The rows inside of a group follow other tracks too.
    if (track.clips.some(isGroup)) return make();
    const times = timesOf(track);
    const last = kept.get(track.id);
    if (last?.times.length === times.length && last.times.every((time, index) => time === times[index])) {
      return last.row;
    }
    const row = make();
    kept.set(track.id, { times, row });
    return row;
  };
}

function timesOf({ clips, effectTracks = [] }: TrackNode): unknown[] {
  const times: unknown[] = [];
  for (const { id, timing } of clips) times.push(id, timing?.start, timing?.end);
  for (const lane of effectTracks) {
    times.push(lane.id);
    for (const { id, start, end } of lane.effects) times.push(id, start, end);
  }
  return times;
}
