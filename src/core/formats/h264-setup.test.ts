/*
 * Feeds three base64 track setups to `mayHoldFields` and expects true only for the one whose
 * pictures may join two moments; the other two cover a profile with colour fields and one without.
 */
import { expect, test } from 'vitest';
import { mayHoldFields } from './h264-setup.ts';

test.each([
  ['whole pictures', 'AWQADf/hABlnZAANrNlBQfsBEAAAAwAQAAADA8DxQplgAQAGaOvjyyLA/fj4AA==', false],
  ['pictures of the plainest profile', 'AULADf/hABhnQsAN2QFB+wEQAAADABAAAAMDwPFCpIABAAVoy4PLIA==', false],
  ['pictures of two moments', 'AWQAFf/hABpnZAAVrNlBQQ/LgIgAAAMACAAAAwHg+KFMsAEABmj7o8siwP34+AA=', true],
])('the setup of a track tells of %s', (_, setup, isWanted) => {
  const description = new Uint8Array(Buffer.from(setup, 'base64'));
  expect(mayHoldFields({ codec: 'avc1.640015', description })).toBe(isWanted);
});
