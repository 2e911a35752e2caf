/** Every project in a window of its own: the road from a path to an editor that shows, and back to a saved project. */
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { awakeStopwatch, withinAwakeTime } from '#core/base/awake-time.ts';
import { type EditorLoading, OPEN_CANCELED } from '#core/desktop/bridge.ts';
import { parseSavedDocument } from '#core/files/saved-document.ts';
import { t } from '#core/language/i18n.ts';
import type { Area, Host, HostWindow } from '../host/host.ts';
import { discardEdits } from '../service/packages/deleted-projects.ts';
import { type ProjectService, type ServiceOptions, startProjectService } from '../service/project-service.ts';
import { errorMessage } from '../system/request-error.ts';
import { type ClosingQuestionsOptions, createClosingQuestions } from './closing-questions.ts';
import { createCrashWatch } from './crash-watch.ts';
import { offerEdits } from './earlier-edits.ts';
import { type Editor, holds, holdsNothing, isOnDisk, PROMPT_MS } from './editor-work.ts';
import { failureForPeople } from './failure-texts.ts';
import { createLoadingWindow, type LoadingWindow, openCanceled } from './loading-window.ts';
import type { Log } from './main-log.ts';
import { projectRootFor } from './project-root.ts';
import type { RecentProjects } from './recent-projects.ts';

const READY_MS = 180_000;
const DRAIN_MS = 8000;
const THUMBNAIL_WIDTH = 320;
const REVIVE_PAUSE_MS = 100;
const LONGEST_FILE = 300;
const EDITOR_PHASES = new Set<unknown>(['media', 'layout', 'text', 'history', 'presentation']);

export interface ProjectWindowsOptions {
  host: Host;
  version: string;
  recent: RecentProjects;
  log: Log;
  /** Opens a window of a kind and puts it under the application's rules. */
  openWindow(kind: 'loading' | 'editor', title: string): Promise<HostWindow>;
  /** An editor's window and those of its panels. */
  windowsOf(editor: HostWindow): HostWindow[];
  /** What is written into the work copy of each project that opens. */
  supportFiles(): ServiceOptions['supportFiles'];
  /** An editor shows. */
  onOpened(): void;
  /** Neither a project nor one that opens is left. */
  onNoneLeft(): void;
  saveCopy: ClosingQuestionsOptions['saveCopy'];
  /** Renames a project once it has closed. Fails at once when it can't have the name. */
  renameClosed(editor: Editor, name: string): Promise<() => Promise<void>>;
  /** What only tests set differently. */
  service?: Pick<ServiceOptions, 'cache' | 'ffmpeg'>;
}

export interface ProjectWindows {
  /** By project root, in the order in which they were opened. */
  readonly editors: ReadonlyMap<string, Editor>;
  /** Open projects and those that are opening. */
  readonly count: number;
  /**
   * Settles once the editor shows. Its failure has `loadingShown` when the person has seen it. With `isOther` a window that shows the
   * project already, as it was moved from there, gets a successor.
   */
  open(target: string, options?: { isOther?: boolean }): Promise<Editor>;
  /** Where the open ones are now. */
  places(): Promise<string[]>;
  /** Saves and closes. False when saving fails and the person keeps the window. */
  close(editor: Editor): Promise<boolean>;
  /** Settles once the projects of closed windows have written their last, or take too long for it. */
  drain(): Promise<void>;
  /** Saves, and loads the editor's page anew. */
  reload(editor: Editor): Promise<void>;
  editorOf(window: HostWindow): Editor | undefined;
  loadingOf(window: HostWindow): LoadingWindow | undefined;
  /** What an editor's page says while it opens. False when it no longer counts. */
  report(window: HostWindow, news: EditorLoading): boolean;
}

interface Opening {
  loading: LoadingWindow;
  result: Promise<Editor>;
  /** The editor's page has said how its opening ended. */
  settle(failure?: Error): void;
}

export function createProjectWindows(options: ProjectWindowsOptions): ProjectWindows {
  const { host, recent, log } = options;
  const { isSafe, mayEndWork } = createClosingQuestions(options);
  const editors = new Map<string, Editor>();
  const opening = new Map<string, Opening>();
  const loadingWindows = new Map<string, LoadingWindow>();
  /** Those whose page has crashed, until a new one gives a sign of life. */
  const crashed = new WeakSet<Editor>();
  const revivals = new Map<Editor, Promise<void>>();
  /** Those whose service still writes though their window has closed. */
  const draining = new Map<Editor, Promise<void>>();

  const isNoneLeft = () => editors.size === 0 && loadingWindows.size === 0;

  async function open(target: string, { isOther = false } = {}): Promise<Editor> {
    const path = await projectRootFor(target);
    if (isOther) freeKey(path);
    const shown = isOther ? path : await knownRoot(path);
    // A window that is closing goes first, unless the person keeps it.
    await editors.get(shown)?.closing?.catch(() => {});
    const root = editors.has(shown) ? shown : path;
    const running = opening.get(root);
    if (running) {
      await running.loading.window?.show();
      return running.result;
    }
    const known = editors.get(root);
    if (known) {
      if (crashed.has(known)) await revive(known);
      await known.window.show();
      return known;
    }
    return begin(root);
  }

  /** The key of the open project that is here now. Other programs may have moved it here, or away. */
  async function knownRoot(path: string): Promise<string> {
    if (opening.has(path) || (await editors.get(path)?.service.isAt(path))) return path;
    for (const { root, service } of editors.values()) if (await service.isAt(path)) return root;
    if (!opening.has(path)) freeKey(path);
    return path;
  }

  /** What is here now is another project than the open one that was. */
  function freeKey(path: string): void {
    const editor = editors.get(path);
    if (!editor) return;
    editors.delete(path);
    editor.root = editor.service.root;
    editors.set(editor.root, editor);
  }

  /** Settles once no closed window's service writes the project that is here now. */
  async function drained(path: string): Promise<void> {
    for (const [{ place, service, successor }, closed] of draining) {
      if (place === path || (!successor && (await service.isAt(path)))) await closed;
    }
  }

  /** A crashed page answers nothing, not even the wish to show it. */
  function revive(editor: Editor): Promise<void> {
    const revival = revivals.get(editor) ?? loadAnew(editor).finally(() => revivals.delete(editor));
    revivals.set(editor, revival);
    return revival;
  }

  /** The person needn't do anything. Edits that no file has taken stay where closing the window finds them. */
  async function recover(editor: Editor): Promise<void> {
    const { loaded, closing, service } = editor;
    if (loaded && !closing && !(await service.refusedWork())) await revive(editor);
  }

  async function loadAnew({ window, service }: Editor): Promise<void> {
    const putAside = await service.setRefusedAside();
    window.reload();
    for (const waited = awakeStopwatch(); !service.hasEditor(); await wait(REVIVE_PAUSE_MS)) {
      if (window.isClosed) throw openCanceled();
      if (waited() > READY_MS) throw tooSlow();
    }
    await service.request('wait', { latest: true });
    void askAboutPutAside(window, putAside);
  }

  function begin(root: string): Promise<Editor> {
    // What an earlier failure has left on the screen.
    loadingWindows.get(root)?.finish();
    const loading = createLoadingWindow(
      root,
      () => options.openWindow('loading', 'VIMBREL'),
      () => {
        if (loadingWindows.get(root) === loading) loadingWindows.delete(root);
        if (isNoneLeft()) options.onNoneLeft();
      },
    );
    loadingWindows.set(root, loading);
    let settle: Opening['settle'] = () => {};
    const ready = new Promise<void>((resolve, reject) => {
      settle = (failure) => (failure ? reject(failure) : resolve());
    });
    // It may fail before anybody waits for it.
    ready.catch(() => {});
    loading.signal.addEventListener('abort', () => settle(openCanceled()));
    const result = openIn(root, loading, ready, settle).finally(() => opening.delete(root));
    opening.set(root, { loading, result, settle });
    return result;
  }

  async function openIn(
    root: string,
    loading: LoadingWindow,
    ready: Promise<void>,
    settle: Opening['settle'],
  ): Promise<Editor> {
    let service: ProjectService | null = null;
    let editor: Editor | null = null;
    try {
      // Two services must never write one project.
      await Promise.race([Promise.all([loading.present(), drained(root)]), ready]);
      loading.signal.throwIfAborted();
      service = await startProjectService({
        ...options.service,
        target: root,
        singleFile: /\.vbrv$/i.test(root),
        stageLegacy: true,
        origins: [host.originOf('vimbrel')],
        version: options.version,
        supportFiles: options.supportFiles(),
        onProgress: (news) => loading.update(news),
        signal: loading.signal,
        onMoved: () => void (editor?.loaded && follow(editor)),
        log: (line) => log(`[${basename(root)}] ${line}`),
      });
      loading.signal.throwIfAborted();
      const name = await projectName(service);
      const window = await options.openWindow('editor', name);
      editor = {
        window,
        windows: () => options.windowsOf(window),
        service,
        root,
        place: root,
        loading,
        name,
        loaded: false,
        closing: null,
        moving: null,
        successor: null,
        rename: null,
      };
      admit(editor, settle);
      loading.signal.throwIfAborted();
      // A long film without its playable copy is converted first, which may take an hour.
      loading.onStandstill(READY_MS, () => settle(tooSlow()));
      const address = `app://vimbrel/edit/#bridge=${encodeURIComponent(service.base)}`;
      await Promise.all([window.load(address), ready]);
      if (loading.signal.aborted || window.isClosed) throw openCanceled();
      editor.loaded = true;
      await window.show();
      loading.finish();
      remember(editor);
      options.onOpened();
      void askAboutPutAside(window, service.putAside);
      return editor;
    } catch (error) {
      if (editor) {
        editors.delete(editor.root);
        editor.window.destroy();
      }
      await service?.close();
      const failure = loading.signal.aborted ? openCanceled() : asError(error);
      const isCanceled = (failure as { code?: string }).code === OPEN_CANCELED;
      if (isCanceled) loading.finish();
      else loading.showFailure(failureForPeople(failure.message));
      if (!loading.window) loadingWindows.delete(root);
      throw Object.assign(failure, { loadingShown: isCanceled || loading.window !== null });
    }
  }

  /** Edits that don't show any more would be taken for lost. Asks again with each opening, until they are thrown away. */
  async function askAboutPutAside(owner: HostWindow, putAside: string | null): Promise<void> {
    if (!putAside) return;
    await offerEdits(host, {
      message: t('이 프로젝트의 이전 작업 복사본에 원본에 없는 편집이 있어 따로 보관했습니다.'),
      owner,
      discard: () => discardEdits(putAside),
      open: () => open(putAside),
    }).catch((error) => log(`recovery: ${errorMessage(error)}`));
  }

  /** The window is there, still out of sight. */
  function admit(editor: Editor, settle: Opening['settle']): void {
    const { window, service, root } = editor;
    editors.set(root, editor);
    const mayRecover = createCrashWatch();
    window.on('gone', () => {
      crashed.add(editor);
      settle(new Error('Editor process stopped while opening the project'));
      if (mayRecover()) recover(editor).catch((error) => log(`crash: ${errorMessage(error)}`));
    });
    window.on('title', (title) => {
      crashed.delete(editor);
      const name = /^(?:• )?(.*) · VIMBREL/s.exec(title)?.[1] ?? editor.name;
      if (name === editor.name) return;
      editor.name = name;
      if (editor.loaded && !editor.successor) remember(editor);
    });
    window.holdOpen((wish) => {
      // The question whether it may close lies behind the window when somebody has clicked on that.
      if (editor.closing) host.dialogs.raise(window);
      const left: Promise<unknown> = wish === 'close' ? close(editor) : reload(editor);
      left.catch((error) => log(`${wish}: ${errorMessage(error)}`));
    });
    window.on('closed', () => {
      settle(openCanceled());
      if (editors.get(editor.root) === editor) editors.delete(editor.root);
      const closed = service
        .close()
        .then(() => (editor.successor ? service.giveWay(editor.successor.service) : editor.rename?.()))
        .catch((error) => log(`service: ${errorMessage(error)}`));
      draining.set(editor, closed);
      void closed.then(() => draining.delete(editor));
      if (editor.loaded && !editor.successor) remember(editor);
      if (isNoneLeft()) options.onNoneLeft();
    });
  }

  const remember = ({ place, name }: Editor) => noteRecent(() => recent.remember(place, name));

  /** A full disk must not cost the person an open project. */
  function noteRecent(note: () => void): void {
    try {
      note();
    } catch (error) {
      log(`recent projects: ${errorMessage(error)}`);
    }
  }

  async function follow(editor: Editor): Promise<string> {
    const { place: former } = editor;
    const found = editor.service.findSource().then(projectRootFor);
    const place = await withinAwakeTime(
      PROMPT_MS,
      found.catch(() => former),
      former,
    );
    editor.place = place;
    // Another project may be open there by now.
    const isFree = (editors.get(former) ?? editor) === editor;
    if (place !== former && isFree) noteRecent(() => recent.move(former, place));
    return place;
  }

  function close(editor: Editor): Promise<boolean> {
    const keep = () => {
      editor.closing = null;
    };
    editor.closing ??= prepareClosing(editor).then(
      async (isFree) => {
        if (isFree) await destroyWindow(editor.window);
        else keep();
        return isFree;
      },
      (error) => {
        keep();
        throw error;
      },
    );
    return editor.closing;
  }

  /** Whether the window may go. */
  async function prepareClosing(editor: Editor): Promise<boolean> {
    await editor.moving;
    // Nobody can have edited what does not show yet.
    if (editor.window.isClosed || editor.successor || !editor.loaded) return true;
    if (!(await mayEndWork(editor))) return false;
    await follow(editor);
    const picture = takeTypedValue(editor).then(() => storeThumbnail(editor));
    // A page that hangs gives no picture, and has to close all the same.
    await withinAwakeTime(PROMPT_MS, picture, undefined);
    return (await isSafe(editor)) && takeTypedName(editor);
  }

  /** What is typed into a field that only takes whole values is part of no save until the field is left. */
  const takeTypedValue = (editor: Editor) => holds(editor, LEAVE_FIELD);

  /** Closing the window leaves the field of its name, as a press elsewhere does. False when the page has to say why it can't be had. */
  async function takeTypedName(editor: Editor): Promise<boolean> {
    const { window } = editor;
    const typed = await withinAwakeTime(
      PROMPT_MS,
      window.evaluate(TYPED_NAME).catch(() => null),
      null,
    );
    if (typeof typed !== 'string' || !typed.trim() || typed.trim() === editor.name) return true;
    try {
      editor.rename = await options.renameClosed(editor, typed);
      return true;
    } catch {
      await window.evaluate(`${NAME_FIELD}.blur()`);
      return false;
    }
  }

  /** The page leaves without asking, so what it holds has to be safe first. */
  async function reload(editor: Editor): Promise<void> {
    if (!(await mayEndWork(editor))) return;
    await withinAwakeTime(PROMPT_MS, takeTypedValue(editor), false);
    if ((await isOnDisk(editor)) || holdsNothing(editor)) editor.window.reload();
  }

  async function storeThumbnail({ window, place }: Editor): Promise<void> {
    // Handles, tools and dialogs are no part of the film.
    const picture = (isTaken: boolean) =>
      window.evaluate(`document.body.classList.toggle('pictured', ${isTaken})`);
    try {
      await picture(true);
      const area = await window.evaluate(LARGEST_CANVAS).catch(() => null);
      recent.storeThumbnail(
        place,
        await window.capture(THUMBNAIL_WIDTH, (area ?? undefined) as Area | undefined),
      );
    } catch (error) {
      log(`thumbnail: ${errorMessage(error)}`);
    } finally {
      // The window may stay.
      void picture(false).catch(() => {});
    }
  }

  const editorOf = (window: HostWindow) => [...editors.values()].find((editor) => editor.window === window);

  return {
    editors,
    get count() {
      return editors.size + loadingWindows.size;
    },
    places: () => Promise.all(Array.from(editors.values(), follow)),
    ...{ open, close, reload, editorOf },
    async drain() {
      await withinAwakeTime(DRAIN_MS, Promise.all(draining.values()), undefined);
    },
    loadingOf: (window) => [...loadingWindows.values()].find((loading) => loading.window === window),
    report(window, news) {
      const editor = editorOf(window);
      if (!editor || editor.loaded || editor.loading.signal.aborted) return false;
      const { phase, file, done, total, error } = news;
      const settle = opening.get(editor.root)?.settle;
      if (phase === 'error') settle?.(new Error(String(error || t('프로젝트를 열지 못했습니다'))));
      else if (phase === 'ready') {
        editor.loading.update({ phase });
        settle?.();
      } else if (EDITOR_PHASES.has(phase)) {
        editor.loading.update({
          phase,
          ...(typeof file === 'string' && { file: file.slice(0, LONGEST_FILE) }),
          ...(Number.isInteger(done) && Number.isInteger(total) && { done, total }),
        });
      }
      return true;
    },
  };
}

/** Settles once the window is gone. */
export function destroyWindow(window: HostWindow): Promise<void> {
  return new Promise((resolve) => {
    if (window.isClosed) return resolve();
    window.on('closed', () => resolve());
    window.destroy();
  });
}

const tooSlow = () => new Error(t('프로젝트 준비 시간이 초과되었습니다. 다시 열어 주세요.'));

const NAME_FIELD = `document.querySelector('.project-name-input')`;
/** Leaving that of the name would begin to rename the project. */
const LEAVE_FIELD = `document.activeElement.matches('input:not(.project-name-input)') && document.activeElement.blur()`;
const TYPED_NAME = `${NAME_FIELD}?.value`;
/** The largest canvas that can be seen is the stage. */
const LARGEST_CANVAS = `(() => {
  const areas = [...document.querySelectorAll('canvas')]
    .map((canvas) => canvas.getBoundingClientRect())
    .filter(({ width, height }) => width > 40 && height > 40)
    .sort((a, b) => b.width * b.height - a.width * a.height)
    .map(({ x, y, width, height }) => ({
      x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height),
    }));
  return areas[0] ?? null;
})()`;

async function projectName({ projectPath, root }: ProjectService): Promise<string> {
  const { name } = parseSavedDocument(await readFile(projectPath), basename(projectPath));
  return typeof name === 'string' && name ? name : basename(root);
}

const asError = (error: unknown) => (error instanceof Error ? error : new Error(String(error)));
