/** A person and an agent at the same project at once: the page, the service and the tool as they are shipped. */
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createToolbench } from '#desktop/cli/testing/tool.ts';
import { picture, type Served } from '#desktop/service/testing/served-project.ts';
import { builtTool } from './support/built-tool.ts';
import { serveEditor } from './support/editor.ts';
import { onDisk, openServed } from './support/served-editor.ts';

const editor = serveEditor();
const vimbrel = builtTool();
const bench = createToolbench();
beforeAll(bench.listen);
afterAll(bench.close);

const clipAt = (id: string, x: number) => ({
  ...{ id, name: id.toUpperCase(), src: `media/${id}.png`, timing: { start: 0, end: 4 } },
  placement: { x, y: 0, scale: 0.4 },
});

let count = 0;
function serve(document: object): Promise<Served> {
  count += 1;
  const files = { 'media/a.png': picture('a'), 'media/b.png': picture('b') };
  return bench.open({ 'project.vimbrel': document, ...files }, `project-${count}`, {
    origins: [editor.address],
  });
}

const says = (page: Page, text: string) => page.locator('#status', { hasText: text }).waitFor();
const boxOf = async (page: Page, id: string) =>
  (await page.locator(`.placement[data-layer-id="${id}"]`).boundingBox())!;
const placeOnDisk = (service: Served, id: string) =>
  onDisk(service).layers?.find((clip) => clip.id === id)?.placement;
const patch = (service: Served, clip: string, placement: object) => {
  const operations = JSON.stringify([{ op: 'set', clip, value: { placement } }]);
  return vimbrel('patch', operations, '--no-compare', '--project', service.root);
};

const DISTANCE = 60;

/** Holds a clip and moves it for a while, as `during` runs. */
async function drag<T>(page: Page, id: string, milliseconds: number, during: () => Promise<T>): Promise<T> {
  const { x, y, width, height } = await boxOf(page, id);
  const [left, top] = [x + width / 2, y + height / 2];
  await page.mouse.move(left, top);
  await page.mouse.down();
  const result = during();
  const started = Date.now();
  for (let share = 0; share < 1; ) {
    share = Math.min(1, (Date.now() - started) / milliseconds);
    await page.mouse.move(left - share * DISTANCE, top + share * DISTANCE);
    // It snaps to lines, but never leaves the hand.
    const now = await boxOf(page, id);
    expect(Math.abs(now.x - x + share * DISTANCE)).toBeLessThan(12);
  }
  await page.mouse.up();
  return result;
}

test('a clip is dragged for three seconds while an agent patches another one', async () => {
  const service = await serve({ layers: [clipAt('a', -300), clipAt('b', 300)] });
  const page = await openServed(editor, service);
  const before = { a: await boxOf(page, 'a'), b: await boxOf(page, 'b') };
  const answer = await drag(page, 'b', 3000, async () => {
    const patching = patch(service, 'a', { y: -120 });
    await vi.waitFor(() => expect(placeOnDisk(service, 'a')).toMatchObject({ y: -120 }), { timeout: 10_000 });
    // The page keeps still as long as the hand holds something.
    expect(await boxOf(page, 'a')).toEqual(before.a);
    return patching;
  });
  expect(answer).toMatchObject({ applied: true, ready: true, pendingChanges: false });
  await says(page, '외부 변경을 반영했습니다.');
  const after = { a: await boxOf(page, 'a'), b: await boxOf(page, 'b') };
  expect(after.a.y).toBeLessThan(before.a.y - 30);
  expect(Math.abs(after.b.x - before.b.x + DISTANCE)).toBeLessThan(12);
  await vi.waitFor(() => {
    expect(placeOnDisk(service, 'a')).toMatchObject({ x: -300, y: -120 });
    expect(placeOnDisk(service, 'b')!.x).toBeLessThan(200);
  });

  // The outside change is one step, and the person's drag the one before.
  await page.click('#undo');
  expect([await boxOf(page, 'a'), await boxOf(page, 'b')]).toEqual([before.a, after.b]);
  await page.click('#undo');
  expect(await boxOf(page, 'b')).toEqual(before.b);
  await vi.waitFor(() => expect(placeOnDisk(service, 'a')).toMatchObject({ y: 0 }), { timeout: 10_000 });
});

test('where both changed the same, the person keeps theirs and decides later', async () => {
  const service = await serve({ layers: [clipAt('a', -300), clipAt('b', 300)] });
  const page = await openServed(editor, service);
  await drag(page, 'b', 500, async () => {
    await patch(service, 'b', { x: 0 });
  });
  const badge = page.locator('.conflict-badge');
  await badge.waitFor();
  expect(await badge.textContent()).toBe('⚠\uFE0E 충돌 1개');
  const mine = placeOnDisk(service, 'b')!.x;
  expect(mine).toBeGreaterThan(100);
  await badge.click();
  const card = page.locator('.conflict-card');
  expect(await card.locator('h3').textContent()).toBe('B › placement › x');
  expect(await card.locator('.conflict-values').textContent()).toBe(
    `${Math.round(mine * 1000) / 1000}  →  0`,
  );
  await page.waitForFunction(
    () =>
      document.querySelectorAll<HTMLImageElement>('.conflict-frame > img[src]').length === 2 &&
      [...document.querySelectorAll<HTMLImageElement>('.conflict-frame > img')].every(
        (image) => image.naturalWidth === 1280,
      ),
  );
  await card.getByText('외부 변경 적용').click();
  await badge.waitFor({ state: 'hidden' });
  await vi.waitFor(() => expect(placeOnDisk(service, 'b')).toMatchObject({ x: 0 }));
  await says(page, '외부 변경을 반영했습니다.');
});

test('a package keeps each edit with its undo step, also when its page or its service ends', async () => {
  const folder = await serve({ layers: [clipAt('a', -300), clipAt('b', 300)] });
  const file = join(bench.folder, 'My film.vbrv');
  await folder.exportFile(file);
  const service = await bench.serve(file, { origins: [editor.address] });
  const page = await openServed(editor, service);
  const first = placeOnDisk(service, 'b')!.x;
  await drag(page, 'b', 200, async () => {});
  await vi.waitFor(() => expect(placeOnDisk(service, 'b')!.x).toBeLessThan(first), { timeout: 10_000 });
  await page.close();

  const again = await openServed(editor, service);
  await again.click('#undo');
  await vi.waitFor(() => expect(placeOnDisk(service, 'b')!.x).toBe(first), { timeout: 10_000 });

  await service.close();
  await again.locator('#bridgeConnection', { hasText: '프로젝트 연결 끊김' }).waitFor();
  await drag(again, 'b', 200, async () => {});
  await again.locator('#save', { hasText: '저장 실패 · 다시 시도' }).waitFor();
  await says(again, '저장하지 못했습니다: ');
  const reopened = await bench.serve(file, { origins: [editor.address] });
  expect(placeOnDisk(reopened, 'b')!.x).toBe(first);
});
