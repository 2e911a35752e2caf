/**
 * Runs one video decoder forward through an MP4 or QuickTime file and answers which picture shows at a time.
 * Seeking a video element would decode from the last key frame again for every picture of an export.
 */

import { afterAwakeTime } from '#core/base/awake-time.ts';
import type { ReadBytes } from '#core/formats/mp4-index.ts';
import { readVideoTrack, type VideoTrack } from '#core/formats/mp4-reader.ts';
import { LATE } from '#core/media/frame-rate.ts';
import { guessedMatrix } from '#core/media/media-probe.ts';
import type { PlanarFrame } from '../gpu/frame-source.ts';

type Planes = PlanarFrame['planes'];

const LARGEST_READ = 2 ** 24;
/** A read is a request to another process, which costs more than decoding a picture: one serves many of them. */
const SMALLEST_READ = 2 ** 20;

const colours = (name: 'smpte170m' | 'bt709') =>
  ({ primaries: name, transfer: name, matrix: name, fullRange: false }) as const;

export interface ByteSource {
  size: number;
  read: ReadBytes;
}

/** A file in the page, or an address whose server answers parts; null when that can't be told. */
export async function byteSource(source: {
  blob?: Blob | null;
  url?: string;
  size?: number | null;
}): Promise<ByteSource | null> {
  const { blob, url } = source;
  if (blob) {
    const read: ReadBytes = async (offset, length) =>
      new Uint8Array(await blob.slice(offset, offset + length).arrayBuffer());
    return { size: blob.size, read };
  }
  if (!url) return null;
  const size = source.size ?? (await askSize(url));
  if (!size) return null;
  return {
    size,
    async read(offset, length) {
      const response = await fetch(url, { headers: { Range: `bytes=${offset}-${offset + length - 1}` } });
      if (response.status !== 206) {
        await response.body?.cancel();
        throw new Error(`Range read failed: ${response.status}`);
      }
      return new Uint8Array(await response.arrayBuffer());
    },
  };
}

async function askSize(url: string): Promise<number | null> {
  const response = await fetch(url, { headers: { Range: 'bytes=0-0' } });
  await response.body?.cancel();
  const total = /\/(\d+)$/.exec(response.headers.get('Content-Range') ?? '');
  return response.status === 206 && total ? Number(total[1]) : null;
}

export interface VideoSequenceOptions {
  /** Read from this file before. */
  track?: VideoTrack | undefined;
  /** Pictures a second; left out, as the shortest one tells. */
  fps?: number | undefined;
  /** The answered picture and those before it that stay decoded. */
  keep?: number;
  /** Samples a feed, and the decoder's queue above which feeding waits. */
  batch?: number;
  /** Pictures to have decoded or queued beyond an answer. */
  ahead?: number;
  /** Milliseconds without any progress of the decoder, while the machine is awake. */
  stall?: number;
  /** Receives why there is no sequence. */
  why?: { reason?: string };
}

export interface VideoSequence {
  readonly track: VideoTrack;
  readonly width: number;
  readonly height: number;
  /** A copy of the picture that shows at this second: the last that starts at or before it. */
  frameAt(seconds: number): Promise<ImageBitmap | PlanarFrame | null>;
  close(): void;
}

export async function createVideoSequence(
  source: ByteSource | null,
  { track: known, fps, keep = 3, batch = 8, ahead = 4, stall = 5000, why = {} }: VideoSequenceOptions = {},
): Promise<VideoSequence | null> {
  function refuse(reason: string): null {
    why.reason = reason;
    return null;
  }
  if (typeof VideoDecoder !== 'function') return refuse('no WebCodecs');
  if (!source) return refuse('no byte ranges');
  const track = known ?? (await readVideoTrack(source.read, source.size));
  if (track.unsupported !== undefined) return refuse(track.unsupported);
  // Browsers bring such colours to ordinary screens in other ways than the copies that the stage plays.
  if (track.isHdr) return refuse('high dynamic range');
  const { codec, codedWidth, codedHeight, description, samples, turns } = track;
  const config: VideoDecoderConfig = {
    codec,
    codedWidth,
    codedHeight,
    // For films that don't tell, the same guess as that of video elements.
    colorSpace: colours(guessedMatrix(codec, codedHeight)),
    ...(description && { description }),
  };
  const support = await VideoDecoder.isConfigSupported(config).catch(() => null);
  if (!support?.supported) return refuse(`no decoder for ${codec}`);

  const times = samples.map(({ pts }) => microseconds(pts));
  const keys = samples.flatMap(({ key }, index) => (key ? [index] : []));
  const first = times.reduce((earliest, time) => Math.min(earliest, time), Number.POSITIVE_INFINITY);
  const tolerance = fps ? microseconds(LATE / fps) : toleranceOf(track);
  if (!keys.length) return refuse('sample table mismatch');

  const read = readingAhead(source);
  /** Decoded pictures in the order of their times. */
  let held: VideoFrame[] = [];
  /** The memory of copies that were closed. */
  const spare: Planes[] = [];
  let next = 0;
  let flushed = false;
  let failure: { error: unknown } | null = null;
  let wake = () => {};
  let feeding: Promise<void> | null = null;

  const decoder = new VideoDecoder({
    output(frame) {
      const isLater = !held.length || held.at(-1)!.timestamp <= frame.timestamp;
      held.push(frame);
      if (!isLater) held.sort((a, b) => a.timestamp - b.timestamp);
      wake();
    },
    error(error) {
      failure ??= { error };
      wake();
    },
  });
  decoder.addEventListener('dequeue', () => wake());
  decoder.configure(config);

  function throwFailure(): void {
    if (failure) throw failure.error;
  }

  /** Settles when the decoder gave a picture, took a sample or failed. */
  function progress(): Promise<void> {
    return new Promise((resolve, reject) => {
      const callOff = afterAwakeTime(stall, () => reject(new Error('Video decoder stalled')));
      wake = () => {
        callOff();
        resolve();
      };
    });
  }

  function drop(frames: readonly VideoFrame[]): void {
    for (const frame of frames) frame.close();
  }

  async function restart(sample: number): Promise<void> {
    await feeding?.catch(() => {});
    throwFailure();
    decoder.reset();
    decoder.configure(config);
    drop(held);
    held = [];
    next = sample;
    flushed = false;
  }

  /** The last key sample, in the order of decoding, that shows at or before a time. */
  function keyFor(target: number): number {
    let found = keys[0]!;
    for (const key of keys) {
      if (times[key]! > target) break;
      found = key;
    }
    return found;
  }

  /** Gives the decoder the next samples; a feed that runs already serves every caller. */
  function feed(count: number): Promise<void> {
    feeding ??= feedNow(count).finally(() => {
      feeding = null;
    });
    return feeding;
  }

  async function feedNow(count: number): Promise<void> {
    const start = next;
    const wanted = samples.slice(start, start + count);
    const datas = await readSamples(read, wanted);
    if (decoder.state === 'closed') return;
    for (const [index, data] of datas.entries()) {
      const { key, duration } = wanted[index]!;
      const type = key ? 'key' : 'delta';
      const timestamp = times[start + index]!;
      decoder.decode(new EncodedVideoChunk({ type, timestamp, duration: microseconds(duration), data }));
      next += 1;
    }
  }

  /** Decodes until a picture after the target is there, or the film ends. */
  async function decodePast(target: number): Promise<void> {
    while ((held.at(-1)?.timestamp ?? Number.NEGATIVE_INFINITY) <= target) {
      if (flushed && decoder.decodeQueueSize === 0) return;
      throwFailure();
      // All of these lie before the answer. A decoder whose pictures aren't given back stops.
      drop(held.splice(0, Math.max(0, held.length - keep)));
      if (feeding) {
        await feeding;
      } else if (next < samples.length) {
        if (decoder.decodeQueueSize > batch) await progress();
        else await feed(batch);
      } else if (!flushed) {
        await decoder.flush();
        flushed = true;
      } else {
        return;
      }
    }
  }

  async function frameAt(seconds: number): Promise<ImageBitmap | PlanarFrame | null> {
    throwFailure();
    const target = Math.max(first, microseconds(seconds) + tolerance);
    const key = keyFor(target);
    const goesBack = held.length ? target < held[0]!.timestamp : next > key;
    if (goesBack || key > next) await restart(key);
    await decodePast(target);
    throwFailure();

    const chosen = Math.max(
      0,
      held.findLastIndex((frame) => frame.timestamp <= target),
    );
    const answer = held[chosen];
    if (!answer) return null;
    drop(held.splice(0, Math.max(0, chosen - (keep - 1))));
    const copy = copyOf(answer, spare, turns);
    const waiting = held.filter((frame) => frame.timestamp > target).length + decoder.decodeQueueSize;
    if (!feeding && next < samples.length && waiting < ahead) void feed(ahead - waiting).catch(() => {});
    return copy;
  }

  return {
    track,
    width: codedWidth,
    height: codedHeight,
    frameAt,
    close() {
      // An answer that is still being made would wait for pictures that can't come any more.
      failure ??= { error: new DOMException('Video sequence closed', 'AbortError') };
      wake();
      drop(held);
      held = [];
      if (decoder.state !== 'closed') decoder.close();
    },
  };
}

/**
 * Decoders hand out frames from a small pool, so nobody may keep one. What lies in the page's memory is copied as it
 * is: the GPU makes a picture of it many times faster than of a bitmap. Frames of a hardware decoder stay there.
 */
async function copyOf(frame: VideoFrame, spare: Planes[], turns: number): Promise<ImageBitmap | PlanarFrame> {
  const { format, visibleRect, colorSpace } = frame;
  if (format !== 'I420' || !visibleRect) return turned(await createImageBitmap(frame), turns);
  // The first touch of new memory can take fifty times as long as the copy.
  const used = spare.pop();
  const planes = used?.length === frame.allocationSize() ? used : new Uint8Array(frame.allocationSize());
  await frame.copyTo(planes);
  const { matrix, fullRange } = colorSpace;
  let isClosed = false;
  const { width, height } = visibleRect;
  return {
    ...(turns % 2 ? { width: height, height: width } : { width, height }),
    ...{ planes, turns },
    colorSpace: { matrix, fullRange },
    decoded: frame,
    close() {
      if (!isClosed) spare.push(planes);
      isClosed = true;
    },
  };
}

function turned(bitmap: ImageBitmap, turns: number): ImageBitmap {
  if (!turns) return bitmap;
  const { width, height } = bitmap;
  const canvas = turns % 2 ? new OffscreenCanvas(height, width) : new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.translate(canvas.width / 2, canvas.height / 2);
  context.rotate((turns * Math.PI) / 2);
  context.drawImage(bitmap, -width / 2, -height / 2);
  bitmap.close();
  return canvas.transferToImageBitmap();
}

const microseconds = (seconds: number) => Math.round(seconds * 1e6);

/** Rounded clip times must not show the picture before. */
function toleranceOf({ samples }: VideoTrack): number {
  let shortest = Number.POSITIVE_INFINITY;
  for (const { duration } of samples) if (duration > 0) shortest = Math.min(shortest, duration);
  return Number.isFinite(shortest) ? Math.round(microseconds(shortest) * LATE) || 1000 : 1000;
}

/** Reads more than was asked for, and answers from that for as long as it can. */
function readingAhead({ read, size }: ByteSource): ReadBytes {
  let last = { offset: 0, bytes: new Uint8Array() };
  return async (offset, length) => {
    if (offset < last.offset || offset + length > last.offset + last.bytes.length) {
      last = { offset, bytes: await read(offset, Math.max(length, Math.min(SMALLEST_READ, size - offset))) };
    }
    return last.bytes.subarray(offset - last.offset, offset - last.offset + length);
  };
}

/** Samples that lie near each other come in one read, with the sound between them. */
async function readSamples(
  read: ReadBytes,
  samples: readonly { offset: number; size: number }[],
): Promise<Uint8Array<ArrayBuffer>[]> {
  const start = samples[0]?.offset ?? 0;
  const end = samples.reduce((last, { offset, size }) => Math.max(last, offset + size), start);
  const isNear = end - start <= LARGEST_READ && samples.every(({ offset }) => offset >= start);
  if (!isNear) return Promise.all(samples.map(({ offset, size }) => read(offset, size)));
  const span = await read(start, end - start);
  return samples.map(({ offset, size }) => span.subarray(offset - start, offset - start + size));
}
