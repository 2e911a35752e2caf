/** Requests of an editor after which its project lives in another file: copies, conversions and new names. */
import { link, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { t } from '#core/language/i18n.ts';
import type { Host } from '../host/host.ts';
import { errorMessage } from '../service/request-error.ts';
import type { Log } from './main-log.ts';
import { projectFolderName } from './new-project.ts';
import type { Editor, ProjectWindows } from './project-windows.ts';
import type { RecentProjects } from './recent-projects.ts';

export interface CopyOptions {
  usedOnly?: boolean;
  includeHistory?: boolean;
}

export interface ProjectMoves {
  exportCopy(
    editor: Editor,
    options: CopyOptions,
  ): Promise<{ file: string; usedOnly: boolean } | { canceled: true }>;
  /** Gives the package another name. It opens anew under that name. */
  rename(editor: Editor, name: string): Promise<{ name: string; unchanged?: true }>;
}

export function createProjectMoves({
  host,
  projects,
  recent,
  log,
}: {
  host: Host;
  projects: ProjectWindows;
  recent: RecentProjects;
  log: Log;
}): ProjectMoves {
  /** The copy takes the place of a project that can't be written back. */
  async function replaceWithCopy({ window, name }: Editor, file: string): Promise<void> {
    const { root } = await projects.open(file);
    window.destroy();
    recent.remember(root, name);
  }

  return {
    async exportCopy(editor, { usedOnly = false, includeHistory = false }) {
      const { service, window, root, name } = editor;
      if (!(await projects.save(editor))) throw new Error('Save the current edits before exporting');
      const file = await host.dialogs.saveFile({
        title: usedOnly ? t('사용한 에셋만 내보내기') : t('VBRV 사본 저장'),
        start: join(
          dirname(service.packageFile ?? root),
          `${projectFolderName(name)}${usedOnly ? '-used' : '-copy'}.vbrv`,
        ),
        filters: [{ name: 'VIMBREL Video', extensions: ['vbrv'] }],
        owner: window,
      });
      if (!file) return { canceled: true };
      const result = await service.exportFile(file, { usedOnly, includeHistory });
      if (service.storage === 'legacy' && !usedOnly) {
        // The page has to hear of its copy before its window goes.
        setImmediate(() => {
          replaceWithCopy(editor, file).catch((error) => log(`conversion open: ${errorMessage(error)}`));
        });
      }
      return result;
    },

    async rename(editor, typed) {
      const { service, window, root } = editor;
      if (service.storage !== 'archive') throw new Error(t('먼저 파일 메뉴에서 VBRV로 변환하세요.'));
      const name = projectFolderName(typed)
        .replace(/\.vbrv$/i, '')
        .trim();
      if (!name) throw new Error(t('프로젝트 이름을 입력하세요'));
      const before = service.sourceFile;
      const after = join(dirname(before), `${name}.vbrv`);
      if (after === before) return { name, unchanged: true };
      const isCaseChange = after.toLowerCase() === before.toLowerCase();
      if (!isCaseChange && (await exists(after))) throw new Error(t('같은 이름의 파일이 이미 있습니다'));
      if (!(await projects.save(editor))) throw new Error(t('이름을 바꾸기 전에 현재 변경을 저장하세요'));
      const oldName = editor.name;
      await service.setName(name);
      const opened = await service
        .withProjectLock(() => openUnder(before, after, isCaseChange))
        .catch(async (error) => {
          await service.setName(oldName);
          throw error;
        });
      recent.moveThumbnail(root, opened.root);
      editor.relocated = true;
      recent.forget(root);
      setImmediate(() => window.destroy());
      return { name };
    },
  };

  /** The old name goes only once the project shows under the new one. */
  async function openUnder(before: string, after: string, isCaseChange: boolean): Promise<Editor> {
    await (isCaseChange ? rename(before, after) : link(before, after));
    try {
      const opened = await projects.open(after);
      if (!isCaseChange) await rm(before);
      return opened;
    } catch (error) {
      await (isCaseChange ? rename(after, before) : rm(after, { force: true }));
      throw error;
    }
  }
}

const exists = (path: string) =>
  stat(path).then(
    () => true,
    () => false,
  );
