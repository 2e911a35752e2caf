/** An MP4 film: H.264 from the browser's encoder over a background colour, with AAC sound. */
import { createMp4Muxer, type Mp4Muxer } from '#core/formats/mp4.ts';
import { mp4Bitrate } from '#core/formats/mp4-quality.ts';
import { sceneLayers } from '#core/frame/scene-tree.ts';
import type { FrameScene } from '#core/frame/types.ts';
import { t } from '#core/language/i18n.ts';
import { nextTask } from '../kit/next-frame.ts';
import { createEncoderBackpressure } from './encoder-backpressure.ts';
import type { ExportJob } from './export-job.ts';
import type { SinkResult } from './file-sink.ts';
import { hexColor } from './frame-stage.ts';
import { type CapturedPicture, createI420Capture, type I420Capture } from './i420-capture.ts';
import { type Mp4Sound, startMp4Sound } from './mp4-sound.ts';

/** High, Main and Baseline profiles, each from its highest level down. */
const CODECS = [
  ...['avc1.64003e', 'avc1.64003d', 'avc1.64003c', 'avc1.640034', 'avc1.640033', 'avc1.640028'],
  ...['avc1.4d0028', 'avc1.42e01f'],
];
const KEY_SECONDS = 2;
const FRAMES_PER_DRAIN = 30;
/** So many frames are drawn before the first of them is fetched: the GPU has work while the page waits for a decoder. */
const FRAMES_ON_GPU = 4;

export async function pickH264(
  width: number,
  height: number,
  fps: number,
  bitrate: number,
): Promise<VideoEncoderConfig> {
  for (const codec of CODECS) {
    const config: VideoEncoderConfig = {
      codec,
      width,
      height,
      bitrate,
      framerate: fps,
      avc: { format: 'avc' },
      latencyMode: 'quality',
    };
    const support = await VideoEncoder.isConfigSupported(config).catch(() => null);
    if (support?.supported) return config;
  }
  throw new Error(t('현재 기기에서는 이 해상도와 프레임 속도의 MP4(H.264) 출력을 지원하지 않습니다.'));
}

export async function exportMp4(job: ExportJob): Promise<SinkResult> {
  const { project, options, report } = job;
  const { sink, mp4Quality = 'high' } = options;
  if (typeof VideoEncoder !== 'function') {
    throw new Error(
      t('이 브라우저는 MP4 인코딩(WebCodecs)을 지원하지 않습니다. 최신 크롬이나 엣지를 사용하세요.'),
    );
  }
  // H.264 halves the colour's size, so both sides have to be even.
  const [width, height, { fps }] = [project.width & ~1, project.height & ~1, project];
  const config = await pickH264(width, height, fps, mp4Bitrate(width, height, fps, mp4Quality));
  report.mp4Quality = mp4Quality;
  const muxer = createMp4Muxer({ width, height, fps, write: (bytes) => sink.write(bytes) });
  const sound = startMp4Sound(job.sound, muxer);
  try {
    await addPictures(job, muxer, sound, config);
  } finally {
    await sound.stop();
  }
  report.phase = 'mux-finalize';
  for (const part of muxer.finish()) await sink.write(part);
  report.phase = 'sink-close';
  return sink.close();
}

async function addPictures(
  job: ExportJob,
  muxer: Mp4Muxer,
  sound: Mp4Sound,
  config: VideoEncoderConfig,
): Promise<void> {
  const { project, options, report, first, total, check } = job;
  const { signal, onProgress } = options;
  const { fps } = project;
  const timing = { frames: 0, sourcesMs: 0, renderMs: 0, encodeWaitMs: 0, writeMs: 0 };
  let failure: { error: unknown } | null = null;
  const throwFailure = () => {
    if (failure) throw failure.error;
  };
  const encoder = new VideoEncoder({
    output: sound.addPicture,
    error(error) {
      failure ??= { error };
      queue.fail(error);
    },
  });
  const queue = createEncoderBackpressure(encoder, { signal });
  const camera = createCamera(job, config);
  /** Drawn frames that the GPU still hands over while the page prepares the next. Those without a picture repeat the last. */
  const taken: { index: number; picture: CapturedPicture | null }[] = [];
  /** What the encoder got last. */
  let shown: VideoFrame | null = null;
  function discardTaken(): void {
    for (const { picture } of taken.splice(0)) picture?.discard();
  }
  async function timed<T>(
    step: 'sourcesMs' | 'renderMs' | 'encodeWaitMs' | 'writeMs',
    work: () => Promise<T>,
  ) {
    const started = performance.now();
    const result = await work();
    timing[step] += performance.now() - started;
    return result;
  }
  try {
    encoder.configure(config);
    report.encoderConfig = config;
    report.timing = timing;
    const keyEvery = Math.max(1, Math.round(KEY_SECONDS * fps));
    for (let next = 0, done = 0; done < total; ) {
      check();
      throwFailure();
      if (next < total && taken.length < FRAMES_ON_GPU) {
        report.frame = next;
        report.timelineFrame = first + next;
        report.phase = 'source-frames';
        const scene = await timed('sourcesMs', () => job.stage.prepare(first + next));
        report.activeClips = activeClips(scene);
        report.phase = 'render';
        const canRepeat = taken.length > 0 || shown !== null;
        taken.push({ index: next, picture: await timed('renderMs', () => camera.take(scene, canRepeat)) });
        next += 1;
        continue;
      }
      const { index, picture } = taken.shift()!;
      const time = { timestamp: Math.round((index * 1e6) / fps), duration: Math.round(1e6 / fps) };
      const frame: VideoFrame | null = picture
        ? await timed('renderMs', () => picture.drawn().then(() => picture.frame(time)))
        : new VideoFrame(shown!, time);
      shown?.close();
      shown = frame;
      if (!frame) {
        // The GPU lost it, and what was drawn after it.
        discardTaken();
        next = index;
        // The browser tells of it only in a break.
        await nextTask();
        continue;
      }
      report.phase = 'encode';
      throwFailure();
      encoder.encode(frame, { keyFrame: index % keyEvery === 0 });
      report.phase = 'encoder-wait';
      await timed('encodeWaitMs', queue.wait);
      await sound.room();
      done = index + 1;
      if (done % FRAMES_PER_DRAIN === 0) await timed('writeMs', muxer.drain);
      timing.frames = done;
      // Until then the progress is the sound's.
      if (sound.isWritten) onProgress?.(done, total);
    }
    report.phase = 'encoder-flush';
    await encoder.flush().catch((error) => {
      // An encoder that failed before only says here that it is closed.
      throwFailure();
      throw error;
    });
    await sound.finish();
    // The sound may have been written after the last picture.
    onProgress?.(total, total);
    await muxer.drain();
    check();
    throwFailure();
  } finally {
    queue.dispose();
    discardTaken();
    shown?.close();
    camera.dispose();
    if (encoder.state !== 'closed') encoder.close();
  }
}

/** The clips whose videos a frame shows. */
export function activeClips(scene: FrameScene): string[] {
  return sceneLayers(scene).flatMap(({ id, originId, videoTime }) =>
    videoTime == null ? [] : (originId ?? id),
  );
}

/** Draws frames and takes them for the encoder: converted on the GPU, or as the canvas where that fails. */
function createCamera({ stage, options }: ExportJob, { width, height }: VideoEncoderConfig) {
  const background = hexColor(options.background ?? '#ffffff');
  let converter: I420Capture | null | undefined;

  function openConverter(): I420Capture | null {
    const { gl } = stage;
    try {
      while (gl.getError() !== gl.NO_ERROR) {
        // Errors from before say nothing about the converter.
      }
      const made = createI420Capture(gl, width, height);
      // A driver that refuses a step would give black pictures, not an exception.
      made.capture().discard();
      if (gl.getError() === gl.NO_ERROR || gl.isContextLost()) return made;
      made.dispose();
    } catch {
      // The browser hands the canvas over instead, more slowly.
    }
    return null;
  }
  function takeCanvas(): CapturedPicture {
    const frame = new VideoFrame(stage.canvas, {
      timestamp: 0,
      visibleRect: { x: 0, y: 0, width, height },
      alpha: 'discard',
    });
    return {
      drawn: async () => {},
      discard: () => frame.close(),
      frame(timing) {
        const timed = new VideoFrame(frame, timing);
        frame.close();
        return timed;
      },
    };
  }

  return {
    /** Null for a picture that equals the last one, where that can be repeated. */
    take: (scene: FrameScene, canRepeat: boolean): Promise<CapturedPicture | null> =>
      stage.draw(scene, { background }, (isSame) => {
        if (isSame && canRepeat) return null;
        if (converter === undefined || converter?.isLost) converter = openConverter();
        return converter?.capture() ?? takeCanvas();
      }),
    dispose: () => converter?.dispose(),
  };
}
