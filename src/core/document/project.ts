/** The one gate into a document: `normalizeProject` checks every field and writes the document anew. */

import { isFiniteNumber, isId, isNumberIn, isRecord, roundTo } from '../base/checks.ts';
import { clone, definedOnly } from '../base/clone.ts';
import { isSameSize } from '../base/geometry.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { type CanvasConfig, canvasConfig } from '../clips/canvas.ts';
import { nameFields } from '../clips/names.ts';
import { bindEffectTracks, normalizeEffectTracks } from '../effects/effect-tracks.ts';
import { normalizeLuts } from '../effects/looks/lut.ts';
import { t } from '../language/i18n.ts';
import { projectError, readClip, readTrack } from '../records/diagnostics.ts';
import type { Layer, Master, Output, Project, Scene, Track, TrackRole } from '../records/project.ts';
import { TRACK_GAIN_MAX, TRACK_GAIN_MIN, TRACK_ROLES } from '../sound/audio-dsp.ts';
import { type Grouped, groupProblems, syncGroupTracks } from './group-model.ts';
import { type Fields, type MediaFields, mediaFields, mediaSource, normalizeLayer } from './layer-record.ts';
import { assetFolders, libraryAssets, listedFolders, normalizeFonts } from './library.ts';
import { normalizeMarkers } from './markers.ts';
import { projectEqual } from './project-merge.ts';
import { assertScenes } from './scene-model.ts';

/** The oldest form of a document: one picture, video or sound with its effect. */
export interface SingleMediaProject extends CanvasConfig, MediaFields {
  durationInFrames: number;
  transparent: true;
}

/**
 * The checked and completed document, a new record whose keys stand in a fixed order; a document without a
 * list of clips stays in its own older form. Throws on the first fault. Normalising twice changes nothing.
 */
export function normalizeProject<T extends { layers: readonly unknown[] }>(value: T): Project;
export function normalizeProject(value: unknown): Project | SingleMediaProject;
export function normalizeProject(value: unknown): Project | SingleMediaProject {
  const input = isRecord(value) ? value : {};
  const canvas = canvasConfig(input);
  if (Array.isArray(input.layers)) return normalizeDocument(input, input.layers, canvas);
  mediaSource(input);
  const durationInFrames = documentLength(input, canvas);
  const { src, effect, placement, video } = mediaFields(input, canvas);
  return {
    ...canvas,
    ...(video && { video }),
    src,
    effect,
    placement,
    durationInFrames,
    transparent: true,
  };
}

/**
 * Throws where an edit has made something that no document can hold. Looks at what changed only: what was wrong before must
 * keep nobody from going on, and large projects must not slow down each edit.
 */
export function assertChanges(before: Project, after: Project): void {
  const [was, is] = [before, after].map(canvasConfig) as [CanvasConfig, CanvasConfig];
  const clips = new Map(before.layers.map((clip) => [clip.id, clip]));
  for (const [position, clip] of after.layers.entries()) {
    const old = clips.get(clip.id);
    if (isSameSize(was, is) && projectEqual(old, clip)) continue;
    demandNoNewFault(
      () => normalizeLayer(clip, position, is, new Set()),
      () => old && normalizeLayer(old, position, was, new Set()),
    );
  }
  const tracks = new Map(before.tracks?.map((track) => [track.id, track]));
  for (const track of after.tracks ?? []) {
    const old = tracks.get(track.id);
    if (projectEqual(old, track)) continue;
    demandNoNewFault(
      () => normalizeTrack(track, new Set()),
      () => old && normalizeTrack(old, new Set()),
    );
  }
  const { layers: _layers, tracks: _tracks, scenes: _scenes, ...fields } = after;
  const check = (key: string, { durationInFrames, ...project }: Project, canvas: CanvasConfig) =>
    normalizeDocument({ [key]: Reflect.get(project, key), durationInFrames }, [], canvas);
  for (const [key, value] of Object.entries(fields)) {
    if (projectEqual(Reflect.get(before, key), value)) continue;
    demandNoNewFault(
      () => check(key, after, is),
      () => check(key, before, was),
    );
  }
  const problems = linkProblems(after);
  if (!problems.length) return;
  const known = new Set(linkProblems(before));
  const problem = problems.find((text) => !known.has(text));
  if (problem) throw new Error(problem);
}

/** Runs a check, whose fault doesn't count when the state before had the same. */
function demandNoNewFault(check: () => unknown, before: () => unknown): void {
  const fault = faultOf(check);
  if (fault && faultOf(before)?.message !== fault.message) throw fault;
}

function faultOf(check: () => unknown): Error | null {
  try {
    check();
    return null;
  } catch (error) {
    return error as Error;
  }
}

function normalizeDocument(input: Fields, entries: readonly unknown[], canvas: CanvasConfig): Project {
  const durationInFrames = documentLength(input, canvas);
  const seconds = durationInFrames / canvas.fps;
  const clips = normalizeClips(entries, canvas);
  const tracks = input.tracks === undefined ? undefined : normalizeTracks(input.tracks);
  const layers = settleGroups(tracks ? sortByTrack(clips, tracks) : clips, tracks);
  if (tracks) bindEffectTracks(tracks, layers, seconds, canvas.fps);
  checkPins(layers);

  const assetClips = input.assets === undefined ? undefined : libraryClips(input.assets, canvas);
  const listed = input.assetFolders === undefined ? [] : listedFolders(input.assetFolders);
  const markers = input.markers === undefined ? [] : normalizeMarkers(input.markers);
  const luts = input.luts === undefined ? [] : normalizeLuts(input.luts);
  const fonts = input.fonts === undefined ? [] : normalizeFonts(input.fonts);
  const output = input.output === undefined ? undefined : normalizeOutput(input.output, seconds);
  const master = input.master === undefined ? undefined : normalizeMaster(input.master);
  if (assetClips) assertScenes({ ...canvas, durationInFrames, layers: assetClips, scenes: [] });
  const assets = assetClips && libraryAssets(input.assets as unknown[], assetClips, normalizeNested);
  const folders = assetFolders(listed, assets);

  const scenes = (input.scenes ?? []) as Scene[];
  assertScenes({ ...canvas, durationInFrames, layers, tracks, scenes: input.scenes as Scene[] | undefined });

  const lanes = tracks?.flatMap((track) => track.effectTracks ?? []);
  return definedOnly<Project>({
    version: 2,
    ...canvas,
    layers,
    scenes: clone(scenes),
    output,
    master,
    assets,
    assetFolders: filled(folders),
    fonts: filled(fonts),
    luts: filled(luts),
    markers: filled(markers),
    tracks,
    selectedEffectTrackId: existingId(lanes, input.selectedEffectTrackId),
    selectedTrackId: existingId(tracks, input.selectedTrackId),
    durationInFrames,
    transparent: true,
    selectedLayerId: existingId(layers, input.selectedLayerId),
  });
}

function filled<T>(list: T[]): T[] | undefined {
  return list.length ? list : undefined;
}

function existingId(list: readonly { id: string }[] | undefined, id: unknown): string | undefined {
  return list?.find((record) => record.id === id)?.id;
}

/** The project of a scene asset. */
function normalizeNested(value: Fields): Project {
  if (!Array.isArray(value.layers)) throw new Error('Invalid scene asset');
  return normalizeDocument(value, value.layers, canvasConfig(value));
}

function documentLength({ durationInFrames }: Fields, { fps }: CanvasConfig): number {
  if (Number.isSafeInteger(durationInFrames) && isNumberIn(durationInFrames, 1, MAX_SECONDS * fps)) {
    return durationInFrames;
  }
  throw new Error(t('길이는 1프레임 이상이며 지원하는 시간 범위 안이어야 합니다'));
}

function normalizeClips(entries: readonly unknown[], canvas: CanvasConfig, overlay?: Fields): Layer[] {
  const taken = new Set<unknown>();
  const clips: Layer[] = [];
  // Not `map`, which would first make room for as many clips as a list claims to hold.
  for (const [position, entry] of entries.entries()) {
    const id = isRecord(entry) && typeof entry.id === 'string' ? entry.id : `layer-${position + 1}`;
    const clip = overlay && isRecord(entry) ? { ...entry, ...overlay } : entry;
    clips.push(readClip(position, id, () => normalizeLayer(clip, position, canvas, taken)));
  }
  dissolveLoneMembers(clips);
  return clips;
}

/** A selection group of one is an ordinary clip. Groups that are clips themselves may have one member. */
function dissolveLoneMembers(clips: readonly Layer[]): void {
  const members = new Map<string, number>();
  for (const { groupId } of clips) if (groupId) members.set(groupId, (members.get(groupId) ?? 0) + 1);
  for (const clip of clips) if (clip.group) members.delete(clip.id);
  for (const clip of clips) if (clip.groupId && members.get(clip.groupId) === 1) delete clip.groupId;
}

function normalizeTracks(value: unknown): Track[] {
  if (!Array.isArray(value)) throw new Error(t('트랙 목록 오류'));
  const taken = new Set<string>();
  const tracks: Track[] = [];
  for (const [position, entry] of (value as unknown[]).entries()) {
    const id = isRecord(entry) && typeof entry.id === 'string' ? entry.id : `track-${position + 1}`;
    const track = readTrack(position, id, () => normalizeTrack(entry, taken));
    taken.add(track.id);
    tracks.push(track);
  }
  return tracks;
}

function normalizeTrack(entry: unknown, taken: ReadonlySet<string>): Track {
  const value: Fields = isRecord(entry) ? entry : {};
  const { id, visible, kind, gain = 0, pan = 0, solo, role } = value;
  if (!isId(id) || taken.has(id)) throw new Error(t('트랙 ID 오류'));
  if (visible !== undefined && typeof visible !== 'boolean') throw new Error(t('트랙 표시 설정 오류'));
  if (kind !== undefined && kind !== 'media' && kind !== 'audio') throw new Error(t('트랙 종류 오류'));
  if (
    !isNumberIn(gain, TRACK_GAIN_MIN, TRACK_GAIN_MAX) ||
    !isNumberIn(pan, -1, 1) ||
    (solo !== undefined && typeof solo !== 'boolean') ||
    (role !== undefined && !TRACK_ROLES.includes(role as TrackRole))
  ) {
    throw new Error(t('트랙 믹서 설정 오류'));
  }
  return definedOnly<Track>({
    id,
    // The rules of groups test it once all clips are known.
    groupId: value.groupId as string | undefined,
    kind,
    visible,
    gain: roundTo(gain, 10) || undefined,
    pan: roundTo(pan, 100) || undefined,
    solo: solo || undefined,
    role: role as TrackRole | undefined,
    ...nameFields(value, { kind: 'track', fallback: 'track' }),
    effectTracks: value.effectTracks === undefined ? undefined : normalizeEffectTracks(value.effectTracks),
  });
}

/** Clips in the stacking order of their tracks; those of unlisted tracks come last. */
function sortByTrack(clips: readonly Layer[], tracks: readonly Track[]): Layer[] {
  const places = new Map(tracks.map((track, place) => [track.id, place]));
  const place = (clip: Layer) => places.get(clip.trackId ?? clip.id) ?? tracks.length;
  return clips.toSorted((a, b) => place(a) - place(b));
}

/** Tests the links between clips, and lets clips and tracks agree on the groups that they belong to. */
function settleGroups(clips: readonly Layer[], tracks: Track[] | undefined): Layer[] {
  syncGroupTracks({ layers: clips as Layer[], tracks });
  tracks?.forEach((track, place) => {
    tracks[place] = withGroupInPlace(track, () => 1);
  });
  const layers = clips.map((clip) => withGroupInPlace(clip, (keys) => keys.indexOf('name')));
  const [problem] = linkProblems({ layers, tracks });
  if (problem) throw new Error(problem);
  return layers;
}

/** Every breach of the rules that clips keep with each other and with their tracks. */
function linkProblems(document: Grouped): string[] {
  const byId = new Map(document.layers.map((clip) => [clip.id, clip]));
  const hasNoOutline = ({ followContour }: Layer) => {
    const source = followContour && byId.get(followContour.sourceId);
    return source && (source.shape || source.text || source.group || source.lamp);
  };
  const contours = document.layers.filter(hasNoOutline).map(() => 'Invalid contour source');
  return [...contours, ...groupProblems(document)];
}

/**
 * A group that a record took over from its track or clips stands after its other keys. It moves to where a
 * stored one is written, or normalising the result would give other bytes.
 */
function withGroupInPlace<T extends Layer | Track>(record: T, place: (keys: string[]) => number): T {
  if (record.groupId === undefined) return record;
  const entries = Object.entries(record);
  if (entries.at(-1)?.[0] !== 'groupId') return record;
  const group = entries.splice(-1);
  entries.splice(place(entries.map(([key]) => key)), 0, ...group);
  return Object.fromEntries(entries) as T;
}

function checkPins(layers: readonly Layer[]): void {
  for (const layer of layers) {
    const still = !(
      layer.video ||
      layer.group ||
      layer.shape ||
      layer.text ||
      layer.lamp ||
      layer.focus ||
      layer.followContour
    );
    if (!still && layer.effects?.some((range) => range.effect.preset === 'pin')) {
      throw new Error(t('퍼펫 핀은 정적 PNG에 적용할 수 있습니다.'));
    }
  }
}

/** The entries of the library, checked by every rule of clips. */
function libraryClips(value: unknown, canvas: CanvasConfig): Layer[] {
  if (!Array.isArray(value)) throw new Error(t('에셋 목록 오류'));
  const asClip = { effect: { preset: 'none' }, placement: { x: 0, y: 0, scale: 1 }, visible: true };
  const clips = normalizeClips(value, canvas, asClip);
  const layers = settleGroups(clips, undefined);
  checkPins(layers);
  return layers;
}

function normalizeOutput(value: unknown, seconds: number): Output {
  const { start, end }: Fields = isRecord(value) ? value : {};
  if (
    isFiniteNumber(start) &&
    isFiniteNumber(end) &&
    start >= 0 &&
    start < end &&
    end <= seconds + 0.000001
  ) {
    return { start, end };
  }
  throw projectError(t('출력 구간 오류'), {
    field: 'output',
    value,
    allowed: { start: { min: 0, maxExclusive: end }, end: { minExclusive: start, max: seconds } },
  });
}

/** The stage that the whole mix passes, or nothing at its defaults. */
function normalizeMaster(value: unknown): Master | undefined {
  if (!isRecord(value)) throw new Error(t('마스터 설정 오류'));
  const { gain = 0, limiter = true } = value;
  if (!isNumberIn(gain, -24, 24) || typeof limiter !== 'boolean') throw new Error(t('마스터 설정 오류'));
  const master = { gain: roundTo(gain, 100), limiter };
  return master.gain || !limiter ? master : undefined;
}
