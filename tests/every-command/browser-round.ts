/** Commands in the web editor. Its tab crashes, and what the browser kept and the saved file have to hold the project. */
import { copyFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright';
import { translate } from '#core/language/i18n.ts';
import {
  backedUp,
  before,
  chooseFolder,
  contentOf,
  crash,
  savedFile,
  writeFolder,
} from '../support/browser-disk.ts';
import { answer, type EditorSite, says } from '../support/editor.ts';
import { exportedFrame } from '../support/exported-frame.ts';
import { showAnotherTab } from '../support/real-tabs.ts';
import type { Command } from './command.ts';
import { demandSame, followErrors, type Tool } from './content.ts';
import { chooseFiles } from './imports.ts';
import { findCommands } from './page-commands.ts';
import { dockPanels } from './person.ts';
import { demandShown, goToFrame, pixelsOf } from './pictures.ts';
import type { Outcome, Round, Work } from './round.ts';
import { followSteps, goToEnd, hasImported, keepsHistory } from './undoing.ts';

/** The editor calls its commands by their English names. */
const started = async (page: Page) => {
  await page.waitForURL('**/en/edit/**');
  await page.getByText('Import assets, then drag them onto the timeline.').waitFor();
};

/** Few pixels, since they are drawn without a GPU. */
const VIEW = { viewport: { width: 1440, height: 1200 }, deviceScaleFactor: 0.3 };

/** Opens a package in a browser of its own, and gives what the web editor saves of it. */
export async function savedInBrowser(editor: EditorSite, file: string): Promise<object> {
  const context = await editor.newContext({ locale: 'en-US', ...VIEW });
  try {
    const page = await editor.open({ before, started }, context);
    await page.setInputFiles('#load', file);
    const said = await page.waitForFunction(() => {
      const words = document.getElementById('status')!.textContent;
      return /^Opened|n.t |failed|error|damaged|need/i.test(words) && words;
    });
    const words = String(await said.jsonValue());
    if (!words.startsWith('Opened')) throw new Error(`the web editor does not open its copy: ${words}`);
    return (await contentOf(page)).content;
  } finally {
    await context.close();
  }
}

const FRAMES = [6, 27, 51];

async function kept(page: Page) {
  const { content, name } = await contentOf(page);
  const pictures: Buffer[] = [];
  for (const frame of FRAMES) {
    await goToFrame(page, frame);
    const picture = await exportedFrame(page);
    await demandShown(page, pixelsOf(picture));
    pictures.push(picture);
  }
  return { content, name, pictures };
}

type Kept = Awaited<ReturnType<typeof kept>>;

function demandSameWork(what: string, one: Kept, other: Kept): void {
  demandSame(`${what}, the project is another`, one.content, other.content);
  const different = FRAMES.filter((_, index) => !one.pictures[index]!.equals(other.pictures[index]!));
  if (different.length) throw new Error(`${what}, frame ${different.join(', ')} looks otherwise`);
}

async function openFile(page: Page, name: string): Promise<void> {
  await page.evaluate((chosen) => Object.assign(window, { chosen }), name);
  await page.keyboard.press('Control+o');
  await answer(page, 'Open');
  await says(page, 'Opened');
}

/** The last command may have been to save. */
const hasSaved = (page: Page) =>
  page.locator('#status', { hasText: 'Saving…' }).waitFor({ state: 'detached' });

/** The page of another language takes the work over, and this one's again: automatic names are in the page's language. */
async function changeLanguages(page: Page): Promise<void> {
  for (const language of ['ja', 'en']) {
    await page.locator(`[data-language=${language}]`).evaluate((link: HTMLElement) => link.click());
    await page.waitForURL(`**/${language}/edit/**`);
    await says(page, translate('언어를 바꿨습니다. 작업은 그대로 유지됩니다.', [], language));
  }
}

const FOLDER = 'Project';

async function openFolder(page: Page, { isReplacing = false } = {}): Promise<void> {
  await chooseFolder(page, FOLDER);
  await page.keyboard.press('Control+o');
  if (isReplacing) await answer(page, 'Open');
  await page.getByRole('button', { name: 'Connect project' }).click();
  await says(page, 'Opened the folder project');
}

/** Saves the project, and returns what it has unless another one was opened since, which is a file. */
async function savedIntoFolder(page: Page): Promise<Kept | false> {
  // A preview that gets ready meanwhile takes the place of the message.
  await page.evaluate(() => {
    const said: (string | null)[] = [];
    const line = document.querySelector('#status')!;
    new MutationObserver(() => said.push(line.textContent)).observe(line, { childList: true });
    Object.assign(window, { said });
  });
  await page.keyboard.press('Control+s');
  const message = await page.waitForFunction(
    () => (Reflect.get(window, 'said') as string[]).find((text) => text.startsWith('Saved to')),
    null,
    { timeout: 100_000 },
  );
  return `${await message.jsonValue()}`.includes('project.vimbrel') && kept(page);
}

async function openPackage(page: Page, file: string): Promise<void> {
  await page.setInputFiles('#load', file);
  await says(page, 'Opened');
}

/** Copies all clips of a film, which can then be pasted into another one. */
async function copyFilm(page: Page, file: string): Promise<void> {
  await openPackage(page, file);
  await page.locator('.layer-range').evaluateAll((clips) => {
    for (const clip of clips) clip.dispatchEvent(new MouseEvent('click', { bubbles: true, ctrlKey: true }));
  });
  await page.keyboard.press('Control+c');
  await says(page, 'Copied');
}

/** Whatever still runs goes on behind another tab for a while, where a page gets no frames. */
async function lookElsewhere(page: Page): Promise<void> {
  const other = await showAnotherTab(page);
  await other.waitForTimeout(1500);
  await other.close();
  await page.bringToFront();
}

/** How many commands come between two visits to another editor. */
const VISITS = 5;

/** Another film in a tab of its own, whose editor tidies up what the browser keeps for both, and leaves unsaved work there. */
async function editElsewhere(page: Page, open: () => Promise<Page>, film: string): Promise<void> {
  const other = await open();
  await openPackage(other, film);
  await other.keyboard.press('m');
  await backedUp(other);
  await other.close();
  await page.bringToFront();
}

interface WebEditor {
  editor: EditorSite;
  imports: string;
  tool: Tool;
  /** Another tab is in front for a while after each command, at times with an editor. */
  isLeft: boolean;
}

export async function playInBrowser(
  { editor, imports, tool, isLeft }: WebEditor,
  { from, file, ending }: Round,
  work: Work,
): Promise<Outcome> {
  const commands: Command[] = [];
  const isFolder = statSync(from).isDirectory();
  const context = await editor.newContext({ locale: 'en-US', ...VIEW });
  const open = () => editor.open({ before, started }, context);
  let page = await open();
  let demandSense = followErrors(page);
  try {
    page.on('filechooser', (chooser) => void chooseFiles(chooser, imports).catch(() => {}));
    if (isFolder) {
      await writeFolder(page, from, FOLDER);
      await openFolder(page);
    } else {
      const named = join(dirname(file), 'Project.vbrv');
      copyFileSync(from, named);
      const isPasted = ending === 'hurried';
      if (isPasted) await copyFilm(page, join(imports, 'film.vbrv'));
      await openPackage(page, named);
      if (isPasted) await page.keyboard.press('Control+v');
    }
    await page.evaluate(findCommands);
    const document = async () => {
      await hasSaved(page);
      return (await contentOf(page)).content;
    };
    const follow = () => followSteps(page, { document, shown: document });
    let demandUndone = ending === 'undone' && (await follow());
    const windows = { page, pages: () => context.pages(), imports };
    for await (const command of work(windows, null)) {
      commands.push(command);
      if (isLeft && commands.length % VISITS) await lookElsewhere(page);
      else if (isLeft) await editElsewhere(page, open, join(imports, 'film.vbrv'));
      await demandSense();
      if (!demandUndone) continue;
      await dockPanels(windows);
      // It takes the place of the open one, with a history of its own, unless a question before that was answered with no.
      const isOther =
        command.some(({ way }) => way === 'drop project') &&
        (await page
          .waitForFunction(() => /^(• )?film /.test(globalThis.document.title), null, { timeout: 100_000 })
          .catch(() => null));
      if (isOther) demandUndone = await follow();
      else await demandUndone();
    }
    await dockPanels(windows);
    await page.keyboard.press('Escape');
    await hasImported(page);
    await hasSaved(page);
    const inFolder = isFolder && (await savedIntoFolder(page));
    let last = ending === 'rewound' && (await kept(page));
    if (last) await goToEnd(page, 'undo');
    // Only what isn't saved is restored, and it may have been saved right there.
    if (!(last && (await page.title()).startsWith('• '))) {
      await page.keyboard.press('m');
      last = false;
    }
    const left = await kept(page);
    async function demandRedone(what: string): Promise<void> {
      if (!last || !(await keepsHistory(page))) return;
      await goToEnd(page, 'redo');
      demandSameWork(`${what} and everything redone`, last, await kept(page));
      await goToEnd(page, 'undo');
      // Each copy is saved over the one before, which is opened later.
      demandSameWork(`${what}, redone and undone`, left, await kept(page));
    }
    writeFileSync(file, await savedFile(page, left.name));
    const { ok, errors } = await tool('validate', file);
    if (!ok) throw new Error(`the application does not open it: ${JSON.stringify(errors)}`);
    await backedUp(page);
    await crash(page);
    page = await open();
    demandSense = followErrors(page);
    await page.click('#restoreYes');
    await says(page, 'backup');
    demandSameWork('restored', left, await kept(page));
    await demandRedone('restored');
    if (inFolder) await openFolder(page, { isReplacing: true });
    else await openFile(page, left.name);
    demandSameWork('opened again', inFolder || left, await kept(page));
    if (!inFolder) await demandRedone('opened again');
    await changeLanguages(page);
    demandSameWork('after changes of language', inFolder || left, await kept(page));
    await demandSense();
    return { commands, fault: '' };
  } catch (error) {
    // A mistake of this program, and none of the editor.
    if (error instanceof TypeError) throw error;
    const said = await page.textContent('#status', { timeout: 1000 }).catch(() => 'nothing');
    return { commands, fault: `${(error as Error).message.slice(0, 600)} The editor says: ${said}` };
  } finally {
    await context.close();
  }
}
