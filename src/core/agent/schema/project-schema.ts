/**
 * The schema of the short project form that agents write. It describes what the editor opens and decides nothing: lists
 * and limits come from the tables that the editor itself checks with.
 */
import { ORIGIN } from '../../base/origin.ts';
import { clipSchema } from './clip-schema.ts';
import { motionWindow, openRange } from './effect-schema.ts';
import {
  choice,
  color,
  described,
  flag,
  id,
  integer,
  list,
  number,
  record,
  type Schema,
  text,
} from './schema-blocks.ts';

/**
 * The schema does not compare start with end or one scene with another; only the description of
 * the list asks for scenes that do not overlap. Bounds may be left out, but once given they need
 * all four numbers.
 */
const scene: Schema = record(
  {
    id,
    name: text({ minLength: 1, maxLength: 120 }),
    start: number(0),
    end: number(0),
    color,
    assetId: id,
    bounds: record(
      { x: number(), y: number(), width: number(0), height: number(0) },
      { required: ['x', 'y', 'width', 'height'] },
    ),
  },
  { required: ['id', 'name', 'start', 'end'] },
);

/**
 * effect has only a description, so a validator accepts anything there; refused-values.ts checks
 * it separately against effectSchema. The undefined arguments skip both limits to reach the
 * description, so start and end may be any number. Null is refused for end, although the timing of
 * a clip allows it.
 */
const laneRange: Schema = record({
  id,
  clipId: id,
  start: number(undefined, undefined, 'Project seconds.'),
  end: number(undefined, undefined, 'Project seconds.'),
  enabled: flag('false disables the range: it does not render.'),
  effect: { description: '{preset, …fields}: vimbrel help effects <preset>.' },
  motion: motionWindow,
  open: openRange,
});

/**
 * Only the id is needed, so a lane may be written before it has any ranges.
 */
const lane: Schema = record(
  {
    id,
    name: text(),
    visible: flag('false hides the lane: none of its ranges render.'),
    effects: list(laneRange),
  },
  { required: ['id'] },
);

/**
 * The notes that begin with "Audio tracks" are advice to the reader: no rule ties gain, pan, solo
 * or role to kind, so a media track that carries them passes. Ids are not compared with those in
 * layers either.
 */
const track: Schema = record(
  {
    id,
    name: text(),
    groupId: described(
      id,
      'The owning group, also of an empty track. Leave it out for tracks of the main timeline.',
    ),
    kind: choice(['media', 'audio']),
    visible: flag('false hides a media track or mutes an audio track.'),
    gain: number(-40, 12, 'Audio tracks: dB.'),
    pan: number(-1, 1, 'Audio tracks: -1 left to 1 right.'),
    solo: flag('Audio tracks: while any track is soloed only soloed tracks are heard.'),
    role: choice(['voice', 'music', 'effects'], 'Audio tracks: what the track carries, used for ducking.'),
    effectTracks: list(lane, {
      description:
        'Effect lanes of a media track; each lane holds effect ranges for the track\'s clips. A lane with visible false, or a range with enabled false, does not render. Set the whole array with {"op":"set","track":ID,"value":{"effectTracks":[…]}}, keeping every lane and range, or edit one clip\'s ranges with the "effects" operation.',
    }),
  },
  { required: ['id'] },
);

/**
 * Makes the three keywords of the root mandatory while the document stays usable wherever a Schema
 * is expected, such as in the SCHEMA_PARTS lookups.
 */
interface SchemaDocument extends Schema {
  readonly $schema: string;
  readonly $id: string;
  readonly title: string;
}

/**
 * Builds a new document on each call. Only layers is required, with at least one entry, so { } and
 * { layers: [] } are both refused. The default values are annotations, as JSON Schema has them:
 * they tell a reader what applies and put nothing into a document. fps has a lower limit and no
 * upper one. refused-values.ts uses the same document for the fields around the layers, and calls
 * clipSchema itself for the layers.
 */
export const projectSchema = (): SchemaDocument => ({
  $schema: 'https://json-schema.org/draft/2020-12/schema',
  $id: `${ORIGIN}/project.schema.json`,
  title: 'VIMBREL agent project',
  description: `Short project an agent writes for the VIMBREL browser video editor. See ${ORIGIN}/agents.md`,
  type: 'object',
  required: ['layers'],
  properties: {
    name: text({ maxLength: 120 }),
    width: integer(64, 4096, { default: 1280 }),
    height: integer(64, 4096, { default: 720 }),
    fps: integer(1, undefined, { default: 30 }),
    duration: number(0, undefined, 'Seconds. By default the end of the last clip or effect.'),
    output: record({ start: number(0), end: number(0) }, { required: ['start', 'end'] }),
    master: record(
      { gain: number(-24, 24, 'dB.'), limiter: flag('', { default: true }) },
      {
        description: 'The whole-mix stage: gain in dB, then a peak limiter at -1 dBFS, on by default.',
      },
    ),
    scenes: list(scene, {
      description:
        'Non-overlapping named editing ranges in project seconds. Gaps are allowed; scenes do not clip rendering.',
    }),
    layers: list(clipSchema(), {
      minItems: 1,
      description:
        'The clips. An explicit tracks list decides stacking; otherwise tracks follow the first occurrence of each track id in layers.',
    }),
    tracks: list(track, {
      description:
        'Optional names, stacking order and audio mixer. This order wins over the order of layers; later tracks draw in front. Track ids not listed are appended in first-occurrence order.',
    }),
  },
});

/** What agents ask for most, by name. */
export const SCHEMA_PARTS = new Map<string, (project: Schema) => Schema | undefined>([
  ['project', (project) => project],
  ['clip', clip],
  ['effect', (project) => clip(project)?.properties?.effects?.items],
  ['text', (project) => clip(project)?.properties?.text],
  ['shape', (project) => clip(project)?.properties?.shape],
  ['placement', (project) => clip(project)?.properties?.placement],
  ['track', (project) => project.properties?.tracks?.items],
]);

/**
 * Has to stay a function declaration: SCHEMA_PARTS above uses the name while the module loads,
 * which works because declarations are hoisted. A const arrow in this place would throw on import.
 * The result is undefined when the project has no layers schema, and the callers pass that on
 * through their own optional chaining.
 */
function clip(project: Schema): Schema | undefined {
  return project.properties?.layers?.items;
}
