/**
 * The first look at a document from outside: whether lists are lists and records records. Everything that walks a
 * document relies on it. What the records say is checked later.
 */
import { isRecord } from '../base/checks.ts';

interface Kind {
  /** As an error says it. */
  name: string;
  fits(value: unknown): boolean;
  fields?: Readonly<Record<string, Kind>>;
  entries?: Kind;
}

export interface KindProblem {
  /** Dotted keys and list indexes. */
  path: string;
  allowed: string;
}

const text: Kind = { name: 'a string', fits: (value) => typeof value === 'string' };
const record = (fields: Kind['fields'] = {}): Kind => ({ name: 'an object', fits: isRecord, fields });
const list = (entries?: Kind): Kind => ({
  name: 'an array',
  fits: Array.isArray,
  ...(entries && { entries }),
});
/** Null stands for a field that isn't there. */
const orNull = (kind: Kind): Kind => ({ ...kind, fits: (value) => value === null || kind.fits(value) });

const name = orNull(text);
const range = record({
  id: name,
  clipId: name,
  effect: {
    name: 'a preset name or an object',
    fits: (value) => typeof value === 'string' || isRecord(value),
    fields: { preset: orNull(text) },
  },
});
const painted = { fills: orNull(list(record({ src: orNull(text) }))) };

const clip = record({
  id: name,
  trackId: name,
  groupId: name,
  src: text,
  originalSrc: text,
  timing: record(),
  placement: orNull(record()),
  video: orNull(record()),
  dimensions: orNull(record()),
  text: record({ content: orNull(text), ...painted }),
  shape: record({ paint: orNull(record(painted)) }),
  effects: list(range),
});

const track = record({ id: name, effectTracks: list(record({ id: name, effects: list(range) })) });
const file = record({ id: name, src: orNull(text), originalSrc: orNull(text) });

const project = record({
  ...{ layers: list(clip), tracks: list(track), assets: list(file), fonts: list(file) },
  ...{ markers: orNull(list(record())), luts: orNull(list(record())), assetFolders: orNull(list()) },
});

/** What has the wrong kind in a document, or in a part of one. A field that isn't there is no problem. */
export function kindProblems(document: unknown): KindProblem[] {
  const problems: KindProblem[] = [];
  inspect(document, project, (place, { name }) => problems.push({ path: place.join('.'), allowed: name }));
  return problems;
}

type Place = readonly (string | number)[];

/** Long patches look at the whole document after each operation, so places are put together for problems alone. */
function inspect(value: unknown, kind: Kind, report: (place: Place, kind: Kind) => void): void {
  if (!kind.fits(value)) {
    report([], kind);
    return;
  }
  if (Array.isArray(value)) {
    const { entries } = kind;
    if (!entries) return;
    for (const [index, entry] of value.entries()) {
      inspect(entry, entries, (place, wrong) => report([index, ...place], wrong));
    }
    return;
  }
  if (!isRecord(value)) return;
  for (const field in kind.fields) {
    if (!Object.hasOwn(value, field) || value[field] === undefined) continue;
    inspect(value[field], kind.fields[field]!, (place, wrong) => report([field, ...place], wrong));
  }
}
