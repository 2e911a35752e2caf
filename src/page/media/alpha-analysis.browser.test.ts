/*
 * Runs the alpha analysis with real pictures and a real worker. A subclass put in place of Worker
 * records each instance, and drawn canvases supply pictures whose outline is known beforehand. The
 * tests work on the same worker and the same cached results, so a later one can depend on what an
 * earlier one left.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { cachedAlpha, cachedContour } from '#core/clips/alpha-geometry.ts';
import { t } from '#core/language/i18n.ts';
import { analyzeAlphaPixels, readAlphaSource } from './alpha-analysis.ts';

// The page has one worker for its whole life, so the last test is the one that breaks it.
const started: Worker[] = [];
// This is in time although the imports are evaluated first: the module looks up Worker at its
// first analysis, not when it loads.
vi.stubGlobal(
  'Worker',
  class extends Worker {
    constructor(address: string | URL, options?: WorkerOptions) {
      super(address, options);
      started.push(this);
    }
  },
);
afterAll(() => void vi.unstubAllGlobals());

/** A picture with one opaque rectangle. */
function pictured(width: number, height: number, x: number, y: number, w: number, h: number): string {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  canvas.getContext('2d')!.fillRect(x, y, w, h);
  return canvas.toDataURL();
}

/**
 * Path points are corners between pixels, not pixel indexes: the right edge is 3 + 4 = 7 and the
 * lower one 2 + 5 = 7.
 */
const rectangle = {
  bounds: { x: 3, y: 2, width: 4, height: 5 },
  paths: [
    [
      [3, 2],
      [7, 2],
      [7, 7],
      [3, 7],
    ],
  ],
  width: 12,
  height: 10,
};

test('equal requests share one analysis, which everybody finds afterwards', async () => {
  const layer = {
    src: pictured(12, 10, 3, 2, 4, 5),
    alphaSelection: { mode: 'image', threshold: 200, padding: 0 },
  } as const;
  // The first two come to threshold 200 and tolerance 1, so the second joins the running analysis.
  // Tolerance 0 makes the third one separate.
  const reads = [readAlphaSource(layer), readAlphaSource(layer, 200), readAlphaSource(layer, 200, 0)];
  const [first, second, exact] = await Promise.all(reads);
  expect(first).toEqual(rectangle);
  expect(second).toBe(first);
  expect(cachedAlpha(layer)).toBe(first);
  expect(cachedContour(layer.src, 200, 0)).toBe(exact);
  expect(await readAlphaSource(layer)).toBe(first);
});

test('the page reads pictures that only it can decode, and those it has decoded', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="12" height="10"><path d="M3 2h4v5h-4z"/></svg>';
  const src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
  expect(await readAlphaSource({ src })).toEqual(rectangle);
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = 2;
  expect(await readAlphaSource({ src: 'text' }, 8, 1, canvas)).toMatchObject({ bounds: null, width: 2 });
  await expect(readAlphaSource({ src: 'data:image/png;base64,AAAA' })).rejects.toThrow();
});

test('messages of the tracer come through unchanged', async () => {
  await expect(analyzeAlphaPixels(new Uint8Array(3), 2, 2, 8, 1)).rejects.toThrow('Invalid alpha geometry');
  const alpha = new Uint8Array([255, 0]);
  expect((await analyzeAlphaPixels(alpha, 2, 1, 8, 1)).bounds).toMatchObject({ width: 1 });
  // The buffer was transferred to the worker, which leaves the array here detached and empty.
  expect(alpha).toHaveLength(0);
});

test('a broken worker fails those who wait, then the page traces by itself', async () => {
  const waiting = analyzeAlphaPixels(new Uint8Array(4), 2, 2, 8, 1);
  // The request is posted before the first await, so its caller is already registered when this
  // event arrives.
  started[0]!.dispatchEvent(new ErrorEvent('error'));
  await expect(waiting).rejects.toThrow(t('윤곽 분석을 완료하지 못했습니다.'));
  // The first test read this picture at threshold 200. The default of 8 isn't cached, so this is a
  // new trace.
  expect(await readAlphaSource({ src: pictured(12, 10, 3, 2, 4, 5) })).toEqual(rectangle);
  expect(started).toHaveLength(1);
});
