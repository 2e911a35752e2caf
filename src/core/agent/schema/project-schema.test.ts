/** What an outside validator makes of the schema that agents read. */
import Ajv2020 from 'ajv/dist/2020.js';
import { describe, expect, test } from 'vitest';
import { examples } from '../documents/examples.ts';
import { AGENT_PRESETS, assertPresets, namedFields, presetRows } from './effect-presets.ts';
import { effectSchema } from './effect-schema.ts';
import { projectSchema, SCHEMA_PARTS } from './project-schema.ts';
import { refusedValue } from './refused-values.ts';
import type { Schema } from './schema-blocks.ts';

// Its stricter reading would forbid rules that name a field of the record around them.
const validate = new Ajv2020({ strictRequired: false, strictTypes: false }).compile(projectSchema());

type Fields = Record<string, unknown>;
/**
 * The fields are spread last, so a case can replace src as well as add to the layer.
 */
const clip = (fields: Fields) => ({ layers: [{ src: 'A.png', ...fields }] });
/**
 * Has no src, unlike clip: a layer that carries both src and text is among the refused cases.
 */
const text = (fields: Fields) => ({ layers: [{ text: { content: 'A', ...fields } }] });
/**
 * Built on clip because a shape needs its src; the refused cases include a shape without one.
 */
const shape = (fields: Fields) => clip({ shape: fields });
/**
 * Puts the fields inside the effect record, where preset and its settings live. range puts them
 * one level higher, beside a bare preset name, to test timing fields such as start and preRoll.
 */
const effect = (fields: Fields) => clip({ effects: [{ effect: fields }] });
const range = (fields: Fields) => clip({ effects: [{ effect: 'shake', ...fields }] });
/**
 * Repeats one and the same object, which is enough here because validation only reads it.
 */
const many = <Entry>(count: number, entry: Entry) => Array.from({ length: count }, () => entry);
/**
 * The clip is there because layers is required. Without it each of these documents would be
 * refused whatever the lane range holds, and the refused case would prove nothing.
 */
const lane = (fields: Fields) => ({
  ...clip({}),
  tracks: [{ id: 't', effectTracks: [{ id: 'l', effects: [fields] }] }],
});
const shadow = { color: '#FFFFFF', blur: 1, offsetX: 0, offsetY: 0, opacity: 1 };
const stroke = (points: unknown[]) => ({ mode: 'paint', size: 0.1, points });
/**
 * slice(1) leaves two points, which is enough for an open path and too few for a closed one. The
 * cases below use both sides of that limit.
 */
const triangle = [
  [0, 0],
  [9, 0],
  [9, 9],
];

// The cases here guard against a schema that is stricter than intended: unknown fields pass, a
// negative start passes together with preRoll, and two scenes with the same id and times pass
// because the schema has no rule against overlap.
describe('the schema accepts', () => {
  test.each(Object.entries(examples))('the example %s', (_, project) => {
    validate(project);
    // Ajv leaves errors at null after a success. Comparing errors instead of the returned boolean
    // makes a failing test print which rule refused the document.
    expect(validate.errors).toBeNull();
  });

  test.each<[document: unknown]>([
    [clip({ timing: { start: -1, preRoll: true } })],
    [clip({ timing: { start: 0, end: null } })],
    [clip({ unknown: 1, placement: { z: 1 } })],
    [{ ...clip({}), scenes: many(2, { id: 's', name: 'S', start: 0, end: 1 }), durationInFrames: 9 }],
    [clip({ followContour: { sourceId: 'any thing', threshold: 7.5 } })],
    [clip({ brushMask: { base: 'full', strokes: many(5, stroke(many(2048, [0, 0]))) } })],
    [
      text({
        innerShadow: null,
        colorTo: null,
        count: null,
        texture: 1,
        fills: [{ from: { x: 0, y: 0 }, to: { x: 1, y: 1 } }],
      }),
    ],
    [text({ innerShadow: many(4, shadow) })],
    [shape({ type: 'path', closed: false, paths: [triangle.slice(1)], endArrow: 'none' })],
    [shape({ type: 'path', paths: [triangle] })],
    [effect({ preset: 'shake', anything: 1, trailGap: 1 / 60, hue: -180 })],
    [effect({ preset: 'move', movePath: { type: 'bezier', controls: many(3, { x: 0, y: 0 }) } })],
    [range({ start: -0.5, preRoll: true })],
    [{ layers: [{ focus: {} }, { focus: { preset: 'zoom' } }] }],
    [lane({ clipId: 'a', start: 0, end: 1, effect: { preset: 'duck' } })],
  ])('%j', (document) => {
    validate(document);
    expect(validate.errors).toBeNull();
  });
});

// Many rows are the nearest neighbour of an accepted one, which pins the limit from both sides:
// 2048 points in a stroke pass and 2049 do not, trailGap 1/60 (0.01666…) passes and 0.0166 does
// not, start -0.5 passes only with preRoll. When a limit moves, change both rows.
test.each<[document: unknown]>([
  [{}],
  [{ layers: [] }],
  [{ layers: [{ id: 'g', group: true, trackId: 'g', timing: { start: 0, end: 1 } }] }],
  [{ layers: [{ shape: { type: 'star' } }] }],
  [clip({ lamp: { kind: 'glow' } })],
  [clip({ text: { content: 'A' } })],
  [clip({ timing: { start: -1 } })],
  [clip({ timing: { preRoll: false } })],
  [lane({ end: null })],
  [clip({ corners: { tl: [0, 0, 0] } })],
  [clip({ corners: { tl: [1.6, 0] } })],
  [clip({ frame: { x: 0, y: 0, width: 16, height: 16, z: 1 } })],
  [clip({ sprite: { columns: 1, rows: 1, cells: 2 } })],
  [clip({ alphaSelection: { mode: 'image', threshold: 7.5 } })],
  [clip({ brushMask: { base: 'full', strokes: many(65, stroke([[0, 0]])) } })],
  [clip({ brushMask: { base: 'full', strokes: [stroke(many(2049, [0, 0]))] } })],
  [text({ fills: [{ type: 'image' }] })],
  [text({ fills: [{ from: { x: 0, y: 0 } }] })],
  [text({ fills: [{ colorTo: null }] })],
  [text({ innerShadow: [] })],
  [text({ count: { from: 0 } })],
  [text({ fontFamily: 'Comic' })],
  [shape({ type: 'path', paths: [triangle.slice(1)] })],
  [shape({ type: 'path', closed: true, paths: [triangle.slice(1)] })],
  [shape({ type: 'rectangle', closed: false, endArrow: 'arrow' })],
  [shape({ type: 'path', closed: false, paths: [triangle], endArrow: { type: 'none' } })],
  [shape({ strokeStyle: 'custom' })],
  [shape({ strokeStyle: 'custom', strokeDashArray: [0, 0] })],
  [clip({ effects: [{ effect: 'none' }] })],
  [effect({ preset: 'duck' })],
  [effect({ preset: 'zoom', animation: { size: [] } })],
  [effect({ preset: 'blur', animation: { blur: many(257, { time: 0, value: 0 }) } })],
  [effect({ preset: 'trail', trailGap: 0.0166 })],
  [effect({ preset: 'key', keySimilarity: 1.2 })],
  [range({ duration: 0 })],
  [range({ at: -1 })],
  [range({ start: -0.5 })],
  [clip({ effects: many(17, { effect: 'shake' }) })],
])('the schema refuses %j', (document) => {
  expect(validate(document)).toBe(false);
});

// Counts the closed records by walking the whole schema, so that closing or opening one is a
// deliberate change here too.
test('extra fields are forbidden in eight objects, and every keyframe channel is there', () => {
  // Keyed by the sorted field names, so a record reached by several routes counts once, as the
  // arrow does through startArrow and endArrow. Two different records with the same field names
  // would also count as one.
  const closed = new Set<string>();
  // Follows each keyword under which a nested schema can stand in these files. The walk has no
  // memory of where it has been, so a schema that contained itself would never end.
  const visit = (schema: Schema) => {
    if (schema.additionalProperties === false) closed.add(Object.keys(schema.properties!).sort().join());
    const inner = [schema.items, schema.if, schema.then, schema.else, schema.contains];
    // Keywords that a schema lacks come through as undefined and are skipped by the check in the
    // loop.
    const lists = [schema.oneOf, schema.anyOf, schema.allOf, Object.values(schema.properties ?? {})];
    for (const part of [...inner, ...lists.flat()]) if (part) visit(part);
  };
  visit(projectSchema());
  expect(closed.size).toBe(8);
  expect(Object.keys(effectSchema.properties!.animation!.properties!)).toHaveLength(32);
});

// Compares names in the order in which effectSchema declares them, so moving a field breaks this
// test as surely as rewording a description. Fields without a description count as an empty text
// and do not match.
test('the descriptions of the fields whose default depends say so, and no others', () => {
  const told = Object.entries(effectSchema.properties!).filter(([, { description = '' }]) =>
    /default|editor/i.test(description),
  );
  expect(told.map(([field]) => field).join(' ')).toBe(
    'strength keyColor keySimilarity keySmoothness keySpill lut brightness contrast saturation hue temperature tint lutMix transitionFade spriteFps motionStrength motionMax blurFrom blurTo viewFromZoom viewToZoom viewFromX viewToX viewInstant lightLook',
  );
});

// The lookups in SCHEMA_PARTS use optional chaining, so a renamed or moved property would give
// undefined without an error. This test is what notices it.
test('every part can be had by its name', () => {
  for (const part of SCHEMA_PARTS.values()) expect(part(projectSchema())).toBeTruthy();
});

describe('the presets', () => {
  test('each has a row, and names fields that the schema knows', () => {
    // Both sides are sorted lists and not sets, so a preset with two rows fails as well as one
    // with none. AGENT_PRESETS is copied first because sort works in place.
    expect(presetRows.map(([preset]) => preset).sort()).toEqual([...AGENT_PRESETS].sort());
    const fields = presetRows.flatMap(([, , named]) => namedFields(named));
    // Only the part before the first dot is looked up: a name such as animation.zoom would be
    // checked as animation.
    const unknown = fields.filter((field) => !Object.hasOwn(effectSchema.properties!, field.split('.')[0]!));
    expect(unknown).toEqual([]);
  });

  test('fields are named once, whatever stands in brackets behind them', () => {
    // The third entry of a row is the text that names its fields; namedFields turns it into a
    // list.
    const named = (preset: string) => namedFields(presetRows.find(([name]) => name === preset)![2]);
    expect(named('rotate')).toEqual([
      'rotateFrom',
      'rotateTo',
      'rotatePivotX',
      'rotatePivotY',
      'curve',
      'rotateHold',
    ]);
    expect(named('sprite')).toEqual(['spriteAction', 'spriteFps', 'spriteMode']);
    expect(named('pin').slice(0, 2)).toEqual(['pins', 'pinDensity']);
    expect(named('frameZoom').at(-1)).toBe('viewKeys');
  });

  // The table passed in knows only enter and exit, so the check has to stop at shake and name it.
  test('one that the editor has lost keeps the guides from being built', () => {
    expect(() => assertPresets(AGENT_PRESETS, { enter: '', exit: '' })).toThrow(
      'Unknown agent preset: shake',
    );
  });
});

// duck stands before speed in the record, so if it were reported it would come first and hide the
// speed of 9, which is above the limit of 8.
test('a refused value is found, and not the ducking that the editor wrote beside it', () => {
  const duck = { amount: -14, attack: 0.3, release: 0.6, ranges: [[0, 1, -14, 0.3, 0.6]] };
  const document = clip({ id: 'music', video: { duck, speed: 9 } });
  expect(refusedValue(document)).toMatchObject({ path: 'layers.0.video.speed', allowed: 'number 0.25…8' });
});

/**
 * Keyframes that differ only in their times, since the order of times is what the cases below put
 * to the test.
 */
const keys = (...times: number[]) => times.map((time) => ({ time, value: 1 }));

// A missing field is reported at the record that should hold it, so the field is text and not
// text.gradientTo. In the last case the times are 0, 1, 1: index 2 is the first that does not
// rise, and it has to be above 1.
test.each([
  [text({ count: { from: 3 } }), 'text.count', 'an object with to'],
  [text({ gradientFrom: { x: 0, y: 0 } }), 'text', 'an object with gradientTo'],
  [text({ fontFamily: 'Comic' }), 'text.fontFamily', expect.stringMatching(/serif.* id of an imported font/)],
  [clip({ mask: { shape: 'ellipse', x: 0, y: 0 } }), 'mask', 'an object with width and height'],
  [clip({ mask: { shape: 'polygon' } }), 'mask', 'an object with points'],
  [
    effect({ preset: 'zoom', animation: { rotation: keys(0) } }),
    'effects.0.effect.animation.rotation',
    'the keyframes of zoom: zoom',
  ],
  [
    effect({ preset: 'zoom', animation: { zoom: keys(0, 1, 1) } }),
    'effects.0.effect.animation.zoom.2.time',
    'above 1',
  ],
])('%j is refused for its %s', (document, field, allowed) => {
  expect(refusedValue(document)).toMatchObject({ field, allowed });
});

test('what an accepted document holds is not to blame for a later refusal', () => {
  const accepted = {
    layers: [
      { id: 'a', src: 'A.png', effects: [{ preset: 'fade' }] },
      { id: 'b', text: { content: 'B' } },
    ],
  };
  // The two layers change places, so what belongs to layer a moves from layers.0 to layers.1. Its
  // refusals must still be recognised by layer id, field and value, which leaves the text of
  // 20,000 characters as the one to report.
  const [picture, words] = accepted.layers;
  const document = { layers: [words, picture, { id: 'c', text: { content: 'x'.repeat(20_000) } }] };
  expect(refusedValue(document, { accepted })).toMatchObject({
    path: 'layers.2.text.content',
    allowed: 'string of 1…10000 characters',
    layerId: 'c',
  });
});
