/** Projects of a few pictures that a person and the built tool work on at once. */
import type { Page } from 'playwright';
import { afterAll, beforeAll, vi } from 'vitest';
import { createToolbench } from '#desktop/cli/testing/tool.ts';
import { picture, type Served } from '#desktop/service/testing/served-project.ts';
import { builtTool } from './built-tool.ts';
import { serveEditor } from './editor.ts';
import { onDisk } from './served-editor.ts';

export const clipAt = (id: string, x: number) => ({
  ...{ id, name: id.toUpperCase(), src: `media/${id}.png`, timing: { start: 0, end: 4 } },
  placement: { x, y: 0, scale: 0.4 },
});

/** As a program would write it, with nothing that the editor can work out. It opens with "b" selected. */
export const twoClips = {
  'project.vimbrel': { layers: [clipAt('a', -300), clipAt('b', 300)] },
  'media/a.png': picture('a'),
  'media/b.png': picture('b'),
};

/** Builds and serves editor and tool for the tests of a file. */
export function serveTwoClips() {
  const editor = serveEditor();
  const vimbrel = builtTool();
  const bench = createToolbench();
  beforeAll(bench.listen);
  afterAll(bench.close);
  let count = 0;
  return {
    editor,
    bench,
    serve: () => bench.open(twoClips, `project-${++count}`, { origins: [editor.address] }),
    patch: (service: Served, operations: object[], ...options: string[]) =>
      vimbrel('patch', JSON.stringify(operations), '--no-compare', ...options, '--project', service.root),
  };
}

export const place = (clip: string, placement: object) => ({ op: 'set', clip, value: { placement } });

export const clipOnDisk = (service: Pick<Served, 'root'>, id: string) =>
  onDisk(service).layers?.find((clip) => clip.id === id);

export const placeOnDisk = (service: Pick<Served, 'root'>, id: string) => clipOnDisk(service, id)?.placement;

/** Another frame or an outside change may replace the clip's element between finding and measuring it. */
export const boxOf = (page: Page, id: string) =>
  vi.waitUntil(() => page.locator(`.placement[data-layer-id="${id}"]`).boundingBox(), { timeout: 30_000 });

/** Presses on the middle of a clip. The returned function moves the hand by so many pixels from there. */
export async function grab(page: Page, id: string): Promise<(right: number, down: number) => Promise<void>> {
  const { x, y, width, height } = await boxOf(page, id);
  const [left, top] = [x + width / 2, y + height / 2];
  await page.mouse.move(left, top);
  await page.mouse.down();
  return (right, down) => page.mouse.move(left + right, top + down);
}
