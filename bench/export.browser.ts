/**
 * What an export costs beside its encoder.
 * The bare encoder gets the exported film's own pictures, each of them and in their order: as ready planes, which is
 * the encoder alone, and from a canvas, as any program that draws them would hand them over. The floor between the two
 * is what the GPU costs: it shows each picture and hands it back, with no decoder, no other clips and no sound.
 */
import { exportProject, lastExportReport } from '#page/export/exporter.ts';
import type { Bytes } from '#page/export/file-sink.ts';
import { type CapturedPicture, createI420Capture } from '#page/export/i420-capture.ts';
import { createCompositor } from '#page/gpu/compositor.ts';
import type { PlanarFrame } from '#page/gpu/frame-source.ts';
import { clip } from '#page/gpu/test-frames.ts';
import { byteSource, createVideoSequence } from '#page/media/video-sequence.ts';
import { project, STAGE, sinkInto } from './fixtures/export-project.ts';
import { measureAsync, ratio } from './measure.ts';

const FRAMES = 360;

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
