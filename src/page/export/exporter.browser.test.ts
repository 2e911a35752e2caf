import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { savable } from '#core/document/testing.ts';
import type { Layer, Project, VideoSettings } from '#core/document/types.ts';
import { wavHeader } from '#core/formats/wav.ts';
import { readZipDirectorySync } from '#core/formats/zip-reader.ts';
import { forgetMedia, registerMedia } from '#core/media/media-store.ts';
import { runWithFiles } from '#page/media/prores.ts';
import { FILM_HEIGHT, FILM_WIDTH, numberedFilm, numberIn } from '#page/media/testing/numbered-film.ts';
import { byteSource, createVideoSequence } from '#page/media/video-sequence.ts';
import { type ExportOptions, exportProject, lastExportReport, renderFrames } from './exporter.ts';
import type { Bytes, Sink } from './file-sink.ts';

vi.setConfig({ testTimeout: 60_000 });
const size = { width: FILM_WIDTH, height: FILM_HEIGHT };
let film30: string;

beforeAll(async () => {
  film30 = registerMedia(await numberedFilm({ frames: 150, fps: '30' }));
});
afterAll(() => forgetMedia([]));
afterEach(() => void vi.restoreAllMocks());

/** A clip that fills the canvas. */
function filmClip(video: Partial<VideoSettings> = {}, fields: Partial<Layer> = {}): Layer {
  const placement = { x: 0, y: 0, scale: 1.25 };
  const playback = { duration: 5, fps: 30, ...video };
  return { id: 'film', src: film30, dimensions: size, placement, video: playback, ...fields } as Layer;
}
function project(layers: Layer[], fields: Partial<Project> = {}): Project {
  return savable({ ...size, fps: 30, durationInFrames: 30, layers, ...fields } as Project);
}

function collector(write?: (bytes: Bytes) => void): Sink & { parts: Bytes[] } {
  const parts: Bytes[] = [];
  return {
    parts,
    async write(bytes) {
      write?.(bytes);
      parts.push(bytes);
    },
    abort: async () => {},
    close: async () => ({ name: 'film' }),
  };
}
async function exported(of: Project, options: Partial<ExportOptions> = {}): Promise<Blob> {
  const sink = collector();
  await exportProject(of, { format: 'mp4', sink, ...options });
  return new Blob(sink.parts);
}

async function numbersOf(film: Blob): Promise<number[]> {
  const sequence = (await createVideoSequence(await byteSource({ blob: film })))!;
  const numbers: number[] = [];
  for (const { pts } of sequence.track.samples) numbers.push(numberIn((await sequence.frameAt(pts))!));
  sequence.close();
  return numbers;
}
const frames = (count: number, numberAt: (frame: number) => number) =>
  Array.from({ length: count }, (_, at) => numberAt(at));

test.each([
  ['24000/1001', 23.98],
  ['25', 25],
  ['30000/1001', 29.97],
  ['50', 50],
  ['60000/1001', 59.94],
])('a film at %s shows its own pictures, also late in it', async (rate, fps) => {
  const [over, under = 1] = rate.split('/').map(Number) as [number, number?];
  const src = registerMedia(await numberedFilm({ frames: 4000, fps: rate }));
  const duration = (4000 * under) / over;
  const start = Math.floor(duration - 2);
  const numbers = await numbersOf(await exported(project([filmClip({ duration, fps, start }, { src })])));
  expect(numbers).toEqual(frames(30, (frame) => Math.round((start + frame / 30) * (over / under))));
  expect(lastExportReport()).toMatchObject({
    status: 'complete',
    clips: [{ path: 'webcodecs', reason: null }],
    sequenceFrames: 30,
    fallbackFrames: 0,
  });
});

test.each([
  ['trimmed', { start: 1, end: 3 }, (frame: number) => 30 + frame],
  ['twice as fast', { speed: 2 }, (frame: number) => 2 * frame],
  ['backwards', { reverse: true, start: 1, end: 2, loop: false }, (frame: number) => 59 - frame],
  ['in a loop', { start: 1, end: 1.5 }, (frame: number) => 30 + (frame % 15)],
  ['held', { freeze: 2 }, () => 60],
] satisfies [string, Partial<VideoSettings>, (frame: number) => number][])(
  'a clip that plays %s',
  async (_, video, numberAt) => {
    expect(await numbersOf(await exported(project([filmClip(video)])))).toEqual(frames(30, numberAt));
  },
);

test('only the output range is written, and a clip outside it opens nothing', async () => {
  const late = filmClip({}, { id: 'late', timing: { start: 2, end: 3 } });
  const range = { durationInFrames: 90, output: { start: 0.5, end: 1.5 } };
  const progress = vi.fn();
  const film = await exported(project([filmClip(), late], range), { onProgress: progress });
  expect(await numbersOf(film)).toEqual(frames(30, (frame) => 15 + frame));
  expect(lastExportReport()?.clips.map(({ id }) => id)).toEqual(['film']);
  expect(progress.mock.lastCall).toEqual([30, 30]);
});

test('an odd canvas loses its last column and row, and H.264 its key frames come every two seconds', async () => {
  const of = project([filmClip()], { width: 193, height: 65, durationInFrames: 70 });
  const sequence = (await createVideoSequence(await byteSource({ blob: await exported(of) })))!;
  const { codedWidth, codedHeight, samples } = sequence.track;
  sequence.close();
  expect([codedWidth, codedHeight]).toEqual([192, 64]);
  expect(samples.flatMap(({ key }, index) => (key ? [index] : []))).toEqual([0, 60]);
});

test('a transparent film keeps size, colours and alpha', async () => {
  const [width, height] = [193, 91];
  const of = project([filmClip()], { width, height, durationInFrames: 12 });
  const film = await exported(of, { format: 'prores-mov' });
  const { code, log, outputs } = await runWithFiles({
    files: [{ name: 'film.mov', data: film }],
    args: [
      ...['-hide_banner', '-loglevel', 'warning', '-i', 'film.mov'],
      ...['-f', 'rawvideo', '-pix_fmt', 'rgba', 'out.raw'],
    ],
    outputs: ['out.raw'],
  });
  expect([code, log]).toEqual([0, []]);
  const pixels = new Uint8ClampedArray(outputs['out.raw'] as ArrayBuffer);
  const bytes = width * height * 4;
  expect(pixels.length).toBe(bytes * 12);
  const seventh = new ImageData(pixels.slice(7 * bytes, 8 * bytes), width, height);
  expect(numberIn(await createImageBitmap(seventh), { width, height })).toBe(7);
  const alphaAt = (y: number) => seventh.data[(y * width + 5) * 4 + 3];
  expect([alphaAt(3), alphaAt(45), alphaAt(88)]).toEqual([0, 255, 0]);
});

test('a ZIP holds one transparent picture a frame', async () => {
  const zip = await exported(project([filmClip()], { durationInFrames: 3 }), {
    format: 'png-zip',
    baseName: 'a',
  });
  const entries = readZipDirectorySync(new Uint8Array(await zip.arrayBuffer()));
  expect([...entries.keys()]).toEqual(['a_0000.png', 'a_0001.png', 'a_0002.png']);
});

test.each(['mp4', 'prores-mov', 'png-zip'] as const)(
  'a canceled %s export stops and lets everything go',
  async (format) => {
    const lost = vi.spyOn(WebGL2RenderingContext.prototype, 'getExtension');
    const controller = new AbortController();
    const { signal } = controller;
    const onProgress = (done: number) => done >= 1 && controller.abort();
    const long = project([filmClip()], { durationInFrames: 2000 });
    await expect(exported(long, { format, signal, onProgress })).rejects.toMatchObject({
      name: 'AbortError',
    });
    expect(lastExportReport()?.status).toBe('canceled');
    expect(lost, 'the graphics context is given up').toHaveBeenCalledWith('WEBGL_lose_context');
  },
);

test('an MP3 that was canceled while it was encoded is not written', async () => {
  const tone = new Blob([wavHeader(48_000), new Int16Array(96_000).fill(9000)], { type: 'audio/wav' });
  const video = { duration: 1, muted: false, volume: 1, hasAudio: true };
  const of = project([filmClip(video, { src: registerMedia(tone) })]);
  const controller = new AbortController();
  const sink = collector();
  const onProgress: ExportOptions['onProgress'] = (_done, _total, info) => {
    if (info?.phase === 'encode') controller.abort();
  };
  const canceled = exportProject(of, { format: 'mp3', sink, signal: controller.signal, onProgress });
  await expect(canceled).rejects.toMatchObject({ name: 'AbortError' });
  expect(sink.parts).toEqual([]);
});

test('a full disk and a failing encoder fail the export with their own message, and the next one works', async () => {
  const of = project([filmClip()], { durationInFrames: 90 });
  const full = collector(() => {
    throw new Error('disk full at https://example.org/secret?key=1');
  });
  await expect(exportProject(of, { format: 'mp4', sink: full })).rejects.toThrow('disk full');
  expect(lastExportReport()).toMatchObject({
    status: 'failed',
    error: { message: 'disk full at [URL omitted]' },
  });

  const encode = vi.spyOn(VideoEncoder.prototype, 'encode').mockImplementation(() => {
    throw new Error('encoder broke');
  });
  await expect(exported(of)).rejects.toThrow('encoder broke');
  encode.mockRestore();
  expect((await numbersOf(await exported(of))).length).toBe(90);
});

test('a graphics context lost in the middle costs no picture', async () => {
  const of = project([filmClip()], { durationInFrames: 60 });
  let context: WebGL2RenderingContext | null = null;
  const getContext = OffscreenCanvas.prototype.getContext;
  vi.spyOn(OffscreenCanvas.prototype, 'getContext').mockImplementation(function (
    this: OffscreenCanvas,
    ...args
  ) {
    const made = getContext.apply(this, args as never);
    if (args[0] === 'webgl2') context = made as WebGL2RenderingContext;
    return made as never;
  });
  const onProgress = (done: number) => {
    const loss = done === 20 && context?.getExtension('WEBGL_lose_context');
    if (!loss) return;
    loss.loseContext();
    setTimeout(() => loss.restoreContext(), 50);
  };
  expect(await numbersOf(await exported(of, { onProgress }))).toEqual(frames(60, (frame) => frame));
});

test('where the GPU does not convert, the canvas itself is encoded', async () => {
  const refused = vi
    .spyOn(WebGL2RenderingContext.prototype, 'copyTexSubImage2D')
    .mockImplementation(function (this: WebGL2RenderingContext) {
      this.enable(0);
    });
  expect(await numbersOf(await exported(project([filmClip()])))).toEqual(frames(30, (frame) => frame));
  expect(refused).toHaveBeenCalledOnce();
});

test('chosen frames are drawn in their order, at their nearest frame', async () => {
  const pictures = await renderFrames(project([filmClip()]), [12.4, -3, 99]);
  const numbers = await Promise.all(
    pictures.map(async (picture) => numberIn(await createImageBitmap(picture))),
  );
  expect(numbers).toEqual([12, 0, 29]);
});
