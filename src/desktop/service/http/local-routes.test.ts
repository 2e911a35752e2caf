/*
 * Generates a ten-second film with ffmpeg and reads it back as raw frames over HTTP. A full read
 * must give the exact byte count; one that is cancelled midway must fail.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createWorkshop, type Served } from '../testing/served-project.ts';

const workshop = createWorkshop();
const FRAMES = 200;
/**
 * Four bytes for each pixel: 320 × 180 × 4 = 230,400 bytes, so the 200 frames make 46,080,000.
 */
const FRAME_BYTES = 320 * 180 * 4;
let service: Served;

beforeAll(async () => {
  const root = workshop.write({ 'project.vimbrel': { layers: [] } });
  const film = ['-f', 'lavfi', '-i', `testsrc=s=320x180:r=20:d=${FRAMES / 20}`, '-preset', 'ultrafast'];
  execFileSync('ffmpeg', ['-v', 'error', ...film, join(root, 'film.mp4')]);
  service = await workshop.serve(root);
});
afterAll(workshop.close);

const frames = () => fetch(`${service.base}local/frames?path=film.mp4&start=0&width=320&height=180&fps=20`);

test('a stream of frames ends with its film, and breaks off when its decoder is stopped', async () => {
  expect((await (await frames()).arrayBuffer()).byteLength).toBe(FRAMES * FRAME_BYTES);

  const reader = (await frames()).body!.getReader();
  await reader.read();
  await service.call('POST', 'local/cancel');
  const rest = async () => {
    // A normal end of the body would leave this loop quietly, so only a broken connection makes it
    // reject.
    while (!(await reader.read()).done);
  };
  await expect(rest()).rejects.toThrow();
});
