/**
 * Draws the photos and films of the templates, which are committed: run it after a scene was changed.
 *
 *   node tools/scenes/draw-scenes.mjs [NAME…]
 *   node tools/scenes/draw-scenes.mjs --try FOLDER [--at SECONDS] [--width 640] [--samples 4] NAME…
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright';
import { browserArguments, findChromium } from '../chromium.mjs';
import { photos, videos } from './scenes.mjs';

const here = fileURLToPath(new URL('./', import.meta.url));
const assets = fileURLToPath(new URL('../../src/page/assets/', import.meta.url));
const FRAMES = 30;

/** @param {string} name */
const read = (name) => readFile(join(here, name), 'utf8');

/** A scene may begin with lines such as `//use dunes`. @param {string} name */
async function shaders(name) {
  // Only the scene's own `//use` lines are followed, not those within a part that it names.
  const scene = await read(`${name}.glsl`);
  const used = await Promise.all(
    [...scene.matchAll(/^\/\/use (\S+)/gm)].map(([, part]) => read(`${part}.glsl`)),
  );
  // These lines are copied into `develop.glsl`, which is compiled as a program of its own and
  // wouldn't see the scene's defines. Without a match the result is null, hence the empty list.
  const settings = (scene.match(/^#define (BLOOM|GRAIN|CORNERS|CONTRAST|SATURATION) .*$/gm) ?? []).join('\n');
  // GLSL needs things declared before they are used, so the camera comes first, then the parts,
  // then the scene. `withSettings` inserts after the first line, since `#version` has to stay at
  // the very top.
  const code = [await read('camera.glsl'), ...used, scene].join('\n');
  /** @param {string} shader @param {string} more */
  const withSettings = (shader, more) => shader.replace('\n', `\n${more}\n`);
  // A scene with a `still` function is compiled twice from the same code, and `DRAW_STILL` tells
  // the two apart. For other scenes null makes the painter skip its backdrop.
  const hasStill = scene.includes('vec3 still(');
  return {
    scene: withSettings(code, hasStill ? '#define HAS_STILL' : ''),
    still: hasStill ? withSettings(code, '#define HAS_STILL\n#define DRAW_STILL') : null,
    develop: withSettings(await read('develop.glsl'), settings),
  };
}

/** @param {import('playwright').Page} page @param {string} name @param {{ width: number, height: number }} size */
async function openScene(page, name, { width, height }) {
  const options = { ...(await shaders(name)), width, height };
  // A fresh document drops the painter of the scene before.
  await page.goto('about:blank');
  await page.addScriptTag({ path: join(here, 'painter.js') });
  // The painter stays a global of the page, as its WebGL objects can't be passed to Node. The
  // function returned below reaches it there, so it works only until the page opens another scene.
  await page.evaluate((given) => {
    globalThis.painter = globalThis.createPainter(given);
  }, options);
  /** @param {number} moment @param {number} shutter @param {number} samples @param {string} type @param {number} [quality] */
  return async (moment, shutter, samples, type, quality) => {
    const text = await page.evaluate(
      async (values) => {
        await globalThis.painter.draw(values.exposure);
        return globalThis.painter.picture(values.type, values.quality);
      },
      { exposure: { moment, shutter, samples }, type, quality },
    );
    // The picture crosses from the page as base64 text, because results of `evaluate` are
    // serialized.
    return Buffer.from(text, 'base64');
  };
}

/** @param {import('playwright').Page} page @param {string} name */
async function drawPhoto(page, name) {
  const { moment = 0, quality = 0.88, samples, ...size } = photos[name];
  const draw = await openScene(page, name, size);
  // A shutter of 0 freezes the photo at its moment.
  await writeFile(
    join(assets, 'photos', `${name}.jpg`),
    await draw(moment, 0, samples, 'image/jpeg', quality),
  );
}

/** @param {import('playwright').Page} page @param {string} name */
async function drawVideo(page, name) {
  const { frames, samples, quality, width = 960 } = videos[name];
  // The height follows from 16:9: a width of 800 gives 450, and 640 gives 360. The encoder scales
  // every film to 960 by 540.
  const draw = await openScene(page, name, { width, height: (width * 9) / 16 });
  // These only label the stream. The `scale` filter below does the conversion to the same matrix
  // and range, so change both together.
  const color = [
    '-colorspace',
    'bt709',
    '-color_primaries',
    'bt709',
    '-color_trc',
    'bt709',
    '-color_range',
    'tv',
  ];
  const encoder = spawn(
    'ffmpeg',
    [
      ...['-v', 'error', '-y', '-f', 'image2pipe', '-c:v', 'png', '-r', String(FRAMES), '-i', '-'],
      ...['-vf', 'scale=960:540:flags=lanczos:out_color_matrix=bt709:out_range=tv,format=yuv420p', ...color],
      ...[
        '-c:v',
        'libx264',
        '-preset',
        'veryslow',
        '-crf',
        String(quality),
        '-g',
        '30',
        '-movflags',
        '+faststart',
      ],
      join(assets, 'videos', `${name}.mp4`),
    ],
    { stdio: ['pipe', 'inherit', 'inherit'] },
  );
  for (let frame = 0; frame < frames; frame++) {
    // Frame 45 is drawn at 1.5 seconds, with the shutter open for 1/60 of a second, half the time
    // between two frames.
    const picture = await draw(frame / FRAMES, 0.5 / FRAMES, samples, 'image/png');
    // `write` returns false once its buffer is full. Waiting for `drain` keeps the frames from
    // piling up in memory when ffmpeg is slower than the drawing.
    if (!encoder.stdin.write(picture)) await once(encoder.stdin, 'drain');
  }
  // The end of the input tells ffmpeg to finish the file, so it comes before the wait for `close`.
  encoder.stdin.end();
  const [code] = await once(encoder, 'close');
  if (code) throw new Error(`ffmpeg ended with ${code}`);
}

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    try: { type: 'string' },
    at: { type: 'string', multiple: true, default: ['1'] },
    width: { type: 'string', default: '640' },
    samples: { type: 'string', default: '4' },
  },
});
const browser = await chromium.launch({ executablePath: findChromium(), args: browserArguments });
const page = await browser.newPage();
for (const name of positionals.length ? positionals : [...Object.keys(photos), ...Object.keys(videos)]) {
  const started = performance.now();
  if (values.try) {
    await mkdir(values.try, { recursive: true });
    const { width, height } = photos[name] ?? { width: 960, height: 540 };
    // The height keeps the proportions: `night-market`, 900 by 1600, comes out at 640 by 1138. A
    // film isn't among the photos and takes 960 by 540.
    const scale = Number(values.width) / width;
    const draw = await openScene(page, name, {
      width: Number(values.width),
      height: Math.round(height * scale),
    });
    // Each `--at` gives one more picture from the same painter. Here photos too use the film's
    // shutter and the samples of the command line, not their own.
    for (const at of values.at) {
      const picture = await draw(Number(at), 0.5 / FRAMES, Number(values.samples), 'image/png');
      await writeFile(join(values.try, `${name}-${at}.png`), picture);
    }
  } else if (name in photos) {
    await drawPhoto(page, name);
  } else {
    await drawVideo(page, name);
  }
  console.log(`${name}: ${((performance.now() - started) / 1000).toFixed(1)} s`);
}
await browser.close();
