/*
 * Checks the marker list from cleaning to navigation. Markers pass through normalizeMarkers
 * directly or by way of the calls that add and edit them, and the tests look at the list left on
 * the project. The editing test is one sequence on a shared project, so its steps depend on their
 * order.
 */
import { expect, it } from 'vitest';
import type { Marker, Project } from '../records/project.ts';
import { addMarker, editMarker, neighborMarker, normalizeMarkers, removeMarker } from './markers.ts';

const withMarkers = (...markers: Marker[]) => ({ markers }) as Project;

// 1.0000004 rounds to 1 before sorting, so `a` and `c` tie and keep their given order. The unknown
// `note` and the empty name disappear.
it('cleans and sorts a list', () => {
  expect(
    normalizeMarkers([
      { id: 'b', time: 2, name: '', note: 'x' },
      { id: 'a', time: 1.0000004, color: '#ABCDEF' },
      { id: 'c', time: 1 },
    ]),
  ).toEqual([
    { id: 'a', time: 1, color: '#abcdef' },
    { id: 'c', time: 1 },
    { id: 'b', time: 2 },
  ]);
});

// The pattern for `[null]` is anchored because a plain string would also match "Invalid markers".
it.each([
  [{}, 'Invalid markers'],
  [Array.from({ length: 501 }, (_, time) => ({ id: `m${time}`, time })), 'Invalid markers'],
  [[null], /^Invalid marker$/],
  [[{ id: 'a', time: Number.NaN }], 'Invalid marker: a'],
  [
    [
      { id: 'a', time: 1 },
      { id: 'a', time: 2 },
    ],
    'Invalid marker: a',
  ],
  [[{ id: 'a', time: 1, color: 'red' }], 'Invalid marker: a'],
])('refuses %j', (value, message) => {
  expect(() => normalizeMarkers(value)).toThrow(message);
});

it('adds, edits and removes markers, and changes nothing when it fails', () => {
  const project = withMarkers({ id: 'm1', time: 1 }, { id: 'm3', time: 2 });
  // With m1 and m3 taken, the first free ids are m2 and then m4.
  expect([addMarker(project, { time: 1 }), addMarker(project, { time: 0, name: '시작' })]).toEqual([
    'm2',
    'm4',
  ]);
  expect(project.markers!.map((marker) => marker.id)).toEqual(['m4', 'm1', 'm2', 'm3']);

  editMarker(project, 'm4', { time: 3, name: null });
  expect(project.markers!.at(-1)).toEqual({ id: 'm4', time: 3 });

  // One snapshot serves all the failing calls below: none may leave a trace.
  const before = structuredClone(project);
  expect(() => editMarker(project, 'm4', { time: null })).toThrow('Invalid marker: m4');
  expect(() => editMarker(project, 'm4', { id: 'other' })).toThrow('Marker ids do not change');
  expect(() => editMarker(project, 'none', {})).toThrow('Unknown marker: none');
  expect(() => addMarker(project, { id: 'm1', time: 0 })).toThrow('Invalid marker: m1');
  expect(project).toEqual(before);

  for (const { id } of before.markers!) removeMarker(project, id);
  expect(project).not.toHaveProperty('markers');
});

// At 30 frames a second, 1.01 falls on the frame of `a` and 1.02 on the one after it.
it('steps over the marker it stands on', () => {
  const { markers } = withMarkers({ id: 'a', time: 1 }, { id: 'b', time: 2 });
  expect(neighborMarker(markers, 1.01, 1)?.id).toBe('b');
  expect(neighborMarker(markers, 1.01, -1)).toBeUndefined();
  expect(neighborMarker(markers, 1.02, -1)?.id).toBe('a');
});
