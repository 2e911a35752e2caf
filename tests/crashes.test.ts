/** The application as it is shipped ends in every way that it can, while somebody edits. */
import { readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, expect, test, vi } from 'vitest';
import { packFolder } from '#desktop/service/packages/packing.ts';
import { createWorkshop, picture } from '#desktop/service/testing/served-project.ts';
import { closeBy } from './support/editor.ts';
import { builtApplication, type MainProcess } from './support/main-process.ts';
import { twoClips } from './support/two-clips.ts';

// Five minutes for each test, since a single wait in here may already take a whole minute.
vi.setConfig({ testTimeout: 300_000 });

/**
 * All tests share this home folder. Work copies that one test leaves in its cache can turn up in
 * the next one, which is why `offeredX` deletes the cache.
 */
const { folder: home, start } = builtApplication();
const workshop = createWorkshop();
afterAll(workshop.close);

const shownX = async (page: Page) => Number(await page.inputValue('#x'));

/**
 * Filling replaces the whole number and Enter commits it. One ending below leaves Enter out on
 * purpose.
 */
async function moveTo(page: Page, x: number): Promise<void> {
  await page.fill('#x', String(x));
  await page.keyboard.press('Enter');
}

/**
 * Cuts off the prefix and decodes the rest, so `#bridge=a%2Fb%2F` gives `a/b/`. Callers append
 * `project` or `files/…` directly, so the address has to end with a slash.
 */
const serviceOf = (hash: string) => decodeURIComponent(hash.slice('#bridge='.length));

interface Edits {
  /** The place that the service has confirmed. */
  saved: number;
  /**
   * The place typed last, which may not have been saved yet. After a restart the clip has to be
   * somewhere from `saved` to `last`.
   */
  last: number;
}

/** Moves the selected clip pixel by pixel until the service has saved twice. How soon it does is `saving.test.ts`'s matter. */
async function editWithoutPause(page: Page): Promise<Edits> {
  const base = serviceOf(await page.evaluate(() => location.hash));
  let last = await shownX(page);
  // The starting place counts as seen, so three members mean two new saves. From 0, answers of 0,
  // 2 and 5 make the set {0}, {0, 2} and {0, 2, 5}, and the loop ends.
  const saved = new Set([last]);
  while (saved.size < 3) {
    await moveTo(page, ++last);
    // The field `#x` has to belong to the second layer. With another clip selected the set would
    // never grow, and the loop would run into the test's timeout.
    const { layers } = await (await fetch(`${base}project`)).json();
    saved.add(layers[1].placement.x);
  }
  // The places only ever rise, so the greatest one seen is also the newest one saved.
  return { saved: Math.max(...saved), last };
}

/**
 * Each ending edits, stops the application in its own way, and returns the limits between which
 * the clip has to be found at the next start.
 */
const endings = {
  async 'a killed page'({ page, killPages, signal }: MainProcess): Promise<Edits> {
    const edits = await editWithoutPause(page);
    // The pages go first, so for a moment the main process is left alone with what they have told
    // it.
    await killPages();
    await signal('SIGKILL');
    return edits;
  },
  async 'a killed main process'({ page, signal }: MainProcess): Promise<Edits> {
    const edits = await editWithoutPause(page);
    await signal('SIGKILL');
    return edits;
  },
  async 'quitting twice while a number is typed'({ page, signal }: MainProcess): Promise<Edits> {
    await editWithoutPause(page);
    // Without Enter the number is only in the field when the signals come. Both limits are -50, so
    // quitting has to commit exactly this number.
    await page.fill('#x', '-50');
    // Both signals are sent before either is awaited, so the second request to quit can arrive
    // during the first.
    await Promise.all([signal('SIGTERM'), signal('SIGINT')]);
    return { saved: -50, last: -50 };
  },
};

// The two endings of a row happen one after the other to the same project, so the second starts
// from what the first left behind.
test.each<[string, ...(keyof typeof endings)[]]>([
  ['folder', 'a killed page', 'a killed main process'],
  ['package', 'a killed main process', 'quitting twice while a number is typed'],
])('a %s outlasts %s and %s', async (kind, ...names) => {
  const folder = workshop.write(twoClips, kind);
  const target = kind === 'folder' ? folder : join(workshop.folder, 'Film.vbrv');
  if (kind === 'package') await packFolder(folder, target, { contentAddressed: true });
  async function open(): Promise<MainProcess> {
    const application = await start(target);
    await application.page.click('[data-group="basic"]');
    return application;
  }

  let application = await open();
  for (const name of names) {
    const { saved, last } = await endings[name](application);
    // This start both checks the ending before it and serves as the application for the next one.
    application = await open();
    const x = await shownX(application.page);
    expect(x).toBeGreaterThanOrEqual(saved);
    expect(x).toBeLessThanOrEqual(last);
  }
});

test('a folder that is renamed while it is open, without one of its pictures, has everything after a kill', async () => {
  const folder = workshop.write(twoClips, 'Trip');
  const elsewhere = join(workshop.folder, 'a.png');
  // The picture is gone before the start, so the project opens with a file missing.
  renameSync(join(folder, 'media/a.png'), elsewhere);
  const first = await start(folder);
  await first.page.click('[data-group="basic"]');
  // From here on the old path doesn't exist. `editWithoutPause` returns only if the service goes
  // on saving nevertheless.
  renameSync(folder, `${folder} 2`);
  const { saved } = await editWithoutPause(first.page);
  await first.signal('SIGKILL');

  renameSync(elsewhere, join(`${folder} 2`, 'media/a.png'));
  const { page, signal } = await start(`${folder} 2`);
  await page.click('[data-group="basic"]');
  expect(await shownX(page)).toBeGreaterThanOrEqual(saved);
  const base = serviceOf(await page.evaluate(() => location.hash));
  const { layers } = await (await fetch(`${base}project`)).json();
  const shown = await fetch(`${base}files/${layers[0].src}`);
  // The first layer still has to name its picture, although that was missing during all the edits.
  expect(picture('a').equals(new Uint8Array(await shown.arrayBuffer()))).toBe(true);
  await signal('SIGTERM');
});

/** The files of all packages' work copies. */
const copiedFiles = () => {
  // The names come relative to this folder and include folders, so callers filter them by their
  // endings.
  const copies = join(home, 'cache/projects');
  return readdirSync(copies, { recursive: true, encoding: 'utf8' }).map((name) => join(copies, name));
};

/**
 * Looks only into `.json` files, so an edit in `project.vimbrel` itself doesn't count. The text
 * has to match to the space: `"x":42` and `"x": 42` are different searches.
 */
const isWritten = (text: string) =>
  copiedFiles()
    .filter((name) => name.endsWith('.json') && !name.includes('media'))
    .some((name) => readFileSync(name, 'utf8').includes(text));

/** Opens the edits that a start offers by itself, and tells where the clip is in them. */
async function offeredX(target = workshop.write(twoClips, 'other')): Promise<number> {
  const next = await start(target);
  const question = await vi.waitUntil(
    () => next.pages().find((page) => page.url().includes('/dialog/')),
    60_000,
  );
  // The last button accepts the offer, and the edits then appear in a second window.
  await closeBy(question, () => question.locator('button').last().click());
  const found = await next.secondPage();
  await found.click('[data-group="basic"]');
  const x = await shownX(found);
  // The next test has a project of its own to miss.
  await next.signal('SIGKILL');
  // Deleted only after the kill, when the application can't write there any more.
  rmSync(join(home, 'cache'), { recursive: true });
  return x;
}

test('what was edited in a folder is offered after that was deleted', async () => {
  const folder = workshop.write(twoClips, 'deleted folder');
  const { page, quit } = await start(folder);
  await page.click('[data-group="basic"]');
  await moveTo(page, 42);
  await quit();
  // With the folder gone, the place can only come from what the application keeps itself.
  rmSync(folder, { recursive: true });
  expect(await offeredX()).toBe(42);
});

test('what was edited after its package was deleted is offered after a kill', async () => {
  const target = join(workshop.folder, 'Deleted.vbrv');
  await packFolder(workshop.write(twoClips, 'deleted'), target, { contentAddressed: true });
  const first = await start(target);
  // Deleted before the first edit, so already the first save finds no package.
  rmSync(target);
  await first.page.click('[data-group="basic"]');
  await moveTo(first.page, 41);
  // Asked for another file, the person goes on without one.
  await first.page.locator('dialog:modal').waitFor();
  await first.page.keyboard.press('Escape');
  await moveTo(first.page, 42);
  // The kill comes while the rest of the save is being written.
  await vi.waitUntil(() => isWritten('"x":42'), { timeout: 30_000, interval: 5 });
  await first.signal('SIGKILL');

  expect(await offeredX()).toBe(42);
});

test('what was edited while another program had half written the document is offered after a kill', async () => {
  const target = join(workshop.folder, 'Half.vbrv');
  await packFolder(workshop.write(twoClips, 'half'), target, { contentAddressed: true });
  const { page, signal } = await start(target);
  await page.click('[data-group="basic"]');
  // Takes the first document found, which relies on earlier tests having cleared the cache.
  const [document] = copiedFiles().filter((name) => name.endsWith('project.vimbrel'));
  const read = () => readFileSync(document!, 'utf8');
  const whole = read();
  const half = whole.slice(0, whole.length / 2);
  writeFileSync(document!, half);
  await page.locator('#status', { hasText: 'could not be opened' }).waitFor();
  await moveTo(page, 42);
  await vi.waitUntil(() => isWritten('"x": 42'), 30_000);
  // The edit is kept in a file beside the document, and the other program's half stays untouched.
  expect(read()).toBe(half);
  await page.locator('#status', { hasText: 'Look at the changes from outside first' }).waitFor();

  writeFileSync(document!, whole);
  // Once the document is whole again, the edit moves into it and the file beside it has to go.
  await vi.waitFor(() => {
    expect(read()).toContain('"x": 42');
    expect(isWritten('"x": 42')).toBe(false);
  }, 30_000);
  writeFileSync(document!, half);
  await moveTo(page, 43);
  await vi.waitUntil(() => isWritten('"x": 43'), 30_000);
  await signal('SIGKILL');

  // Starts the same package again, not another project.
  expect(await offeredX(target)).toBe(43);
});

test('a fault that nothing catches closes no window, and loses no edit', async () => {
  const { page, fail, signal } = await start(workshop.write(twoClips, 'fault'));
  await page.click('[data-group="basic"]');
  fail();
  // Both faults have to be in the log before the edits begin, so that these surely come after
  // them.
  await vi.waitFor(() => {
    const log = readFileSync(join(home, 'user/logs/main.log'), 'utf8');
    expect(log).toContain('Error: thrown');
    expect(log).toContain('Error: lost');
  }, 30_000);
  // The limits aren't needed: that it returns at all shows that the service still saves.
  await editWithoutPause(page);
  await signal('SIGTERM');
});
