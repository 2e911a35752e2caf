/** Asks the person: for files with the system's own dialogs where it has some, else in small windows of ours. */
import { readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { t } from '#core/language/i18n.ts';
import type { Dialogs, FileQuestion, HostWindow, WindowKind } from './host.ts';
import { askNatively, type FileTask, fileDialogCommand } from './native-dialogs.ts';

const background = { light: '#fafbfc', dark: '#15171b' };

export const dialogWindows = {
  message: { width: 440, height: 200, fixed: true, background },
  files: { width: 560, height: 420, least: { width: 360, height: 240 }, background },
} satisfies Record<string, WindowKind>;

type OpenWindow = (kind: keyof typeof dialogWindows, title: string) => Promise<HostWindow>;

export function createDialogs(openWindow: OpenWindow): Dialogs {
  /** Null when the person closes the window instead. */
  async function converse<Answer>(
    kind: keyof typeof dialogWindows,
    title: string,
    talk: (call: (name: string, value: object) => Promise<unknown>) => Promise<Answer>,
  ): Promise<Answer | null> {
    const window = await openWindow(kind, title);
    const closed = new Promise<null>((done) => window.on('closed', () => done(null)));
    try {
      await window.load('app://desktop/dialog/index.html');
      const call = (name: string, value: object) => window.evaluate(`${name}(${JSON.stringify(value)})`);
      return await Promise.race([talk(call), closed]);
    } catch (error) {
      if (window.isClosed) return null;
      throw error;
    } finally {
      window.destroy();
    }
  }

  async function chooseFile(task: FileTask, question: FileQuestion): Promise<string | null> {
    const command = fileDialogCommand(task, question);
    if (command) return askNatively(command);
    const place = question.start ? resolve(question.start) : homedir();
    const isSave = task === 'saveFile';
    let folder = await existingFolder(isSave ? dirname(place) : place);
    const labels = {
      choose: isSave ? t('저장') : t('열기'),
      cancel: t('취소'),
      name: t('이름'),
      above: t('상위 폴더'),
    };
    const { title = 'VIMBREL' } = question;
    return converse('files', title, async (call) => {
      for (;;) {
        const step = (await call('chooseFile', {
          ...{ title, folder, labels },
          ...(await contentOf(folder, task, question)),
          above: dirname(folder) === folder ? null : '..',
          name: isSave ? basename(place) : null,
          choosesFolder: task === 'openFolder',
        })) as { go: string } | { chosen: string } | null;
        if (!step) return null;
        if ('chosen' in step) return join(folder, step.chosen);
        folder = resolve(folder, step.go);
      }
    });
  }

  return {
    openFile: (question) => chooseFile('openFile', question),
    openFolder: (question) => chooseFile('openFolder', question),
    async saveFile(question) {
      const file = await chooseFile('saveFile', question);
      const extension = question.filters?.[0]?.extensions[0];
      return file && extension && !extname(file) ? `${file}.${extension}` : file;
    },
    async ask({ owner: _, title = 'VIMBREL', ...question }) {
      const answer = await converse('message', title, (call) => call('ask', { title, ...question }));
      return typeof answer === 'number' ? answer : question.cancel;
    },
  };
}

async function existingFolder(path: string): Promise<string> {
  const isFolder = await stat(path).then(
    (info) => info.isDirectory(),
    () => false,
  );
  return isFolder || dirname(path) === path ? path : existingFolder(dirname(path));
}

async function contentOf(folder: string, task: FileTask, { filters = [] }: FileQuestion) {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const seen = entries.filter(({ name }) => !name.startsWith('.'));
  const extensions = filters.flatMap((filter) => filter.extensions.map((extension) => `.${extension}`));
  const isWanted = (name: string) =>
    !extensions.length || extensions.some((extension) => name.toLowerCase().endsWith(extension));
  const names = (list: typeof entries) => list.map(({ name }) => name).sort((a, b) => a.localeCompare(b));
  return {
    folders: names(seen.filter((entry) => entry.isDirectory())),
    files: task === 'openFolder' ? [] : names(seen.filter((entry) => entry.isFile() && isWanted(entry.name))),
  };
}
