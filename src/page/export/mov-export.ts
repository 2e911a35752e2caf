/** A transparent QuickTime film: ProRes 4444 from several engines at once, with plain sound. */
import { withinAwakeTime } from '#core/base/awake-time.ts';
import { createMovMuxer } from '#core/formats/mov.ts';
import { t } from '#core/language/i18n.ts';
import type { Size } from '#core/records/project.ts';
import type { EngineError } from '../media/engine.ts';
import { createEncoderPool } from '../media/prores-pool.ts';
import { unlessCanceled } from './export-cancel.ts';
import type { ExportJob } from './export-job.ts';
import type { Bytes, SinkResult } from './file-sink.ts';
import type { FrameStage } from './frame-stage.ts';
import { createGpuReader, type GpuReader } from './gpu-reader.ts';
import { activeClips } from './mp4-export.ts';

/** RGBA bytes of the frames that go to an engine together. */
const BATCH_BYTES = 16 * 2 ** 20;

interface Batch {
  start: number;
  /** Which of the encoded frames the film shows, one after the other. */
  order: number[];
  frames: Promise<ArrayBuffer[]>;
}

export async function exportMov(job: ExportJob): Promise<SinkResult> {
  const { project, options, report, stage, first, total, check, sound } = job;
  const { sink, signal, onProgress } = options;
  const { width, height, fps } = project;
  report.phase = 'prores-initialization';
  report.retries = [];
  const engineProgress = (loaded: number, size: number) =>
    onProgress?.(0, total, { phase: 'engine', loaded, size });
  // The first one downloads the engine. The pool itself ends what starts after a cancel.
  const starting = createEncoderPool(2, engineProgress, {
    signal,
    onRetry: (retry) => report.retries?.push(retry),
  });
  const pool = await unlessCanceled(starting, signal);
  const camera = createCamera(stage, project);
  try {
    const frameBytes = width * height * 4;
    const batchFrames = Math.max(1, Math.floor(BATCH_BYTES / frameBytes));
    report.encoderPoolSize = pool.size;
    report.batchFrames = batchFrames;
    const muxer = createMovMuxer({ width, height, fps });
    async function write(parts: readonly Bytes[]): Promise<void> {
      for (const part of parts) {
        check();
        await sink.write(part);
      }
    }
    report.phase = 'prores-header';
    await write(muxer.header());
    report.phase = 'audio';
    if (sound) for await (const chunk of sound()) await write(muxer.audio(chunk));

    const underway: Batch[] = [];
    let written = 0;
    let told = 0;
    /** Frames are drawn ahead of those that are written, and the count never goes back. */
    const tell = (frames: number, phase: 'encode' | 'render') => {
      told = Math.max(told, frames);
      onProgress?.(told, total, { phase });
    };
    async function writeNext(): Promise<void> {
      const { start, order, frames } = underway.shift()!;
      const count = order.length;
      report.phase = 'prores-encode';
      report.batchStart = start;
      report.batchEnd = start + count - 1;
      const encoded = await frames;
      const wanted = order.at(-1)! + 1;
      if (encoded.length !== wanted) {
        throw new Error(t`ProRes 프레임 수가 맞지 않습니다 (${encoded.length}/${wanted}).`);
      }
      report.phase = 'prores-write';
      await write(muxer.chunk(order.map((index) => encoded[index]!)));
      written += count;
      report.completedFrames = written;
      tell(written, 'encode');
    }

    for (let start = 0; start < total; start += batchFrames) {
      while (underway.length >= pool.size) await writeNext();
      const count = Math.min(batchFrames, total - start);
      const rgba = new Uint8Array(count * frameBytes);
      const order: number[] = [];
      for (let index = 0; index < count; index++) {
        check();
        const frame = start + index;
        report.frame = frame;
        report.timelineFrame = first + frame;
        report.phase = 'source-frames';
        const scene = await stage.prepare(first + frame);
        report.activeClips = activeClips(scene);
        report.phase = 'render';
        const shown = await stage.draw(scene, {}, async (isSame) => {
          const last = order.at(-1) ?? -1;
          // A picture that stands still is encoded once a batch.
          if (isSame && last >= 0) return last;
          await camera.read(rgba.subarray((last + 1) * frameBytes, (last + 2) * frameBytes));
          return last + 1;
        });
        order.push(shown);
        tell(frame + 0.5, 'render');
      }
      check();
      const drawnBytes = (order.at(-1)! + 1) * frameBytes;
      const drawn = drawnBytes < rgba.length ? rgba.buffer.slice(0, drawnBytes) : rgba.buffer;
      const frames = pool.encode({ width, height, fps, rgba: drawn }).catch((error: EngineError) => {
        throw inBatch(error, start, start + count - 1);
      });
      // Its failure is met when the batch is written.
      frames.catch(() => {});
      underway.push({ start, order, frames });
    }
    while (underway.length) await writeNext();

    report.phase = 'mux-finalize';
    await write(muxer.finish());
    report.phase = 'sink-close';
    return await sink.close();
  } finally {
    camera.dispose();
    pool.close();
  }
}

function inBatch(error: EngineError, batchStart: number, batchEnd: number): EngineError {
  const { name, code, stack, diagnostic } = error;
  const told: EngineError = new Error(error.message, { cause: error });
  return Object.assign(told, { name, code, stack, diagnostic: { ...diagnostic, batchStart, batchEnd } });
}

/** A pixel that no canvas gives: its colours are multiplied by its alpha, which is 0. */
const UNREAD = [254, 1, 253, 0];
/** Milliseconds in which the browser tells that it has lost the GPU. */
const TOLD_MS = 5000;

/** Reads the canvas as it was drawn: rows from the bottom, colours multiplied by their alpha. */
function createCamera(stage: FrameStage, { width, height }: Size) {
  let reader: GpuReader | undefined;
  return {
    async read(target: Uint8Array): Promise<void> {
      const { gl } = stage;
      if (!reader || reader.isLost) reader = createGpuReader(gl, target.length);
      const { drawn, into } = reader.begin(() => {
        gl.bindFramebuffer(gl.FRAMEBUFFER, null);
        gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, 0);
      });
      await drawn();
      target.set(UNREAD);
      into(target);
      if (gl.isContextLost() || UNREAD.some((value, at) => target[at] !== value)) return;
      // Nothing is read any more, but the stage draws the picture again only once it knows that.
      const told = new Promise((tell) =>
        gl.canvas.addEventListener('webglcontextlost', tell, { once: true }),
      );
      await withinAwakeTime(TOLD_MS, told, undefined);
    },
    dispose: () => reader?.dispose(),
  };
}
