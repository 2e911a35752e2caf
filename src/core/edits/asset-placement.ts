/**
 * Where an asset of the library lands on the timeline, and with which clips and tracks. Planning changes nothing, so a
 * refused placement leaves the document as it was. Refusals are thrown, with a message for the person.
 */

import { clone, definedOnly } from '../base/clone.ts';
import { newId } from '../base/ids.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { clipKind, clipsByTrack, clipTrackId, trackKind } from '../clips/clips.ts';
import { nameFields } from '../clips/names.ts';
import { playedStretch } from '../clips/playback.ts';
import {
  besideOthers,
  clipSpan,
  frameTime,
  growProject,
  leastOverlap,
  projectSeconds,
  SAME_TIME,
} from '../clips/time-span.ts';
import { GROUP_SOURCE, isGroup, trackParentId } from '../document/group-model.ts';
import { normalizeEffect } from '../effects/effects.ts';
import { t } from '../language/i18n.ts';
import { isSceneAsset } from '../library/asset-facts.ts';
import type { Effect, TimeRange } from '../records/effects.ts';
import type { Asset, Layer, Project, Track, VideoSettings } from '../records/project.ts';
import { countBelow, occupiedTime, overlapEnd } from './occupied-time.ts';
import { sceneLanding, sceneSeconds } from './scenes/scene-place.ts';

/** How long a picture shows where nothing follows it. */
const STILL_SECONDS = 3;
/** On a track that nobody chose, a picture isn't squeezed into a shorter gap than this. */
const STILL_ROOM = 1;

export interface PlacementPlan {
  /** To be appended to the document's clips, in this order. */
  layers: Layer[];
  /** The whole new list of tracks. */
  tracks: Track[];
  selectedId: string;
}

export interface PlacementOptions {
  effect?: Effect;
  /** Makes a new id of a kind word. */
  uid?: (kind: string) => string;
}

/** The range that an asset would get at a time in seconds, on a track or, without one, on a new track. */
export type PlacementPreview = (asset: Asset, time: number, trackId?: string | null) => TimeRange;

/** Reads the document once, and then answers as fast as a drag asks. */
export function createAssetPlacementPreview(project: Project): PlacementPreview {
  const { fps, layers, tracks = [], assets = [] } = project;
  const clips = clipsByTrack(layers);
  const seconds = projectSeconds(project);
  const spans = new Map([...clips].map(([id, own]) => [id, own.map((clip) => clipSpan(clip, seconds))]));
  const occupied = new Map([...spans].map(([id, own]) => [id, occupiedTime(own)]));
  const kinds = new Map(tracks.map((track) => [track.id, trackKind(track, clips.get(track.id))]));
  const assetIds = new Set(assets.map((asset) => asset.id));
  const least = leastOverlap(project);

  return (asset, time, trackId) => {
    // It comes with tracks of its own.
    if (isSceneAsset(asset)) return sceneLanding(project, asset.scene, time);
    const frame = placementTime(time, fps);
    const { start } = besideOthers({ start: frame, end: frame }, spans.get(trackId ?? '') ?? [], least);
    if (asset.audioAssetId && !assetIds.has(asset.audioAssetId)) {
      throw new Error(t('연결된 음성 에셋이 없습니다. 영상을 다시 가져오세요.'));
    }
    if (trackId) checkKind(asset, kinds.get(trackId));
    const taken = occupied.get(trackId ?? '') ?? occupiedTime([]);
    const next = taken.starts[countBelow(taken.starts, start + least)] ?? MAX_SECONDS;
    const wanted = start + placedSeconds(asset, fps);
    const end = Math.min(asset.video ? MAX_SECONDS : next, wanted);
    if (overlapEnd(taken, { start, end }, least) !== null) {
      throw new Error(t('클립이 겹칩니다. 빈 구간에 놓으세요.'));
    }
    return { start, end };
  };
}

function placementTime(time: number, fps: number): number {
  const at = Math.max(0, frameTime(time, fps));
  if (at < MAX_SECONDS) return at;
  throw new Error(outOfTime());
}

export function outOfTime(): string {
  return t('에셋을 놓을 시간 범위를 초과했습니다.');
}

function checkKind(asset: Asset, kind: ReturnType<typeof trackKind> | undefined): void {
  if (!kind) throw new Error(t('트랙 ID 오류'));
  const own = clipKind(asset);
  if (own === kind) return;
  throw new Error(
    own === 'audio' ? t('음성은 오디오 트랙에 놓으세요.') : t('이미지·영상은 미디어 트랙에 놓으세요.'),
  );
}

/** The whole file, played once from its start. */
function clipVideo(asset: Asset): VideoSettings | undefined {
  if (!asset.video) return undefined;
  const isSound = clipKind(asset) === 'audio';
  const { duration, speed, hasAudio } = asset.video;
  return {
    ...clone(asset.video),
    start: 0,
    end: duration,
    speed: isSound ? speed : 1,
    loop: false,
    oneShot: true,
    muted: !isSound,
    hasAudio: hasAudio && !asset.audioAssetId,
  };
}

/** How long an asset lies on the timeline where it has room. */
export function placedSeconds(asset: Asset, fps: number): number {
  if (isSceneAsset(asset)) return sceneSeconds(asset.scene, fps);
  const video = clipVideo(asset);
  return video ? playedStretch(video, fps).clipFrames / fps : STILL_SECONDS;
}

/** Without a track the asset gets a new one, in front of all others. */
export function planAssetPlacement(
  project: Project,
  asset: Asset,
  time: number,
  trackId?: string | null,
  { effect = normalizeEffect({ preset: 'none' }), uid = newId }: PlacementOptions = {},
): PlacementPlan {
  const timing = createAssetPlacementPreview(project)(asset, time, trackId);
  const tracks = [...(project.tracks ?? [])];
  const target = tracks.find((track) => track.id === trackId);
  const parent = target && trackParentId(project, target);

  function addTrack(fields: Partial<Track>, named: Asset = asset): string {
    const id = uid('track');
    tracks.push({ id, ...fields, ...nameFields(named, { kind: 'asset' }), effectTracks: [] });
    return id;
  }
  function clipOf(from: Asset, own: Pick<Layer, 'trackId' | 'groupId'>): Layer {
    const { name, nameCustom, autoName, src, originalSrc, dimensions, poster, alphaSelection } = clone(from);
    return definedOnly<Layer>({
      id: uid('layer'),
      ...own,
      ...{ name, nameCustom, autoName, src, originalSrc, dimensions, poster, alphaSelection },
      effect: clone(effect),
      effects: [],
      placement: { x: 0, y: 0, scale: 1 },
      visible: true,
      timing: { ...timing },
      video: clipVideo(from),
    });
  }

  const isSound = clipKind(asset) === 'audio';
  const container = target?.id ?? addTrack(isSound ? { kind: 'audio' } : {});
  const sound = asset.audioAssetId && project.assets?.find(({ id }) => id === asset.audioAssetId);
  if (!sound) {
    const clip = clipOf(asset, { trackId: container, ...(parent && { groupId: parent }) });
    return { layers: [clip], tracks, selectedId: clip.id };
  }

  const group: Layer = {
    id: uid('group'),
    trackId: container,
    ...(parent && { groupId: parent }),
    ...nameFields(asset, { kind: 'asset' }),
    group: true,
    groupSpeed: 1,
    groupOrigin: timing.start,
    src: GROUP_SOURCE,
    dimensions: { width: project.width, height: project.height },
    placement: { x: 0, y: 0, scale: 1 },
    effect: normalizeEffect({ preset: 'none' }),
    effects: [],
    visible: true,
    timing: { ...timing },
  };
  const groupId = group.id;
  const video = clipOf(asset, { trackId: addTrack({ kind: 'media', groupId }), groupId });
  const audio = clipOf(sound, { trackId: addTrack({ kind: 'audio', groupId }, sound), groupId });
  return { layers: [video, audio, group], tracks, selectedId: group.id };
}

/** The track for an asset that comes without one: the frontmost shown one with room, else null for a new one. */
export function autoTrackFor(project: Project, asset: Asset, time: number): string | null {
  const grouped = new Set(
    project.layers.filter((clip) => isGroup(clip) || clip.groupId).map((clip) => clipTrackId(clip)),
  );
  const offered = (project.tracks ?? []).filter(
    (track) => !grouped.has(track.id) && !track.groupId && track.visible !== false,
  );
  return trackWithRoom(project, asset, time, offered.map((track) => track.id).reverse());
}

/** The first of the given tracks that takes an asset at a time, else null. */
export function trackWithRoom(
  project: Project,
  asset: Asset,
  time: number,
  trackIds: readonly string[],
): string | null {
  const landing = createAssetPlacementPreview(project);
  const hasRoom = (trackId: string) => {
    try {
      const { start, end } = landing(asset, time, trackId);
      return Boolean(asset.video) || (end ?? MAX_SECONDS) - start >= STILL_ROOM - SAME_TIME;
    } catch {
      return false;
    }
  };
  return trackIds.find(hasRoom) ?? null;
}

/** Makes the timeline long enough for new clips. What is exported stays what it was. */
export function extendTimelineForClips(project: Project, clips: readonly Pick<Layer, 'timing'>[]): void {
  project.output ??= { start: 0, end: projectSeconds(project) };
  for (const clip of clips) growProject(project, clip.timing?.end ?? project.output.end);
}
