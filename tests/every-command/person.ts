/** Uses the editor as a person does: by mouse and keyboard, on what the page shows. */
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import type { RandomSource } from '#core/document/testing.ts';
import type { MainProcess } from '../support/main-process.ts';
import type { Command, Step, Way } from './command.ts';
import type { Coverage } from './coverage.ts';
import type { Choice } from './page-commands.ts';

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
};

const KEYS = [
  ...[
    'Delete',
    'Control+c',
    'Control+x',
    'Control+v',
    'Control+d',
    'Control+a',
    'Control+g',
    'Control+Shift+g',
    'Control+z',
    'Control+Shift+z',
  ],
  ...['ArrowLeft', 'Shift+ArrowRight', 'm', 'i', 'o', '[', ']', ',', '.'],
].map((name): Step => ({ way: 'press', on: 'key', name, general: name }));

/** Into a list of menus and dialogs no deeper than this. */
const DEEPEST = 4;
/** Further controls that are used in the same part of the page, in groups that the page handles at once. */
const FURTHER: Record<string, number> = { settings: 16, library: 4, timeline: 4, stage: 4 };
const AT_ONCE = 4;

async function list(page: Page, choice: Choice): Promise<Step[]> {
  const steps = await page.evaluate((wanted) => window.commands.list(wanted), choice);
  return choice === 'any' ? [...steps, ...KEYS] : steps;
}

/** False when something else lies over it. */
async function press(page: Page, { way, on, name }: Step, index: number): Promise<boolean> {
  if (way === 'press') {
    const selected = page.locator('.layer-range[aria-pressed=true]').first();
    if (await selected.isVisible()) await selected.focus();
    await page.keyboard.press(name);
    await wait(120);
    return true;
  }
  const place = await page.evaluate((which) => window.commands.place(which), index);
  if (!place) return false;
  const { mouse, keyboard } = page;
  const { x, y } = place;
  if (way === 'choose') return true;
  const pull = WAYS[way];
  if (pull) {
    await mouse.move(x, y);
    await mouse.down();
    await mouse.move(x + pull[0], y + pull[1], { steps: 4 });
    await mouse.up();
  } else if (way === 'drop') await dropBehindClips(page, place, /audio/.test(on) ? 'audio' : 'media');
  else {
    if (way === 'control-click') await keyboard.down('Control');
    const button = way === 'right-click' ? 'right' : 'left';
    await mouse.click(x, y, { button, clickCount: way === 'double-click' ? 2 : 1 });
    if (way === 'control-click') await keyboard.up('Control');
  }
  if (way === 'raise') await keyboard.press('ArrowUp');
  if (way === 'highest' || way === 'lowest') await setFarthest(page, way);
  if (way === 'fill') await write(page, 'Name');
  await wait(120);
  return true;
}

async function dropBehindClips(page: Page, from: { x: number; y: number }, kind: string) {
  const row = await page
    .locator(`.timeline-section.${kind} .timeline-track[data-track-id]`)
    .first()
    .boundingBox();
  if (!row) return;
  const { mouse } = page;
  await mouse.move(from.x, from.y);
  await mouse.down();
  await mouse.move(from.x + 12, from.y + 12, { steps: 3 });
  const right = await page.evaluate(() => innerWidth);
  await mouse.move(Math.min(row.x + row.width, right) - 60, row.y + row.height / 2, { steps: 4 });
  await wait(400);
  await mouse.up();
}

async function write({ keyboard }: Page, text: string): Promise<void> {
  await keyboard.press('Control+a');
  await keyboard.insertText(text);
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
async function finish({ page, pages }: MainProcess): Promise<void> {
  for (let tries = 0; tries < 6; tries++) {
    await wait(tries ? 250 : 50);
    for (const window of pages().filter((other) => other !== page)) {
      const isQuestion = window.url().includes('/dialog/');
      const answered = isQuestion
        ? window.locator('button.main:enabled').click({ timeout: 2000 })
        : window.close();
      // It may have closed by itself.
      await answered.catch(() => {});
    }
    const left = await page.evaluate((hasTried) => window.commands.answer(hasTried), tries > 2);
    if (!left) return;
    if (left === 'leave') await page.keyboard.press('Escape');
    if (left === 'type') {
      await write(page, `Name ${tries}`);
      await page.keyboard.press('Enter');
      await page.evaluate(() => (document.activeElement as HTMLElement | null)?.blur());
    }
  }
}

/** Uses a command that was used little so far, on some clip or on none. */
export async function useAnyCommand(
  application: MainProcess,
  { random, coverage, mostly }: Chooser,
): Promise<Command> {
  const { page } = application;
  const command: Step[] = [];
  const take = async (choice: Choice, pick: (steps: readonly Step[]) => Step | undefined) => {
    const steps = await list(page, choice);
    const step = pick(steps);
    if (!step) return null;
    command.push(step);
    if (!(await press(page, step, steps.indexOf(step)))) coverage.missed(step);
    return step;
  };

  let selected: Step | null = null;
  const least = (steps: readonly Step[]) => coverage.pick(steps);
  if (random.chance(0.9)) await take('clip', least);
  // The settings of an effect are shown at once.
  const tabs = /^effect/.test(command[0]?.on ?? '') ? 0 : 2;
  for (let level = 0; level < tabs; level++) await take('tab', least);
  const shown = [...command];
  if (random.chance(0.25)) selected = await take('more clips', random.pick);
  // Several clips have a menu of their own.
  const ofSelected = (steps: readonly Step[]) =>
    steps.filter(({ way, name }) => way === 'right-click' && name === selected!.name);
  const ofPart = (steps: readonly Step[]) => {
    const own = random.chance(0.8) ? steps.filter(({ on }) => on === mostly) : [];
    return own.length ? own : steps;
  };
  let door: Step | undefined;
  let choice: Choice | null = 'any';
  for (let depth = 0; depth < DEEPEST && choice; depth++) {
    const among = (steps: readonly Step[]) => {
      if (depth) return steps;
      return selected ? ofSelected(steps) : ofPart(steps);
    };
    const step = await take(choice, (steps) => coverage.pick(among(steps), ...(door ? [door] : [])));
    if (!step) break;
    door ??= step;
    choice = await page.evaluate(() => window.commands.open());
  }
  if (door && !choice) {
    const doors = door.on === 'settings' ? shown : [];
    command.push(...(await useMore(page, coverage, { part: door.on, doors })));
  }
  await finish(application);
  return command;
}

/** Uses more of a part's controls, with the same clip. */
async function useMore(
  page: Page,
  coverage: Coverage,
  { part, doors }: { part: string; doors: readonly Step[] },
): Promise<Step[]> {
  const used: Step[] = [];
  while (used.length < (FURTHER[part] ?? 0) && !(await page.evaluate(() => window.commands.open()))) {
    const steps = await list(page, 'any');
    const near = steps.filter(({ on }) => on === part);
    if (!near.length) break;
    const chosen = Array.from({ length: AT_ONCE }, () => coverage.pick(near, ...doors)!);
    used.push(...chosen);
    await page.evaluate(
      (indexes) => window.commands.change(indexes),
      chosen.map((step) => steps.indexOf(step)),
    );
  }
  return used;
}

function choiceOf({ way, on }: Step): Choice {
  if (way === 'control-click') return 'more clips';
  if (way === 'click' && /^(clip|effect) /.test(on)) return 'clip';
  return on === 'tab' || on === 'menu' || on === 'dialog' ? on : 'any';
}

/** Does the same again, as far as the page still offers it. */
export async function repeatCommand(application: MainProcess, command: Command): Promise<void> {
  const { page } = application;
  for (const step of command) {
    const steps = await list(page, choiceOf(step));
    const index = steps.findIndex(
      ({ way, on, name }) => way === step.way && on === step.on && name === step.name,
    );
    if (index < 0) break;
    await press(page, step, index);
  }
  await finish(application);
}
