/** Points in time that a person or an agent notes on the ruler. They never show in a frame. */
import { isId, isNumberIn, isRecord, roundTo } from '../base/checks.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { nearestFrame } from '../clips/time-span.ts';
import { idText } from '../records/diagnostics.ts';
import type { Marker, Project } from '../records/project.ts';

/**
 * A list of exactly this length still passes.
 */
export const MAX_MARKERS = 500;
export const MAX_MARKER_NAME = 200;

type MarkerFields = Omit<Marker, 'id'>;

/** The clean list in order of time; markers of one time keep their order. */
export function normalizeMarkers(value: unknown): Marker[] {
  // One bad entry refuses the whole list; nothing is skipped.
  if (!Array.isArray(value) || value.length > MAX_MARKERS) throw new Error('Invalid markers');
  const ids = new Set<string>();
  const markers = (value as unknown[]).map((entry) => {
    const marker = cleanMarker(entry);
    if (!marker || ids.has(marker.id)) {
      // The message names the id if the entry has one, even when the id itself is the reason for
      // the refusal.
      const id = isRecord(entry) && entry.id;
      throw new Error(id ? `Invalid marker: ${idText(id)}` : 'Invalid marker');
    }
    ids.add(marker.id);
    return marker;
  });
  // Sorts the new array made by map, so the caller's list keeps its order.
  return markers.sort((a, b) => a.time - b.time);
}

/**
 * Returns null for a bad marker and leaves the message to normalizeMarkers. Unknown keys are
 * dropped, an empty name is left out, and times are rounded to a millionth of a second.
 */
function cleanMarker(value: unknown): Marker | null {
  if (!isRecord(value)) return null;
  const { id, time, name = '', color } = value;
  if (!isId(id) || !isNumberIn(time, 0, MAX_SECONDS)) return null;
  if (typeof name !== 'string' || name.length > MAX_MARKER_NAME) return null;
  if (color !== undefined && !(typeof color === 'string' && /^#[0-9a-f]{6}$/i.test(color))) return null;
  return {
    id,
    time: roundTo(time, 1e6),
    ...(name && { name }),
    ...(color && { color: color.toLowerCase() }),
  };
}

export function addMarker(
  project: Project,
  { id, time, name, color }: MarkerFields & { id?: string },
): string {
  const markers = project.markers ?? [];
  // An empty id also gets a free one.
  const markerId = id || freeId(markers);
  // Assigned only once the whole new list has passed, so a failure, such as an id already in use,
  // leaves the project as it was.
  project.markers = normalizeMarkers([
    ...markers,
    { id: markerId, time, ...(name && { name }), ...(color && { color }) },
  ]);
  return markerId;
}

/**
 * Takes the lowest gap: m1 and m3 give m2. The id of a removed marker can therefore come back.
 */
function freeId(markers: readonly Marker[]): string {
  const taken = new Set(markers.map((marker) => marker.id));
  let number = 1;
  while (taken.has(`m${number}`)) number++;
  return `m${number}`;
}

/** Changes the given fields of a marker; null removes one. */
export function editMarker(
  project: Project,
  id: string,
  value: { [Field in keyof Marker]?: Marker[Field] | null },
): void {
  const marker = findMarker(project, id);
  if ('id' in value && value.id !== id) throw new Error('Marker ids do not change');
  // Null drops the key. Without its time a marker fails the check below, so only name and color
  // can be removed.
  const edited = Object.fromEntries(
    Object.entries({ ...marker, ...value }).filter(([, field]) => field !== null),
  );
  // Replaces the very object that was found, then sorts again, since the time may have changed.
  project.markers = normalizeMarkers(project.markers?.map((other) => (other === marker ? edited : other)));
}

export function removeMarker(project: Project, id: string): void {
  const marker = findMarker(project, id);
  const rest = project.markers?.filter((other) => other !== marker);
  // An empty list is never kept: the key goes with the last marker.
  if (rest?.length) project.markers = rest;
  else delete project.markers;
}

function findMarker(project: Project, id: string): Marker {
  const marker = project.markers?.find((candidate) => candidate.id === id);
  if (!marker) throw new Error(`Unknown marker: ${id}`);
  return marker;
}

/** The next or previous marker. One on the frame of the time counts as being there already. */
export function neighborMarker(
  markers: readonly Marker[] | undefined,
  time: number,
  dir: number,
  fps = 30,
): Marker | undefined {
  const now = nearestFrame(time, fps);
  // Both searches rely on the list being in order of time: the first later marker is the nearest
  // one ahead, the last earlier marker the nearest one behind. A `dir` of 0 searches backwards.
  return dir > 0
    ? markers?.find((marker) => nearestFrame(marker.time, fps) > now)
    : markers?.findLast((marker) => nearestFrame(marker.time, fps) < now);
}
