/*
 * Checks the numbers that layoutAt reports for clips at one moment: box, visible share, cut edges,
 * order, frame and opacity. Small stored documents are built by the helpers on a canvas of 1000 ×
 * 1000 at 10 frames per second, so that each expected box can be worked out by hand. Most tests go
 * through `boxes`, which looks at second 1 and keeps only the geometry.
 */
import { expect, test } from 'vitest';
import type { StoredProject } from '../files/package.ts';
import { layoutAt } from './layout.ts';

const square = { src: 'media/a.png', dimensions: { width: 100, height: 100 } };
/** On a canvas of 1000 × 1000 a square picture is 800 pixels wide at scale 1. */
const stored = (layers: object[], more = {}) =>
  ({ width: 1000, height: 1000, fps: 10, duration: 5, layers, ...more }) as StoredProject;
/**
 * x and y move the clip's centre away from the canvas centre. At scale 0.25 the picture is 200
 * pixels wide, so at(0, 0) gives 400 to 600 both ways.
 */
const at = (x: number, y: number, scale = 0.25) => ({ placement: { x, y, scale } });
/**
 * `cut` is copied only where there is one, since the expected clips leave it out.
 */
const boxes = (document: StoredProject, options = {}) =>
  layoutAt(document, 1, options).clips.map(({ id, box, shown, cut }) => ({
    id,
    box,
    shown,
    ...(cut && { cut }),
  }));

// `rounding` begins at -0.4, within the half pixel that doesn't count as cut, and its 0.998 rounds
// to 1. `voice` has no picture, and `later` starts after second 1.
test('names what is drawn front to back, and what the canvas cuts off', () => {
  const document = stored([
    { id: 'back', ...square, ...at(0, 0) },
    { id: 'right', ...square, ...at(500, 0) },
    { id: 'rounding', ...square, ...at(-400.4, 0) },
    { id: 'outside', ...square, ...at(0, 900) },
    { id: 'hidden', ...square, visible: false },
    { id: 'voice', src: 'media/voice.mp3', video: { duration: 5 } },
    { id: 'later', ...square, timing: { start: 2 } },
  ]);
  // The last layer is drawn in front and so comes first. `right` has its centre on the edge at
  // 1000, which leaves half of it inside.
  const seen = [
    { id: 'rounding', box: [0, 400, 200, 600], shown: 1 },
    { id: 'right', box: [900, 400, 1100, 600], shown: 0.5, cut: ['right'] },
    { id: 'back', box: [400, 400, 600, 600], shown: 1 },
  ];
  expect(boxes(document)).toEqual(seen);
  const outside = { id: 'outside', box: [400, 1300, 600, 1500], shown: 0, cut: ['bottom'] };
  expect(boxes(document, { all: true })).toEqual([outside, ...seen]);
});

test('effects of sounds change nothing', () => {
  const gate = { id: 'g', clipId: 'voice', start: 0, end: 1, effect: { preset: 'gate' } };
  const tracks = [{ id: 'voice', effectTracks: [{ id: 'fx', effects: [gate] }] }];
  const voice = {
    id: 'voice',
    src: 'media/film.mp4#audio',
    video: { duration: 5 },
    timing: { start: 0, end: 5 },
  };
  // toMatchObject also compares the length of an array, so this proves that the sound itself isn't
  // listed.
  expect(boxes(stored([voice, { id: 'a', ...square }], { tracks }))).toMatchObject([{ id: 'a' }]);
});

test('a turned clip has the box around it', () => {
  const turned = { id: 'a', ...square, placement: { x: 0, y: 0, scale: 0.25, rotation: 45 } };
  // Half the diagonal of a 200 pixel square is about 141.4, so the box runs from 358.6 to 641.4
  // before rounding.
  expect(boxes(stored([turned]))).toEqual([{ id: 'a', box: [359, 359, 641, 641], shown: 1 }]);
});

test('moved corners count, also those of a group', () => {
  // Offsets are shares of the box: both left corners move right by half its width, so 0 to 200
  // becomes 100 to 200.
  const corners = { tl: [0.5, 0], tr: [0, 0], br: [0, 0], bl: [0.5, 0] };
  const size = { dimensions: { width: 1000, height: 1000 }, placement: { x: 0, y: 0, scale: 1 } };
  const document = stored([
    { id: 'a', ...square, ...at(-400, -400), corners },
    { id: 'g', group: true, frame: { x: 400, y: 400, width: 200, height: 200 }, ...size, corners },
    { id: 'member', groupId: 'g', ...square, ...at(0, 0) },
  ]);
  // The member's own box would be 400 to 600; the group's moved corners squeeze it to 500 to 600
  // as well.
  expect(boxes(document)).toEqual([
    { id: 'g', box: [500, 400, 600, 600], shown: 1 },
    { id: 'member', box: [500, 400, 600, 600], shown: 1 },
    { id: 'a', box: [100, 0, 200, 200], shown: 1 },
  ]);
});

test('a group comes before its members and cuts them', () => {
  const frame = { x: 400, y: 400, width: 200, height: 200 };
  const document = stored([
    {
      id: 'g',
      group: true,
      frame,
      dimensions: { width: 1000, height: 1000 },
      placement: { x: 0, y: 0, scale: 1 },
    },
    { id: 'member', groupId: 'g', ...square, ...at(100, 0) },
  ]);
  // The member spans 500 to 700 but the group ends at 600, so half is shown and `right` is cut,
  // though the canvas goes on.
  expect(layoutAt(document, 1).clips).toEqual([
    { id: 'g', kind: 'group', track: 'g', box: [400, 400, 600, 600], shown: 1 },
    {
      id: 'member',
      kind: 'image',
      track: 'member',
      box: [500, 400, 700, 600],
      shown: 0.5,
      cut: ['right'],
      group: 'g',
    },
  ]);
});

test('a text keeps the size of its letters; a subtitle stands low', () => {
  const text = (role: string) => ({
    id: role,
    text: { content: 'Hi', role },
    dimensions: { width: 300, height: 100 },
  });
  // Both stay 300 × 100, without the fitting that makes pictures 800 wide; only the subtitle's
  // centre is lower, at 900 instead of 500.
  expect(boxes(stored([text('text'), text('subtitle')]))).toMatchObject([
    { id: 'subtitle', box: [350, 850, 650, 950] },
    { id: 'text', box: [350, 450, 650, 550] },
  ]);
});

// Times past the end stop at the last frame: 5 s at 10 fps are 50 frames, so 49. A length in
// frames wins over one in seconds, and 0.96 s is frame 9.6, rounded to 10.
test.each([
  [99, { duration: 5 }, 49],
  [99, { durationInFrames: 20, duration: 5 }, 19],
  // Without a length it lasts as long as what it holds.
  [99, { duration: undefined, layers: [{ id: 'a', ...square, timing: { start: 0, end: 8 } }] }, 79],
  [0.96, {}, 10],
])('second %d of %j is frame %d', (seconds, length, frame) => {
  expect(layoutAt(stored([], length), seconds)).toMatchObject({ frame, time: frame / 10 });
});

test('effects count from their clip’s start, and what they hide is left out', () => {
  const effects = [{ at: 0, duration: 1, effect: { preset: 'enter', transitionMotion: 'fade' } }];
  const faded = stored([{ id: 'a', ...square, timing: { start: 1, end: 3 }, effects }]);
  const opacity = (seconds: number, options = {}) =>
    layoutAt(faded, seconds, options).clips.map((clip) => clip.opacity);
  // The fade runs from second 1 to 2. At its start the clip is invisible and listed only with
  // `all`; at 2.5 it is opaque, and the report leaves opacity out.
  expect([opacity(1), opacity(1, { all: true }), opacity(2.5)]).toEqual([[], [0], [undefined]]);
  expect(opacity(1.5)[0]).toBeGreaterThan(0.3);
});

test('a wrong length of a file, which an agent has written, keeps nobody from the layout', () => {
  // The film claims to play up to 8 s of a file that lasts 2; at second 3 it must still be listed.
  const film = {
    id: 'film',
    src: 'media/film.mp4',
    dimensions: square.dimensions,
    video: { duration: 2, end: 8 },
  };
  expect(layoutAt(stored([{ ...film, timing: { start: 0, end: 8 } }]), 3).clips).toMatchObject([
    { id: 'film' },
  ]);
});
