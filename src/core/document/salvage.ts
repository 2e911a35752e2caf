/**
 * Gets out of a damaged document whatever is sound. After a crash that is worth more than nothing: one clip whose file is
 * lost must not take all others along.
 */
import { isFiniteNumber, isNumberIn, isRecord } from '../base/checks.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { DEFAULT_CANVAS } from '../clips/canvas.ts';
import { growProject } from '../clips/time-span.ts';
import { t } from '../language/i18n.ts';
import type { Project } from '../records/project.ts';
import type { Fields } from './layer-record.ts';
import { replaceLostFonts } from './library.ts';
import { normalizeProject } from './project.ts';

export interface Salvaged {
  project: Project;
  /** What that was made of, in the form in which it was given. */
  document: Fields;
  /** The names of what is gone, or lacks something now. */
  damaged: string[];
}

type OpenedFields = Fields & { layers: unknown[] };
type Open = (document: OpenedFields) => Project;

/** What makes a record what it is. It is still worth having without any other field. */
const ESSENTIAL: ReadonlySet<string> = new Set([
  ...['id', 'name', 'src', 'video', 'dimensions', 'text', 'shape', 'lamp', 'focus', 'group', 'kind'],
  ...['start', 'end', 'time', 'clipId', 'effect', 'scene', 'scenePath', 'content', 'type'],
]);
/** Whether these are right depends on other records. A member of a group may start before 0. */
const LINKS: ReadonlySet<string> = new Set(['groupId', 'sceneId', 'sceneOverflow', 'timing']);
/** Output, scenes and clips are right or wrong only on a canvas and timeline, and tracks only beside their clips. */
const FIRST: readonly string[] = ['width', 'height', 'fps', 'durationInFrames'];
const LAST: readonly string[] = ['layers', 'tracks'];
/** What a clip or an effect may need beside the canvas. */
const NAMED: readonly string[] = ['fonts', 'luts'];
const rank = (key: string) => LAST.indexOf(key) - (FIRST.includes(key) ? 1 : 0);

/** What is left may be a project without clips. `open` makes a project of a document, or throws. */
export function salvageProject(value: unknown, open: Open = normalizeProject): Salvaged {
  const input = isRecord(value) ? value : {};
  const checked = (document: Fields): Project | null => {
    try {
      return open(document as OpenedFields);
    } catch {
      return null;
    }
  };
  const whole = checked(input);
  if (whole) return { project: whole, document: input, damaged: [] };
  let sound = emptyDocument(input, checked);
  const damaged: string[] = [];
  for (const key of Object.keys(input).toSorted((a, b) => rank(a) - rank(b))) {
    const part = input[key];
    const next = (kept: unknown) => ({ ...sound, [key]: kept });
    if (checked(next(part))) sound = next(part);
    else if (Array.isArray(part)) {
      // Without the other lists, which would be checked anew for each entry.
      const ground = { ...picked(sound, (name) => [...FIRST, ...NAMED].includes(name)), layers: [] };
      const isSound = (entry: unknown) => !!checked({ ...ground, [key]: [unlinked(entry)] });
      const alone = part.map((entry) => soundEntry(entry, isSound));
      const list = soundTogether(alone.filter(Boolean), (kept) => !!checked(next(kept)));
      damaged.push(...part.filter((entry) => !list.includes(entry)).map(nameOf));
      // It may be no list that belongs there.
      if (checked(next(list))) sound = next(list);
    } else damaged.push(key);
  }
  const project = checked(sound);
  if (!project) throw new Error(t('되살릴 수 있는 클립이 없습니다.'));
  replaceLostFonts({ ...project });
  return { project, document: sound, damaged };
}

const TOLD = 3;

/** Tells a person what isn't as it was. */
export function damageNote({ damaged }: Pick<Salvaged, 'damaged'>): string {
  const names = damaged.slice(0, TOLD).join(', ') + (damaged.length > TOLD ? ' …' : '');
  return t('온전히 되살리지 못한 항목 {0}개: {1}', damaged.length, names);
}

/** Long enough for all that the damaged one may hold. */
function emptyDocument({ fps, layers, scenes }: Fields, checked: (document: Fields) => unknown): Fields {
  const document = { layers: [], durationInFrames: 1, fps: DEFAULT_CANVAS.fps };
  if (isFiniteNumber(fps) && checked({ ...document, fps })) document.fps = fps;
  for (const entry of [layers, scenes].flat()) {
    if (!isRecord(entry)) continue;
    const { end } = isRecord(entry.timing) ? entry.timing : entry;
    if (isNumberIn(end, 0, MAX_SECONDS)) growProject(document, end);
  }
  return document;
}

function nameOf(entry: unknown): string {
  const { name, id } = isRecord(entry) ? entry : {};
  return [name, id, entry].find((text): text is string => typeof text === 'string' && text !== '') ?? '?';
}

function unlinked(entry: unknown): unknown {
  if (!isRecord(entry)) return entry;
  return picked(entry, (key) => !LINKS.has(key) || (key === 'timing' && !entry.groupId));
}

function picked(record: Fields, isWanted: (key: string) => boolean): Fields {
  return Object.fromEntries(Object.entries(record).filter(([key]) => isWanted(key)));
}

/** The entry with every field that passes, or null when not even its essence does. */
function soundEntry(entry: unknown, passes: (entry: unknown) => boolean): unknown {
  if (passes(entry)) return entry;
  if (!isRecord(entry)) return null;
  const mended = withoutWrongValue(entry, passes);
  if (mended) return mended;
  const essence = picked(entry, (key) => ESSENTIAL.has(key));
  const start = passes(essence) ? essence : withSoundPart(essence, passes);
  return start && withSoundFields(start, entry, passes);
}

/** A record within another one, of which defaults may be all that is left. */
function soundPart(part: Fields, passes: (part: unknown) => boolean): unknown {
  return soundEntry(part, passes) ?? (passes({}) ? withSoundFields({}, part, passes) : null);
}

function withSoundFields(start: Fields, entry: Fields, passes: (entry: unknown) => boolean): Fields {
  let sound = start;
  for (const [key, value] of Object.entries(entry)) {
    const next = (kept: unknown) => ({ ...sound, [key]: kept });
    if (passes(next(value))) sound = next(value);
    else if (Array.isArray(value)) {
      const parts = value.map((part) => soundEntry(part, (kept) => passes(next([kept])))).filter(Boolean);
      if (passes(next(parts))) sound = next(parts);
    }
  }
  return sound;
}

/** With what is sound of the one record in it that is wrong, such as a clip's text, or of two without the other one. */
function withSoundPart(essence: Fields, passes: (entry: unknown) => boolean): Fields | null {
  const names = Object.keys(essence).filter((key) => isRecord(essence[key]));
  for (const left of [undefined, ...names]) {
    const rest = picked(essence, (key) => key !== left);
    for (const key of names) {
      const next = (kept: unknown) => ({ ...rest, [key]: kept });
      const part = key !== left && soundPart(essence[key] as Fields, (kept) => passes(next(kept)));
      if (part) return next(part);
    }
  }
  return null;
}

type Part = Fields | readonly unknown[];

/** Without the one value in it that is wrong, at any depth, or what is wrong in one record. Null when there is more. */
function withoutWrongValue<P extends Part>(part: P, passes: (part: P) => boolean): P | null {
  const isList = Array.isArray(part);
  const places = Object.entries(part).filter(([key, value]) =>
    // An effect that names no clip would be its whole track's. Lists of numbers are long.
    isList ? isRecord(value) : key !== 'clipId',
  );
  // When a clip shows, and what others name it by, is the last to be doubted. Of a start and an end the start says more.
  const weight = (key: string) => (key === 'id' ? 2 : Number(LINKS.has(key)));
  for (const [key, value] of places.toReversed().toSorted(([a], [b]) => weight(a) - weight(b))) {
    const put = (kept: unknown) => (isList ? part.with(Number(key), kept) : { ...part, [key]: kept }) as P;
    const inner = isPart(value) && withoutWrongValue(value, (kept) => passes(put(kept)));
    if (inner) return put(inner);
    const rest = isList ? part.toSpliced(Number(key), 1) : picked(part as Fields, (name) => name !== key);
    if (!passes(rest as P)) continue;
    // More than one value in it is wrong, and the others are worth having.
    const sound = isRecord(value) && (isList ? soundEntry : soundPart)(value, (kept) => passes(put(kept)));
    return sound ? put(sound) : (rest as P);
  }
  return null;
}

const isPart = (value: unknown): value is Part => isRecord(value) || Array.isArray(value);

/** The entries that get along with each other. */
function soundTogether(entries: readonly unknown[], passes: (list: unknown[]) => boolean): unknown[] {
  const sound: unknown[] = [];
  const add = (part: readonly unknown[]) => {
    if (!part.length) return;
    if (passes([...sound, ...part])) sound.push(...part);
    else if (part.length > 1) {
      const half = part.length >> 1;
      add(part.slice(0, half));
      add(part.slice(half));
    } else {
      const mended = soundEntry(part[0], (entry) => passes([...sound, entry]));
      if (mended) sound.push(mended);
    }
  };
  add(entries);
  return sound;
}
