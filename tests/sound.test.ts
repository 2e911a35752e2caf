import { expect, test } from 'vitest';
import { wavBytes } from '#core/formats/wav.ts';
import { serveEditor } from './support/editor.ts';

const editor = serveEditor();
const PATIENT = { timeout: 20_000 };

/** Puts an ear before the speakers: `loudest()` tells the highest sample of the last moment. */
const before = `{
  const Original = AudioContext;
  window.AudioContext = class extends Original {
    constructor() {
      super();
      const ear = this.createAnalyser();
      ear.fftSize = 4096;
      ear.connect(super.destination);
      Object.defineProperty(this, 'destination', { value: ear });
      const samples = new Float32Array(ear.fftSize);
      window.loudest = () => {
        ear.getFloatTimeDomainData(samples);
        return Math.round(Math.max(...samples) * 100) / 100;
      };
    }
  };
}`;

const RATE = 48_000;
const tone = Int16Array.from(
  { length: 20 * RATE },
  (_, at) => 8192 * Math.sin((at * 440 * 2 * Math.PI) / RATE),
);
const file = Buffer.from(wavBytes({ pcm: tone, rate: RATE, channels: 1 })).toString('base64');

/** A clip with a tone that peaks at a quarter of full scale. */
function project(volume: number, track = {}): string {
  const clip = {
    ...{ id: 'tone', name: 'tone', trackId: 'track', src: `data:audio/wav;base64,${file}` },
    ...{ timing: { start: 0, end: 20 }, video: { duration: 20, loop: false, muted: false, volume } },
  };
  const tracks = [{ id: 'track', name: 'track', kind: 'audio', ...track }];
  return JSON.stringify({
    version: 2,
    durationInFrames: 600,
    output: { start: 0, end: 20 },
    layers: [clip],
    tracks,
  });
}

test.each([
  ['louder than its file', project(2), 0.5],
  ['under the limiter', project(4, { gain: 6 }), 0.89],
  ['as loud as its track', project(1, { gain: -6 }), 0.13],
])('a clip is heard %s', async (_, document, level) => {
  const page = await editor.open({ before });
  const buffer = Buffer.from(document);
  await page.setInputFiles('#load', { name: 'tone.json', mimeType: 'application/json', buffer });
  await expect.poll(() => page.textContent('#status'), PATIENT).toBe('tone.json을(를) 열었습니다.');
  await page.click('#play');
  const loudest = () => page.evaluate(() => (window as never as { loudest?(): number }).loudest?.());
  await expect.poll(loudest, PATIENT).toBe(level);
  await page.click('#play');
  await expect.poll(loudest, PATIENT).toBe(0);
});
