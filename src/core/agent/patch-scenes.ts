/** Markers and scenes. */
import { isFiniteNumber, isId, isRecord } from '../base/checks.ts';
import { normalizeVideo } from '../clips/playback.ts';
import { growProject, inFrames, projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import { addMarker, editMarker, removeMarker } from '../document/markers.ts';
import { sceneOverflow, sceneOwner, scenesEnd } from '../document/scene-model.ts';
import { registerSceneArea, transformScene } from '../edits/scenes/scene-area.ts';
import { addScene, editScene, removeScene } from '../edits/scenes/scene-edit.ts';
import { extractScene, importSceneAsset } from '../edits/scenes/scene-library.ts';
import { placeSceneAsset } from '../edits/scenes/scene-place.ts';
import { nameOfText } from '../graphics/text/text-edit.ts';
import { isSceneAsset } from '../library/asset-facts.ts';
import { fileSource } from '../media/media-store.ts';
import type { Project, Rect, Scene } from '../records/project.ts';
import { shapeSize } from './agent-project.ts';
import { type Edit, fail, type Operation, shown } from './patch-records.ts';
import { onWholeProject, soundOnly } from './stored-documents.ts';

/**
 * Changes `project` in place and returns the line that reports it. `marker` is a record for add
 * and an id for set and remove; set reads its changes from `value`.
 */
export const editMarkers: Edit = (project, { op, marker, value }) => {
  switch (op) {
    case 'add': {
      if (!isRecord(marker)) fail('add needs "marker": {time, name?, color?}');
      return `added marker ${addMarker(project, marker as unknown as Parameters<typeof addMarker>[1])}`;
    }
    case 'set':
      if (!isRecord(value)) fail('set needs "value": {...}');
      editMarker(project, marker as string, value);
      return `marker ${marker}`;
    case 'remove':
      removeMarker(project, marker as string);
      return `removed marker ${marker}`;
    default:
      fail('Markers support add, set and remove');
  }
};

/**
 * To be called before a patch; what it returns, after it. Clips that change their group, and of whose scene the patch says nothing,
 * stay in that: by themselves, or with a group that is in one.
 */
export function scenesInStep(project: Project): () => void {
  const earlier = new Map(
    project.layers.map((clip) => {
      // The scene may come from a group above the clip, so it is looked up now, while the old
      // groups still stand. `own` keeps what is written on the clip itself.
      const sceneId = sceneOwner(project, clip)?.sceneId;
      const own = { sceneId: clip.sceneId, sceneOverflow: clip.sceneOverflow };
      return [clip.id, { groupId: clip.groupId, own, sceneId, sceneOverflow: sceneOverflow(project, clip) }];
    }),
  );
  return () => {
    for (const clip of project.layers) {
      const old = earlier.get(clip.id);
      // Compared with the clip's own fields, not the scene found through groups: that one may
      // change with the group though the patch says nothing of scenes.
      const isTold = clip.sceneId !== old?.own.sceneId || clip.sceneOverflow !== old?.own.sceneOverflow;
      if (!old || isTold || old.groupId === clip.groupId) continue;
      // With its own fields gone, `sceneOwner` below can find a scene through the new group alone.
      // If there is one, nothing is written back.
      delete clip.sceneId;
      delete clip.sceneOverflow;
      if (!old.sceneId || sceneOwner(project, clip)) continue;
      // A clip that had its scene through its old group gets it written on itself: out of a group
      // in scene "s" into none, it ends with `sceneId` "s".
      Object.assign(clip, { sceneId: old.sceneId, sceneOverflow: old.sceneOverflow });
    }
  };
}

/** Lets clips without an end last as long as the scene that holds them. */
export function endWithScenes(project: Project): void {
  for (const clip of project.layers) {
    const owner = sceneOwner(project, clip);
    const scene = project.scenes?.find(({ id }) => id === owner?.sceneId);
    if (!scene || isFiniteNumber(clip.timing?.end) || sceneOverflow(project, clip)) continue;
    // The clip's own start wins over the 0: with a scene that ends at 6, `{start: 2}` becomes 2–6,
    // and no timing at all becomes 0–6.
    clip.timing = { start: 0, ...clip.timing, end: scene.end };
  }
}

export const placeScene: Edit = (project, { asset, at = 0 }) => {
  if (!isFiniteNumber(at)) fail('at is seconds');
  if (!project.assets?.some((item) => item.id === asset && isSceneAsset(item))) {
    const next = '"asset" is the id of one with the kind "scene": vimbrel assets list --brief';
    fail('Not a scene asset', { next });
  }
  // The whole document is checked with its media once the patch is complete.
  const unchecked = () => {};
  const id = onWholeProject(project, () => placeSceneAsset(project, asset as string, at, unchecked));
  return `placed scene ${id}`;
};

export const editScenes: Edit = (project, operation) => {
  const { op, scene } = operation;
  const edit = SCENE_EDITS.get(op);
  if (!edit) fail('Unknown scene operation');
  // Where nothing says how long the film is, or its end stands apart, the timeline reaches as far as what lies on it.
  const { output, durationInFrames, duration } = project as Project & { duration?: number };
  // A stated length without `output` is a limit that a scene may not silently push out; the
  // operation then fails with the patch that lengthens the film.
  const mayGrow = output !== undefined || (durationInFrames === undefined && duration === undefined);
  onWholeProject(project, () => {
    // Measured from what the operation writes, before the edit: add brings its times in `scene`,
    // set in `value`.
    const end = scenesEnd({ scenes: [scene, operation.value] });
    if (mayGrow) growProject(project, end);
    else if (end > projectSeconds(project) + SAME_TIME) {
      // Films last whole frames, and scenes may end between two.
      const frames = Math.ceil(inFrames(end, project.fps));
      // The answer keeps the unit that the project uses. At 30 fps, 121 frames are either
      // `durationInFrames` 121 or a `duration` of about 4.033.
      const length =
        durationInFrames === undefined ? { duration: frames / project.fps } : { durationInFrames: frames };
      const longer = JSON.stringify({ op: 'set', project: true, value: length });
      fail('Invalid scene', {
        next: `the film ends at ${shown(projectSeconds(project))}s. Make it longer first: ${longer}`,
      });
    }
    // For add, `scene` is a record in spite of the cast; `addWrittenScene` ignores the id and
    // reads the operation.
    edit(project, scene as string, operation);
  });
  return `${op} scene ${isRecord(scene) ? scene.id : scene}`;
};

/**
 * Edits the project in place. What goes beyond the id, such as `value`, `by` or `to`, comes from
 * the operation.
 */
type SceneEdit = (project: Project, id: string, operation: Operation) => void;

const SCENE_EDITS = new Map<string, SceneEdit>([
  ['register', (project, id) => void registerSceneArea(project, id)],
  ['store', storeScene],
  ['transform', (project, id, { value }) => transformScene(project, id, value as Rect)],
  ['add', addWrittenScene],
  ['remove', removeScene],
  ['set', setScene],
  ['move', moveScene],
]);

function addWrittenScene(project: Project, _: string, { scene }: Operation): void {
  const { id, name, start, end } = isRecord(scene) ? scene : {};
  // Numbers are tested by type, so a start of 0 passes, while an empty name fails. Whether the end
  // follows the start isn't tested here.
  if (!isId(id) || !name || !isFiniteNumber(start) || !isFiniteNumber(end)) {
    const example = { id: 'intro', name: 'Intro', start: 0, end: 4 };
    fail('Invalid scene', { next: `a scene has all of these: ${JSON.stringify(example)}` });
  }
  addScene(project, scene as Scene);
}

/**
 * Completes the shapes in the project, extracts the scene, completes names and media facts in the
 * extract, then imports that and links the scene to the new asset. The import comes last, so that
 * it receives the completed extract.
 */
function storeScene(project: Project, id: string): void {
  const scene = project.scenes.find((other) => other.id === id);
  if (!scene) fail('Unknown scene');
  // A scene asset is kept as it is, so that nobody writes out later what its shapes and texts leave out.
  for (const clip of project.layers) {
    if (!clip.shape) continue;
    clip.dimensions ??= shapeSize(clip.shape);
    // Sizes on the shape win and `dimensions` fill the gaps: 200×50 with a shape width of 300
    // gives 300×50.
    clip.shape = { ...clip.dimensions, ...clip.shape };
  }
  const stored = extractScene(project, id);
  for (const clip of stored.layers) if (clip.text) clip.name ??= nameOfText(clip.text);
  for (const asset of stored.assets ?? []) {
    // The library may only name the files that agents have imported.
    const playing = stored.layers.find(({ src, video }) => video && fileSource(src) === asset.src)?.video;
    // An asset that knows its duration keeps its facts; others take them from the first clip in
    // the scene that plays their file.
    if (!playing || asset.video?.duration) continue;
    const { duration, fps, alpha } = playing;
    // Files with a picture are marked muted, as their sound is a clip of its own; files that are
    // sound alone are not.
    asset.video = normalizeVideo({ ...asset.video, duration, fps, alpha, muted: !soundOnly(asset) });
  }
  scene.assetId = importSceneAsset(project, stored, scene.name).id;
}

function setScene(project: Project, id: string, { value }: Operation): void {
  // An `id` is refused even if it equals the present one.
  if (!isRecord(value) || Object.hasOwn(value, 'id')) fail('Scene set needs values; ids do not change');
  // JSON has no undefined, so null stands for it: `{"name": null}` reaches `editScene` as a `name`
  // that is present but undefined.
  const fields = Object.entries(value).map(([key, field]) => [key, field ?? undefined]);
  editScene(project, id, Object.fromEntries(fields));
}

function moveScene(project: Project, id: string, { by, to }: Operation): void {
  const scene = project.scenes.find((other) => other.id === id);
  // `to` wins over `by`, and 0 counts as a time. A scene at 4 with `by` -1.5 goes to 2.5.
  const start = isFiniteNumber(to) ? to : isFiniteNumber(by) && scene ? scene.start + by : undefined;
  if (!scene || start === undefined) fail('Scene move needs by/to seconds');
  // `move` tells this apart from a set that writes a new `start`.
  editScene(project, id, { start }, { move: true });
}
