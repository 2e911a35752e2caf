/** Reads video clips by the page's own decoders, no more of them at once than the machine takes. */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { mayHoldFields } from '#core/formats/h264-setup.ts';
import { readVideoTrack, type VideoTrack } from '#core/formats/mp4-reader.ts';
import { mediaPolicy } from '#core/media/adaptive-media.ts';
import { mediaBlob, mediaSize } from '#core/media/media-store.ts';
import type { Layer } from '#core/records/project.ts';
import type { FrameElement } from '../gpu/frame-source.ts';
import { exportedSource } from '../media/kept-files.ts';
import {
  type ByteSource,
  byteSource,
  createVideoSequence,
  type VideoSequence,
} from '../media/video-sequence.ts';
import type { MediaUrl, ReadFrame, VideoClip } from './clip-sources.ts';
import type { ClipReport, FrameCounts } from './export-report.ts';

interface Decoder {
  sequence: VideoSequence;
  /**
   * True while a frame is being read, which keeps `makeRoom` from closing the decoder for another
   * clip.
   */
  busy: boolean;
  /**
   * A running count of reads rather than a clock time; the lowest one is closed first.
   */
  lastUsed: number;
}

/**
 * Replaces each clip's `original` and `release`, except for clips with alpha, and keeps their
 * former versions as the fallback. Decoders open on the first read, and the returned function
 * closes those still open.
 */
export function sequentialFrames(
  clips: readonly VideoClip[],
  mediaUrl: MediaUrl,
  report: FrameCounts,
): () => Promise<void> {
  const policy = mediaPolicy('video-decoders', { kind: 'decoder' });
  /** Open decoders with how to tell their clip that its own was closed. */
  const open = new Map<Decoder, () => void>();
  // Shared by clips of the same file, so that its track is parsed once.
  const tracks = new Map<string, VideoTrack>();
  const readers = new Map<string, Promise<ByteSource | null>>();
  // One opening at a time. Otherwise two clips could both find the last free place and exceed the
  // limit together.
  const opening = createSerialQueue();
  let uses = 0;

  // Telling the clip clears its `decoder`, so its next read opens a new one instead of using a
  // closed sequence.
  function close(decoder: Decoder): void {
    decoder.sequence.close();
    open.get(decoder)?.();
    open.delete(decoder);
  }

  /** False when every decoder is at work. */
  function makeRoom(): boolean {
    // With a limit of 2 and idle decoders last used at 5 and 9, the one at 5 is closed.
    while (open.size >= policy.limit) {
      const idle = [...open.keys()].filter(({ busy }) => !busy);
      if (!idle.length) return false;
      close(idle.reduce((oldest, decoder) => (decoder.lastUsed < oldest.lastUsed ? decoder : oldest)));
    }
    return true;
  }

  function readerOf(file: string): Promise<ByteSource | null> {
    let reader = readers.get(file);
    if (!reader) {
      const request = { blob: mediaBlob(file), url: mediaUrl(file), size: mediaSize(file) };
      // A failure is kept as null, so later calls for this file don't try again.
      reader = byteSource(request).catch(() => null);
      readers.set(file, reader);
    }
    return reader;
  }

  async function trackOf(file: string): Promise<VideoTrack | null> {
    const known = tracks.get(file);
    if (known) return known;
    const reader = await readerOf(file);
    const track = reader && (await readVideoTrack(reader.read, reader.size).catch(() => null));
    // Only usable tracks are remembered; a file without one is read again when asked for.
    if (!track || track.unsupported !== undefined) return null;
    tracks.set(file, track);
    return track;
  }

  /**
   * The original, unless its copy holds the same pictures: that one names all of their colours, as decoders need it. Two moments
   * in one picture are parted only in the copy.
   */
  async function bestFile(layer: Layer): Promise<string> {
    const { src } = layer;
    const own = exportedSource(layer);
    if (own === src) return src;
    const [copy, original] = [await trackOf(src), await trackOf(own)];
    // If either track can't be read, the original is taken.
    const isCopyBetter = copy && original && (holdSamePictures(copy, original) || mayHoldFields(original));
    return isCopyBetter ? src : own;
  }

  function addClip(clip: VideoClip): () => void {
    const { layer, original: fallback, release: releaseFallback } = clip;
    const entry: ClipReport = {
      id: layer.id,
      get path() {
        if (entry.decoder) return 'webcodecs';
        return clip.originalKind ?? (fallback ? 'local-frame' : 'video-seek');
      },
      reason: null,
      decoder: null,
    };
    report.clips.push(entry);
    // Clips with alpha keep the readers they came with and are only reported.
    if (layer.video?.alpha) {
      entry.reason = 'alpha';
      return () => {};
    }

    let decoder: Decoder | null = null;
    let canDecode = true;
    // Reads of one clip run in order, so its sequence never serves two at once.
    const requests = createSerialQueue();

    /** Null when there is none for now, or at all. */
    async function openDecoder(): Promise<Decoder | null> {
      // `canDecode` stays true here: this frame uses the fallback, and the next read tries for a
      // place again.
      if (!makeRoom()) {
        entry.reason = 'decoder capacity';
        return null;
      }
      const why: { reason?: string } = {};
      const file = await bestFile(layer);
      const sequence = await createVideoSequence(await readerOf(file), {
        track: tracks.get(file),
        fps: layer.video?.fps,
        why,
      }).catch((error: Error) => {
        policy.pressure('decoder-initialization-failure');
        why.reason = error.message;
        return null;
      });
      if (!sequence) {
        // Unlike a lack of room, this is final for the clip, and all its later frames use the
        // fallback.
        canDecode = false;
        entry.reason = why.reason ?? null;
        return null;
      }
      tracks.set(file, sequence.track);
      report.decoderOpens += 1;
      entry.decoder = 'webcodecs';
      entry.reason = null;
      // Busy from the start, because the next opening in the queue may look for room before this
      // clip has asked for its first frame.
      const opened: Decoder = { sequence, busy: true, lastUsed: 0 };
      open.set(opened, () => {
        decoder = null;
      });
      return opened;
    }

    async function decodedFrame(time: number): Promise<FrameElement | null> {
      if (!canDecode) return null;
      if (!decoder) {
        decoder = await opening.run(openDecoder);
      }
      if (!decoder) return null;
      const current = decoder;
      current.busy = true;
      current.lastUsed = ++uses;
      try {
        const frame = await current.sequence.frameAt(time);
        if (frame) policy.observe(1);
        return frame;
      } catch (error) {
        policy.pressure('decoder-failure');
        // Closes it although it is still busy; the clip doesn't open another.
        close(current);
        canDecode = false;
        report.decoderFailures += 1;
        entry.reason = (error as Error).message;
        entry.decoder = null;
        return null;
      } finally {
        current.busy = false;
      }
    }

    const read: ReadFrame = async (time) => {
      policy.begin();
      const frame = await decodedFrame(time);
      if (frame) {
        report.sequenceFrames += 1;
        return frame;
      }
      report.fallbackFrames += 1;
      // Also reached when a working decoder has no frame for this time. Without a fallback the
      // result is null.
      return (await fallback?.(time)) ?? null;
    };
    // `fallback` was taken from the clip beforehand; reading `clip.original` inside `read` would
    // make it call itself.
    clip.original = (time) => requests.run(() => read(time));
    const closeOwn = () => {
      if (decoder) close(decoder);
    };
    clip.release = async () => {
      await releaseFallback?.();
      // Waits for reads already queued, so the decoder isn't closed in the middle of a frame.
      await requests.idle();
      closeOwn();
    };
    return closeOwn;
  }

  for (const clip of clips) addClip(clip);
  return async () => {
    // A decoder still being opened joins `open` only at the end, and would be missed without this
    // wait.
    await opening.idle();
    for (const decoder of [...open.keys()]) close(decoder);
  };
}

/**
 * Compares the number and byte sizes of samples, not their contents: sizes 100, 40 match 100, 40
 * but not 100, 41.
 */
function holdSamePictures({ samples }: VideoTrack, other: VideoTrack): boolean {
  return (
    samples.length === other.samples.length &&
    samples.every(({ size }, index) => size === other.samples[index]!.size)
  );
}
