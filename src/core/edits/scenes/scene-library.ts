/** Scenes in the media library: saved from the timeline or imported from a package, as projects of their own. */

import { clone } from '../../base/clone.ts';
import { canvasConfig } from '../../clips/canvas.ts';
import { clipTrackId, showsMedia } from '../../clips/clips.ts';
import { clipSpan, growProject, projectSeconds } from '../../clips/time-span.ts';
import { GROUP_SOURCE } from '../../document/group-model.ts';
import { sceneMembers } from '../../document/scene-model.ts';
import { freeSceneFolder, sceneAssetName } from '../../files/scene-folder.ts';
import { isSceneAsset } from '../../library/asset-facts.ts';
import { usedProject } from '../../library/asset-usage.ts';
import type { Asset, Layer, Project, Rect } from '../../records/project.ts';
import { shiftClips } from '../clip-shift.ts';
import { reframeProject } from '../reframe.ts';
import { sceneBounds } from './scene-area.ts';

/**
 * An ending that is already there is removed first, in whatever case, so "Intro" and "Intro.SCENE"
 * both become "Intro.scene".
 */
export function sceneDisplayName(asset: Pick<Asset, 'name'>): string {
  return `${asset.name.replace(/\.scene$/i, '')}.scene`;
}

/** A scene as a project of its own. With `cropCanvas` its area fills the new canvas. */
export function extractScene(
  project: Project,
  id: string,
  { cropCanvas = false }: { cropCanvas?: boolean } = {},
): Project {
  // Everything below deletes fields and moves clips in this copy, so the caller's document stays
  // as it was.
  const copy = clone(project);
  const scene = copy.scenes.find((other) => other.id === id);
  if (!scene) throw new Error('Unknown scene');
  const layers = sceneMembers(copy, id);
  const ids = new Set<string | undefined>(layers.map((clip) => clip.id));
  // Measured before the clips are changed. An area stored on the scene takes precedence over the
  // computed one.
  const area = scene.bounds ?? sceneBounds(copy, layers);
  const spans = layers.map((clip) => clipSpan(clip, projectSeconds(copy)));
  // Clips may reach out of the scene on both sides. With a scene at 10 to 15 and a clip from 8,
  // the origin is 8, so no clip gets a negative time.
  const origin = Math.min(scene.start, ...spans.map((span) => span.start));
  const finish = Math.max(scene.end, ...spans.map((span) => span.end));

  const trackIds = new Set(layers.map(clipTrackId));
  const tracks = copy.tracks?.filter((track) => trackIds.has(track.id)) ?? [];
  for (const track of tracks) {
    // A group outside the scene doesn't come along, so a link to it would point to nothing. The
    // same holds for the clips below.
    if (!ids.has(track.groupId)) delete track.groupId;
    for (const lane of track.effectTracks ?? []) {
      lane.effects = lane.effects.filter((range) => ids.has(range.clipId));
    }
  }
  for (const clip of layers) {
    delete clip.sceneId;
    delete clip.sceneOverflow;
    if (!ids.has(clip.groupId)) delete clip.groupId;
  }
  // The ranges of the clips move with them, before the project gets its new length.
  shiftClips({ ...copy, tracks }, layers, -origin);
  // The length of one frame is only a start: growProject extends it to the last clip or the
  // scene's end. The output range keeps the scene's own limits within that length.
  const extracted: Project = {
    version: 2,
    name: scene.name,
    width: copy.width,
    height: copy.height,
    fps: copy.fps,
    durationInFrames: 1,
    transparent: true,
    output: { start: scene.start - origin, end: scene.end - origin },
    layers,
    tracks,
    assets: (copy.assets ?? []).filter((asset) => !isSceneAsset(asset)),
    fonts: copy.fonts ?? [],
    luts: copy.luts ?? [],
    scenes: [],
  };
  growProject(extracted, finish - origin);
  if (cropCanvas) cropToArea(extracted, area);
  // Comes last, when layers and effect ranges are final, since they decide which media, fonts and
  // colour tables are still needed.
  return usedProject(extracted);
}

const MAX_CANVAS = 4096;
const MIN_CANVAS = 64;

function cropToArea(project: Project, area: Rect): void {
  // Only ever shrinks, and by one factor for both sides. An area of 10000 × 300 gets 0.4096, which
  // gives 4096 × 122.88 and a canvas of 4096 × 123.
  const scale = Math.min(1, MAX_CANVAS / area.width, MAX_CANVAS / area.height);
  const to = { x: 0, y: 0, width: area.width * scale, height: area.height * scale };
  // The minimum enlarges the canvas but not the picture: an area of 20 × 20 stays that size, in
  // the top left of a canvas of 64 × 64.
  const width = Math.max(MIN_CANVAS, Math.round(to.width));
  const height = Math.max(MIN_CANVAS, Math.round(to.height));
  reframeProject(project, { width, height, from: area, to });
}

/** The project of a library scene, its media as the library has them now. */
export function resolveSceneProject(project: Project, asset: Asset | null | undefined): Project {
  if (!isSceneAsset(asset)) throw new Error('Not a scene asset');
  const library = new Map(
    (project.assets ?? []).filter((item) => !isSceneAsset(item)).map((item) => [item.id, item]),
  );
  const scene = { ...clone(asset.scene), ...canvasConfig(asset.scene) };
  scene.name = asset.name;
  // Copies the library's current source onto the item. Without a match it changes nothing, so a
  // scene whose media were removed from the library still shows its stored ones.
  const follow = (item: Layer | Asset, id: string | undefined): Asset | undefined => {
    const source = id === undefined ? undefined : library.get(id);
    if (!source) return undefined;
    item.src = source.src;
    // A leftover original would belong to the replaced source.
    if (source.originalSrc === undefined) delete item.originalSrc;
    else item.originalSrc = source.originalSrc;
    return source;
  };
  for (const clip of scene.layers) follow(clip, clip.assetId);
  for (const item of scene.assets ?? []) item.name = follow(item, item.id)?.name ?? item.name;
  return scene;
}

/**
 * Adds a project to the library as a scene, and the media it uses as assets of their own. The caller checks
 * the document afterwards.
 */
export function importSceneAsset(
  project: Project,
  source: Project,
  name: string,
  { id = `sceneasset-${crypto.randomUUID()}` }: { id?: string } = {},
): Asset {
  // The project's list is replaced only at the end, so an error on the way leaves the library
  // unchanged.
  const assets = clone(project.assets ?? []);
  const scene = usedProject(standaloneProject(source));
  const scenePath = freeSceneFolder(sceneAssetName(name), assets);
  const added: Asset[] = [];
  // Returns the existing entry for a source, including one added earlier in this import, so the
  // same media isn't stored twice. Scene assets are skipped, as they all carry the same group
  // source.
  const addToLibrary = (asset: Omit<Asset, 'id'>): Asset => {
    const known = [...assets, ...added].find((item) => !isSceneAsset(item) && item.src === asset.src);
    if (known) return known;
    const entry = { ...asset, id: `asset-${crypto.randomUUID()}`, folder: `${scenePath}/assets` };
    added.push(entry);
    return entry;
  };

  const nested = scene.assets ?? [];
  // Maps the ids within the source to those in the library. Two nested assets with the same source
  // end up with one id, and `used` then keeps only the first.
  const libraryIds = new Map(nested.map((asset) => [asset.id, addToLibrary(asset).id]));
  const bySource = new Map(nested.map((asset) => [asset.src, libraryIds.get(asset.id)!]));
  const used = new Map<string, Asset>();
  for (const asset of nested) {
    const id = libraryIds.get(asset.id)!;
    if (!used.has(id)) used.set(id, { ...asset, id });
  }
  // Needs the complete id map, since a video may be listed before its sound. The library entry and
  // the scene's own copy are separate objects, so both are relinked.
  for (const asset of [...added, ...used.values()]) linkSound(asset, libraryIds);
  for (const clip of scene.layers) {
    // The id is tried first, then the source, which catches clips that show a listed medium
    // without naming its asset.
    clip.assetId = libraryIds.get(clip.assetId ?? '') ?? bySource.get(clip.src);
    if (clip.assetId) continue;
    delete clip.assetId;
    if (!showsMedia(clip)) continue;
    const { name: clipName, src, dimensions, video, originalSrc } = clip;
    const asset = addToLibrary({
      name: clipName,
      src,
      dimensions,
      ...(video && { video: clone(video) }),
      ...(originalSrc && { originalSrc }),
    });
    clip.assetId = asset.id;
    // Cloned so that later changes to the library entry don't reach into the stored scene.
    if (!used.has(asset.id)) used.set(asset.id, clone(asset));
  }
  scene.assets = [...used.values()];

  const asset: Asset = {
    id,
    name: sceneAssetName(name),
    kind: 'scene',
    src: GROUP_SOURCE,
    dimensions: { width: scene.width, height: scene.height },
    scenePath,
    scene,
    bounds: sceneBounds(scene),
  };
  project.assets = [...assets, ...added, asset];
  return asset;
}

/** A copy without scenes, in which every clip has a picture but the texts of a stored document: those are drawn when it opens. */
function standaloneProject(source: Project): Project {
  const { sceneAssets: _, ...scene } = clone(source) as Project & { sceneAssets?: unknown };
  for (const clip of scene.layers) {
    if (!clip.src && !clip.text && !showsMedia(clip)) clip.src = GROUP_SOURCE;
    delete clip.sceneId;
    delete clip.sceneOverflow;
  }
  return { ...scene, scenes: [], assets: (scene.assets ?? []).filter((asset) => !isSceneAsset(asset)) };
}

/** Lets a video that joins the library name its sound by the sound's new id. */
function linkSound(asset: Asset, libraryIds: ReadonlyMap<string, string>): void {
  const soundId = asset.audioAssetId && libraryIds.get(asset.audioAssetId);
  if (soundId) asset.audioAssetId = soundId;
  else delete asset.audioAssetId;
}
