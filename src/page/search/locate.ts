import { groupAncestors, isGroup } from '#core/document/group-model.ts';
import type { TimelineResult } from '#core/search/matches.ts';
import { qs } from '../kit/elements.ts';
import { seekTo, setPlaying } from '../session/clock.ts';
import { panels } from '../session/panels.ts';
import { select } from '../session/selection.ts';
import { clipById } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import { CLIP_RANGE } from '../timeline/bars/range-bar.ts';

/** Shows the person a place that a search has found: its scene, its clip in opened groups, and its frame. */
export function locate({ kind, id, sceneId, frame }: TimelineResult): void {
  // While it plays the panels don't follow a selection.
  if (session.playing) setPlaying(false);
  panels.sceneLane?.activate(sceneId);
  const clip = kind === 'scene' ? undefined : clipById(id);
  if (clip) {
    const around = groupAncestors(session.state, clip);
    for (const group of isGroup(clip) ? [clip, ...around] : around) session.expandedGroups.add(group.id);
    select(id);
  }
  seekTo(frame);
  const bar = qs(`[data-range-id="${CLIP_RANGE}"][data-layer-id="${id}"]`);
  bar?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  panels.timeline?.revealPlayhead();
}
