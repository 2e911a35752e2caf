/** What phones and other recorders write, read as the editor does: a card of colours that shows the number of each frame. */
import { execFile } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { displaySize } from '#core/media/display-size.ts';
import { COUNT, RATE, RECORDED, readCard, soundDelay } from '#core/media/testing/recorded-card.ts';
import { recordFilm } from '../../../tests/support/recorded-films.ts';
import { resolveProjectPath } from '../service/project-paths.ts';
import { createLocalMedia, type LocalMedia } from './local-media.ts';

// Several films are encoded at once, on a machine that may do more beside it.
vi.setConfig({ testTimeout: 240_000 });
/**
 * Set once before the tests and shared by them while they run at the same time. The cache lies
 * beside the project, not in it.
 */
let folder: string;
let root: string;
let media: LocalMedia;

beforeAll(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'recorded-')));
  root = join(folder, 'project');
  mkdirSync(root);
  media = createLocalMedia({ root, inside: resolveProjectPath, cache: join(folder, 'cache') });
});
afterAll(() => rmSync(folder, { recursive: true }));

test.concurrent.each(RECORDED)('%s comes out as it went in', async (_, film) => {
  // A film that says nothing else must show its frames in order and at its stored size; one turned
  // on its side, for example, can name another.
  const { name, expected = (frame) => frame, shown = [film.width, film.height] } = film;
  await recordFilm(film, join(root, name));
  const prepared = await media.prepare(name);
  const { video } = await media.probe(prepared.path);
  expect(video, 'browsers would show both moments at once').not.toHaveProperty('interlaced');
  const [width, height] = displaySize(prepared.video!);
  expect([width, height]).toEqual(shown);
  expect(prepared.video!.fps).toBe(RATE);
  expect(Math.abs(prepared.duration - COUNT / RATE)).toBeLessThan(0.1);

  // Reads pictures from the given frame to the end as raw RGBA, four bytes a pixel, so the length
  // of the whole tells how many there are.
  async function cardsFrom(path: string, frame: number) {
    const { stream } = await media.frames(path, { start: frame / RATE, width, height, fps: RATE });
    const pieces: Buffer[] = [];
    for await (const piece of stream) pieces.push(piece);
    const rgba = Buffer.concat(pieces);
    return Array.from({ length: rgba.length / (width * height * 4) }, (_, at) =>
      readCard(rgba, width, height, at),
    );
  }

  // When the film is played as it is, both paths are the same and the set keeps one.
  for (const path of new Set([name, prepared.path])) {
    const cards = await cardsFrom(path, 0);
    // Pictures after the last card are left out here; their number is limited just below.
    expect(cards.map(({ number }) => number).slice(0, COUNT)).toEqual(
      Array.from({ length: COUNT }, (_, at) => expected(at)),
    );
    expect(cards.length).toBeLessThanOrEqual(COUNT + 1 + (film.late ?? 0));
    expect(Math.max(...cards.map(({ off }) => off)), path).toBeLessThanOrEqual(8);

    if (path !== name) continue;
    // In some films a key picture is stored before this one, and shown after it.
    const rest = await cardsFrom(path, 34);
    expect(rest.map(({ number }) => number)).toEqual(cards.slice(34).map(({ number }) => number));
    // This lies a hundredth of a frame after the last picture begins, so rounding can't fall back
    // to the one before.
    const still = await media.frame(path, { time: (COUNT - 0.99) / RATE, width, height, raw: true });
    expect(readCard(readFileSync(still), width, height).number).toBe(expected(COUNT - 1));
    const thumbnail = readFileSync(await media.frame(path, { time: 14.01 / RATE, width: 128, raw: true }));
    // Only the width was asked for, so the height follows from the bytes: four for each pixel, 128
    // pixels in a row.
    const small = readCard(thumbnail, 128, thumbnail.length / 4 / 128);
    expect(small.number).toBe(expected(14));
    expect(small.off).toBeLessThanOrEqual(8);

    const sound = readFileSync(await media.audio(path, { start: 0, length: COUNT / RATE }));
    expect(soundDelay(new Int16Array(new Uint8Array(sound).buffer), film)).toBeLessThan(0.015);
  }
  const scrubbed = await media.scrub(name);
  if (scrubbed.ready) {
    // Frames are read by a path inside the project, so the copy is brought there from the cache
    // under a name of its own.
    copyFileSync(media.cacheFile(scrubbed.key, scrubbed.name), join(root, `${name}-scrub.mp4`));
    const cards = await cardsFrom(`${name}-scrub.mp4`, 0);
    expect(cards.map(({ number }) => number).slice(0, COUNT)).toEqual(
      Array.from({ length: COUNT }, (_, at) => expected(at)),
    );
  }
  if (!prepared.proxy) return;
  const copy = await media.probe(prepared.path);
  expect(copy.video, 'browsers find each picture of the copy').not.toHaveProperty('lead');
  if (!film.late) {
    // Without an output file FFmpeg prints its banner and exits with an error. The rejected
    // promise carries that text in stderr, so the error itself is taken as the result.
    const { stderr } = await promisify(execFile)('ffmpeg', ['-i', join(root, prepared.path)]).catch(
      (error) => error,
    );
    // After the range a colour space starting with bt must follow, with no "unknown" later on the
    // same line.
    expect(stderr, 'the copy says which colours it has').toMatch(/yuvj?420p\(\w+, bt(?!.*unknown)/);
  }
});
