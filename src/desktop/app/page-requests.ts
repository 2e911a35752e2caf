/** The object `vimbrelDesktop`: what each of its members asks of the main process, and who may ask. */
import { totalmem } from 'node:os';
import { dirname, join } from 'node:path';
import { isRecord } from '#core/base/checks.ts';
import type { AiModelRequests } from '#core/desktop/ai-components.ts';
import type { DesktopBridge, SettingsPatch } from '#core/desktop/bridge.ts';
import { t } from '#core/language/i18n.ts';
import type { Asker, Host, HostWindow, PageObject } from '../host/host.ts';
import type { Diagnostics } from './diagnostics.ts';
import type { EditorChrome } from './editor-chrome.ts';
import type { Editor } from './editor-work.ts';
import { failureForPeople } from './failure-texts.ts';
import type { Folders } from './folders.ts';
import type { MediaCache } from './media-cache.ts';
import { createVideoProject, PRESETS, templateList } from './new-project.ts';
import type { ProjectMoves } from './project-moves.ts';
import type { ProjectWindows } from './project-windows.ts';
import type { RecentProjects } from './recent-projects.ts';
import type { Settings } from './settings.ts';
import { isProjectFile, PROJECT_ENDINGS } from './start-targets.ts';
import { addToShellPath, installTool, type ToolOptions, toolStatus } from './tool-install.ts';
import type { Windows } from './windows.ts';

/**
 * `moves`, `changeSettings` and `setLanguage` are looked up on this object at each call;
 * `pageObject` takes the others out once, when it is built.
 */
export interface PageRequestsOptions {
  host: Host;
  folders: Folders;
  version: string;
  settings: Settings;
  recent: RecentProjects;
  projects: ProjectWindows;
  windows: Windows;
  chrome: EditorChrome;
  diagnostics: Diagnostics;
  cache: MediaCache;
  models: AiModelRequests;
  tool: ToolOptions;
  moves: ProjectMoves;
  changeSettings(patch: SettingsPatch): Settings['current'];
  setLanguage(language: string, asker: HostWindow): Promise<Settings['current']>;
}

/** Every request of the bridge as the main process answers it: who asks comes first. */
type Requests = RequestsOf<DesktopBridge> & RequestsOf<AiModelRequests, 'aiModel.'>;
/**
 * Turns members of the bridge into handlers with the asker put before their values. A member that
 * isn't a function returning a promise gets the key `never`, which drops it. With a prefix,
 * `status` becomes `aiModel.status`.
 */
type RequestsOf<Members, Prefix extends string = ''> = {
  [Name in keyof Members & string as Members[Name] extends Request<never, unknown>
    ? `${Prefix}${Name}`
    : never]: Members[Name] extends Request<infer Values, infer Answer>
    ? (asker: Asker, ...values: Values) => Answer | Promise<Answer>
    : never;
};
/**
 * Used with `never` as its values it matches functions of any parameters, since parameters are
 * compared in reverse.
 */
type Request<Values extends unknown[], Answer> = (...values: Values) => Promise<Answer>;

const MIB = 2 ** 20;
/**
 * The answer of requests that have nothing to tell but that they went through.
 */
const done = () => true as const;

/** How much of the machine's memory the editor may keep frames in. */
function temporalCacheBytes(): number {
  // A 64th of the memory, in whole MiB, held between 128 and 512. A machine with 16 GiB gives
  // 16384 / 64 = 256 MiB; one with 4 GiB would give 64 and is raised to 128; from 32 GiB on it
  // stays at 512.
  return Math.round(Math.min(512, Math.max(128, totalmem() / MIB / 64))) * MIB;
}

/** Failures reach the page, which shows them to the person. */
function failingForPeople(requests: PageObject['requests']): PageObject['requests'] {
  // Being async, the wrapper also turns what a handler throws at once, as `editorPage` does, into
  // a rejection.
  const failing =
    (request: PageObject['requests'][string]) =>
    async (asker: Asker, ...values: never[]) => {
      try {
        // Without `await` a rejected promise would leave the `try` before `catch` could see it.
        return await request(asker, ...values);
      } catch (error) {
        // The message is replaced on the error itself, which keeps its class, stack and further
        // fields such as `code`. Thrown values that are no `Error` pass unchanged.
        if (error instanceof Error) error.message = failureForPeople(error.message);
        throw error;
      }
    };
  return Object.fromEntries(Object.entries(requests).map(([name, request]) => [name, failing(request)]));
}

/**
 * Shared by `chooseProject`, which starts in the projects folder, and `locate`, which starts where
 * the lost file lay.
 */
const askForProject = (host: Host, start: string, owner: HostWindow | null) =>
  host.dialogs.openFile({
    title: t('프로젝트 열기'),
    start,
    filters: [{ name: t('VIMBREL 프로젝트'), extensions: PROJECT_ENDINGS }],
    owner,
  });

/**
 * Gives the file once it has been opened, or null when none was chosen. A failure to open rejects
 * with its raw message here; only the `choose` request passes through `failingForPeople`.
 */
export async function chooseProject(
  { host, settings, projects }: Pick<PageRequestsOptions, 'host' | 'settings' | 'projects'>,
  owner: HostWindow | null,
): Promise<string | null> {
  const file = await askForProject(host, settings.current.projectsFolder, owner);
  if (file) await projects.open(file);
  return file;
}

/**
 * Builds the tables once: `values` are fixed from then on, while handlers and answers read
 * `settings.current` at each call, so later changes show. `cache.info` and `cache.clear` are
 * handed over without their object, which works because neither uses `this` or the asker it is
 * given.
 */
export function pageObject(options: PageRequestsOptions): PageObject {
  const {
    host,
    folders,
    version,
    settings,
    recent,
    projects,
    windows,
    chrome,
    diagnostics,
    cache,
    models,
    tool,
  } = options;

  /** An editor's own page, and none that it has embedded or gone to. */
  function editorPage({ window, address }: Asker): Editor {
    const editor = projects.editorOf(window);
    if (!editor || !address.startsWith('app://vimbrel/')) throw new Error('Editor window required');
    return editor;
  }

  // Finds the editor by its window, for the requests that `moves` carries out.
  function activeEditor({ window }: Asker): Editor {
    const editor = projects.editorOf(window);
    if (!editor) throw new Error('No active editor');
    return editor;
  }

  // `satisfies Requests` at the end makes a request that is absent or has the wrong type a type
  // error, yet leaves each handler its own exact type.
  const requests = {
    // Put together anew for each call, so template names come in the language that is set now.
    state: async () => ({
      version,
      platform: process.platform,
      settings: settings.current,
      recent: await recent.list(),
      templates: templateList(settings.current.lang, host.originOf('vimbrel')),
      presets: Object.keys(PRESETS),
    }),
    // Without a patch this only reads.
    settings: (_, patch) => (patch ? options.changeSettings(patch) : settings.current),
    setLanguage: ({ window }, language) => options.setLanguage(language, window),
    open: (_, target) => projects.open(target).then(done),
    choose: ({ window }) => chooseProject(options, window),
    async create(_, project) {
      // `||` and not `??`: an empty string also means the projects folder.
      const parent = project.parent || settings.current.projectsFolder;
      // The three values after the spread win over fields of the same name in what the page sent.
      const target = await createVideoProject({
        ...project,
        parent,
        lang: settings.current.lang,
        assetsRoot: join(folders.site, 'image-effects/assets'),
      });
      // The file is complete by now, so it stays even if opening it fails.
      await projects.open(target);
      return target;
    },
    chooseFolder: ({ window }, current) =>
      host.dialogs.openFolder({ start: current || settings.current.projectsFolder, owner: window }),
    forget(_, root) {
      recent.forget(root);
      return done();
    },
    async locate({ window }, root) {
      // `/films/Trip.vbrv` and the folder `/films/Trip` both start the search in `/films`.
      const start = dirname(root);
      // Of the many files in a folder only the person knows which one it was.
      const found = isProjectFile(root)
        ? await askForProject(host, start, window)
        : await host.dialogs.openFolder({ start, owner: window });
      // A cancelled dialog ends here, before anything has changed, so the old entry stays listed.
      if (!found) return null;
      recent.forget(root);
      await projects.open(found);
      return found;
    },
    reveal(_, path) {
      host.showFile(path);
      return done();
    },
    showLauncher: () => windows.showLauncher().then(done),
    showSettings: () => windows.showSettings().then(done),
    windowTheme: ({ window }, theme) => chrome.windowTheme(window, theme),
    panelWindowTheme: ({ window }, name, theme) => chrome.panelWindowTheme(window, name, theme),
    cliStatus: () => toolStatus(tool),
    installCli: () => installTool(tool),
    async addCliToPath() {
      const profile = await addToShellPath(tool);
      // The status is read after the path has been added, so that the answer takes the change into
      // account.
      return { ...(await toolStatus(tool)), profile };
    },
    openLogs: () => host.openFolder(folders.logs),
    cacheInfo: cache.info,
    clearCache: cache.clear,
    'aiModel.status': (_, key) => models.status(key),
    'aiModel.install': (_, key, variant) => models.install(key, variant),
    'aiModel.cancel': (_, key) => models.cancel(key),
    'aiModel.remove': (_, key) => models.remove(key),

    loadingState: ({ window }) => projects.loadingOf(window)?.progress ?? null,
    // News that is no record is answered with false and doesn't reach `report`.
    projectLoading: ({ window }, news) => isRecord(news) && projects.report(window, news),
    editorAuthorization: (asker) => editorPage(asker).service.editorAuthorization,
    resolveAssetDeletion: (asker, id, choice) => editorPage(asker).service.resolveAssetDeletion(id, choice),
    // A window without an editor gets false here, where requests that use `editorPage` fail.
    recordDiagnostic({ window }, record) {
      const editor = projects.editorOf(window);
      return editor ? diagnostics.recordFromPage(window, editor.service.projectId, record) : false;
    },
    performanceSample: (asker) => diagnostics.metrics(editorPage(asker).window),
    mediaResources: (asker) => diagnostics.resources(editorPage(asker).window),
    performanceTrace(asker) {
      // Called for its check alone: it throws before the trace is touched. The toggle takes no
      // window, so there is one trace for all editors.
      editorPage(asker);
      return diagnostics.trace.toggle();
    },
    performanceDiagnostics(asker) {
      const { window, loading } = editorPage(asker);
      return diagnostics.performance(window, loading.timings.report());
    },
    exportProject: (asker, choice) => options.moves.exportCopy(activeEditor(asker), choice),
    renameProject: (asker, name) => options.moves.rename(activeEditor(asker), name),
    agentMode: (asker, request) => options.moves.agentMode(activeEditor(asker), request),
  } satisfies Requests;

  return {
    name: 'vimbrelDesktop',
    values: { platform: process.platform, resources: { temporalCacheBytes: temporalCacheBytes() } },
    answers: {
      // A function, so that a change of language shows at the next question.
      language: () => settings.current.lang,
      languages: settings.languageTable,
      aiSearchSettings: () => settings.current.aiSearch,
    },
    requests: failingForPeople(requests),
  };
}
