/**
 * Sets up how an export reads each video: by a decoder of the page, behind it the desktop's FFmpeg or the page's
 * own engine, and last, without a reader, the seeking of the clip's element.
 */

import { createSerialQueue } from '#core/base/serial-queue.ts';
import { t } from '#core/language/i18n.ts';
import { exactFrameRate, seekTime } from '#core/media/frame-rate.ts';
import { localMediaFor, sourceBlob } from '#core/media/media-store.ts';
import type { LocalAdapter } from '#core/media/types.ts';
import type { RawFrame } from '#page/gpu/frame-source.ts';
import type { DownloadProgress } from '#page/media/engine-files.ts';
import { type ProresEngine, startDedicatedEngine } from '#page/media/prores.ts';
import type { ClipSources, MediaUrl, VideoClip } from './clip-sources.ts';
import { sequentialFrames } from './decoder-frames.ts';
import type { FrameCounts } from './export-report.ts';
import { streamedFrames } from './frame-stream.ts';

const BATCH_BYTES = 48 * 2 ** 20;
const BATCH_FRAMES = 30;
const ENGINES = 2;
const USUAL_FPS = 30;

export interface OriginalFramesOptions {
  onProgress?: DownloadProgress | undefined;
  mediaUrl?: MediaUrl | undefined;
  report: FrameCounts;
}

/** Gives back how to stop every decoder, stream and engine. */
export async function originalFrames(
  { videos }: ClipSources,
  { onProgress, mediaUrl = (source) => source, report }: OriginalFramesOptions,
): Promise<() => Promise<void>> {
  const clips = [...videos.values()];
  const stopEngines = await engineFrames(clips, onProgress);
  try {
    const stopDecoders = sequentialFrames(clips, mediaUrl, report);
    return async () => {
      await stopDecoders().finally(stopEngines);
    };
  } catch (error) {
    stopEngines();
    throw error;
  }
}

/** The readers that stand behind the page's decoders. */
async function engineFrames(clips: readonly VideoClip[], onProgress?: DownloadProgress): Promise<() => void> {
  const stops: (() => void)[] = [];
  const stop = () => {
    for (const end of stops) end();
  };
  const originals: VideoClip[] = [];
  for (const clip of clips) {
    const { originalSrc, src } = clip.layer;
    const adapter = localMediaFor(originalSrc ?? src);
    if (adapter) stops.push(readFromDesktop(clip, adapter));
    else if (originalSrc) originals.push(clip);
  }
  if (!originals.length) return stop;
  try {
    const engines: ProresEngine[] = [];
    for (let count = 0; count < ENGINES; count++) {
      const engine = await startDedicatedEngine(onProgress);
      stops.push(() => engine.terminate());
      engines.push(engine);
    }
    let turn = 0;
    const nextEngine = () => engines[turn++ % engines.length]!;
    for (const clip of originals) {
      const file = await sourceBlob(clip.layer.originalSrc!);
      clip.original = readFromEngines(clip, file, nextEngine);
    }
    return stop;
  } catch (error) {
    stop();
    throw error;
  }
}

function readFromDesktop(clip: VideoClip, adapter: LocalAdapter): () => void {
  const { dimensions, video } = clip.layer;
  const { width, height } = dimensions;
  // Without transparency there is nothing to multiply.
  const premultiplied = !video?.alpha;
  async function single(time: number): Promise<RawFrame> {
    const data = new Uint8Array(await adapter.frame({ time, width, height, raw: true }));
    if (data.length !== width * height * 4) throw new Error('Invalid local frame size');
    return { width, height, data, premultiplied };
  }
  const { frames } = adapter;
  if (!frames) {
    clip.original = single;
    return () => {};
  }
  const fps = exactFrameRate(video?.fps ?? USUAL_FPS);
  const stream = streamedFrames(
    { frames: (request) => frames.call(adapter, request) },
    { width, height, fps, premultiplied },
  );
  clip.originalKind = 'local-stream';
  const read = async (time: number) => {
    if (clip.originalKind === 'local-stream') {
      try {
        const frame = await stream.frameAt(time);
        if (frame) return frame;
      } catch {
        stream.close();
        clip.originalKind = 'local-frame';
      }
    }
    return single(time);
  };
  // A frame and its past copies share a stream.
  const requests = createSerialQueue();
  clip.original = (time) => requests.run(() => read(time));
  clip.release = async () => {
    await requests.idle();
    stream.close();
  };
  return stream.close;
}

interface Batch {
  first: number;
  frames: Promise<Uint8Array[]>;
}

/** The page plays a lossy copy of a transparent film; its frames come from the file itself, some at a time. */
function readFromEngines(clip: VideoClip, file: Blob, nextEngine: () => ProresEngine): VideoClip['original'] {
  const { dimensions, video } = clip.layer;
  const { width, height } = dimensions;
  const fps = exactFrameRate(video?.fps ?? USUAL_FPS);
  const frameBytes = width * height * 4;
  const batchSize = Math.max(1, Math.min(BATCH_FRAMES, Math.floor(BATCH_BYTES / frameBytes)));
  const count = Math.max(1, Math.round((video?.duration ?? 0) * fps));
  let batches: Batch[] = [];

  async function decode(first: number): Promise<Uint8Array[]> {
    const { code, outputs } = await nextEngine().call({
      type: 'run',
      files: [{ name: 'original.mov', data: file }],
      args: [
        ...['-hide_banner', '-ss', seekTime(first, fps).toFixed(6), '-i', 'original.mov', '-map', '0:v:0'],
        ...['-frames:v', String(Math.min(batchSize, count - first))],
        ...['-vf', 'scale=trunc(iw/2)*2:trunc(ih/2)*2,format=rgba', '-f', 'rawvideo', '-pix_fmt', 'rgba'],
        'frames.raw',
      ],
      outputs: ['frames.raw'],
    });
    const raw = outputs['frames.raw'] as ArrayBuffer | undefined;
    if (code !== 0 || !raw || raw.byteLength < frameBytes) {
      throw new Error(t('원본 영상 프레임을 읽지 못했습니다.'));
    }
    return Array.from(
      { length: Math.floor(raw.byteLength / frameBytes) },
      (_, index) => new Uint8Array(raw, index * frameBytes, frameBytes),
    );
  }

  function load(first: number): Batch | null {
    if (first >= count) return null;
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
    const index = Math.min(count - 1, Math.max(0, Math.floor(time * fps + 0.0001)));
    const first = index - (index % batchSize);
    batches = batches.filter((batch) => batch.first === first || batch.first === first + batchSize);
    const frames = await load(first)!.frames;
    load(first + batchSize);
    const data = frames[Math.min(index - first, frames.length - 1)];
    return data ? { width, height, data } : null;
  };
}
