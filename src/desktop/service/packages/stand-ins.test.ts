/*
 * Checks that a font whose file is gone is taken out of a project instead of getting a substitute
 * file, and that the result can still be packed. The temporary folder never receives the font, so
 * `makeStandIns` finds it missing in both cases.
 */
import { existsSync, mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { StoredProject } from '#core/files/package.ts';
import { packFolder } from './packing.ts';
import { makeStandIns } from './stand-ins.ts';

const folder = realpathSync(mkdtempSync(join(tmpdir(), 'stand-ins-')));
afterAll(() => rmSync(folder, { recursive: true }));

test.each(['the project and a scene', 'a scene alone'])('a lost font of %s is left out', async (users) => {
  const texts = (id: string) => ({
    layers: [{ id: 'title', text: { content: 'Sea', fontFamily: id } }],
    fonts: [{ id, name: 'Letters', src: 'fonts/letters.woff2' }],
  });
  const own = users.startsWith('the project') ? texts('userfont-1') : { layers: [] };
  // The scene has its own id for the same source, so in the first case two ids must give way while
  // the name is reported once.
  const assets = [{ id: 'outro', kind: 'scene', scenePath: 'scenes/outro', scene: texts('userfont-2') }];
  const given = { ...own, assets } as unknown as StoredProject;
  // Rejects if called, so the test fails should a lost font ever reach the making of a media file.
  const ffmpeg = () => Promise.reject(new Error('No font is made with FFmpeg'));
  const { project, files, lost, drop } = await makeStandIns(folder, given, {
    ffmpeg,
    asFound: false,
  });
  expect([lost, files.size]).toEqual([['Letters'], 0]);
  expect(JSON.stringify(project)).not.toMatch(/userfont|letters/);
  expect(project.assets![0]!.scene!.layers[0]!.text!.fontFamily).toBe('sans-serif');
  const copy = join(folder, `${users}.vbrv`);
  await packFolder(folder, copy, { project, standIns: files, history: null, contentAddressed: true });
  await drop();
  expect(existsSync(copy)).toBe(true);
});
