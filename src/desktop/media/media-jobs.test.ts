/*
 * Holds two job keys to fixed values, since a change in how they are made would leave the results
 * already on disk under names that nobody looks up.
 */
import { expect, test } from 'vitest';
import { jobKey } from './media-jobs.ts';

test('a job is known by the content of its file and by its options', () => {
  const abc = 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad';
  const frame = { op: 'frame', display: 2, time: 1.5, width: 128, height: 0, raw: false };
  expect(jobKey(abc, { op: 'probe', display: 2 })).toBe(
    '8f7694d5305687eb78e0e9518fd70bd9d0ff5d6ced2052945f53843d9ea8f03e',
  );
  expect(jobKey(abc, frame)).toBe('84d6d3043c8597c5b6c6c265b9f89e188046e1bd13ed2d1489e8a8ea48e80aec');
});
