/** The main process: joins settings, windows, projects and logs, and decides when the application begins and ends. */
import { mkdirSync } from 'node:fs';
import type { SettingsPatch } from '#core/desktop/bridge.ts';
import { setLocale, t } from '#core/language/i18n.ts';
import type { Host, HostWindow, SecondStart } from '../host/host.ts';
import { mediaCacheRoot } from '../media/find-ffmpeg.ts';
import { createModelRequests, type ModelRequestsOptions } from '../models/model-requests.ts';
import { claimSocketPath } from '../system/control-socket.ts';
import { errorMessage } from '../system/request-error.ts';
import { appVersion } from '../system/version.ts';
import { agentGuideFiles } from '../workspace/guides.ts';
import { respondToApp } from './app-scheme.ts';
import { type ControlServer, startControlServer } from './control-server.ts';
import { createCrashWatch } from './crash-watch.ts';
import { createDiagnostics } from './diagnostics.ts';
import { offerEditsOfDeleted } from './earlier-edits.ts';
import { createEditorChrome } from './editor-chrome.ts';
import type { Editor } from './editor-work.ts';
import { failureForPeople } from './failure-texts.ts';
import type { Folders } from './folders.ts';
import { createMainLog } from './main-log.ts';
import { createMediaCache } from './media-cache.ts';
import { applicationMenu } from './menu.ts';
import { chooseProject, pageObject } from './page-requests.ts';
import { createProjectMoves } from './project-moves.ts';
import { createProjectWindows, type ProjectWindows, type ProjectWindowsOptions } from './project-windows.ts';
import { isThere, openRecentProjects } from './recent-projects.ts';
import { openSettings, type Settings } from './settings.ts';
import { targetsIn } from './start-targets.ts';
import { refreshTool } from './tool-install.ts';
import { windowKinds } from './window-kinds.ts';
import { createWindows } from './windows.ts';

/** A disk that sleeps needs some seconds. */
const LAST_PROJECT_MS = 10_000;

export interface ApplicationOptions {
  host: Host;
  folders: Folders;
  /** The command line of this run. */
  start: SecondStart;
  /** Where the command-line tool finds the application. */
  socket?: string;
  service?: ProjectWindowsOptions['service'];
  /** Other AI models than those of this release. */
  models?: Pick<ModelRequestsOptions, 'components' | 'sources'> | undefined;
}

interface Outcome {
  relaunch: string[] | null;
}

export interface Application {
  readonly projects: ProjectWindows;
  /** Somebody started the application once more. False when this run is ending, and so can't take that over. */
  takeStart(start: SecondStart): boolean;
  /** Saves and closes everything. The person may keep a window, and with it the application. */
  quit(): Promise<void>;
  /** Settles when the application has ended. When it is to start again, then with these projects. */
  readonly ended: Promise<Outcome>;
}

export async function startApplication(options: ApplicationOptions): Promise<Application> {
  const { host, folders, start } = options;
  const version = appVersion();
  const tool = { runtime: process.execPath, script: folders.tool, home: folders.home };
  for (const folder of [folders.logs, folders.ai]) mkdirSync(folder, { recursive: true });
  const log = createMainLog(folders.logs);
  const diagnostics = createDiagnostics(host, folders, version);
  const settings = openSettings({
    folder: folders.userData,
    documents: folders.documents,
    languages: host.languages,
  });
  settings.resolveLanguage();
  setLocale(settings.current.lang);

  let isQuitting = false;
  /** Nothing can keep the application any longer. */
  let isLeaving = false;
  let relaunch: Outcome['relaunch'] = null;
  /** What was started since the application began to end. */
  const late: SecondStart[] = [];
  const mayReopen = createCrashWatch();
  let control: ControlServer | null = null;
  let finish: (outcome: Outcome) => void = () => {};
  const ended = new Promise<Outcome>((resolve) => {
    finish = resolve;
  });

  /** For work that nobody waits for. */
  const attend = (work: Promise<unknown>) => {
    work.catch((error) => log(`error: ${errorMessage(error)}`));
  };

  const chrome = createEditorChrome();
  const windows = createWindows({ host, chrome, diagnostics, log, onLastClosed: () => attend(end()) });
  const recent = openRecentProjects({
    folder: folders.userData,
    thumbnails: folders.thumbnails,
    onChange: () => windows.announce('recent', undefined),
  });
  const projects = createProjectWindows({
    ...{ host, version, recent, log, service: options.service },
    async openWindow(kind, title) {
      const window = await windows.open(kind, title, kind === 'editor');
      if (kind === 'editor') chrome.watch(window);
      return window;
    },
    windowsOf: chrome.windowsOf,
    supportFiles: () => (settings.current.agentGuide ? agentGuideFiles({ managed: true }) : []),
    saveCopy: (editor) => moves.saveCopy(editor),
    renameClosed: (editor, name) => moves.renameClosed(editor, name),
    onOpened: windows.closeLauncher,
    onNoneLeft() {
      if (!isQuitting) void windows.showLauncher();
    },
  });

  const moves = createProjectMoves({ host, projects, recent, tool, log });

  function changeSettings(patch: SettingsPatch): Settings['current'] {
    const changed = settings.change({ ...patch });
    if ('theme' in patch) {
      host.setTheme(changed.theme);
      windows.repaint();
    }
    windows.announce('settings', changed);
    return changed;
  }

  async function setLanguage(language: string, asker: HostWindow): Promise<Settings['current']> {
    const { lang, langNext } = changeSettings({ lang: language } as SettingsPatch);
    if (langNext === lang) return settings.current;
    const answer = await host.dialogs.ask({
      kind: 'question',
      message: t('언어 변경은 다음 실행부터 적용됩니다. 지금 재시작할까요?'),
      buttons: [t('지금 재시작'), t('나중에')],
      main: 0,
      cancel: 1,
      owner: asker,
    });
    if (answer === 0) {
      relaunch = await projects.places();
      attend(quit());
    }
    return settings.current;
  }

  /** Opens each on its own: one that fails stops no other. */
  const openAll = (targets: readonly string[]) =>
    Promise.all(targets.map((target) => projects.open(target).catch(reportFailure)));

  async function reportFailure(error: unknown): Promise<void> {
    log(`open: ${errorMessage(error)}`);
    if ((error as { loadingShown?: boolean }).loadingShown) return;
    await host.dialogs.ask({
      kind: 'error',
      message: t('프로젝트를 열지 못했습니다'),
      detail: failureForPeople(errorMessage(error)),
      buttons: [t('확인')],
      main: 0,
      cancel: 0,
    });
    if (projects.editors.size === 0 && !isQuitting) await windows.showLauncher();
  }

  async function quit(): Promise<void> {
    isQuitting = true;
    const asked = new Set<Editor>();
    const closeMore = async (): Promise<boolean> => {
      const left = [...projects.editors.values()].filter((editor) => !asked.has(editor));
      // One that is still opening may be a project that is getting another name.
      const shown = left.filter(({ loaded }) => loaded);
      const more = shown.length ? shown : left;
      const closing = more.map((editor) => {
        asked.add(editor);
        return projects.close(editor).catch((error) => {
          log(`close: ${errorMessage(error)}`);
          return false;
        });
      });
      // While the person answers for one project, another one may be opened and edited.
      return !more.length || ((await Promise.all(closing)).every(Boolean) && closeMore());
    };
    if (await closeMore()) {
      leave();
      windows.closeAll();
    } else {
      // A window that the person keeps keeps the application.
      isQuitting = false;
      relaunch = null;
      late.splice(0).forEach(takeStart);
    }
  }

  function takeStart(second: SecondStart): boolean {
    if (isLeaving) return false;
    if (isQuitting) {
      late.push(second);
      // What keeps the application may be a question behind other windows.
      for (const { window } of projects.editors.values()) host.dialogs.raise(window);
      return true;
    }
    const more = targetsIn(second);
    if (more.length) attend(openAll(more));
    else void windows.showLauncher();
    return true;
  }

  /** From here on whoever asks for a project finds no application, and starts the next one. */
  function leave(): void {
    isLeaving = true;
    control?.close();
  }

  let isEnding = false;
  async function end(): Promise<void> {
    if (isEnding) return;
    isEnding = true;
    try {
      leave();
      await projects.drain();
      await host.stop();
      await diagnostics.flush();
    } finally {
      finish({ relaunch: late.length ? [...(relaunch ?? []), ...late.flatMap(targetsIn)] : relaunch });
    }
  }

  diagnostics.record('app.session-start', 'info');
  await host.start({
    respond: (request) => respondToApp(folders, request),
    page: pageObject({
      ...{ host, folders, version, settings, recent, projects, windows, chrome, diagnostics },
      cache: createMediaCache(projects, log, options.service?.cache),
      models: createModelRequests({
        ...{ root: folders.ai, licenses: folders.aiLicenses, log, ...options.models },
        announce: (progress) => windows.announce('ai-model-progress', progress),
      }),
      ...{ moves, tool, changeSettings, setLanguage },
    }),
    menu: applicationMenu({
      showLauncher: () => void windows.showLauncher(),
      chooseProject: (window) =>
        attend(chooseProject({ host, settings, projects }, window).catch(reportFailure)),
      showSettings: () => void windows.showSettings(),
      quit: () => attend(quit()),
      reload(window) {
        const editor = projects.editorOf(window);
        if (editor) attend(projects.reload(editor));
        else window.reload();
      },
    }),
    theme: settings.current.theme,
    documents: folders.documents,
    windows: windowKinds,
    onLink(address) {
      if (address.startsWith('https://')) host.openInBrowser(address);
    },
    onGone(details) {
      diagnostics.record('app.child-process-gone', 'error', { details });
      const shown = [...projects.editors.values()].filter(({ loaded }) => loaded);
      if (mayReopen() && !isQuitting) attend(openAll(shown.map(({ place }) => place)));
    },
  });
  attend(diagnostics.recordReady());
  try {
    const socket = options.socket ?? (await claimSocketPath());
    control = await startControlServer(socket, { projects, version });
  } catch (error) {
    log(`control socket: ${errorMessage(error)}`);
  }

  refreshTool(tool).catch((error) => log(`cli refresh: ${errorMessage(error)}`));

  const targets = targetsIn(start);
  const last = recent.entries[0]?.root;
  const opensLast = !targets.length && settings.current.startup === 'last';
  if (opensLast && last && (await isThere(last, LAST_PROJECT_MS))) targets.push(last);
  const opened = openAll(targets);
  if (!targets.length) await windows.showLauncher();
  const { cache = mediaCacheRoot() } = options.service ?? {};
  // What was moved is no longer missed once it is open in its new place.
  attend(opened.then(() => offerEditsOfDeleted(host, { cache, open: projects.open, log })));

  return { projects, takeStart, quit, ended };
}
