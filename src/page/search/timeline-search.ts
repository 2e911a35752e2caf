/**
 * Indexes a project's timeline when it is asked to, searches it by a description and finds its places again. What is seen in
 * the clips' own files, what scenes and groups look like as a whole, and what is heard are ranked apart.
 */

import type { CommandArgs } from '#core/agent/types.ts';
import { isFiniteNumber, isIntegerIn, isNumberIn } from '#core/base/checks.ts';
import { withProjectIndex } from '#core/clips/project-index.ts';
import type { Span } from '#core/clips/time-span.ts';
import { dequantize } from '#core/formats/vectors.ts';
import { INDEX_VERSION, TIMELINE_RECIPE } from '#core/search/embedding-model.ts';
import { mergeTimelineMatches, nearBest, type TimelineResult, timelineResult } from '#core/search/matches.ts';
import { sourceOccurrences } from '#core/search/occurrences.ts';
import { dot, type Vector } from '#core/search/ranking.ts';
import type { TargetKind } from '#core/search/targets.ts';
import { indexFile } from './index-file.ts';
import { newStats, type RunStats } from './run-stats.ts';
import type { PendingTarget, Progress, Snapshot, SoundHit, SoundInventory } from './sound-index.ts';
import {
  type Described,
  type Inventory,
  isTimelineIndex,
  type Sampling,
  samplingOf,
  type TimelineIndex,
  takeInventory,
} from './timeline-inventory.ts';
import { runIndexing } from './timeline-run.ts';
import type { TimelineSearchHost } from './timeline-search-host.ts';

/**
 * A place on the timeline together with the revision it was found in, which seek needs to tell
 * whether the place still holds.
 */
export type TimelineHit = TimelineResult & {
  revision: string | null;
  previewKey?: string;
  previewSide?: number;
  /** Pictures of what is near it. */
  previewFrames?: string[];
  source?: { clipId: string; time: number | null } | SoundHit['source'];
};

export interface TimelineMatches {
  query: string;
  revision: string | null;
  indexedRevision?: string | null;
  elementMatches: TimelineHit[];
  sceneMatches: TimelineHit[];
  audioMatches: TimelineHit[];
  pending: PendingTarget[];
  /** The command that has to come first. */
  next?: string;
}

/**
 * How the last run ended, or idle if none has ended yet. 'running' and 'indexed' are worked out in
 * status and never stored.
 */
type State = 'idle' | 'complete' | 'cancelled' | 'failed';

/**
 * Exists from the start of a run until its last vectors are flushed. The run changes progress and
 * stats in place, and status reads them.
 */
interface Job {
  sampling: Sampling;
  controller: AbortController;
  progress: Progress;
  stats: RunStats;
}

export type TimelineStatus = Awaited<ReturnType<ReturnType<typeof createTimelineSearch>['status']>>;

const STALE = 'Target changed, was removed, or is not indexed; run timeline index and search again';
const SEEK_USAGE = 'timeline seek <scene|group|clip> <id> --time <local seconds>';
/** How far from a hit the pictures beside it lie, in seconds, and how many there are. */
const NEARBY = { seconds: 3, most: 8 };

const isTargetKind = (value: unknown): value is TargetKind =>
  value === 'scene' || value === 'group' || value === 'clip';
/**
 * The kind belongs to the name, so a scene and a clip with the same id stay apart as map keys.
 */
const targetName = ({ kind, id }: { kind: string; id: string }) => `${kind} ${id}`;

/**
 * Holds the state of one project's search: the job under way, the outcome of the last one, and
 * what searches have returned. These live in memory only; the index itself is read and written
 * through the host.
 */
export function createTimelineSearch(host: TimelineSearchHost) {
  const file = indexFile<TimelineIndex>(host.load, host.save, isTimelineIndex);
  let job: Job | null = null;
  let last: { state: State; error: Error | null; stats: object } = { state: 'idle', error: null, stats: {} };
  /** What searches have returned: how each target was then. */
  const returned = new Map<string, { signature: string; revision: string | null }>();

  // Starts a run and returns at once; progress and outcome are read from status. Options are
  // merged with the sampling of the stored index by samplingOf.
  async function index(options: CommandArgs = {}) {
    const refuse = (hint = '') => {
      if (job) throw new Error(`Timeline indexing is already running${hint}`);
    };
    refuse('; use timeline status or cancel');
    const sampling = samplingOf(await file.read(), options);
    const snapshot = await host.snapshot();
    // Asked again because another call may have started a job during the two waits above. From
    // here to the assignment of job nothing is awaited, so two calls can't both get through.
    refuse();
    const own: Job = {
      sampling,
      controller: new AbortController(),
      progress: { stage: 'starting' },
      stats: newStats(),
    };
    job = own;
    // Not awaited, so the caller gets its answer while the run goes on.
    void run(own, snapshot);
    return { state: 'started', revision: snapshot.revision, sampling };
  }

  async function run(own: Job, snapshot: Snapshot): Promise<void> {
    const { controller, stats, sampling } = own;
    const { signal } = controller;
    const began = performance.now();
    try {
      const known = await file.read();
      await runIndexing(host, {
        ...{ snapshot, sampling, known, stats, signal, began },
        report(progress) {
          own.progress = progress;
        },
        save: file.write,
      });
      last = { state: 'complete', error: null, stats };
    } catch (error) {
      // The signal decides, not the kind of error: whatever is thrown after a cancel counts as
      // cancelled and leaves no error to show.
      last = signal.aborted
        ? { state: 'cancelled', error: null, stats }
        : { state: 'failed', error: error as Error, stats };
    }
    // Done after a failure or a cancel too, so stills already looked at are kept for the next run.
    // The job is cleared only afterwards, which keeps a new run from starting during the flush.
    await host.flushAssets();
    // Replaces the figure set before the index was saved, and so includes the flush.
    stats.totalMs = performance.now() - began;
    job = null;
  }

  function cancel(): { state: string } {
    // Only asks the run to stop. The job remains until the run has wound up, hence 'cancelling';
    // without a job the answer is how the last run ended.
    job?.controller.abort();
    return { state: job ? 'cancelling' : last.state };
  }

  /** The timeline as it is now beside what is stored of it. */
  async function look(sampling?: Sampling) {
    const known = await file.read();
    const snapshot = await host.snapshot();
    // Without a sampling given, the stored index decides, so that its samples are compared with
    // the same ones and not with those of a different density.
    const wanted = sampling ?? samplingOf(known);
    const inventory = await takeInventory(host, { snapshot, known, sampling: wanted });
    const sound = await host.sound.inventory(snapshot, inventory.identities);
    return { known, snapshot, sampling: wanted, inventory, sound };
  }

  async function status() {
    // A run that ends while this looks may have done more than is counted here.
    const [running, ended] = [job, last];
    // During a run the job's sampling counts, since the stored index may have been made with
    // another one.
    const { known, snapshot, sampling, inventory, sound } = await look(running?.sampling);
    const { targets, complete, changed, missing, pending } = inventory;
    const count = (wanted: TargetKind) => targets.filter(({ kind }) => kind === wanted).length;
    // A stored index from an earlier session: no run has ended in this one, yet there is something
    // to search.
    const isIndexed = ended.state === 'idle' && known;
    // The order of the spreads matters, as later ones win: a running job overrides 'indexed',
    // which overrides the last outcome. The samples are a sum, so 8 complete, 1 changed and 1
    // missing make 10.
    return {
      ...{ state: ended.state as State | 'indexed' | 'running', stats: ended.stats },
      lastError: ended.error?.message ?? null,
      audio: {
        ...{ targets: sound.targets.length, samples: sound.windows.size, complete: sound.complete },
        ...{ missing: sound.missing, indexedRevision: sound.indexedRevision, pending: sound.pending },
      },
      ...(isIndexed && { state: 'indexed' as const, stats: known.stats }),
      ...(running && { state: 'running' as const, progress: running.progress, stats: running.stats }),
      ...{ revision: snapshot.revision, indexedRevision: known?.revision ?? null },
      ...{ indexedSampling: known?.sampling ?? null, sampling, targets: targets.length },
      kinds: { scene: count('scene'), group: count('group'), clip: count('clip') },
      ...{ samples: complete + changed + missing, complete, changed, missing, pending },
    };
  }

  // Compares the query's vector with what is stored for the timeline as it is now. Samples not
  // indexed yet are left out and listed as pending, so a search during a run or after edits gives
  // partial results.
  async function search({ query, kind = 'all', limit = 10 }: CommandArgs): Promise<TimelineMatches> {
    if (typeof query !== 'string' || !query.trim()) throw new Error('A search query is required');
    if ((kind !== 'all' && !isTargetKind(kind)) || !isIntegerIn(limit, 1, 100)) {
      throw new Error('Use --kind scene|group|clip|all and --limit 1..100');
    }
    const { known, snapshot, sampling, inventory, sound } = await look();
    const { revision } = snapshot;
    const eligible = inventory.targets.filter((target) => kind === 'all' || target.kind === kind);
    const pending = [...inventory.pending, ...sound.pending];
    // Answers before the query is embedded, as there would be nothing to compare it with.
    if (!hasAnything(inventory, eligible, sound)) {
      const none = { elementMatches: [], sceneMatches: [], audioMatches: [] };
      return { query, revision, ...none, pending, next: 'vimbrel timeline index' };
    }
    const vector = await host.query(query);
    // Cuts each list down with nearBest, merges what lies together and applies the limit, all
    // apart from the other lists. Picture hits pass the sampling rate; sounds keep the default of
    // 1.
    const ranked = <Hit extends TimelineResult>(hits: readonly Hit[], samplesPerSecond = 1) =>
      mergeTimelineMatches(nearBest(hits), limit, samplesPerSecond).map((hit) => ({ ...hit, revision }));
    // The callback has to stay synchronous: its three lists are returned as plain arrays, with no
    // await inside.
    const [elements, scenes, sounds] = withProjectIndex(() => [
      elementHits(snapshot, inventory, eligible, vector),
      sceneHits(snapshot, inventory, eligible, vector),
      host.sound.matches(snapshot, sound, vector, kind),
    ]);
    const elementMatches = ranked(elements, sampling.sampleFps);
    const sceneMatches = ranked(scenes, sampling.sampleFps);
    const audioMatches = ranked(sounds);

    // Built from all targets and not just the eligible ones, so that the hits below find theirs.
    const targets = new Map(inventory.targets.map((target) => [targetName(target), target]));
    for (const hit of [...elementMatches, ...sceneMatches, ...audioMatches]) {
      // Lets a later seek see whether the target is still as it was here. A newer search that
      // returns the same target replaces the entry.
      returned.set(targetName(hit), { signature: targets.get(targetName(hit))!.signature, revision });
    }
    return {
      ...{ query, revision, indexedRevision: known?.revision ?? null, elementMatches },
      sceneMatches: sceneMatches.map((hit) => ({
        ...{ ...hit, previewSide: sampling.side },
        previewFrames: nearbyFrames(targets.get(targetName(hit))!, hit.time),
      })),
      ...{ audioMatches, pending },
    };
  }

  // Goes to a time counted from the target's own beginning, after checking that the target is
  // still what the caller saw. Anything doubtful is refused with one message, and nothing moves.
  async function seek({ kind, id, time = 0, revision }: CommandArgs): Promise<TimelineHit> {
    if (!isTargetKind(kind) || typeof id !== 'string' || !isNumberIn(time, 0, Number.MAX_VALUE)) {
      throw new Error(SEEK_USAGE);
    }
    const { known, snapshot, inventory } = await look();
    const name = targetName({ kind, id });
    const target = inventory.targets.find((other) => targetName(other) === name);
    const found = returned.get(name);
    // A target that no search has returned is measured against the stored index, so seek also
    // works straight after a restart.
    const expected = found ?? known?.targets.find((other) => targetName(other) === name);
    // A target returned by a search may be pending in part; its signature is check enough.
    const isPending = !found && inventory.pending.some((other) => targetName(other) === name);
    const at = target ? target.localOrigin + time : Number.NaN;
    // The end is exclusive: with localOrigin and start 4 and end 9, a time of 4.9 passes and 5 is
    // refused. The start allows a millionth of a second for rounding. A target with no expected
    // signature fails the comparison and counts as stale.
    const isStale =
      (revision !== undefined && revision !== snapshot.revision) ||
      (found && found.revision !== snapshot.revision) ||
      !target ||
      at < target.start - 1e-6 ||
      at >= target.end ||
      expected?.signature !== target.signature ||
      isPending;
    if (isStale) throw new Error(STALE);
    const hit = {
      ...timelineResult(snapshot.project, target, at, null, 'seek'),
      revision: snapshot.revision,
    };
    await host.locate(hit);
    return hit;
  }

  /** Why the last run failed. */
  const failure = () => last.error;

  return { index, status, cancel, search, seek, failure };
}

export type TimelineSearch = ReturnType<typeof createTimelineSearch>;

/**
 * True if anything can be ranked. Clips count through assets, so only scenes and groups are
 * checked against the composite vectors.
 */
function hasAnything(
  { assets, vectors }: Inventory,
  eligible: readonly Described[],
  sound: SoundInventory,
): boolean {
  return (
    sound.complete > 0 ||
    assets.size > 0 ||
    eligible.some(({ kind, samples }) => kind !== 'clip' && samples.some(({ key }) => vectors.has(key ?? '')))
  );
}

/** Stills of clips, where they are seen: in the clip itself and in the groups and scenes around it. */
function elementHits(
  { project }: Snapshot,
  { targets, assets }: Inventory,
  eligible: readonly Described[],
  query: Vector,
): TimelineResult[] {
  return targets.flatMap(({ kind, id: clipId, layers, samples }) => {
    if (kind !== 'clip' || !samples.length) return [];
    // A clip filtered out by kind still lends its stills to the eligible groups and scenes that
    // contain it.
    const around = eligible.filter((target) => target.layers.some(({ id }) => id === clipId));
    if (!around.length) return [];
    return samples.flatMap(({ key, time }) => {
      const vector = assets.get(key!);
      if (!vector) return [];
      const score = dot(query, vector);
      return sourceOccurrences(project, layers[0]!, time).flatMap(({ from, to }) =>
        around.flatMap((target) => {
          // The stretch in which the still is seen, cut to the target. Seen from 2 to 8 in a group
          // from 5 to 12, it gives 5 to 8, and the hit lies at 5.
          const range: Span = { start: Math.max(target.start, from), end: Math.min(target.end, to) };
          // The still is used outside this target only.
          if (range.end <= range.start) return [];
          const hit = timelineResult(project, target, range.start, score, 'asset', range);
          // The prefix tells these previews from those of scenes, which carry the timeline recipe.
          return [{ ...hit, previewKey: `${INDEX_VERSION}:${key}`, source: { clipId, time } }];
        }),
      );
    });
  });
}

function sceneHits(
  { project }: Snapshot,
  { vectors }: Inventory,
  eligible: readonly Described[],
  query: Vector,
): TimelineResult[] {
  return eligible.flatMap((target) =>
    target.kind === 'clip'
      ? []
      : target.samples.flatMap(({ key, time }) => {
          const record = vectors.get(key ?? '');
          // A sample without a vector is passed over, and one without a time has no place on the
          // timeline.
          if (!record || !isFiniteNumber(time)) return [];
          // Composite vectors are stored quantized and have to be turned back before they can be
          // compared.
          const score = dot(query, dequantize(record));
          const hit = timelineResult(project, target, target.origin + time, score, 'composite');
          // The same form of key under which the run saves its previews.
          return [{ ...hit, previewKey: `${TIMELINE_RECIPE}:${key}` }];
        }),
  );
}

/**
 * Pictures up to three seconds either side, both ends included: with origin 10 and a hit at 15,
 * local times 2 to 8 qualify. Equal pictures appear once, and beyond eight the first in sample
 * order are kept, not the nearest.
 */
function nearbyFrames({ origin, samples }: Described, time: number): string[] {
  const near = samples.filter(
    (sample) => sample.key && Math.abs(origin + (sample.time ?? 0) - time) <= NEARBY.seconds,
  );
  return [...new Set(near.map(({ key }) => `${TIMELINE_RECIPE}:${key}`))].slice(0, NEARBY.most);
}
