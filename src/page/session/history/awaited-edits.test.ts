/*
 * Checks edits whose result arrives late, against undo, a change of project, leaving the page and
 * a drag. `moveLater` starts such an edit and leaves its promise open, so each test decides by
 * `settle` when the result comes, and gets back an empty text or the name of the error that ended
 * the edit.
 */
import { beforeEach, expect, test } from 'vitest';
import { holdGesture } from '../../kit/gesture-idle.ts';
import { session } from '../session.ts';
import { clip, layer, openProject } from '../testing.ts';
import { isUnfinished } from '../unfinished-work.ts';
import { workOut } from './awaited-edits.ts';
import { canUndo, commit, stepHistory } from './history.ts';

const x = () => layer('a').placement.x;
const move = (to: number) => {
  layer('a').placement.x = to;
  commit();
};
const step = async (delta: -1 | 1) => {
  stepHistory(delta);
  await new Promise((resolve) => setTimeout(resolve));
};

/** Moves the clip once its new place is known. */
function moveLater() {
  let find = (_place: number) => {};
  let outcome = '';
  const place = new Promise<number>((resolve) => {
    find = resolve;
  });
  const moved = workOut(() => place).then(move, ({ name }) => {
    outcome = name;
  });
  return {
    async settle(to: number) {
      find(to);
      await moved;
      return outcome;
    },
  };
}

beforeEach(() => {
  openProject([clip('a', 0, 2)]);
});

test('undo takes back the edit that is still being worked out and nothing else; what can be redone stays', async () => {
  move(10);
  move(20);
  await step(-1);
  const edit = moveLater();
  await step(-1);
  // The steps hold 0, 10 and 20, with 10 current. Undo only aborts the pending edit, so `x` stays
  // 10 and the step with 20 can still be redone.
  expect([x(), await edit.settle(99), x()]).toEqual([10, 'AbortError', 10]);
  await step(1);
  expect(x()).toBe(20);
});

test('undo takes back the newest of several, also where no step was made yet', async () => {
  const first = moveLater();
  const second = moveLater();
  expect(canUndo()).toBe(true);
  await step(-1);
  // Both edits began at the opening state. The first one's step comes after the second was given
  // up, so the next undo goes from 10 to 0.
  expect([await second.settle(99), await first.settle(10), x()]).toEqual(['AbortError', '', 10]);
  await step(-1);
  expect([x(), canUndo()]).toEqual([0, false]);
});

test.each<[string, () => unknown, number]>([
  ['a later edit is undone', () => step(-1), 10],
  ['another project opens', () => openProject([clip('a', 0, 2)]), 0],
])('nothing comes any more when %s', async (_, act, left) => {
  move(10);
  const edit = moveLater();
  // This makes 20 the current step, while the edit began at 10. Undo therefore goes back a real
  // step instead of only giving up the edit.
  move(20);
  await act();
  const { length } = session.history;
  expect([await edit.settle(99), x(), session.history.length]).toEqual(['AbortError', left, length]);
});

test('whoever leaves while an edit is being worked out would lose it', async () => {
  const edits = [moveLater(), moveLater()] as const;
  await step(-1);
  expect(isUnfinished()).toBe(true);
  await edits[0].settle(10);
  expect(isUnfinished()).toBe(false);
});

test('an edit that is worked out during a drag is the step after it', async () => {
  const edit = moveLater();
  const release = holdGesture();
  const dragged = layer('a').placement;
  dragged.y = 5;
  const settled = edit.settle(99);
  // Leaves the known result enough time to land in the middle of the drag, if nothing held it
  // back.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(x()).toBe(0);
  dragged.y = 7;
  commit();
  release();
  await settled;
  expect(layer('a').placement).toMatchObject({ x: 99, y: 7 });
  await step(-1);
  expect(layer('a').placement).toMatchObject({ x: 0, y: 7 });
});
