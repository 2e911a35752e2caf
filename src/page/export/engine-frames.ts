/** Reads a video's frames by the page's own FFmpeg, some at a time: exact, and slower than the browser. */
import { t } from '#core/language/i18n.ts';
import { exactFrameRate } from '#core/media/frame-rate.ts';
import { KEY_LIST, listsNoKeys, withKeyDistance } from '#core/media/key-pictures.ts';
import { parseMediaProbe } from '#core/media/media-probe.ts';
import { sourceBlob } from '#core/media/media-store.ts';
import { alphaDecoder, framesFrom } from '#core/media/picture-filters.ts';
import { type Engine, startDedicatedEngine } from '../media/engine.ts';
import type { DownloadProgress } from '../media/engine-files.ts';
import { exportedSource } from '../media/kept-files.ts';
import type { ReadFrame, VideoClip } from './clip-sources.ts';
import { unlessCanceled } from './export-cancel.ts';

/**
 * The limits work together: raw RGBA of 1920×1080 takes 8,294,400 bytes a frame, so 48 MiB hold 6
 * frames, while small pictures stop at 30. A single frame above the byte limit still gets a batch
 * of one.
 */
const BATCH_BYTES = 48 * 2 ** 20;
const BATCH_FRAMES = 30;
const ENGINES = 2;
const USUAL_FPS = 30;
const INPUT = 'original';
/** This FFmpeg can't decode it. */
const UNREADABLE = 'av1';

export interface FrameEngines {
  /** The engines take turns, and start when they are first needed. */
  next(): Promise<Engine>;
  stop(): void;
}

export function createFrameEngines(onProgress?: DownloadProgress): FrameEngines {
  const engines: Promise<Engine>[] = [];
  let turn = 0;
  let isStopped = false;
  return {
    next() {
      // Calls alternate between places 0 and 1, so two batches loaded one after the other go to
      // different engines and can decode at the same time.
      const at = turn++ % ENGINES;
      engines[at] ??= startDedicatedEngine(onProgress).then((engine) => {
        // Reached also by an engine that is first asked for after stop(), which the loop in stop()
        // can't see.
        if (isStopped) engine.terminate();
        return engine;
      });
      return engines[at];
    },
    stop() {
      isStopped = true;
      // An engine still starting is ended once it has started. A failed start is ignored here,
      // because the callers of next() hold the same promise and get its error.
      for (const start of engines) {
        start.then(
          (engine) => engine.terminate(),
          () => {},
        );
      }
    },
  };
}

interface Batch {
  first: number;
  frames: Promise<Uint8Array[]>;
}

/** Answers nothing for a film that only browsers read. A cancel doesn't wait for an engine that is still downloaded, nor for one at work. */
export function engineFrames(
  { layer }: VideoClip,
  engines: FrameEngines,
  signal: AbortSignal | undefined,
): ReadFrame {
  const { dimensions, video } = layer;
  const { width, height } = dimensions;
  const fps = exactFrameRate(video?.fps || USUAL_FPS);
  const frameBytes = width * height * 4;
  const batchSize = Math.max(1, Math.min(BATCH_FRAMES, Math.floor(BATCH_BYTES / frameBytes)));
  const count = Math.max(1, Math.round((video?.duration ?? 0) * fps));
  let batches: Batch[] = [];
  let opening: ReturnType<typeof open> | null = null;

  async function open() {
    const files = [{ name: INPUT, data: await sourceBlob(exportedSource(layer)) }];
    const engine = await engines.next();
    // Without an output file FFmpeg only prints what it finds in the input and ends with an error
    // code, so the code isn't looked at and the log is what counts.
    const { log } = await engine.call({ type: 'run', files, args: ['-hide_banner', '-i', INPUT] });
    const banner = log.join('\n');
    const probe = parseMediaProbe(banner);
    if (!listsNoKeys(banner)) return { files, probe };
    const args = ['-hide_banner', '-i', INPUT, ...KEY_LIST, 'keys.txt'];
    const { outputs } = await engine.call({ type: 'run', files, args, outputs: ['keys.txt'] });
    const list = await new Response(outputs['keys.txt'] ?? '').text();
    return { files, probe: withKeyDistance(probe, list) };
  }

  function opened(): ReturnType<typeof open> {
    opening ??= open();
    return opening;
  }

  async function decode(first: number): Promise<Uint8Array[]> {
    const { files, probe } = await opened();
    const { seek, filters } = framesFrom(probe.video, first, fps, dimensions);
    const engine = await engines.next();
    // The last batch asks only for the frames left: with 100 frames and batches of 30, the one at
    // 90 asks for 10.
    const { code, outputs } = await engine.call({
      type: 'run',
      files,
      args: [
        ...['-hide_banner', ...alphaDecoder(probe), ...seek, '-i', INPUT, '-map', '0:V:0'],
        ...['-frames:v', String(Math.min(batchSize, count - first)), '-vf', filters],
        ...['-f', 'rawvideo', '-pix_fmt', 'rgba', 'frames.raw'],
      ],
      outputs: ['frames.raw'],
    });
    const raw = outputs['frames.raw'] as ArrayBuffer | undefined;
    if (code !== 0 || !raw) throw new Error(t('원본 영상 프레임을 읽지 못했습니다.'));
    // The frames are views into one buffer, not copies, so each of them keeps the whole batch in
    // memory. Bytes of an incomplete last frame are dropped.
    const frames = Array.from(
      { length: Math.floor(raw.byteLength / frameBytes) },
      (_, index) => new Uint8Array(raw, index * frameBytes, frameBytes),
    );
    if (frames.length) return frames;
    // Later batches step back one batch at a time until one has pictures; an empty first batch
    // leaves nothing to step back to.
    if (!first) throw new Error(t('원본 영상 프레임을 읽지 못했습니다.'));
    // The sound goes on after the last picture, which then stays.
    return (await load(first - batchSize).frames).slice(-1);
  }

  function load(first: number): Batch {
    let batch = batches.find((known) => known.first === first);
    if (!batch) {
      batch = { first, frames: decode(first) };
      // Whoever needs the batch meets its failure.
      batch.frames.catch(() => {});
      batches.push(batch);
    }
    return batch;
  }

  return async (time) => {
    const { probe } = await unlessCanceled(opened(), signal);
    if (probe.video?.codec === UNREADABLE) return null;
    // The small addition keeps a product such as 68.99999 from falling to frame 68. Times outside
    // the film take its first or last frame.
    const index = Math.min(count - 1, Math.max(0, Math.floor(time * fps + 0.0001)));
    // With batches of 6, frame 20 lies in the batch at 18, and the one at 24 is read ahead.
    const first = index - (index % batchSize);
    const next = first + batchSize;
    // Drops the batches that the reader has left, which bounds memory; going back decodes them
    // again.
    batches = batches.filter((batch) => batch.first === first || batch.first === next);
    const frames = await unlessCanceled(load(first).frames, signal);
    if (next < count) load(next);
    // A batch may hold fewer frames than asked, even just one; its last picture then stands for
    // the missing ones.
    const data = frames[Math.min(index - first, frames.length - 1)];
    // Without transparency there is nothing to multiply.
    return data ? { width, height, data, premultiplied: !video?.alpha } : null;
  };
}
