/** Agents make mistakes of every kind. Each must be answered with what is wrong, never with an error of JavaScript's own. */
import { expect, test } from 'vitest';
import { normalizeProject } from '../document/project.ts';
import type { StoredProject } from '../files/package.ts';
import { registerMedia } from '../media/media-store.ts';
import { mediaRequests } from './agent-form.ts';
import { expandAgentProject } from './agent-project.ts';
import type { ImportedSource } from './clip-media.ts';
import { applyPatch } from './patch.ts';
import { describeChanges } from './patch-summary.ts';

const dimensions = { width: 100, height: 100 };
const picture = { src: registerMedia(new Blob(['png'], { type: 'image/png' })), dimensions };
const film = registerMedia(new Blob(['mp4'], { type: 'video/mp4' }));
const media = new Map<string, ImportedSource>([
  ['a.png', picture],
  ['v.mp4', { src: film, dimensions, video: { duration: 4, fps: 30, hasAudio: true } }],
]);
const texts = new Map([['title', picture]]);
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
  ],
  tracks: [
    {
      ...{ id: 'main', name: 'Main' },
      effectTracks: [{ id: 'fx', effects: [{ id: 'r', clipId: 'a', start: 0, end: 1, effect: {} }] }],
    },
  ],
  assets: [{ id: 'asset', name: 'v.mp4', src: 'v.mp4', video: { duration: 4, fps: 30 } }],
  scenes: [{ id: 's', name: 'S', start: 0, end: 2 }],
};

const open = (form: unknown) => normalizeProject(expandAgentProject(form, { media, texts }));
const stored = document as unknown as StoredProject;

const ODD_VALUES = [null, 1, 'x', true, {}, [], [null], [1]];

/** The record with each of its values, at any depth, replaced by each odd one. */
function* damaged(value: unknown, path = ''): Generator<{ path: string; odd: unknown }> {
  if (path) for (const odd of ODD_VALUES) yield { path: `${path} = ${JSON.stringify(odd)}`, odd };
  if (typeof value !== 'object' || !value) return;
  for (const [key, inner] of Object.entries(value)) {
    for (const { path: where, odd } of damaged(inner, `${path}.${key}`)) {
      const copy = Array.isArray(value) ? [...value] : { ...value };
      Reflect.set(copy, key, odd);
      yield { path: where, odd: copy };
    }
  }
}

test.each<[name: string, use: (document: unknown) => unknown, whole: unknown]>([
  ['opened', open, document],
  ['asked for its media', mediaRequests, document],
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
])('a damaged document that is %s', (_, use, whole) => {
  use(whole);
  const faults: string[] = [];
  for (const { path, odd } of damaged(whole)) {
    try {
      use(odd);
    } catch (error) {
      const { name, message } = error as Error;
      if (name !== 'Error' || / of (null|undefined)|is not a function/.test(message)) {
        faults.push(`${path}: ${message}`);
      }
    }
  }
  expect(faults).toEqual([]);
});
