/** Requests of an editor after which its project may live in another file: copies, new names and agent workspaces. */
import { existsSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { AgentModeRequest, AgentWorkspace, WorkspaceLayout } from '#core/desktop/bridge.ts';
import { t } from '#core/language/i18n.ts';
import type { Host } from '../host/host.ts';
import type { MoveToCopy } from '../service/export-file.ts';
import { errorMessage } from '../system/request-error.ts';
import { isTaken, moveFile } from '../system/stored-file.ts';
import {
  agentWorkspaceInfo,
  prepareAgentWorkspace,
  refreshWorkspace,
  undoWorkspaceMove,
} from '../workspace/agent-workspace.ts';
import { type Editor, isExporting, isImporting, isOnDisk, saveEditor, unsavedWork } from './editor-work.ts';
import type { Log } from './main-log.ts';
import { projectFolderName } from './new-project.ts';
import { destroyWindow, type ProjectWindows } from './project-windows.ts';
import type { RecentProjects } from './recent-projects.ts';
import { installedTool, installTool, type ToolOptions } from './tool-install.ts';

export interface CopyOptions {
  usedOnly?: boolean;
  includeHistory?: boolean;
}

export interface ProjectMoves {
  /**
   * Asks for a file and writes what the editor holds into it, saved or not. False when the person cancels, or when the
   * copy lacks their last changes.
   */
  saveCopy(editor: Editor): Promise<boolean>;
  exportCopy(
    editor: Editor,
    options: CopyOptions,
  ): Promise<{ file: string; usedOnly: boolean } | { canceled: true }>;
  /** Gives the package another name. It opens anew under that name. */
  rename(editor: Editor, name: string): Promise<{ name: string; unchanged?: true }>;
  /** The same for a project that is about to close: what is returned renames it once that is done. */
  renameClosed(editor: Editor, name: string): Promise<() => Promise<void>>;
  /** Tells of the package's agent workspace, or prepares it. A package that moves for it opens anew. */
  agentMode(editor: Editor, request: AgentModeRequest): Promise<AgentWorkspace | { canceled: true }>;
}

export interface ProjectMovesOptions {
  host: Host;
  projects: ProjectWindows;
  recent: RecentProjects;
  tool: ToolOptions;
  log: Log;
}

export function createProjectMoves(options: ProjectMovesOptions): ProjectMoves {
  const { host, projects, recent, tool, log } = options;

  /** What a person edited after the last save would stay behind in the old window, and go with it, as would an export or an import. */
  async function withoutEdits<T>(editor: Editor, work: () => Promise<T>): Promise<T> {
    if (await isExporting(editor)) throw new Error(t('내보내기가 아직 끝나지 않았습니다.'));
    if (await isImporting(editor)) throw new Error(t('가져오기가 아직 끝나지 않았습니다.'));
    const enable = (isEnabled: boolean) =>
      Promise.all(editor.windows().map((window) => window.setEnabled(isEnabled)));
    await enable(false);
    try {
      return await work();
    } finally {
      if (!editor.successor) await enable(true);
    }
  }

  /** Who closes the project meanwhile does so after that: its new name would be taken back. */
  function move<T>(editor: Editor, work: () => Promise<T>): Promise<T> {
    const moved = withoutEdits(editor, work);
    editor.moving = moved.catch(() => {});
    return moved;
  }

  /** The project shows in another window now. */
  function giveWay(editor: Editor, successor: Editor): void {
    editor.successor = successor;
    editor.service.moveOn();
    // The page has to hear its answer before its window goes.
    setImmediate(() => editor.window.destroy());
    if (editor.place !== successor.place) recent.move(editor.place, successor.place);
  }

  /** Older projects are never written, and a package may be gone, write-protected or on a full disk. */
  async function canSaveHere(editor: Editor): Promise<boolean> {
    const { storage, hasItsFile } = editor.service;
    if (storage !== 'archive') return storage === 'folder';
    const isSaved = (await isImporting(editor)) || (await isOnDisk(editor));
    return isSaved && hasItsFile();
  }

  /** The copy has taken the place of a project that can't be written back. */
  async function giveWayToCopy(editor: Editor, { place, service }: Editor): Promise<void> {
    await editor.service.giveWayToCopy(service).catch((error) => log(`earlier copy: ${errorMessage(error)}`));
    void editor.service.giveUpRefused().catch((error) => log(`edits: ${errorMessage(error)}`));
    // Closing remembers the old project, and the copy is to be the last one.
    await destroyWindow(editor.window);
    if (!existsSync(editor.place)) recent.forget(editor.place);
    recent.remember(place, editor.name);
  }

  /** Opens a project that has moved, with what agents did in it. Its old window stays when that fails, and needs the file back. */
  async function openMoved({ service }: Editor, file: string, undo: () => Promise<void>): Promise<Editor> {
    await service.copyRecordsTo(file).catch((error) => log(`activity: ${errorMessage(error)}`));
    return projects.open(file, { isOther: true }).catch(async (error) => {
      await undo();
      throw error;
    });
  }

  /** Gives the package another name in its folder. The instructions for agents there go on naming it. */
  async function moveWithWorkspace(from: string, to: string): Promise<void> {
    await moveFile(from, to);
    await installedTool(tool)
      .then((cliPath) => refreshWorkspace(to, { cliPath, formerName: basename(from) }))
      .catch((error) => log(`workspace: ${errorMessage(error)}`));
  }

  /** Refuses a name that can't be had. */
  async function renamed(before: string, typed: string): Promise<{ name: string; after: string }> {
    const name = projectFolderName(typed)
      .replace(/\.vbrv$/i, '')
      .trim();
    if (!name) throw new Error(t('프로젝트 이름을 입력하세요'));
    const after = join(dirname(before), `${name}.vbrv`);
    if (!isSamePath(before, after) && (await isTaken(after, before))) {
      throw new Error(t('같은 이름의 파일이 이미 있습니다'));
    }
    return { name, after };
  }

  /** Another program may have deleted it, or put a project there that must keep its name. */
  async function assertInPlace({ service }: Editor): Promise<void> {
    if (await service.hasItsFile()) return;
    throw new Error(
      t('프로젝트 파일이 없어졌거나 다른 프로그램이 바꿨습니다. 바뀐 내용은 프로젝트를 다시 열면 보입니다.'),
    );
  }

  async function askLayout({ window }: Editor): Promise<WorkspaceLayout | undefined> {
    const answer = await host.dialogs.ask({
      kind: 'question',
      title: t('에이전트 작업 폴더 준비'),
      message: t('에이전트 작업 공간을 어디에 준비할까요?'),
      detail: t(
        '프로젝트 폴더를 선택하면 같은 위치에 새 폴더를 만들고 VBRV를 그 안으로 옮깁니다. 현재 폴더를 선택하면 파일 위치를 유지합니다. 기존 안내 파일은 보존합니다.',
      ),
      buttons: [t('프로젝트 폴더 만들기'), t('현재 폴더 사용'), t('취소')],
      main: 0,
      cancel: 2,
      owner: window,
    });
    return (['folder', 'current'] as const)[answer];
  }

  async function prepareWorkspace(editor: Editor, layout: WorkspaceLayout): Promise<AgentWorkspace> {
    const sourceFile = await packageOf(editor);
    await assertInPlace(editor);
    if (!(await saveEditor(editor))) {
      throw new Error('Save the current edits before preparing an agent workspace');
    }
    const { path: cliPath } = await installTool(tool);
    return editor.service.withProjectLock(async () => {
      const workspace = await prepareAgentWorkspace(sourceFile, { layout, cliPath });
      if (!workspace.moved) return workspace;
      const undo = () => undoWorkspaceMove(workspace, sourceFile);
      giveWay(editor, await openMoved(editor, workspace.projectFile, undo));
      return workspace;
    });
  }

  const chooseCopy = ({ window, place, name }: Editor, usedOnly = false) =>
    host.dialogs.saveFile({
      title: usedOnly ? t('사용한 에셋만 내보내기') : t('VBRV 사본 저장'),
      start: join(dirname(place), `${projectFolderName(name)}${usedOnly ? '-used' : '-copy'}.vbrv`),
      filters: [{ name: 'VIMBREL Video', extensions: ['vbrv'] }],
      isNew: true,
      owner: window,
    });

  /** What is edited beside the file dialog belongs to the copy too, so the editor is asked afterwards. */
  async function writeCopy(editor: Editor, file: string, options: CopyOptions, move?: MoveToCopy) {
    const unsaved = await unsavedWork(editor);
    const { lost } = unsaved ?? {};
    // The original keeps its place while something may yet be found for it.
    const written = await editor.service.exportFile(file, { ...options, unsaved }, lost ? undefined : move);
    const { lostMedia } = written;
    const warn = (message: string, detail: string) =>
      host.dialogs.ask({
        ...{ kind: 'warning', message, detail, buttons: [t('확인')], main: 0, cancel: 0 },
        owner: editor.window,
      });
    if (lost) await warn(t('사본에 마지막 변경 {0}개를 넣지 못했습니다.', lost.steps), lost.reason);
    if (lostMedia) {
      await warn(
        t('사본에 넣을 미디어를 찾지 못했습니다: {0}', lostMedia.join(', ')),
        t('컬러 바와 무음이 대신 들어갔습니다. 클립의 시간과 효과는 그대로입니다.'),
      );
    }
    return { written, isWhole: !lost };
  }

  return {
    async saveCopy(editor) {
      const file = await chooseCopy(editor);
      if (!file || !(await writeCopy(editor, file, { includeHistory: true })).isWhole) return false;
      editor.place = file;
      return true;
    },

    async exportCopy(editor, { usedOnly = false, includeHistory = false }) {
      const file = await chooseCopy(editor, usedOnly);
      if (!file) return { canceled: true };
      const choice = { usedOnly, includeHistory };
      if (usedOnly || (await canSaveHere(editor))) return (await writeCopy(editor, file, choice)).written;
      return new Promise((answer, fail) => {
        const converted = withoutEdits(editor, async () => {
          let successor = null as Editor | null;
          const { written } = await writeCopy(editor, file, choice, async (copy) => {
            // All is written. Who closes the project now closes its copy, once that has opened.
            editor.moving = converted.catch(() => {});
            answer(copy);
            successor = await openMoved(editor, file, async () => {}).catch((error) => {
              log(`conversion open: ${errorMessage(error)}`);
              return null;
            });
            if (successor) editor.service.moveOn();
          });
          answer(written);
          if (successor) await giveWayToCopy(editor, successor);
        });
        converted.catch(fail);
      });
    },

    async rename(editor, typed) {
      const before = await packageOf(editor);
      const { name, after } = await renamed(before, typed);
      if (isSamePath(before, after)) return { name, unchanged: true };
      return move(editor, async () => {
        await assertInPlace(editor);
        if (!(await saveEditor(editor))) throw new Error(t('이름을 바꾸기 전에 현재 변경을 저장하세요'));
        // A project is called after its file, so the document needs no change.
        return editor.service.withProjectLock(async () => {
          await moveWithWorkspace(before, after);
          giveWay(editor, await openMoved(editor, after, () => moveWithWorkspace(after, before)));
          return { name };
        });
      });
    },

    async renameClosed(editor, typed) {
      const before = await packageOf(editor);
      const { name, after } = await renamed(before, typed);
      const isInPlace = await editor.service.hasItsFile();
      return async () => {
        if (!isInPlace || isSamePath(before, after)) return;
        await moveWithWorkspace(before, after);
        recent.move(editor.place, after);
        recent.remember(after, name);
      };
    },

    async agentMode(editor, { action, layout: given }) {
      if (action === 'status') {
        // A file that is moving is nowhere until it has arrived.
        return editor.service.withProjectLock(async () => {
          if (editor.successor) return { canceled: true };
          const file = await packageOf(editor);
          await refreshWorkspace(file).catch((error) => log(`workspace: ${errorMessage(error)}`));
          return agentWorkspaceInfo(file);
        });
      }
      if (action !== 'enable') throw new Error('Unknown agent workspace action');
      await packageOf(editor);
      const layout = given ?? (await askLayout(editor));
      if (!layout) return { canceled: true };
      return move(editor, () => prepareWorkspace(editor, layout));
    },
  };
}

const isSamePath = (one: string, other: string) => one.normalize() === other.normalize();

/** The file of a single-file project. Older ones are served from a copy, and have none to move. */
async function packageOf({ service }: Editor): Promise<string> {
  if (service.storage !== 'archive') throw new Error(t('먼저 파일 메뉴에서 VBRV로 변환하세요.'));
  return service.findSource();
}
