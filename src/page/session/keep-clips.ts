/** What a gesture gives back when it is given up. */
import { clipTrackId } from '#core/clips/clips.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Track } from '#core/records/project.ts';
import { cloneClip, cloneRange } from './history/snapshot.ts';
import { clipById } from './selection-sets.ts';
import { session } from './session.ts';

/**
 * Remembers clips as they are now, with the effect ranges on their tracks. The returned function gives them their records
 * back, however often the document was made anew meanwhile; clips and lanes that are gone stay gone.
 */
export function keepClips(ids: readonly string[]): () => void {
  const clips = ids.flatMap((id) => clipById(id) ?? []);
  const records = clips.map(cloneClip);
  const trackIds = new Set(clips.map(clipTrackId));
  const isTheirs = ({ id }: Track) => trackIds.has(id);
  const lanes = new Map(lanesOf(isTheirs).map(({ id, effects }) => [id, effects.map(cloneRange)]));
  return () => {
    for (const record of records) {
      const clip = clipById(record.id);
      if (clip) restoreRecord(clip, cloneClip(record));
    }
    for (const lane of lanesOf(isTheirs)) {
      const kept = lanes.get(lane.id);
      if (kept) lane.effects = kept.map((range) => liveRange(lane.effects, cloneRange(range)));
    }
  };
}

function lanesOf(isTheirs: (track: Track) => boolean) {
  return (session.state.tracks ?? []).filter(isTheirs).flatMap(({ effectTracks = [] }) => effectTracks);
}

/** The range that stands there, so that whoever holds it goes on editing the live one. */
function liveRange(effects: readonly EffectSegment[], kept: EffectSegment): EffectSegment {
  const range = effects.find(({ id }) => id === kept.id);
  return range ? restoreRecord(range, kept) : kept;
}

function restoreRecord<T extends object>(live: T, kept: T): T {
  for (const key of Object.keys(live)) if (!(key in kept)) Reflect.deleteProperty(live, key);
  return Object.assign(live, kept);
}
