/** Uses the editor as a person does: by mouse and keyboard, on what the page shows. */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import type { RandomSource } from '#core/document/testing.ts';
import { dropFiles, type Point } from '../support/drop-files.ts';
import type { MainProcess } from '../support/main-process.ts';
import { type Command, inWords, kindOf, type Step, type Way } from './command.ts';
import type { Tool } from './content.ts';
import type { Coverage } from './coverage.ts';
import type { Choice } from './page-commands.ts';

/** The editor with its project on screen, and all windows that are open. */
export interface Windows extends Pick<MainProcess, 'page' | 'pages'> {
  /** A folder of files that a person has on the disk. */
  imports: string;
}

export interface Chooser {
  random: RandomSource;
  coverage: Coverage;
  /** The part of the page whose commands are tried most often. */
  mostly?: string | undefined;
}

/** In pixels. */
const WAYS: Partial<Record<Way, readonly [number, number]>> = {
  drag: [45, 12],
  'drag back': [-45, -12],
  'drag down': [8, 50],
  'drag up': [8, -50],
  'drag far': [260, 12],
  'drag far back': [-260, -12],
  'drag far down': [8, 180],
  'drag far up': [8, -180],
  'drag slowly': [60, 30],
  'drag with Alt': [45, 12],
  'drag with Shift': [45, 12],
  'drag with Escape': [45, 12],
};

/** The names of the files that are dropped. */
const DROPPED: Partial<Record<Way, RegExp>> = {
  'drop film': /^film\.mp4$/,
  'drop files': /(?<!\.vbrv)$/,
  'drop project': /\.vbrv$/,
};

const KEYS = [
  ...[
    'Delete',
    'Shift+Delete',
    'Control+c',
    'Control+x',
    'Control+v',
    'Control+d',
    'Control+a',
    'Control+g',
    'Control+Shift+g',
    'Control+z',
    'Control+Shift+z',
    'Control+s',
    'Backspace',
    'Enter',
    'Escape',
  ],
  // What is done next is done while the film plays.
  'Space',
  ...['ArrowLeft', 'Shift+ArrowRight', 'm', 'i', 'o', '[', ']', ',', '.'],
].map((name): Step => ({ way: 'press', on: 'key', name, general: name }));

/** The most further steps with mouse and keyboard: into menus and dialogs, and with the same thing. */
const BY_HAND = 6;
/** The most further controls that are used in the same part of the page, in groups that the page handles at once. */
const FURTHER: Record<string, number> = { settings: 40, library: 12, timeline: 12, stage: 8 };
const AT_ONCE = 4;
const AT_ONCE_WAYS: readonly Way[] = ['click', 'choose', 'raise', 'highest', 'lowest', 'fill'];

async function list(page: Page, choice: Choice): Promise<Step[]> {
  const steps = await page.evaluate((wanted) => window.commands.list(wanted), choice);
  return choice === 'any' ? [...steps, ...KEYS] : steps;
}

/** Panels have a document without an address when they stand in windows of their own. */
const panelWindows = ({ page, pages }: Windows) =>
  pages().filter((other) => other !== page && other.url() === 'about:blank');

/** The window that a panel stands in by itself, or the editor's. */
async function windowCalled(windows: Windows, panel: string): Promise<Page> {
  for (const other of panel ? panelWindows(windows) : []) {
    if ((await other.evaluate(() => window.name)) === panel) return other;
  }
  return windows.page;
}

/** Puts all panels back in their places. */
export async function dockPanels(windows: Windows): Promise<void> {
  for (const panel of panelWindows(windows)) await panel.close();
}

/** False when something else lies over it. */
async function press(windows: Windows, { way, on, name }: Step, index: number): Promise<boolean> {
  const { imports } = windows;
  if (way === 'press') {
    const panel = await windows.page.evaluate(() => window.commands.focusSelected());
    await (await windowCalled(windows, panel)).keyboard.press(name);
    await wait(120);
    return true;
  }
  const place = await windows.page.evaluate((which) => window.commands.place(which), index);
  if (!place) return false;
  const page = await windowCalled(windows, place.panel);
  const { mouse, keyboard } = page;
  const { x, y } = place;
  if (way === 'choose') return true;
  const pull = WAYS[way];
  if (pull) {
    const held = ['Alt', 'Shift'].find((key) => way.endsWith(key));
    if (held) await keyboard.down(held);
    await mouse.move(x, y);
    await mouse.down();
    await mouse.move(x + pull[0], y + pull[1], { steps: 4 });
    if (way === 'drag slowly') await wait(1200);
    if (way === 'drag with Escape') await keyboard.press('Escape');
    await mouse.up();
    if (held) await keyboard.up(held);
  } else if (way in DROPPED) {
    const names = readdirSync(imports).filter((name) => DROPPED[way]!.test(name));
    await dropFiles(
      page,
      place,
      names.map((name) => join(imports, name)),
    );
  } else if (way === 'drop' || way === 'drop first' || way === 'drop on stage') {
    // No mouse of a test leaves its window.
    if (place.panel) return false;
    await dropAsset(page, place, way, /audio/.test(on) ? 'audio' : 'media');
  } else {
    if (way === 'control-click') await keyboard.down('Control');
    const button = way === 'right-click' ? 'right' : 'left';
    await mouse.click(x, y, { button, clickCount: way === 'double-click' ? 2 : 1 });
    if (way === 'control-click') await keyboard.up('Control');
  }
  if (way === 'raise') await keyboard.press('ArrowUp');
  if (way === 'highest' || way === 'lowest') await setFarthest(page, way);
  if (way === 'fill') await write(page, 'Name');
  if (way.startsWith('begin')) await write(page, '7');
  if (way === 'begin and give up') await keyboard.press('Escape');
  if (way === 'type') await typeLines(page);
  await wait(120);
  return true;
}

/** Where an asset is dropped: behind all clips of the first track, on its first one, or on the stage. */
async function dropPoint(page: Page, way: Way, kind: string): Promise<Point | null> {
  if (way === 'drop on stage') {
    const stage = (await page.locator('#stage').boundingBox())!;
    return { x: stage.x + stage.width / 2, y: stage.y + stage.height / 2 };
  }
  const [track] = await page.locator(`.timeline-section.${kind} .timeline-track[data-track-id]`).all();
  const row = await track?.boundingBox();
  if (!row) return null;
  const right = await page.evaluate(() => innerWidth);
  const names = (await page.locator('#namesDivider').boundingBox())!;
  const x =
    way === 'drop first'
      ? Math.max(row.x, names.x + names.width) + 12
      : Math.min(row.x + row.width, right) - 60;
  return { x, y: row.y + row.height / 2 };
}

async function dropAsset(page: Page, from: Point, way: Way, kind: string): Promise<void> {
  const to = await dropPoint(page, way, kind);
  if (!to) return;
  const { mouse } = page;
  await mouse.move(from.x, from.y);
  await mouse.down();
  await mouse.move(from.x + 12, from.y + 12, { steps: 3 });
  await mouse.move(to.x, to.y, { steps: 4 });
  await wait(400);
  await mouse.up();
}

async function write({ keyboard }: Page, text: string): Promise<void> {
  await keyboard.press('Control+a');
  await keyboard.insertText(text);
}

/** What is pressed next changes the last word. */
async function typeLines({ keyboard }: Page): Promise<void> {
  await keyboard.press('ArrowRight');
  await keyboard.insertText('One 👩‍🚀 two');
  await keyboard.press('Control+b');
  await keyboard.press('Enter');
  await keyboard.insertText('three 4');
  await keyboard.press('Control+Shift+ArrowLeft');
}

/** Many fields tell their limits. The others take what is typed as far as they can. */
async function setFarthest(page: Page, way: 'highest' | 'lowest'): Promise<void> {
  const { type, min, max } = await page.evaluate(() => {
    const field = document.activeElement as HTMLInputElement;
    return { type: field.type, min: field.min, max: field.max };
  });
  if (type === 'range') await page.keyboard.press(way === 'highest' ? 'End' : 'Home');
  else {
    await write(page, way === 'highest' ? max || '99999' : min || '-99999');
    await page.keyboard.press('Enter');
  }
}

/** Ends what a command has begun: names are typed, questions answered, other windows closed. */
async function finish(windows: Windows): Promise<void> {
  const { page, pages } = windows;
  for (let tries = 0; tries < 6; tries++) {
    await wait(tries ? 250 : 50);
    const panels = panelWindows(windows);
    for (const window of pages().filter((other) => other !== page && !panels.includes(other))) {
      const isQuestion = window.url().includes('/dialog/');
      const answered = isQuestion
        ? window.locator('button.main:enabled').click({ timeout: 2000 })
        : window.close();
      // It may have closed by itself.
      await answered.catch(() => {});
    }
    const left = await page.evaluate((hasTried) => window.commands.answer(hasTried), tries > 2);
    if (!left) return;
    const own = await windowCalled(windows, left.panel);
    if (left.todo === 'leave') await own.keyboard.press('Escape');
    if (left.todo === 'type') {
      await write(own, `Name ${tries}`);
      await own.keyboard.press('Enter');
      await own.evaluate(() => (document.activeElement as HTMLElement | null)?.blur());
    }
  }
}

/** More than all clips of a long film. */
const MOST_CHOICES = 200;

/** Chooses for all that person and agent have changed at once, now one side and now the other. */
export async function decideConflicts(page: Page, tool: Tool): Promise<void> {
  const tray = page.locator('.conflict-tray');
  for (let choices = 0; (await tool('state', '--brief')).conflictPending; choices++) {
    if (choices === MOST_CHOICES) throw new Error('no choice ends the conflicts');
    // The page hears of them after the service.
    const isOpen = await tray.locator('.conflict-panel').isVisible();
    if (!isOpen) await tray.locator('.conflict-badge').click();
    await tray
      .locator('.conflict-card')
      .first()
      .getByRole('button')
      .nth(choices % 2)
      .click();
  }
}

const like = (steps: readonly Step[], one: Step) => steps.filter((step) => kindOf(step) === kindOf(one));

/** Does one of the steps that the page offers. Nothing when none of them is wanted. */
type Take = (choice: Choice, pick: (steps: readonly Step[]) => Step | undefined) => Promise<Step | null>;

/** A press on a clip goes to its beginning, where there is nothing to cut. */
async function maybeSeek(take: Take, random: RandomSource): Promise<void> {
  if (random.chance(0.3)) await take('time', random.pick);
}

/** Goes where a command was seen, as far as that is offered. */
async function follow(take: Take, goal: Command, random: RandomSource): Promise<void> {
  for (const wanted of goal) {
    if (choiceOf(wanted) === 'any') await maybeSeek(take, random);
    await take(choiceOf(wanted), (steps) => {
      const same = like(steps, wanted);
      return same.find(({ name }) => name === wanted.name && random.chance(0.8)) ?? random.pick(same);
    });
  }
}

/** Uses anything, with some clip or several. */
async function roam(take: Take, { random, coverage }: Chooser): Promise<void> {
  const selected = random.chance(0.9) && (await take('clip', (steps) => coverage.pick(steps)));
  // The settings of an effect are shown at once.
  const tabs = selected && /^effect/.test(selected.on) ? 0 : 2;
  for (let level = 0; level < tabs; level++) await take('tab', (steps) => coverage.pick(steps));
  const other = random.chance(0.3) && (await take('more clips', random.pick));
  // Several clips have a menu of their own.
  const ofSelected = ({ way, name }: Step) => !other || (way === 'right-click' && name === other.name);
  await maybeSeek(take, random);
  await take('any', (steps) => coverage.pick(steps.filter(ofSelected)));
}

/** Learns which settings each clip and effect has, without using any. */
export async function lookAround(windows: Windows, coverage: Coverage): Promise<void> {
  const { page } = windows;
  const clips = await list(page, 'clip');
  const looked = new Set<string>();
  for (const [index, clip] of clips.entries()) {
    // A long film repeats its clips.
    const kind = inWords([clip]);
    if (looked.has(kind)) continue;
    looked.add(kind);
    await list(page, 'clip');
    await press(windows, clip, index);
    const seen = new Set<string>();
    for (;;) {
      coverage.see(await list(page, 'any'), await page.evaluate(() => window.commands.chosen()));
      const tabs = /^effect/.test(clip.on) ? [] : await list(page, 'tab');
      const next = tabs.findIndex(({ general }) => / of /.test(general) && !seen.has(general));
      if (next < 0) break;
      seen.add(tabs[next]!.general);
      await press(windows, tabs[next]!, next);
    }
  }
}

/** Uses a command that was used little so far, and others beside it. `command` takes each step as it is done. */
export async function useAnyCommand(windows: Windows, chooser: Chooser, command: Step[]): Promise<void> {
  const { page } = windows;
  const { random, coverage, mostly } = chooser;
  const take: Take = async (choice, pick) => {
    const steps = await list(page, choice);
    const door = command.findLastIndex((one) => choiceOf(one) === 'any');
    const doors = choice === 'menu' || choice === 'dialog' ? command.slice(door) : [];
    coverage.see(steps, [...(await page.evaluate(() => window.commands.chosen())), ...doors]);
    const step = pick(steps);
    if (!step) return null;
    command.push(step);
    if (await press(windows, step, steps.indexOf(step))) coverage.used(step);
    return step;
  };

  if (random.chance(0.75)) await follow(take, coverage.goal(mostly), random);
  if (!command.length) await roam(take, chooser);
  const part = command.find((step) => choiceOf(step) === 'any')?.on ?? 'settings';
  const hasWords = () => command.some(({ on }) => on === 'words');
  const isNear = (step: Step) =>
    (step.on === part || step.on === 'pen' || step.on === 'words') &&
    !AT_ONCE_WAYS.includes(step.way) &&
    coverage.isNew(step) &&
    !like(command, step).length;
  async function goOn(): Promise<void> {
    for (let more = 0; more < BY_HAND; more++) {
      const open = await page.evaluate(() => window.commands.open());
      const offered = (steps: readonly Step[]) => coverage.pick(open ? steps : steps.filter(isNear));
      if (!(await take(open ?? 'any', offered))) break;
    }
  }
  await goOn();
  await useMore(page, coverage, { part: hasWords() ? 'settings' : part, command });
  // The last of them may have opened a dialog.
  await goOn();
  await finish(windows);
}

/** Uses more of a part's controls, with the same clip. */
async function useMore(
  page: Page,
  coverage: Coverage,
  { part, command }: { part: string; command: Step[] },
): Promise<void> {
  for (let used = 0; used < (FURTHER[part] ?? 0); used += AT_ONCE) {
    if (await page.evaluate(() => window.commands.open())) return;
    const steps = await list(page, 'any');
    coverage.see(steps, await page.evaluate(() => window.commands.chosen()));
    const near = steps.filter((step) => step.on === part && AT_ONCE_WAYS.includes(step.way));
    // One batch shows whether something else appears.
    if (used && !near.some(coverage.isNew)) return;
    const last: Step[] = [];
    while (last.length < AT_ONCE) {
      const step = coverage.pick(near);
      if (!step) return;
      coverage.used(step);
      last.push(step);
    }
    command.push(...last);
    await page.evaluate(
      (indexes) => window.commands.change(indexes),
      last.map((step) => steps.indexOf(step)),
    );
  }
}

function choiceOf({ way, on }: Step): Choice {
  if (way === 'control-click') return 'more clips';
  if (way === 'click' && /^(clip|effect) /.test(on)) return 'clip';
  return on === 'tab' || on === 'time' || on === 'menu' || on === 'dialog' ? on : 'any';
}

/** Does the same again, as far as the page still offers it. */
export async function repeatCommand(windows: Windows, command: Command): Promise<void> {
  const { page } = windows;
  for (const step of command) {
    const steps = await list(page, choiceOf(step));
    const index = steps.findIndex(
      ({ way, on, name }) => way === step.way && on === step.on && name === step.name,
    );
    if (index < 0) break;
    await press(windows, step, index);
  }
  await finish(windows);
}
