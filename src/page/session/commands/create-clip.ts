/** How editors bring clips that they have made into the live document. */

import { clipStart } from '#core/clips/clips.ts';
import { clipSpan, projectSeconds } from '#core/clips/time-span.ts';
import { extendTimelineForClips } from '#core/edits/asset-placement.ts';
import { type GeneratedOptions, planGeneratedPlacement } from '#core/edits/generated-placement.ts';
import { isolated, t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { seekTo, setPlaying } from '../clock.ts';
import { commit } from '../history/history.ts';
import { same, snapshot } from '../history/snapshot.ts';
import { panels, type TabName } from '../panels.ts';
import { draw, rebuild, syncControls } from '../refresh.ts';
import { selectAlone } from '../selection.ts';
import { active, playheadTime, session } from '../session.ts';
import { status } from '../status.ts';
import { formatTime } from '../time-format.ts';
import { keepNewClipsInView } from './shown-scene.ts';

/** Places a made clip where there is room near the playhead, and shows it with its tab. */
export function addGeneratedClip(
  clip: Layer,
  tab: TabName,
  options: Pick<GeneratedOptions, 'isDrawnOver'> = {},
): void {
  const { state, selectedTrackId: preferredTrackId } = session;
  const { layers, tracks } = planGeneratedPlacement(state, clip, playheadTime(), {
    ...options,
    preferredTrackId,
  });
  extendTimelineForClips(state, layers);
  state.layers.push(...layers);
  state.tracks = tracks;
  if (finishCreation(layers, tab)) tellTimes(active()!);
}

/**
 * Tells when a clip plays, or an effect, that was just made, moved or trimmed. A group, as each film with its sound is one, can
 * be drawn out past all that it holds.
 */
export function tellTimes(clip: Pick<Layer, 'name' | 'timing'> & Partial<Pick<Layer, 'id'>>): void {
  const { fps, layers } = session.state;
  const spanOf = (item: Pick<Layer, 'timing'>) => clipSpan(item, projectSeconds(session.state));
  const { start, end } = spanOf(clip);
  const texts = [isolated(clip.name), formatTime(start), formatTime(end)];
  const held = layers.filter(({ groupId }) => groupId !== undefined && groupId === clip.id).map(spanOf);
  const first = Math.min(...held.map((span) => span.start));
  const last = Math.max(...held.map((span) => span.end));
  const isFilled = !held.length || (first < start + 1 / fps && last > end - 1 / fps);
  status(
    isFilled
      ? t('{0} · {1} ~ {2}', ...texts)
      : t('{0} · {1} ~ {2} · 내용은 {3} ~ {4}에만 있습니다.', ...texts, formatTime(first), formatTime(last)),
  );
}

/**
 * The common end of an edit that has made clips: the first of them is selected, and the playhead stands at its start.
 * Tells whether the edit stands.
 */
export function finishCreation(clips: readonly Layer[], tab: TabName): boolean {
  const clip = clips[0]!;
  keepNewClipsInView();
  selectAlone(clip);
  session.demo = false;
  setPlaying(false);
  seekTo(clipStart(clip) * session.state.fps);
  const stands = commit();
  rebuild();
  syncControls();
  panels.inspector?.showTab(tab);
  draw();
  panels.timeline?.turnToNew(clips);
  return stands;
}

/** For what is drawn before it is added: returns a check that throws when the project has been edited meanwhile. */
export function watchForEdits(): () => void {
  const before = snapshot();
  return () => {
    if (!same(before, snapshot())) throw new Error(t('작업이 변경되었습니다. 다시 시도하세요.'));
  };
}
