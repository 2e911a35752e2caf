/** What a person has begun is done when they come back, from another tab or after the machine has slept. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createToolbench } from '#desktop/cli/testing/tool.ts';
import { packFolder } from '#desktop/service/packages/packing.ts';
import { backedUp, before, contentOf, crash } from './support/browser-disk.ts';
import { builtTool } from './support/built-tool.ts';
import { type EditorSite, says, serveEditor } from './support/editor.ts';
import { everyClip } from './support/every-clip.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';
import { showAnotherTab, sleep } from './support/real-tabs.ts';
import { hasOpened, onDisk, openServed } from './support/served-editor.ts';

// Ten minutes, as the absence alone takes at least 40 seconds and films are made, packed and
// exported around it.
vi.setConfig({ testTimeout: 600_000 });

/** Longer than anybody waits for a film in a page that is seen. */
const AWAY_SECONDS = 40;
/**
 * Films in the large package, enough that opening it is still going on when the page is left.
 */
const MANY = 120;

/**
 * A way of not being there. Each has an editor of its own, so both can run at the same time
 * without disturbing each other.
 */
interface Absence {
  readonly name: string;
  readonly editor: EditorSite;
  /** Another tab is in front, from the beginning where that can be. */
  readonly isBehind: boolean;
  /**
   * Lets the time go by, after everything has been begun. It gets one of the pages.
   */
  pass(page: Page): Promise<unknown>;
}

const absences: readonly Absence[] = [
  {
    ...{ name: 'another tab', editor: serveEditor({ hasRealTabs: true }), isBehind: true },
    pass: () => wait(AWAY_SECONDS * 1000),
  },
  {
    ...{ name: 'sleep', editor: serveEditor({ hasRealTabs: true }), isBehind: false },
    // Some seconds more than the limit, so the sleep can't end just at it.
    pass: (page) => sleep(page, AWAY_SECONDS + 5),
  },
];

const vimbrel = builtTool();
const bench = createToolbench();
const films = filmFolder();
const TWO = ['beach.mp4', 'wave.webm'];

/** A project that shows one film after the other. */
function filmProject(media: Record<string, Uint8Array>) {
  // Each film lasts half a second and follows the one before: beach.mp4 from 0 to 0.5 as
  // `beach-mp4`, wave.webm from 0.5 to 1 as `wave-webm`. Two films make one second, which the
  // export below counts on.
  const layers = Object.keys(media).map((name, index) => ({
    ...{ id: name.replace('.', '-'), name, src: `media/${name}` },
    timing: { start: index / 2, end: index / 2 + 0.5 },
  }));
  const files = Object.entries(media).map(([name, bytes]) => [`media/${name}`, bytes]);
  return { 'project.vimbrel': { width: 320, height: 180, layers }, ...Object.fromEntries(files) };
}

/**
 * A function, because the films don't exist before `beforeAll` has made them.
 */
const twoFilms = () => filmProject(Object.fromEntries(TWO.map((name) => [name, films.read(name)])));
const packed = (name: string) => join(bench.folder, `${name}.vbrv`);

beforeAll(async () => {
  await bench.listen();
  // Just this film gets a tone; the other two are silent.
  films.ffmpeg(...testPicture('30', 1), ...testTone(1), '-pix_fmt', 'yuv420p', 'beach.mp4');
  films.ffmpeg(...testPicture('30', 1), '-pix_fmt', 'yuv420p', 'wave.webm');
  films.ffmpeg(...testPicture('10', 0.5, '64x36'), '-pix_fmt', 'yuv420p', 'short.mp4');
  const short = films.read('short.mp4');
  const many = Array.from({ length: MANY }, (_, index) => {
    // No two of them are the same file.
    const mark = Buffer.from(`\0\0\0\x0cfree${String(index).padStart(4)}`);
    return [`${index}.mp4`, Buffer.concat([short, mark])];
  });
  for (const [name, project] of [
    ['Two', twoFilms()],
    ['Many', filmProject(Object.fromEntries(many))],
  ] as const) {
    await packFolder(bench.write(project, name), packed(name), { contentAddressed: true });
  }
});
afterAll(async () => {
  films.dispose();
  await bench.close();
});

/**
 * What a case hands over when it leaves: the page, and a check that is run later, after the
 * absence.
 */
interface Begun {
  page: Page;
  /** Checks what has become of it, once somebody sees the page again. */
  check(): Promise<unknown>;
}

/** Scripts press: a person's press would come before the other tab, and some of the films with it. */
const press = (page: Page, control: string) =>
  page.locator(control).evaluate((button: HTMLElement) => button.click());

/**
 * Returns when the package is open, so it serves cases that begin something else afterwards.
 */
async function openPackage(page: Page, name: string): Promise<void> {
  await page.setInputFiles('#load', packed(name));
  await says(page, `${name}.vbrv을(를) 열었습니다.`);
}

/** Each begins something with films, and leaves. */
const cases: Record<string, (absence: Absence) => Promise<Begun>> = {
  async 'restoring after a crash'({ editor, isBehind }) {
    // Both pages share one context, as the backup lies in its storage and has to be found by the
    // second page.
    const context = await editor.newContext();
    const first = await editor.open({ before }, context);
    await openPackage(first, 'Two');
    // A change that isn't in the package, so a restored project can't be mistaken for a newly
    // opened one.
    await first.fill('#frameNumber', '10');
    await press(first, '#setOut');
    // Crashing before the backup is complete would leave nothing to restore.
    await backedUp(first);
    const { content } = await contentOf(first);
    await crash(first);
    const page = await editor.open({ before, isBehind }, context);
    await press(page, '#restoreYes');
    return {
      page,
      async check() {
        await says(page, '브라우저 백업에서 복구했습니다.');
        expect((await contentOf(page)).content).toEqual(content);
      },
    };
  },
  async importing({ editor, isBehind }) {
    const page = await editor.open({ isBehind });
    await page.setInputFiles('#uploadAssets', TWO.map(films.path));
    // One of them has a sound.
    return { page, check: () => says(page, '3개 에셋을 가져왔습니다.') };
  },
  async 'opening a package'({ editor, isBehind }) {
    // Many films take their time, so they come once.
    const name = isBehind ? 'Many' : 'Two';
    const page = await editor.open({ before, isBehind });
    // Not through `openPackage`, which would wait for the end. Here the page has to be left while
    // the package is still opening.
    await page.setInputFiles('#load', packed(name));
    return {
      page,
      async check() {
        await says(page, `${name}.vbrv을(를) 열었습니다.`);
        const { content } = await contentOf(page);
        // There and back again, each time with its message. The page writes its texts anew for
        // this, and the project has to come out unchanged.
        await press(page, '[data-language=en]');
        await says(page, 'Changed the language.');
        await press(page, '[data-language=ko]');
        await says(page, '언어를 바꿨습니다.');
        expect((await contentOf(page)).content).toEqual(content);
      },
    };
  },
  async exporting({ name, editor, isBehind }) {
    // Without the picker of the browser the export ends as a download, which a test can receive.
    const page = await editor.open({ before: 'delete window.showSaveFilePicker' });
    await openPackage(page, 'Two');
    // The package is opened in view; just the export itself happens behind the other tab.
    if (isBehind) await showAnotherTab(page);
    await press(page, '#render');
    await press(page, 'input[value=mp4]');
    await press(page, '#exportStart');
    return {
      page,
      async check() {
        // The button can be pressed once the film is finished, and the wait for the download has
        // begun by then.
        const [download] = await Promise.all([page.waitForEvent('download'), page.click('#savedFile')]);
        films.write(`${name}.mp4`, [readFileSync(await download.path())]);
        // One second at 30 frames. Fewer would mean that frames were dropped while nobody looked.
        expect(films.probe(`${name}.mp4`).streams[0]).toMatchObject({ nb_read_frames: '30' });
      },
    };
  },
  async 'saving, and what an agent asks for'({ name, editor, isBehind }) {
    const service = await bench.open(twoFilms(), name, { origins: [editor.address] });
    const page = await openServed(editor, service);
    await page.fill('#frameNumber', '10');
    await press(page, '#setOut');
    if (isBehind) await showAnotherTab(page);
    const run = (...args: string[]) => vimbrel(...args, '--project', service.root);
    const patch = JSON.stringify([{ op: 'set', clip: 'wave-webm', value: { name: 'Wave' } }]);
    // Starts at once and isn't awaited here: the four commands run one after the other during the
    // absence, and `check` collects them.
    const answers = (async () => [
      await run('patch', patch, '--no-compare'),
      await run('frame', '0.2'),
      await run('audio'),
      await run('export'),
    ])();
    return {
      page,
      async check() {
        expect(await answers).toMatchObject([
          { applied: true, ready: true },
          { time: 0.2, pendingChanges: false },
          { clips: [{ id: 'beach-mp4-audio' }] },
          { path: expect.stringContaining('.mp4') },
        ]);
        const { output, layers } = onDisk(service);
        // Frame 10 of 30 in a second. The person's change and the agent's new name have to be in
        // the file together.
        expect(output!.end).toBeCloseTo(1 / 3);
        expect(layers!.find(({ id }) => id === 'wave-webm')!.name).toBe('Wave');
      },
    };
  },
  async 'opening a project of the desktop'({ name, editor, isBehind }) {
    const service = await bench.open(twoFilms(), `${name} first`, { origins: [editor.address] });
    // Returns before the project is open, so that the opening itself falls into the absence.
    const page = await openServed(editor, service, { isBehind, isAwaited: false });
    return {
      page,
      async check() {
        await hasOpened(page);
        expect(await page.evaluate(() => window.loading.at(-1))).toMatchObject({ phase: 'ready' });
      },
    };
  },
};

/**
 * Begins all cases one after the other, lets one absence pass for all of them, and then looks at
 * each. A failed check becomes a text with the page's status, so one failure doesn't hide the
 * others.
 */
async function comeBack(absence: Absence): Promise<[string, string][]> {
  const begun: [string, Begun][] = [];
  for (const [name, begin] of Object.entries(cases)) begun.push([name, await begin(absence)]);
  await absence.pass(begun[0]![1].page);
  const outcomes = begun.map(async ([name, { page, check }]): Promise<[string, string]> => {
    // Before the check, since coming back is what lets the rest of the work go on.
    await page.bringToFront();
    const outcome = await check().then(
      () => 'done',
      async (error) => `${await page.textContent('#status')} (${error.message})`,
    );
    return [`${absence.name}: ${name}`, outcome];
  });
  return Promise.all(outcomes);
}

test('whatever was begun with films is done for who comes back', async () => {
  const outcomes = (await Promise.all(absences.map(comeBack))).flat();
  // Comparing with an empty list makes a failure print each case that isn't done, together with
  // its reason.
  expect(outcomes.filter(([, outcome]) => outcome !== 'done')).toEqual([]);
});

test('a project without films opens in a tab that nobody has seen yet, and an agent gets its answers', async () => {
  const { 'project.vimbrel': project, ...files } = everyClip();
  const { layers, ...rest } = project as { layers: { id: string }[] };
  // Browsers load no film in a page in which nothing was played yet.
  const films = ['film', 'clear', 'gif'];
  // Clips are left out by their id; all others of the collection stay.
  const still = { ...rest, layers: layers.filter(({ id }) => !films.includes(id)) };
  const { editor } = absences[0]!;
  const service = await bench.open({ 'project.vimbrel': still, ...files }, 'Still', {
    origins: [editor.address],
  });
  const page = await openServed(editor, service, { isBehind: true });
  expect(await page.evaluate(() => window.loading.at(-1))).toMatchObject({ phase: 'ready' });
  const run = (...args: string[]) => vimbrel(...args, '--project', service.root);
  const patch = JSON.stringify([{ op: 'set', clip: 'picture', value: { name: 'Card' } }]);
  expect(await run('patch', patch, '--no-compare')).toMatchObject({ applied: true, ready: true });
  expect(await run('frame', '0.2')).toMatchObject({ time: 0.2, pendingChanges: false });
  // Asked at the end: the tab is still hidden, so the answers didn't depend on somebody seeing it.
  expect(await page.evaluate(() => document.visibilityState)).toBe('hidden');
});
