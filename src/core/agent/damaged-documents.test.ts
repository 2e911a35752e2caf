/** Agents make mistakes of every kind. Each must be answered with what is wrong, never with an error of JavaScript's own. */
import { expect, test } from 'vitest';
import { normalizeProject } from '../document/project.ts';
import { validateProjectStructure } from '../document/project-validation.ts';
import { mapSources, mediaNames, type StoredProject, sourcesOf } from '../files/package.ts';
import { registerMedia } from '../media/media-store.ts';
import { mediaRequests } from './agent-form.ts';
import { expandAgentProject } from './agent-project.ts';
import type { ImportedSource } from './clip-media.ts';
import { applyPatch } from './patch.ts';
import { describeChanges } from './patch-summary.ts';

const dimensions = { width: 100, height: 100 };
/**
 * The bytes are no real picture. Only the registered source and its type count here, as nothing is
 * decoded.
 */
const picture = { src: registerMedia(new Blob(['png'], { type: 'image/png' })), dimensions };
const film = registerMedia(new Blob(['mp4'], { type: 'video/mp4' }));
/**
 * The film is said to have sound, because a silent one would get no sound medium of its own and
 * that code would go unvisited.
 */
const media = new Map<string, ImportedSource>([
  ['a.png', picture],
  ['v.mp4', { src: film, dimensions, video: { duration: 4, fps: 30, hasAudio: true } }],
]);
/**
 * Keyed by the id of the text clip in the document below, as the picture made of that text.
 */
const texts = new Map([['title', picture]]);
/**
 * The timing and the effects are shared by the document, the operations and the table. That is
 * fine as long as nothing under test writes into what it is given.
 */
const timing = { start: 0, end: 2 };
const effects = [{ id: 'e', at: 0, duration: 1, effect: { preset: 'enter' } }];

/** With one of everything that is walked before it is checked. */
const document = {
  layers: [
    {
      ...{ id: 'a', name: 'A', trackId: 'main', src: 'a.png', timing, dimensions },
      placement: { x: 0, y: 0, scale: 1 },
      effects,
    },
    { id: 'v', src: 'v.mp4', video: { start: 0, end: 2 }, groupId: 'g', trackId: 'inside', timing },
    { id: 'title', text: { content: 'Hi', fills: [{ type: 'image', src: 'a.png' }], label: {} } },
    { id: 'star', shape: { type: 'star', paint: { fills: [{ type: 'solid', color: '#ffffff' }] } } },
    { id: 'g', group: true, trackId: 'group', timing },
    {
      id: 'film',
      src: 'v.mp4',
      trackId: 'films',
      video: { duration: 4, start: 0, end: 2, speed: 1 },
      timing,
    },
    { id: 'late', src: 'a.png', trackId: 'main', timing: { start: 3, end: 4 } },
  ],
  tracks: [
    {
      ...{ id: 'main', name: 'Main' },
      effectTracks: [{ id: 'fx', effects: [{ id: 'r', clipId: 'a', start: 0, end: 1, effect: {} }] }],
    },
  ],
  assets: [
    { id: 'asset', name: 'v.mp4', src: 'v.mp4', video: { duration: 4, fps: 30 } },
    {
      ...{ id: 'intro', kind: 'scene', name: 'Intro', scenePath: 'scene/Intro', src: 'a.png' },
      bounds: { x: 0, y: 0, width: 9, height: 9 },
      scene: { layers: [{ id: 'in', src: 'a.png' }], durationInFrames: 9, assets: [], fonts: [] },
    },
  ],
  scenes: [{ id: 's', name: 'S', start: 0, end: 2 }],
};

/**
 * Opening goes through both steps, since a fault that the expansion lets pass may only show when
 * the project is normalized.
 */
const open = (form: unknown) => normalizeProject(expandAgentProject(form, { media, texts }));
/**
 * The patches start from this undamaged document, so in those rows only the operation, or the clip
 * or track inside it, is at fault.
 */
const stored = document as unknown as StoredProject;

/** JSON can hold a record that no text can be made of. */
/** One of each. */
const operations = [
  { op: 'set', project: true, value: { width: 640 } },
  { op: 'set', clip: 'a', value: { timing, placement: { x: 1 } } },
  { op: 'set', clip: 'v', value: { video: { start: 0, end: 1 } } },
  { op: 'set', clip: 'title', value: { text: { content: 'New', fontSize: 30 } } },
  { op: 'set', clip: 'star', value: { shape: { type: 'arrow' }, dimensions } },
  { op: 'set', track: 'main', value: { name: 'M', gain: 1 } },
  { op: 'set', effect: 'r', value: { at: 0, duration: 1 } },
  { op: 'effects', clip: 'a', effects },
  { op: 'add', clip: { id: 'new', src: 'a.png', timing }, track: 'main', before: 'main', after: 'main' },
  { op: 'add', track: { id: 'more', name: 'More' }, before: 'main' },
  { op: 'add', effect: { at: 0, duration: 1, effect: { preset: 'fade' } }, to: 'a' },
  { op: 'add', marker: { time: 1, name: 'M' } },
  { op: 'add', scene: { id: 't', name: 'T', start: 2, end: 3, color: '#ffffff' } },
  { op: 'set', scene: 's', value: { name: 'T', end: 1 } },
  { op: 'transform', scene: 's', value: { x: 0, y: 0, width: 9, height: 9 } },
  { op: 'move', scene: 's', by: 1, to: 1 },
  { op: 'store', scene: 's' },
  { op: 'place-scene', asset: 'intro', at: 4 },
  { op: 'move', clip: 'a', by: 1, track: 'main' },
  { op: 'move', clip: 'a', to: 1 },
  { op: 'add', clip: { id: 'bar', rect: { x: 1, y: 1, width: 99, height: 99 } } },
  { op: 'remove', clip: 'a', cascade: true, ripple: false },
  { op: 'transition', from: 'a', to: 'title', type: 'dissolve', duration: 1 },
  { op: 'close-gap', track: 'main', at: 2.5 },
  { op: 'contour', clip: 'a', id: 'line', style: 'outline', threshold: 9, tolerance: 1, strokeWidth: 2 },
  {
    op: 'reframe',
    width: 640,
    height: 640,
    cover: { fill: '#000000' },
    from: { x: 0, y: 0, width: 9, height: 9 },
  },
  { op: 'shift', clips: ['a'], tracks: ['main'], x: 1, y: 1 },
];

/**
 * The last value is the nastiest: putting it into a message throws a TypeError, because neither of
 * its two methods can be called. The arrays are there for code that checks for a list but not for
 * what is in it.
 */
const ODD_VALUES: unknown[] = [null, 1, 'x', true, {}, [], [null], [1], { toString: 1, valueOf: 1 }];

/** The record with each of its values, at any depth, replaced by each odd one. */
function* damaged(value: unknown, path = ''): Generator<{ path: string; odd: unknown }> {
  // The whole has an empty path and is never replaced itself, only what lies inside it. The path
  // goes into the report, such as ".layers.0.id = null".
  if (path) for (const odd of ODD_VALUES) yield { path: `${path} = ${JSON.stringify(odd)}`, odd };
  // Plain values and null have nothing inside, so the walk ends there. An empty list or record
  // ends it as well, having no entries.
  if (typeof value !== 'object' || !value) return;
  for (const [key, inner] of Object.entries(value)) {
    // Each level wraps the damaged inner value in a copy of itself, so every result is a whole
    // document with a single fault. For {a: {b: 1}} that makes 18 results: nine with `a` replaced
    // and nine with `b`.
    for (const { path: where, odd } of damaged(inner, `${path}.${key}`)) {
      // The copy is shallow: the original stays whole, but the undamaged parts are shared between
      // all results. A use that wrote into them would spoil the rounds after it.
      const copy = Array.isArray(value) ? [...value] : { ...value };
      Reflect.set(copy, key, odd);
      yield { path: where, odd: copy };
    }
  }
}

// Each row has a name, a use and an undamaged value that the use accepts. The damage is done to
// that third value, so it decides which part is tested: a whole document, a clip, a track or an
// operation.
test.each<[name: string, use: (document: unknown) => unknown, whole: unknown]>([
  ['opened', open, document],
  ['asked for its media', mediaRequests, document],
  ['asked for its files', (form) => sourcesOf(form as StoredProject), document],
  ['given other sources', (form) => mapSources(form as StoredProject, (source) => source), document],
  ['asked for its names', (form) => mediaNames(form as StoredProject), document],
  ['patched', (form) => applyPatch(form as StoredProject, { op: 'remove', clip: 'a' }), document],
  [
    'made of a new clip',
    (clip) => describeChanges(stored, applyPatch(stored, { op: 'add', clip }).project),
    { ...document.layers[0], id: 'new' },
  ],
  [
    'made of a changed clip',
    (value) => describeChanges(stored, applyPatch(stored, { op: 'set', clip: 'title', value }).project),
    { text: document.layers[2]!.text, timing, effects },
  ],
  [
    'made of a new track',
    (track) => applyPatch(stored, { op: 'add', track }),
    { name: 'N', effectTracks: [] },
  ],
  ...operations.map((operation): [string, (operation: unknown) => unknown, unknown] => [
    `given ${JSON.stringify(operation)}`,
    (odd) => {
      // A damaged operation may pass the patch and only cause trouble in the project it leaves. So
      // the result is also described and validated, and an error from any of the three steps is
      // judged alike.
      const { project } = applyPatch(stored, odd);
      describeChanges(stored, project);
      validateProjectStructure(project);
    },
    operation,
  ]),
])('a damaged document that is %s', (_, use, whole) => {
  // The undamaged value has to work first. Otherwise a row that refuses everything with a proper
  // message would pass without testing anything.
  use(whole);
  const faults: string[] = [];
  // Faults are gathered instead of failing at the first, so one run names each place that needs a
  // check.
  for (const { path, odd } of damaged(whole)) {
    try {
      // Accepting the odd value is fine too: only the kind of error matters, not whether there is
      // one.
      use(odd);
    } catch (error) {
      const { name, message } = error as Error;
      // A plain Error counts as an answer, while a TypeError or RangeError is told by its name.
      // The pattern also finds the engine's own words where they were wrapped in a plain Error,
      // such as "Cannot read properties of undefined".
      if (name !== 'Error' || / of (null|undefined)|is not a function/.test(message)) {
        faults.push(`${path}: ${message}`);
      }
    }
  }
  // Comparing with an empty list, rather than counting, makes a failing run print the paths and
  // messages.
  expect(faults).toEqual([]);
});
