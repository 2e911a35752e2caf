/*
 * Exercises the commands for zooms, rotations, moves and cut parts on an open project, together
 * with the states that their panels show. Most tests start with edit, which opens a fresh project
 * and selects a range, then call a setter and read the effect, the range or the last message. The
 * session and the message list are shared by all tests. Setters change effects in place, so a test
 * can keep hold of one, while those that commit by themselves look the ranges up again by id.
 */
import { beforeEach, expect, test } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { normalizeFocus } from '#core/effects/looks/focus-clip.ts';
import type { Effect, EffectSegment, PresetId } from '#core/records/effects.ts';
import { commit } from '../../session/history/history.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { pickEffect } from '../../session/selection.ts';
import { findSegment, keyOfSegment } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import { clip, layer, messages, openProject } from '../../session/testing.ts';
import { directionName, moveStates } from './move-effect.ts';
import { editPartsAlone } from './parts-alone.ts';
import { rotateStates, setPivot, setRotate, setTurnSpeed, setTurns } from './rotate-effect.ts';
import { setZoomSize, zoomStates } from './zoom-effect.ts';

/** A clip of 8 s with one effect from 1 to 3 s, selected, and another from 5 s on the same lane. */
function edit(preset: PresetId, fields: Partial<Effect> = {}): EffectSegment {
  // Both ranges get the same preset and fields. The second serves as a limit for longer ranges and
  // as a second target for edits of several.
  const range = (id: string, start: number, end: number): EffectSegment => ({
    id,
    clipId: 'a',
    start,
    end,
    enabled: true,
    effect: { ...presetEffect(preset), ...fields },
  });
  openProject([clip('a', 0, 8, { placement: { x: 0, y: 0, scale: 1 } })], {
    tracks: [
      {
        id: 'a',
        name: 'a',
        effectTracks: [{ id: 'lane', name: 'lane', effects: [range('range', 1, 3), range('next', 5, 6)] }],
      },
    ],
  });
  // The setters act on the selected range, so it has to be picked before a test calls them.
  pickEffect('range');
  return selectedSegment()!;
}

beforeEach(() => {
  // The array is emptied in place because it is an imported one that the tests do not own.
  messages.length = 0;
});

test('a zoom says what it does; its first edit turns an older one into two sizes', () => {
  const { effect } = edit('zoom', { zoomFrom: 1, zoomTo: 1.5 });
  expect(zoomStates(selectedSegment()!, 1, 'to')).toMatchObject({
    zoomFrom: { value: 100 },
    zoomTo: { value: 150 },
    zoomQuick: { choice: '1.5' },
    zoomHold: { checked: true },
    zoomHint: {
      text: '시작 크기 100%에서 150%로 바뀝니다. 끝난 뒤에도 크기와 위치가 유지돼, 뒤의 효과와 퇴장이 그 상태에서 이어집니다.',
    },
  });
  // Going back to the centre must remove the key; a stored undefined would still be found by the
  // in operator.
  setZoomSize({ zoomAnchor: 'top' });
  setZoomSize({ zoomAnchor: undefined });
  expect('zoomAnchor' in effect).toBe(false);

  // This older form has a strength and a direction but no final size. Even an edit of the hold
  // alone converts it: strength 1 inwards becomes a final size of 1.12, and the direction goes.
  const older = edit('zoom', { zoomTo: undefined, strength: 1, zoomDirection: 'in' }).effect;
  setZoomSize({ zoomHold: false });
  expect(older).toMatchObject({ zoomTo: 1.12, zoomHold: false });
  expect('zoomDirection' in older).toBe(false);
});

test('a rotation of 450 degrees over 2.5 s is 1.25 turns at half a turn a second', () => {
  // The copy runs from 1 to 3.5 s. 450° are 1.25 turns, and over 2.5 s that makes 180° a second.
  const range = { ...edit('rotate', { rotateFrom: 0, rotateTo: 450 }), end: 3.5 };
  expect(rotateStates(range, layer('a'), 0, 2.5)).toMatchObject({
    rotateTurns: { value: 1.25 },
    rotateSpeed: { value: 0.5 },
    rotateDirection: { choice: '1' },
    rotatePivot: { choice: '0,0' },
    rotateSpeedHint: {
      text: '→ 2.50초 동안 돕니다 (1초에 180°). 속도를 바꾸면 효과 구간 길이가 맞춰집니다.',
    },
  });
});

test('turns set the end angle within its limits', () => {
  const { effect } = edit('rotate');
  setTurns(-0.25);
  expect(effect.rotateTo).toBe(-90);
  // 28 turns would be 10080°, beyond the limit, so the edit is refused and the earlier -90 stays.
  // The 27.77 turns below make 9997.2° and fit.
  setTurns(28);
  expect(effect.rotateTo).toBe(-90);
  expect(messages.at(-1)).toBe('끝 각도가 ±10000°를 넘지 않게 바퀴 수를 줄이세요.');
  setTurns(27.77);
  expect(effect.rotateTo).toBe(9997.2);
});

test('picked rotations turn as far as each other, each from its own start', () => {
  edit('rotate', { rotateFrom: 0, rotateTo: 360 });
  // Two turns are 720°, so from starts of 0 and 90 the ends must be 720 and 810.
  Object.assign(findSegment('next')!.seg.effect, { rotateFrom: 90, rotateTo: 450 });
  commit();
  // The set holds the keys that keyOfSegment makes, not plain ids, and bulkEdit has to be set as
  // well for the edit to reach both ranges.
  session.multiEffects = new Set(['range', 'next'].map((id) => keyOfSegment(findSegment(id)!)));
  session.bulkEdit = 'effect';
  setTurns(2);
  expect(['range', 'next'].map((id) => findSegment(id)!.seg.effect.rotateTo)).toEqual([720, 810]);
});

test('a size that a zoom ends with already reaches another picked one, whose keys then end with it', () => {
  edit('zoom', { zoomFrom: 1, zoomTo: 1.5 });
  const { effect } = findSegment('next')!.seg;
  // The simple final size of this range is 1.5 already, but its keys end at 2. The edit must not
  // stop at the equal value: the last key has to become 1.5, too.
  const keys = [0, 1].map((time) => ({ time, value: time + 1, curve: 'linear' as const }));
  Object.assign(effect, { animation: { zoom: keys }, animationDuration: 1 });
  setZoomSize({ zoomTo: 1.5 }, effect);
  expect(effect.animation!.zoom!.map(({ value }) => value)).toEqual([1, 1.5]);
});

test('another speed makes the range longer or shorter, as far as the lane allows', () => {
  edit('rotate');
  // One turn at two turns a second takes 0.5 s, so the range from 1 s ends at 1.5.
  setTurnSpeed(2);
  expect(selectedSegment()!.end).toBe(1.5);
  // This speed would need 10 s, but the next range starts at 5 s, which leaves 4 s.
  setTurnSpeed(0.1);
  expect(selectedSegment()!.end).toBe(5);
  expect(messages.at(-1)).toBe(
    '클립 끝이나 다음 효과 때문에 4.00초까지만 늘렸습니다. 속도가 그만큼 빨라집니다.',
  );
  // No length gives a speed of zero, so the range stays as it is.
  setTurnSpeed(0);
  expect(selectedSegment()!.end).toBe(5);
});

test('keys say how far a rotation turns, whatever its simple settings were', () => {
  edit('rotate', {
    rotateFrom: 0,
    rotateTo: 360,
    animation: {
      rotation: [
        { time: 0, value: 0, curve: 'linear' },
        { time: 2, value: -90, curve: 'linear' },
      ],
    },
    animationDuration: 2,
  });
  // The keys turn by 90°, a quarter turn, which takes 1 s at this speed and ends at 2 s. Counting
  // the 360° of the simple settings would ask for 4 s and end at 5.
  setTurnSpeed(0.25);
  expect(selectedSegment()!.end).toBe(2);
});

test('a pivot replaces its older form; angles move the first and last key too', () => {
  const { effect } = edit('rotate', {
    rotateOriginX: 0.5,
    animation: { rotation: [{ time: 0, value: 10, curve: 'linear' }] },
    animationDuration: 2,
  });
  // Pivots are kept to thousandths, so 0.12345 becomes 0.123.
  setPivot(0.12345, -0.5);
  expect(effect).toMatchObject({ rotatePivotX: 0.123, rotatePivotY: -0.5 });
  expect('rotateOriginX' in effect).toBe(false);
  // The only key, at 0 s, takes the start angle; the end angle gets a new key at 2 s, the
  // animation's duration.
  setRotate({ rotateFrom: 20, rotateTo: 80 });
  expect(effect.animation!.rotation!.map(({ time, value }) => [time, value])).toEqual([
    [0, 20],
    [2, 80],
  ]);
});

test('a move names the nearest of eight directions', () => {
  const range = edit('move', { moveAngle: 200, moveDistance: 99.6, moveHold: false });
  expect(moveStates(range, 2, 'to')).toMatchObject({
    moveDirections: { choice: '200' },
    moveQuick: { choice: '100' },
    moveHint: {
      text: '왼쪽 방향(200°)으로 100px를 2.00초 동안 움직입니다. 끝나면 원래 자리로 돌아가요.',
    },
  });
  // Angles run anticlockwise from the right. 350 wraps round to 0, -90 is the same as 270, and
  // 67.5, midway between two directions, goes to the upper one.
  expect([350, -90, 67.5].map(directionName)).toEqual(['오른쪽', '아래', '위']);
});

test('picked parts of a cut zoom each keep their own way when they are edited by themselves', () => {
  const first = edit('zoom', { zoomFrom: 1, zoomTo: 2, curve: 'linear' });
  const next = findSegment('next')!.seg;
  // Together the two parts stand for one zoom of 4 s cut in the middle: two seconds follow the
  // first and two precede the second. A linear way from 1 to 2 passes 1.5 there, where the one
  // must end and the other start.
  Object.assign(first, { motion: { before: 0, after: 2 } });
  Object.assign(next, { start: 5, end: 7, motion: { before: 2, after: 0 } });
  commit();
  session.multiEffects = new Set(['range', 'next'].map((id) => keyOfSegment(findSegment(id)!)));
  session.bulkEdit = 'effect';
  editPartsAlone();
  const ends = ['range', 'next'].map((id) => {
    const { seg } = findSegment(id)!;
    return [seg.motion, seg.effect.zoomFrom, seg.effect.zoomTo];
  });
  expect(ends).toEqual([
    [undefined, 1, expect.closeTo(1.5, 1)],
    [undefined, expect.closeTo(1.5, 1), 2],
  ]);
});

test('a part of a cut focus clip keeps its own way when it is edited by itself', () => {
  // The cut lies halfway, so the part that is left must start at a blur of 30, midway from 10 to
  // 50. No range is picked here; the clip itself is edited.
  const focus = normalizeFocus({ blurFrom: 10, blurTo: 50 });
  openProject([clip('f', 2, 4, { focus, motion: { before: 2, after: 0 } })]);
  editPartsAlone();
  expect(layer('f')).toMatchObject({ focus: { blurFrom: expect.closeTo(30, 0), blurTo: 50 } });
  expect('motion' in layer('f')).toBe(false);
});
