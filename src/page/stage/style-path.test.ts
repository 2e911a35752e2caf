/*
 * Samples a clip's effects and styles a plain object in place of its media element, to see which
 * filter comes out.
 */
import { expect, test } from 'vitest';
import { sampleLayerEffects } from '#core/effects/sampling.ts';
import type { Effect } from '#core/records/effects.ts';
import { session } from '../session/session.ts';
import type { StageView } from '../session/stage-view.ts';
import { clip, layer, openProject, track } from '../session/testing.ts';
import { styleMedia } from './style-path.ts';

test('without a GPU an edited effect shows at once', () => {
  openProject([clip('a', 0, 2)], {
    tracks: [
      {
        ...{ id: 'a', name: 'a' },
        effectTracks: [
          {
            ...{ id: 'lane', name: 'lane' },
            effects: [
              {
                ...{ id: 'blur', clipId: 'a', start: 0, end: 2, enabled: true },
                effect: { preset: 'blur', blurFrom: 4 } as Effect,
              },
            ],
          },
        ],
      },
    ],
  });
  // This is enough for a clip with neither shape nor warp: nothing but styles is written, and the
  // empty list of stages matches the empty list of warps, so no filter element is touched. The
  // empty key differs from every real one.
  const image = { style: { filter: '' } };
  const view = { image, stages: [], key: '' } as unknown as StageView;
  const filter = () => {
    const { durationInFrames, fps, tracks } = session.state;
    const sample = sampleLayerEffects(0, durationInFrames, fps, layer('a'), tracks);
    styleMedia(layer('a'), view, sample, layer('a').placement);
    return image.style.filter;
  };
  expect(filter()).toBe('blur(4px)');
  // Changes the value inside the same objects. A sample remembered by the identity of a track or
  // an effect would still give 4 px.
  track('a').effectTracks![0]!.effects[0]!.effect.blurFrom = 9;
  expect(filter()).toBe('blur(9px)');
});
