/**
 * Finds the value for which the editor refused a document. The editor's own checks decide and stop at the first fault,
 * but few of them say where it is; the schema knows the place and what is allowed there.
 */
import { isRecord } from '../../base/checks.ts';
import { isPreset } from '../../effects/effects.ts';
import { channelsOf } from '../../effects/motion/animation.ts';
import { isTextFont, textFonts } from '../../graphics/text/text-fonts.ts';
import type { Diagnostic } from '../../records/project.ts';
import { clipSchema, duck } from './clip-schema.ts';
import { AGENT_PRESETS } from './effect-presets.ts';
import { effectSchema } from './effect-schema.ts';
import { projectSchema } from './project-schema.ts';
import { color, type Schema } from './schema-blocks.ts';

/**
 * path runs from the root of the document with dots, array positions included, as in
 * layers.2.text.content. allowed is wording for a reader, not a schema.
 */
interface Refusal {
  path: string;
  value: unknown;
  allowed: string;
}

/**
 * layerId is set for what lies in a layer, or in a lane range that names its clip; other refusals
 * go without it.
 */
interface PlacedRefusal extends Refusal {
  layerId?: string;
}

export interface Suspicion {
  /** The id of the clip that the editor stopped at, if it said so. */
  suspect?: string | undefined;
  /** A document that the editor has taken: it makes do with what the schema refuses there. */
  accepted?: unknown;
}

/**
 * Gives null when the schema finds nothing new, which does not mean that the editor would take the
 * document.
 */
export function refusedValue(document: unknown, { suspect, accepted }: Suspicion = {}): Diagnostic | null {
  // Without an accepted document this set is empty, because refusedBySchema treats anything that
  // is not a record as a project without fields.
  const known = new Set(refusedBySchema(accepted).map(contentOf));
  const found = refusedBySchema(document).filter((refusal) => !known.has(contentOf(refusal)));
  // Prefers a refusal in the suspected clip and falls back to the first one found. Without a
  // suspect, undefined matches the refusals that have no layerId, so faults in the project's own
  // fields come before those in clips.
  const first = found.find(({ layerId }) => layerId === suspect) ?? found[0];
  if (!first) return null;
  const { path, value, allowed, layerId } = first;
  return {
    code: 'VALIDATION_ERROR',
    path,
    field: fieldOf(path),
    value,
    allowed,
    ...(layerId && { layerId }),
    message: 'Refused value',
  };
}

/** Without the place of its clip or track, which may have moved. */
const fieldOf = (path: string) => path.replace(/^\w+\.\d+\./, '');

/**
 * Serves as a key for comparing two documents. A refused size at layers.0.text.fontSize and the
 * same value at layers.3.text.fontSize give one key as long as the layer id is the same; a changed
 * value gives a new key and is reported again.
 */
const contentOf = ({ path, value, layerId }: PlacedRefusal) =>
  JSON.stringify([layerId, fieldOf(path), value]);

/**
 * Collects in a fixed order: project fields, then layers, then lane effects. refusedValue takes
 * the first match, so this order decides which fault is reported.
 */
function refusedBySchema(document: unknown): PlacedRefusal[] {
  // layers is taken out so that ofFields does not check it a second time without layer ids.
  const { layers, ...others } = isRecord(document) ? document : {};
  const { tracks } = others;
  const clip = clipSchema();
  const found: PlacedRefusal[] = ofFields(others, projectSchema());
  for (const [index, entry] of entriesOf(layers)) {
    // A layer without an id is named by its position counted from one: the entry at index 2
    // becomes layer-3.
    const layerId = typeof entry.id === 'string' ? entry.id : `layer-${index + 1}`;
    for (const refusal of ofFields(entry, clip, `layers.${index}`)) found.push({ ...refusal, layerId });
  }
  // The rest of each track has been checked with the project fields above. Only the effect of a
  // range is left, because the project schema accepts anything there.
  for (const [track, { effectTracks }] of entriesOf(tracks)) {
    for (const [lane, { effects }] of entriesOf(effectTracks)) {
      for (const [range, { clipId, effect }] of entriesOf(effects)) {
        const path = `tracks.${track}.effectTracks.${lane}.effects.${range}.effect`;
        const owner = typeof clipId === 'string' ? { layerId: clipId } : {};
        for (const refusal of refusals(effect, effectSchema, path)) found.push({ ...refusal, ...owner });
      }
    }
  }
  return found;
}

/**
 * Skips entries that are not records but keeps the original positions, so the paths still point at
 * the right place. Anything but an array gives an empty list.
 */
function entriesOf(list: unknown): [index: number, entry: Record<string, unknown>][] {
  if (!Array.isArray(list)) return [];
  return list.flatMap((entry: unknown, index) => (isRecord(entry) ? [[index, entry] as const] : [])) as [
    number,
    Record<string, unknown>,
  ][];
}

/**
 * Works from the outside in: alternatives first, then the value's own type and limits, then
 * missing fields, and only then what lies inside. Each stage returns at once when it finds a
 * fault, so an array that is too long is reported as a whole and its entries are not.
 */
function refusals(value: unknown, schema: Schema, path: string): Refusal[] {
  // The editor writes it, with more than agents are told of.
  if (schema === duck) return [];
  // One alternative without refusals is enough, for oneOf as well as anyOf. Otherwise the first
  // alternative whose outer type fits speaks for the value: { from: 3 } as a count does not fit
  // null but fits the record, so the answer is "an object with to". If none fits, the whole value
  // is refused.
  const choices = schema.oneOf ?? schema.anyOf;
  if (choices) {
    const found = choices.map((choice) => refusals(value, choice, path));
    if (found.some((list) => !list.length)) return [];
    // The form that was meant is refused further inside.
    return found[choices.findIndex((choice) => fits(value, choice))] ?? [refusal()];
  }
  if (!fits(value, schema)) return [refusal()];
  if (Array.isArray(value)) {
    return value.flatMap((entry, index) => refusals(entry, schema.items ?? {}, `${path}.${index}`));
  }
  if (!isRecord(value)) return [];
  const missing = [...missingFields(value, schema), ...missingPartners(value)];
  if (missing.length) return [{ path, value, allowed: `an object with ${missing.join(' and ')}` }];
  const found = ofFields(value, schema, path);
  // Keyframes are looked at only after the fields have passed, because ofKeyframes reads the time
  // of each key without checking its shape.
  return found.length || schema !== effectSchema ? found : ofKeyframes(value, path);

  function refusal(): Refusal {
    return { path, value, allowed: allowedValues(schema) };
  }
}

/**
 * Without an owner the fields belong to the project, and their paths start with the bare name.
 * Unknown fields pass unless the schema is closed; then the value reported is the field's name,
 * since the name is what is wrong. A field set to undefined counts as absent.
 */
function ofFields(value: Record<string, unknown>, schema: Schema, owner?: string): Refusal[] {
  return Object.entries(value).flatMap(([field, inner]) => {
    const path = owner === undefined ? field : `${owner}.${field}`;
    // hasOwn keeps a field named toString or constructor from finding something on the prototype
    // and being taken for a schema.
    const own = schema.properties && Object.hasOwn(schema.properties, field) && schema.properties[field];
    if (own) return inner === undefined ? [] : refusals(inner, own, path);
    if (schema.additionalProperties !== false) return [];
    const allowed = Object.keys(schema.properties ?? {}).join(' | ');
    return [{ path, value: field, allowed: `one of the fields ${allowed}` }];
  });
}

/**
 * A rule applies when its condition gives no refusals, and the path is left empty because only
 * their number matters. The fields of its then part are collected in the same way: a fill { type:
 * "image" } meets the first rule and lacks src. Here null counts as present.
 */
function missingFields(value: Record<string, unknown>, { required = [], allOf = [] }: Schema): string[] {
  const conditional = allOf.flatMap((rule) =>
    rule.if && !refusals(value, rule.if, '').length ? missingFields(value, rule.then ?? {}) : [],
  );
  return [...required.filter((field) => !Object.hasOwn(value, field)), ...conditional];
}

/** What belongs together: the schema says it only in its descriptions. */
function missingPartners(value: Record<string, unknown>): string[] {
  // With only gradientFrom set, both names are listed and the filter leaves gradientTo. With both
  // null or absent nothing is asked for. Unlike in missingFields, a partner that is null counts as
  // missing.
  const { shape, gradientFrom, gradientTo } = value;
  const partners = [
    ...(shape === 'polygon' ? ['points'] : []),
    ...(shape === 'rectangle' || shape === 'ellipse' ? ['x', 'y', 'width', 'height'] : []),
    ...(gradientFrom || gradientTo ? ['gradientFrom', 'gradientTo'] : []),
  ];
  return partners.filter((field) => value[field] == null);
}

/** Each preset has keyframes of its own, in the order of their times. */
function ofKeyframes({ preset, animation }: Record<string, unknown>, path: string): Refusal[] {
  if (!isPreset(preset) || !isRecord(animation)) return [];
  const channels: readonly string[] = channelsOf(preset);
  return Object.entries(animation).flatMap(([channel, keys]) => {
    const place = `${path}.animation.${channel}`;
    if (!channels.includes(channel)) {
      const own = channels.length ? `the keyframes of ${preset}: ${channels.join(' | ')}` : 'no keyframes';
      return [{ path: place, value: keys, allowed: own }];
    }
    const times = (keys as { time: number }[]).map(({ time }) => time);
    // Equal times are refused as well as falling ones. For 0, 1, 1 the result is index 2, and only
    // the first such key of a channel is reported.
    const late = times.findIndex((time, index) => index > 0 && time <= times[index - 1]!);
    if (late < 0) return [];
    return [{ path: `${place}.${late}.time`, value: times[late], allowed: `above ${times[late - 1]}` }];
  });
}

/**
 * Judges the value itself and not what it contains, so a record passes here whatever its fields.
 * The enum comes before the type, because a listed value needs no further test. NaN fails even
 * without limits, since each comparison with it is false.
 */
function fits(value: unknown, schema: Schema): boolean {
  const { type, minimum = -Infinity, maximum = Infinity, exclusiveMinimum = -Infinity } = schema;
  if (schema.enum) return schema.enum.includes(value as string) || isOtherwiseKnown(value, schema);
  if (schema.const !== undefined) return value === schema.const;
  if (type !== undefined && ![type].flat().some((name) => isOfType(value, name))) return false;
  if (typeof value === 'number') return value >= minimum && value <= maximum && value > exclusiveMinimum;
  if (typeof value === 'string') {
    const { minLength = 0, maxLength = Infinity, pattern = '' } = schema;
    return value.length >= minLength && value.length <= maxLength && new RegExp(pattern).test(value);
  }
  if (!Array.isArray(value)) return true;
  return value.length >= (schema.minItems ?? 0) && value.length <= (schema.maxItems ?? Infinity);
}

/** The editor also has presets that agents are not offered, and fonts that belong to the project. */
function isOtherwiseKnown(value: unknown, schema: Schema): boolean {
  // Compared by identity: the list in the schema has to be the AGENT_PRESETS array itself for the
  // wider set of presets to be accepted.
  if (schema.enum === AGENT_PRESETS) return isPreset(value);
  return schema.enum === textFonts && isTextFont(value);
}

/**
 * null, array and object need cases of their own because typeof calls all three "object". The
 * other names that reach the default, such as string and boolean, are the same in JSON Schema and
 * in typeof.
 */
function isOfType(value: unknown, type: string): boolean {
  switch (type) {
    case 'null':
      return value === null;
    case 'array':
      return Array.isArray(value);
    case 'object':
      return isRecord(value);
    case 'integer':
      return Number.isInteger(value);
    default:
      return typeof value === type;
  }
}

/** What a field takes, in a few words. */
export function allowedValues(schema: Schema): string {
  const { type, minimum, maximum, exclusiveMinimum, maxItems, maxLength } = schema;
  if (schema.enum === textFonts) return [...textFonts, 'the id of an imported font'].join(' | ');
  if (schema.enum) return schema.enum.join(' | ');
  const choices = schema.oneOf ?? schema.anyOf;
  if (choices) return choices.map(allowedValues).join(', or ');
  if (type === 'number' || type === 'integer') {
    // Limits of 0.25 and 8 give "number 0.25…8"; an exclusive minimum of 0 with a maximum of 10
    // gives "number above 0…10". A missing maximum leaves the end open, and with no limits the
    // type stands alone.
    const low = minimum ?? (exclusiveMinimum === undefined ? '' : `above ${exclusiveMinimum}`);
    return low === '' && maximum === undefined ? type : `${type} ${low}…${maximum ?? ''}`;
  }
  // The color pattern has to be tested before the general case, or the reader would get a regular
  // expression instead of an example of the form.
  if (schema.pattern === color.pattern) return '"#rrggbb"';
  if (schema.pattern) return `string matching ${schema.pattern}`;
  if (maxLength !== undefined) return `string of ${schema.minLength ?? 0}…${maxLength} characters`;
  if (type === 'array' && maxItems !== undefined) return `array of at most ${maxItems} entries`;
  return [type ?? 'any value'].flat().join(' or ');
}
