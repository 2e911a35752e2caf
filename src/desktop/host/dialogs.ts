/** Asks the person: for files with the system's own dialogs where it has some, else in small windows of ours. */
import type { Dirent } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { t } from '#core/language/i18n.ts';
import { errorCode } from '../system/request-error.ts';
import type { FileStep } from '../windows/dialog/choose-file.ts';
import type { Dialogs, FileQuestion, HostWindow, MessageQuestion, WindowKind } from './host.ts';
import { askNatively, type FileTask, fileDialogCommand } from './native-dialogs.ts';

const background = { light: '#fafbfc', dark: '#15171b' };

export const dialogWindows = {
  message: { width: 440, height: 200, fixed: true, background },
  files: { width: 560, height: 420, least: { width: 360, height: 240 }, background },
} satisfies Record<string, WindowKind>;

type OpenWindow = (kind: keyof typeof dialogWindows, title: string) => Promise<HostWindow>;

/**
 * Every question runs under an abort signal of its own, handed out by attached. The signal ends
 * the dialog, whether it is the system's or ours, and is also the key under which raise finds its
 * window.
 */
export function createDialogs(openWindow: OpenWindow): Dialogs {
  const { attached, signalsOf } = attachToWindows();
  // A dialog of the system's has no entry here, so raise passes over it.
  const windows = new WeakMap<AbortSignal, HostWindow>();

  /** Null when the person closes the window instead, or the dialog is over. */
  async function converse<Answer>(
    kind: keyof typeof dialogWindows,
    { title, signal }: { title: string; signal: AbortSignal },
    talk: (call: (name: string, value: object) => Promise<unknown>) => Promise<Answer>,
  ): Promise<Answer | null> {
    // The question may have been ended while its folder was still being looked up, and then no
    // window should appear.
    if (signal.aborted) return null;
    const window = await openWindow(kind, title);
    windows.set(signal, window);
    const closed = new Promise<null>((done) => {
      window.on('closed', () => done(null));
      // The signal may have been aborted while the window was opening. A listener added after that
      // is never called, so the state is checked as well.
      if (signal.aborted) done(null);
      signal.addEventListener('abort', () => done(null));
    });
    try {
      await window.load('app://desktop/dialog/index.html');
      // JSON reads as a JavaScript literal, so quotes or line breaks in a file name can't break
      // the script.
      const call = (name: string, value: object) => window.evaluate(`${name}(${JSON.stringify(value)})`);
      return await Promise.race([talk(call), closed]);
    } catch (error) {
      // Loading or evaluating may fail just because the window has gone. That counts as closing
      // it, while other failures reach the asker.
      if (window.isClosed) return null;
      throw error;
    } finally {
      window.destroy();
    }
  }

  /** The window in which a person chooses a file where the system has none for it. */
  async function browse(task: FileTask, question: FileQuestion, signal: AbortSignal): Promise<string | null> {
    const { title = 'VIMBREL', start = '' } = question;
    // A relative start counts from the home folder, and an empty one is the home folder itself.
    const place = resolve(homedir(), start);
    const isSave = task === 'saveFile';
    // To save, the start names a file: /a/Films/film.mp4 gives the folder /a/Films and the name
    // film.mp4. If the folder is missing, the nearest one above it is shown.
    let folder = await existingFolder(isSave ? dirname(place) : place);
    let name = isSave ? basename(place) : null;
    let problem = '';
    /** A path that led nowhere stays in its field. */
    let wrongPath = '';
    const labels = {
      choose: isSave ? t('저장') : t('열기'),
      cancel: t('취소'),
      name: t('이름'),
      path: t('폴더 경로'),
      above: t('상위 폴더'),
      newFolder: t('새 폴더'),
      create: t('만들기'),
      empty: t('비어 있는 폴더입니다.'),
    };

    /** Gives the path of a file that the person named in full. */
    async function goTo(path: string): Promise<string | null> {
      // A path is taken from the folder on show unless it is absolute: in /a, ./Films leads to
      // /a/Films. The ~ stands for the home folder only when alone or before a slash, so ~old
      // remains a plain name.
      const target = resolve(folder, path.replace(/^~(?=$|[/\\])/, homedir()));
      const kind = await kindOf(target);
      if (kind === 'folder') folder = target;
      else if (kind === 'file' && task === 'openFile') return target;
      else if (isSave && (await kindOf(dirname(target))) === 'folder') {
        // Naming a file in full does not save it yet. Its folder and name are filled in, and the
        // person still has to confirm.
        folder = dirname(target);
        name = basename(target);
      } else {
        wrongPath = path;
        problem = t('폴더를 찾을 수 없습니다.');
      }
      return null;
    }

    return converse('files', { title, signal }, async (call) => {
      // Each round shows the whole state anew and waits for one step. Rounds go on until a path is
      // returned, or null when the person cancels.
      for (;;) {
        const step = (await call('chooseFile', {
          ...{ title, path: wrongPath || folder, isPathWrong: wrongPath !== '', name, problem, labels },
          ...(await contentOf(folder, task, question)),
          hasParent: dirname(folder) !== folder,
          choosesFolder: task === 'openFolder',
        })) as FileStep | null;
        if (!step) return null;
        // A problem is shown for one round only. The name is taken over from each step, so what
        // was typed outlasts a change of folder.
        problem = '';
        wrongPath = '';
        name = step.name;
        if ('make' in step) {
          const made = join(folder, step.make);
          // Without the recursive option mkdir fails for a name that is taken, which is how EEXIST
          // gets here. The new folder is entered only once it has been made.
          await mkdir(made).then(
            () => {
              folder = made;
            },
            (error) => {
              problem =
                errorCode(error) === 'EEXIST'
                  ? t('같은 이름의 폴더가 이미 있습니다.')
                  : t('폴더를 만들지 못했습니다.');
            },
          );
        } else if ('go' in step) {
          const file = await goTo(step.go);
          if (file) return file;
        } else if (isSave) {
          // The ending comes first, so that the checks below look at the file that will be
          // written.
          const file = withExtension(resolve(folder, step.chosen), question);
          const kind = await kindOf(file);
          // A name that turns out to be a folder is opened instead. With an mp4 filter, Films has
          // already become Films.mp4 here, so this needs a folder of that full name.
          if (kind === 'folder') folder = file;
          else if ((await kindOf(dirname(file))) !== 'folder') problem = t('폴더를 찾을 수 없습니다.');
          else {
            // A refusal comes before the question about replacing, so nobody is asked to replace a
            // file that must be new. Otherwise the question appears in this same window, and a no
            // leads to another round.
            problem = await refusal(file, question);
            const askHere = (asked: MessageQuestion) => call('ask', { title, ...asked });
            if (!problem && (!kind || (await mayReplace(file, askHere)))) return file;
          }
        } else return join(folder, step.chosen);
      }
    });
  }

  async function chooseFile(
    task: FileTask,
    question: FileQuestion,
    signal: AbortSignal,
  ): Promise<string | null> {
    const start = question.start && (await existingPlace(task, question.start));
    // The start is replaced only where there is one. Without a command for the system's dialog,
    // our own window takes over.
    const command = fileDialogCommand(task, { ...question, ...(start && { start }) });
    return command ? askNatively(command, signal) : browse(task, question, signal);
  }

  // The owner and over are taken out here because the rest is sent to the page as JSON, which can
  // carry neither a window nor a promise.
  async function ask(
    { owner: _, over, title = 'VIMBREL', ...question }: MessageQuestion,
    signal: AbortSignal,
  ): Promise<number> {
    const answer = await converse('message', { title, signal }, (call) => {
      const pressed = call('ask', { title, ...question });
      // Whatever over settles with counts as the answer if it comes before a button is pressed.
      // Anything but a number, also null from a closed window, becomes the cancel button below.
      return over ? Promise.race([pressed, over]) : pressed;
    });
    return typeof answer === 'number' ? answer : question.cancel;
  }

  // Asks until a name can be used. A path from our own window has already passed these checks with
  // its ending on, so it is not asked about twice.
  async function saveFile(question: FileQuestion, signal: AbortSignal): Promise<string | null> {
    const askHere = (asked: MessageQuestion) => ask(asked, signal);
    for (let start = question.start; ; ) {
      const chosen = await chooseFile('saveFile', { ...question, start }, signal);
      const file = chosen && withExtension(chosen, question);
      if (!file) return null;
      const problem = await refusal(file, question);
      if (problem) await askHere(refused(problem));
      // With its ending it may be another file than the one that the system's dialog has asked about.
      else if (file === chosen || !(await kindOf(file)) || (await mayReplace(file, askHere))) return file;
      // The next dialog begins with the name that was turned down, ending included.
      start = file;
    }
  }

  // The three kinds share one subject, so a window has one file dialog at a time: asking to open a
  // folder ends a save dialog that is still open.
  const forFiles =
    (choose: (question: FileQuestion, signal: AbortSignal) => Promise<string | null>) =>
    (question: FileQuestion) =>
      attached(question.owner, 'files', (signal) => choose(question, signal));

  return {
    openFile: forFiles((question, signal) => chooseFile('openFile', question, signal)),
    openFolder: forFiles((question, signal) => chooseFile('openFolder', question, signal)),
    saveFile: forFiles(saveFile),
    // Messages go by their text. The same one asked again replaces the first, while different ones
    // can stand side by side.
    ask: (question) => attached(question.owner, question.message, (signal) => ask(question, signal)),
    raise(owner) {
      // Dialogs that are over stay in this list until their subject is asked again, so some of
      // these windows may be long closed.
      for (const signal of signalsOf(owner)) {
        const window = windows.get(signal);
        // It may be closing at this very moment.
        if (window && !window.isClosed) window.show().catch(() => {});
      }
    },
  };
}

/**
 * Dialogs go with the window that they belong to. One that is asked for again, because it lies behind other windows
 * say, comes anew in front.
 */
function attachToWindows() {
  const open = new WeakMap<HostWindow, Map<string, AbortController>>();

  // The listener is added only when the map is made, so an owner gets a single one however many
  // dialogs it opens.
  function dialogsOf(owner: HostWindow): Map<string, AbortController> {
    const known = open.get(owner);
    if (known) return known;
    const dialogs = new Map<string, AbortController>();
    open.set(owner, dialogs);
    owner.on('closed', () => {
      for (const dialog of dialogs.values()) dialog.abort();
    });
    return dialogs;
  }

  function attached<Answer>(
    owner: HostWindow | null | undefined,
    subject: string,
    show: (signal: AbortSignal) => Promise<Answer>,
  ): Promise<Answer> {
    const dialog = new AbortController();
    if (owner) {
      const dialogs = dialogsOf(owner);
      // The earlier dialog is aborted before its place is taken, since afterwards nothing here
      // could reach it. For one that is already over this changes nothing.
      dialogs.get(subject)?.abort();
      dialogs.set(subject, dialog);
    }
    return show(dialog.signal);
  }

  return {
    attached,
    signalsOf: (owner: HostWindow) => Array.from(dialogsOf(owner).values(), ({ signal }) => signal),
  };
}

/** A name with another ending, such as "Take 1.2", gets that of its type as well. */
function withExtension(file: string, { filters = [] }: FileQuestion): string {
  const endings = filters.flatMap(({ extensions }) => extensions.map((extension) => `.${extension}`));
  // Only the file's name is put in lower case, so clip.MP4 is whole for mp4, and the filters have
  // to give their endings in lower case. Without filters every name is whole.
  const isWhole = !endings.length || endings.some((ending) => file.toLowerCase().endsWith(ending));
  return isWhole ? file : file + endings[0];
}

/** Why nothing can be saved under a name, if so. */
async function refusal(file: string, { isNew }: FileQuestion): Promise<string> {
  // Null means that something is there under this name. Other failures, such as a file that
  // doesn't exist, are no reason to refuse.
  const failure = await stat(file).then(() => null, errorCode);
  // Else a long export would fail with its last step.
  if (failure === 'ENAMETOOLONG') return t('파일 이름이 너무 깁니다.');
  return isNew && failure === null ? t('같은 이름의 파일이 이미 있습니다') : '';
}

const refused = (message: string): MessageQuestion => ({
  kind: 'error',
  message,
  buttons: [t('확인')],
  main: 0,
  cancel: 0,
});

async function mayReplace(
  file: string,
  ask: (question: MessageQuestion) => Promise<unknown>,
): Promise<boolean> {
  // Closing the question counts as the second button, so the file is replaced only when the first
  // is pressed.
  const answer = await ask({
    kind: 'warning',
    message: t('{0}이(가) 이 폴더에 이미 있습니다.', basename(file)),
    detail: t('바꾸면 지금 있는 파일은 사라집니다.'),
    buttons: [t('파일 바꾸기'), t('취소')],
    main: 1,
    cancel: 1,
  });
  return answer === 0;
}

/**
 * Links are followed, so one counts as what it leads to. Whatever can't be looked up is null, and
 * whatever exists but is no folder counts as a file.
 */
async function kindOf(path: string): Promise<'file' | 'folder' | null> {
  const info = await stat(path).catch(() => null);
  return info && (info.isDirectory() ? 'folder' : 'file');
}

/**
 * Climbs until a folder is found: /a/gone/trip gives /a if only that exists. The root is its own
 * parent, which ends the climb even if it can't be read.
 */
async function existingFolder(path: string): Promise<string> {
  const isFolder = (await kindOf(path)) === 'folder';
  return isFolder || dirname(path) === path ? path : existingFolder(dirname(path));
}

/** Some systems show no dialog at all for a folder that isn't there, such as that of the first project. */
async function existingPlace(task: FileTask, start: string): Promise<string> {
  if (task !== 'saveFile') return existingFolder(start);
  // The name is kept although the file may not exist: /a/gone/film.mp4 becomes /a/film.mp4.
  return join(await existingFolder(dirname(start)), basename(start));
}

async function contentOf(folder: string, task: FileTask, { filters = [] }: FileQuestion) {
  // A folder that can't be read is shown as empty, so the person can still go elsewhere.
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const seen = entries.filter(({ name }) => !name.startsWith('.'));
  const links = seen.filter((entry) => entry.isSymbolicLink());
  // An entry tells only that it is a link, so each link's target is looked up. One that leads
  // nowhere gets null and is left out of both lists.
  const linked = new Map(
    await Promise.all(links.map(async ({ name }) => [name, await kindOf(join(folder, name))] as const)),
  );
  const isFolder = (entry: Dirent) => entry.isDirectory() || linked.get(entry.name) === 'folder';
  const isFile = (entry: Dirent) => entry.isFile() || linked.get(entry.name) === 'file';
  const extensions = filters.flatMap((filter) => filter.extensions.map((extension) => `.${extension}`));
  const isWanted = (name: string) =>
    !extensions.length || extensions.some((extension) => name.toLowerCase().endsWith(extension));
  const names = (list: typeof entries) => list.map(({ name }) => name).sort((a, b) => a.localeCompare(b));
  return {
    folders: names(seen.filter(isFolder)),
    files: task === 'openFolder' ? [] : names(seen.filter((entry) => isFile(entry) && isWanted(entry.name))),
  };
}
