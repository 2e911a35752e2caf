/** Reads the desktop's stream of raw frames forward while an export renders. */

import type { LocalAdapter } from '#core/media/types.ts';
import type { Size } from '#core/records/project.ts';
import type { RawFrame } from '../gpu/frame-source.ts';

type StreamAdapter = Pick<Required<LocalAdapter>, 'frames'>;

export interface FrameStreamOptions extends Size, Pick<RawFrame, 'premultiplied'> {
  fps: number;
  /** Frames that stay at hand for times a little earlier. */
  keep?: number;
}

export interface StreamedFrames {
  frameAt(time: number): Promise<RawFrame | null>;
  close(): void;
}

interface OpenStream {
  reader: ReadableStreamDefaultReader<Uint8Array<ArrayBuffer>>;
  stop: AbortController;
  /** What is left of the last piece. */
  rest: Uint8Array<ArrayBuffer>;
}

export function streamedFrames(
  adapter: StreamAdapter,
  { width, height, fps, keep = 8, premultiplied = false }: FrameStreamOptions,
): StreamedFrames {
  const frameBytes = width * height * 4;
  const kept = new Map<number, RawFrame>();
  let stream: OpenStream | null = null;
  /** The frame that was read last. */
  let position = -1;

  function close(): void {
    stream?.stop.abort();
    stream = null;
    kept.clear();
  }

  async function open(frame: number): Promise<OpenStream> {
    close();
    const stop = new AbortController();
    // Half a frame early: the stamp of the wanted one may lie just before its time.
    const start = Math.max(0, (frame - 0.5) / fps);
    const { body } = await adapter.frames({ start, width, height, fps, signal: stop.signal });
    if (!body) throw new Error('Frame stream has no content');
    const reader = body.getReader() as OpenStream['reader'];
    stream = { reader, stop, rest: new Uint8Array(0) };
    position = frame - 1;
    return stream;
  }

  async function readFrame(from: OpenStream): Promise<RawFrame | null> {
    const data = new Uint8Array(frameBytes);
    for (let filled = 0; filled < frameBytes; ) {
      if (!from.rest.length) {
        const { value, done } = await from.reader.read();
        if (done) return null;
        from.rest = value;
      }
      const part = from.rest.subarray(0, frameBytes - filled);
      data.set(part, filled);
      filled += part.length;
      from.rest = from.rest.subarray(part.length);
    }
    return { width, height, data, premultiplied };
  }

  return {
    close,
    async frameAt(time) {
      const wanted = Math.max(0, Math.floor(time * fps + 0.000001));
      const known = kept.get(wanted);
      if (known) return known;
      const isNear = wanted >= position && wanted - position <= Math.max(2, 2 * fps);
      const from = stream && isNear ? stream : await open(wanted);
      let last = kept.get(position) ?? null;
      while (position < wanted) {
        const frame = await readFrame(from);
        // The file ends before that time: its last frame stays.
        if (!frame) return last;
        position += 1;
        last = frame;
        kept.set(position, frame);
        const [oldest] = kept.keys();
        if (kept.size > keep && oldest !== undefined) kept.delete(oldest);
      }
      return last;
    },
  };
}
