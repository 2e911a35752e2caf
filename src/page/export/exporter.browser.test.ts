/*
 * Exports small films in a real browser and reads the finished files back; a number drawn into
 * each picture tells which source frame it shows. Projects are built from clips of one shared
 * film, exported into a sink in memory and decoded again, while the export's report tells how the
 * pictures were read and how it ended. The later tests break, delay or watch workers, encoders and
 * graphics contexts through their prototypes and constructors. The report is that of the latest
 * export, so it has to be read before the next one starts.
 */
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { savable } from '#core/document/testing.ts';
import { boxes } from '#core/formats/mp4-index.ts';
import { wavHeader } from '#core/formats/wav.ts';
import { readZipDirectorySync } from '#core/formats/zip-reader.ts';
import { configureMediaResources } from '#core/media/adaptive-media.ts';
import { forgetMedia, registerMedia } from '#core/media/media-store.ts';
import type { Layer, Project, VideoSettings } from '#core/records/project.ts';
import { runWithFiles } from '../media/engine.ts';
import { FILM_HEIGHT, FILM_WIDTH, numberedFilm, numberIn } from '../media/testing/numbered-film.ts';
import { byteSource, createVideoSequence } from '../media/video-sequence.ts';
import { type ExportOptions, exportProject, lastExportReport, renderFrames } from './exporter.ts';
import type { ByteSink, Bytes } from './file-sink.ts';

const size = { width: FILM_WIDTH, height: FILM_HEIGHT };
let film30: string;

beforeAll(async () => {
  film30 = registerMedia(await numberedFilm({ frames: 150, fps: '30' }));
});
afterAll(() => forgetMedia([]));
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** A clip that fills the canvas. */
function filmClip(video: Partial<VideoSettings> = {}, fields: Partial<Layer> = {}): Layer {
  const placement = { x: 0, y: 0, scale: 1.25 };
  const playback = { duration: 5, fps: 30, ...video };
  return { id: 'film', src: film30, dimensions: size, placement, video: playback, ...fields } as Layer;
}
function project(layers: Layer[], fields: Partial<Project> = {}): Project {
  return savable({ ...size, fps: 30, durationInFrames: 30, layers, ...fields } as Project);
}

/**
 * The callback runs before the part is kept, so one that throws leaves its part out; in an async
 * method the throw becomes a rejection, as from a failing disk.
 */
function collector(write?: (bytes: Bytes) => void): ByteSink & { parts: Bytes[] } {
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
  ['30', 30],
  ['50', 50],
  ['60000/1001', 59.94],
])('a film at %s shows its own pictures, also late in it and however it is played', async (rate, fps) => {
  const [over, under = 1] = rate.split('/').map(Number) as [number, number?];
  const src = registerMedia(await numberedFilm({ frames: 4000, fps: rate }));
  const duration = (4000 * under) / over;
  // 4000 pictures at 24000/1001 last 166.83 seconds, so start is 163. The three seconds left cover
  // the greatest need, the two seconds that double speed plays.
  const start = Math.floor(duration - 3);
  // Each for a second, with how many thirtieths of a second after `start` a frame of it shows.
  const ways: [Partial<VideoSettings>, (frame: number) => number][] = [
    [{}, (frame) => frame],
    [{ speed: 2 }, (frame) => 2 * frame],
    [{ reverse: true, end: start + 1, loop: false }, (frame) => 29 - frame],
    [{ end: start + 0.5 }, (frame) => frame % 15],
    [{ freeze: start + 1 }, () => 30],
  ];
  // Each way takes its own second of the timeline: five times 30 frames make the 150 expected
  // below.
  const clips = ways.map(([video], at) =>
    filmClip(
      { duration, fps, start, ...video },
      { id: `film${at}`, src, timing: { start: at, end: at + 1 } },
    ),
  );
  const numbers = await numbersOf(await exported(project(clips, { durationInFrames: 150 })));
  // Turns thirtieths of a second into picture numbers of the source. At 24000/1001 with start 163
  // the first frame wants 163 × 30 × 24000 / (30 × 1001) = 3908.09, so picture 3908 is right.
  const nearest = ways.flatMap(([, place]) =>
    frames(30, (frame) => ((start * 30 + place(frame)) * over) / (30 * under)),
  );
  // Exactly between two pictures either will do.
  const wrong = nearest.flatMap((wanted, frame) =>
    Math.abs(numbers[frame]! - wanted) <= 0.500001 ? [] : { frame, wanted, shown: numbers[frame] },
  );
  // At 25 pictures a second frame 3 wants 2.5 beyond the start, which is why a distance of one
  // half is allowed. Comparing the list itself makes a failure print the frame, the wanted and the
  // shown number.
  expect([numbers.length, wrong]).toEqual([150, []]);
  expect(lastExportReport()).toMatchObject({ status: 'complete', sequenceFrames: 150, fallbackFrames: 0 });
});

test('only the output range is written, and a clip outside it opens nothing', async () => {
  const late = filmClip({}, { id: 'late', timing: { start: 2, end: 3 } });
  // From 0.5 to 1.5 seconds are the frames 15 to 44; the late clip starts at 2, inside the project
  // but after the range.
  const range = { durationInFrames: 90, output: { start: 0.5, end: 1.5 } };
  const progress = vi.fn();
  const film = await exported(project([filmClip(), late], range), { onProgress: progress });
  expect(await numbersOf(film)).toEqual(frames(30, (frame) => 15 + frame));
  expect(lastExportReport()?.clips.map(({ id }) => id)).toEqual(['film']);
  expect(progress.mock.lastCall).toEqual([30, 30]);
});

test.each([
  ['at a cut', 15, 0],
  ['at the very end', 30, 14],
])('a range shorter than a frame %s still shows a picture', async (_, frame, shown) => {
  // Both clips begin with picture 0, so 0 at the cut means the second clip's first frame, where
  // the first clip would show 14. At the end, frame 30 lies beyond the project, and its last
  // frame, picture 14, is shown.
  const halves = [0, 0.5].map((start, at) =>
    filmClip({}, { id: `half${at}`, timing: { start, end: start + 0.5 } }),
  );
  const output = { start: (frame - 0.3) / 30, end: frame / 30 };
  expect(await numbersOf(await exported(project(halves, { output })))).toEqual([shown]);
});

test('an odd canvas loses its last column and row, and H.264 its key frames come every two seconds', async () => {
  // 70 frames at 30 a second pass the two-second mark once, so key frames are due at 0 and 60
  // only.
  const of = project([filmClip()], { width: 193, height: 65, durationInFrames: 70 });
  const sequence = (await createVideoSequence(await byteSource({ blob: await exported(of) })))!;
  const { codedWidth, codedHeight, samples } = sequence.track;
  sequence.close();
  expect([codedWidth, codedHeight]).toEqual([192, 64]);
  expect(samples.flatMap(({ key }, index) => (key ? [index] : []))).toEqual([0, 60]);
});

test('the count of a transparent film never goes back while frames are drawn ahead of those that are written', async () => {
  const progress = vi.fn();
  // A machine that encodes several batches at a time, of four frames each.
  configureMediaResources(() => ({ cpus: 8, totalMemoryBytes: 16 * 2 ** 30 }));
  // Restoring mocks doesn't undo this setting, so the test takes it back itself, also when it
  // fails.
  onTestFinished(() => configureMediaResources(() => null));
  const of = project([filmClip()], { width: 1280, height: 720, durationInFrames: 16 });
  await exported(of, { format: 'prores-mov', onProgress: progress });
  const counts = progress.mock.calls.map(([done]) => done);
  expect(counts).toEqual(counts.toSorted((a, b) => a - b));
  expect(counts.at(-1)).toBe(16);
});

test.each([false, true])(
  'a transparent film keeps size, colours and alpha (the GPU is lost meanwhile: %s)',
  async (isLost) => {
    const [width, height] = [193, 91];
    // At half its speed, so that each picture stands for two frames.
    const of = project([filmClip({ speed: 0.5 })], { width, height, durationInFrames: 12 });
    const { getBufferSubData } = WebGL2RenderingContext.prototype;
    const read = vi.spyOn(WebGL2RenderingContext.prototype, 'getBufferSubData');
    read.mockImplementation(function (this: WebGL2RenderingContext, ...args) {
      // A call is counted before this body runs, so 4 means the fourth read. That read returns
      // with its array unfilled, while the context is lost only 20 milliseconds later and still
      // looks intact at that moment.
      if (!isLost || read.mock.calls.length !== 4) return getBufferSubData.apply(this, args);
      // The browser tells of it later.
      const loss = this.getExtension('WEBGL_lose_context')!;
      setTimeout(() => loss.loseContext(), 20);
      setTimeout(() => loss.restoreContext(), 50);
    });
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
    // The picture at index 7 stands at 3.5 pictures of the half-speed film, which shows number 3.
    const seventh = new ImageData(pixels.slice(7 * bytes, 8 * bytes), width, height);
    expect(numberIn(await createImageBitmap(seventh), { width, height })).toBe(3);
    // Reads the fourth byte, alpha, at column 5. Rows 3 and 88 lie above and below the film, row
    // 45 crosses it.
    const alphaAt = (y: number) => seventh.data[(y * width + 5) * 4 + 3];
    expect([alphaAt(3), alphaAt(45), alphaAt(88)]).toEqual([0, 255, 0]);
  },
);

test('a ZIP holds one transparent picture a frame', async () => {
  const zip = await exported(project([filmClip()], { durationInFrames: 3 }), {
    format: 'png-zip',
    baseName: 'a',
  });
  const entries = readZipDirectorySync(new Uint8Array(await zip.arrayBuffer()));
  expect([...entries.keys()]).toEqual(['a_0000.png', 'a_0001.png', 'a_0002.png']);
});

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

/** Tells which of the workers, codecs, frames and graphics contexts that were made from now on are still open. */
function watchResources(): () => string[] {
  const made: [name: string, isOpen: () => boolean][] = [];
  function watch<T extends object>(name: string, isOpen: (thing: T) => boolean): void {
    // The proxy still builds real objects, so spies on the prototypes keep working. Objects made
    // before it stands aren't seen, which is why the watch has to begin before the export.
    const construct = (original: new (...args: unknown[]) => T, args: unknown[]) => {
      const thing = new original(...args);
      made.push([name, () => isOpen(thing)]);
      return thing;
    };
    vi.stubGlobal(name, new Proxy(Reflect.get(window, name), { construct }));
  }
  // A worker has no state to ask, so one counts as ended once terminate() was called on it. The
  // record stops when mocks are restored, so the question must be asked before.
  const terminate = vi.spyOn(Worker.prototype, 'terminate');
  const getContext = vi.spyOn(OffscreenCanvas.prototype, 'getContext');
  watch<Worker>('Worker', (worker) => !terminate.mock.contexts.includes(worker));
  watch<VideoEncoder>('VideoEncoder', ({ state }) => state !== 'closed');
  watch<VideoDecoder>('VideoDecoder', ({ state }) => state !== 'closed');
  watch<VideoFrame>('VideoFrame', ({ codedWidth }) => codedWidth > 0);
  return () => {
    // Contexts of the 2D kind may have isContextLost as well; drawArrays picks out the WebGL ones.
    const contexts = getContext.mock.results.filter(
      ({ value }) => value?.isContextLost && 'drawArrays' in value,
    );
    // Without this, an export that drew by other means would pass with no context watched.
    expect(contexts).not.toEqual([]);
    return [
      ...made.flatMap(([name, isOpen]) => (isOpen() ? name : [])),
      ...contexts.flatMap(({ value }) => (value.isContextLost() ? [] : 'graphics context')),
    ];
  };
}

/** Twelve seconds of a film, and of a tone that takes the sound's encoder three runs. */
function soundFilm(): Project {
  const tone = new Blob([wavHeader(48_000), new Int16Array(96_000).fill(9000)], { type: 'audio/wav' });
  const sound = filmClip({ duration: 1, muted: false }, { id: 'tone', src: registerMedia(tone) });
  return project([filmClip(), sound], { fps: 5, durationInFrames: 60 });
}

const FILMS = {
  sounding: soundFilm,
  /** The engine reads its pictures, too. */
  transparent: () => project([filmClip({ alpha: true }, { originalSrc: film30 })]),
};

/**
 * What the rejected export must match. The address in the full disk's message is there to show
 * that the report leaves it out while the error itself keeps it.
 */
const MISHAPS = {
  'a cancel': { name: 'AbortError' },
  'a full disk': { message: 'disk full at https://example.org/secret?key=1' },
  'a failing encoder': { message: 'encoder broke' },
  'a failing sound encoder': { message: 'encoder broke' },
};

test.each([
  ['a cancel', 'mp4'],
  ['a cancel', 'prores-mov'],
  ['a cancel', 'png-zip'],
  ['a full disk', 'mp4'],
  ['a full disk', 'prores-mov'],
  ['a full disk', 'png-zip'],
  ['a failing encoder', 'mp4'],
  ['a failing encoder', 'prores-mov'],
  ['a failing sound encoder', 'mp4'],
] as const)('%s ends a %s export and leaves nothing open; the next one works', async (mishap, format) => {
  const stillOpen = watchResources();
  const controller = new AbortController();
  const sink = collector(() => {
    // Two writes pass and the third fails, so the disk fills up when part of the file is already
    // written.
    if (mishap === 'a full disk' && sink.parts.length >= 2) throw new Error(MISHAPS[mishap].message);
  });
  const close = vi.spyOn(sink, 'close');
  // Sound reports 0 frames done, so this cancels only once a picture is finished.
  const onProgress = (done: number) => mishap === 'a cancel' && done >= 1 && controller.abort();
  const breaks = () => {
    throw new Error('encoder broke');
  };
  if (mishap === 'a failing encoder') vi.spyOn(VideoEncoder.prototype, 'encode').mockImplementation(breaks);
  const { postMessage } = Worker.prototype;
  // One hook serves two engines: ProRes fails at its encode message, the MP4's sound at the run
  // with aac among its arguments. Other messages pass through.
  vi.spyOn(Worker.prototype, 'postMessage').mockImplementation(function (this: Worker, ...args) {
    const [request] = args;
    if (mishap === 'a failing encoder' && request.type === 'encode') breaks();
    if (mishap === 'a failing sound encoder' && request.args?.includes('aac')) breaks();
    postMessage.apply(this, args);
  });

  const failed = exportProject(soundFilm(), { format, sink, signal: controller.signal, onProgress });
  await expect(failed).rejects.toMatchObject(MISHAPS[mishap]);
  const written = sink.parts.length;
  expect(lastExportReport()?.status).toBe(mishap === 'a cancel' ? 'canceled' : 'failed');
  if (mishap === 'a full disk') expect(lastExportReport()?.error?.message).toBe('disk full at [URL omitted]');
  // An engine that was still starting is ended once it has.
  await expect.poll(stillOpen).toEqual([]);
  expect(close).not.toHaveBeenCalled();

  vi.restoreAllMocks();
  await exported(project([filmClip()], { durationInFrames: 2 }), { format });
  expect(sink.parts.length, 'nothing is written after the end').toBe(written);
});

test.each([
  ['a cancel', 'mp4', 'source-frames', 'sounding'],
  ['a cancel', 'mp4', 'source-frames', 'transparent'],
  ['a cancel', 'mp4', 'encoder-flush', 'sounding'],
  ['a cancel', 'prores-mov', 'prores-initialization', 'sounding'],
  ['a cancel', 'prores-mov', 'audio', 'sounding'],
  ['a cancel', 'png-zip', 'source-decoders', 'sounding'],
  ['a cancel', 'wav', 'audio-validation', 'sounding'],
  ['a failing encoder', 'mp4', 'encode', 'sounding'],
] as const)(
  '%s ends a %s export at once, although its engine takes for ever (%s of a %s film)',
  async (mishap, format, phase, film) => {
    const controller = new AbortController();
    const { postMessage } = Worker.prototype;
    const late: (() => void)[] = [];
    // Messages of this type are held back, which makes an engine that never answers. For the
    // ProRes start it is the load, otherwise a run; the rest pass, so the export can reach its
    // phase.
    const slow = phase === 'prores-initialization' ? 'load' : 'run';
    vi.spyOn(Worker.prototype, 'postMessage').mockImplementation(function (this: Worker, ...args) {
      const post = () => postMessage.apply(this, args);
      if (args[0].type === slow) late.push(post);
      else post();
    });
    if (mishap === 'a failing encoder') {
      vi.spyOn(VideoEncoder.prototype, 'encode').mockImplementation(() => {
        throw new Error('encoder broke');
      });
    }
    const sink = collector();
    const onProgress = vi.fn();
    const failed = exportProject(FILMS[film](), { format, sink, signal: controller.signal, onProgress });
    // The export may reject while the phase is still polled, so it gets a handler now and isn't
    // reported as unhandled before the expect below.
    failed.catch(() => {});
    if (mishap === 'a cancel') {
      await expect.poll(() => lastExportReport()?.phase, { interval: 1, timeout: 30_000 }).toBe(phase);
      controller.abort();
    }
    await expect(failed).rejects.toMatchObject(MISHAPS[mishap]);

    vi.restoreAllMocks();
    onProgress.mockClear();
    const written = sink.parts.length;
    // Only now do the engines receive what was held, so their answers come after the export has
    // ended. None may cause progress or a write for it.
    for (const post of late) post();
    // Its sound waits for the same engine, behind that of the export that has ended.
    await exported(soundFilm());
    expect([onProgress.mock.calls, sink.parts.length]).toEqual([[], written]);
  },
);

test('pictures that are ready before the sound still stand behind it, in their order', async () => {
  const progress = vi.fn();
  const film = await exported(soundFilm(), { onProgress: progress });
  const sequence = (await createVideoSequence(await byteSource({ blob: film })))!;
  const { samples } = sequence.track;
  sequence.close();
  const media = boxes(new Uint8Array(await film.arrayBuffer()), 0, film.size).filter(
    ({ type }) => type === 'mdat',
  );
  // The sound's encoder runs three times, each with an mdat box of its own ahead of the pictures.
  // From the fourth on each box holds one picture, so their starts must equal the samples' offsets
  // in order.
  expect(samples.map(({ offset }) => offset)).toEqual(media.slice(3).map(({ start }) => start));
  // Each frame lasts a fifth of a second and moves on six pictures; frame 25 reaches 150 and
  // begins again at 0.
  expect(await numbersOf(film)).toEqual(frames(60, (frame) => (frame * 6) % 150));
  const phases = progress.mock.calls.map(([, , info]) => info?.phase);
  // Plain frame progress carries no info, so undefined marks the pictures. Sound must have
  // reported for the last time before the first of them.
  expect(phases.lastIndexOf('audio')).toBeLessThan(phases.indexOf(undefined));
  expect(progress.mock.lastCall).toEqual([60, 60]);
});

test('a film whose pictures are damaged fails the export by its name', async () => {
  const bytes = new Uint8Array(await (await numberedFilm({ frames: 30, fps: '30' })).arrayBuffer());
  // Only the media data becomes zeros; the index stays whole, so the film opens and fails when its
  // pictures are decoded.
  const { start, end } = boxes(bytes, 0, bytes.length).find(({ type }) => type === 'mdat')!;
  const src = registerMedia(new Blob([bytes.fill(0, start, end)], { type: 'video/mp4' }));
  await expect(exported(project([filmClip({}, { src, name: 'Holiday' })]))).rejects.toMatchObject({
    message: expect.stringMatching(/^Holiday: ./),
    diagnostic: { layerId: 'film' },
  });
});

test('a graphics context lost in the middle costs no picture, also where pictures repeat', async () => {
  const of = project([filmClip({ speed: 0.5 })], { durationInFrames: 60 });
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
    // The extension is kept in a variable because a lost context no longer hands it out, and
    // restoring needs it.
    const loss = done === 20 && context?.getExtension('WEBGL_lose_context');
    if (!loss) return;
    loss.loseContext();
    setTimeout(() => loss.restoreContext(), 50);
  };
  expect(await numbersOf(await exported(of, { onProgress }))).toEqual(frames(60, (frame) => frame >> 1));
});

test('where the GPU does not convert, the canvas itself is encoded', async () => {
  const refused = vi
    .spyOn(WebGL2RenderingContext.prototype, 'copyTexSubImage2D')
    .mockImplementation(function (this: WebGL2RenderingContext) {
      // 0 is no capability, so WebGL notes an INVALID_ENUM error, which looks as if the copy had
      // been refused.
      this.enable(0);
    });
  expect(await numbersOf(await exported(project([filmClip()])))).toEqual(frames(30, (frame) => frame));
  // One refusal is enough: the other 29 frames don't try this copy again.
  expect(refused).toHaveBeenCalledOnce();
});

test('chosen frames are drawn in their order, at their nearest frame', async () => {
  // 12.4 goes to 12, while -3 and 99 are held to the ends of the 30 frames.
  const pictures = await renderFrames(project([filmClip()]), [12.4, -3, 99]);
  const numbers = await Promise.all(
    pictures.map(async (picture) => numberIn(await createImageBitmap(picture))),
  );
  expect(numbers).toEqual([12, 0, 29]);
});
