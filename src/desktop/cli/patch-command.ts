/** Changing the open project by small edits, while the person goes on editing it. */
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { blankTimes } from '#core/agent/blank-times.ts';
import { betterTimes, changedTimes } from '#core/agent/changed-times.ts';
import { writeOutPlayback } from '#core/agent/clip-media.ts';
import { cutOffSettings } from '#core/agent/cut-off-warnings.ts';
import { AgentFailure } from '#core/agent/failure.ts';
import { shrinkingCounters } from '#core/agent/oversized-texts.ts';
import { applyPatch, assertKinds } from '#core/agent/patch.ts';
import { operationsIn, withEffectIds } from '#core/agent/patch-records.ts';
import { partedSounds } from '#core/agent/patch-sounds.ts';
import { describeChanges } from '#core/agent/patch-summary.ts';
import {
  clipsOutside,
  emptiedTracks,
  frameZoomNotes,
  idleEffects,
  inactiveEffects,
  lostMembers,
  missedVoices,
  nameOfPackage,
  outlastedMedia,
  overlappingClips,
  partedContours,
  partedTransitions,
  regroupedClips,
  spilledScenes,
  textWarnings,
  unframedCanvas,
  unheardMixes,
} from '#core/agent/patch-warnings.ts';
import { registerStoredMedia } from '#core/agent/stored-documents.ts';
import type { TextNote } from '#core/agent/types.ts';
import { unknownFields } from '#core/agent/unknown-fields.ts';
import { isRecord } from '#core/base/checks.ts';
import { GROUP_SOURCE } from '#core/document/group-model.ts';
import { BLANK_PNG } from '#core/edits/reframe.ts';
import { mapSources, type StoredProject, sourcesOf } from '#core/files/package.ts';
import type { Layer, Project, ValidationResult } from '#core/records/project.ts';
import { decodeText } from '../system/decode-text.ts';
import { isSuccess } from '../system/http-client.ts';
import { fillClipSizes } from './clip-sizes.ts';
import { ASK_ABOUT_REFUSED, COMPARE_AGAIN, isOvertaken } from './failures.ts';
import { chosenProject, type OpenProject } from './open-projects.ts';
import {
  numberIn,
  type Options,
  optionValue,
  PROJECT_OPTIONS,
  readOptions,
  WrongArguments,
} from './options.ts';
import { playingFiles } from './playing-files.ts';
import { refusalLine, refusedSince } from './refused-values.ts';
import { withRepeatableIds } from './repeatable-ids.ts';
import {
  applyDocument,
  askService,
  type EditorAnswer,
  readSavedProject,
  sendCommand,
  UNDECIDED,
  waitForEditor,
} from './service-client.ts';
import type { Command, Surroundings } from './surroundings.ts';

/**
 * Turns a list of operations into a new version of the saved document, then checks it, has it
 * compared or applies it. patchCommand reads the arguments and operations once and repeats
 * patchOnce when somebody else's edit got in between. Each attempt reads the document anew,
 * patches it, gathers warnings from the states before and after, and sends the whole new text
 * together with the revision it was built on. The codes of failures steer the repetition, so they
 * must survive on their way up.
 */
const COMPARED_FRAMES = ['--time', '--from', '--to', '--count'];
const ATTEMPTS = 3;
/** The person was quicker: their edit came between the document that was read and what should be done with it. */
const OUTDATED: ReadonlySet<string | undefined> = new Set([
  'REVISION_CHANGED',
  'REVISION_NOT_LOADED',
  'COMPARISON_STALE',
]);

/**
 * What stays the same over all attempts. The document and its revision are missing here on purpose
 * of patchOnce, which reads them each time.
 */
interface Patch {
  operations: unknown;
  options: Options;
  project: OpenProject;
}

export const patchCommand: Command = async (args, around) => {
  const options = readOptions(args, {
    switches: ['--compare', '--no-compare', '--dry-run', '--no-wait'],
    values: [...PROJECT_OPTIONS, '--comparison', ...COMPARED_FRAMES, '--every', '--cols'],
  });
  const [source, unexpected] = options.words;
  if (unexpected !== undefined) throw new WrongArguments(`Unexpected argument: ${unexpected}`);
  const comparison = optionValue(options, '--comparison');
  const modes = ['--compare', '--no-compare', '--dry-run'].filter((mode) => options.switches.has(mode));
  // Exactly one mode must be given: --dry-run together with --comparison counts 2 and is refused,
  // just as none at all is.
  if (modes.length + Number(comparison !== undefined) !== 1) {
    const message =
      'patch needs one of --compare (look first), --comparison <id> (apply what you compared), --no-compare (apply without a visual check) or --dry-run';
    throw new AgentFailure(message, 'MODE_REQUIRED');
  }
  // Read ahead of the loop, since standard input can be read only once.
  const operations = await readOperations(source, around);
  const patch = { operations, options, project: await chosenProject(options) };
  // Two counts: attempt grows with each round and is reported as retried, while changes grows only
  // when the document was outdated. With ATTEMPTS at 3, the third such failure is thrown; a taken
  // id never uses up one of these tries.
  for (let [attempt, changes] = [0, 0]; ; attempt++) {
    try {
      return await patchOnce(patch, { attempt, isLast: changes === ATTEMPTS - 1 }, around);
    } catch (error) {
      const { code, message } = error as AgentFailure;
      // Whoever took the id is done by then, so this ends however many add something at once.
      if (code === 'ID_TAKEN') continue;
      // What was compared is gone with its revision; anything else can be done again to the new one.
      const isRepeatable = (OUTDATED.has(code) || isOvertaken(message)) && comparison === undefined;
      if (isRepeatable && ++changes < ATTEMPTS) continue;
      throw code === 'VALIDATION_FAILED' ? await blamedRightly(error as AgentFailure, patch.project) : error;
    }
  }
};

/** No value of a patch is to blame for a clip that was wrong before. */
async function blamedRightly(refusal: AgentFailure, { root }: OpenProject): Promise<AgentFailure> {
  // Validates the project as it lies on disk, without the patch, to see whether the first reported
  // fault was there already. If so, the same failure is given with advice on mending that clip.
  const { message, code, details } = refusal;
  const [fault] = (details as Partial<ValidationResult>).errors ?? [];
  // A clip whose file is away is whole again when that is back.
  if (fault?.layerId === undefined || fault.code === 'MEDIA_INVALID') return refusal;
  const { layerId: clip } = fault;
  const { validateFile } = await import('./validate-command.ts');
  const { errors } = await validateFile(root);
  // Both the clip and the message must agree. A clip that was wrong in one way and is now wrong in
  // another is still the patch's doing.
  if (!errors.some((former) => former.layerId === clip && former.message === fault.message)) return refusal;
  const removal = JSON.stringify({ op: 'remove', clip });
  const next = `clip ${clip} was wrong before, and nothing else is taken until it is mended: set what is wrong there, or begin the patch with ${removal}`;
  return new AgentFailure(message, code, { ...details, next });
}

const USE_FILE =
  'the shell took the quotes away, as PowerShell does on Windows: write the operations into a UTF-8 file and give its name';

async function readOperations(source: string | undefined, { readInput }: Surroundings): Promise<unknown> {
  if (source === undefined) {
    throw new WrongArguments('Give the operations: a JSON file, - for stdin, or inline JSON');
  }
  // Text that begins with a bracket or brace is taken for JSON, and anything else but - for the
  // name of a file.
  const isInline = /^\s*[[{]/.test(source);
  const text = source === '-' ? await readInput() : isInline ? source : decodeText(await readFile(source));
  try {
    return JSON.parse(text);
  } catch (error) {
    // For example [{op:remove}], which has words but not one double quote. Operations need quoted
    // keys, so the quotes must have been lost on the way.
    const lostQuotes = isInline && /\w/.test(source) && !source.includes('"');
    throw new AgentFailure(
      `Operations are not valid JSON: ${(error as Error).message}`,
      'PATCH_INVALID',
      lostQuotes ? { next: USE_FILE } : {},
    );
  }
}

/**
 * One full attempt on a freshly read document. It ends in one of three places: after validation
 * for a dry run, after the comparison when a change is visible, or after applying. Failures go to
 * patchCommand, which decides whether to start over.
 */
async function patchOnce(
  patch: Patch,
  { attempt, isLast }: { attempt: number; isLast: boolean },
  around: Surroundings,
): Promise<object> {
  const { operations, options, project } = patch;
  const { projectId, root: workdir } = project;
  const { document, revision: baseRevision } = await readSavedProject(project);
  // Comes before the patch is applied, so that an old fault isn't reported as one of the
  // operations.
  assertSound(document);
  const before = withEffectIds(document);
  const media = await playingFiles(before, operations, project);
  registerStoredMedia(before);
  // The new outer object shares its layers with before, so what is written into them reaches
  // applyPatch below.
  if (before.layers) writeOutPlayback({ ...before, layers: before.layers }, media);
  // Sizes must be there before applyPatch works with them. Clips that the patch itself adds aren't
  // in the document yet and are handed over separately.
  if (measuresClips(operations)) await fillClipSizes(before, project, addedClips(operations));
  const { project: patched, changed } = withRepeatableIds(applyPatch(before, operations, media), [
    before,
    operations,
  ]);
  // Done before the text is made, so that the proposal names stored files instead of carrying the
  // pictures within it.
  const after = await withBlankPicturesStored(patched, project);
  const proposal = `${JSON.stringify(after, null, 1)}\n`;
  const { lines, visual, truncated } = describeChanges(before, after);
  const warnings = [
    ...unknownFields(before, operations),
    ...nameOfPackage(before, after, project.projectFile),
    ...unframedCanvas(before, after, operations),
    ...inactiveEffects(before, after),
    ...frameZoomNotes(before, after),
    ...idleEffects(before, after),
    ...cutOffSettings(before, after),
    ...missedVoices(before, after),
    ...unheardMixes(before, after),
    ...partedSounds(before, after),
    ...overlappingClips(before, after),
    ...partedTransitions(before, after),
    ...partedContours(before, after),
    ...regroupedClips(before, after),
    ...lostMembers(before, after),
    ...emptiedTracks(before, after),
    ...spilledScenes(before, after),
    ...outlastedMedia(before, after),
    ...shrinkingCounters(before, after),
    ...blankTimes(before, after),
    ...clipsOutside(before, after),
  ];
  const result = {
    ...{ projectId, workdir, baseRevision, changed, summary: lines },
    ...(truncated && { summaryTruncated: truncated }),
    visual,
    ...(warnings.length && { warnings }),
    ...(attempt && { retried: attempt }),
  };
  if (options.switches.has('--dry-run')) {
    const { validateProjectFile } = await import('../service/validate-project.ts');
    // The document as it was read serves as the previous state, not the copy that already has
    // effect ids.
    const check = await validateProjectFile(after, workdir, { previous: document });
    const { ok: valid, errors } = check;
    return { ...result, applied: false, valid, errors, warnings: [...warnings, ...check.warnings] };
  }
  const isCompared = options.switches.has('--compare');
  /** With what only the editor knows, since it draws the texts. */
  const withTextNotes = ({ texts, ...answer }: EditorAnswer) => {
    // Reads warnings when called, so lines that are put in front of them further down are
    // included.
    const all = [...warnings, ...textWarnings(before, after, texts)];
    return { ...result, ...(all.length && { warnings: all }), ...answer };
  };
  // Without a visible change --compare goes on and applies at once; the answer then says that the
  // comparison was skipped.
  if (isCompared && visual) {
    const { hint, ...compared } = await compare(patch, baseRevision, proposal, around);
    const shown = (compared.comparison.frames as { time: number }[] | undefined) ?? [];
    const better = betterTimes(
      changedTimes(before, after),
      shown.map(({ time }) => time),
    );
    return withTextNotes({ applied: false, ...compared, next: better ? `${better} ${hint}` : hint });
  }
  // The id only refers to the earlier comparison. The proposal itself has been built again from
  // the operations above.
  const comparison = optionValue(options, '--comparison');
  // Follows the loop in patchCommand: early tries can be repeated for a changed document or a
  // taken id, the last one for a taken id only. A compared patch is tied to its revision, so it
  // passes neither.
  const repeatable = comparison !== undefined ? undefined : isLast ? 'ids' : 'always';
  const target = { baseRevision, projectId, comparison, repeatable } as const;
  // Taken before applying, so that values refused while the change is on its way fall after it.
  const since = new Date().toISOString();
  const applied = await applyDocument(project, proposal, target).catch((error) => {
    if (!(error instanceof AgentFailure)) throw error;
    const isBound = comparison !== undefined && error.code === 'REVISION_CHANGED';
    // The code is kept and only details are added, because patchCommand decides by the code
    // whether to try again.
    const details = { ...error.details, changed, ...(isBound && { next: COMPARE_AGAIN }) };
    throw new AgentFailure(error.message, error.code, details);
  });
  const { waitRevision: diskRevision, merged, conflicts = [] } = applied;
  const isAwaited = project.editorConnected && !options.switches.has('--no-wait');
  const shown = isAwaited ? await waitForEditor(project, diskRevision) : { pendingChanges: true };
  // Asked after the wait for the editor. The patch is applied by now, so a failure of this
  // question must not make the command fail.
  const gone = isAwaited ? await refusedSince(project, { before, after, since }).catch(() => []) : [];
  // One entry for each key: if conflicts has a and b, and gone has b, two remain, and b is the one
  // from gone.
  const refused = new Map([...conflicts, ...gone].map((value) => [value.key, value]));
  warnings.unshift(...Array.from(refused.values(), refusalLine));
  // What the editor waits for is told by then.
  if (refused.size && shown.waitError === UNDECIDED) delete shown.waitError;
  const reason =
    'No change can alter a rendered frame; applied without a visual comparison. Check sound with vimbrel audio when it matters.';
  return withTextNotes({
    applied: true,
    diskRevision,
    ...(refused.size && { next: ASK_ABOUT_REFUSED }),
    ...(isCompared && { comparison: { skipped: true, reason } }),
    ...(merged && { merged, conflicts }),
    ...shown,
  });
}

/** What is wrong before the patch is none of its operations. */
function assertSound(document: StoredProject): void {
  try {
    assertKinds(document);
  } catch (error) {
    const { message, details } = error as AgentFailure;
    // The new code is none that patchCommand repeats, so a document with a wrong value ends the
    // command at once.
    throw new AgentFailure(
      `The project document has a wrong value: ${message}`,
      'DOCUMENT_UNREADABLE',
      details,
    );
  }
}

const MEASURING: ReadonlySet<unknown> = new Set(['reframe', 'place-scene', 'shift']);

/** Whether an operation depends on how large clips are drawn. */
function measuresClips(operations: unknown): boolean {
  return operationsIn(operations).some((operation) => {
    if (!isRecord(operation)) return false;
    const { op, scene, value } = operation;
    // These three depend on sizes only when they name a scene.
    const isArea = op === 'register' || op === 'store' || op === 'transform';
    // A groupId of null counts too, so taking a clip out of its group is also measured.
    const isRegrouping = isRecord(value) && value.groupId !== undefined;
    return MEASURING.has(op) || isRegrouping || (scene !== undefined && isArea);
  });
}

function addedClips(operations: unknown): Partial<Layer>[] {
  return operationsIn(operations).flatMap((operation) => {
    // Entries that are no records are passed over here without a failure.
    const { op, clip } = isRecord(operation) ? operation : {};
    return op === 'add' && isRecord(clip) ? [clip] : [];
  });
}

/** Rectangles, contours and stored scenes come with an empty picture, which becomes a file of the project. */
async function withBlankPicturesStored(document: Project, project: OpenProject): Promise<Project> {
  const paths = new Map<string, string>();
  // The set makes sure that a picture used by many clips is sent once.
  for (const blank of new Set(sourcesOf(document))) {
    if (blank !== BLANK_PNG && blank !== GROUP_SOURCE) continue;
    const picture = Buffer.from(blank.slice(blank.indexOf(',') + 1), 'base64');
    // Named by its content, so the same picture has the same path in every patch.
    const path = `media/${createHash('sha256').update(picture).digest('hex')}.png`;
    // Asks the service to write only where no file exists yet. Status 412 then means that the
    // picture is already there, which is as good as stored.
    const headers = { 'If-None-Match': '*', 'Content-Type': 'image/png' };
    const answer = await askService(project, `files/${path}`, { method: 'PUT', headers, body: picture });
    // The body isn't needed, but it has to be drained for the connection to be released.
    answer.resume();
    const isThere = answer.statusCode === 412;
    if (!isSuccess(answer) && !isThere) {
      throw new Error(`Could not store the shape picture: ${answer.statusCode}`);
    }
    paths.set(blank, path);
  }
  return paths.size ? mapSources(document, (source) => paths.get(source) ?? source) : document;
}

async function compare(
  { options, project }: Patch,
  revision: string,
  proposalText: string,
  { note }: Surroundings,
) {
  const frames: Record<string, number> = {};
  for (const option of COMPARED_FRAMES) {
    const value = optionValue(options, option);
    if (value === undefined) continue;
    // Sent under the option's name without its dashes: --time 3 becomes time: 3. Options that
    // weren't given are left out.
    frames[option.slice(2)] = numberIn(value);
    if (!Number.isFinite(numberIn(value))) throw new WrongArguments(`${option} needs a number`);
  }
  const { projectId, root } = project;
  const { texts, ...comparison } = await sendCommand(project, 'compare', {
    ...{ projectId, revision, proposalText },
    ...frames,
  });
  if (typeof comparison.path === 'string') note(join(root, comparison.path));
  const hint = `Read summary first and open the image when it does not settle the change; then run the same patch with --comparison ${comparison.comparisonId}`;
  return { comparison, hint, texts: texts as TextNote[] | undefined };
}
