/*
 * Checks that the audio sheet reports sound only for the part of a clip that its cut group lets
 * through. The tone is built in memory as a WAV data URL, so the test needs no media file. A
 * picture and its sound are grouped and split at 1.5 seconds, and the sheet must then list two
 * clips whose times stay on the timeline.
 */
import { expect, test } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { createGroup, splitGroup } from '#core/edits/groups/group-edit.ts';
import { audioSheet } from './audio-sheet.ts';

/** Four seconds of a tone, 8000 samples each. */
function tone(): string {
  const count = 32_000;
  const file = new DataView(new ArrayBuffer(44 + 2 * count));
  const words = [
    'RIFF',
    36 + 2 * count,
    'WAVE',
    'fmt ',
    16,
    0x10001,
    8000,
    16_000,
    0x100002,
    'data',
    2 * count,
  ];
  // Each of the eleven entries fills four bytes, 44 in all. Two of the numbers pack a pair of
  // 16-bit fields: 0x10001 is PCM with one channel.
  for (const [index, word] of words.entries()) {
    const letters = typeof word === 'string' && new TextEncoder().encode(word);
    if (letters) new Uint8Array(file.buffer).set(letters, 4 * index);
    else file.setUint32(4 * index, word as number, true);
  }
  for (let i = 0; i < count; i++) file.setInt16(44 + 2 * i, 16_000 * Math.sin(i / 3), true);
  const bytes = Array.from(new Uint8Array(file.buffer), (byte) => String.fromCharCode(byte)).join('');
  return `data:audio/wav;base64,${btoa(bytes)}`;
}

test('of a film that was cut, each half tells only of the sound that is heard of it', async () => {
  const timing = { start: 0, end: 4 };
  const video = { duration: 4, start: 0, end: 4, loop: false, muted: false };
  const sound = { ...testClip('sound', { trackId: 'sound', timing, video }), src: tone() };
  const project = testProject([testClip('picture', { trackId: 'picture', timing }), sound]);
  createGroup(project, ['picture', 'sound'], { id: 'film' });
  splitGroup(project, 'film', 1.5);
  const { clips } = await audioSheet(project, {});
  // The last sound is the start of its 0.01-second window, hence 1.49 and not 1.5.
  expect(clips).toMatchObject([
    { start: 0, end: 1.5, firstSound: 0, lastSound: 1.49 },
    { start: 1.5, end: 4, firstSound: 1.5, lastSound: 3.99 },
  ]);
});
