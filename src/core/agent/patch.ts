/**
 * The patch language: small edits by id, with which agents change an open project in place of writing it anew. A patch
 * is all or nothing, and the document it is applied to never changes.
 */
import { isFiniteNumber, isRecord } from '../base/checks.ts';
import { clone } from '../base/clone.ts';
import { canvasConfig } from '../clips/canvas.ts';
import { inFrames, timelineSeconds } from '../clips/time-span.ts';
import { kindProblems } from '../document/document-kinds.ts';
import { sameJson } from '../document/edit-history.ts';
import { assertScenes, sceneOwner } from '../document/scene-model.ts';
import { withOpenEnds } from '../files/open-ranges.ts';
import type { StoredProject } from '../files/package.ts';
import type { Layer, Project } from '../records/project.ts';
import { lastSeenEnd, USUAL_SECONDS } from './agent-project.ts';
import { type ImportedSource, libraryMedia } from './clip-media.ts';
import { AgentFailure } from './failure.ts';
import { groupsInStep, tracksInStep } from './groups-in-step.ts';
import { contour, reframe, shift } from './patch-canvas.ts';
import { add, move, remove, replaceEffects, set } from './patch-clips.ts';
import { filesTaken } from './patch-files.ts';
import { type Edit, fail, type Operation, operationsIn, withEffectIds } from './patch-records.ts';
import { editMarkers, editScenes, endWithScenes, placeScene, scenesInStep } from './patch-scenes.ts';
import { endWithShown, giveRoom, placedClips, soundsInStep, tracksOfPictures } from './patch-sounds.ts';
import { closeGap, freeze, transition } from './patch-timing.ts';
import { registerStoredMedia } from './stored-documents.ts';

const EDITS = new Map<string, Edit>([
  ['set', set],
  ['effects', replaceEffects],
  ['add', add],
  ['remove', remove],
  ['move', move],
  ['transition', transition],
  ['freeze', freeze],
  ['close-gap', closeGap],
  ['contour', contour],
  ['reframe', reframe],
  ['shift', shift],
]);

export interface PatchResult {
  project: Project;
  /** What each operation did. */
  changed: string[];
}

/**
 * `operations` is a list, or a single one. `media` tells how files play that the library knows only by name; without it
 * the editor finds out when it opens the document.
 */
export function applyPatch(
  document: StoredProject,
  operations: unknown,
  media?: ReadonlyMap<string, ImportedSource>,
): PatchResult {
  try {
    return patched(document, operations, media);
  } catch (error) {
    if (!outsideScene(error as Error)) throw error;
    // The film has got longer, and with it what has no end of its own.
    return patched(document, operations, media, endWithScenes);
  }
}

function patched(
  document: StoredProject,
  operations: unknown,
  media: ReadonlyMap<string, ImportedSource> | undefined,
  prepare: (project: Project) => void = () => {},
): PatchResult {
  assertKinds(document);
  const files = media ?? libraryMedia(document);
  const project = withEffectIds(clone({ ...document, layers: document.layers ?? [] })) as Project;
  registerStoredMedia(project);
  const settleScenes = scenesInStep(project);
  const list = operationsIn(operations);
  const placed = placedClips(list);
  const followed = new Set<string>();
  const old = new Set(project.layers.map(({ id }) => id));
  const changed = list.flatMap((operation, index) => {
    try {
      if (!isOperation(operation)) fail('each operation is an object with "op"');
      prepare(project);
      const followWithSounds = soundsInStep(project, operation, placed, followed);
      const takeFiles = filesTaken(project, operation, files);
      const followWithGroups = groupsInStep(project, old);
      endWithShown(project, operation);
      const lines = [applyOperation(project, operation)].flat();
      assertKinds(project);
      // Effects may come with their clip. What follows, and whoever compares the documents, knows them by id.
      withEffectIds(project);
      return [...lines, ...followWithSounds(), ...takeFiles(), ...followWithGroups()];
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      const details = error instanceof AgentFailure ? error.details : wayOut(error, project);
      throw new AgentFailure(`op ${index}: ${reason}`, 'PATCH_INVALID', { op: index, ...details });
    }
  });
  try {
    for (const sound of project.layers.filter(({ id }) => followed.has(id))) giveRoom(project, sound);
    changed.push(...tracksInStep(project));
    tracksOfPictures(project);
    settleScenes();
    prepare(project);
    if (document.durationInFrames === undefined && !list.some(writesLength)) settleLength(project);
    makeRoomForOutput(project);
    if (sameJson(project.output, document.output)) endOutputWithFilm(project);
    assertScenes(project);
    return { project: withOpenEnds(project), changed };
  } catch (error) {
    throw new AgentFailure((error as Error).message, 'PATCH_INVALID', wayOut(error, project));
  }
}

/** The clip that a refusal says to have left its scene. */
const outsideScene = ({ message }: Error) => /Clip lies outside its scene: (.*)/s.exec(message)?.[1];

/** What an agent can do then. */
function wayOut(error: unknown, project: Project): { next: string } | undefined {
  const id = outsideScene(error as Error);
  const clip = project.layers.find((one) => one.id === id);
  if (!clip) return undefined;
  const overflow = { op: 'set', clip: id, value: { sceneOverflow: true } };
  const move = { op: 'move', scene: sceneOwner(project, clip)?.sceneId, by: -1 };
  return {
    next: `let it reach past its scene: ${JSON.stringify(overflow)}. Or move the scene with all its clips, in place of them: ${JSON.stringify(move)}`,
  };
}

const writesLength = (operation: unknown) =>
  isRecord(operation) && isRecord(operation.value) && operation.value.durationInFrames !== undefined;

/** Operations make a film as long as its clips are then. Sounds follow their videos only afterwards. */
function settleLength(project: Project & { duration?: unknown }): void {
  const { durationInFrames, duration } = project;
  if (durationInFrames === undefined) return;
  const seconds = Math.max(isFiniteNumber(duration) ? duration : 0, lastSeenEnd(project));
  const frames = Math.ceil(inFrames(seconds, canvasConfig(project).fps));
  project.durationInFrames = Math.min(durationInFrames, Math.max(1, frames));
}

/** Clips that a patch places make the timeline longer, as in the editor, so that all of them can be exported. */
function makeRoomForOutput(project: Project & { duration?: unknown }): void {
  const { output, layers, durationInFrames, duration } = project;
  const { fps } = canvasConfig(project);
  const seconds = isFiniteNumber(durationInFrames) ? durationInFrames / fps : duration;
  if (!isRecord(output) || !isFiniteNumber(seconds) || !(output.end > seconds)) return;
  const length = timelineSeconds(Math.max(...layers.map(({ timing }) => timing?.end ?? 0)));
  if (length < seconds) return;
  if (isFiniteNumber(durationInFrames)) project.durationInFrames = Math.ceil(inFrames(length, fps));
  else project.duration = length;
}

/** Where only the clips say how long a film is, no more than that can be exported. */
function endOutputWithFilm(project: Project & { duration?: unknown }): void {
  const { output, durationInFrames, duration } = project;
  if (!isRecord(output) || durationInFrames !== undefined || duration !== undefined) return;
  // Without an end, a video lasts as long as its file.
  const endOf = ({ timing, video }: Layer) => timing?.end ?? (video ? Infinity : 0);
  const end = lastSeenEnd(project, endOf) || USUAL_SECONDS;
  if (end > output.start && end < output.end) project.output = { ...output, end };
}

/** The next operation, and whoever looks at the result, relies on lists being lists and records records. */
export function assertKinds(document: object): void {
  const [problem] = kindProblems(document);
  if (problem) fail(`${problem.path}: expected ${problem.allowed}`, { ...problem });
}

function isOperation(value: unknown): value is Operation {
  return isRecord(value) && typeof value.op === 'string';
}

function applyOperation(project: Project, operation: Operation): string | string[] {
  const { op, scene, marker } = operation;
  if (op === 'place-scene') return placeScene(project, operation);
  if (scene !== undefined) return editScenes(project, operation);
  if (marker !== undefined) return editMarkers(project, operation);
  const edit = EDITS.get(op);
  if (!edit) return fail(`unknown op ${JSON.stringify(op)} (${[...EDITS.keys()].join(', ')})`);
  return edit(project, withPlainText(withMarkerTime(project, operation)));
}

function withMarkerTime(project: Project, operation: Operation): Operation {
  const { op, toMarker } = operation;
  if (op !== 'move' || toMarker === undefined) return operation;
  const marker = project.markers?.find((other) => other.id === toMarker);
  if (!marker) fail(`no marker ${JSON.stringify(toMarker)}`, { reason: 'NOT_FOUND' });
  return { ...operation, to: marker.time };
}

/** A clip's text may be written as a plain string, as the editor's state shows it. */
function withPlainText(operation: Operation): Operation {
  const { op, clip, value } = operation;
  const written = op === 'add' ? clip : op === 'set' && clip !== undefined ? value : undefined;
  if (!isRecord(written) || typeof written.text !== 'string') return operation;
  const text = { content: written.text };
  return { ...operation, [op === 'add' ? 'clip' : 'value']: { ...written, text } };
}
