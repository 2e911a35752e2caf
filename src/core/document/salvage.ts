/**
 * Gets out of a damaged document whatever is sound. After a crash that is worth more than nothing: one clip whose file is
 * lost must not take all others along.
 */
import { isFiniteNumber, isId, isNumberIn, isRecord } from '../base/checks.ts';
import { MAX_SECONDS } from '../base/limits.ts';
import { listsBy } from '../base/lists-by.ts';
import { textStart } from '../base/text-start.ts';
import { DEFAULT_CANVAS } from '../clips/canvas.ts';
import { growProject } from '../clips/time-span.ts';
import { t } from '../language/i18n.ts';
import type { Project } from '../records/project.ts';
import { GROUP_SOURCE } from './group-model.ts';
import type { Fields } from './layer-record.ts';
import { replaceLostFonts } from './library.ts';
import { normalizeProject } from './project.ts';
import { fieldsOf, picked, soundEntry, soundTogether } from './sound-parts.ts';

export interface Salvaged {
  project: Project;
  /** What that was made of, in the form in which it was given. */
  document: Fields;
  /** The names of what is gone, or lacks something now. */
  damaged: string[];
}

type OpenedFields = Fields & { layers: unknown[] };
type Open = (document: OpenedFields) => Project;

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
      const entries = key === 'layers' ? withIds(part) : part;
      const alone = alongside(sound, key);
      const each = entries
        .map((entry) => soundEntry(entry, (kept) => !!checked(alone(kept))))
        .filter((entry) => entry !== null);
      const passes = (list: unknown[]) => !!checked(next(list));
      const list = key === 'layers' ? soundClips(each, passes) : soundTogether(each, passes);
      const unchanged = new Set(list);
      damaged.push(...part.filter((_, place) => !unchanged.has(entries[place])).map(nameOf));
      // It may be no list that belongs there.
      if (passes(list)) sound = next(list);
    } else damaged.push(key);
  }
  // It may tell how long it is in another way, or be as long as what it holds.
  const written = picked(sound, (key) => key === 'layers' || input[key] !== undefined);
  if (checked(written)) sound = written;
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
function emptyDocument(
  { fps, duration, layers, scenes }: Fields,
  checked: (document: Fields) => unknown,
): Fields {
  const document = { layers: [], durationInFrames: 1, fps: DEFAULT_CANVAS.fps };
  if (isFiniteNumber(fps) && checked({ ...document, fps })) document.fps = fps;
  for (const entry of [{ end: duration }, layers, scenes].flat()) {
    if (!isRecord(entry)) continue;
    const { end } = isRecord(entry.timing) ? entry.timing : entry;
    if (isNumberIn(end, 0, MAX_SECONDS)) growProject(document, end);
  }
  return document;
}

/** Captions that nobody has named are known by their words. */
function nameOf(entry: unknown): string {
  const { name, id, text } = fieldsOf(entry);
  const { content } = fieldsOf(text);
  const words = typeof content === 'string' && textStart(content.trim().split('\n')[0]!, 40);
  return (
    [name, words, id, entry].find((known): known is string => typeof known === 'string' && known !== '') ??
    '?'
  );
}

/**
 * The clips, each with an id of its own: what lies on a lane or in a group names it by that, also when clips before it are
 * gone.
 */
function withIds(clips: readonly unknown[]): unknown[] {
  const used = new Set(clips.map((clip) => isRecord(clip) && clip.id));
  const taken = new Set<unknown>();
  return clips.map((clip, place) => {
    if (!isRecord(clip)) return clip;
    let { id } = clip;
    if (!isId(id) || taken.has(id)) {
      id = `layer-${place + 1}`;
      while (used.has(id)) id += '-1';
      used.add(id);
    }
    taken.add(id);
    return id === clip.id ? clip : { ...clip, id };
  });
}

/**
 * Makes a document in which an entry is right or wrong as it is in the whole one, with as little else as that takes: long
 * ones aren't checked anew for each entry.
 */
function alongside(sound: Fields, key: string): (entry: unknown) => Fields {
  const ground = picked(sound, (name) => [...FIRST, ...NAMED].includes(name));
  if (key === 'layers') {
    return (clip) => {
      const { sceneId } = fieldsOf(clip);
      const scenes = recordsOf(sound.scenes).filter(({ id }) => id === sceneId);
      const own = isRecord(clip) && sceneId === undefined ? withoutScene(clip) : clip;
      return { ...ground, scenes, layers: withGroups([own]) };
    };
  }
  if (key !== 'tracks') return (entry) => ({ ...ground, layers: [], [key]: [entry] });
  const clips = new Map(recordsOf(withIds(sound.layers as unknown[])).map((clip) => [clip.id, clip]));
  return (track) => {
    const ranges = recordsOf(fieldsOf(track).effectTracks).flatMap(({ effects }) => recordsOf(effects));
    const ids = new Set(ranges.map(({ clipId }) => clipId));
    const layers = recordsOf(Array.from(ids, (id) => clips.get(id))).map(withoutScene);
    return { ...ground, layers: withGroups(layers, track), tracks: [track] };
  };
}

const recordsOf = (list: unknown): Fields[] => (Array.isArray(list) ? list.filter(isRecord) : []);

/** A clip that lies in a group may get its scene from that. */
const withoutScene = (clip: Fields) => picked(clip, (key) => key !== 'sceneId' && key !== 'sceneOverflow');

/** Clips behind the groups that they or their track name, in which nothing is wrong. */
function withGroups(clips: readonly unknown[], track?: unknown): unknown[] {
  const ids = new Set([...clips, track].map((entry) => fieldsOf(entry).groupId).filter(isId));
  for (const { id } of recordsOf(clips)) ids.delete(id as string);
  return [...Array.from(ids, (id) => ({ id, group: true, src: GROUP_SOURCE })), ...clips];
}

/** The clips that get along with each other. */
function soundClips(clips: readonly unknown[], passes: (list: unknown[]) => boolean): unknown[] {
  const whole = recordsOf(clips);
  const places = new Map(whole.map(({ id }, place) => [id, place]));
  const placeOf = (clip: unknown) => places.get(fieldsOf(clip).id) ?? 0;
  const inOrder = (list: readonly unknown[]) => list.toSorted((a, b) => placeOf(a) - placeOf(b));
  // Groups are tried before what lies in them, and one after the other the clips that share a track's room for effects.
  const groupsFirst = whole.toSorted((a, b) => Number(!!b.group) - Number(!!a.group));
  const tracks = listsBy(groupsFirst, ({ id, trackId = id }) => trackId);
  const tried = [...tracks.values()].flat();
  return inOrder(soundTogether(tried, (list) => passes(inOrder(list))));
}
