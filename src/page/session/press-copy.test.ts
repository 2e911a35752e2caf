/*
 * Drives press copies through the session's live document and its undo history, checking that
 * half-typed times leave no trace. Each test opens a small project, places effects and commits, so
 * that `copyLastStep` has an undo step to copy. Every simulated digit asks for that copy again and
 * edits from it, so a digit replaces the one before instead of adding to it. The expectations then
 * read clips and effect lanes back from `session.state`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { setSpan } from '#core/clips/time-span.ts';
import { MP4 } from '#core/document/testing.ts';
import { changeVideo } from '#core/edits/change-video.ts';
import { placeEffect } from '#core/edits/effect-placement.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { beginLateEdit, commit, stepHistory } from './history/history.ts';
import { copyLastStep } from './press-copy.ts';
import { findSegment } from './selection-sets.ts';
import { session } from './session.ts';
import { clip, layer, openProject } from './testing.ts';

let isTyped = false;
// The flag is read when `isValueTyped` is called, so a test can switch typing on and off midway;
// the rest of the module stays real.
vi.mock('../kit/typing.ts', async (original) => ({ ...(await original()), isValueTyped: () => isTyped }));
afterEach(() => {
  isTyped = false;
});

test('the digits on the way to a time cut off no effects', () => {
  openProject([clip('a', 0, 10, { src: MP4, video: { duration: 60, end: 10, loop: false } as never })]);
  const { id } = placeEffect(session.state, layer('a'), presetEffect('float'), { at: 5, span: 2 }).segment;
  commit();
  // Looked up by id each time, because a restore replaces the ranges in the lanes with copies.
  const effect = () => {
    const found = findSegment(id)?.seg;
    return found && [found.start, found.end];
  };
  // An end of 1 leaves the effect at 5 to 7 outside the clip. The 12 starts from the ten-second
  // copy again, so the effect is back.
  for (const end of [1, 12]) copyLastStep().edit(() => setSpan(layer('a').timing!, 0, end));
  commit();
  expect([layer('a').timing!.end, effect()]).toEqual([12, [5, 7]]);

  for (const end of [2, 20]) copyLastStep().change(() => changeVideo(session.state, 'a', { end }));
  expect([layer('a').timing!.end, effect()]).toEqual([20, [5, 7]]);
  // The video lasts 60, so 61 is refused, and `change` puts the times back before it throws.
  expect(() => copyLastStep().change(() => changeVideo(session.state, 'a', { end: 61 }))).toThrow();
  expect(effect()).toEqual([5, 7]);
  // A given time holds.
  copyLastStep().edit(() => setSpan(layer('a').timing!, 0, 6));
  commit();
  expect(effect()).toEqual([5, 6]);
});

test('files that come in between two digits have steps of their own, without the first digit', async () => {
  openProject([clip('a', 0, 12)]);
  placeEffect(session.state, layer('a'), presetEffect('float'), { at: 5, span: 2 });
  commit();
  const state = () => {
    const { layers, tracks, assetFolders } = session.state;
    const effects = tracks!.flatMap(({ effectTracks = [] }) => effectTracks.flatMap((lane) => lane.effects));
    return [layers.map(({ timing }) => timing!.end), effects.length, assetFolders];
  };
  const type = (end: number) => copyLastStep().edit(() => setSpan(layer('a').timing!, 0, end));
  const nextTurn = () => new Promise((resolve) => setTimeout(resolve, 5));
  isTyped = true;
  type(1);
  beginLateEdit();
  session.state.assetFolders = ['new'];
  commit();
  session.state.layers.push(clip('b', 2, 3));
  commit();
  expect(state()).toEqual([[1, 3], 0, ['new']]);
  await nextTurn();
  // The current step is no longer the one the first digit had, so a new copy is made, from a
  // document without that digit: the effect count goes from 0 back to 1, and clip b stays.
  type(10);
  isTyped = false;
  commit();
  expect(state()).toEqual([[10, 3], 1, ['new']]);
  const undo = async () => {
    stepHistory(-1);
    await nextTurn();
    return state();
  };
  // The steps in between hold the committed end of 12, not the 1 that was on screen when they were
  // made.
  expect(await undo()).toEqual([[12, 3], 1, ['new']]);
  expect(await undo()).toEqual([[12], 1, ['new']]);
  expect(await undo()).toEqual([[12], 1, undefined]);
});

test('the digits on the way to a start leave the motions of a clip as they were', () => {
  openProject([clip('a', 0, 10)]);
  for (const at of [1, 3]) placeEffect(session.state, layer('a'), presetEffect('move'), { at, span: 1 });
  commit();
  const lanes = () => JSON.stringify(session.state.tracks![0]!.effectTracks);
  const before = lanes();
  const start = (time: number) => copyLastStep().edit(() => setSpan(layer('a').timing!, time, 10));
  start(6);
  // Shows that the edit does disturb the lanes, without which the equalities below would prove
  // nothing.
  expect(lanes()).not.toBe(before);
  start(0);
  expect(lanes()).toBe(before);
  start(6);
  copyLastStep().restore();
  expect(lanes()).toBe(before);
});
