/**
 * What an export costs beside its encoder, and whether its memory stays level however long the film is.
 * The bare encoder gets the same pictures: from a canvas, as any program would hand them over, and as the export does.
 */
import { normalizeProject } from '#core/document/project.ts';
import type { Project } from '#core/document/types.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { exportProject, lastExportReport } from '#page/export/exporter.ts';
import type { Bytes, Sink } from '#page/export/file-sink.ts';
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

/** Encodes as many pictures with the export's own settings, and does nothing else. */
async function encodeBare(pictureAt: (index: number, timestamp: number) => VideoFrame): Promise<void> {
  const encoder = new VideoEncoder({ output: () => {}, error: console.error });
  encoder.configure(lastExportReport()!.encoderConfig!);
  for (let index = 0; index < FRAMES; index++) {
    const frame = pictureAt(index, Math.round((index * 1e6) / 30));
    encoder.encode(frame, { keyFrame: index % 60 === 0 });
    frame.close();
    while (encoder.encodeQueueSize > 6) {
      await new Promise((resolve) => encoder.addEventListener('dequeue', resolve, { once: true }));
    }
  }
  await encoder.flush();
  encoder.close();
}

const short = await project({ durationInFrames: FRAMES });
const parts: Bytes[] = [];
const ours = await measureAsync('12 s at 1280 × 720', () => {
  parts.length = 0;
  return exportProject(short, { format: 'mp4', sink: sinkInto(parts) });
});
console.log(`  ${JSON.stringify(lastExportReport()!.timing)}`);

const sequence = (await createVideoSequence(await byteSource({ blob: new Blob(parts) })))!;
const size = { codedWidth: STAGE.width, codedHeight: STAGE.height };
const planes: Bytes[] = [];
for (let index = 0; index < 60; index++) {
  const frame = await sequence.frameAt((index * 6) / 30);
  if (frame && 'planes' in frame) planes.push(frame.planes);
}
sequence.close();
const plainFrame = (index: number, timestamp: number) =>
  new VideoFrame(planes[index % planes.length]!, { format: 'I420', timestamp, ...size });

const canvas = new OffscreenCanvas(STAGE.width, STAGE.height);
const gl = canvas.getContext('webgl2', { antialias: false })!;
const framebuffer = gl.createFramebuffer();
const textures = planes.map((_, index) => {
  const texture = gl.createTexture();
  const frame = plainFrame(index, 0);
  gl.bindTexture(gl.TEXTURE_2D, texture);
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, frame);
  frame.close();
  return texture;
});
gl.bindFramebuffer(gl.READ_FRAMEBUFFER, framebuffer);
function canvasFrame(index: number, timestamp: number): VideoFrame {
  const texture = textures[index % textures.length]!;
  const { width, height } = STAGE;
  gl.framebufferTexture2D(gl.READ_FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
  gl.blitFramebuffer(0, 0, width, height, 0, height, width, 0, gl.COLOR_BUFFER_BIT, gl.NEAREST);
  return new VideoFrame(canvas, { timestamp, alpha: 'discard' });
}

const fromCanvas = await measureAsync('the bare encoder, from a canvas', () => encodeBare(canvasFrame));
const fromPlanes = await measureAsync('the bare encoder, from ready planes', () => encodeBare(plainFrame));
ratio('the export against the encoder with canvases', ours, fromCanvas);
ratio('the export against the encoder alone', ours, fromPlanes);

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
await peakMemory(1);
const [one, ten] = [await peakMemory(1), await peakMemory(10)];
ratio('ten times the length, in memory', ten, one);
