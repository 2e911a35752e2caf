/** The work that an open project's page holds: whether it is saved, and what still runs there. */
import type { UnsavedWork } from '#core/agent/types.ts';
import { withinAwakeTime } from '#core/base/awake-time.ts';
import { isRecord } from '#core/base/checks.ts';
import { t } from '#core/language/i18n.ts';
import type { HostWindow } from '../host/host.ts';
import type { AgentAnswer } from '../service/agent/agent-side.ts';
import type { ProjectService } from '../service/project-service.ts';
import type { LoadingWindow } from './loading-window.ts';

const SAVE_MS = 8000;
const ANSWER_MS = 30_000;
/** For what the page answers at once, unless it hangs. */
export const PROMPT_MS = 3000;
/** What stands before the name in the title of a window with unsaved changes. */
const UNSAVED = '• ';

// Conditions that the page is asked for.
const EXPORTING = `!document.getElementById('cancelExport').hidden`;
const DRAFTING = `window.hasDraft?.() === true`;
const IMPORTING = `document.getElementById('importAssets').matches(':disabled, [aria-disabled=true]')`;

export interface Editor {
  readonly window: HostWindow;
  /** That one and those of its panels, to which elements of the page move with their panel. */
  windows(): readonly HostWindow[];
  readonly service: ProjectService;
  /** The project's key: its first place, or its work copy once another project is there. */
  root: string;
  readonly loading: LoadingWindow;
  /** The project's folder or package, where it was when somebody last looked: other programs may move it while it is open. */
  place: string;
  /** As the window's title has it. */
  name: string;
  /** The window shows. */
  loaded: boolean;
  /** The steps before closing, while they run. */
  closing: Promise<boolean> | null;
  /** Its file gets another path, under which it opens in another window. Settles when that is done or taken back. */
  moving: Promise<unknown> | null;
  /** The window of the file in which the project lives now. */
  successor: Editor | null;
  /** Gives the project the name that was being typed when its window closed. */
  rename: (() => Promise<void>) | null;
}

/** Settles when the page has an answer, however long its save takes. */
async function askToSave({ service }: Editor, isEnough: (answer: AgentAnswer) => boolean): Promise<boolean> {
  return service.hasEditor() && service.request('save', { latest: true }).then(isEnough, () => false);
}

/** Whether a save has succeeded in reasonable time. */
export async function inTime({ service }: Editor, saved: Promise<boolean>): Promise<boolean> {
  // Long films take longer than that on a slow disk.
  for (let written = -1; written !== service.writtenBytes; ) {
    written = service.writtenBytes;
    const isDone = await withinAwakeTime(SAVE_MS, saved, null);
    if (isDone !== null) return isDone;
  }
  return false;
}

/** Asks the editor's page to save. False when that fails or takes too long. */
export const saveEditor = (editor: Editor) => inTime(editor, askToSave(editor, isSaved));

/** The same, but conflicts may wait for the person: theirs are the values on the disk. */
export const isOnDisk = (editor: Editor) => inTime(editor, writeToDisk(editor));

export const writeToDisk = (editor: Editor) => askToSave(editor, isWritten);

/** Saves. What the editor holds when that fails or isn't enough for a copy, so that this has it all the same; else null. */
export async function unsavedWork(editor: Editor): Promise<UnsavedWork | null> {
  if ((await saveEditor(editor)) && (await editor.service.canBePacked())) return null;
  const asked = editor.service.request('state', { wholeDocument: true });
  const answer = await withinAwakeTime(ANSWER_MS, asked, null);
  const found = (answer?.result ?? {}) as Partial<UnsavedWork> & { error?: unknown };
  const { document, history = null, lost, error } = found;
  if (typeof document === 'string') return { document, history, lost };
  // The page may have crashed.
  const refused = await editor.service.refusedWork();
  if (refused) return refused;
  throw new Error(String(error ?? t('편집기가 응답하지 않습니다.')));
}

/** Settles when the page answers, which may hang. */
export async function holds(editor: Editor, condition: string): Promise<boolean> {
  const asked = editor.windows().map((window) => window.evaluate(condition).catch(() => false));
  return (await Promise.all(asked)).includes(true);
}

/** Films are made by the page, and copies of the project by its service. Both end with the window. */
export const exports = async (editor: Editor) => editor.service.isCopying || holds(editor, EXPORTING);

/** The page brings files in, and no save is answered before that has ended. */
export const imports = (editor: Editor) => holds(editor, IMPORTING);

/** What the project doesn't have yet is part of no save, as a mask that is being painted. */
export const drafts = (editor: Editor) => holds(editor, DRAFTING);

export const isDrafting = (editor: Editor) => withinAwakeTime(PROMPT_MS, drafts(editor), false);
export const isExporting = (editor: Editor) => withinAwakeTime(PROMPT_MS, exports(editor), false);
export const isImporting = (editor: Editor) => withinAwakeTime(PROMPT_MS, imports(editor), false);

function isSaved({ status, result }: AgentAnswer): boolean {
  return status < 300 && !(isRecord(result) && (result.error || result.unsaved));
}

/** Conflicts that wait refuse a save after it was made: the person's values are those on the disk. */
function isWritten(answer: AgentAnswer): boolean {
  const { code, unsaved, syncError } = isRecord(answer.result) ? answer.result : {};
  return isSaved(answer) || (code === 'CONFLICT_PENDING' && !unsaved && !syncError);
}

export const isMarkedUnsaved = ({ window }: Editor) => window.title.startsWith(UNSAVED);

/** Of a page that can't be asked to save. One that is just connecting anew may hold changes, and its title says so. */
export const holdsNothing = (editor: Editor) => !editor.service.hasEditor() && !isMarkedUnsaved(editor);
