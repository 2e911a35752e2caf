/** How the tool tells an agent that a command failed, and what to do next. */
import { AgentFailure } from '#core/agent/failure.ts';
import { isRecord } from '#core/base/checks.ts';
import { archiveRefusal } from '#core/formats/zip-reader.ts';
import { type ProjectError, refusalText } from '#core/records/diagnostics.ts';
import { WrongArguments } from './options.ts';

/**
 * Shared by both codes that tell of a missing editor.
 */
const OPEN_IN_APP = 'ask the person to open the project in VIMBREL (vimbrel open <file.vbrv>)';

/**
 * Ends with a full stop, unlike the other hints, because its users put another sentence behind it.
 * It has to stand above them, since they read it while the module loads.
 */
const ASK_TO_DECIDE =
  'ask the person to choose between both values in the editor (⚠ in its corner); vimbrel state lists them under conflicts.';

/** What follows a command that took effect but for values which somebody else has written, too. Done again, it would overrule them. */
export const ASK_ABOUT_REFUSED = `${ASK_TO_DECIDE} Don't repeat the command: all else is in place`;

/** What was compared is gone with its revision: the same command would fail again. */
export const COMPARE_AGAIN = 'run the same patch with --compare again and use the new comparisonId';

/** Somebody else has worked on while the editor drew, so that it drew the project as it was before. */
export const isOvertaken = (message: string): boolean =>
  / during inspection$|^Editor changed while comparing|^Save the current editor edits before/.test(message);

/**
 * Used alone and as the end of the next hint, so it must read well in both places.
 */
const LOOK_AGAIN = 'vimbrel wait --latest, then repeat the command';

/**
 * For a failure that still carries a path: the picture exists and only lacks the latest edit, so
 * repeating the command is optional.
 */
const SEEN_BEFORE = `path shows the project as it was before somebody's latest edit, which may be all you need; to see that edit too, ${LOOK_AGAIN}`;

/**
 * Given for patch instead of the advice to wait and repeat, which would fail again as long as the
 * person keeps editing.
 */
const COMPARED_BEFORE =
  'the person goes on editing: compare again when they pause, or apply the patch with --no-compare, which leaves their edits in place, and look at the result';

/**
 * Only patch gets this, since it can do without a comparison; other commands are told to wait for
 * the running one to end.
 */
const COMPARED_LATER =
  'compare again once that has ended, or apply the patch with --no-compare: an export that runs stays as it was begun';

/**
 * A comparison needs the same frame rate before and after, so a patch that changes it can't be
 * compared at all. Apart from the other operations, those can still be compared.
 */
const OTHER_RATE =
  'apply the new frame rate by itself with --no-compare, and look at the result with vimbrel sheet';

/**
 * Reached in three ways: by the code DOCUMENT_UNREADABLE, by the start of a message, and as the
 * second half of the advice for SYNC_FAILED.
 */
const MEND_DOCUMENT =
  'another program has written the document by hand: vimbrel validate <workdir> tells what is wrong. Mend it there, and the editor loads it by itself';

/**
 * Belongs to a removal with "ripple", where a clip on a track that should close up reaches across
 * the removed time. Chosen by the message, not by a code.
 */
const CLEAR_RANGE =
  'what lies over the removed clip can not close up: remove it earlier in the same patch, as a caption of what was said there, or end it where the clip begins; or leave its track out of "ripple"';

/**
 * One text for a wrong target and for one left out, as both are cured by the same two values.
 */
const READ_TARGET = 'vimbrel state in the right folder tells projectId and diskRevision: pass those';

/**
 * The next step by failure code. It is asked only after the messages that nextStep knows, and
 * first for the code of a single fault, then for that of the whole failure. A code without an
 * entry, such as COMMAND_FAILED, gives no advice from here.
 */
const NEXT = new Map([
  ['APP_NOT_RUNNING', 'vimbrel open <file.vbrv>'],
  ['PROJECT_NOT_OPEN', 'vimbrel open <file.vbrv>, then repeat the command'],
  ['PROJECT_CLOSED', 'vimbrel open <file.vbrv>; before you repeat a change, look whether it is in place'],
  ['PROJECT_MISMATCH', READ_TARGET],
  ['TARGET_REQUIRED', READ_TARGET],
  [
    'ASSET_DELETION_APPROVAL_REQUIRED',
    'keep all that the project lists in assets, then apply it again; vimbrel assets remove ID asks the person to delete one',
  ],
  ['DOCUMENT_UNREADABLE', MEND_DOCUMENT],
  ['SYNC_FAILED', `mend the cause that syncError names, then vimbrel save. If ${MEND_DOCUMENT}`],
  ['AMBIGUOUS_PROJECT', 'add --project <file.vbrv>, or set VIMBREL_PROJECT=<file.vbrv> for this shell'],
  ['MODE_REQUIRED', 'add --compare to look first (or --dry-run to check only)'],
  [
    'PATCH_INVALID',
    'fix the operation named in the error; vimbrel help patch lists them, vimbrel state --brief the ids; check with --dry-run',
  ],
  [
    'VALIDATION_FAILED',
    'mend the values that errors or diagnostic names, each with what is allowed there; vimbrel help effects <preset> and vimbrel schema text (or shape, placement, track) list the fields',
  ],
  [
    'MEDIA_INVALID',
    'vimbrel assets import <file> brings a file in and prints its src for clips; vimbrel assets list names what is there',
  ],
  ['REVISION_CHANGED', 'vimbrel state --brief, then run the same patch again'],
  ['REVISION_NOT_LOADED', LOOK_AGAIN],
  ['COMPARISON_STALE', COMPARE_AGAIN],
  ['MEDIA_MISMATCH', 'vimbrel refresh-media <path from the error>, then compare again'],
  ['CONFLICT_PENDING', `${ASK_TO_DECIDE} Then repeat the command`],
  ['EDITOR_DISCONNECTED', OPEN_IN_APP],
  ['EDITOR_NOT_CONNECTED', OPEN_IN_APP],
  ['COMMAND_TIMEOUT', 'vimbrel state --brief to check the editor, then retry'],
  ['QUERY_REQUIRED', 'give the words to search for'],
  ['SEMANTIC_SEARCH_OFF', 'ask the person to start embedding in the asset panel (⋯ > AI search)'],
  ['UNKNOWN_COMMAND', 'vimbrel --help'],
  ['NOT_A_PROJECT', 'name a project file or its folder; vimbrel guide tells how a new film begins'],
  ['UNKNOWN_PRESET', 'vimbrel help effects lists the presets'],
  ['UNKNOWN_SCHEMA_PART', 'vimbrel schema clip (or effect, text, shape, placement, track, project)'],
  ['NOT_FOUND', 'vimbrel state --brief lists clip and track ids'],
  [
    'REVISION_UNKNOWN',
    'use baseRevision from a patch result of this app session, or vimbrel state for the current one',
  ],
]);

/** The service tells how to open the project, though that is open and something else is wrong. */
const IS_OPEN: ReadonlySet<unknown> = new Set(['VALIDATION_FAILED', 'COMPARISON_STALE']);

/**
 * Also the answer to "cut". For example, an untrimmed film clip from 0 to 10 s at normal speed,
 * split at 4 s, ends at 4, and a second clip with the same src begins there with "start":4.
 */
const SPLIT =
  'To split a clip, end it there (set "timing") and add its src again from there ("video":{"start":SECONDS}): vimbrel guide shows how a pause is cut out';
/**
 * Serves both "duplicate" and "copy". It is put behind the general advice, so it has to be a
 * sentence that stands by itself.
 */
const COPY = 'To copy a clip, add one with the same "src" or "text"';

/** How to do what other programs have an operation for. */
const INSTEAD = new Map([
  ['split', SPLIT],
  ['cut', SPLIT],
  [
    'trim',
    'To trim a clip, set "timing", and for a film or sound "video":{"start","end"} in seconds of its file',
  ],
  ['duplicate', COPY],
  ['copy', COPY],
  ['delete', 'To delete a clip, remove it'],
  ['update', 'To update a clip, set what changes'],
]);

/** Whoever names a film that isn't there yet often wants to begin it. */
export const missingProject = (target: string): AgentFailure =>
  new AgentFailure(`Not found: ${target}`, 'NOT_FOUND', {
    next: 'check the path; vimbrel projects lists what is open, and vimbrel guide tells how a new film begins',
  });

/**
 * error, code and next are unknown rather than strings because the details of a failure are spread
 * over them and can hold anything.
 */
export type FailureRecord = { error: unknown; code: unknown; next?: unknown } & Record<string, unknown>;

/**
 * Turns whatever was thrown into one flat record: message and code first, then the failure's own
 * details, then a next step if the failure brings none. Anything that isn't an AgentFailure gets
 * the code COMMAND_FAILED, unless it has details, which it can't.
 */
export function failureRecord(error: unknown, command?: string): FailureRecord {
  const { code, details } = error instanceof AgentFailure ? error : {};
  // A thrown null or undefined can't be destructured, hence the empty object.
  const { diagnostic } = (error ?? {}) as Partial<ProjectError>;
  const message = error instanceof Error ? error.message : String(error);
  const failure: FailureRecord = {
    // A fault of the document is told with its place.
    error: diagnostic ? refusalText([diagnostic]) : message,
    code: code ?? 'COMMAND_FAILED',
    ...details,
  };
  // Has to happen before the check for help below, where the steps of this recovery would count as
  // help and keep the right advice out. Only the new record loses it; the details of the error
  // stay whole.
  if (IS_OPEN.has(failure.code)) delete failure.recovery;
  const { next, recovery } = failure;
  // Advice that came with the failure wins, be it a next or the steps of a recovery. A recovery
  // without steps doesn't count.
  const isHelped = next !== undefined || (isRecord(recovery) && recovery.steps !== undefined);
  const step = isHelped ? undefined : nextStep(error, failure, command);
  // Without a step the key next is left out altogether, not set to undefined.
  return step === undefined ? failure : { ...failure, next: step };
}

/** What to do about a failure that doesn't say so itself. */
function nextStep(error: unknown, failure: FailureRecord, command?: string): string | undefined {
  // The order of the checks below matters: the message is often more exact than the code, so the
  // known messages come before the table.
  const { error: text, code, errors, diagnostic, path } = failure;
  // Wrong arguments lead to the help of the command itself, so a mistyped patch gives "vimbrel
  // help patch".
  if (error instanceof WrongArguments) return `vimbrel help ${command}`;
  const message = String(text);
  if (isOvertaken(message)) {
    if (command === 'patch') return COMPARED_BEFORE;
    // A path means that a picture was written in spite of the edit. Without one there is nothing
    // to look at, and the command has to be repeated.
    return path === undefined ? LOOK_AGAIN : SEEN_BEFORE;
  }
  // Matches both "Another export is running" and "Another comparison or export is running".
  if (/^Another (comparison or )?export is running/.test(message)) {
    return command === 'patch' ? COMPARED_LATER : 'repeat the command once that one has ended';
  }
  if (message.startsWith('Comparison requires the same fps')) return OTHER_RATE;
  if (message.startsWith('The project document on disk is unreadable')) return MEND_DOCUMENT;
  if (message === 'Unknown asset id') return 'vimbrel assets list --brief tells the ids';
  if (message.includes(' spans a removed range')) return CLEAR_RANGE;
  // Only the first of several errors decides. An empty list gives no fault, and the code of the
  // failure itself is used then.
  const [fault] = Array.isArray(errors) ? errors : [diagnostic];
  // A fault's own code is narrower: VALIDATION_FAILED whose first error is MEDIA_INVALID gets the
  // advice on bringing in files, not the general one on values.
  const known = NEXT.get(fault?.code) ?? NEXT.get(String(code));
  // A message with unknown op "split" finds the way to split a clip here. Any other message looks
  // up the empty string, which has no entry.
  const instead = INSTEAD.get(/unknown op "(\w+)"/.exec(message)?.[1] ?? '');
  // The substitute only adds to known advice. With PATCH_INVALID and "split" the answer is the
  // advice on patches, a full stop, and then how to split.
  if (known !== undefined) return instead === undefined ? known : `${known}. ${instead}`;
  const refusal = archiveRefusal(message);
  // Left out when the message already begins with the same words, so that nothing is told twice.
  return refusal !== undefined && !message.startsWith(refusal) ? refusal : undefined;
}
