/** The bars on a track's own row: its clips, and clusters of clips too narrow to hit. */

import { clipById } from '#core/clips/project-index.ts';
import type { Span } from '#core/clips/time-span.ts';
import { groupParent, isGroup } from '#core/document/group-model.ts';
import { sceneOwner } from '#core/document/scene-model.ts';
import { transitionSpan } from '#core/effects/transition.ts';
import { transitionLabels } from '#core/effects/transition-labels.ts';
import { t } from '#core/language/i18n.ts';
import type { TimeRange } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { groupClock } from '../../inspector/timing/range-time.ts';
import { videoUsage } from '../../inspector/video/video-values.ts';
import { iconView, keyed, type View, type ViewChild, view } from '../../kit/view.ts';
import { type ClipMediaKind, clipMediaIcons, clipMediaKind } from '../../session/selection.ts';
import { formatTime } from '../../session/time-format.ts';
import { clipEffectCount, type GroupStats, groupStats } from '../counts.ts';
import { classes } from '../rows/row.ts';
import { isInNearTime, isPicked, type TimelineState } from '../timeline-state.ts';
import {
  clipLanesToggle,
  countsText,
  countsView,
  groupClipToggle,
  groupClipTools,
  hasContents,
  MIN_CLIP_TOGGLE,
  membersCompactButton,
} from './bar-chips.ts';
import { type Cluster, findClusters } from './clusters.ts';
import { barPlace, CLIP_RANGE, lengthText, percent, rangeBar, shownSpan, spanText } from './range-bar.ts';
import { shownKind } from './shown-kind.ts';

/**
 * Stands in for the timing of a clip that has none: from 0 to the end of the timeline, since a
 * null end is read as `seconds`.
 */
const OPEN: TimeRange = { start: 0, end: null };
/** Below these widths, in pixels, a bar has no room for more text than its name: without a switch, and beside one. */
const [NARROW, NARROW_WITH_CHIP] = [90, 140];

/** The bars of a track with their chips and tools. `hasMedia`: its row is tall enough for pictures and waveforms. */
export function fillBars(clips: readonly Layer[], state: TimelineState, hasMedia: boolean): View[] {
  // Clips of one cluster all lead to the same object, and `met` relies on that identity. A clip
  // that isn't in the map gets a bar of its own.
  const clusters = new Map(
    findClusters(clips, state).flatMap((cluster) => cluster.clips.map((clip) => [clip, cluster] as const)),
  );
  const met = new Set<Cluster>();
  return clips.flatMap((clip) => {
    const cluster = clusters.get(clip);
    if (!cluster) return hasBar(clip, state) ? renderClipBar(clip, state, hasMedia) : [];
    // The one bar stands where the first of its clips comes up.
    if (met.has(cluster)) return [];
    // Noted before the test for the view, so a cluster out of sight is decided once and not again
    // for each of its clips.
    met.add(cluster);
    return isInNearTime(state, cluster) ? [clusterBar(cluster, state)] : [];
  });
}

/** What somebody holds or works on by keys has one wherever the view is. */
const hasBar = (clip: Layer, state: TimelineState) =>
  isInNearTime(state, shownSpan(clip.timing ?? OPEN, state.seconds)) ||
  isPicked(state, clip) ||
  clip.id === state.focused;

function kindIcon(kind: ClipMediaKind): View {
  return iconView(clipMediaIcons[kind], 'icon clip-type-icon');
}

/**
 * The bar comes first and its chips follow as siblings, not children. `kind` is what the clip is
 * and settles classes and media; `looks` is what it appears as and settles the icon and the
 * colour.
 */
function renderClipBar(clip: Layer, state: TimelineState, hasMedia: boolean): View[] {
  const { project, seconds } = state;
  const kind = clipMediaKind(clip);
  const looks = shownKind(clip, project);
  const group = isGroup(clip);
  // Null exactly when the clip isn't a group, so `stats &&` further down doubles as the test for
  // one.
  const stats = group ? groupStats(project, clip) : null;
  // Zero for a group, which therefore never gets the switch for effect lanes.
  const lanes = group ? 0 : clipEffectCount(project, clip);
  const scene = sceneColor(project, clip);
  const { transitionIn: transition } = clip;
  const shown = shownSpan(clip.timing ?? OPEN, seconds);
  const width = (shown.end - shown.start) * state.pixelsPerSecond;
  // Decides classes only: the switches are in the returned list at any width. A group of 3 s at 40
  // pixels per second is 120 wide, so it has a chip and, being under 140, is narrow as well. A
  // clip without effects is not narrow at that width, because its limit is 90.
  const hasChip = (group || lanes > 0) && width >= MIN_CLIP_TOGGLE;
  // Each property is set only where it applies, so the style sheet can tell by its absence that
  // there is no transition or scene, or that the kind's own colour holds.
  const style = {
    ...(looks !== kind && { '--kind': `var(--clip-${looks})` }),
    ...(transition && { '--overlap': percent(overlapOf(clip, project, shown)) }),
    ...(scene !== null && { '--scene-color': scene }),
  };

  // Undefined without a transition. The title takes it like that, while `facts` turns it into an
  // empty text and filters it out.
  const transitionText = transition && transitionTitle(project, transition);

  const bar = rangeBar(
    {
      layerId: clip.id,
      rangeId: CLIP_RANGE,
      range: clip.timing ?? OPEN,
      name: clip.name,
      selected: isPicked(state, clip),
      className: classes('layer-range', {
        'selected-clip': clip.id === state.selectedClip,
        'has-transition': transition !== undefined,
        'group-range': group,
        'film-group': group && looks === 'video',
        'has-chip': hasChip,
        'open-group': group && state.openGroups.has(clip.id),
        'audio-clip': kind === 'audio',
        'focus-range': kind === 'focus',
        'scene-member': scene !== null,
        'narrow-bar': width < (hasChip ? NARROW_WITH_CHIP : NARROW),
      }),
      props: { 'data-media': kind },
      style,
      media: hasMedia && mediaHolder(kind),
      text: [kindIcon(looks), ...barText(clip, project, seconds, stats)],
      title: transitionText,
      notes: notesOf(clip, project, stats),
      facts: [transitionText ?? '', ...factsOf(clip, project, stats)].filter(Boolean),
    },
    seconds,
  );
  // The filter drops only false and null. That is why the conditions compare with `> 0`: a bare
  // count of 0 would stay in the list as a part.
  return [
    bar,
    stats && groupClipToggle(clip, state, stats),
    stats && state.openGroups.has(clip.id) && membersCompactButton(clip, state),
    stats && stats.tracks > 0 && groupClipTools(clip, state),
    lanes > 0 && clipLanesToggle(clip, state, lanes),
  ].filter((part) => part !== false && part !== null);
}

/** Empty until the pictures are there (bar-media.ts). A text and a focus area have none. */
function mediaHolder(kind: ClipMediaKind): ViewChild {
  // bar-media.ts finds the holders by their classes and reads the clip's id from the parent
  // element, so a holder has to stay a direct child of the bar.
  if (kind === 'text' || kind === 'focus') return null;
  const hidden = { 'aria-hidden': 'true' };
  if (kind === 'audio') return keyed('wave', view('canvas', { class: 'clip-waveform', ...hidden }));
  // A group's holder has both classes: by the first it gets its empty tiles, by the second the
  // picture of its content in each of them.
  const className = kind === 'group' ? 'clip-filmstrip group-filmstrip' : 'clip-filmstrip';
  return keyed('film', view('span', { class: className, ...hidden }));
}

/**
 * The separator is inside the span with the detail, so hiding `bar-time` leaves the bare name.
 */
function barText(clip: Layer, project: Project, seconds: number, stats: GroupStats | null): ViewChild[] {
  const detail = [' · ', ...barDetail(clip, project, seconds, stats)];
  return [clip.name, view('span', { class: 'bar-time' }, ...detail)];
}

/**
 * The order of the cases matters. A group inside another group shows its counts, not its times,
 * and a film that is a group's member shows times, not its speed.
 */
function barDetail(clip: Layer, project: Project, seconds: number, stats: GroupStats | null): ViewChild[] {
  const range = clip.timing ?? OPEN;
  if (stats) return hasContents(stats) ? countsView(stats) : [lengthText(range, seconds)];
  if (groupParent(project, clip)) {
    // Members are read on their group's clock. With an origin of 10 and a rate of 2, a clip from
    // 12 to 15 reads as 4 s to 10 s.
    const { origin, rate } = groupClock(clip, project);
    const read = (time: number) => formatTime((time - origin) * rate);
    return [`${read(range.start)} – ${read(range.end ?? seconds)}`];
  }
  // A film without a speed reads 1×. Other clips show their span.
  return [clip.video ? `${clip.video.speed ?? 1}×` : spanText(range, seconds)];
}

/**
 * An empty group has no facts, so its label doesn't count zeros.
 */
function factsOf(clip: Layer, project: Project, stats: GroupStats | null): string[] {
  if (stats) return hasContents(stats) ? [countsText(stats)] : [];
  return clip.video ? [videoUsage(clip, project).text] : [];
}

/**
 * The hint about double-clicking comes first for a group and last for a clip. A text clip gets
 * none.
 */
function notesOf(clip: Layer, project: Project, stats: GroupStats | null): string[] {
  const facts = factsOf(clip, project, stats);
  if (stats) return [t('더블클릭: 그룹 내부 열기·닫기'), ...facts];
  return clip.text ? facts : [...facts, t('더블클릭: 효과 트랙 펼치기·접기')];
}

function transitionTitle({ layers }: Project, { type, from }: NonNullable<Layer['transitionIn']>): string {
  // If the earlier clip can't be found, its id stands in for the name.
  const earlier = clipById(layers, from);
  return t('트랜지션: {0} ({1}과 겹친 구간)', transitionLabels[type], earlier?.name ?? from);
}

/** The share of a clip during which it takes over from the earlier one. */
function overlapOf(clip: Layer, project: Project, { start, end }: Span): number {
  // An overlap of 1 s on a clip of 4 s gives 0.25. A clip without length gives 0 instead of a
  // division by zero, and an overlap longer than the clip counts as the whole of it.
  const overlap = transitionSpan(project, clip);
  return overlap && end > start ? Math.min(1, (overlap.end - overlap.start) / (end - start)) : 0;
}

/** Null outside of scenes. */
function sceneColor(project: Project, clip: Layer): string | null {
  const sceneId = sceneOwner(project, clip)?.sceneId;
  if (!sceneId) return null;
  // The faint colour serves both a scene that isn't in the list and one without a colour, so a
  // member never looks as if it had no scene.
  return project.scenes.find((scene) => scene.id === sceneId)?.color ?? 'var(--faint)';
}

/** What a cluster calls its clips. */
function clusterWord(kind: ClipMediaKind): string {
  // Built on each call, so the words follow the current language. The `Record` type makes a new
  // kind without a word an error.
  const words: Record<ClipMediaKind, string> = {
    video: t('영상'),
    image: t('이미지'),
    audio: t('음성'),
    text: t('자막'),
    shape: t('도형'),
    lamp: t('빛'),
    group: t('그룹'),
    focus: t('포커스'),
  };
  return words[kind];
}

/** It can't be pressed: whoever zooms in finds the clips themselves. */
function clusterBar({ clips, kind, start, end }: Cluster, { seconds }: TimelineState): View {
  const word = clusterWord(kind);
  const text = t('{0} {1}개 · {2} – {3}', word, clips.length, formatTime(start), formatTime(end));
  // The ids are also the view's key, so a cluster that gains or loses a clip counts as another
  // bar. `clips[0]!` below needs at least one clip in a cluster.
  const members = clips.map(({ id }) => id).join(' ');
  const hint = t('타임라인을 확대하면 개별 클립을 편집할 수 있습니다.');
  // There is no `data-range-id` here, the attribute by which the key handlers in bar-keys.ts find
  // a bar, so they pass a cluster over.
  return keyed(
    `cluster/${members}`,
    view(
      'button',
      {
        type: 'button',
        class: 'timeline-bar layer-range cluster-range',
        disabled: true,
        'data-cluster': '1',
        'data-members': members,
        'data-media': kind,
        'data-range-name': clips[0]!.name,
        'aria-label': text,
        title: `${hint}\n${clips.map(({ name }) => name).join(', ')}`,
        style: barPlace({ start, end }, seconds),
      },
      view('span', { class: 'bar-text' }, kindIcon(kind), text),
    ),
  );
}
