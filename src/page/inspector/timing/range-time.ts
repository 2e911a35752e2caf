/** Times in the inspector's range fields: the unit that the person chose, and the clock of a clip inside a group. */
import { nearestFrame } from '#core/clips/time-span.ts';
import { groupParent } from '#core/document/group-model.ts';
import type { TimeRange } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { readPreference, storePreference } from '../../kit/preferences.ts';
import { session } from '../../session/session.ts';

export type RangeUnit = 'seconds' | 'frames';

const KEY = 'vimbrel.range-unit';
let unit: RangeUnit | null = null;

export function rangeUnit(): RangeUnit {
  unit ??= readPreference(KEY) === 'frames' ? 'frames' : 'seconds';
  return unit;
}

export function setRangeUnit(next: string): void {
  unit = next === 'frames' ? 'frames' : 'seconds';
  storePreference(KEY, unit);
}

/** What a field shows for a time in seconds. */
export function shownTime(seconds: number): number {
  return rangeUnit() === 'frames'
    ? nearestFrame(seconds, session.state.fps)
    : Math.round(seconds * 1000) / 1000;
}

/** The seconds that a field's value means. */
export function typedTime(value: number): number {
  return rangeUnit() === 'frames' ? value / session.state.fps : value;
}

/** A time on the main timeline reads (time − origin) × rate on the clock. */
export interface Clock {
  origin: number;
  rate: number;
}

/** The clock of the group around a clip; outside of groups it is the main timeline's. */
export function groupClock(clip: Layer, project: Project = session.state): Clock {
  const group = groupParent(project, clip);
  return { origin: group?.timing?.start ?? 0, rate: group?.groupSpeed ?? 1 };
}

/** A clip's range on its group's clock. An open end stays open. */
export function groupClockRange(clip: Layer, { start, end }: TimeRange): TimeRange {
  const { origin, rate } = groupClock(clip);
  const read = (time: number) => (time - origin) * rate;
  return { start: read(start), end: end === null ? null : read(end) };
}
