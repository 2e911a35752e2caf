/*
 * Drives the key handlers' functions directly, without keyboard events, on the session's shared
 * project. `beforeEach` opens a new project for each test, so edits don't carry over. Step
 * arithmetic is tested apart from what clips, effect ranges and picked groups do with it, where
 * neighbours and the clip's own limits come in.
 */
import { beforeEach, expect, test } from 'vitest';
import { savable } from '#core/document/testing.ts';
import { clipEffects, placeEffect } from '#core/edits/effect-placement.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { finishEdit, recordEdit } from '../../session/commands/commands.ts';
import { session } from '../../session/session.ts';
import { clip, layer, openProject, track } from '../../session/testing.ts';
import { timeGroup } from '../../session/time-group.ts';
import { shiftTogether } from '../drags/joint-drag.ts';
import { type Nudge, nudgeClip, nudgeDelta, nudgeRange, removeRange } from './bar-keys.ts';

const right: Nudge = { direction: 1, far: false, grid: 0.5 };
const left: Nudge = { ...right, direction: -1 };

// `a` ends at 3 where `b` begins on the same track, so `a` can't go right. `c` has a track of its
// own.
beforeEach(() => {
  openProject([clip('a', 0, 3, { trackId: 't' }), clip('b', 3, 5, { trackId: 't' }), clip('c', 2, 4)]);
  finishEdit();
});

test('a key goes one frame, with Shift to the next line of the grid or ten frames', () => {
  const cases: [start: number, nudge: Nudge, to: number][] = [
    [2, right, 2 + 1 / 30],
    [2, { ...right, far: true }, 2.5],
    [2.2, { ...right, far: true }, 2.5],
    [2.5, { ...left, far: true }, 2],
    [0.1 + 0.2, { direction: 1, far: true, grid: 0.1 }, 0.4],
    [2, { ...left, far: true, grid: 0 }, 2 - 10 / 30],
  ];
  for (const [start, nudge, to] of cases) expect(start + nudgeDelta(start, nudge, 30)).toBeCloseTo(to, 6);
});

test('with Shift no press goes nowhere, also where lines lie between frames', () => {
  for (const fps of [12, 24, 25, 60]) {
    const visited = (direction: 1 | -1, from: number) => {
      const frames = [from];
      for (let press = 0; press < 40; press++) {
        const start = frames.at(-1)! / fps;
        frames.push(Math.round((start + nudgeDelta(start, { direction, far: true, grid: 0.1 }, fps)) * fps));
      }
      return frames;
    };
    const there = visited(1, 0);
    // The start and 40 presses, each on a frame of its own.
    expect(new Set(there).size, `${fps} fps`).toBe(41);
    expect(visited(-1, there.at(-1)!).reverse()).toEqual(there);
  }
});

test('a clip with a neighbour in its way stays, and so does one at the very beginning', () => {
  const steps = session.historyIndex;
  expect(nudgeClip(layer('a'), right)).toBe(false);
  // True although nothing moves: the start is held at 0 and the track is free there. `recordEdit`
  // then finds no change and adds no step to the history.
  expect(nudgeClip(layer('a'), left)).toBe(true);
  recordEdit();
  expect([layer('a').timing, session.historyIndex]).toEqual([{ start: 0, end: 3 }, steps]);
  expect(nudgeClip(layer('b'), { ...right, far: true })).toBe(true);
  recordEdit();
  expect([layer('b').timing!.start, session.historyIndex]).toEqual([3.5, steps + 1]);
});

test('after a change of the frame rate a clip goes to the lines of the grid from the middle of a frame, too', () => {
  // At 60 fps these starts lie at frames 122.5 and 127.5, and the clips must still land on 2.5
  // exactly.
  openProject([clip('a', 49 / 24, 3), clip('b', 51 / 24, 3)], { fps: 60 });
  for (const id of ['a', 'b']) {
    nudgeClip(layer(id), { ...right, far: true });
    expect(layer(id).timing!.start).toBe(2.5);
  }
});

test('a clip that keys move together with a group takes its effects along', () => {
  placeEffect(session.state, layer('c'), presetEffect('zoom'), { at: 3, span: 0.5 });
  const { id } = createGroup(session.state, ['a', 'b']);
  finishEdit();
  // The effect isn't picked itself, so it can only move by way of its clip.
  session.timePick = { clips: new Set([id, 'c']), effects: new Set() };
  shiftTogether(timeGroup(), 2);
  finishEdit();
  expect(clipEffects(session.state, 'c')[0]!.segment).toMatchObject({ start: 5, end: 5.5 });
});

test('an effect stays on its clip, and the next one is selected when it goes', () => {
  const range = (id: string, start: number, end: number) => ({
    ...{ id, clipId: 'c', start, end, effect: presetEffect('float'), enabled: true },
  });
  track('c').effectTracks = [
    { id: 'lane', name: 'lane', effects: [range('one', 2, 3), range('two', 3.5, 4)] },
  ];
  finishEdit();
  const address = { trackId: 'c', laneId: 'lane', id: 'one' };
  const starts = () => track('c').effectTracks![0]!.effects.map(({ start }) => start);
  nudgeRange(address, left);
  // The range already begins where its clip does, at 2.
  expect(starts()).toEqual([2, 3.5]);
  nudgeRange(address, { ...right, far: true });
  // The first press brought `one` to 2.5–3.5, where it touches `two`. The second finds no room.
  nudgeRange(address, { ...right, far: true });
  expect(starts()).toEqual([2.5, 3.5]);
  removeRange(address);
  savable(session.state);
  expect([starts(), session.selectedEffectId]).toEqual([[3.5], 'two']);
});
