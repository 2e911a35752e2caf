/**
 * How long the built editor takes from the choice of a package until its first frame and its timeline are drawn: 300 clips
 * of pictures, captions, films and sounds, as the editor itself saved them.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { writePackage } from '#desktop/service/packages/package-writer.ts';
import { printMedian, ratio } from './measure.ts';
import { startBuiltEditor } from './support/built-editor.ts';

const RUNS = 5;
const folder = mkdtempSync(join(tmpdir(), 'bench-open-'));
mkdirSync(join(folder, 'media'));

function makeMedia(
  count: number,
  extension: string,
  source: (index: number) => string,
  args: string[],
): string[] {
  return Array.from({ length: count }, (_, index) => {
    const name = `media/${index}.${extension}`;
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source(index), ...args, join(folder, name)]);
    return name;
  });
}

const moving = (index: number) => `testsrc2=s=1280x720:r=30,hue=h=${index * 9}`;
const pictures = makeMedia(40, 'jpg', moving, ['-frames:v', '1']);
const films = makeMedia(6, 'mp4', moving, ['-t', '4', '-preset', 'ultrafast']);
const sounds = makeMedia(4, 'm4a', (index) => `sine=${220 * (index + 1)}`, ['-t', '4']);

/** Every three seconds two pictures, a film, a caption and a sound begin. After `variety` rounds they repeat. */
function clip(index: number, variety: number): object {
  const round = Math.floor(index / 5);
  const turn = round % variety;
  const pick = (names: string[], at = turn) => ({ src: names[at % names.length] });
  const content = [
    pick(films),
    { ...pick(pictures, turn * 2), placement: { x: -300, y: 0, scale: 0.4 } },
    { ...pick(pictures, turn * 2 + 1), placement: { x: 300, y: 0, scale: 0.4 } },
    { text: { content: `Caption ${turn}` } },
    pick(sounds),
  ][index % 5];
  return {
    id: `clip-${index}`,
    trackId: `track-${index % 5}`,
    timing: { start: round * 3, end: round * 3 + 3 },
    ...content,
  };
}

/** Runs in the page: the milliseconds from the next choice of a file until all of it shows. */
async function timeOpening(): Promise<number> {
  const began = await new Promise<number>((resolve) =>
    addEventListener('change', () => resolve(performance.now()), { capture: true, once: true }),
  );
  const isReady = (media: HTMLImageElement | HTMLVideoElement) =>
    'complete' in media ? media.complete : media.readyState >= 2;
  const shown = () => [
    ...document.querySelectorAll<HTMLImageElement>('.placement[style*=block] > :is(img, video)'),
  ];
  const isOpen = () => document.getElementById('status')!.textContent.includes('열었습니다');
  const nextFrame = () => new Promise(requestAnimationFrame);
  while (!(isOpen() && document.querySelector('.layer-range') && shown().every(isReady))) await nextFrame();
  await nextFrame();
  await new Promise((resolve) => setTimeout(resolve));
  // Reading a pixel waits until the GPU has drawn it.
  const gl = document.querySelector<HTMLCanvasElement>('.gl-preview')!.getContext('webgl2')!;
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
  return performance.now() - began;
}

async function open(file: string): Promise<{ page: Page; taken: number }> {
  // Nobody can answer the browser's own picker here, so a saved file comes as a download.
  const page = await editor.open({ before: 'delete window.showSaveFilePicker' });
  // Until the sample project has come to rest.
  await page.waitForTimeout(2000);
  const [taken] = await Promise.all([page.evaluate(timeOpening), page.setInputFiles('#load', file)]);
  return { page, taken };
}

/** The clips are written in the short form, which the editor completes once. */
async function savedPackage(count: number, variety: number): Promise<string> {
  const layers = Array.from({ length: count }, (_, index) => clip(index, variety));
  writeFileSync(join(folder, 'project.vimbrel'), JSON.stringify({ layers }));
  const names = ['project.vimbrel', ...pictures, ...films, ...sounds];
  const short = join(folder, `short-${count}.vbrv`);
  await writePackage(
    short,
    names.map((name) => ({ name, file: join(folder, name) })),
  );
  const { page } = await open(short);
  const [download] = await Promise.all([page.waitForEvent('download'), page.keyboard.press('Control+s')]);
  const file = join(folder, `${count}.vbrv`);
  await download.saveAs(file);
  await page.context().close();
  return file;
}

async function measureOpening(name: string, count: number, variety = count) {
  const file = await savedPackage(count, variety);
  const times: number[] = [];
  while (times.length < RUNS) {
    const { page, taken } = await open(file);
    times.push(taken);
    await page.context().close();
  }
  return printMedian(`${name}, at a load of ${loadavg()[0]!.toFixed(1)}`, times);
}

const editor = await startBuiltEditor();
try {
  const few = await measureOpening('5 clips', 5);
  const shared = await measureOpening('300 clips of the same 5 media', 300, 1);
  const many = await measureOpening('300 clips of 110 media', 300);
  ratio('300 clips against 5', many, few);
  ratio('110 media against 5', many, shared);
} finally {
  await editor.close();
  rmSync(folder, { recursive: true });
}
