/** The real main process over a browser without a screen, with tests in the person's place. */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { type Application, type ApplicationOptions, startApplication } from '#desktop/app/application.ts';
import { applicationFolders } from '#desktop/app/folders.ts';
import { createChromiumHost } from '#desktop/host/chromium-host.ts';
import type { Dialogs, HostWindow, MessageQuestion } from '#desktop/host/host.ts';
import { defaultOutput } from '../../tools/build.mjs';
import { browserArguments, findChromium } from '../../tools/chromium.mjs';

export interface StartedApplication {
  readonly application: Application;
  /** Every window so far, with the kind it was opened as. */
  readonly windows: { kind: string; window: HostWindow }[];
  /** The newest open window of a kind, once its page has loaded. */
  window(kind: string): Promise<HostWindow>;
  /** Questions that were asked. `answer` decides on the next ones, which with null stand there until they are over. */
  readonly questions: MessageQuestion[];
  /** The windows whose questions came to the front. */
  readonly raised: HostWindow[];
  answer: number | null;
  /** What the next file dialog gives. */
  file: string | null;
  control(method: 'GET' | 'POST', path: string, body?: unknown): Promise<{ status: number; value: unknown }>;
}

export interface Desk {
  readonly folder: string;
  start(...targets: string[]): Promise<StartedApplication>;
  close(): Promise<void>;
}

/** Windows on a busy machine take their time. */
const PATIENCE_MS = 60_000;

export interface DeskOptions extends Pick<ApplicationOptions, 'models'> {
  /** More switches for the browser. */
  switches?: string[];
  /** What happens to each window before the main process gets hold of it. */
  opened?(window: HostWindow): Promise<void>;
}

export async function createDesk({ models, switches = [], opened }: DeskOptions = {}): Promise<Desk> {
  const folder = mkdtempSync(join(tmpdir(), 'desk-'));
  // A copy, since somebody may build again meanwhile.
  const built = join(folder, 'built');
  cpSync(defaultOutput, built, { recursive: true });
  const folders = {
    ...applicationFolders({ userData: join(folder, 'user'), built }),
    home: folder,
    documents: folder,
  };
  const socket = join(folder, 'control.sock');
  const running = new Set<Application>();

  async function start(...targets: string[]): Promise<StartedApplication> {
    const windows: StartedApplication['windows'] = [];
    const chooseFile = async () => started.file;
    const dialogs: Dialogs = {
      openFile: chooseFile,
      openFolder: chooseFile,
      saveFile: chooseFile,
      async ask(question) {
        started.questions.push(question);
        if (started.answer !== null) return started.answer;
        await question.over;
        return question.cancel;
      },
      raise: (owner) => void started.raised.push(owner),
    };
    const host = await createChromiumHost({
      ...{ program: findChromium()!, folder: folders.browser, dialogs },
      headless: true,
      switches: [...browserArguments, ...switches],
    });
    const { openWindow } = host;
    host.openWindow = async (kind, options) => {
      const window = await openWindow(kind, options);
      windows.push({ kind, window });
      await opened?.(window);
      return window;
    };
    const started: Omit<StartedApplication, 'application'> = {
      windows,
      questions: [],
      raised: [],
      answer: 0,
      file: null,
      async window(kind) {
        const isThere = (entry: (typeof windows)[number]) => entry.kind === kind && !entry.window.isClosed;
        for (const end = Date.now() + PATIENCE_MS; Date.now() < end; ) {
          const found = windows.findLast(isThere)?.window;
          const isLoaded = `document.readyState === 'complete' && location.hostname !== 'localhost'`;
          if (found && (await found.evaluate(isLoaded).catch(() => false))) return found;
          await new Promise((next) => setTimeout(next, 50));
        }
        throw new Error(`No ${kind} window`);
      },
      control: (method, path, body) =>
        new Promise((resolve, reject) => {
          request({ socketPath: socket, path, method }, async (answer) => {
            resolve({ status: answer.statusCode!, value: await json(answer) });
          })
            .on('error', reject)
            .end(typeof body === 'string' ? body : body && JSON.stringify(body));
        }),
    };
    const application = await startApplication({
      ...{ host, folders, socket },
      start: { arguments: targets, folder },
      service: { cache: join(folder, 'cache') },
      models,
    });
    running.add(application);
    void application.ended.then(() => running.delete(application));
    return Object.assign(started, { application });
  }

  return {
    folder,
    start,
    async close() {
      for (const application of running) {
        void application.quit();
        await application.ended;
      }
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** Writes the selected clip's place, as a person does. */
export const moveTo = (window: HostWindow, x: number) =>
  window.evaluate(`(() => {
    document.querySelector('[data-group="basic"]').click();
    const field = document.getElementById('x');
    field.focus();
    field.value = '${x}';
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
    field.blur();
  })()`);
