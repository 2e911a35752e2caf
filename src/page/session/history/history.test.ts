/*
 * Drives the undo history through real edits of a small project and reads back the state, the
 * selection, the list of steps and the messages. Most tests change the live records directly and
 * then call `commit`, or `commitLater` for typed values, since a change becomes a step only there.
 * Undo works asynchronously, so `step` has to be awaited before anything is read. The drag flag
 * and the held key outlive a test and must be put back.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { clone } from '#core/base/clone.ts';
import { addMarker } from '#core/document/markers.ts';
import { placeEffect } from '#core/edits/effect-placement.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { holdGesture } from '../../kit/gesture-idle.ts';
import { noteKey } from '../../kit/held-key.ts';
import { addEffectLane } from '../live-clips.ts';
import { setOutput } from '../output-range.ts';
import { panels } from '../panels.ts';
import { select } from '../selection.ts';
import { session } from '../session.ts';
import { blindStage, clip, layer, messages, openProject } from '../testing.ts';
import {
  beginLateEdit,
  canUndo,
  commit,
  commitLater,
  dirty,
  expandHistory,
  flushTextCommit,
  loadHistory,
  markSaved,
  stepHistory,
} from './history.ts';
import type { Snapshot } from './history-types.ts';
import { withChanges } from './outside-changes.ts';
import { snapshot } from './snapshot.ts';

let dragging = false;
// `isDragging` reads the variable at each call, so a test can begin and end a drag by setting it.
vi.mock('../../kit/drag.ts', async (original) => ({ ...(await original()), isDragging: () => dragging }));

const x = (id = 'a') => layer(id).placement.x;
const move = (to: number, id = 'a') => {
  layer(id).placement.x = to;
  commit();
};
/** Undoing waits for pending edits, so what it does is there a moment later. */
const step = async (...deltas: (-1 | 1)[]) => {
  for (const delta of deltas) stepHistory(delta);
  // Without deltas this still waits one turn, which lets work that is already under way finish.
  await new Promise((resolve) => setTimeout(resolve));
};

beforeEach(() => {
  openProject([clip('a', 0, 2), clip('b', 1, 4)]);
});

test('undo and redo go through the steps; an edit after undo drops those undone', async () => {
  move(10);
  move(20);
  move(30);
  await step(-1, -1);
  expect(x()).toBe(10);
  await step(1);
  expect(x()).toBe(20);
  move(99);
  // The edit takes the place of the undone 30: the steps are now 0, 10, 20 and 99, so the two
  // redos that follow find nothing.
  expect(session.history).toHaveLength(4);
  await step(1, 1);
  expect(x()).toBe(99);
  await step(-1, -1, -1, -1, -1);
  expect([x(), session.historyIndex]).toEqual([0, 0]);
});

test('a project opens with a clip selected that is seen, and no member of a closed group', () => {
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  const { layers, tracks = [] } = session.state;
  const ofGroup = tracks.find(({ id }) => id === layer('g').trackId)!;
  openProject(layers, { tracks: [ofGroup, ...tracks.filter((track) => track !== ofGroup)] });
  // Makes sure of the case: the last clip, which an opened project would select, is a member
  // hidden in its group.
  expect(session.state.layers.at(-1)!.groupId).toBe('g');
  expect(session.selectedId).toBe('g');
});

test('undo selects the group in the place of a member, once that is closed', async () => {
  openProject(['a', 'b', 'c'].map((id) => clip(id, 0, 2)));
  createGroup(session.state, ['a', 'b'], { id: 'g' });
  session.expandedGroups.add('g');
  select('a');
  move(10, 'a');
  select('c');
  move(10, 'c');
  await step(-1);
  expect([session.selectedId, x('c')]).toEqual(['g', 0]);
});

test('selecting is no step and keeps what can be redone; undo restores the selection', async () => {
  select('a');
  move(10);
  await step(-1);
  select('b');
  // Only the selection differs from the current step here. A new step would cut off the one that
  // is redone below.
  commit();
  expect(session.history).toHaveLength(2);
  await step(1);
  expect([x(), session.selectedId]).toEqual([10, 'a']);
});

test('an edit that no document could hold is taken back; what was wrong before hinders no other', () => {
  layer('a').placement.x = 1e6;
  expect(commit()).toBe(false);
  expect([x(), messages.at(-1)]).toEqual([0, '이미지 배치 범위 오류: x']);

  // Puts the bad value into the current step as well as into the live state. An edit is then
  // judged by what it makes wrong itself, so moving `b` and even hiding `a` go through.
  (session.history[0] as Snapshot).layers[0]!.placement.x = 1e6;
  layer('a').placement.x = 1e6;
  move(10, 'b');
  expect(x('b')).toBe(10);
  layer('a').visible = false;
  expect(commit()).toBe(true);
});

test('a typed value that is taken back goes from the stage too, with what it had made', async () => {
  const shown: number[] = [];
  // Notes `x` at each draw, so the last number is what the stage was left showing.
  panels.stage = { ...blindStage(), draw: () => shown.push(x()) };
  select('a');
  commit();
  layer('a').placement.x = 1e6;
  // The copy goes along with the refused value, so the selection can't stay on it.
  session.state.layers.push({ ...clone(layer('a')), id: 'c' });
  select('c');
  commitLater();
  await flushTextCommit();
  expect([shown.at(-1), session.selectedId]).toEqual([0, 'b']);
});

test('undo leaves a drag and the steps before it alone', async () => {
  move(10);
  dragging = true;
  await step(-1);
  dragging = false;
  move(20);
  await step(-1);
  expect(x()).toBe(10);
});

test('what a key does while it is held is one step, and a file that has it meanwhile keeps it', async () => {
  const press = (...places: number[]) => {
    for (const [index, place] of places.entries()) {
      // The first place counts as a fresh press and the others as repeats, which replace the step
      // of that press: 1, 2, 3 leave one step with 3.
      noteKey({ repeat: index > 0 });
      move(place);
    }
  };
  press(1, 2, 3);
  press(4, 5);
  expect(session.history).toHaveLength(3);
  await step(-1);
  expect(x()).toBe(3);
  await step(-1);
  expect(x()).toBe(0);
  press(6);
  markSaved();
  // The key is still held, but the step with 6 is the saved one. Folding 7 into it would leave no
  // step that matches the file.
  noteKey({ repeat: true });
  move(7);
  await step(-1);
  expect([x(), dirty()]).toEqual([6, false]);

  const fromOutside = () => commit((undone) => undone);
  const late = () => {
    beginLateEdit();
    return commit();
  };
  // Either kind of edit needs a step of its own in the middle of a held key. The repeat after it
  // must not fold into that step either, so 8, the name and 9 are undone one by one.
  for (const [name, end] of Object.entries({ fromOutside, late })) {
    press(8);
    noteKey({ repeat: true });
    session.state.layers[0]!.name = name;
    end();
    await step();
    move(9);
    await step(-1);
    expect([x(), session.state.layers[0]!.name]).toEqual([8, name]);
    await step(-1);
    expect([x(), session.state.layers[0]!.name]).toEqual([8, 'a']);
    // Back to 6, so that the second round starts from the same step as the first.
    await step(-1);
  }
  noteKey({ repeat: false });
});

// The opening state and 51 moves make 52 entries. The oldest two go, so the list starts at 2 and
// its last index is 49.
test('keeps the last 50 steps', () => {
  for (let to = 1; to <= 51; to++) move(to);
  expect(session.history).toHaveLength(50);
  expect((session.history[0] as Snapshot).layers.find((record) => record.id === 'a')!.placement.x).toBe(2);
  expect(session.historyIndex).toBe(49);
});

test('no edit writes to a record that undo steps hold', async () => {
  // Writing to a frozen object throws in a module, so an edit that touches a record shared with
  // the history fails here. Values already frozen are skipped, which also ends the walk on shared
  // records.
  const freeze = (value: unknown): void => {
    if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return;
    Object.freeze(value);
    Object.values(value).forEach(freeze);
  };
  const edits = [
    () => addMarker(session.state, { id: 'm', time: 1 }),
    () => addEffectLane('a'),
    () => placeEffect(session.state, layer('a'), presetEffect('float')),
    () => setOutput({ start: 1, end: 3 }),
    () => {
      layer('a').timing!.start = 1;
      layer('a').effect.strength = 3;
      layer('a').placement.x = 5;
    },
    () => createGroup(session.state, ['a', 'b'], { id: 'g' }),
    () => {
      // With `a` starting at 1, the group spans 1 to 4. Moving it to 4 to 7 shifts its members by
      // 3, so `b` goes from 1 to 4 over to 4 to 7.
      layer('g').timing = { start: 4, end: 7 };
    },
  ];
  for (const edit of edits) {
    // Has to be repeated before each edit, as the commit before it has added an entry that isn't
    // frozen yet.
    freeze(session.history);
    const steps = session.history.length;
    edit();
    commit();
    expect(session.history.length).toBe(steps + 1);
  }
  expect(layer('b').timing).toEqual({ start: 4, end: 7 });
  for (const _ of edits) await step(-1);
  expect(session.state.layers.map(({ id }) => id)).toEqual(['a', 'b']);
  // A failure during undo is reported as a message instead of failing the test, so the engine's
  // wording for frozen objects is looked for.
  expect(messages.filter((text) => /read only|extensible/.test(text))).toEqual([]);
});

test('an edit that breaks a rule of scenes is taken back whole and says why', () => {
  openProject([clip('a', 0, 2, { sceneId: 's' })], { scenes: [{ id: 's', name: 'S', start: 0, end: 2 }] });
  // The clip leaves its scene, which ends at 2. The placement changed below is valid by itself,
  // but has to go back with it.
  layer('a').timing = { start: 5, end: 7 };
  layer('a').placement.x = 50;
  commit();
  expect(layer('a')).toMatchObject({ timing: { start: 0, end: 2 }, placement: { x: 0 } });
  expect(session.history).toHaveLength(1);
  expect(messages).toHaveLength(1);
});

test('typed text becomes a step before undo takes it back', async () => {
  layer('a').placement.x = 7;
  commitLater();
  expect([session.history.length, canUndo()]).toEqual([1, true]);
  // The waiting value is first recorded as a second step and then undone, so it could be redone.
  await step(-1);
  expect([x(), session.history.length, session.textCommitTimer]).toEqual([0, 2, 0]);
});

test.each([
  ['of quick changes', 500, () => () => {}],
  ['of a slider that rests while it is held', 1700, holdGesture],
])('a burst of late commits %s is one step', async (_, pause, hold) => {
  vi.useFakeTimers();
  const release = hold();
  for (const to of [1, 2, 3]) {
    layer('a').placement.x = to;
    commitLater();
    // Each late commit starts the wait anew. After the last one 500 ms have passed without a step,
    // and the next 100 bring it. A pause of 1700 would be too long without the held gesture.
    vi.advanceTimersByTime(pause);
  }
  release();
  expect(session.history).toHaveLength(1);
  vi.advanceTimersByTime(100);
  expect(session.history).toHaveLength(2);
  vi.useRealTimers();
  await flushTextCommit();
  expect(session.history).toHaveLength(2);
});

test('steps whose media load later: loaded once, skipped when an edit came first, retried after a failure', async () => {
  const old = { ...clone(snapshot()), layers: snapshot().layers.slice(0, 1) };
  let finish: (value: Snapshot) => void = () => {};
  let loads = 0;
  const expand = () => {
    loads++;
    return new Promise<Snapshot>((resolve, reject) => {
      finish = resolve;
      // The first load fails at once; later ones stay open until the test calls `finish`.
      if (loads === 1) reject(new Error('file gone'));
    });
  };
  loadHistory({ entries: [{ expand, promise: null }, snapshot()], index: 1 });
  expect(session.historyMeta[0]).toEqual({ label: '변경', time: '' });

  await step(-1);
  expect([session.historyIndex, messages.at(-1)]).toEqual([1, 'file gone']);

  await step(-1);
  move(3);
  // The media arrive after the edit has made step 2, so the undo that asked for them is dropped.
  // The loaded entry is kept, and no third load is needed.
  finish(old);
  await step();
  expect([session.historyIndex, x()]).toEqual([2, 3]);
  expect(await expandHistory()).toEqual([]);
  await step(-1, -1);
  expect(session.state.layers).toHaveLength(1);
  expect(loads).toBe(2);
});

test('entries that cannot be loaded are named, and the others loaded all the same', async () => {
  const broken = { expand: () => Promise.reject(new Error('gone')), promise: null };
  const lazy = { expand: () => Promise.resolve(snapshot()), promise: null };
  loadHistory({ entries: [broken, lazy, snapshot()], index: 2 });
  expect(await expandHistory()).toEqual([broken]);
  expect(session.history[1]).toHaveProperty('layers');
});

test('only the step taken at a save counts as saved', async () => {
  panels.files = undefined;
  markSaved();
  expect(dirty()).toBe(false);
  move(4);
  expect(dirty()).toBe(true);
  // Undo returns to the very entry that was marked, so nothing is left to save.
  await step(-1);
  expect(dirty()).toBe(false);
});

test('who gives up typing gets what others have written meanwhile, also in place of the typed value', () => {
  const document = (width: number, height: number) => ({ width, height }) as Snapshot;
  // The width is 0 where the change began at 30, and still becomes 45. The height matches its
  // start of 10 and becomes 20.
  const change = { before: document(30, 10), after: document(45, 20) };
  expect(withChanges(document(0, 10), [change], (whole) => whole)).toEqual({ width: 45, height: 20 });
});
