/**
 * The sound of an MP4 film. It stands before all pictures in the file, but is made beside the first of them: a worker
 * encodes it while the GPU draws, and the encoded pictures wait in memory.
 */
import type { Mp4Muxer } from '#core/formats/mp4.ts';
import type { AacSegment } from '#core/sound/types.ts';
import { createAacStream } from '../sound/aac-encoder.ts';
import type { ExportJob } from './export-job.ts';

/** Of encoded pictures that wait for the sound. */
const WAITING_BYTES = 16 * 2 ** 20;

export interface Mp4Sound {
  /** All of the sound is with the writer. */
  readonly isWritten: boolean;
  /** Hands a picture to the writer, as soon as its turn has come. */
  addPicture: Mp4Muxer['add'];
  /** Settles when there is room for more pictures; fails once the sound has. */
  room(): Promise<void>;
  /** Settles when the sound and every picture so far are with the writer. */
  finish(): Promise<void>;
  /** Gives up what is left, without waiting for sound that is still made. Settles when nothing more will be written. */
  stop(): Promise<void>;
}

export function startMp4Sound(sound: ExportJob['sound'], muxer: Mp4Muxer): Mp4Sound {
  const waiting: Parameters<Mp4Muxer['add']>[] = [];
  let waitingBytes = 0;
  let state: 'running' | 'written' | 'failed' | 'stopped' = 'running';

  async function add(segment: AacSegment): Promise<void> {
    if (state === 'stopped') return;
    muxer.audio({ ...segment, continuous: true });
    await muxer.drain();
  }
  async function write(): Promise<void> {
    if (sound) {
      // One stream for all of it: encoders put silence before each new one.
      const stream = createAacStream();
      for await (const chunk of sound()) {
        if (state === 'stopped') return;
        for (const segment of await stream.push(chunk)) await add(segment);
      }
      await add(await stream.finish());
    }
    if (state === 'stopped') return;
    state = 'written';
    for (const picture of waiting.splice(0)) muxer.add(...picture);
  }
  const written = write();
  written.catch(() => {
    state = 'failed';
  });

  return {
    get isWritten() {
      return state === 'written';
    },
    addPicture(picture, info) {
      if (state === 'written') return muxer.add(picture, info);
      waiting.push([picture, info]);
      waitingBytes += picture.byteLength;
    },
    async room() {
      if (state === 'failed' || waitingBytes > WAITING_BYTES) await written;
    },
    finish: () => written,
    stop() {
      state = 'stopped';
      // Whoever needs the file has met a failed write before.
      return muxer.drain().catch(() => {});
    },
  };
}
