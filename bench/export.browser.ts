/**
 * What an export costs beside its encoder, and whether its memory stays level however long the film is.
 * The bare encoder gets the exported film's own pictures, each of them and in their order: as ready planes, which is
 * the encoder alone, and from a canvas, as any program that draws them would hand them over. The floor between the two
 * is what the GPU costs: it shows each picture and hands it back, with no decoder, no other clips and no sound.
 */
import { normalizeProject } from '#core/document/project.ts';
import type { Project } from '#core/document/types.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { exportProject, lastExportReport } from '#page/export/exporter.ts';
import type { Bytes, Sink } from '#page/export/file-sink.ts';
import { type CapturedPicture, createI420Capture } from '#page/export/i420-capture.ts';
import { closeCompositor, createCompositor } from '#page/gpu/compositor.ts';
import type { PlanarFrame } from '#page/gpu/frame-source.ts';
import { clip } from '#page/gpu/test-frames.ts';
import { installMediaResources } from '#page/media/media-resources.ts';
import { runWithFiles } from '#page/media/prores.ts';
import { byteSource, createVideoSequence } from '#page/media/video-sequence.ts';
import { type Measurement, measureAsync, ratio } from './measure.ts';

declare const browserMemory: () => Promise<number>;

const STAGE = { width: 1280, height: 720 };
const FRAMES = 360;

installMediaResources();
const film = await testFilm();

async function testFilm(): Promise<string> {
  const args = [
    ...['-f', 'lavfi', '-i', 'testsrc2=s=1280x720:r=30:d=4', '-f', 'lavfi', '-i', 'sine=d=4'],
    ...[
      '-c:v',
      'libx264',
      '-preset',
      'ultrafast',
      '-g',
      '60',
      '-pix_fmt',
      'yuv420p',
      '-c:a',
      'aac',
      'film.mp4',
    ],
  ];
  const { outputs } = await runWithFiles({ args, outputs: ['film.mp4'] });
  return registerMedia(new Blob([outputs['film.mp4']!], { type: 'video/mp4' }));
}

async function picture(): Promise<string> {
  const canvas = new OffscreenCanvas(480, 270);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'orange';
  context.fillRect(0, 0, 480, 270);
  return registerMedia(await canvas.convertToBlob());
}

/** A video with sound, a moving picture and a caption. */
async function project(fields: Partial<Project>): Promise<Project> {
  const move = { preset: 'move', moveAngle: 20, moveDistance: 300 };
  const video = { duration: 4, fps: 30, muted: false, hasAudio: true };
  return normalizeProject({
    ...STAGE,
    fps: 30,
    layers: [
      { id: 'film', src: film, dimensions: STAGE, placement: { x: 0, y: 0, scale: 1.25 }, video },
      {
        id: 'picture',
        src: await picture(),
        dimensions: { width: 480, height: 270 },
        placement: { x: -200, y: 0, scale: 0.4 },
        effects: [{ id: 'move', start: 0, end: null, effect: move }],
      },
      {
        id: 'caption',
        src: 'data:image/png;base64,AAAA',
        dimensions: { width: 600, height: 100 },
        placement: { x: 0, y: 250, scale: 0.5 },
        text: { content: 'A caption over the film', fontFamily: 'sans-serif' },
      },
    ],
    ...fields,
  } as never);
}

function sinkInto(parts: Bytes[] | null): Sink {
  return {
    write: async (bytes) => void parts?.push(bytes),
    abort: async () => {},
    close: async () => ({ name: 'film' }),
  };
}

const timing = (index: number) => ({ timestamp: Math.round((index * 1e6) / 30), duration: 33_333 });

/** Encodes pictures with the export's own settings, and does nothing else. */
async function encodeBare(frames: Iterable<VideoFrame>): Promise<void> {
  const encoder = new VideoEncoder({ output: () => {}, error: console.error });
  encoder.configure(lastExportReport()!.encoderConfig!);
  let index = 0;
  for (const frame of frames) {
    encoder.encode(frame, { keyFrame: index++ % 60 === 0 });
    frame.close();
    while (encoder.encodeQueueSize > 6) {
      await new Promise((resolve) => encoder.addEventListener('dequeue', resolve, { once: true }));
    }
  }
  await encoder.flush();
  encoder.close();
}

/** Every picture of a film: half a gigabyte. */
async function picturesOf(file: Bytes[]): Promise<PlanarFrame[]> {
  const sequence = (await createVideoSequence(await byteSource({ blob: new Blob(file) })))!;
  const pictures: PlanarFrame[] = [];
  for (const { pts } of sequence.track.samples) pictures.push((await sequence.frameAt(pts)) as PlanarFrame);
  sequence.close();
  return pictures;
}

async function compareSpeed(): Promise<void> {
  const short = await project({ durationInFrames: FRAMES });
  const file: Bytes[] = [];
  await exportProject(short, { format: 'mp4', sink: sinkInto(file) });
  const pictures = await picturesOf(file);

  const compositor = createCompositor(new OffscreenCanvas(STAGE.width, STAGE.height), { antialias: false });
  const capture = createI420Capture(compositor.gl, STAGE.width, STAGE.height);
  const scene = { ...STAGE, layers: [clip('film', STAGE)] };
  const show = (index: number) =>
    compositor.render(scene, new Map([['film', { element: pictures[index]!, video: true }]]));

  function* fromPlanes(): Generator<VideoFrame> {
    const size = { codedWidth: STAGE.width, codedHeight: STAGE.height };
    for (const [index, { planes }] of pictures.entries()) {
      yield new VideoFrame(planes, { format: 'I420', ...size, ...timing(index) });
    }
  }
  function* fromCanvas(): Generator<VideoFrame> {
    for (const index of pictures.keys()) {
      show(index);
      yield new VideoFrame(compositor.canvas, { alpha: 'discard', ...timing(index) });
    }
  }
  function* throughGpu(): Generator<VideoFrame> {
    const taken: CapturedPicture[] = [];
    for (const index of pictures.keys()) {
      while (taken.length < Math.min(FRAMES, index + 4)) {
        show(taken.length);
        taken.push(capture.capture());
      }
      yield taken[index]!.frame(timing(index))!;
    }
  }

  const runs = { times: 3, warmUp: false };
  const exportOnce = () => exportProject(short, { format: 'mp4', sink: sinkInto(null) });
  const ours = await measureAsync('the export of 12 s at 1280 × 720', exportOnce, runs);
  console.log(
    `  ${JSON.stringify(lastExportReport()!.timing, (_, value) => (typeof value === 'number' ? Math.round(value) : value))}`,
  );
  const bare = (name: string, frames: () => Iterable<VideoFrame>) =>
    measureAsync(name, () => encodeBare(frames()), runs);
  const alone = await bare('the bare encoder, from ready planes', fromPlanes);
  const floor = await bare('the floor: each picture through the GPU', throughGpu);
  const canvas = await bare('the bare encoder, from a canvas', fromCanvas);
  ratio('the export against the encoder alone', ours, alone);
  ratio('the export against the floor', ours, floor);
  ratio('the export against the encoder with canvases', ours, canvas);
  capture.dispose();
  closeCompositor(compositor);
}

/** The most memory that the browser held while it exported so many minutes. */
async function peakMemory(minutes: number): Promise<Measurement> {
  const long = await project({ width: 128, height: 72, fps: 5, durationInFrames: minutes * 300 });
  let peak = 0;
  const timer = setInterval(async () => {
    peak = Math.max(peak, await browserMemory());
  }, 250);
  await exportProject(long, { format: 'mp4', sink: sinkInto(null) });
  clearInterval(timer);
  console.log(`  ${`peak memory, ${minutes} min`.padEnd(48)} ${peak.toFixed(0).padStart(9)} MiB`);
  return { median: peak };
}

// Memory first, while the pictures of the other part don't lie in it.
await peakMemory(1);
const [one, ten] = [await peakMemory(1), await peakMemory(10)];
ratio('ten times the length, in memory', ten, one);
await compareSpeed();
