/** What phones and other recorders write, read as the editor does: a card of colours that shows the number of each frame. */
import { execFile } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { displaySize } from '#core/media/display-size.ts';
import { resolveProjectPath } from '../service/project-paths.ts';
import { createLocalMedia, type LocalMedia } from './local-media.ts';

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

const RATE = 30;
const COUNT = 60;
/** None is wholly dark: wide colours have few steps there. */
const BARS = [
  [190, 190, 190],
  [190, 190, 60],
  [60, 190, 190],
  [60, 190, 60],
  [190, 60, 190],
  [190, 60, 60],
  [60, 60, 190],
];
/** Below the colours the frame's number, one stripe a bit. */
const stripes = "geq=lum='if(mod(floor(N/pow(2,X)),2),235,16)':cb=128:cr=128";
const card = (width: number, height: number) =>
  `color=s=8x2:r=${RATE},${stripes},scale=${width}:${height / 2}:flags=neighbor,format=rgb24[n];` +
  BARS.map(
    ([r, g, b], at) =>
      `color=0x${hex(r!)}${hex(g!)}${hex(b!)}:s=${width / 8}x${height / 2}:r=${RATE},format=rgb24[c${at}];`,
  ).join('') +
  `color=black:s=${width / 8}x${height / 2}:r=${RATE},format=rgb24[c7];` +
  `[c0][c1][c2][c3][c4][c5][c6][c7]hstack=8[c];[c][n]vstack`;
const hex = (value: number) => value.toString(16).padStart(2, '0');

const named = (matrix: string) =>
  `scale=out_color_matrix=${matrix}:out_range=tv,format=yuv444p,setparams=color_primaries=bt709:color_trc=bt709:colorspace=bt709:range=tv`;
const hdr = (transfer: string) => [
  '-vf',
  `${named('bt709')},zscale=matrix=bt2020nc:transfer=${transfer}:primaries=bt2020:range=limited,format=yuv420p10le`,
  ...['-c:v', 'libx265', '-x265-params'],
  `log-level=none:crf=8:colorprim=bt2020:transfer=${transfer}:colormatrix=bt2020nc`,
];
const x264 = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '8', '-pix_fmt', 'yuv420p'];
const gaps = ['-vf', "select='lt(n,15)+not(mod(n,4))+gt(n,44)'", '-fps_mode', 'vfr'];

const run = (...args: string[]) =>
  promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...args], { encoding: 'buffer', maxBuffer: 2 ** 28 });

function shown(rgba: Buffer, width: number, height: number, frame = 0) {
  const pixel = (x: number, y: number) => {
    const at = ((frame * height + Math.floor(y * height)) * width + Math.floor(x * width)) * 4;
    return [...rgba.subarray(at, at + 3)];
  };
  const bits = Array.from({ length: 8 }, (_, bit) => (pixel((bit + 0.5) / 8, 0.75)[0]! > 128 ? 1 << bit : 0));
  return {
    number: bits.reduce((sum, bit) => sum + bit),
    colours: BARS.map((_, at) => pixel((at + 0.5) / 8, 0.25)),
  };
}

const worst = (colours: number[][]) =>
  Math.max(...colours.flatMap((colour, bar) => colour.map((level, at) => Math.abs(level - BARS[bar]![at]!))));

/** The frame that stands at each step where the recorder left some out. */
const held = (frame: number) => (frame < 15 || frame > 44 ? frame : Math.max(14, frame - (frame % 4)));

test.concurrent.each<[string, string, [number, number], string[], ((frame: number) => number)?]>([
  ['an ordinary film', 'plain.mp4', [320, 180], x264],
  ['a phone that leaves pictures out', 'gaps.mp4', [320, 180], [...gaps, ...x264], held],
  [
    'HEVC that leaves pictures out',
    'gaps.mov',
    [320, 180],
    [...gaps, '-c:v', 'libx265', '-x265-params', 'log-level=none:crf=8'],
    held,
  ],
  ['high dynamic range, HLG', 'hlg.mp4', [320, 180], hdr('arib-std-b67')],
  ['high dynamic range, PQ', 'pq.mp4', [320, 180], hdr('smpte2084')],
  ['wide pixels', 'wide.mp4', [240, 180], ['-vf', `scale=out_color_matrix=bt601,setsar=4/3`, ...x264]],
  ['RGB in high definition', 'rgb.mov', [1280, 720], ['-c:v', 'qtrle']],
  ['ProRes of a small picture', 'small.mov', [320, 180], ['-c:v', 'prores_ks', '-profile:v', '2']],
  [
    'ProRes that names its colours',
    'named.mov',
    [320, 180],
    ['-vf', named('bt709'), '-c:v', 'prores_ks', '-profile:v', '2'],
  ],
])('%s comes out as it went in', async (_, name, [width, height], args, expected = (frame) => frame) => {
  await run(
    ...['-f', 'lavfi', '-i', card(width, height)],
    ...['-t', String(COUNT / RATE), ...args, join(root, name)],
  );
  const prepared = await media.prepare(name);
  const size = displaySize(prepared.video!);
  expect(size).toEqual([name === 'wide.mp4' ? 320 : width, height]);
  expect(prepared.video!.fps).toBe(RATE);

  for (const path of new Set([name, prepared.path])) {
    const [w, h] = size;
    const { stream } = await media.frames(path, { start: 0, width: w, height: h, fps: RATE });
    const pieces: Buffer[] = [];
    for await (const piece of stream) pieces.push(piece);
    const rgba = Buffer.concat(pieces);
    const frames = Array.from({ length: rgba.length / (w * h * 4) }, (_, at) => shown(rgba, w, h, at));
    expect(frames.map(({ number }) => number).slice(0, COUNT)).toEqual(
      Array.from({ length: COUNT }, (_, at) => expected(at)),
    );
    expect(frames.length).toBeLessThanOrEqual(COUNT + 1);
    expect(
      worst(frames[5]!.colours),
      `colours of ${path}: ${frames[5]!.colours.join(' ')}`,
    ).toBeLessThanOrEqual(8);

    const still = await media.frame(path, { time: 30.01 / RATE, width: w, height: h, raw: true });
    expect(shown(readFileSync(still), w, h).number).toBe(expected(30));
  }
  if (prepared.proxy) {
    const { stderr } = await promisify(execFile)('ffmpeg', ['-i', join(root, prepared.path)]).catch(
      (error) => error,
    );
    expect(stderr, 'the copy says which colours it has').toMatch(/yuv420p\(tv, bt709/);
  }
});

test('the sound of a film in fragments sets in with its pictures', async () => {
  // Nothing in such a file takes back the time by which its pictures wait for those that come before them.
  await run(
    ...['-f', 'lavfi', '-i', 'testsrc=s=64x64:r=25:d=1', '-f', 'lavfi', '-i', 'sine=f=1000:d=1'],
    ...['-c:v', 'libx264', '-pix_fmt', 'yuv420p', '-g', '15', '-c:a', 'aac'],
    ...['-movflags', 'frag_keyframe+empty_moov+default_base_moof', join(root, 'fragments.mp4')],
  );
  const { stdout } = await run(
    '-i',
    join(root, 'fragments.mp4'),
    '-map',
    '0:v',
    '-copyts',
    '-f',
    'framecrc',
    '-',
  );
  const begins = Number(/^0,\s*\d+,\s*(\d+)/m.exec(stdout.toString())![1]) / 25;
  const samples = readFileSync(await media.audio('fragments.mp4', { length: 1 }));
  let at = 0;
  while (Math.abs(samples.readInt16LE(at * 4)) < 500) at++;
  expect(begins).toBeGreaterThan(0.03);
  expect(Math.abs(at / 48_000 - begins)).toBeLessThan(0.015);
});
