/*
 * Writes generated films of several shapes and lengths to one folder and probes their streams,
 * duration and pictures.
 */
import { afterAll, expect, test } from 'vitest';
import { filmFolder } from '../../../tests/support/films.ts';
import { barsFilm } from './bars-film.ts';

const films = filmFolder();
afterAll(films.dispose);

test.each([
  { width: 1280, height: 720, seconds: 3.5 },
  { width: 1080, height: 1920, seconds: 65 },
  { width: 3840, height: 2160, seconds: 1 },
  { width: 31, height: 17, seconds: 0.04 },
])('bars of $width × $height for $seconds s are a sound film', ({ width, height, seconds }) => {
  films.write('bars.mp4', barsFilm({ width, height }, seconds));
  const { streams, format } = films.probe('bars.mp4');
  // Odd sides grow to the next even number: 31 × 17 becomes 32 × 18.
  expect(streams).toMatchObject([
    { codec_name: 'h264', width: width + (width % 2), height: height + (height % 2) },
    { codec_name: 'aac' },
  ]);
  // Sound comes in whole frames of 1024 samples at 8000 a second, 0.128 s each.
  expect(Math.abs(Number(format.duration) - seconds)).toBeLessThan(0.13);
  // All pictures show the same.
  expect(new Set(films.pictures('bars.mp4')).size).toBe(1);
});
