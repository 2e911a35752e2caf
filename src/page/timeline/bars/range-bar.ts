/**
 * The bar of a time range: a clip's own range on its track's row, or an effect's on a lane. Gestures, keys and menus
 * find the range by the bar's data attributes.
 */
import type { Span } from '#core/clips/time-span.ts';
import { isolated, t } from '#core/language/i18n.ts';
import type { PresetId, TimeRange } from '#core/records/effects.ts';
import { effectIcon } from '../../kit/icons.ts';
import { iconView, keyed, type View, type ViewChild, type ViewProps, view } from '../../kit/view.ts';
import { formatTime } from '../../session/time-format.ts';

/** The `data-range-id` of a clip's own range. */
export const CLIP_RANGE = 'display';

const MIN_WIDTH = 10;

/** The part of a range that a timeline of so many seconds shows. */
export function shownSpan({ start, end }: TimeRange, seconds: number): Span {
  const from = Math.min(seconds, start);
  return { start: from, end: Math.max(from, Math.min(seconds, end ?? seconds)) };
}

/** Where a range's bar lies in its track cell. `--at` and `--to` are its ends as shares of that, for its text. */
export function barPlace(range: TimeRange, seconds: number): Readonly<Record<string, string>> {
  const { start, end } = shownSpan(range, seconds);
  return {
    left: percent(start / seconds),
    width: `max(${MIN_WIDTH}px, ${percent((end - start) / seconds)})`,
    '--at': String(start / seconds),
    '--to': String(end / seconds),
  };
}

/** A share of the tracks pane. Six digits hold a frame's place in a day. */
export function percent(share: number): string {
  return `${Math.round(share * 1e8) / 1e6}%`;
}

/** "1초 – 2.5초" */
export function spanText({ start, end }: TimeRange, seconds: number): string {
  return `${formatTime(start)} – ${formatTime(end ?? seconds)}`;
}

export function lengthText({ start, end }: TimeRange, seconds: number): string {
  return formatTime(Math.max(0, (end ?? seconds) - start));
}

export interface RangeBar {
  /** The clip; for an effect's range the track that holds its lane. */
  layerId: string;
  rangeId: string;
  range: TimeRange;
  name: string;
  selected: boolean;
  className: string;
  /** Of an effect's range only. */
  preset?: PresetId;
  props?: ViewProps;
  style?: Readonly<Record<string, string>>;
  /** Stands first in the bar: the clip's pictures or its waveform. */
  media?: ViewChild;
  /** In place of the name and the time. */
  text?: readonly ViewChild[];
  /** Further lines of the tooltip. */
  notes?: readonly string[];
  /** What a screen reader says after the name and the time. The tooltip repeats those, and is about the pointer. */
  facts?: readonly string[];
  /** In place of the whole tooltip's beginning. */
  title?: string;
}

export function rangeBar(bar: RangeBar, seconds: number): View {
  const { layerId, rangeId, range, name, preset, selected, notes = [], facts = [], text } = bar;
  const time = preset ? lengthText(range, seconds) : spanText(range, seconds);
  const told = preset ? t('{0} 동안 ({1})', time, spanText(range, seconds)) : time;
  const title = bar.title ?? `${isolated(name)} · ${told}\n${dragHint(preset)}`;
  const props = {
    type: 'button',
    class: `timeline-bar ${bar.className}`,
    'data-layer-id': layerId,
    'data-range-id': rangeId,
    'data-range-name': name,
    'data-preset': preset,
    'aria-label': `${name} ${told}`,
    'aria-description': facts.join(' · '),
    'aria-pressed': String(selected),
    ...bar.props,
    title: [title, ...notes].join('\n'),
    style: {
      ...barPlace(range, seconds),
      ...bar.style,
    },
  };
  const label = view('span', { class: 'bar-text' }, ...(text ?? [`${name} · ${time}`]));
  return keyed(
    `${layerId}/${rangeId}`,
    view(
      'button',
      props,
      bar.media,
      preset && iconView(effectIcon(preset)),
      label,
      preset !== 'enter' && handle('start'),
      preset !== 'exit' && handle('end'),
    ),
  );
}

function handle(edge: 'start' | 'end'): View {
  return view('span', { class: `time-handle ${edge}`, 'data-edge': edge });
}

function dragHint(preset: PresetId | undefined): string {
  if (preset === 'enter') {
    return t('클립 시작 고정 · 오른쪽 핸들: 등장 시간 · 위아래 드래그: 효과 트랙 이동');
  }
  if (preset === 'exit') {
    return t('클립 끝 고정 · 왼쪽 핸들: 퇴장 시간 · 위아래 드래그: 효과 트랙 이동');
  }
  return t('드래그: 이동 · 양끝: 길이 조절 · Alt: 자유 이동');
}
