/** Whatever keeps a project from being saved, the person ends with a file that holds the last edit. */
import { renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { HostWindow } from '#desktop/host/host.ts';
import { packFolder } from '#desktop/service/packages/packing.ts';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { createDesk, type Desk } from './support/application.ts';
import { twoClips } from './support/two-clips.ts';

vi.setConfig({ testTimeout: 300_000 });

const workshop = createWorkshop();
let desk: Desk;
beforeAll(async () => {
  desk = await createDesk();
});
afterAll(async () => {
  await desk.close();
  await workshop.close();
});

const moveTo = (window: HostWindow, x: number) =>
  window.evaluate(`(() => {
    document.querySelector('[data-group="basic"]').click();
    const field = document.getElementById('x');
    field.focus();
    field.value = '${x}';
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
    field.blur();
  })()`);

async function placeIn(file: string): Promise<number> {
  const service = await workshop.serve(file);
  const { project } = await service.read();
  await service.close();
  return project.layers[1].placement.x;
}

test('a project whose file was replaced, renamed or deleted is saved as a copy', async () => {
  const source = workshop.write(twoClips, 'film');
  const file = join(desk.folder, 'Film.vbrv');
  await packFolder(source, file, { contentAddressed: true });
  const started = await desk.start(file);
  const { projects } = started.application;
  const editor = await projects.open(file);

  const harms = [
    () => packFolder(source, file, { project: { layers: [], note: 'theirs' } as never }),
    () => renameSync(file, `${file}.renamed`),
    () => rmSync(`${file}.renamed`),
  ];
  for (const [index, harm] of harms.entries()) {
    await harm();
    await moveTo(editor.window, 100 + index);
    const target = join(desk.folder, `Exported ${index}.vbrv`);
    const { projectId } = editor.service;
    expect(
      await started.control('POST', '/export-project', { projectId, target, includeHistory: true }),
    ).toEqual({ status: 200, value: { file: target, usedOnly: false } });
    expect(await placeIn(target)).toBe(100 + index);
  }

  await moveTo(editor.window, 200);
  started.answer = 2;
  started.file = join(desk.folder, 'Last.vbrv');
  expect(await projects.close(editor)).toBe(true);
  expect(started.questions).toHaveLength(1);
  expect(await placeIn(started.file)).toBe(200);
});
