/*
 * Checks the stacking functions on four small clips whose id begins with their track's id. The
 * list runs back to front while views run front to back, so expected strings for views read in
 * reverse.
 */
import { expect, it } from 'vitest';
import { testClip } from './testing.ts';
import { reorderTrackDefinitions, reorderTracks, timelineTracks, trackGroups } from './track-order.ts';

const clip = (id: string) => testClip(id, { trackId: id[0], name: id });
const layers = ['a1', 'b1', 'a2', 'c1'].map(clip);
const ids = (list: readonly { id: string }[]) => list.map((item) => item.id).join(' ');

it('lists tracks and their clips from the front', () => {
  expect(timelineTracks(layers).map(ids)).toEqual(['c1', 'a2 a1', 'b1']);
  const groups = trackGroups(layers, [
    { id: 'a', name: 'A' },
    { id: 'empty', name: 'E' },
  ]);
  expect(groups.map((track) => `${track.id}: ${ids(track.clips)}`)).toEqual([
    'c: c1',
    'b: b1',
    'empty: ',
    'a: a2 a1',
  ]);
});

it.each([
  ['b', 'c', false, 'a1 a2 c1 b1'],
  ['b', 'c', true, 'a1 a2 b1 c1'],
  ['c', 'b', true, 'c1 b1 a1 a2'],
])('puts the clips of %s beside those of %s (behind: %s)', (from, to, after, expected) => {
  // Moving b in front of c turns the view c, a, b into b, c, a, which is a1 a2 c1 b1 back to
  // front.
  expect(ids(reorderTracks(layers, from, to, after))).toBe(expected);
  const tracks = ['b', 'a', 'c'].map((id) => ({ id, name: id }));
  const order = expected.replace(/\d/g, '').split(' ');
  expect(ids(reorderTrackDefinitions(tracks, from, to, after))).toBe([...new Set(order)].join(' '));
});

it('leaves the order alone when there is nothing to move', () => {
  // `toBe` demands the very same array, not an equal copy.
  expect(reorderTracks(layers, 'a', 'a')).toBe(layers);
  expect(reorderTracks(layers, 'a', 'none')).toBe(layers);
});
