/** Commands, then the project is closed, opened again and compared. */
import { cpSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs';
import { dirname, join, parse } from 'node:path';
import type { Page } from 'playwright';
import { vi } from 'vitest';
import type { StoredProject } from '#core/files/package.ts';
import { packedContent } from '../support/browser-disk.ts';
import type { builtApplication, MainProcess } from '../support/main-process.ts';
import { type AgentSeat, repeatTold, tellAnyCommand } from './agent.ts';
import type { Command, Step } from './command.ts';
import {
  type Content,
  contentOf,
  demandFilmShown,
  demandSame,
  demandSameFilm,
  demandSamePictures,
  exportedSound,
  followErrors,
  isSoonExported,
  savedDocument,
  shownContent,
  withoutDrawn,
  withoutReturned,
} from './content.ts';
import { chooseFiles } from './imports.ts';
import { findCommands } from './page-commands.ts';
import {
  type Chooser,
  decideConflicts,
  dockPanels,
  lookAround,
  repeatCommand,
  useAnyCommand,
  type Windows,
} from './person.ts';
import { followSteps, goToEnd, hasImported, keepsHistory, press } from './undoing.ts';

/** Few pixels, since they are drawn without a GPU. */
const WINDOW = { width: 1440, height: 1200, deviceScaleFactor: 0.3, mobile: false };
const COMPLAINT = /damaged|lost|missing|n.t |failed|not found/i;

async function complaintOf(page: Page): Promise<string> {
  const words = (await page.textContent('#status'))!;
  return COMPLAINT.test(words) ? words : '';
}

export interface Workplace {
  application: ReturnType<typeof builtApplication>;
  /** A folder of files to import. */
  imports: string;
  /** Opens a package in the web editor, and gives what that saves of it. */
  savedInBrowser(file: string): Promise<object>;
  play(round: Round, work: Work): Promise<Outcome>;
  /** How the name of what comes of a project ends: a folder has no ending, and the web editor gives packages. */
  typeAfter(project: string): string;
}

export interface Round {
  /** The package or folder to begin with. It stays as it is. */
  from: string;
  /** Where the project is copied to. */
  file: string;
  ending: Ending;
}

export type Ending =
  /** With undoing, a copy and the web editor, which would take too long each time. */
  | 'thorough'
  /**
   * Right after the last command, whatever still has to be saved. In the web editor, where nothing is saved by itself, with clips
   * that were copied out of another film.
   */
  | 'hurried'
  /** The same, once the package has got another name, for which it opens anew. */
  | 'renamed'
  /** The same, once the package has moved into a folder for agents. */
  | 'prepared'
  /** The main process is killed once everything is saved. */
  | 'killed'
  /** The page crashes right after the last command, and comes back by itself. Then the main process is killed. */
  | 'crashed'
  /** Each of a few commands is undone and redone right after it: nothing may be left of it. */
  | 'undone'
  /** All is undone before closing, and redone once the project is open again. */
  | 'rewound'
  | 'quiet';

export interface Outcome {
  commands: Command[];
  /** What is wrong, or nothing. */
  fault: string;
}

/** Gives each command once it is done. Where an agent has no seat, all are a person's. */
export type Work = (project: Windows, seat: AgentSeat | null) => AsyncIterable<Command>;

/** What has to be there again. A hurried person has only seen the editor. */
interface Left extends Partial<Omit<Content, 'editor'>>, Pick<Content, 'editor'> {
  /** What the editor complained of when the project was opened, before any command. */
  complaint: string;
  /** The first state in the history, and the exported sound if that is short: of a thorough round. */
  first?: StoredProject;
  sound?: string | false;
  /** What was there before all was undone. */
  last?: Content;
}

interface Player extends Chooser {
  /** Looks at everything before the first command, when no run has noted what there is. */
  isFirst: boolean;
  /** Takes each command once it is done, and what the editor has said. */
  trace(command: Command, said: string): void;
}

/** Lets two work at once, and waits for both, also when one of them fails. */
async function together(...works: Promise<void>[]): Promise<void> {
  const failed = (await Promise.allSettled(works)).find(({ status }) => status === 'rejected');
  if (failed) throw (failed as PromiseRejectedResult).reason;
}

/** New commands, of which some are an agent's, and some what both do at the same time. */
export const anyCommands = (count: number, { isFirst, trace, ...chooser }: Player): Work =>
  async function* (project, seat) {
    const { random } = chooser;
    if (isFirst) await lookAround(project, chooser.coverage);
    for (let used = 0; used < count; used++) {
      const hasAgent = seat && random.chance(0.25);
      const hasPerson = !hasAgent || random.chance(0.4);
      const told: Step[] = [];
      const done: Step[] = [];
      const command = () => [...told, ...done];
      try {
        await together(
          ...(hasAgent ? [tellAnyCommand(seat, chooser, told)] : []),
          ...(hasPerson ? [useAnyCommand(project, chooser, done)] : []),
        );
        trace(command(), (await project.page.textContent('#status'))!);
      } finally {
        // Also one that fails belongs to the way there.
        yield command();
      }
    }
  };

export const theseCommands = (commands: readonly Command[]): Work =>
  async function* (project, seat) {
    for (const command of commands) {
      const told = command.filter(({ way }) => way === 'tell');
      const done = command.slice(told.length);
      await together(
        ...told.map((step) => repeatTold(seat!, step)),
        ...(done.length ? [repeatCommand(project, done)] : []),
      );
      yield command;
    }
  };

export async function playRound(workplace: Workplace, round: Round, work: Work): Promise<Outcome> {
  const commands: Command[] = [];
  // Not beside the project: what lies there could be meant by an agent, too.
  const written = join(workplace.application.folder, 'written');
  const copy = join(written, 'Copy.vbrv');
  mkdirSync(written);
  cpSync(round.from, round.file, { recursive: true });
  // Nothing but the file itself may be needed, and a round that is repeated begins with the same settings.
  for (const kept of ['cache', 'user/browser/Default/Local Storage']) {
    rmSync(join(workplace.application.folder, kept), { recursive: true, force: true });
  }
  try {
    const before = await edit(workplace, round, { work, commands, copy });
    await reopen(workplace, round, { before, copy });
    if (round.ending === 'thorough') {
      demandSame(
        'the web editor saves its copy otherwise',
        withoutDrawn(packedContent(readFileSync(copy))),
        withoutDrawn(await workplace.savedInBrowser(copy)),
      );
    }
    return { commands, fault: '' };
  } catch (error) {
    // A mistake of this program, and none of the editor.
    if (error instanceof TypeError) throw error;
    return { commands, fault: (error as Error).message.replace(/\s+/g, ' ').slice(0, 600) };
  } finally {
    rmSync(written, { recursive: true, force: true });
  }
}

/** Opens a project, and closes it as a person does, if it isn't killed. What fails takes the application along. */
async function withProject<Result>(
  start: Workplace['application']['start'],
  file: string,
  use: (project: MainProcess) => Promise<Result>,
  isKilled = false,
): Promise<Result> {
  const project = await start(file);
  try {
    const { page } = project;
    const view = await page.context().newCDPSession(page);
    await view.send('Emulation.setDeviceMetricsOverride', WINDOW);
    const result = await use(project);
    await (isKilled ? project.signal('SIGKILL') : project.quit());
    return result;
  } catch (error) {
    await project.signal('SIGKILL');
    throw error;
  }
}

const OTHER_NAME = 'Renamed';

async function rename(page: Page): Promise<void> {
  await page.click('#projectName');
  await page.keyboard.insertText(OTHER_NAME);
  await page.keyboard.press('Enter');
}

/** The application asks where, and its first proposal is a new folder. */
async function prepareWorkspace(page: Page, pages: () => Page[]): Promise<void> {
  await press(page, 'agentModeToggle');
  const question = await vi.waitUntil(() => pages().find((other) => other.url().includes('/dialog/')), {
    timeout: 60_000,
  });
  await question.click('button.main');
}

/** Right after the last edit, as soon as nothing is being imported. The project opens anew in another place. */
async function move(page: Page, begin: () => Promise<void>): Promise<void> {
  await hasImported(page);
  const closed = page.waitForEvent('close');
  await begin();
  await closed.catch(async () => {
    throw new Error(`it can't be moved: ${await page.textContent('#status')}`);
  });
}

const CRASHED = 'after a crash of its page the editor holds something else';

/** Waits until the page is back, and has what is demanded. */
async function crash(page: Page, demandBack: () => Promise<void>): Promise<void> {
  const view = await page.context().newCDPSession(page);
  const gone = page.waitForEvent('crash');
  view.send('Page.crash').catch(() => {});
  await gone;
  await vi.waitFor(demandBack, { timeout: 120_000, interval: 500 });
}

async function edit(
  { application: { start, tool }, imports }: Workplace,
  { file, ending }: Round,
  { work, commands, copy }: { work: Work; commands: Command[]; copy: string },
): Promise<Left> {
  async function use(project: MainProcess): Promise<Left> {
    const { page } = project;
    const demandSense = followErrors(page);
    let chosen = Promise.resolve();
    page.on('filechooser', (chooser) => {
      chosen = chooseFiles(chooser, imports).catch(() => {});
    });
    const complaint = await complaintOf(page);
    await page.evaluate(findCommands);
    const media = statSync(file).isDirectory() ? join(file, 'media') : undefined;
    const saved = () => savedDocument(tool, file);
    const shown = () => shownContent(tool);
    const demandUndone = ending === 'undone' && (await followSteps(page, { document: saved, shown }));
    const seat = { tool, imports, output: join(dirname(copy), 'agent'), media };
    const windows = { page, pages: project.pages, imports };
    for await (const command of work(windows, seat)) {
      commands.push(command);
      await demandSense();
      if (!demandUndone) continue;
      await decideConflicts(page, tool);
      // Until then nobody sees that the editor imports something.
      await chosen;
      await dockPanels(windows);
      await demandFilmShown(tool, page);
      await demandUndone();
      await demandFilmShown(tool, page);
    }
    await dockPanels(windows);
    await decideConflicts(page, tool);
    // A marker: with its next edit the editor writes out what agents have left short.
    await page.keyboard.press('m');
    if (['hurried', 'renamed', 'prepared', 'crashed'].includes(ending)) {
      const left = { complaint, editor: await shown() };
      if (ending === 'crashed')
        await crash(page, async () => demandSame(CRASHED, left.editor, await shown()));
      if (ending === 'renamed' && !media) await move(page, () => rename(page));
      if (ending === 'prepared' && !media) await move(page, () => prepareWorkspace(page, project.pages));
      return left;
    }
    const content = { complaint, ...(await contentOf(tool, file, page)) };
    if (ending === 'rewound') {
      await goToEnd(page, 'undo');
      return { complaint, ...(await contentOf(tool, file, page)), last: content };
    }
    if (ending !== 'thorough') return content;
    const first = await thereAndBack(page, saved, {
      when: 'before closing',
      before: content.document,
      steps: 'all',
    });
    const isShort = isSoonExported(content.document);
    if (isShort) await demandSameFilm(tool, content);
    const sound = isShort && (await exportedSound(tool));
    const { error } = await tool('project', 'export', copy);
    if (error) throw new Error(`no copy can be saved: ${error}`);
    return { ...content, sound, first };
  }
  const left = await withProject(start, file, use, ending === 'killed' || ending === 'crashed');
  // What comes next looks for it under its old name.
  if (existsSync(file)) return left;
  const { dir, name, base } = parse(file);
  const workspace = join(dir, name);
  renameSync(ending === 'prepared' ? join(workspace, base) : join(dir, `${OTHER_NAME}.vbrv`), file);
  rmSync(workspace, { recursive: true, force: true });
  return left;
}

async function reopen(
  { application: { start, tool } }: Workplace,
  { file, ending }: Round,
  { before, copy }: { before: Left; copy: string },
): Promise<void> {
  const validity = await tool('validate', file);
  // The document of a folder stays as it is, also when other programs move its files.
  const isMoved = ({ code, path }: { code: string; path: string }) =>
    code === 'MEDIA_INVALID' && statSync(file).isDirectory() && !existsSync(join(file, path));
  const errors = validity.errors?.filter((error: Parameters<typeof isMoved>[0]) => !isMoved(error)) ?? [];
  const ok = validity.ok || (validity.errors?.length && !errors.length);
  const note = ok ? ' (vimbrel validate finds nothing wrong)' : '';
  const startOrTell = (target: string) =>
    start(target).catch((error) => {
      throw new Error(error.message + note);
    });
  await withProject(startOrTell, file, async ({ page }) => {
    if (!ok) throw new Error(`it opens, but vimbrel validate says: ${JSON.stringify(errors)}`);
    const words = await complaintOf(page);
    if (words && words !== before.complaint) throw new Error(`opened again, it says: ${words}`);
    await page.evaluate(findCommands);
    const after = await contentOf(tool, file, page);
    demandSame('opened again, the editor holds something else', before.editor, after.editor);
    // The browser writes them when it has time.
    if (before.settings && ending !== 'killed') {
      demandSame('opened again, the editor has other settings', before.settings, after.settings);
    }
    if (before.pictures) demandSamePictures(before.pictures, after.pictures);
    const hasHistory = await keepsHistory(page);
    if (before.last) {
      if (!hasHistory) return;
      await goToEnd(page, 'redo');
      const { document, pictures } = await contentOf(tool, file, page);
      const last = before.last.document;
      demandSame(
        'opened again, everything redone, the document differs',
        last,
        withoutReturned(last, document),
      );
      demandSamePictures(before.last.pictures, pictures);
      return;
    }
    const sound = before.sound && (await exportedSound(tool));
    if (sound !== before.sound)
      throw new Error(`opened again, it sounds otherwise: ${before.sound} → ${sound}`);
    const first = await thereAndBack(page, () => savedDocument(tool, file), {
      when: 'opened again',
      before: before.document ?? after.document,
      // One step makes the editor write the document anew, too.
      steps: ending === 'thorough' ? 'all' : 'one',
    });
    if (ending !== 'thorough') return;
    if (hasHistory)
      demandSame(
        'opened again, everything undone, the document differs',
        before.first,
        withoutReturned(before.first, first),
      );
    const { error } = await tool('open', copy);
    if (error) throw new Error(`its copy does not open: ${error}`);
  });
}

/** Undoes the last step or all that there are, and redoes them. Gives what was there between. */
async function thereAndBack(
  page: Page,
  saved: () => Promise<StoredProject>,
  { when, before, steps }: { when: string; before: StoredProject; steps: 'one' | 'all' },
): Promise<StoredProject> {
  async function go(id: 'undo' | 'redo'): Promise<StoredProject> {
    await (steps === 'one' ? press(page, id) : goToEnd(page, id));
    return saved();
  }
  const first = await go('undo');
  const redone = await go('redo');
  const now = when === 'opened again' ? withoutReturned(before, redone) : redone;
  demandSame(`${when}, undone and redone, the document differs`, before, now);
  return first;
}
