/*
 * Measures how soon typed text reaches the project file, and prints the times instead of judging
 * them. A page opened on a served project types into a text clip, while a timer reads the file and
 * notes each change.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { serveEditor } from './support/editor.ts';
import { onDisk, openServed } from './support/served-editor.ts';
vi.setConfig({ testTimeout: 500_000 });
const editor = serveEditor();
const workshop = createWorkshop();
afterAll(workshop.close);
const log = (...a: unknown[]) => process.stdout.write(`> ${a.map((x) => typeof x === 'string' ? x : JSON.stringify(x)).join(' ')}\n`);
test('latency', async () => {
    const root = workshop.write({ 'project.vimbrel': { width: 1280, height: 720, layers: [{ id: 'a', text: { content: 'start' } }] } }, `close`);
    const service = await workshop.serve(root, { origins: [editor.address] });
    const page = await openServed(editor, service);
    const { x, y, width, height } = (await page.locator(`[data-layer-id="a"].placement`).boundingBox())!;
    await page.mouse.dblclick(x + width / 2, y + height / 2);
    // Keys typed before the field has focus would go elsewhere.
    await page.locator('.inline-text-edit:focus').waitFor();
    await page.keyboard.press('End');
    for (let i = 0; i < 4; i++) {
      const t = Date.now();
      const seen: string[] = [];
      let last = '';
      // The first tick finds "start" differing from the empty string, so each list begins with the
      // text as it was before the round's changes were saved.
      const watch = setInterval(() => { const c = onDisk(service).layers![0]!.text!.content; if (c !== last) seen.push(`${Date.now() - t}:${c}`); last = c; }, 20);
      await page.keyboard.type(' more words go here', { delay: 60 });
      log('typed', Date.now() - t);
      // Leaves time for saves that come after the last key; the timer still runs.
      await page.waitForTimeout(3500);
      clearInterval(watch);
      log(seen);
    }
  expect(1).toBe(1);
});
