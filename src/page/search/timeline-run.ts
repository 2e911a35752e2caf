/** One run over a timeline: looks at and listens to everything that has changed since the last one. */
import { INDEX_VERSION, TIMELINE_RECIPE } from '#core/search/embedding-model.ts';
import { fitSize } from '#core/search/stills.ts';
import { isolatedTimelineProject, type TimelineTarget } from '#core/search/targets.ts';
import { sha256 } from '../kit/hash.ts';
import type { EmbeddingPicture } from '../models/protocol.ts';
import type { PictureItem } from './picture-index.ts';
import { recordWriter } from './record-writer.ts';
import type { RunStats } from './run-stats.ts';
import type { Report, Snapshot } from './sound-index.ts';
import {
  clipKeys,
  type Described,
  describe,
  knownKeys,
  readComposites,
  type Sampling,
  type TimelineIndex,
} from './timeline-inventory.ts';
import type { FramePainter, RenderRequest, TimelineSearchHost } from './timeline-search-host.ts';

/**
 * What one run works with. The steps write their figures straight into stats and report through
 * report, so a caller holding the same objects can follow the run while it goes on.
 */
interface Run {
  snapshot: Snapshot;
  sampling: Sampling;
  known: TimelineIndex | null;
  stats: RunStats;
  signal: AbortSignal;
  /** On the page's clock. */
  began: number;
  report: Report;
  save(index: TimelineIndex): Promise<void>;
}

/**
 * Takes the steps in a fixed order: the model, the clips' stills, scenes and groups, then sound.
 * The index is saved only after all of them succeed, because lookAtScenes writes each sample's key
 * into targets and the saved index copies those samples.
 */
export async function runIndexing(host: TimelineSearchHost, run: Run): Promise<void> {
  const { snapshot, sampling, stats, signal, report } = run;
  report({ stage: 'model' });
  await host.prepareModel(report, signal);
  signal.throwIfAborted();

  const { targets, identities } = await describe(host, snapshot.project, sampling);
  await lookAtClips(host, run, targets);
  await lookAtScenes(host, run, targets);
  await host.sound.run(snapshot, identities, {
    ...{ signal, report },
    onStart(figures) {
      stats.audio = figures;
    },
  });
  signal.throwIfAborted();
  // The targets were described from the snapshot, so an index saved under a later revision would
  // not match its project. Only the index is held back; a later run can reuse the vectors.
  if ((await host.revision()) !== snapshot.revision) {
    throw new Error('Project changed while indexing; vectors retained. Run timeline index again');
  }
  // Reading the revision takes time too, so a run cancelled meanwhile must not reach the save.
  signal.throwIfAborted();
  stats.totalMs = performance.now() - run.began;
  await run.save({
    ...{ version: 1, assetRecipe: INDEX_VERSION, recipe: TIMELINE_RECIPE, revision: snapshot.revision },
    ...{ sampling, created: new Date().toISOString() },
    targets: targets.map(({ kind, id, signature, samples }) => ({ kind, id, signature, samples })),
    stats,
  });
}

/**
 * Has the missing stills indexed, and learns how many there were by counting the stored vectors
 * before and after. With 40 keys, 30 found before and 40 after, that is 30 cache hits and 10
 * inferences.
 */
async function lookAtClips(
  host: TimelineSearchHost,
  { stats, signal, report }: Run,
  targets: readonly Described[],
): Promise<void> {
  const items = clipItems(host, targets, stats);
  const keys = new Set(clipKeys(targets));
  const before = await host.assetVectors(keys);
  stats.assetCacheHits = before.size;
  report({ stage: 'elements' });
  const began = performance.now();
  await host.indexAssets(items, { signal, onProgress: (progress) => report({ ...progress }) });
  stats.assetMs = performance.now() - began;
  // A cancelled run stops here, before its incomplete count is taken for missing media.
  signal.throwIfAborted();
  const after = await host.assetVectors(keys);
  stats.assetInferences = after.size - before.size;
  // The check covers keys found earlier as well as new ones, so a run that passes it has a vector
  // for each still.
  if (after.size < keys.size) {
    throw new Error('Some source frames could not be indexed; inspect missing media and retry');
  }
}

/** Clips of one file are looked at together. */
function clipItems(host: TimelineSearchHost, targets: readonly Described[], stats: RunStats): PictureItem[] {
  const items = new Map<string, PictureItem & { times: (number | null)[] }>();
  for (const { id, identity: fingerprint, layers, samples } of targets) {
    // Without an identity there is nothing to group by, and without samples there is nothing to
    // look at.
    if (!fingerprint || !samples.length) continue;
    // The first clip of a file supplies the id and the layer through which the stills of all its
    // clips are read.
    const item = items.get(fingerprint) ?? {
      ...{ id, fingerprint, times: [] },
      stills: (times) => host.stills(layers[0]!, times, stats),
    };
    // Clips that use the same moment ask for it once: times 0 and 2 joined by 2 and 4 become 0, 2,
    // 4.
    item.times = [...new Set([...item.times, ...samples.map(({ time }) => time)])];
    items.set(fingerprint, item);
  }
  return [...items.values()];
}

/**
 * Avoids work in two stages: a sample whose key is known from the last index isn't drawn at all,
 * and one whose drawn picture already has a vector isn't embedded again.
 */
async function lookAtScenes(
  host: TimelineSearchHost,
  run: Run,
  targets: readonly Described[],
): Promise<void> {
  const { stats, signal, report } = run;
  const drawn = targets.filter(({ kind }) => kind !== 'clip');
  const total = drawn.reduce((sum, { samples }) => sum + samples.length, 0);
  const stored = new Set((await readComposites(host)).keys());
  const keyOf = knownKeys(run.known, run.sampling);
  const writer = recordWriter(TIMELINE_RECIPE, host.saveVectors);
  let done = 0;

  for (const target of drawn) {
    let painter: FramePainter | null = null;
    try {
      for (const sample of target.samples) {
        signal.throwIfAborted();
        // The count goes up for skipped samples too, and each report gives the number before this
        // one: five samples report 0 to 4.
        const place = { stage: 'composite', kind: target.kind, id: target.id, done: done++, total };
        report(place);
        const known = keyOf(target, sample);
        // The key alone is not enough. If its vector is no longer stored, the sample has to be
        // drawn again.
        if (known && stored.has(known)) {
          sample.key = known;
          stats.signatureHits++;
          continue;
        }
        // Opened at the first sample that needs drawing, then kept for the rest of the target, so
        // a target known throughout opens none.
        painter ??= await openPainter(host, run, target);
        const picture = await paint(host, run, { painter, target, time: sample.time! });
        const key = await pictureKey(picture);
        sample.key = key;
        // Neither awaited nor allowed to fail the run: a preview is only for show.
        host.savePreview(`${TIMELINE_RECIPE}:${key}`, picture).catch(() => {});
        if (stored.has(key)) {
          stats.pixelHits++;
          continue;
        }
        signal.throwIfAborted();
        const began = performance.now();
        const vector = await host.embed(picture, (model) => report({ ...place, model }), signal);
        stats.inferenceMs += performance.now() - began;
        stats.inferences++;
        await writer.add(key, vector);
        // Later samples of this run profit as well: three identical pictures of a still scene cost
        // one inference and two pixel hits.
        stored.add(key);
      }
    } finally {
      // Runs after a cancel or an error too, so the painter is released and the vectors made so
      // far are written out.
      await painter?.dispose();
      await writer.flush();
    }
  }
}

async function openPainter(
  host: TimelineSearchHost,
  { snapshot, sampling: { side }, signal, stats }: Run,
  target: Described,
): Promise<FramePainter> {
  const began = performance.now();
  const request = { ...targetView(target, side), signal, stats };
  const painter = await host.renderer(isolatedTimelineProject(snapshot.project, target), request);
  stats.prepareMs += performance.now() - began;
  return painter;
}

/** The part of the canvas that a scene or a group fills, drawn into a square. */
export function targetView({ rect }: TimelineTarget, side: number): Pick<RenderRequest, 'size' | 'view'> {
  const { x, y, width, height } = rect!;
  const size = fitSize(width, height, side);
  // One scale serves both directions. A 400 by 200 part at x 100, y 50, fitted to a width of 200,
  // gives scale 0.5 and the offsets -50 and -25, which bring its corner to 0, 0.
  const scale = size.width / width;
  return { size, view: { scale, x: -x * scale, y: -y * scale } };
}

async function paint(
  host: TimelineSearchHost,
  { snapshot, sampling, stats }: Run,
  { painter, target, time }: { painter: FramePainter; target: Described; time: number },
): Promise<EmbeddingPicture> {
  // The painter was opened with the same stats, so decoding done during the render adds to this
  // figure. It is taken off the render time: 50 ms with 20 ms of decoding counts as 30.
  const decoding = stats.compositeDecodeMs;
  const began = performance.now();
  // Sample times are local to the target, while the painter wants a frame of the whole timeline:
  // origin 2, time 0.5 at 30 fps is frame 75.
  const canvas = await painter.render(Math.round((target.origin + time) * snapshot.project.fps));
  const drawn = performance.now();
  stats.renderMs += drawn - began - (stats.compositeDecodeMs - decoding);
  stats.renders++;
  stats.maxCanvasSide = Math.max(stats.maxCanvasSide ?? 0, canvas.width, canvas.height);
  const picture = host.picture(canvas, sampling.side);
  stats.preprocessMs += performance.now() - drawn;
  return picture;
}

/** The same picture has the same vector, in whatever project it comes about. */
function pictureKey({ data, width, height }: EmbeddingPicture): Promise<string> {
  // The size goes into the hash because pictures of 2x8 and 4x4 could have the same bytes.
  const head = new TextEncoder().encode(`${width}x${height}|`);
  const bytes = new Uint8Array(head.length + data.length);
  bytes.set(head);
  bytes.set(data, head.length);
  return sha256(bytes);
}
