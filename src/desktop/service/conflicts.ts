/** Properties that the person and somebody else changed at once, kept until the person decides. */
import { isFiniteNumber, isRecord } from '#core/base/checks.ts';
import { type ClipTimes, TIMES } from '#core/clips/clip-times.ts';
import { SAME_TIME, shiftSpan } from '#core/clips/time-span.ts';
import type { ConflictList, ResolvedConflict, StoredConflict } from '#core/desktop/project-service.ts';
import { projectEqual, valueAt, withValueAt } from '#core/document/project-merge.ts';
import { withOpenEnds } from '#core/files/open-ranges.ts';
import type { StoredProject } from '#core/files/package.ts';
import { fileSource } from '#core/media/media-store.ts';
import { withChoice } from '#core/merge/choices.ts';
import { disputedPath, effectOwner, effectPathNow, isWholeEffect } from '#core/merge/effect-paths.ts';
import { movedTo } from '#core/merge/given-times.ts';
import { isChosen } from '#core/merge/kept-clips.ts';
import type { TimeRange } from '#core/records/effects.ts';
import type { Conflict, Layer } from '#core/records/project.ts';
import type { Announce } from './http/event-stream.ts';
import { mergeProposal } from './merge-save.ts';

const RESOLUTIONS_KEPT = 50;
/** What is measured in pixels of the canvas. */
const ON_CANVAS: ReadonlySet<string> = new Set(['placement', 'frame', 'bounds']);

function nameOf(value: unknown): string | undefined {
  const name = (value as { name?: unknown } | null | undefined)?.name;
  return typeof name === 'string' && name ? name : undefined;
}

/** Whether what was in dispute is gone, or the group into which a clip was to come: there is nothing left to choose. */
function isOver({ path, clipId, theirs }: StoredConflict, document: StoredProject): boolean {
  const [list, , field] = path;
  if (!field) return false;
  const needed = [clipId ? ['layers', clipId] : path.slice(0, 2)];
  if (list === 'layers' && field === 'groupId' && theirs) needed.push(['layers', `${theirs}`]);
  const isGone = needed.some((place) => valueAt(document, place) === undefined);
  return isGone || (clipId !== undefined && !isWholeEffect(path) && !effectPathNow(document, path, clipId));
}

/** With the path that leads to the value now, and what has become of that since. */
function followed(conflict: StoredConflict, document: StoredProject): StoredConflict {
  const path = [...disputedPath(document, conflict)];
  return { ...conflict, path, mine: valueAt(document, path) };
}

/** The document in which values came into dispute, without those that it lacked before. */
function withoutMade(document: StoredProject, conflicts: readonly StoredConflict[]): StoredProject {
  const made = conflicts
    .filter(({ base }) => base === undefined)
    .map(({ key }) => JSON.parse(key) as string[]);
  return made
    .filter((path) => path.length > 2 && isRecord(valueAt(document, path)))
    .reduce((next, path) => withValueAt(next, path, undefined), document);
}

/** Whether one of two clips plays the sound of the other one, and both sides have given them the same times. */
function playTogether(document: StoredProject, ...pair: readonly [StoredConflict, StoredConflict]): boolean {
  const [one, other] = pair.map(({ path, mine, theirs }) => {
    const { src, groupId } = valueAt(document, path.slice(0, 2)) as Layer;
    const [own, proposed] = [mine, theirs].map((times) => {
      const { timing, video } = times as ClipTimes;
      return { timing, video };
    });
    return { src, played: { file: fileSource(src), groupId, own, proposed } };
  });
  return one!.src !== other!.src && projectEqual(one!.played, other!.played);
}

/** How far a clip has moved, if others have, too: what somebody has moved alone stays in dispute. */
function movedWithFilm(id: string, before: StoredProject, now: StoredProject): number {
  const starts = new Map(before.layers?.map((clip) => [clip.id, clip.timing?.start ?? 0]));
  const was = starts.get(id);
  const clip = now.layers?.find((layer) => layer.id === id);
  if (was === undefined || !clip) return 0;
  const deltaOf = ({ id: other, timing }: typeof clip) =>
    (timing?.start ?? 0) - (starts.get(other) ?? Number.NaN);
  const delta = deltaOf(clip);
  // Its sound begins with it.
  const isAlong = (other: typeof clip) =>
    starts.get(other.id) !== was && Math.abs(deltaOf(other) - delta) < SAME_TIME;
  return now.layers!.some(isAlong) ? delta : 0;
}

export function createConflicts(announce: Announce) {
  /** Also those in which there is nothing to choose for now: a clip that was deleted comes back when that is undone. */
  let stored: StoredConflict[] = [];
  /** Those that are told, with the other side's times in the film of now. */
  let open: StoredConflict[] = [];
  /** Films and their sounds, which one choice trims or moves together, by the conflicts' keys. */
  let together = new Map<string, string>();
  /** The documents in which the values came into dispute, by the conflicts' keys. */
  const documents = new Map<string, StoredProject>();
  const resolved: ResolvedConflict[] = [];
  const tell = () => announce('conflicts', { count: open.length });

  function forgetDocuments(): void {
    for (const key of documents.keys()) if (!stored.some((entry) => entry.key === key)) documents.delete(key);
  }

  /** Whose the value is that stayed: who has changed it last. Nobody has where the film has only moved, as for an intro. */
  function withWriter(
    now: StoredConflict,
    before: StoredConflict,
    document: StoredProject,
    isByPerson: boolean,
  ): StoredConflict {
    const { mineByAgent: _, ...conflict } = now;
    const { key, path, clipId = path[1]!, mine } = now;
    const film = path.at(-1) === TIMES && documents.get(key);
    if (projectEqual(mine, before.mine) || (film && movedWithFilm(clipId, film, document))) return now;
    return isByPerson ? conflict : { ...conflict, mineByAgent: true as const };
  }

  /** Drops those that somebody has decided. Nobody is known to have changed the document where `isByPerson` is left out. */
  function update(conflicts: readonly StoredConflict[], document: StoredProject, isByPerson?: boolean): void {
    stored = [];
    open = [];
    for (const conflict of conflicts) {
      const found = followed(conflict, document);
      const now = isByPerson === undefined ? found : withWriter(found, conflict, document, isByPerson);
      if (isOver(now, document)) {
        stored.push(conflict);
        continue;
      }
      const theirs = theirsIn(document, now);
      if (isChosen(document, now.path, theirs)) continue;
      stored.push(now);
      open.push({ ...now, theirs });
    }
    const alike = open.filter(({ path, theirs }) => path.at(-1) === TIMES && isRecord(theirs));
    together = new Map(
      alike.flatMap((conflict) => {
        const other = alike.find((one) => one !== conflict && playTogether(document, conflict, one));
        return other ? [[conflict.key, other.key]] : [];
      }),
    );
    forgetDocuments();
  }

  /** The other side's value, with the times and the place that it has in this document: an intro, or another canvas, moves it, too. */
  function theirsIn(document: StoredProject, conflict: StoredConflict): unknown {
    const { key, path, clipId = path[1]!, theirs } = conflict;
    const before = documents.get(key);
    const isResized = before?.width !== document.width || before?.height !== document.height;
    if (before && isResized && ON_CANVAS.has(path[2]!))
      return valueAt(withTheirs([conflict], document), path);
    const isOfClip = path.at(-1) === TIMES;
    if (!before || !isRecord(theirs) || !(isOfClip || isWholeEffect(path))) return theirs;
    const times = isOfClip ? theirs.timing : theirs;
    const delta = movedWithFilm(clipId, before, document);
    if (!delta || !isRecord(times) || !isFiniteNumber(times.start)) return theirs;
    if (isOfClip) return movedTo(theirs as never, times.start + delta);
    const range = { ...times } as unknown as TimeRange;
    shiftSpan(range, delta);
    return range;
  }

  /** The document with the other side's values, as if those had come before all that was edited since. */
  function withTheirs(conflicts: readonly StoredConflict[], document: StoredProject): StoredProject {
    const chosen = (target: StoredProject, pathTo: (conflict: StoredConflict) => readonly string[]) =>
      conflicts.reduce((next, conflict) => withChoice(next, pathTo(conflict), conflict.theirs), target);
    const base = documents.get(conflicts[0]!.key);
    if (base && conflicts.every(({ key }) => documents.get(key) === base)) {
      const proposal = chosen(base, ({ key }) => JSON.parse(key) as string[]);
      // The area of a scene that both have made is one value, and would be several beside that of the person.
      for (const origin of [base, withoutMade(base, conflicts)]) {
        const { project, conflicts: changed } = mergeProposal({ base: origin, disk: document, proposal });
        // Where somebody has changed just that once more, the other side's value is told as it is in the film of now.
        if (changed.every(({ key }) => conflicts.some((conflict) => conflict.key === key))) {
          return withOpenEnds(
            changed.reduce((next, { path, remote }) => withChoice(next, path, remote), project),
          );
        }
      }
    }
    return withOpenEnds(chosen(document, ({ path }) => path));
  }

  function find(key: unknown, document: StoredProject): StoredConflict | undefined {
    const isOpen = open.some((entry) => entry.key === key);
    const conflict = isOpen && stored.find((entry) => entry.key === key);
    return conflict ? followed(conflict, document) : undefined;
  }

  return {
    list: (): ConflictList => ({ conflicts: open, resolved }),

    /** With the path that leads there in this document. */
    find,

    withTheirs(conflict: StoredConflict, document: StoredProject): StoredProject {
      const other = find(together.get(conflict.key), document);
      return withTheirs(other ? [conflict, other] : [conflict], document);
    },

    /** Adds a merge's conflicts to those that are left in the merged document. */
    keep(
      found: readonly (Conflict & Pick<StoredConflict, 'mineByAgent'>)[],
      document: StoredProject,
      source: StoredConflict['source'],
    ): void {
      if (!found.length) return;
      const at = new Date().toISOString();
      const entries = new Map(stored.map((conflict) => [JSON.stringify(conflict.path), conflict]));
      for (const { key, path, base, local, remote, mineByAgent } of found) {
        const entity = valueAt(document, path.slice(0, 2));
        const entityName = nameOf(local) ?? nameOf(remote) ?? nameOf(base) ?? nameOf(entity);
        const clipId = effectOwner(document, path, [local, remote, base]);
        documents.set(key, document);
        // An effect of another clip may lie there since: with one key for both, a choice would be carried out on either.
        for (const [place, old] of entries) {
          if (old.key === key && place !== JSON.stringify(path)) entries.delete(place);
        }
        entries.set(JSON.stringify(path), {
          ...{ key, path, base, mine: valueAt(document, path), theirs: remote, source, at },
          ...(clipId && { clipId }),
          ...(entityName && { entityName }),
          ...(mineByAgent && { mineByAgent }),
        });
      }
      update([...entries.values()], document);
      tell();
    },

    /** Drops those whose other value has arrived after all, and lists none that has nowhere to go in the document of now. */
    follow(document: StoredProject, isByPerson?: boolean): void {
      const before = open;
      update(stored, document, isByPerson);
      if (!projectEqual(open, before)) tell();
    },

    resolve(conflict: StoredConflict, choice: ResolvedConflict['choice']): void {
      const other = stored.find(({ key }) => key === together.get(conflict.key));
      const decided = other ? [conflict, other] : [conflict];
      const isLeft = ({ key }: StoredConflict) => decided.every((one) => one.key !== key);
      stored = stored.filter(isLeft);
      open = open.filter(isLeft);
      forgetDocuments();
      const at = new Date().toISOString();
      resolved.push(
        ...decided.map(({ key, path, theirs, source }) => ({ key, path, choice, theirs, source, at })),
      );
      resolved.splice(0, resolved.length - RESOLUTIONS_KEPT);
      tell();
    },
  };
}

export type Conflicts = ReturnType<typeof createConflicts>;
