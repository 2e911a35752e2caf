/** What a patch changed, in short lines, and whether any of it can alter a frame. */
import { isFiniteNumber, isRecord, roundTo } from '../base/checks.ts';
import { clipTrackId } from '../clips/clips.ts';
import { SOUND_SETTINGS } from '../clips/playback.ts';
import { sameJson } from '../document/edit-history.ts';
import { absoluteEffectRanges } from '../document/project-validation.ts';
import { effectsForLayer } from '../effects/time-range.ts';
import type { StoredProject } from '../files/package.ts';
import { normalizeShape } from '../graphics/shape/shapes.ts';
import type { Effect, EffectSegment, EffectTrack, TimeRange } from '../records/effects.ts';
import type { Layer, Track } from '../records/project.ts';
import { canonical, laidOverPreset } from './agent-effects.ts';
import { soundOnly, storedKind } from './stored-documents.ts';

export interface ChangeSummary {
  lines: string[];
  /** False only when nothing that changed can be seen. */
  visual: boolean;
  /** How many lines were left out. */
  truncated: number;
}

/** Fields that no frame shows. */
const QUIET = {
  clip: quietPaths(
    ['assetId', 'sceneId', 'sceneOverflow', 'name', 'nameCustom', 'note', 'notes', 'audioMuted'],
    [...SOUND_SETTINGS, 'muted', 'silenced', 'hasAudio'].map((field) => `video.${field}`),
  ),
  track: quietPaths(['name', 'nameCustom', 'gain', 'pan', 'solo', 'role']),
  project: quietPaths(['scenes', 'markers', 'name', 'assets', 'assetFolders', 'savedAt'], ['master']),
};

/** A test for differences at these paths, and at or below those of the second list. */
function quietPaths(exact: readonly string[], deep: readonly string[] = []): (path: string) => boolean {
  const paths = new Set([...exact, ...deep]);
  return (path) => paths.has(path) || deep.some((field) => path.startsWith(`${field}.`));
}

export function describeChanges(
  before: StoredProject,
  after: StoredProject,
  { limit = 30 }: { limit?: number } = {},
): ChangeSummary {
  const lines: string[] = [];
  let visual = false;
  const report = (line: string, isVisual: boolean) => {
    lines.push(line);
    visual ||= isVisual;
  };
  compareClips(before, after, report);
  compareRanges(before, after, report);
  compareTracks(before, after, report);
  if (reordered(byId(before.layers), byId(after.layers))) report('clips reordered', true);
  const { layers: _layers, tracks: _tracks, ...fields } = before;
  const { layers: _newLayers, tracks: _newTracks, ...newFields } = after;
  for (const difference of leafDifferences(fields, newFields)) {
    report(`project: ${change(difference)}`, !QUIET.project(difference.path));
  }
  return { lines: lines.slice(0, limit), visual, truncated: Math.max(0, lines.length - limit) };
}

type Report = (line: string, isVisual: boolean) => void;

function compareClips(before: StoredProject, after: StoredProject, report: Report): void {
  const old = byId(before.layers);
  const now = byId(after.layers);
  for (const clip of now.values()) {
    const previous = old.get(clip.id);
    if (!previous) {
      report(`+ clip ${label(clip)}, ${kindOf(clip)}${spanOf(clip)}`, !soundOnly(clip));
      continue;
    }
    const heard = soundOnly(previous) && soundOnly(clip);
    for (const difference of leafDifferences(withoutOwnRanges(previous), withoutOwnRanges(clip))) {
      report(`clip ${label(clip)}: ${change(difference)}`, !heard && !QUIET.clip(difference.path));
    }
  }
  for (const clip of old.values()) {
    if (!now.has(clip.id)) report(`- clip ${label(clip)}, ${kindOf(clip)}`, !soundOnly(clip));
  }
}

/** The fields that let a clip look otherwise. */
export const seenDifferences = (before: Layer, after: Layer): string[] =>
  leafDifferences(withoutOwnRanges(before), withoutOwnRanges(after))
    .map(({ path }) => path)
    .filter((path) => !QUIET.clip(path));

/** Effect ranges have ids, and are compared by them. A shape reads the same, however much of it is written out. */
function withoutOwnRanges({ effects: _, ...clip }: Layer): object {
  try {
    return clip.shape ? { ...clip, shape: normalizeShape(clip.shape) } : clip;
  } catch {
    return clip;
  }
}

function kindOf(clip: Layer): string {
  if (clip.text) return 'text';
  if (clip.shape) return 'shape';
  if (clip.group) return 'group';
  return storedKind(clip);
}

function spanOf({ timing }: Layer): string {
  if (!isFiniteNumber(timing?.start)) return '';
  return ` ${timing.start}–${isFiniteNumber(timing.end) ? timing.end : 'end'}s`;
}

function compareRanges(before: StoredProject, after: StoredProject, report: Report): void {
  const [oldClips, newClips] = [byId(before.layers), byId(after.layers)];
  // A clip that is new or gone says so itself, with all that lies on it.
  const isKept = (clip: Layer) => oldClips.has(clip.id) && newClips.has(clip.id);
  // The same range may count from its clip's start on one side, and from the project's on the other.
  const old = effectRanges(absoluteEffectRanges(before), isKept);
  const now = effectRanges(absoluteEffectRanges(after), isKept);
  const clips = new Map([...oldClips, ...newClips]);
  const isSeen = ({ clipId }: EffectSegment) => {
    const clip = clips.get(clipId ?? '');
    return !clip || !soundOnly(clip);
  };
  const [oldLanes, newLanes] = [lanesByRange(before), lanesByRange(after)];
  const whole = new Map([...old.values(), ...now.values()].map((range) => [range, writtenOut(range, clips)]));
  for (const range of now.values()) {
    const isSame = (other: EffectSegment) =>
      other.clipId === range.clipId && sameJson(whole.get(other), whole.get(range));
    const gone = () => [...old.values()].filter((one) => !now.has(rangeKey(one)));
    const previous =
      old.get(rangeKey(range)) ?? gone().find(({ id }) => id === range.id) ?? gone().find(isSame);
    if (previous) old.delete(rangeKey(previous));
    if (!previous) {
      report(`+ ${rangeLabel(range)} ${actingSpan(range, clips.get(range.clipId ?? ''))}`, isSeen(range));
      continue;
    }
    const differences = leafDifferences(whole.get(previous)!, whole.get(range)!);
    const [from, to] = [oldLanes.get(rangeKey(previous)), newLanes.get(rangeKey(range))];
    // The track tells of a lane that is shown or hidden with all that lies on it.
    if (from?.id !== to?.id && isHidden(from) !== isHidden(to)) {
      differences.push({ path: 'lane', old: from?.id, now: to?.id });
    }
    for (const difference of differences) {
      report(`${rangeLabel(range)}: ${change(difference)}`, isSeen(range) || isSeen(previous));
    }
  }
  for (const range of old.values()) report(`- ${rangeLabel(range)}`, isSeen(range));
  for (const clip of newClips.values()) {
    const previous = oldClips.get(clip.id);
    const isMixed = previous && reordered(actingOn(previous, before), actingOn(clip, after));
    if (isMixed) report(`effects of clip ${label(clip)} reordered`, !soundOnly(clip));
  }
}

function lanesByRange({ tracks = [] }: StoredProject): Map<string, EffectTrack> {
  const lanes = tracks.flatMap((track) => track.effectTracks ?? []);
  return new Map(
    lanes.flatMap((lane) => (lane.effects ?? []).map((range) => [rangeKey(range), lane] as const)),
  );
}

const isHidden = (lane?: EffectTrack) => lane?.visible === false;

/** The clip's effects, in the order in which they change its picture. */
const actingOn = (clip: Layer, { tracks }: StoredProject) => byId(effectsForLayer(clip, tracks) ?? []);

/** An entry begins with its clip and an exit ends with it, whatever their own times are. */
export function actingTimes(range: EffectSegment, clip?: Layer): TimeRange {
  const { start: clipStart = 0, end: clipEnd } = clip?.timing ?? {};
  const { start = clipStart, end } = range;
  if (isFiniteNumber(end)) {
    const length = end - start;
    const preset = presetOf(range);
    if (preset === 'enter') return { start: clipStart, end: clipStart + length };
    if (preset === 'exit' && isFiniteNumber(clipEnd)) return { start: clipEnd - length, end: clipEnd };
  }
  return { start, end };
}

/** Effects on lanes are told with the times that stand there. */
function actingSpan(range: EffectSegment, clip?: Layer): string {
  const isOwn = clip?.effects?.some(({ id }) => id === range.id);
  if (!isOwn) return `${range.start ?? clip?.timing?.start ?? 0}–${range.end ?? 'end'}s`;
  const { start, end } = actingTimes(range, clip);
  return `${roundTo(start, 1000)}–${isFiniteNumber(end) ? roundTo(end, 1000) : 'end'}s`;
}

/** The range with all that follows from its clip and its preset. One that can't be read stays as it is written. */
export function writtenOut(range: EffectSegment, clips: ReadonlyMap<string, Layer>): object {
  try {
    const whole = { ...range, effect: laidOverPreset(range.effect) };
    return { clipId: range.clipId, ...canonical(whole, clips.get(range.clipId ?? '')?.timing ?? {}) };
  } catch {
    return range;
  }
}

/** Effects of several clips may have one id. */
export const rangeKey = ({ id, clipId }: EffectSegment): string => JSON.stringify([clipId, id]);

/** Those on lanes, and those that lie on the clips, or on some of them, by their keys. */
export function effectRanges(
  { layers = [], tracks = [] }: StoredProject,
  hasOwn: (clip: Layer) => boolean = () => true,
): Map<string, EffectSegment> {
  const lanes = tracks.flatMap((track) => track.effectTracks ?? []);
  const onClips = layers.filter(hasOwn).flatMap((clip) => {
    const { id: clipId, effects = [] } = clip;
    return (effects ?? []).map((range) => ({ ...range, clipId }));
  });
  const ranges = [...lanes.flatMap((lane) => lane.effects ?? []), ...onClips];
  return new Map(ranges.filter((range) => range?.id).map((range) => [rangeKey(range), range]));
}

function rangeLabel(range: EffectSegment): string {
  return `effect ${range.id} (${presetOf(range) ?? '?'}) on ${range.clipId}`;
}

/** Agents may write the preset's name in place of an effect. */
export function presetOf({ effect }: { effect?: string | Partial<Effect> }): string | undefined {
  return typeof effect === 'string' ? effect : effect?.preset;
}

type TrackRecord = Record<string, unknown> & { id: string; name?: string };

function compareTracks(before: StoredProject, after: StoredProject, report: Report): void {
  const old = trackRecords(before);
  const now = trackRecords(after);
  for (const track of now.values()) {
    const previous = old.get(track.id);
    if (!previous) {
      report(`+ track ${label(track)}`, false);
      continue;
    }
    for (const difference of leafDifferences({ lanes: {}, ...previous }, { lanes: {}, ...track })) {
      report(`track ${label(track)}: ${change(difference)}`, !QUIET.track(difference.path));
    }
  }
  for (const track of old.values()) if (!now.has(track.id)) report(`- track ${label(track)}`, false);
  if (reordered(old, now)) report('tracks reordered (changes what is drawn on top)', true);
}

/** All tracks, back to front, with their lanes but without the ranges on them. Some exist only because a clip names them. */
function trackRecords({ layers = [], tracks = [] }: StoredProject): Map<string, TrackRecord> {
  const records = byId<TrackRecord>(tracks.map(withoutRanges));
  for (const clip of layers) {
    const id = clipTrackId(clip);
    if (id && !records.has(id)) records.set(id, { id, ...(clip.groupId && { groupId: clip.groupId }) });
  }
  return records;
}

function withoutRanges({ effectTracks, ...track }: Track): TrackRecord {
  if (!effectTracks) return track;
  const lanes = effectTracks.map((lane) => {
    const { id, name, visible, enabled } = lane as typeof lane & { enabled?: boolean };
    return [id, { name, visible: visible !== false, ...(enabled === false && { enabled }) }] as const;
  });
  return { ...track, lanes: Object.fromEntries(lanes) };
}

export function byId<T extends { id: string }>(records: readonly T[] = []): Map<string, T> {
  return new Map(records.filter((record) => record?.id).map((record) => [record.id, record]));
}

/** Whether what both have stands in another order. */
function reordered(before: ReadonlyMap<string, unknown>, after: ReadonlyMap<string, unknown>): boolean {
  const old = [...before.keys()].filter((id) => after.has(id));
  const now = [...after.keys()].filter((id) => before.has(id));
  return old.some((id, index) => id !== now[index]);
}

function label({ id, name }: { id: string; name?: string }): string {
  return name ? `${id} (${JSON.stringify(name)})` : id;
}

interface LeafDifference {
  path: string;
  old: unknown;
  now: unknown;
}

/** Objects are compared key by key, lists as a whole. */
function leafDifferences(before: object, after: object, parent = ''): LeafDifference[] {
  const keys = new Set([...Object.keys(before), ...Object.keys(after)]);
  return [...keys].flatMap((key) => {
    const [old, now] = [before, after].map((side) =>
      Object.hasOwn(side, key) ? (Reflect.get(side, key) as unknown) : undefined,
    );
    if (sameJson(old, now)) return [];
    const path = parent + key;
    return isRecord(old) && isRecord(now) ? leafDifferences(old, now, `${path}.`) : [{ path, old, now }];
  });
}

const change = ({ path, old, now }: LeafDifference) => `${path} ${shownValue(old)} → ${shownValue(now)}`;

const SHOWN_LENGTH = 60;

function shownValue(value: unknown): string {
  if (value === undefined) return '(none)';
  if (typeof value !== 'string') return shortened(JSON.stringify(value));
  const inline = /^data:([^;,]*)/.exec(value);
  return inline ? `<data ${inline[1]}>` : JSON.stringify(shortened(value));
}

function shortened(text: string): string {
  return text.length > SHOWN_LENGTH ? `${text.slice(0, SHOWN_LENGTH - 3)}…` : text;
}
