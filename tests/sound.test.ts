/*
 * Plays a generated 440 Hz tone in the real editor page and measures the loudness and pitch that
 * reach the speakers. The `before` script swaps AudioContext for one whose destination is an
 * analyser, so it has to be in place before the page makes its context. The tone travels inside
 * the project JSON as a data URL, is loaded through the file input, and is then played or edited
 * by clicks.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { wavBytes } from '#core/formats/wav.ts';
import { says, serveEditor } from './support/editor.ts';

const editor = serveEditor();
const PATIENT = { timeout: 20_000 };

/** Puts an ear before the speakers: `loudest()` tells the highest sample of the last moment, `pitch()` its hertz. */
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
      window.pitch = () => {
        ear.getFloatTimeDomainData(samples);
        const waves = samples.filter((sample, at) => at && samples[at - 1] < 0 && sample >= 0).length;
        return (waves * this.sampleRate) / samples.length;
      };
    }
  };
}`;

const RATE = 48_000;
/**
 * Peaks at 8192 of 32768, a quarter of full scale; the levels expected in the table below follow
 * from this 0.25.
 */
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

// Track gains act as decibels: 0.25 × 4 × 10^(6/20) would be about 2, but the limiter holds it at
// 0.89, while 0.25 × 10^(-6/20) is 0.125, read as 0.13.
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
  // Until the page has made its AudioContext there is no `loudest`, so the optional call gives
  // undefined and the poll goes on.
  const loudest = () => page.evaluate(() => (window as never as { loudest?(): number }).loudest?.());
  await expect.poll(loudest, PATIENT).toBe(level);
  await page.click('#play');
  await expect.poll(loudest, PATIENT).toBe(0);
});

async function selectTone(): Promise<Page> {
  const page = await editor.open({ before });
  const buffer = Buffer.from(project(1));
  await page.setInputFiles('#load', { name: 'tone.json', mimeType: 'application/json', buffer });
  await expect.poll(() => page.textContent('#status'), PATIENT).toBe('tone.json을(를) 열었습니다.');
  await page.locator('[data-track-id="track"] [data-layer-id="tone"]').first().click();
  return page;
}

test('a sound is heard at its new pitch', async () => {
  const page = await selectTone();
  await page.fill('#videoPitch', '12');
  await page.press('#videoPitch', 'Enter');
  await says(page, '음높이를 바꾼 미리듣기를 준비했습니다.');
  await page.click('#play');
  const pitch = () => page.evaluate(() => (window as never as { pitch?(): number }).pitch?.() ?? 0);
  // Twelve semitones double 440 Hz to 880. At 48 kHz the 4096 samples hold 75 or 76 rising waves,
  // which read as 879 or 891 Hz; rounding to steps of 50 makes both 900, while the unchanged tone
  // would give 450.
  await expect.poll(async () => Math.round((await pitch()) / 50) * 50, PATIENT).toBe(900);
});

test('a sound gets its effects where its empty list of them says', async () => {
  const page = await selectTone();
  await page.click('[data-group="anim"]');
  await page.locator('#clipEffectsEmpty', { hasText: '타임라인에서 클립을 우클릭' }).waitFor();
  expect(await page.isVisible('#openEffectLibrary')).toBe(false);
  await page.locator('.layer-range[data-layer-id="tone"]').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '덕킹' }).click();
  await page.locator('.effect-range').waitFor();
});
