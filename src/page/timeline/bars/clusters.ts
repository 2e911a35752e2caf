/** Runs of clips too narrow to hit are drawn as one bar, until the timeline is zoomed in. */
import { clipEnd, clipStart } from '#core/clips/clips.ts';
import { isGroup } from '#core/document/group-model.ts';
import type { Layer } from '#core/records/project.ts';
import { type ClipMediaKind, clipMediaKind } from '../../session/selection.ts';
import { isPicked, type TimelineState } from '../timeline-state.ts';

/** In pixels. */
const NARROW = 48;
const MOST_APART = 5;
/** Times in seconds become pixels with an error. */
const ROUNDING = 1e-6;

export interface Cluster {
  /** In the order of their starts. */
  clips: readonly Layer[];
  kind: ClipMediaKind;
  start: number;
  end: number;
}

/** The clusters among the clips of one track. */
export function findClusters(clips: readonly Layer[], state: TimelineState): Cluster[] {
  const { seconds, pixelsPerSecond } = state;
  const endOf = (clip: Layer) => clipEnd(clip, seconds);
  const isNarrow = (clip: Layer) =>
    !isGroup(clip) && !isPicked(state, clip) && (endOf(clip) - clipStart(clip)) * pixelsPerSecond < NARROW;
  const clusters: Cluster[] = [];
  let run: Cluster & { clips: Layer[] } = { clips: [], kind: 'image', start: 0, end: 0 };
  const finish = () => {
    if (run.clips.length > 1) clusters.push(run);
    run = { clips: [], kind: 'image', start: 0, end: 0 };
  };
  for (const clip of clips.toSorted((a, b) => clipStart(a) - clipStart(b))) {
    const start = clipStart(clip);
    const kind = clipMediaKind(clip);
    const narrow = isNarrow(clip);
    const joins = narrow && kind === run.kind && (start - run.end) * pixelsPerSecond <= MOST_APART + ROUNDING;
    if (run.clips.length && !joins) finish();
    if (!narrow) continue;
    if (!run.clips.length) Object.assign(run, { kind, start, end: endOf(clip) });
    run.clips.push(clip);
    run.end = Math.max(run.end, endOf(clip));
  }
  finish();
  return clusters;
}
