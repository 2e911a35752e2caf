/** Warnings about fields of operations that nothing reads: agents guess them, and what they meant doesn't happen. */
import { isRecord } from '../base/checks.ts';

/** What an operation can be about. The first of these that it names decides on its other fields. */
const SUBJECTS = ['scene', 'marker', 'project', 'clip', 'track', 'effect'] as const;
type Subject = (typeof SUBJECTS)[number];

const VALUE = ['value'];
const PLACE = ['before', 'after'];
const PAINT = [
  'fill',
  'fillEnabled',
  'fillOpacity',
  'stroke',
  'strokeEnabled',
  'strokeOpacity',
  'strokeWidth',
];

const FIELDS: Readonly<Record<string, Readonly<Partial<Record<Subject | 'none', readonly string[]>>>>> = {
  set: { scene: VALUE, marker: VALUE, project: VALUE, clip: VALUE, track: VALUE, effect: VALUE },
  effects: { clip: ['effects'] },
  add: { scene: [], marker: [], clip: PLACE, track: PLACE, effect: ['to'] },
  remove: { scene: [], marker: [], clip: ['cascade', 'ripple'], track: ['cascade'], effect: [] },
  move: { scene: ['by', 'to'], clip: ['by', 'to', 'toMarker', 'track'] },
  freeze: { clip: ['at', 'duration'] },
  'close-gap': { track: ['at'] },
  contour: { clip: ['id', 'name', 'style', 'threshold', 'tolerance', ...PAINT] },
  register: { scene: [] },
  store: { scene: [] },
  transform: { scene: VALUE },
  transition: { none: ['from', 'to', 'type', 'duration', 'clear'] },
  reframe: { none: ['width', 'height', 'from', 'to', 'cover'] },
  shift: { none: ['clips', 'tracks', 'x', 'y'] },
  'place-scene': { none: ['asset', 'at'] },
};

export function unusedFields(operation: Readonly<Record<string, unknown>>): string[] {
  const { op, ...fields } = operation;
  const own = Object.hasOwn(FIELDS, `${op}`) ? FIELDS[`${op}`]! : {};
  // What is added is a record; an id in its place says where it goes, or so the agent thinks.
  const isNamed = (key: Subject) => (op === 'add' ? isRecord(fields[key]) : fields[key] !== undefined);
  const subject = SUBJECTS.find((key) => own[key] && isNamed(key)) ?? 'none';
  const known = own[subject];
  if (!known) return [];
  const advice =
    op === 'add' && subject === 'clip'
      ? 'what a clip is given stands in "clip", such as "trackId", "timing" and "placement"'
      : 'vimbrel help patch lists them';
  return Object.keys(fields)
    .filter((key) => key !== subject && !known.includes(key))
    .map((key) => `field "${key}" of this operation (${op}) has no effect: ${advice}`);
}
