/**
 * Once cuts and times are shared, what still differs are values that one can change without the other. `joinProject` joins them, which knows
 * nothing of films.
 */
import { isRecord } from '../base/checks.ts';
import { definedOnly, setOwn } from '../base/clone.ts';
import { entities, joinProject, type Merged, ORDER, projectEqual } from '../document/project-merge.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import type { HeldRange } from './clip-ranges.ts';
import { byId, clipsById, type Sides, wholeCopy } from './sides.ts';

/** Clips hold their effects here. `groups` are the new ones that all copies have got. */
export function joinValues(sides: Sides, groups: ReadonlySet<string>): Merged<Project> {
  const settled = settledClips(sides);
  const [b, l, r] = sides.map((side) => packed(side, settled)) as [Project, Project, Project];
  const merged = joinProject(withBegun(withListedTracks(b, l, r), l, r) as Project, l, r);
  const project = unpacked(wholeCopy(merged.project), sides, settled);
  // The library shows its files by their names, or as they came.
  const isOrder = ([list, id]: readonly string[]) =>
    id === ORDER && (isOrdered(project, list!, sides, groups) || list === 'assets');
  return { project, conflicts: merged.conflicts.filter(({ path }) => !isOrder(path)) };
}

/** Whether no two sides have to be joined, since one of them has it all. */
export const areOneSided = (base: unknown, local: unknown, remote: unknown): boolean =>
  withAll(base, local, remote) !== undefined;

/** The side that has all that was changed, if one does. */
function withAll<T>(base: T, local: T, remote: T): { value: T } | undefined {
  if (projectEqual(local, remote) || projectEqual(base, remote)) return { value: local };
  return projectEqual(base, local) ? { value: remote } : undefined;
}

/** What holds the time of an effect is one value, and so is the frame of a group. The lane of an effect is nobody's wish. */
type PackedRange = Omit<HeldRange, 'start' | 'end' | 'lane' | 'own'> & { when: [Partial<HeldRange>] };

/** The clips of which one side has all that was changed, as that side has them. Most of a long film is so, and needn't be joined. */
function settledClips([base, local, remote]: Sides): Map<string, Layer> {
  const [before, theirs] = clipsById([base, remote]);
  const settled = new Map<string, Layer>();
  for (const clip of local.layers) {
    const found = withAll(before.get(clip.id), clip, theirs.get(clip.id));
    if (found?.value) settled.set(clip.id, found.value);
  }
  return settled;
}

function packed(project: Project, settled: ReadonlyMap<string, Layer>): Project {
  const layers = project.layers.map((clip) => {
    const known = settled.get(clip.id);
    if (known) return known;
    const held = (clip.effects ?? []) as HeldRange[];
    const effects = held.map(({ start, end, preRoll, motion, lane: _, own: __, ...range }): PackedRange => {
      const when = { start, end, ...(preRoll && { preRoll }), ...(motion && { motion }) };
      return { ...range, when: [when] };
    });
    const { frame } = clip;
    return { ...clip, effects, ...(frame && { frame: [frame] }) } as unknown as Layer;
  });
  return { ...project, layers };
}

function unpacked(project: Project, sides: Sides, settled: ReadonlyMap<string, Layer>): Project {
  const [before, mine, theirs] = clipsById(sides);
  for (const clip of project.layers) {
    if (settled.has(clip.id)) continue;
    if (clip.frame) clip.frame = (clip.frame as unknown as [Layer['frame']])[0];
    if (!clip.effects) continue;
    const [b, l, r] = [before, mine, theirs].map((known) => byId(known.get(clip.id)?.effects as HeldRange[]));
    clip.effects = (clip.effects as unknown as PackedRange[]).map((range) => {
      const [old, own, other] = [b, l, r].map((ranges) => ranges!.get(range.id));
      const isMoved = other && own && old && other.lane !== old.lane && own.lane === old.lane;
      return unpackedRange(range, (isMoved ? other : own) ?? other!);
    });
  }
  return project;
}

function unpackedRange(range: PackedRange, { lane, own }: HeldRange): HeldRange {
  const { id, when, effect, enabled, ...rest } = range;
  const { start, end, preRoll, motion } = when[0];
  return definedOnly({ id, start, end, preRoll, effect, enabled, motion, ...rest, lane, own }) as HeldRange;
}

/**
 * Orders a list in which both sides have put new records where no order suits all. Only when both also changed the order of what was
 * there, somebody has to choose. `groups` are the new ones that all copies have got.
 */
function isOrdered(project: Project, list: string, sides: Sides, groups: ReadonlySet<string>): boolean {
  const records = Reflect.get(project, list) as { id: string }[];
  const [base, local, remote] = sides.map((side) =>
    ((Reflect.get(side, list) ?? []) as { id: string }[]).map(({ id }) => id),
  );
  // Programs put the track of a film's sound in places of their own, where it covers nothing. New groups were in no order before.
  const isLoose = (record: { id: string }) =>
    groups.has(record.id) || Reflect.get(record, 'kind') === 'audio';
  const loose = new Set(records.filter(isLoose).map(({ id }) => id));
  const isKept = (order: readonly string[]) => {
    const there = new Set(order);
    const old = base!.filter((id) => there.has(id) && !loose.has(id));
    const known = new Set(old);
    return projectEqual(
      old,
      order.filter((id) => known.has(id)),
    );
  };
  const [host, guest] = isKept(remote!) ? [local!, remote!] : [remote!, local!];
  if (!isKept(guest)) return false;
  const order = [...host];
  const listed = new Set(host);
  const before = new Set(base);
  const isOld = (id: string) => before.has(id) && !loose.has(id);
  const [last, front] = [guest.findLastIndex(isOld), host.findLastIndex(isOld)];
  for (const [place, id] of guest.entries()) {
    // What lay in front of everything does so in the other order, too.
    const behind = place === last + 1 ? host[front] : guest[place - 1];
    if (!listed.has(id)) order.splice(order.indexOf(behind!) + 1, 0, id);
  }
  const places = new Map(order.map((id, place) => [id, place]));
  records.sort((a, b) => (places.get(a.id) ?? -1) - (places.get(b.id) ?? -1));
  return true;
}

/** Documents may leave out the tracks of their clips: what both sides list alike of one was there before. */
function withListedTracks(base: Project, local: Project, remote: Project): Project {
  const [before, theirs] = [base, remote].map(({ tracks }) => byId(tracks));
  const listed = (local.tracks ?? []).flatMap((track): Track[] => {
    const other = theirs!.get(track.id);
    if (!other || before!.has(track.id)) return [];
    const alike = Object.entries(track).filter(([key, value]) =>
      projectEqual(value, Reflect.get(other, key)),
    );
    return [Object.fromEntries(alike) as unknown as Track];
  });
  return listed.length ? { ...base, tracks: [...(base.tracks ?? []), ...listed] } : base;
}

/** Records of values that are each set by themselves. Others, as masks, only make sense whole. */
const LOOSE = new Set(['placement', 'video']);

/** The base with an empty list or record wherever both sides began one, so that they are joined. */
function withBegun(base: unknown, local: unknown, remote: unknown): unknown {
  if (areOneSided(base, local, remote)) return base;
  if (isRecord(base) && isRecord(local) && isRecord(remote)) {
    const copy = { ...base };
    for (const key of Object.keys(local)) {
      if (!Object.hasOwn(remote, key)) continue;
      const own = Object.hasOwn(base, key) ? base[key] : undefined;
      const before = key === 'video' && isRecord(own) ? withUsual(own, [local[key], remote[key]]) : own;
      const value =
        begun(key, before, [local[key], remote[key]]) ?? withBegun(before, local[key], remote[key]);
      if (value !== own) setOwn(copy, key, value);
    }
    return copy;
  }
  const [b, l, r] = [base, local, remote].map(entities);
  if (!b || !l || !r) return base;
  return [...b].map(([id, item]) => (l.has(id) && r.has(id) ? withBegun(item, l.get(id), r.get(id)) : item));
}

/** How a film plays where a document doesn't say so. Who writes that out has changed nothing. */
const USUAL = { loop: false, volume: 1 };

function withUsual(base: Record<string, unknown>, sides: readonly unknown[]): Record<string, unknown> {
  const isWrittenOut = ([key, usual]: [string, unknown]) => {
    const values = sides.map((side) => isRecord(side) && side[key]);
    return base[key] === undefined && !values.includes(undefined) && values.includes(usual);
  };
  const written = Object.entries(USUAL).filter(isWrittenOut);
  return written.length ? { ...base, ...Object.fromEntries(written) } : base;
}

function begun(key: string, before: unknown, values: readonly unknown[]): object | undefined {
  if (before !== undefined) return undefined;
  if (values.every(entities)) return [];
  return LOOSE.has(key) && values.every(isRecord) ? {} : undefined;
}
