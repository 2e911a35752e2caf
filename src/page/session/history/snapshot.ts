/** Copies of the live document for the undo history. */
import { clone } from '#core/base/clone.ts';
import { projectEqual } from '#core/document/project-merge.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Asset, Layer, Project, Track } from '#core/records/project.ts';
import { session } from '../session.ts';
import type { Snapshot } from './history-types.ts';

/**
 * Copies what commands change in place and shares the rest (markers, fonts, LUTs, output, master, folders and a
 * clip's smaller records), which commands replace whole. So a step costs what its structure costs.
 */
export function cloneProject<P extends Project | Snapshot>(project: P): P {
  const copy = { ...project, layers: project.layers.map(cloneClip) };
  if (project.scenes) copy.scenes = project.scenes.map((scene) => ({ ...scene }));
  if (project.tracks) copy.tracks = project.tracks.map(cloneTrack);
  if (project.assets) copy.assets = project.assets.map(cloneAsset);
  return copy;
}

export function cloneRange(range: EffectSegment): EffectSegment {
  return { ...range, effect: clone(range.effect) };
}

function cloneTrack(track: Track): Track {
  if (!track.effectTracks) return { ...track };
  return {
    ...track,
    effectTracks: track.effectTracks.map((lane) => ({ ...lane, effects: lane.effects.map(cloneRange) })),
  };
}

function cloneAsset(asset: Asset): Asset {
  const copy = { ...asset };
  if (asset.scene) {
    copy.scene = clone(asset.scene);
    if (asset.bounds) copy.bounds = clone(asset.bounds);
  }
  if (asset.dimensions) copy.dimensions = { ...asset.dimensions };
  if (asset.video) copy.video = { ...asset.video };
  return copy;
}

/** Records of a clip that are changed in place, and those of them that hold further records. */
const DEEP = ['focus', 'shape', 'effect', 'corners'] as const;
const SHALLOW = [
  'followContour',
  'lamp',
  'alphaSelection',
  'timing',
  'shadow',
  'light',
  'placement',
  'dimensions',
  'video',
] as const;

export function cloneClip(clip: Layer): Layer {
  const copy: Layer = { ...clip };
  const records = copy as unknown as Record<string, unknown>;
  for (const key of DEEP) if (clip[key]) records[key] = clone(clip[key]);
  for (const key of SHALLOW) if (clip[key]) records[key] = { ...clip[key] };
  if (clip.effects) copy.effects = clip.effects.map(cloneRange);
  if (clip.text) {
    copy.text = {
      ...clip.text,
      paragraphAligns: [...(clip.text.paragraphAligns ?? [])],
      runs: (clip.text.runs ?? []).map((run) => ({ ...run })),
    };
    if (clip.text.box) copy.text.box = { ...clip.text.box };
  }
  return copy;
}

/**
 * The live document with the selection of this moment. What is as it was in the step `before` is that step's own record:
 * whatever compares the two passes it at once.
 */
export function snapshot(before?: Snapshot): Snapshot {
  const copy = before ? copyChanges(session.state, before) : cloneProject(session.state);
  return {
    ...copy,
    selectedLayerId: session.selectedId,
    selectedTrackId: session.selectedTrackId,
    selectedEffectTrackId: session.selectedEffectTrackId,
    selectedEffectId: session.selectedEffectId,
  };
}

function copyChanges(project: Project, before: Project): Project {
  const copy = { ...project, layers: takeOver(project.layers, before.layers, cloneClip) };
  if (project.scenes) copy.scenes = takeOver(project.scenes, before.scenes, (scene) => ({ ...scene }));
  if (project.tracks) copy.tracks = takeOver(project.tracks, before.tracks, cloneTrack);
  if (project.assets) copy.assets = takeOver(project.assets, before.assets, cloneAsset);
  return copy;
}

function takeOver<Item extends { id: string }>(
  items: readonly Item[],
  before: readonly Item[] = [],
  copy: (item: Item) => Item,
): Item[] {
  const known = new Map(before.map((item) => [item.id, item]));
  return items.map((item) => {
    const old = known.get(item.id);
    return old && projectEqual(old, item) ? old : copy(item);
  });
}

/** Whether two snapshots show the same document, whatever is selected. */
export function same(a: Snapshot, b: Snapshot): boolean {
  return sameSources(a.layers, b.layers) && sameSources(a.assets, b.assets) && equalDocuments(a, b);
}

/** The same for two states that were opened apart: each opening draws the texts and the stills of films anew. */
export function sameWork(a: Snapshot, b: Snapshot): boolean {
  const work = (state: Snapshot) => ({
    ...state,
    layers: state.layers.map((clip) => ({
      ...clip,
      ...(clip.text && { src: undefined, dimensions: undefined }),
      poster: undefined,
    })),
    assets: state.assets?.map((asset) => ({ ...asset, poster: undefined })),
  });
  return equalDocuments(work(a), work(b));
}

function equalDocuments(a: object, b: object): boolean {
  const nothingSelected = {
    selectedLayerId: undefined,
    selectedTrackId: undefined,
    selectedEffectTrackId: undefined,
    selectedEffectId: undefined,
  };
  return projectEqual({ ...a, ...nothingSelected }, { ...b, ...nothingSelected });
}

type WithSource = { src?: string };

/** Sources can be long data URLs: comparing them first ends most comparisons of different documents early. */
function sameSources(a: readonly WithSource[] = [], b: readonly WithSource[] = []): boolean {
  return a.length === b.length && a.every(({ src }, index) => src === b[index]!.src);
}
