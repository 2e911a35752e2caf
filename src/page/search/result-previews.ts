/** The pictures beside what the timeline search has found. Most were kept when the timeline was indexed. */

import { t } from '#core/language/i18n.ts';
import type { Project } from '#core/records/project.ts';
import { isolatedTimelineProject, type TimelineTarget, timelineTargets } from '#core/search/targets.ts';
import { type Bridge, bridge, revisionOf } from '../link/bridge.ts';
import { hasUnsaved } from '../link/save.ts';
import type { EmbeddingPicture } from '../models/protocol.ts';
import { project } from '../session/ready.ts';
import { paintFrames } from './engines.ts';
import { searchPicture, stillsOf } from './pictures.ts';
import { readPreview, writePreview } from './previews.ts';
import { targetView } from './timeline-run.ts';
import type { TimelineHit } from './timeline-search.ts';
import type { FramePainter } from './timeline-search-host.ts';

/**
 * May be called twice for one hit: first with the picture alone, then with the same picture and
 * its frames, if at least two of them could be read.
 */
export type ShowPreview = (hit: TimelineHit, picture: Blob, frames?: Blob[]) => void;

const DEFAULT_SIDE = 256;

/** The project that hits were found in, as long as it is as it was then. */
export function unchangedProject(hits: readonly TimelineHit[], before: Bridge | null = bridge): Bridge {
  // Each hit carries the revision it was found at, so a single hit from another revision is enough
  // to refuse the whole list. An empty list passes.
  const isFresh = (b: Bridge) => hits.every(({ revision }) => revision === revisionOf(b.version));
  if (bridge && bridge === before && !hasUnsaved(bridge) && isFresh(bridge)) return bridge;
  throw new Error(t('프로젝트가 바뀌었습니다. 다시 검색하세요.'));
}

/** Fails as soon as the project is another one, or the signal ends it. */
export async function showPreviews(
  hits: readonly TimelineHit[],
  show: ShowPreview,
  signal: AbortSignal,
): Promise<void> {
  // Kept for the later checks: a bridge that has been replaced in the meantime is refused even if
  // its version gives the same revision.
  const b = unchangedProject(hits);
  // Run again after the awaits in the loop, since the project may be edited or the search ended
  // while a picture is read or drawn.
  const check = () => {
    signal.throwIfAborted();
    unchangedProject(hits, b);
  };
  const shown = await project();
  check();
  const drawing = previewDrawing(shown, signal);
  try {
    for (const hit of hits) {
      let picture = await readPreview(hit.previewKey!);
      check();
      // Nothing is kept under this key, so the picture is drawn now and stored there. A hit that
      // can't be drawn is passed over, and the next one still gets its turn.
      if (!picture) {
        const drawn = await drawing.draw(hit);
        check();
        if (!drawn) continue;
        picture = await writePreview(hit.previewKey!, drawn);
      }
      show(hit, picture);
      // Frames are only read, never drawn here. Those that are gone are dropped, and a single one
      // left is not worth a second call.
      const frames = await Promise.all((hit.previewFrames ?? []).map(readPreview));
      check();
      const found = frames.filter((frame) => frame !== null);
      if (found.length > 1) show(hit, picture, found);
    }
  } finally {
    await drawing.dispose();
  }
}

function previewDrawing(shown: Project, signal: AbortSignal) {
  const targets = timelineTargets(shown);
  // Hits in the same target share one painter. The target object can serve as the key because the
  // list of targets is made once per drawing.
  const painters = new Map<TimelineTarget, FramePainter>();

  // Gives null when the clip is no longer there, or when the source of the hit is a span without a
  // single time.
  async function still({ source }: TimelineHit): Promise<EmbeddingPicture | null> {
    const clip = shown.layers.find(({ id }) => id === source?.clipId);
    if (!clip || !source || !('time' in source)) return null;
    const [bitmap] = await stillsOf(clip, [source.time]);
    return bitmap ? searchPicture(bitmap) : null;
  }

  async function composite({ kind, id, frame, previewSide = DEFAULT_SIDE }: TimelineHit) {
    const target = targets.find((other) => other.kind === kind && other.id === id);
    if (!target?.rect) return null;
    let painter = painters.get(target);
    if (!painter) {
      const request = { ...targetView(target, previewSide), signal };
      painter = await paintFrames(isolatedTimelineProject(shown, target), request);
      painters.set(target, painter);
    }
    return searchPicture(await painter.render(frame), previewSide);
  }

  return {
    draw: (hit: TimelineHit) => (hit.evidence === 'asset' ? still(hit) : composite(hit)),
    async dispose(): Promise<void> {
      for (const painter of painters.values()) await painter.dispose();
    },
  };
}
