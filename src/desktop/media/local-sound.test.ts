import { expect, test } from 'vitest';
import { soundFilters } from './local-sound.ts';

const plain = { speed: 1, rate: 48_000, pitch: 0, lead: 0 };
test.each<[Partial<typeof plain>, string]>([
  [
    { speed: 1 },
    'aresample=first_pts=0:min_hard_comp=0.01,aresample=48000,atrim=start=0,asetpts=PTS-STARTPTS',
  ],
  [
    { speed: 3, lead: 0.1875 },
    'aresample=first_pts=0:min_hard_comp=0.01,atempo=2,atempo=1.5,aresample=48000,atrim=start=0.0625,asetpts=PTS-STARTPTS',
  ],
  [
    { speed: 0.25 },
    'aresample=first_pts=0:min_hard_comp=0.01,atempo=0.5,atempo=0.5,aresample=48000,atrim=start=0,asetpts=PTS-STARTPTS',
  ],
  [
    { pitch: 12, speed: 8 },
    'aresample=first_pts=0:min_hard_comp=0.01,aresample=48000,asetrate=96000,aresample=48000,atempo=0.5,atempo=2,atempo=2,atempo=2,aresample=48000,atrim=start=0,asetpts=PTS-STARTPTS',
  ],
])('the sound filters of %j', (change, filters) => {
  expect(soundFilters({ ...plain, ...change }, false)).toBe(filters);
});
