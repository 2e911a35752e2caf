/** Finding, naming and changing the records of a document that a patch names by id. */
import { isRecord, roundTo } from '../base/checks.ts';
import { clone, setOwn } from '../base/clone.ts';
import { derivedId } from '../base/ids.ts';
import { ID_FORM } from '../base/limits.ts';
import { clipTrackId } from '../clips/clips.ts';
import { automaticName } from '../clips/names.ts';
import { shownSize } from '../graphics/sprite.ts';
import { SOUND } from '../media/media-store.ts';
import type { EffectSegment, EffectTrack } from '../records/effects.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { AgentFailure } from './failure.ts';

/** One edit of a patch as an agent wrote it: each of its fields needs a check before it is used. */
export type Operation = Readonly<Record<string, unknown>> & { readonly op: string };

/** A patch may be a single operation. */
export const operationsIn = (patch: unknown): unknown[] => (Array.isArray(patch) ? patch : [patch]);

/** Applies one operation in place and says what it changed. */
export type Edit = (project: Project, operation: Operation) => string | string[];

/** An effect range as agents may write it, in seconds from its clip's start. */
export type WrittenRange = Partial<EffectSegment> & { at?: unknown; duration?: unknown };

export function fail(reason: string, details?: Readonly<Record<string, unknown>>): never {
  throw new AgentFailure(reason, undefined, details);
}

const notFound = { reason: 'NOT_FOUND' };

/** A number as change lines show it. */
export const shown = (value: number) => String(roundTo(value, 1e6));

export function findClip(project: Project, id: unknown): Layer {
  if (id === undefined) fail('this operation needs "clip": the id of a clip');
  return project.layers.find((clip) => clip.id === id) ?? fail(`no clip ${JSON.stringify(id)}`, notFound);
}

/**
 * The document's tracks, back to front, after those are written out that so far only clips name: else nothing could
 * be put in front of them.
 */
export function listedTracks(project: Project): Track[] {
  project.tracks ??= [];
  const listed = new Set(project.tracks.map((track) => track.id));
  for (const clip of project.layers) {
    const id = clipTrackId(clip);
    if (listed.has(id)) continue;
    listed.add(id);
    // The editor names it when it opens the document.
    project.tracks.push({ id, ...(clip.groupId && { groupId: clip.groupId }) } as Track);
  }
  return project.tracks;
}

export function findTrack(project: Project, id: unknown): Track {
  if (id === undefined) fail('this operation needs "track": the id of a track');
  const tracks = listedTracks(project);
  const found = tracks.find((track) => track.id === id);
  if (found) return found;
  const ids = tracks.map((track) => track.id);
  const reason = `no track ${JSON.stringify(id)}; tracks (back to front): ${ids.join(', ')}`;
  return fail(reason, { ...notFound, tracks: ids });
}

/** Puts a new track behind or in front of the one that the fields name, else in front of all. */
export function insertTrack(
  project: Project,
  track: Track,
  { before, after }: Record<string, unknown>,
): void {
  const tracks = listedTracks(project);
  if (before !== undefined) tracks.splice(tracks.indexOf(findTrack(project, before)), 0, track);
  else if (after !== undefined) tracks.splice(tracks.indexOf(findTrack(project, after)) + 1, 0, track);
  else tracks.push(track);
}

type Lists = Pick<Project, 'layers' | 'tracks'>;

export function lanes(project: Lists): EffectTrack[] {
  const all = (project.tracks ?? []).flatMap((track) => track.effectTracks ?? []);
  for (const lane of all) lane.effects ??= [];
  return all;
}

/** Every list that holds effect ranges: first those of clips, then those of lanes. */
function rangeLists(project: Lists): EffectSegment[][] {
  return [
    ...project.layers.flatMap((clip) => (clip.effects ? [clip.effects] : [])),
    ...lanes(project).map((lane) => lane.effects),
  ];
}

export function findRange(project: Project, id: unknown): { range: EffectSegment; list: EffectSegment[] } {
  const found = rangeLists(project).flatMap((list) =>
    list.filter((other) => idOf(other) === id).map((range) => ({ range, list })),
  );
  if (found.length > 1) {
    fail(
      `${found.length} effects have the id ${JSON.stringify(id)}: write those of one clip anew with {"op":"effects","clip":ID,"effects":[...]}`,
    );
  }
  return found[0] ?? fail(`no effect ${JSON.stringify(id)}`, notFound);
}

/** The id of a record from outside, which may be anything. */
const idOf = (record: unknown) => (isRecord(record) ? (record.id ?? undefined) : undefined);

function usedIds(project: Project): Set<unknown> {
  const records: unknown[] = [project.layers, project.tracks ?? [], ...rangeLists(project)].flat();
  return new Set(records.map(idOf));
}

/** An id made of a name, different from those of all clips, listed tracks and effect ranges. */
export function freshId(project: Project, base: string): string {
  const stem = base.replace(/[^a-zA-Z0-9_-]/g, '-').slice(0, 70) || 'item';
  const used = usedIds(project);
  let id = stem;
  for (let number = 2; used.has(id); number++) id = `${stem}-${number}`;
  return id;
}

/** The id that an operation gives to something new, or one made of `base`. */
export function newId(project: Project, given: unknown, base: unknown, kind: 'clip' | 'track'): string {
  if (typeof base !== 'string') fail(`a ${kind}'s name is a string`);
  const id = given ?? freshId(project, base);
  if (typeof id !== 'string' || !ID_FORM.test(id)) fail(`invalid ${kind} id`);
  assertUnused(project, id);
  return id;
}

export function assertUnused(project: Project, id: unknown): void {
  if (usedIds(project).has(id)) fail(`id already used: ${id}`);
}

/** The rule of every `set`: objects merge, null removes a field, everything else replaces it. */
export function merge(target: object, value: Readonly<Record<string, unknown>>): void {
  for (const [key, next] of Object.entries(value)) {
    const old = Object.hasOwn(target, key) ? Reflect.get(target, key) : undefined;
    if (next === null) Reflect.deleteProperty(target, key);
    else if (isRecord(old) && isRecord(next)) merge(old, next);
    else setOwn(target, key, clone(next));
  }
}

/**
 * Gives clips, and the effect ranges that lie on them, the ids under which the editor shows them: stored documents
 * may leave them out. Changes the document in place.
 */
export function withEffectIds<T extends Partial<Project>>(project: T): T {
  const { layers = [], tracks } = project;
  for (const [index, clip] of layers.entries()) clip.id ??= `layer-${index + 1}`;
  const taken = new Set<unknown>(rangeLists({ layers, tracks }).flatMap((list) => list.map(idOf)));
  for (const clip of layers) {
    for (const [index, range] of (clip.effects ?? []).entries()) {
      if (!isRecord(range) || idOf(range) !== undefined) continue;
      let id = derivedId(clip.id, `-fx-${index + 1}`);
      if (taken.has(id)) id = `${clip.id}-${id}`;
      while (taken.has(id)) id += '-1';
      taken.add(id);
      (range as EffectSegment).id = id;
    }
  }
  return project;
}

/** The library knows the name and size of its files. */
export function takeFromLibrary({ assets }: Project, clip: Partial<Layer>): void {
  const { src: source } = clip;
  if (typeof source !== 'string') return;
  const asset = assets?.find(({ src }) => src === source);
  if (!asset) {
    // An entry for a film's sound comes once the editor has loaded the film.
    const film = assets?.find(({ src }) => src + SOUND === source);
    if (film?.name && !clip.name) Object.assign(clip, automaticName('audioFrom', film.name));
    return;
  }
  const { name, dimensions } = asset;
  if (!clip.name && name) clip.name = name;
  if (!clip.dimensions && dimensions) clip.dimensions = shownSize(dimensions, clip.sprite);
}
