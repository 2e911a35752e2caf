/**
 * What rides on bars: the switches that open a group or a clip's effect lanes, and a group's tools. They stand beside
 * the bar in its track cell and are kept on its visible part (`stickToView`) by their `data-from` and `data-to`.
 */

import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { iconView, keyed, type View, type ViewChild, type ViewProps, view } from '../../kit/view.ts';
import type { GroupStats } from '../counts.ts';
import { renameButton, visibilityButton } from '../rows/row-buttons.ts';
import type { TimelineState } from '../timeline-state.ts';
import { percent, shownSpan } from './range-bar.ts';

/** A bar that shows less of itself, in pixels, has no room for a chip. */
export const MIN_CLIP_TOGGLE = 96;

export function countSpan(className: string, count: number): View {
  return view('span', { class: className }, String(count));
}

export function countsText({ tracks, effects }: GroupStats): string {
  return t('트랙 {0}개 · 효과 {1}개', tracks, effects);
}

/** The same with each number in an element of its own, wherever the language puts it. */
export function countsView({ tracks, effects }: GroupStats): ViewChild[] {
  // The words depend on how many there are.
  const marked = (count: number, mark: string) => ({ valueOf: () => count, toString: () => mark });
  const text = t('트랙 {0}개 · 효과 {1}개', marked(tracks, '\u0001'), marked(effects, '\u0002'));
  const pieces = text.split(/([\u0001\u0002])/);
  return pieces.map((piece) => {
    if (piece === '\u0001') return countSpan('count-tracks', tracks);
    return piece === '\u0002' ? countSpan('count-effects', effects) : piece;
  });
}

export const hasContents = ({ tracks, effects }: GroupStats): boolean => tracks > 0 || effects > 0;

/** Pixels between a chip and its bar's ends. */
interface ChipRoom {
  inset?: number;
  gap?: number;
}

function chip(
  key: string,
  clip: Layer,
  { seconds }: TimelineState,
  { inset = 4, gap }: ChipRoom,
  props: ViewProps & { class: string },
  ...children: ViewChild[]
): View {
  const { start, end } = shownSpan(clip.timing ?? { start: 0, end: null }, seconds);
  const place = {
    'data-from': start / seconds,
    'data-to': end / seconds,
    'data-inset': inset === 4 ? undefined : inset,
    'data-gap': gap,
  };
  const style = { left: `calc(${percent(start / seconds)} + ${inset}px)` };
  return keyed(
    `${key}/${clip.id}`,
    view('button', { type: 'button', ...props, ...place, style }, ...children),
  );
}

/** Opens and closes a group's rows. */
export function groupClipToggle(clip: Layer, state: TimelineState, stats: GroupStats): View {
  const isOpen = state.openGroups.has(clip.id);
  const action = isOpen ? t('그룹 내부 접기: ') : t('그룹 내부 펼치기: ');
  const label = [action + clip.name, hasContents(stats) && countsText(stats)].filter(Boolean).join(' · ');
  return chip(
    'toggle',
    clip,
    state,
    // The tools of a group with tracks stand at its very end.
    { gap: stats.tracks ? 30 : 13 },
    {
      class: 'group-clip-toggle',
      'data-group-toggle': clip.id,
      'aria-expanded': String(isOpen),
      'aria-label': label,
      title: label + t(' · 그룹 클립 더블클릭으로도 전환'),
    },
    hasContents(stats) && `${stats.tracks}·${stats.effects}`,
  );
}

/** Opens and closes the effect lanes of a clip's track. */
export function clipLanesToggle(clip: Layer, state: TimelineState, count: number): View {
  const isOpen = state.openTracks.has(clip.trackId ?? clip.id);
  const action = isOpen ? t('효과 트랙 접기: ') : t('효과 트랙 펼치기: ');
  const label = `${action}${clip.name} · ${count}`;
  return chip(
    'lanes',
    clip,
    state,
    { inset: 11, gap: 13 },
    {
      class: 'group-clip-toggle clip-lanes-toggle',
      'data-lanes-toggle': clip.id,
      'aria-expanded': String(isOpen),
      'aria-label': label,
      title: label + t(' · 클립 더블클릭으로도 전환'),
    },
    String(count),
  );
}

/** Keeps the member rows of an open group low or tall. */
export function membersCompactButton(clip: Layer, state: TimelineState): View {
  const isCompact = !state.tallGroups.has(clip.id);
  const title = isCompact
    ? t('내부 행 높이: 컴팩트 · 클릭하면 항상 펼침')
    : t('내부 행 높이: 항상 펼침 · 클릭하면 컴팩트');
  return chip(
    'members',
    clip,
    state,
    { inset: 2, gap: 0 },
    {
      class: 'group-clip-toggle members-compact-toggle',
      'data-members-toggle': clip.id,
      'data-anchor': 'left',
      'aria-pressed': String(isCompact),
      'aria-label': `${title} · ${clip.name}`,
      title: `${title} · ${clip.name}`,
    },
    iconView('compact'),
  );
}

/** The switch for a group's sound, and the button that renames it. */
export function groupClipTools(clip: Layer, { seconds }: TimelineState): View {
  const { start, end } = shownSpan(clip.timing ?? { start: 0, end: null }, seconds);
  const from = start / seconds;
  const to = end / seconds;
  const mute = visibilityButton('mute-group', clip.name, !clip.audioMuted, true);
  return keyed(
    `tools/${clip.id}`,
    view(
      'div',
      {
        class: 'group-clip-tools',
        'data-layer-id': clip.id,
        'data-from': from,
        'data-to': to,
        style: { left: percent(from), width: percent(to - from) },
      },
      { ...mute, props: { ...mute.props, class: `${mute.props.class} group-clip-mute` } },
      renameButton('rename-group', clip.name + t(' 그룹'), 'group-clip-rename'),
    ),
  );
}
