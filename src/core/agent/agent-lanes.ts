/** The effects of an agent's clips, which the editor keeps on the effect tracks of their track. */
import { derivedId } from '../base/ids.ts';
import { projectEqual } from '../document/project-merge.ts';
import { MAX_LANES } from '../effects/effect-tracks.ts';
import { overlaps } from '../effects/lane-room.ts';
import { MAX_SEGMENTS } from '../effects/time-range.ts';
import { projectError } from '../records/diagnostics.ts';
import type { TimeRange } from '../records/effects.ts';
import type { Track } from '../records/project.ts';
import { canonical, laidOverPreset } from './agent-effects.ts';
import type { AgentClip, AgentRange } from './agent-form.ts';

interface WrittenLane {
  id: string;
  effects: readonly AgentRange[];
}

interface LaneRange extends AgentRange {
  id: string;
  start: number;
  end: number | null;
  preRoll?: true;
}

/** The effect lanes: those of the form, and one more for each track whose clips carry ranges of their own. */
export function createLanes(written: readonly Track[], fps: number) {
  const collected = new Map<string, LaneRange[]>();
  const known = written.flatMap((track, trackIndex) =>
    (track.effectTracks ?? []).flatMap((lane, laneIndex) =>
      (lane.effects ?? []).map((range, index) => ({
        range: range as AgentRange,
        trackId: track.id,
        path: `tracks.${trackIndex}.effectTracks.${laneIndex}.effects.${index}`,
      })),
    ),
  );
  const ids = new Set(known.map(({ range }) => range.id));

  function freeId(clipId: string, id: string): string {
    if (!ids.has(id)) return id;
    let free = `${clipId}-${id}`;
    while (ids.has(free)) free += '-1';
    return free;
  }

  /** Saved documents carry copies of their lanes' ranges on the clips: equal ones say nothing new. */
  function isSavedCopy(clip: AgentClip & { timing: TimeRange }, entry: AgentRange, path: string): boolean {
    if (!entry.id) return false;
    const lane = known.findLast(
      ({ range, trackId }) =>
        trackId === clip.trackId &&
        (range.id === entry.id || range.id === `${clip.id}-${entry.id}`) &&
        (!range.clipId || range.clipId === clip.id),
    );
    if (!lane) return false;
    if (projectEqual(canonical(entry, clip.timing), canonical(lane.range, clip.timing))) return true;
    throw projectError(`Inline effect conflicts with its lane; edit ${lane.path}`, {
      code: 'EFFECT_CONFLICT',
      path,
      field: 'effect',
      value: entry,
      allowed: { editPath: lane.path },
      layerId: clip.id,
      effectId: lane.range.id,
      lanePath: lane.path,
    });
  }

  return {
    /** Moves a clip's own ranges to its track. */
    take(clip: AgentClip & { timing: TimeRange }, entries: readonly AgentRange[], clipIndex: number) {
      const taken: LaneRange[] = [];
      for (const [index, entry] of entries.entries()) {
        if (isSavedCopy(clip, entry, `layers.${clipIndex}.effects.${index}`)) continue;
        const id = freeId(clip.id!, entry.id ?? derivedId(clip.id!, `-fx-${index + 1}`));
        ids.add(id);
        taken.push({
          id,
          clipId: clip.id,
          start: entry.start ?? clip.timing.start,
          end: entry.end ?? null,
          ...((entry.preRoll === true || (entry.start ?? clip.timing.start) < 0) && { preRoll: true }),
          effect: laidOverPreset(entry.effect),
          enabled: entry.enabled !== false,
          ...(entry.motion && { motion: entry.motion }),
          ...(entry.open !== undefined && { open: entry.open }),
        });
      }
      if (taken.length) {
        collected.set(clip.trackId!, [...(collected.get(clip.trackId!) ?? []), ...taken]);
      }
      return taken;
    },

    /** The form's tracks, then those that only clips name; `order` holds each track's first clip, `mixes` how loud new ones are. */
    tracks(order: ReadonlyMap<string, AgentClip>, mixes: ReadonlyMap<string, Partial<Track>>) {
      const listed = new Set(written.map((track) => track.id));
      const implied = [...order.keys()]
        .filter((id) => !listed.has(id))
        .map((id) => ({ id, ...mixes.get(id) }));
      const tracks: (Pick<Track, 'id'> & Partial<Track>)[] = [...written, ...implied];
      const all = tracks.map((track) => {
        // Patches write out tracks with an id alone; those keep the name of their first clip too.
        const isNamed = track.name !== undefined || track.autoName !== undefined;
        const { name, autoName } = (isNamed ? track : order.get(track.id)) ?? {};
        const effectTracks: WrittenLane[] = (track.effectTracks ?? []).map((lane) => ({
          ...lane,
          effects: (lane.effects ?? []) as readonly AgentRange[],
        }));
        return { ...track, ...(name && { name }), ...(autoName && { autoName }), effectTracks };
      });
      for (const track of all) {
        const room = MAX_LANES - track.effectTracks.length;
        for (const effects of dealToLanes(collected.get(track.id) ?? [], room, fps)) {
          const taken = new Set(track.effectTracks.map((lane) => lane.id));
          track.effectTracks.push({ id: freeLaneId(track.id, taken), effects });
        }
      }
      return all;
    },
  };
}

/**
 * One lane holds the ranges of a track if it can. Of more, those that a clip has at the same time lie on lanes of their own as long
 * as there is `room` for these: once all lanes are full, the editor could no longer part them.
 */
function dealToLanes(ranges: readonly LaneRange[], room: number, fps: number): LaneRange[][] {
  const isMany = ranges.length > MAX_SEGMENTS;
  const lanes: LaneRange[][] = [];
  for (const range of ranges) {
    const meets = (other: LaneRange) =>
      other.clipId === range.clipId && overlaps(other, range, Infinity, fps);
    const open = lanes.filter((lane) => lane.length < MAX_SEGMENTS);
    const free = isMany ? open.find((lane) => !lane.some(meets)) : open[0];
    const lane = free ?? (lanes.length < room ? undefined : open[0]);
    if (lane) lane.push(range);
    else lanes.push([range]);
  }
  return lanes;
}

function freeLaneId(trackId: string, taken: ReadonlySet<string>): string {
  for (let suffix = ''; ; suffix += '-1') {
    const id = `fx-${trackId}`.slice(0, 80 - suffix.length) + suffix;
    if (!taken.has(id)) return id;
  }
}
