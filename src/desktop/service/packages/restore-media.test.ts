/*
 * Packs 200 generated pictures into one package, the first with a checksum that doesn't match its
 * data, and expects the restore to fail with that entry's error, yet only after the other 199 have
 * reached the copy's media folder.
 */
import { mkdtempSync, readdirSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { crc32 } from 'node:zlib';
import { afterAll, expect, test } from 'vitest';
import { craftZip } from '#core/formats/testing/craft-zip.ts';
import { sha } from '../../system/digest.ts';
import { picture } from '../testing/served-project.ts';
import { restoreMedia } from './restore-media.ts';

const folder = realpathSync(mkdtempSync(join(tmpdir(), 'restore-')));
afterAll(() => rmSync(folder, { recursive: true }));

test('one damaged medium in a package keeps back none of the others', async () => {
  const media = Array.from({ length: 200 }, (_, at) => {
    const data = picture(at);
    return { name: `media/${sha(data)}.png`, data, crc: crc32(data) };
  });
  const [damaged, ...sound] = media;
  const file = join(folder, 'Film.vbrv');
  writeFileSync(file, craftZip([{ ...damaged!, crc: 1 }, ...sound]));
  const root = join(folder, 'copy');
  await expect(restoreMedia(root, file)).rejects.toThrow('Damaged project ZIP entry');
  // Cutting six characters turns `media/x.png` into `x.png`. An exact match also rules out
  // unfinished files left behind.
  expect(readdirSync(join(root, 'media')).sort()).toEqual(sound.map(({ name }) => name.slice(6)).sort());
});
