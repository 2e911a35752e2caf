/** Warnings about fields that an agent guessed: the editor takes them and does nothing with them. */
import { isRecord } from '../base/checks.ts';
import { clipTrackId } from '../clips/clips.ts';
import { soundId } from '../edits/split-sound.ts';
import { normalizeEffect } from '../effects/effects.ts';
import type { StoredProject } from '../files/package.ts';
import { normalizeShape } from '../graphics/shape/shapes.ts';
import { normalizeText } from '../graphics/text/text.ts';
import type { TimeRange } from '../records/effects.ts';
import type { Layer, Placement, Project, Track, VideoSettings } from '../records/project.ts';
import type { AgentRange } from './agent-form.ts';
import { unusedFields } from './operation-fields.ts';
import { operationsIn } from './patch-records.ts';
import { soundFor } from './patch-sounds.ts';
import { clipSchema } from './schema/clip-schema.ts';
import { effectSchema } from './schema/effect-schema.ts';
import { shapeSchema, textSchema } from './schema/graphic-schema.ts';
import type { Schema } from './schema/schema-blocks.ts';

/**
 * `satisfies` holds the list to the keys of `Layer`: a key that is absent here, or one too many,
 * doesn't compile. `notes` and `rect` are named beside them because a written clip may carry them
 * as well. A new field of a clip has to be entered here, or `clipFields` warns about it.
 */
const CLIP_FIELDS = {
  id: true,
  name: true,
  nameCustom: true,
  autoName: true,
  sceneId: true,
  sceneOverflow: true,
  assetId: true,
  src: true,
  originalSrc: true,
  trackId: true,
  partOf: true,
  groupId: true,
  timing: true,
  placement: true,
  effects: true,
  trimmedEffects: true,
  effect: true,
  text: true,
  motion: true,
  shape: true,
  video: true,
  dimensions: true,
  visible: true,
  group: true,
  frame: true,
  focus: true,
  lamp: true,
  light: true,
  corners: true,
  shadow: true,
  blend: true,
  mask: true,
  brushMask: true,
  sprite: true,
  transitionIn: true,
  alphaSelection: true,
  followContour: true,
  groupOrigin: true,
  groupSpeed: true,
  groupTrimmed: true,
  audioMuted: true,
  poster: true,
  notes: true,
  rect: true,
} satisfies Record<keyof Layer | 'notes' | 'rect', true>;

const PLACEMENT_FIELDS = {
  x: true,
  y: true,
  scale: true,
  scaleX: true,
  scaleY: true,
  rotation: true,
  flipX: true,
  flipY: true,
  keepAspect: true,
} satisfies Record<keyof Placement, true>;

const PROJECT_FIELDS = {
  version: true,
  width: true,
  height: true,
  fps: true,
  layers: true,
  scenes: true,
  output: true,
  master: true,
  assets: true,
  assetFolders: true,
  fonts: true,
  luts: true,
  markers: true,
  tracks: true,
  selectedEffectTrackId: true,
  selectedTrackId: true,
  selectedLayerId: true,
  durationInFrames: true,
  transparent: true,
  name: true,
} satisfies Record<keyof Project, true>;

const TRACK_FIELDS = {
  id: true,
  name: true,
  nameCustom: true,
  autoName: true,
  groupId: true,
  kind: true,
  visible: true,
  gain: true,
  pan: true,
  solo: true,
  role: true,
  effectTracks: true,
} satisfies Record<keyof Track, true>;

const TIMING_FIELDS = { start: true, end: true, preRoll: true } satisfies Record<keyof TimeRange, true>;

/**
 * Both ways to write a range's times are known: `at` and `duration` from the clip's start, and
 * `start` and `end`.
 */
const RANGE_FIELDS = {
  id: true,
  clipId: true,
  at: true,
  duration: true,
  start: true,
  end: true,
  preRoll: true,
  effect: true,
  enabled: true,
  motion: true,
  open: true,
} satisfies Record<keyof AgentRange, true>;

/**
 * No `satisfies` ties this list to a type, so the compiler doesn't notice when it falls behind:
 * keep it in step by hand.
 */
const RECT_FIELDS = { x: true, y: true, width: true, height: true, fill: true, opacity: true, radius: true };

/**
 * This list decides what is warned about, but the warning names the fields of the clip schema. A
 * field that stands here and not in the schema is thus accepted without being offered.
 */
const VIDEO_FIELDS = {
  duration: true,
  fps: true,
  start: true,
  end: true,
  speed: true,
  loop: true,
  muted: true,
  silenced: true,
  volume: true,
  hasAudio: true,
  alpha: true,
  oneShot: true,
  reverse: true,
  freeze: true,
  fadeIn: true,
  fadeOut: true,
  fadeFrom: true,
  fadeTo: true,
  volumeKeys: true,
  pitchKeys: true,
  duck: true,
  pan: true,
  pitch: true,
  former: true,
} satisfies Record<keyof VideoSettings, true>;

/** Records of a clip whose fields the schema has in full. */
const LOOKS = ['lamp', 'mask', 'shadow'] as const;

type Fields = Readonly<Record<string, unknown>>;

/** Of what the operations of a patch write. */
export function unknownFields(project: StoredProject, operations: unknown): string[] {
  // Fields that a stored clip already carries pass without a warning, on whichever clip the patch
  // writes them. If one clip holds "tag", a patch may set "tag" on another. Only the clip's own
  // keys count, not those inside its records.
  const inUse = new Set((project.layers ?? []).flatMap(Object.keys));
  return operationsIn(operations).flatMap((operation, index) => {
    if (!isRecord(operation)) return [];
    const { op, clip, effects, value } = operation;
    const isSet = op === 'set' && isRecord(value);
    // An `add` holds the new record under its target's name, while a `set` holds an id there and
    // the fields in `value`. For {"op":"set","clip":"a","value":{"blur":1}} this gives `value` for
    // 'clip' and undefined for 'track'. Other operations give undefined, which the checks below
    // take as nothing to warn about.
    const writtenTo = (target: 'clip' | 'track' | 'effect') =>
      op === 'add' ? operation[target] : isSet && operation[target] !== undefined ? value : undefined;
    const written = writtenTo('clip');
    // `flat` lets a single range and the list of an `effects` operation take the same way through
    // `rangeFields`.
    const found = [
      ...unusedFields(operation),
      ...(isSet && operation.project === true ? projectFields(project, value) : []),
      ...unlisted(writtenTo('track'), TRACK_FIELDS).map((key) => unused('track', key, TRACK_FIELDS)),
      ...(isRecord(written) ? clipFields(written, inUse) : []),
      ...[writtenTo('effect'), effects].flat().flatMap(rangeFields),
      ...(isSet && isRecord(value.video) ? soundFields(project, value.video, clip) : []),
    ];
    // Counted from 0 over all entries, also those that aren't records, so the number stays the
    // entry's place in the list.
    return found.map((warning) => `op ${index}: ${warning}`);
  });
}

/** Of a whole document that an agent wrote. */
export function unknownDocumentFields({ layers = [] }: StoredProject): string[] {
  // No fields in use are passed on here: the document itself is what is being checked, and its own
  // keys would excuse every mistake. A clip without an id is named by its place, counted from 1.
  return layers.flatMap((clip, index) =>
    clipFields({ ...clip }).map((warning) => `clip ${clip.id ?? index + 1}: ${warning}`),
  );
}

function projectFields(project: StoredProject, value: Fields): string[] {
  // What the document already holds at its top counts as known. A `duration` therefore gets past
  // this filter only where the document has none yet.
  return unlisted(value, { ...PROJECT_FIELDS, ...project }).flatMap((key) => {
    if (key !== 'duration') {
      const instead = /^background/.test(key) ? `: ${backdrop(project, value[key])}` : '';
      return `project field "${key}" is not used by the editor and will have no effect${instead}`;
    }
    // Only a document without a length in frames goes by seconds.
    return project.durationInFrames === undefined
      ? []
      : 'the length of a project is its "durationInFrames"; what is exported is its "output"';
  });
}

/** A canvas has no colour of its own. */
function backdrop({ width, height, layers: [clip] = [], tracks }: StoredProject, color: unknown): string {
  const rect = { x: 0, y: 0, width, height, fill: typeof color === 'string' ? color : '#000000' };
  // Tracks run from back to front, so before the first one is behind everything. Without tracks,
  // the track of the first clip serves. In an empty document this is undefined, and
  // `JSON.stringify` leaves `before` out of the example.
  const before = tracks?.[0]?.id ?? (clip && clipTrackId(clip));
  const add = { op: 'add', clip: { id: 'backdrop', rect }, before };
  return `add a rectangle behind everything (${JSON.stringify(add)})`;
}

function clipFields(clip: Fields, inUse: ReadonlySet<string> = new Set()): string[] {
  const { placement, timing, video, text, shape, rect, effects } = clip;
  const fields = Object.keys(clip).filter((key) => !Object.hasOwn(CLIP_FIELDS, key) && !inUse.has(key));
  // Three kinds of check follow. Placement, rect, timing and video go by the lists above. Text and
  // shape go by the schema and then by the editor's own normalizing, which gets a content or a
  // type beside the field so that it has a whole record to work on. The looks go by the schema
  // alone, and one that is null is skipped.
  return [
    ...fields.map(
      (key) => `clip field "${key}" is not used by the editor and will have no effect${rightPlace(key)}`,
    ),
    ...unlisted(placement, PLACEMENT_FIELDS).map(
      (key) =>
        `placement.${key} is not a placement field (${Object.keys(PLACEMENT_FIELDS).join(', ')}); drawing order comes from the track order`,
    ),
    ...unlisted(rect, RECT_FIELDS).map(
      (key) => `rect field "${key}" is not used by the editor (${Object.keys(RECT_FIELDS).join(', ')})`,
    ),
    ...unlisted(timing, TIMING_FIELDS).map((key) => unused('timing', key, TIMING_FIELDS)),
    ...unlisted(video, VIDEO_FIELDS).map((key) =>
      unused('video', key, clipSchema().properties!.video!.properties!),
    ),
    ...unread(text, textSchema(), (field) => normalizeText({ content: 'A', ...field })).map((key) =>
      unused('text', key, textSchema().properties!),
    ),
    ...unread(shape, shapeSchema(), (field) => normalizeShape({ type: 'star', ...field })).map((key) =>
      unused('shape', key, shapeSchema().properties!),
    ),
    ...LOOKS.filter((look) => clip[look]).flatMap((look) =>
      unlisted(clip[look], clipSchema().properties![look]!.properties!).map((key) =>
        unused(look, key, clipSchema().properties![look]!.properties!),
      ),
    ),
    ...(Array.isArray(effects) ? effects.flatMap(rangeFields) : []),
  ];
}

/** For a field that stands in one of the clip's records. */
function rightPlace(key: string): string {
  // The order decides, as the first match wins: `start` and `duration` are fields of a video too,
  // but on a clip they are taken for its timing. `duration` and `position` are added as likely
  // guesses, though neither is a field of the record that is suggested.
  const places: [example: string, fields: object][] = [
    ['"timing":{"start":0,"end":2}', { ...TIMING_FIELDS, duration: true }],
    ['"placement":{"x":0,"y":0,"scale":1}', { ...PLACEMENT_FIELDS, position: true }],
    [
      'an effect {"preset":"shapeStyle","shapeFillOpacityFrom":0.5,"shapeFillOpacityTo":0.5}',
      { opacity: true },
    ],
    ['"video":{"volume":1,"speed":1}', VIDEO_FIELDS],
    ['"text":{"content":"Hello","fontSize":64}', textSchema().properties!],
  ];
  const place = places.find(([, fields]) => Object.hasOwn(fields, key));
  return place ? `: write ${place[0]}` : '';
}

function rangeFields(range: unknown): string[] {
  const effect = isRecord(range) ? range.effect : undefined;
  // The preset goes along with each field that is tested, since what is kept may depend on it, and
  // it names the help page in the warning. Without a usable one, 'none' takes its place.
  const preset = isRecord(effect) && typeof effect.preset === 'string' ? effect.preset : 'none';
  const misplaced = unlisted(range, RANGE_FIELDS).map(
    (key) =>
      `effect range field "${key}" is not used by the editor: settings belong in its "effect" ({"at":0,"duration":1,"effect":{"preset":"zoom"}})`,
  );
  const unknown = unread(effect, effectSchema, (field) => normalizeEffect({ preset, ...field })).map(
    (key) =>
      `effect field "${key}" is not used by the editor (vimbrel help effects ${preset} lists its fields)`,
  );
  return [...misplaced, ...unknown];
}

/** The schema of a clip is long: who only seeks a name gets the names. */
const unused = (owner: string, key: string, known: object) =>
  `${owner} field "${key}" is not used by the editor. There are ${Object.keys(known).join(', ')}`;

/**
 * Anything but a record gives no warnings, so callers pass on absent values unchecked.
 * `Object.hasOwn` keeps a field called "constructor" from counting as known through the prototype.
 */
function unlisted(record: unknown, known: object): string[] {
  return isRecord(record) ? Object.keys(record).filter((key) => !Object.hasOwn(known, key)) : [];
}

/** Fields that the schema doesn't know and the editor's own check drops. */
function unread(record: unknown, schema: Schema, normalize: (field: object) => object): string[] {
  if (!isRecord(record)) return [];
  // Each field is normalized by itself, so that one that is refused doesn't hide the others. A
  // field counts as unread when the result no longer has its key; a changed value is no reason to
  // warn.
  return unlisted(record, schema.properties ?? {}).filter((key) => {
    try {
      return !Object.hasOwn(normalize({ [key]: record[key] }), key);
    } catch {
      // It has been read, and refused: the check of the document says why.
      return false;
    }
  });
}

const HEARD = ['volume', 'fadeIn', 'fadeOut', 'volumeKeys', 'pan', 'pitch', 'pitchKeys', 'muted'];

/** Of a film whose sound is a clip of its own. */
function soundFields({ layers = [] }: StoredProject, video: Fields, id: unknown): string[] {
  const heard = Object.keys(video).filter((key) => HEARD.includes(key));
  const film = layers.find((clip) => clip.id === id);
  // The id that `soundId` derives is tried first, and works even when the film itself isn't found.
  // `soundFor` needs the film's record, so it is asked only when there is one.
  const sound = layers.find((clip) => clip.id === soundId(`${id}`)) ?? (film && soundFor({ layers }, film));
  // A film without a sound clip keeps its own sound, so these fields are right where they are.
  if (!heard.length || !sound) return [];
  return [`clip ${id} has no sound of its own: set video.${heard.join(', ')} on clip ${sound.id}`];
}
