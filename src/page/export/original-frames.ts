/**
 * Sets up how an export reads each video: by a decoder of the page, behind it the desktop's FFmpeg or the page's
 * own engine, and last, without a reader, the seeking of the clip's element.
 */

import { createSerialQueue } from '#core/base/serial-queue.ts';
import { exactFrameRate } from '#core/media/frame-rate.ts';
import { localMediaFor } from '#core/media/media-store.ts';
import type { LocalAdapter } from '#core/media/types.ts';
import type { RawFrame } from '../gpu/frame-source.ts';
import type { DownloadProgress } from '../media/engine-files.ts';
import { exportedSource } from '../media/kept-files.ts';
import type { ClipSources, MediaUrl, ReadFrame, VideoClip } from './clip-sources.ts';
import { sequentialFrames } from './decoder-frames.ts';
import { createFrameEngines, engineFrames } from './engine-frames.ts';
import type { FrameCounts } from './export-report.ts';
import { streamedFrames } from './frame-stream.ts';

const USUAL_FPS = 30;

export interface OriginalFramesOptions {
  onProgress?: DownloadProgress | undefined;
  mediaUrl?: MediaUrl | undefined;
  signal?: AbortSignal | undefined;
  report: FrameCounts;
}

/** Gives back how to stop every decoder, stream and engine. */
export async function originalFrames(
  { videos }: ClipSources,
  { onProgress, mediaUrl = (source) => source, signal, report }: OriginalFramesOptions,
): Promise<() => Promise<void>> {
  const clips = [...videos.values()];
  const engines = createFrameEngines(onProgress);
  const stops = [engines.stop];
  for (const clip of clips) {
    const { originalSrc, src } = clip.layer;
    const adapter = localMediaFor(originalSrc ?? src);
    if (adapter) {
      stops.push(readFromDesktop(clip, adapter));
      continue;
    }
    const exact = engineFrames(clip, engines, signal);
    clip.exact = exact;
    // The page plays a lossy copy of a transparent film.
    if (exportedSource(clip.layer) !== src)
      clip.original = clip.layer.video?.alpha ? exact : whereReadable(exact);
  }
  const stopDecoders = sequentialFrames(clips, mediaUrl, report);
  return async () => {
    await stopDecoders().finally(() => {
      for (const stop of stops) stop();
    });
  };
}

/** The desktop has also made copies of films that the engine can't read. They take over for good. */
function whereReadable(read: ReadFrame): ReadFrame {
  let isReadable = true;
  return async (time) => {
    if (!isReadable) return null;
    try {
      return await read(time);
    } catch (error) {
      if ((error as Error).name === 'AbortError') throw error;
      isReadable = false;
      return null;
    }
  };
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
