/*
 * Checks that generated names carry an origin, a label key with arguments, from which they are
 * rendered again in any language. Plain names from documents are matched against known label texts
 * to regain such an origin, while changed names are kept as custom. Derived names nest one origin
 * in another, and a whole project is translated through the same path. The language is state
 * shared by the tests, so it has to be put back after each one.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { setLocale } from '../language/i18n.ts';
import type { Project } from '../records/project.ts';
import { automaticName, derivedName, localizeProjectNames, nameFields, setCustomName } from './names.ts';

// Several cases expect Korean texts without setting a language, and would fail after one that left
// English or Japanese behind.
afterEach(() => setLocale('ko'));

describe('names from documents without origins', () => {
  it.each([
    ['clip', { id: 'layer-1', name: 'Image 3' }, { key: 'image', args: [3] }],
    [
      'clip',
      { id: 'layer-1', name: 'Image 3 copy copy' },
      { key: 'copy', args: [{ key: 'copy', args: [{ key: 'image', args: [3] }] }] },
    ],
    ['clip', { id: 'layer-1', name: 'Intro (second part)' }, { key: 'part2', args: ['Intro'] }],
    ['clip', { id: 'layer-1', name: 'Cat 복사' }, { key: 'copy', args: [{ key: 'sample.cat', args: [] }] }],
    ['asset', { id: 'asset-demo-dog', name: 'Right Dog' }, { key: 'sample.dog', args: [] }],
    ['track', { id: 'track-1', name: '트랙 12' }, { key: 'track', args: [12] }],
    ['lane', { id: 'x', name: 'Effect track 4' }, { key: 'effects', args: [4] }],
    [
      'lane',
      { id: 'x', name: 'Wobble', effects: [{ effect: { preset: 'wobble' } }] },
      { key: 'preset.wobble', args: [] },
    ],
  ] as const)('recognises a %s %o', (kind, entity, origin) => {
    // The name comes back in the current language, so only the origin is spelled out in the table.
    const fields = nameFields(entity, { kind });
    expect(fields.autoName).toEqual({ ...origin, rendered: fields.name });
  });

  // In turn: an id without a known prefix, a number above 100000, a track with a clip's id, and a
  // preset that is a property of plain objects but no label.
  it.each([
    ['clip', { id: 'imported-1', name: 'Image 3' }],
    ['clip', { id: 'layer-1', name: 'Image 100001' }],
    ['track', { id: 'layer-1', name: 'Track 2' }],
    ['lane', { id: 'x', name: 'Wobble', effects: [{ effect: { preset: 'constructor' } }] }],
  ] as const)('leaves a %s %o as it is', (kind, entity) => {
    expect(nameFields(entity, { kind })).toEqual({ name: entity.name });
  });
});

it('follows the language until somebody changes the name', () => {
  const track = { id: 'track-1', ...automaticName('track', 2) };
  setLocale('ja');
  expect(nameFields(track, { kind: 'track' }).name).toBe('トラック 2');
  // The English text belongs to the same origin, so it doesn't count as a change even though the
  // stored rendering is Korean.
  const renderedElsewhere = { ...track, name: 'Track 2' };
  expect(nameFields(renderedElsewhere, { kind: 'track' }).name).toBe('トラック 2');
  expect(nameFields({ ...track, name: '주인공' }, { kind: 'track' })).toEqual({
    name: '주인공',
    nameCustom: true,
  });
  // Even the generated text becomes custom once a person enters it. The spread protects the shared
  // track, since the function changes its argument.
  expect(setCustomName({ ...track }, '  트랙 2 ')).toEqual({
    id: 'track-1',
    name: '트랙 2',
    nameCustom: true,
  });
});

it('numbers what has no name', () => {
  expect(nameFields({}, { number: 3 })).toEqual({
    name: '이미지 3',
    autoName: { key: 'image', args: [3], rendered: '이미지 3' },
  });
  expect(nameFields({ name: 'x'.repeat(200) }, { kind: 'lane' }).name).toHaveLength(100);
  expect(nameFields({ name: 'x'.repeat(200) }).name).toHaveLength(150);
  // The emoji takes two UTF-16 units and would end at 151, so it is dropped whole instead of being
  // cut in half.
  expect(nameFields({ name: `${'x'.repeat(149)}👋` }).name).toBe('x'.repeat(149));
});

it('derives the names of copies and parts', () => {
  setLocale('en');
  const intro = { name: 'Intro', nameCustom: true };
  // A custom name has no origin, so its text becomes the argument.
  const part = derivedName(intro, 'part2');
  expect(part).toEqual({
    name: 'Intro (part 2)',
    autoName: { key: 'part2', args: ['Intro'], rendered: 'Intro (part 2)' },
  });
  const copy = derivedName(intro, 'copy');
  // A copy of a copy keeps its name instead of gaining a second ending.
  expect(derivedName(copy, 'copy')).toEqual(copy);

  // Origins nest at most six deep. The next part takes the name so far as plain text and starts
  // again from one level, so all nine endings survive.
  let deep = part;
  for (let turn = 0; turn < 8; turn++) deep = derivedName(deep, 'part2');
  expect(deep.name).toBe(`Intro${' (part 2)'.repeat(9)}`);
  expect(nameFields(deep)).toEqual(deep);
});

it('refuses arguments that a label does not take', () => {
  // The label needs one argument and gets none; the track number below is one above the limit.
  expect(() => automaticName('copy')).toThrow('Invalid generated name');
  expect(() => automaticName('track', 100001)).toThrow('Invalid generated name');
});

it('renames a whole project and keeps the order of its keys', () => {
  // Puts the name fields between two others, so that a change in key order would show.
  const named = (id: string, fields: object) => ({ id, ...fields, visible: true });
  const project = {
    layers: [named('layer-1', automaticName('image', 1))],
    tracks: [
      { ...named('track-1', automaticName('track', 1)), effectTracks: [named('a', { name: '등장' })] },
    ],
  } as unknown as Project;
  const english = localizeProjectNames(project, 'en');
  expect(english.layers[0]!.name).toBe('Image 1');
  expect(english.tracks![0]!.name).toBe('Track 1');
  // The lane stores no origin; its Korean text alone is recognised as the entrance label.
  expect(english.tracks![0]!.effectTracks![0]!.name).toBe('Entrance');
  expect(Object.keys(english.layers[0]!)).toEqual(['id', 'name', 'autoName', 'visible']);
  expect(english).not.toHaveProperty('assets');
  expect(project.layers[0]!.name).toBe('이미지 1');
});
