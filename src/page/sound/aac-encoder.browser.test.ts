/*
 * Runs the AAC encoder with the page's real FFmpeg and listens to the result. A tone goes through
 * the stream in uneven pieces, its frames are decoded as one file, and the samples are compared
 * with the tone. Shorter cases cover a stream without sound and a single chunk.
 */
import { expect, test } from 'vitest';
import { sine } from '#core/sound/testing/signals.ts';
import type { AacSegment } from '#core/sound/types.ts';
import { runWithFiles } from '../media/engine.ts';
import { AAC_FRAME, createAacStream, encodeAac } from './aac-encoder.ts';

const RATE = 48_000;
const BLOCK = 48 * AAC_FRAME;

/** The same on both sides. */
function stereo(side: Float32Array): Int16Array<ArrayBuffer> {
  const pcm = new Int16Array(side.length * 2);
  for (let i = 0; i < side.length; i++) pcm.fill(Math.round(side[i]!), i * 2, i * 2 + 2);
  return pcm;
}

/** The left side of the frames, as a player hears them before it cuts off the priming. */
async function decoded(frames: AacSegment['frames']): Promise<Int16Array> {
  const stream = frames.map((frame) => {
    // The length in the header counts its own 7 bytes, and its 13 bits are spread over three
    // bytes. A frame of 500 bytes gives 507: 0, 63 and 3.
    const length = frame.length + 7;
    const head = [
      0xff,
      0xf1,
      0x4c,
      0x80 | (length >> 11),
      (length >> 3) & 255,
      ((length & 7) << 5) | 31,
      0xfc,
    ];
    return new Blob([new Uint8Array(head), frame]);
  });
  const { outputs } = await runWithFiles({
    files: [{ name: 'in.aac', data: new Blob(stream) }],
    args: ['-i', 'in.aac', '-f', 's16le', '-ac', '1', 'out.pcm'],
    outputs: ['out.pcm'],
  });
  return new Int16Array(outputs['out.pcm'] as ArrayBuffer);
}

test('blocks join into one stream without a click', async () => {
  const length = 3 * BLOCK + 5000;
  const tone = sine(440, length, 13_107);
  const stream = createAacStream({ block: BLOCK });
  const segments: AacSegment[] = [];
  // Pieces don't fit the blocks on purpose. A block leaves only when one more frame is there, at
  // 50,176 samples a channel, so the third, fifth and eighth push return one each. The 5000
  // samples left fill five frames, and finish adds one.
  for (let at = 0; at < length; at += 20_000) {
    const pcm = stereo(tone.subarray(at, at + 20_000));
    segments.push(...(await stream.push({ pcm, rate: RATE, channels: 2 })));
  }
  segments.push(await stream.finish());

  expect(segments.map(({ samples, frames }) => [samples, frames.length])).toEqual([
    ...[
      [BLOCK, 48],
      [BLOCK, 48],
      [BLOCK, 48],
    ],
    [5000, 6],
  ]);
  expect(segments.at(-1)!.totalSamples).toBe(length);
  expect([...segments[0]!.config]).toEqual([0x11, 0x90]);
  const heard = (await decoded(segments.flatMap((segment) => segment.frames))).subarray(AAC_FRAME);
  let worst = 0;
  // The outer frames are left out, as nothing is joined there. The limit of 60 is under half a
  // percent of the tone's height.
  for (let i = 2 * AAC_FRAME; i < length - AAC_FRAME; i++)
    worst = Math.max(worst, Math.abs(heard[i]! - tone[i]!));
  expect(worst).toBeLessThan(60);
});

test('without sound a stream still has its first frame; a chunk can be encoded alone', async () => {
  // Even an empty stream encodes one frame of silence, which also gives the segment its config.
  const silent = await createAacStream().finish();
  expect(silent).toMatchObject({ samples: 0, totalSamples: 0, priming: AAC_FRAME });
  expect(silent.frames).toHaveLength(1);
  const alone = await encodeAac({ pcm: new Int16Array(2 * 5000), rate: RATE, channels: 2 });
  expect(alone).toMatchObject({ samples: 5000, priming: AAC_FRAME, rate: RATE, channels: 2 });
  expect(alone.frames.length).toBeGreaterThanOrEqual(6);
});
