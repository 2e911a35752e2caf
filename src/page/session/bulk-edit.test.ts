/*
 * Checks that an edit of one picked item reaches the others picked with it, but leaves each of
 * them what is its own. Before a test runs, a fresh project is opened. A test then picks clips or
 * effect ranges, changes the first one directly in the live state and calls `commit`, which
 * compares with the step before and copies the difference to the peers. The scope in
 * `session.bulkEdit` and the picks must therefore be set before the commit that should share
 * something, and values that should differ are put in place while nothing is shared.
 */
import { beforeEach, expect, test } from 'vitest';
import { MAX_SECONDS } from '#core/base/limits.ts';
import { changeVideo } from '#core/edits/change-video.ts';
import { clipEffects, placeEffect } from '#core/edits/effect-placement.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { fitMask, maskBounds, regularMask } from '#core/effects/looks/mask.ts';
import { addMoveAnchor, moveControls, removeMoveAnchor } from '#core/effects/motion/move-path.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { resizeTextBox } from '#core/graphics/text/text-placement.ts';
import type { Effect, Keyframe, PresetId } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { bulkTargets } from './bulk-edit.ts';
import { markerEdit } from './commands/commands.ts';
import { changeLiveVideo } from './films-in-step.ts';
import { commit } from './history/history.ts';
import { currentEntry } from './history/history-list.ts';
import { same, snapshot } from './history/snapshot.ts';
import { findSegment, keyOfSegment } from './selection-sets.ts';
import { session } from './session.ts';
import { clip, layer, messages, openProject } from './testing.ts';

/**
 * Plays five seconds of a source of sixty, beginning at `start`. Films with different starts show
 * whether each keeps its own part.
 */
const video = (id: string, start: number) =>
  clip(id, 0, 5, {
    src: 'data:video/mp4;base64,AAAA',
    video: { duration: 60, start, end: start + 5, loop: false } as never,
  });

/**
 * The first id becomes the primary clip, whose changes are copied, and the rest are its peers. At
 * least one id is needed.
 */
const pick = (...ids: string[]) => {
  session.multiSelection = new Set(ids);
  session.selectedId = ids[0]!;
};

// Clip b has a position, scale and rotation of its own, so a value copied from a can be told from
// one that b kept. The scope is set to clips after opening; tests about ranges change it to
// effects themselves.
beforeEach(() => {
  openProject([
    clip('a', 0, 5),
    clip('b', 0, 5, { placement: { x: 5, y: 5, scale: 2, rotation: 10 } }),
    clip('c', 0, 5),
    video('v', 1),
    video('w', 3),
    clip('t', 0, 5, { text: normalizeText({ content: 'hello' }) }),
    clip('f', 0, 5, { focus: {} as Layer['focus'] }),
    clip('o', 0, 5, { focus: {} as Layer['focus'] }),
  ]);
  session.bulkEdit = 'clip';
});

test('an edit of the inspector reaches all picked clips of one kind, in one step', () => {
  pick('a', 'b');
  // The position is left out of what is copied, so b stays at 5, 5 while it takes the scale of 0.5
  // and the flip.
  layer('a').placement = { x: 99, y: 0, scale: 0.5, flipX: true };
  commit();
  expect(layer('b').placement).toEqual({ x: 5, y: 5, scale: 0.5, rotation: 10, flipX: true });
  delete layer('a').placement.flipX;
  commit();
  // The key itself must be gone from b. One that is left behind as undefined would still count as
  // a property here.
  expect(layer('b').placement).not.toHaveProperty('flipX');
  // The opened project is one entry and the two commits add one each. Copying to b must not make a
  // step of its own, or one undo would take back only half of an edit.
  expect(session.history).toHaveLength(3);
});

test('where one of several films has no room for another speed, all stay as they are', () => {
  // Eight seconds of source at speed 8 take one second. At speed 1 they would need eight and end
  // at MAX_SECONDS + 2, past the limit, and another clip follows directly on the same track.
  const late = clip('late', MAX_SECONDS - 6, MAX_SECONDS - 5, {
    src: 'data:video/mp4;base64,AAAA',
    video: { duration: 60, start: 0, end: 8, speed: 8, loop: false } as never,
  });
  openProject([video('v', 1), late, clip('last', MAX_SECONDS - 5, MAX_SECONDS, { trackId: 'late' })]);
  const before = currentEntry()!;
  const reset = () => {
    // The first film alone would have room: five seconds at half speed take ten. It is changed
    // before the second one fails, so its change has to be undone as well.
    for (const id of ['v', 'late']) changeLiveVideo(id, { speed: id === 'v' ? 0.5 : 1 });
  };
  expect(markerEdit(reset)).toBe(false);
  expect(messages.at(-1)).toContain('시간 범위');
  // Equal content is not enough. The current entry must be the same object, which shows that no
  // step was added to the history.
  expect([same(snapshot(), before), currentEntry() === before]).toEqual([true, true]);
});

test('who types a length or a position for several clips reads that only one has changed', () => {
  pick('a', 'b');
  const says = (change: (clip: Layer) => void) => {
    // The list is emptied in place, since it is the one that new messages are put into. What is
    // left afterwards comes from this one commit.
    messages.length = 0;
    change(layer('a'));
    commit();
    return messages;
  };
  const text = '위치와 시간은 클립마다 따로입니다. "a"만 바뀌었습니다.';
  // A new end is not copied, so b is the same as before and the note appears. It says that
  // position and time belong to each clip and that only "a" has changed.
  expect(says((a) => Object.assign(a.timing!, { end: 3 }))).toEqual([text]);
  expect(says((a) => Object.assign(a.placement, { x: 30 }))).toEqual([text]);
  // The scale does reach b and is no part of a clip's place, so there is nothing to tell.
  expect(says((a) => Object.assign(a.placement, { scale: 3 }))).toEqual([]);
});

test('looks are shared too, and of those that a clip has already only what changed', () => {
  const shadow = { color: '#000000', opacity: 0.5, blur: 12, distance: 16, angle: 315, size: 1 };
  const triangle = regularMask(3, { x: 0.1, y: 0.1, width: 0.2, height: 0.2 });
  const ellipse = { shape: 'ellipse', x: 0, y: 0, width: 1, height: 1 } as const;
  const change = (looks: Partial<Layer>) => {
    Object.assign(layer('a'), looks);
    commit();
  };
  Object.assign(layer('b'), { shadow: { ...shadow, color: '#ff0000' }, mask: triangle });
  // This comes before the pick, so b keeps its red shadow and its triangle. It also puts the looks
  // of a into the step that the next change is compared with.
  change({ shadow, mask: ellipse });
  pick('a', 'b', 'c', 'f');
  // Against the step before, the shadow differs only in its blur, 12 to 3, and the mask only in x,
  // 0 to 0.5, and its feather. Only these go into looks that a peer has already.
  change({ shadow: { ...shadow, blur: 3 }, mask: { ...ellipse, x: 0.5, feather: 0.1 }, blend: 'multiply' });
  expect(layer('b')).toMatchObject({ shadow: { color: '#ff0000', blur: 3 }, blend: 'multiply' });
  // The triangle stays a triangle with its own y, width and height. Only the left side of its
  // bounds moves to 0.5, and the soft edge is added.
  expect(layer('b').mask).toEqual({
    ...fitMask(triangle, { ...maskBounds(triangle), x: 0.5 }),
    feather: 0.1,
  });
  // This clip had neither shadow nor mask, so there is nothing to merge with and it takes both
  // whole.
  expect(layer('c')).toMatchObject({ shadow: { ...shadow, blur: 3 }, mask: { x: 0.5 } });
  // Nobody could take it away there again.
  expect(layer('f')).not.toHaveProperty('shadow');
  // An ellipse that becomes a rectangle is a mask of another kind. Then nothing is merged, and b
  // takes the whole mask in place of its triangle.
  change({ mask: { ...ellipse, shape: 'rectangle' } });
  expect(layer('b').mask).toEqual(layer('a').mask);
  // A ready-made polygon is a shape of its own too, and moves without taking the others' sizes.
  change({ mask: triangle });
  Object.assign(layer('b'), { mask: ellipse });
  const diamond = regularMask(4, maskBounds(triangle));
  // Polygons count as the same kind when they have equally many corners. Three corners become four
  // here, so b gets the whole diamond instead of keeping its ellipse.
  change({ mask: diamond });
  expect(layer('b').mask).toEqual(diamond);
  Object.assign(layer('b'), { mask: ellipse });
  // The diamond stays a diamond and only its x changes, so the ellipse of b moves to 0.7 and keeps
  // its width and height of 1. The comparison is a close one because the side is worked out from
  // corner points.
  change({ mask: fitMask(diamond, { ...maskBounds(diamond), x: 0.7 }) });
  expect(layer('b').mask).toEqual({ ...ellipse, x: expect.closeTo(0.7) as number });
  // Taking a look away is shared as well, even where the peer's shadow had another colour.
  delete layer('a').shadow;
  commit();
  expect(layer('b')).not.toHaveProperty('shadow');
});

test('pictures with transparent parts are framed alike, others as before', () => {
  const alphaSelection = { mode: 'image', threshold: 8, padding: 0 } as const;
  const src = 'data:image/png;base64,AAAA';
  openProject([
    ...['a', 'b'].map((id) => clip(id, 0, 5, { src, alphaSelection })),
    clip('c', 0, 5, { src: 'data:image/jpeg;base64,AAAA' }),
  ]);
  pick('a', 'b', 'c');
  layer('a').alphaSelection = { ...alphaSelection, mode: 'frame' };
  commit();
  expect(layer('b').alphaSelection!.mode).toBe('frame');
  // A JPEG is no picture with transparent parts, so it is passed over though it is picked and of
  // the same kind.
  expect(layer('c')).not.toHaveProperty('alphaSelection');
});

test('focus areas share their settings, but not their place', () => {
  // No effect range is selected here. The effect scope then works on the picked clips, where the
  // settings of focus areas are kept.
  session.bulkEdit = 'effect';
  pick('f', 'o');
  Object.assign(layer('f').focus!, { focusX: 0.2, blurFrom: 30 });
  commit();
  expect(layer('o').focus).toMatchObject({ blurFrom: 30 });
  expect(layer('o').focus!.focusX).not.toBe(0.2);
});

test('a text box that is made wider leaves the letters of the others as large as they were', () => {
  const box = { width: 200, height: 100, padding: 16, verticalAlign: 'top' as const };
  const text = (id: string) =>
    clip(id, 0, 5, { text: normalizeText({ content: id, box }), dimensions: { width: 200, height: 100 } });
  openProject([text('a'), text('b')]);
  pick('a', 'b');
  const { scale } = layer('b').placement;
  Object.assign(layer('a'), resizeTextBox(layer('a'), 'e', 400, 0, session.state));
  // Makes sure that the wider box really changed the scale of a. Otherwise the last check would
  // hold even if scales were copied.
  expect(layer('a').placement.scale).not.toBe(scale);
  commit();
  expect(layer('b').placement.scale).toBe(scale);
});

test('each film keeps its own part of its source, and lasts as long as that takes at the common speed', () => {
  pick('v', 'w');
  changeVideo(session.state, 'v', { start: 2, speed: 2 });
  commit();
  // The start of v is not copied, so w still plays from 3 to 8. These five seconds at speed 2 take
  // 2.5, which gives the new end.
  expect(layer('w')).toMatchObject({ video: { start: 3, end: 8, speed: 2 }, timing: { start: 0, end: 2.5 } });
  changeVideo(session.state, 'v', { reverse: true });
  commit();
  // A setting that goes away must go away on the peer too, not stay there as it was last set.
  changeVideo(session.state, 'v', { reverse: undefined });
  commit();
  expect(layer('w').video).not.toHaveProperty('reverse');
});

test('films that follow one another keep their effects at a common speed', () => {
  const ids = ['first', 'second', 'third'];
  // The settings of `video` are spread first, because they bring a timing of their own that the
  // places in the row must replace.
  const films = ids.map((id, at) =>
    clip(id, at * 4, at * 4 + 4, {
      ...video(id, 0),
      trackId: 'row',
      timing: { start: at * 4, end: at * 4 + 4 },
    }),
  );
  openProject(films, { tracks: [{ id: 'row', name: 'row' }] });
  for (const [at, id] of ids.entries()) {
    placeEffect(session.state, layer(id), presetEffect('zoom'), { at: at * 4 + 1, span: 1 });
  }
  commit();
  pick(...ids);
  changeLiveVideo('first', { speed: 2 });
  commit();
  // Measured from the start of each film, since a shorter film may move those after it. One second
  // into the film becomes half a second at speed 2. An effect left behind by its moved film would
  // give another number.
  const begin = ids.map((id) => clipEffects(session.state, id)[0]!.segment.start - layer(id).timing!.start);
  expect(begin).toEqual([0.5, 0.5, 0.5]);
});

test('films at a common speed keep their own volume curves', () => {
  pick('v', 'w');
  const curve = (volume: number, end: number) => [
    { time: 0, volume },
    { time: end, volume: 1 },
  ];
  layer('v').video!.volumeKeys = curve(0.2, 4);
  layer('w').video!.volumeKeys = curve(0.7, 2);
  // Sharing is off for this commit. Otherwise the curve of v would be copied to w, and the two
  // would not differ.
  session.bulkEdit = null;
  commit();
  session.bulkEdit = 'clip';
  changeVideo(session.state, 'v', { speed: 2 });
  commit();
  // Each curve shrinks with its own film: the last key goes from 4 to 2 here, and from 2 to 1 on
  // the other one. Curves are not copied in a step that changes the speed.
  expect(layer('v').video!.volumeKeys).toEqual(curve(0.2, 2));
  expect(layer('w').video!.volumeKeys).toEqual(curve(0.7, 1));
  // With no change of speed or of the part played, a curve is a setting like others and reaches w
  // whole.
  layer('v').video!.volumeKeys = curve(0.5, 1);
  commit();
  expect(layer('w').video!.volumeKeys).toEqual(curve(0.5, 1));
});

test('clips of different kinds share nothing, and neither do edits from elsewhere', () => {
  pick('a', 't');
  // One is a picture and the other a text, so no settings are shared, and the inspector is told
  // just that they are mixed.
  expect(bulkTargets('clip')).toEqual({ mixed: true });
  layer('a').placement.scale = 3;
  commit();
  expect(layer('t').placement.scale).toBe(1);
  pick('a', 'b');
  // Without a scope the edit comes from outside the inspector, and b keeps its scale of 2 though
  // it is picked.
  session.bulkEdit = null;
  layer('a').placement.scale = 4;
  commit();
  expect(layer('b').placement.scale).toBe(2);
});

/** A range on each of two clips, both picked. The first one leads. */
function pickRanges(preset: PresetId, ...effects: Partial<Effect>[]) {
  const ranges = ['a', 'b'].map((id, index) => {
    const effect = { ...presetEffect(preset), ...effects[index] };
    return placeEffect(session.state, layer(id), effect).segment.id;
  });
  // The ranges must be in the step before, because a range that isn't found there shares nothing.
  commit();
  session.multiEffects = new Set(ranges.map((id) => keyOfSegment(findSegment(id)!)));
  session.selectedEffectId = ranges[0]!;
  session.bulkEdit = 'effect';
  // Each range is given as a function that finds it again by its id, so that a test reads what
  // stands in the state after a commit, not an object it held from before.
  return ranges.map((id) => () => findSegment(id)!.seg);
}

const keysAt = (...pairs: [time: number, value: number][]): Keyframe<number>[] =>
  pairs.map(([time, value]) => ({ time, value, curve: 'linear' }));

test.each([{ animationDuration: 4 }, {}])(
  'keys that reach other ranges keep what their times are measured by: %o',
  (scale) => {
    const animation = { zoom: keysAt([0, 1], [4, 2]) };
    const [main, peer] = pickRanges('zoom', { animation, ...scale }, { animation, animationDuration: 8 });
    // The peer had the same keys, but measured by 8. With the new keys it must also take the
    // duration of the main one, or lose its own where that has none; otherwise the same times
    // would mean other moments.
    main!().effect.animation = { zoom: keysAt([0, 1], [2, 3], [4, 2]) };
    commit();
    const { effect } = peer!();
    expect(effect.animation).toEqual(main!().effect.animation);
    expect(effect.animationDuration).toBe(scale.animationDuration);
  },
);

test('ranges keep their keys of other values than the one that another range gets, at their moments', () => {
  const animation = { contrast: keysAt([0, 0], [2, 0.4]) };
  const [main, peer] = pickRanges('color', {}, { animation, animationDuration: 2 });
  const brightness = keysAt([0, 0], [4, 0.5]);
  Object.assign(main!().effect, { animation: { brightness }, animationDuration: 4 });
  commit();
  const { effect } = peer!();
  // The contrast keys keep their values, but their scale grows from 2 to 4, so the last one moves
  // from 2 to 4 and still lies at the end.
  expect(effect.animation).toEqual({ brightness, contrast: keysAt([0, 0], [4, 0.4]) });
  expect(effect.animationDuration).toBe(4);
});

test('a zoom keeps its own sizes when another one only gets keys for those that it has', () => {
  const repeat = { mode: 'pingpong', count: 2 } as const;
  const ways = [2, 3].map((zoomTo) => ({ zoomFrom: 1, zoomTo, repeat }));
  const [main, peer] = pickRanges('zoom', ...ways);
  const { repeat: _, ...once } = main!().effect;
  // The keys run from 1 to 2, just what the start and end of this zoom said already. So the peer
  // gets neither keys nor another size, and keeps its repeat, also when the keys go again.
  for (const keys of [{ animation: { zoom: keysAt([0, 1], [4, 2]) }, animationDuration: 4 }, {}]) {
    main!().effect = { ...once, ...keys };
    commit();
    expect(peer!().effect).toMatchObject(ways[1]!);
    expect(peer!().effect.animation).toBeUndefined();
  }
  // An end of 5 is a new size. Now the keys do reach the peer, and its repeat ends with them.
  main!().effect.animation = { zoom: keysAt([0, 1], [4, 5]) };
  commit();
  expect(peer!().effect.animation).toEqual(main!().effect.animation);
  expect(peer!().effect.repeat).toBeUndefined();
});

test('a zoom keeps its own keys when another one gets a key on its way, and loses that again', () => {
  const ends = [2, 3].map((last) => ({
    animation: { zoom: keysAt([0, 1], [4, last]) },
    animationDuration: 4,
  }));
  const [main, peer] = pickRanges('zoom', ...ends);
  // A value of 1.5 at time 2 lies halfway on the straight way from 1 to 2, so the movement is the
  // same with it as without it. The peer's way to 3 stays untouched both times.
  for (const animation of [{ zoom: keysAt([0, 1], [2, 1.5], [4, 2]) }, ends[0]!.animation]) {
    main!().effect.animation = animation;
    commit();
    expect(peer!().effect.animation).toEqual(ends[1]!.animation);
  }
});

test('zooms keep their own sizes at keys that another one moves, or that stay where it gets or changes others', () => {
  const ends = [2, 3].map((last) => ({
    animation: { zoom: keysAt([0, 1], [4, last]) },
    animationDuration: 4,
  }));
  const [main, peer] = pickRanges('zoom', ...ends);
  const become = (own: Keyframe<number>[], wanted: Keyframe<number>[]) => {
    main!().effect.animation = { zoom: own };
    commit();
    expect(peer!().effect.animation).toEqual({ zoom: wanted });
  };
  // Only the time of the last key changes, 4 to 3. The peer moves its key along and keeps its own
  // size of 3 there.
  become(keysAt([0, 1], [3, 2]), keysAt([0, 1], [3, 3]));
  // A new key of 5 lies off the way and is shared with its value, while the keys around it keep
  // theirs.
  become(keysAt([0, 1], [1, 5], [3, 2]), keysAt([0, 1], [1, 5], [3, 3]));
  become(keysAt([0, 4], [1, 5], [3, 2]), keysAt([0, 4], [1, 5], [3, 3]));
  become(keysAt([0, 4], [3, 2]), keysAt([0, 4], [3, 3]));
});

test('zooms that give up their keys together keep their own sizes at both ends', () => {
  const ends = [2, 3].map((last) => ({ animation: { zoom: keysAt([0, 1], [2, 5], [4, last]) } }));
  const [main, peer] = pickRanges('zoom', ...ends);
  const { animation: _, ...simple } = main!().effect;
  // The start and end are those of the keys that go, 1 and 2. The peer takes its own from its
  // first and last key, 1 and 3, and the 5 between them is lost.
  main!().effect = { ...simple, zoomFrom: 1, zoomTo: 2 };
  commit();
  expect(peer!().effect).toMatchObject({ zoomFrom: 1, zoomTo: 3 });
  expect(peer!().effect.animation).toBeUndefined();
});

test('a look keeps its own colour when a key of another one moves, at which that colour stays the same', () => {
  const [main, peer] = pickRanges('shapeStyle');
  for (const middle of [2, 3]) {
    const shapeFillOpacity = keysAt([0, 1], [middle, 0.5], [4, 1]);
    // The colour is the same white at all three keys, so it says nothing new. The peer gets the
    // keys of the opacity alone, when they begin and when the middle one moves.
    const shapeFillColor = shapeFillOpacity.map((key) => ({ ...key, value: '#ffffff' }));
    Object.assign(main!().effect, { animation: { shapeFillOpacity, shapeFillColor }, animationDuration: 4 });
    commit();
    expect(peer!().effect.animation).toEqual({ shapeFillOpacity });
  }
});

test('a change of colour that begins on several shapes begins with the own colour of each, and leaves keys alone', () => {
  const colors = { a: '#ffffff', b: '#ff0000' };
  const dimensions = { width: 100, height: 100 };
  for (const [id, fill] of Object.entries(colors)) {
    const shape = normalizeShape({ type: 'rectangle', ...dimensions, fill });
    Object.assign(layer(id), { dimensions, shape });
  }
  const shapeStrokeColor = [0, 4].map((time) => ({ time, value: '#00ff00', curve: 'linear' as const }));
  const [main, peer] = pickRanges(
    'shapeStyle',
    {},
    { animation: { shapeStrokeColor }, animationDuration: 4 },
  );
  const [shapeStrokeFrom, shapeStrokeTo] = ['#000000', '#000000'];
  // The fill begins and ends with the colour that this shape has already. For the other shape that
  // means its own red, not white.
  Object.assign(main!().effect, {
    shapeFillFrom: colors.a,
    shapeFillTo: colors.a,
    shapeStrokeFrom,
    shapeStrokeTo,
  });
  commit();
  expect(peer!().effect).toMatchObject({ shapeFillFrom: colors.b, shapeFillTo: colors.b });
  // The outline's start and end were set on the main one too. Written to the peer, they would
  // replace the first and last of its green keys.
  expect(peer!().effect.animation).toEqual({ shapeStrokeColor });
  main!().effect.shapeFillTo = '#0000ff';
  commit();
  // Only the end was changed in this step, so the peer turns from its own red to the shared blue.
  expect(peer!().effect).toMatchObject({ shapeFillFrom: colors.b, shapeFillTo: '#0000ff' });
});

test('pictures that are pulled alike keep their own pins', () => {
  const pins = (id: string): Effect['pins'] => [{ id, u: 0.5, v: 0.5, dx: 0, dy: 0, locked: false }];
  const [main, peer] = pickRanges('pin', { pins: pins('a') }, { pins: pins('b') });
  // The pins are emptied in the same step as the reach is set. Only the reach is copied, as pins
  // belong to the picture of their clip.
  Object.assign(main!().effect, { pins: [], pinReach: 0.2 });
  commit();
  expect(peer!().effect).toMatchObject({ pins: pins('b'), pinReach: 0.2 });
});

test('a sprite keeps its own action where it doesn’t have the one that another sprite gets', () => {
  const [main, peer] = pickRanges('sprite', { spriteAction: 'walk' }, { spriteAction: 'run' });
  const sheet = (...ids: string[]): Layer['sprite'] => ({
    ...{ columns: 2, rows: 1, count: 2, fps: 5 },
    actions: ids.map((id) => ({ id, name: id, from: 0, to: 1 })),
  });
  layer(peer!().clipId!).sprite = sheet('run');
  Object.assign(main!().effect, { spriteAction: 'jump', spriteFps: 9 });
  commit();
  // The sheet of the peer has no action called jump, so it goes on with run. The rate set in the
  // same step reaches it all the same.
  expect(peer!().effect).toMatchObject({ spriteAction: 'run', spriteFps: 9 });
  layer(peer!().clipId!).sprite = sheet('run', 'walk');
  main!().effect.spriteAction = 'walk';
  commit();
  expect(peer!().effect.spriteAction).toBe('walk');
});

test('moves that become curves together each have their own arc, and get points on it', () => {
  // The two directions are opposite, so a copied arc could not be taken for the peer's own.
  const ways = [0, 180].map((moveAngle) => ({ moveAngle, moveDistance: 300 }));
  const [main, peer] = pickRanges('move', ...ways);
  const arcs = ways.map((way) => ({ type: 'bezier' as const, controls: moveControls(way) }));
  main!().effect.movePath = arcs[0]!;
  commit();
  expect(peer!().effect.movePath).toEqual(arcs[1]);
  for (const change of [addMoveAnchor, removeMoveAnchor]) {
    // What is expected is worked out on a copy, before the commit, by making the same change to
    // the peer's own curve. Without the copy the peer itself would be changed.
    const wanted = structuredClone(peer!().effect);
    change(wanted);
    change(main!().effect);
    commit();
    expect(peer!().effect.movePath).toEqual(wanted.movePath);
  }
});

test('moves take the whole curve of another one', () => {
  const path = (...xs: number[]) => ({ type: 'bezier' as const, controls: xs.map((x) => ({ x, y: 0 })) });
  const [main, peer] = pickRanges('move', { movePath: path(10, 20) }, { movePath: path(-50, -90) });
  main!().effect.movePath = path(10, 30);
  commit();
  // Only the second point differs from before, 20 to 30, but the points of a path count as one
  // value. So the peer takes the first one too, in place of its -50.
  expect(peer!().effect.movePath).toEqual(path(10, 30));
});

test('lights that get as strong as another one keep their own colours', () => {
  const light = { color: '#ffd9a0', intensity: 1 } as Effect['light'];
  const [main, peer] = pickRanges('light', { light }, { light: { ...light!, color: '#0000ff' } });
  // The light is one value on the effect, but only what changed inside it is copied. Taken whole,
  // it would bring its colour along.
  main!().effect.light = { ...light!, intensity: 2 };
  commit();
  expect(peer!().effect.light).toMatchObject({ color: '#0000ff', intensity: 2 });
});

test('a start or an end also reaches ranges whose keys stand for it', () => {
  const keyed = { animation: { zoom: [{ time: 0, value: 1, curve: 'linear' }] }, animationDuration: 4 };
  const [main, peer] = pickRanges('zoom', {}, keyed as Partial<Effect>);
  Object.assign(main!().effect, { zoomTo: 3 });
  commit();
  // The peer had a single key at 0 and a duration of 4. The new end needs a key of its own at 4,
  // and the start must not take its value.
  expect(peer!().effect.animation!.zoom!.map(({ time, value }) => [time, value])).toEqual([[0, 1], [4, 3]]); // biome-ignore format: one line
});

test('effect ranges share their settings and whether they are on', () => {
  const [main, peer] = pickRanges('float');
  main!().effect.strength = 2;
  // Whether a range is on stands on the range itself, outside its effect, and is copied separately
  // from the settings.
  main!().enabled = false;
  commit();
  expect(peer!()).toMatchObject({ enabled: false, effect: { strength: 2 } });
});
