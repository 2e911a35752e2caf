/** Finding media and moments by describing them: the built application with the real library and made models. */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createDesk, type Desk, type StartedApplication } from './support/application.ts';
import { builtTool, type ToolAnswer } from './support/built-tool.ts';
import { type ServedModels, serveMadeModels } from './support/made-models/served.ts';

let served: ServedModels;
let desk: Desk;
let started: StartedApplication;
let root: string;
const runTool = builtTool();
/**
 * The root is read at the time of the call, since it is set in beforeAll and has no value when
 * this line runs.
 */
const tool = (...args: string[]): Promise<ToolAnswer> => runTool(...args, '--project', root);
/**
 * Hands back what the check returned, so a caller can wait for a status and then use it.
 */
const eventually = <T>(check: () => T | Promise<T>) => vi.waitFor(check, { timeout: 90_000, interval: 100 });

/** Runs a script in the editor, where `get` finds an element by its id. */
async function run<T = unknown>(script: string): Promise<T> {
  // The window is asked for on each call and not kept, so this still works after a test has closed
  // the project and opened it again.
  const { window } = await started.application.projects.open(root);
  const get = 'const get = (id) => document.getElementById(id);';
  // The wrapping function lets a script use await and return. A script without a return gives
  // undefined, and what it returns must be able to leave the page as plain data.
  return (await window.evaluate(`(async () => { ${get} ${script} })()`)) as T;
}

/**
 * What is passed last wins over the fields before it, so a caller can replace any of them.
 */
const clip = (id: string, file: string, start: number, end: number, more: object = {}) => ({
  ...{ id, name: id, src: `media/${file}`, timing: { start, end }, ...more },
});
const sound = { video: { duration: 6, loop: false, muted: false } };

/** A green scene with a low tone, then a group with a film that turns from red to blue, with a high tone. */
const project = {
  ...{ format: 'vimbrel', formatVersion: 1, name: 'Search', version: 2, width: 1280, height: 720, fps: 30 },
  durationInFrames: 300,
  layers: [
    clip('green', 'green.svg', 0, 4, { sceneId: 'opening' }),
    {
      id: 'title',
      name: 'Title',
      text: { content: 'Hello' },
      timing: { start: 0, end: 4 },
      sceneId: 'opening',
    },
    clip('low', 'low.wav', 0, 4, { ...sound, sceneId: 'opening' }),
    { id: 'group', name: 'Group', group: true, groupOrigin: 4, timing: { start: 4, end: 10 } },
    clip('film', 'film.mp4', 4, 10, { groupId: 'group', video: { duration: 6, loop: false } }),
    clip('high', 'high.wav', 4, 10, sound),
  ],
  scenes: [{ id: 'opening', name: 'Opening', start: 0, end: 4 }],
};

function makeMedia(folder: string): void {
  const make = (name: string, ...input: string[]) =>
    execFileSync('ffmpeg', ['-v', 'error', ...input, join(folder, name)]);
  // Each colour lasts three seconds, so the joined film is red from 0 to 3 and blue from 3 to 6.
  // It starts at 4 on the timeline, which puts the change of colour at 7.
  const colour = (name: string) => ['-f', 'lavfi', '-i', `color=${name}:s=160x90:r=30:d=3`];
  const drawing =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 9"><path fill="green" d="M0 0h16v9H0z"/></svg>';
  writeFileSync(join(folder, 'green.svg'), drawing);
  const joined = ['-filter_complex', '[0][1]concat', '-pix_fmt', 'yuv420p'];
  // Its sound ends before its pictures, as often.
  make('film.mp4', ...colour('red'), ...colour('blue'), '-f', 'lavfi', '-i', 'sine=5000:d=4.9', ...joined);
  // The pitch is what tells the two sounds apart, and the names say which is which.
  for (const [name, hertz] of Object.entries({ low: 200, high: 5000 })) {
    make(`${name}.wav`, '-f', 'lavfi', '-i', `sine=${hertz}:d=6`);
  }
}

// The order matters: the models must be served before the desk is given them, and the media, the
// document and the socket's path must be there before the application starts.
beforeAll(async () => {
  served = await serveMadeModels();
  desk = await createDesk({ models: served.models });
  root = join(desk.folder, 'Search');
  mkdirSync(join(root, 'media'), { recursive: true });
  makeMedia(join(root, 'media'));
  writeFileSync(join(root, 'project.vimbrel'), JSON.stringify(project));
  vi.stubEnv('VIMBREL_SOCKET', join(desk.folder, 'control.sock'));
  started = await desk.start(root);
  await started.application.projects.open(root);
});
afterAll(async () => {
  await desk.close();
  // The models are closed last, after the application that asks them has ended.
  served.close();
});

const namesOf = ({ results }: ToolAnswer) => results.map(({ name }: { name: string }) => name);

test('the library is searched by what it shows and says, once the person has turned that on', async () => {
  expect(await tool('assets', 'search', 'red')).toMatchObject({ code: 'SEMANTIC_SEARCH_OFF' });
  // A search that is turned off must not fetch anything from the models' server, not even to get
  // ready.
  expect(served.requests).toEqual([]);

  // The served files are set aside and taken away before the click, so the first download finds
  // nothing and the person has to be told.
  const files = new Map(served.files);
  served.files.clear();
  await run(`get('semanticMode').click()`);
  const line = () => run<string>(`return get('assetSemanticText').textContent`);
  await eventually(async () =>
    expect(await line()).toMatch(/Check your internet connection .*config\.json\)$/),
  );
  // Indexing the timeline needs the same models, and its dialog has to report the failure as well.
  await run(`get('openTimelineSearch').click(); get('timelineSearchIndex').click()`);
  await eventually(async () =>
    expect(await run(`return get('timelineSearchError').textContent`)).toContain('Check your internet'),
  );
  await run(`get('timelineSearchClose').click()`);
  for (const [path, data] of files) served.files.set(path, data);
  // With the files back, starting again is enough; the application isn't restarted.
  await run(`get('semanticStart').click()`);

  // It waits for the pass under way.
  const found = await tool('assets', 'search', 'blue');
  // The four are the film, the drawing and the two sounds. The title has no file and isn't
  // counted.
  expect(found).toMatchObject({ searched: 4, remaining: 0, complete: true });
  // The time lies within the blue half, which starts at 3, so the answer gives a moment and not
  // just a file.
  expect(found.results[0]).toMatchObject({
    name: 'film',
    kind: 'video',
    src: expect.stringMatching(/^media.*mp4$/),
    time: 3.5,
  });
  expect(namesOf(await tool('assets', 'search', 'low', '--kind', 'audio'))).toEqual(['low', 'high']);
  expect(await tool('assets', 'search', 'low', '--kind', 'scene')).toMatchObject({ code: 'BAD_KIND' });

  const shown = () =>
    run<string[]>(
      `return [...document.querySelectorAll('#assets .asset-item')].map((item) => item.innerText)`,
    );
  // Setting the value from a script raises no events, so the input and the Enter key are sent by
  // hand.
  await run(`const field = get('assetSearch');
    field.value = 'green';
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));`);
  // All four items stay in view: the search puts them in order and hides none, with the green one
  // first.
  await eventually(async () => expect(await shown()).toHaveLength(4));
  expect((await shown())[0]).toContain('green');
});

async function indexTimeline(): Promise<ToolAnswer> {
  // The command answers as soon as the run has started, so the end has to be waited for through
  // the status.
  expect(await tool('timeline', 'index')).toMatchObject({ state: 'started' });
  return eventually(async () => {
    const status = await tool('timeline', 'status');
    expect(status).toMatchObject({ state: 'complete', lastError: null, missing: 0, changed: 0, pending: [] });
    return status;
  });
}

test('a person has the timeline indexed, searches it and goes to what was found', async () => {
  const text = (id: string) => run<string>(`return get('${id}').textContent`);
  // Indexing begins before the dialog has found out how much there is.
  await run(`get('openTimelineSearch').click(); get('timelineSearchIndex').click()`);
  // The back references demand that both counts are full, such as 3/3, whatever the totals are.
  await eventually(async () =>
    expect(await text('timelineSearchStatus')).toMatch(/ (\d+)\/\1 .* (\d+)\/\2$/),
  );
  await run(`get('timelineSearchQuery').value = 'blue';
    get('timelineSearchKind').value = 'group';
    get('timelineSearchSubmit').click();`);
  // The width is undefined without a hit and 0 until its picture has loaded, so 256 proves that a
  // real picture is shown.
  await eventually(async () =>
    expect(await run(`return document.querySelector('.hits.scenes img')?.naturalWidth`)).toBe(256),
  );
  await run(`document.querySelector('.hits.scenes .hit').click()`);
  await eventually(async () => expect(await run(`return get('timelineSearchDialog').open`)).toBe(false));
  const state = await tool('state');
  // The film turns blue at 4 + 3 = 7, so an earlier playhead would stand in the red half.
  expect(state.playhead.time).toBeGreaterThanOrEqual(7);
  expect(JSON.stringify(state.selection)).toContain('group');
});

test('an agent finds pictures, scenes and sounds apart, and shows the person one of them', async () => {
  const found = await tool('timeline', 'search', 'low');
  expect(found.audioMatches[0]).toMatchObject({ evidence: 'audio', range: { start: 0, end: 4 } });
  const { elementMatches } = await tool('timeline', 'search', 'red', '--kind', 'clip');
  // The time is one on the timeline: half a second into a film that starts at 4. The path names
  // the group it lies in.
  expect(elementMatches[0]).toMatchObject({ id: 'film', time: 4.5, membershipPath: [{ id: 'group' }] });
  // A pointer that goes down on the stage and isn't lifted stands for a person in the middle of a
  // drag.
  const press = (type: string) => run(`get('stage').dispatchEvent(new PointerEvent('${type}'))`);
  await press('pointerdown');
  // Not awaited, because it can't finish before the pointer is lifted below.
  const sought = tool('timeline', 'seek', 'clip', 'film', '--time', '0.5');
  // Who drags something stays there.
  await expect(Promise.race([sought, wait(3000, 'waits')])).resolves.toBe('waits');
  await press('pointerup');
  expect(await sought).toMatchObject({ time: 4.5 });
  expect((await tool('state')).playhead).toMatchObject({ time: 4.5 });
  expect(await tool('timeline', 'seek', 'clip', 'green')).toMatchObject({ sceneId: 'opening', frame: 0 });
  expect(await run(`return document.querySelector('[data-scene-id="opening"]').ariaPressed`)).toBe('true');
  expect(JSON.stringify((await tool('state')).selection)).toContain('"green"');
  // The film runs from 4 to 10, so 6 is its end and no longer a moment within it. The error tells
  // the agent how to go on.
  expect(await tool('timeline', 'seek', 'clip', 'film', '--time', '6')).toMatchObject({
    error: expect.stringContaining('run timeline index and search again'),
  });
});

test('a run that was stopped goes on where it stopped', async () => {
  const colours = Array.from({ length: 6 }, (_, index) => `shade${index}`);
  const shades = join(desk.folder, 'Shades');
  mkdirSync(join(shades, 'media'), { recursive: true });
  for (const [index, name] of colours.entries()) {
    // The red part grows by 40 with each picture, from 00 to c8, so no two are alike and none can
    // stand in for another.
    const source = `color=0x${(index * 40).toString(16).padStart(2, '0')}4080:s=64x64:d=1`;
    const target = join(shades, 'media', `${name}.png`);
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, '-frames:v', '1', target]);
  }
  // Each scene lasts one second, and six of them at 30 frames fill the 180 of the film.
  const scenes = colours.map((id, index) => ({ id, name: id, start: index, end: index + 1 }));
  const layers = scenes.map(({ id, start, end }) =>
    clip(`clip-${id}`, `${id}.png`, start, end, { sceneId: id }),
  );
  const film = { ...project, name: 'Shades', durationInFrames: 180, scenes, layers };
  writeFileSync(join(shades, 'project.vimbrel'), JSON.stringify(film));
  await started.application.projects.open(shades);
  const timeline = (...args: string[]) => runTool('timeline', ...args, '--project', shades);

  await timeline('index');
  // Cancelling waits until at least one picture has been looked at, so there is something to go on
  // from.
  await eventually(async () => expect((await timeline('status')).stats.inferences).toBeGreaterThan(0));
  await timeline('cancel');
  const ended = (state: RegExp) =>
    eventually(async () => {
      const status = await timeline('status');
      expect(status.state).toMatch(state);
      return status.stats;
    });
  // A quick machine may finish before the cancel arrives, so a complete run is accepted too. The
  // sum below holds either way, with 6 and 0.
  const first = await ended(/cancelled|complete/);
  await timeline('index');
  const second = await ended(/complete/);
  // Six pictures and six looks over both runs: if the first managed two, the second does four. A
  // higher sum would mean that work was done again.
  expect(first.inferences + second.inferences).toBe(colours.length);
  expect(second).toMatchObject({ assetInferences: 0 });
});

test('an unchanged project that is opened again is indexed without drawing or looking at anything', async () => {
  // This relies on the tests before it having indexed the project. Closing and opening it shows
  // that the index outlasts the open project.
  const entry = await started.application.projects.open(root);
  await started.application.projects.close(entry);
  await started.application.projects.open(root);
  const { stats } = await indexTimeline();
  expect(stats).toMatchObject({ renders: 0, inferences: 0, assetInferences: 0, audio: { inferences: 0 } });
  // Zeros alone could also mean that nothing was checked. The hits show that the stored entries
  // were compared and found to be current.
  expect(stats.signatureHits).toBeGreaterThan(0);
});
