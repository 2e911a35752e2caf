/*
 * Merges clips in a real browser and compares the rendered project with what it showed before. The
 * first test measures the difference pixel by pixel over clips that are turned, distorted,
 * shadowed or placed by another clip's outline. The second changes the selection while the merge
 * is still waiting for its picture. Both put their clips and selection into the shared session,
 * from which the merge reads them.
 */
import { expect, test } from 'vitest';
import { testClip } from '#core/document/testing.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import type { Layer } from '#core/records/project.ts';
import { panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import { blindStage, messages, openProject } from '../../session/testing.ts';
import { exportedPixels, painted } from '../testing.ts';
import { mergeSelected } from './install.ts';

/** A picture with a different colour in each quarter but the last, which is transparent. */
const quarters = () =>
  painted({ width: 200, height: 200 }, (context) => {
    // Index 0 is the top left quarter, 1 the top right and 2 the bottom left, which leaves the
    // bottom right unpainted.
    for (const [at, color] of ['#e33', '#3e3', '#33e'].entries()) {
      context.fillStyle = color;
      context.fillRect((at % 2) * 100, at > 1 ? 100 : 0, 100, 100);
    }
  });

/** What agents leave as its outline. */
const paths = [[[0, 0], [200, 0], [200, 200], [0, 200]]]; // biome-ignore format: one line
const square = { width: 200, height: 200 };

/**
 * An opaque grey background lets transparent parts count in the comparison too, as it shows
 * through them.
 */
const frame = async () => (await exportedPixels(0, { background: '#808080' })).data;

test('the merged clip looks as the clips did, also past the edge of the canvas', async () => {
  // Each clip gets a track of its own, named like the clip.
  const picture = (id: string, more: Partial<Omit<Layer, 'video'>>) =>
    testClip(id, { trackId: id, src: quarters(), dimensions: { width: 200, height: 200 }, ...more });
  const shadow = { color: '#000000', opacity: 0.8, blur: 6, distance: 20, angle: 315, size: 1 };
  openProject(
    [
      picture('turned', {
        placement: { x: -130, y: 10, scale: 0.4, rotation: 30, flipX: true, scaleX: 1.5 },
        shadow,
      }),
      picture('pinned', {
        placement: { x: 60, y: -30, scale: 0.4 },
        corners: { tl: [-0.2, 0], tr: [0.1, 0.2], br: [0, 0], bl: [0, 0.1] },
      }),
      testClip('shape', {
        ...{ trackId: 'shape', shape: normalizeShape({ type: 'star', width: 300, height: 300 }) },
        ...{ placement: { x: 100, y: 60, scale: 0.5 }, dimensions: { width: 300, height: 300 } },
      }),
      // It isn't where its own record says.
      testClip('outline', {
        ...{
          trackId: 'outline',
          shape: normalizeShape({ type: 'path', ...square, paths, fillOpacity: 0.5 }),
        },
        ...{ placement: { x: 0, y: 0, scale: 1 }, dimensions: square },
        followContour: { sourceId: 'turned', threshold: 8, tolerance: 1 },
      }),
      testClip('text', {
        ...{ trackId: 'text', text: normalizeText({ content: '합치기' }) },
        ...{ placement: { x: 0, y: -60, scale: 0.4 }, dimensions: { width: 400, height: 120 } },
      }),
    ],
    { width: 320, height: 180 },
  );
  panels.stage = blindStage();
  const before = await frame();
  // Guards against a comparison of two blank frames, which would pass whatever the merge did: an
  // even grey has only a few different byte values.
  expect(new Set(before).size).toBeGreaterThan(50);
  session.selectedId = 'text';
  session.multiSelection = new Set(['text', 'outline', 'shape', 'pinned', 'turned']);
  await mergeSelected();
  expect(messages.at(-1)).toContain('5');
  // One clip is left, and it goes by the id of the last layer.
  expect(session.state.layers.map(({ id }) => id)).toEqual(['text']);
  const after = await frame();
  let [sum, most] = [0, 0];
  // Goes through single colour bytes, not whole pixels.
  for (let at = 0; at < before.length; at++) {
    const difference = Math.abs(before[at]! - after[at]!);
    sum += difference;
    if (difference > 64) most++;
  }
  // On average a byte may be off by less than 1 of 255, which leaves room for resampling.
  expect(sum / before.length).toBeLessThan(1);
  // Fewer than 5 in 1000 bytes may be off by more than 64. This catches a small part that is
  // misplaced, which the average would hide.
  expect(most / before.length).toBeLessThan(0.005);
});

test('who selects another clip while the picture is drawn stays there', async () => {
  const ids = ['a', 'b', 'other'];
  openProject(ids.map((id) => testClip(id, { trackId: id, src: quarters(), dimensions: square })));
  panels.stage = blindStage();
  session.selectedId = 'a';
  session.multiSelection = new Set(['a', 'b']);
  // Not awaited yet: the merge reads the selection before its first wait, so it has already picked
  // 'a' and 'b' when the next lines change it.
  const merging = mergeSelected();
  session.selectedId = 'other';
  session.multiSelection = new Set();
  await merging;
  // 'a' and 'b' have become one clip beside 'other'.
  expect(session.state.layers).toHaveLength(2);
  expect(session.selectedId).toBe('other');
});
