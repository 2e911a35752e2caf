/** The person and an agent change the same clips at the same moment, by hand and with the tool, and get what both wanted. */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { applyPatch } from '#core/agent/patch.ts';
import { openedDocument } from '#core/agent/stored-documents.ts';
import type { StoredProject } from '#core/files/package.ts';
import { sceneFrame } from '#core/frame/scene.ts';
import type { FrameScene, SceneLayer } from '#core/frame/types.ts';
import { createToolbench } from '#desktop/cli/testing/tool.ts';
import { packFolder } from '#desktop/service/packages/packing.ts';
import type { Served } from '#desktop/service/testing/served-project.ts';
import { builtTool, type ToolAnswer } from './support/built-tool.ts';
import { says, serveEditor } from './support/editor.ts';
import { filmFolder } from './support/films.ts';
import { builtApplication } from './support/main-process.ts';
import { showAnotherTab } from './support/real-tabs.ts';
import { openServed } from './support/served-editor.ts';

vi.setConfig({ testTimeout: 300_000 });
const application = builtApplication({ language: 'ko' });
const site = serveEditor({ hasRealTabs: true });
const vimbrel = builtTool();
const bench = createToolbench();
const films = filmFolder();
beforeAll(() => {
  const streams = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=8', '-f', 'lavfi', '-i', 'sine=d=8'];
  films.ffmpeg(...streams, '-c:v', 'libx264', '-pix_fmt', 'yuv420p', '-c:a', 'aac', 'film.mp4');
  return bench.listen();
});
afterAll(async () => {
  await bench.close();
  films.dispose();
});

const shake = { id: 'effect-1', at: 0, duration: 4, effect: { preset: 'shake' } };
const span = (start: number, end: number) => ({ timing: { start, end } });
const clip = (id: string, start: number, end: number, more: object = {}) => ({
  ...{ id, name: id, ...span(start, end), ...more },
});
const text = (id: string, start: number, end: number, more: object = {}) =>
  clip(id, start, end, { text: { content: id }, ...more });

/** As an agent writes it. */
const film = {
  layers: [
    clip('talk', 0, 6, { group: true }),
    clip('film', 0, 6, { groupId: 'talk', src: 'media/film.mp4', video: { end: 6 } }),
    text('sticker', 4, 6, { groupId: 'talk' }),
    text('title', 0, 4),
    clip('scenery', 0, 8, { src: 'media/film.mp4', video: { end: 8 } }),
    text('one', 0, 4, { effects: [shake] }),
    text('two', 0, 4, { effects: [shake] }),
    text('left', 0, 2, { trackId: 'row' }),
    text('right', 2, 4, { trackId: 'row' }),
    text('sign', 1, 4),
    ...['first', 'second', 'last'].map((take, place) =>
      clip(take, 2 * place, 2 * place + 2, {
        ...{ src: 'media/film.mp4', trackId: 'takes', video: { start: 2 * place, end: 2 * place + 2 } },
      }),
    ),
  ],
};

/** What is seen of the clips of a name, and of those that were cut off them or copied, at a moment. */
function seen(document: StoredProject, name: string, seconds: number): SceneLayer[] {
  const names = new Map(document.layers!.map((layer) => [layer.id, layer.name!]));
  const flat = ({ layers }: FrameScene): SceneLayer[] =>
    layers.flatMap((layer) => [layer, ...(layer.children ? flat(layer.children) : [])]);
  const scene = sceneFrame(openedDocument(document), Math.round(seconds * 30));
  return flat(scene).filter((layer) => names.get(layer.id)?.startsWith(name));
}

/** How many are seen in the middle of each second. */
const seenEach = (document: StoredProject, name: string): string =>
  Array.from({ length: 12 }, (_, second) => seen(document, name, second + 0.5).length).join('');

const bar = (page: Page, id: string) =>
  page.locator(`.timeline-bar[data-range-id="display"][data-layer-id="${id}"]`);

async function cut(page: Page, id: string, seconds: number): Promise<void> {
  await bar(page, id).click();
  await page.fill('#frameNumber', String(seconds * 30));
  await page.press('#frameNumber', 'Enter');
  await page.click('[data-menu="edit"]');
  await page.getByRole('menuitem', { name: /^재생 위치에서 분할/ }).click();
  await says(page, '재생 위치에서 클립을 나눴습니다.');
}

/** Seconds whose pictures are compared. */
const SHOWN = [0.5, 2.5, 3.5, 5.5, 8.5];

interface OpenFilm {
  readonly page: Page;
  /** The address of its service. */
  readonly service: string;
  close(): Promise<unknown>;
}

interface Workplace {
  /** Puts the film there, and gives its path. */
  create(files: Record<string, Uint8Array | object>): Promise<string>;
  open(path: string): Promise<OpenFilm>;
  tool(...args: string[]): Promise<ToolAnswer>;
  /** What the person does while the agent's change comes in. */
  leave(page: Page): Promise<unknown>;
}

const served = new Map<string, Served>();
const workplaces: Record<string, Workplace> = {
  application: {
    async create(files) {
      const file = join(bench.folder, 'Film.vbrv');
      await packFolder(bench.write(files, 'packed'), file, { contentAddressed: true });
      return file;
    },
    async open(path) {
      const { page, quit } = await application.start(path);
      await page.setViewportSize({ width: 1440, height: 900 });
      const service = await page.evaluate(() => location.hash.slice('#bridge='.length));
      return { page, service: decodeURIComponent(service), close: quit };
    },
    tool: application.tool,
    leave: async () => {},
  },
  'tab behind another one': {
    async create(files) {
      const service = await bench.open(files, 'served', { origins: [site.address] });
      served.set(service.root, service);
      return service.root;
    },
    async open(path) {
      const service = served.get(path)!;
      const page = await openServed(site, service);
      return { page, service: service.base, close: () => page.close() };
    },
    tool: vimbrel,
    leave: showAnotherTab,
  },
};

async function workAtOnce({ create, open, tool, leave }: Workplace): Promise<void> {
  const path = await create({ 'project.vimbrel': film, 'media/film.mp4': films.read('film.mp4') });
  const opened = await open(path);
  const { page, service } = opened;
  const { projectId } = await tool('state');
  const save = () => vi.waitUntil(async () => (await tool('save')).saved, { timeout: 60_000, interval: 100 });
  const picture = async (seconds: number) => {
    const { workdir, path: file } = await tool('frame', String(seconds));
    return readFileSync(join(workdir, file));
  };
  const savedProject = async (): Promise<StoredProject> => {
    await save();
    return (await fetch(`${service}project`)).json();
  };

  /** The agent proposes what it makes of the document from before the person's edit. Gives what somebody has to choose. */
  async function atOnce(person: () => Promise<unknown>, ...operations: object[]): Promise<object[]> {
    const before = await fetch(`${service}project`);
    const revision = before.headers.get('etag')!.replaceAll('"', '');
    const proposal = join(bench.folder, 'proposal.json');
    writeFileSync(proposal, JSON.stringify(applyPatch(await before.json(), operations).project));
    await person();
    await save();
    await leave(page);
    const target = ['--folder', path, '--project-id', projectId, '--revision', revision];
    const answer = await tool('apply', proposal, ...target, '--no-compare');
    expect(answer).toMatchObject({ merged: true });
    await page.bringToFront();
    return answer.conflicts;
  }
  /** The document, in which nobody has to choose anything. */
  const joined = async (...edits: Parameters<typeof atOnce>) => {
    expect(await atOnce(...edits)).toEqual([]);
    return savedProject();
  };

  // A film that is cut with its sound, and what else lies in its group.
  const zoom = { id: 'zoom', at: 4, duration: 1, effect: { preset: 'zoom', zoomTo: 2 } };
  const talk = await joined(
    () => cut(page, 'talk', 3),
    { op: 'add', clip: text('caption', 4, 5, { groupId: 'talk' }) },
    { op: 'add', to: 'film', effect: zoom },
    { op: 'remove', clip: 'sticker' },
  );
  expect(['film', 'caption', 'sticker'].map((name) => seenEach(talk, name))).toEqual([
    '111111000000',
    '000010000000',
    '000000000000',
  ]);
  const [before, after] = [3.5, 5.5].map((seconds) => seen(talk, 'film', seconds)[0]!.matrix[0]!);
  expect(after! / before!).toBeCloseTo(2);

  // The first of two titles that were one.
  const title = await joined(
    async () => {
      await bar(page, 'title').click();
      await page.click('[data-group="adjust"]');
      await page.click('[data-tab="timing"]');
      await page.fill('#layerDuration', '2');
      await page.press('#layerDuration', 'Tab');
      await bar(page, 'title').focus();
      await page.keyboard.press('Control+d');
    },
    { op: 'move', clip: 'title', by: 4 },
  );
  expect(seenEach(title, 'title')).toBe('001111000000');

  // A film that both cut; the agent also stops it for a second.
  const hold = { op: 'freeze', clip: 'scenery', at: 5, duration: 1 };
  const scenery = await joined(() => cut(page, 'scenery', 3), hold);
  expect(seenEach(scenery, 'scenery')).toBe('111111111000');
  const sounds = scenery.layers!.filter(
    ({ name, src }) => name.startsWith('scenery') && src?.endsWith('#audio'),
  );
  expect(sounds.map(({ timing }) => [timing!.start, timing!.end])).toEqual([
    [0, 5],
    [6, 9],
  ]);

  // Two texts whose effects have the same id.
  const rotate = { ...shake, effect: { preset: 'rotate' } };
  const texts = await joined(() => cut(page, 'one', 2), { op: 'effects', clip: 'two', effects: [rotate] });
  expect(['one', 'two'].map((name) => seenEach(texts, name))).toEqual(['111100000000', '111100000000']);
  const lanes = (document: StoredProject) =>
    openedDocument(document).tracks!.flatMap((track) => track.effectTracks ?? []);
  const effects = lanes(texts).flatMap((lane) => lane.effects);
  const presetsOf = (name: string) => {
    const ids = texts.layers!.filter((layer) => layer.name.startsWith(name)).map(({ id }) => id);
    return effects.filter(({ clipId }) => ids.includes(clipId!)).map(({ effect }) => effect.preset);
  };
  expect([presetsOf('one'), presetsOf('two')]).toEqual([['shake', 'shake'], ['rotate']]);

  // A third clip behind two that become a group.
  const row = await joined(
    async () => {
      await bar(page, 'left').click();
      await bar(page, 'right').click({ modifiers: ['Control'] });
      await page.keyboard.press('Control+g');
    },
    { op: 'add', clip: text('third', 4, 6, { trackId: 'row' }) },
  );
  expect(['left', 'right', 'third'].map((name) => seenEach(row, name))).toEqual([
    '110000000000',
    '001100000000',
    '000011000000',
  ]);

  // Takes of which the person deletes one with its gap, and the agent puts the last one first.
  const takes = await joined(
    async () => {
      await bar(page, 'second').click();
      await page.keyboard.press('Shift+Delete');
    },
    { op: 'move', clip: 'last', by: -4 },
    ...['first', 'second'].map((id) => ({ op: 'move', clip: id, by: 2 })),
  );
  expect(['last', 'first', 'second'].map((name) => seenEach(takes, name))).toEqual([
    '110000000000',
    '001100000000',
    '000000000000',
  ]);

  // A take that both delete with its gap, where the agent also puts in a card.
  const card = await joined(
    async () => {
      await bar(page, 'last').click();
      await page.keyboard.press('Shift+Delete');
    },
    { op: 'remove', clip: 'last' },
    { op: 'add', clip: text('card', 0, 2, { trackId: 'takes' }) },
  );
  expect(['card', 'first', 'last'].map((name) => seenEach(card, name))).toEqual([
    '110000000000',
    '001100000000',
    '000000000000',
  ]);

  // An intro before everything.
  const tops = card.layers!.filter(({ groupId }) => !groupId);
  const intro = await joined(
    async () => {
      await bar(page, 'sign').click();
      await page.click('[data-asset-tab="effects"]');
      await page.click('.effect-card[data-preset="float"]');
    },
    ...tops.map(({ id }) => ({ op: 'move', clip: id, by: 2 })),
    { op: 'add', clip: text('intro', 0, 2) },
  );
  const names = ['intro', 'film', 'caption', 'title', 'scenery', 'one', 'third', 'sign'];
  expect(names.map((name) => seenEach(intro, name))).toEqual([
    '110000000000',
    '001111110000',
    '000000100000',
    '000011110000',
    '001111111110',
    '001111000000',
    '000000110000',
    '000111000000',
  ]);
  const [float] = lanes(intro).flatMap((lane) => lane.effects.filter(({ clipId }) => clipId === 'sign'));
  expect([float!.effect.preset, float!.start >= 3, float!.end! <= 6]).toEqual(['float', true, true]);

  // An effect for a clip that is being moved.
  await bar(page, 'two').click();
  await Promise.all([
    tool(
      'patch',
      JSON.stringify([{ op: 'add', to: 'two', effect: { ...zoom, id: 'late', at: 1 } }]),
      '--no-compare',
    ),
    page.fill('#layerStart', '7').then(() => page.press('#layerStart', 'Tab')),
  ]);
  const late = lanes(await savedProject()).flatMap((lane) => lane.effects.filter(({ id }) => id === 'late'));
  expect(late).toMatchObject([{ clipId: 'two', start: 8, end: 9 }]);

  // Only where both want another thing of one value is there something to choose, and it can be chosen.
  const conflicts = await atOnce(
    async () => {
      await bar(page, 'sign').click();
      await page.fill('#layerStart', '5');
      await page.press('#layerStart', 'Tab');
    },
    { op: 'move', clip: 'sign', by: 4 },
  );
  expect(conflicts).toMatchObject([{ path: ['layers', 'sign', '$times'] }]);
  // It waits while the page is opened again.
  await page.reload();
  await page.locator('.conflict-badge', { hasText: '충돌 1개' }).click();
  await page.locator('.conflict-card').getByText('AI 변경 적용').click();
  await page.locator('.conflict-badge').waitFor({ state: 'hidden' });
  await says(page, '외부 변경을 반영했습니다.');
  expect(seenEach(await savedProject(), 'sign')).toBe('000000011100');
  // One step back has the person's place again.
  await page.keyboard.press('Control+z');
  await says(page, '실행 취소');
  expect(seenEach(await savedProject(), 'sign')).toBe('000001110000');
  await page.keyboard.press('Control+Shift+z');
  await says(page, '다시 실행');
  const project = await savedProject();
  expect(seenEach(project, 'sign')).toBe('000000011100');

  // All of it is there again when the project is opened the next time, and looks the same.
  const { clips, tracks } = await tool('state');
  const pictures = await Promise.all(SHOWN.map(picture));
  await opened.close();
  await open(path);
  expect(await tool('state')).toMatchObject({ clips, tracks });
  expect((await tool('project', 'inspect')).project).toEqual(project);
  expect(await Promise.all(SHOWN.map(picture))).toEqual(pictures);
}

test.each(Object.entries(workplaces))(
  '%s: what the person and an agent do to the same clips at once is all there',
  (_name, workplace) => workAtOnce(workplace),
);
