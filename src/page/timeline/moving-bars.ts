/** Moves the timeline's bars in place while they are dragged, so that no row is built anew under the pointer. */
import { isGroup } from '#core/document/group-model.ts';
import type { Layer } from '#core/document/types.ts';
import type { TimeRange } from '#core/effects/types.ts';
import { qsa } from '../kit/elements.ts';
import { effectRows } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import { formatTime } from '../session/time-format.ts';
import { timelineSeconds } from './space.ts';

const MIN_WIDTH = 10;

export interface BarPlace {
  left: string;
  width: string;
}

/** Where a range's bar lies on a timeline of so many seconds. */
export function barPlace(range: TimeRange, seconds: number): BarPlace {
  const { start, end } = shownSpan(range, seconds);
  const part = (time: number) => `${(time / seconds) * 100}%`;
  return { left: part(start), width: `max(${MIN_WIDTH}px, ${part(end - start)})` };
}

function shownSpan({ start, end }: TimeRange, seconds: number): { start: number; end: number } {
  const from = Math.min(seconds, start);
  return { start: from, end: Math.max(from, Math.min(seconds, end ?? seconds)) };
}

/** `clip` is given for a clip's own bar, not for those of its effects. */
export function barText(name: string, range: TimeRange, seconds: number, clip?: Layer): string {
  const { start, end } = shownSpan(range, seconds);
  const length = formatTime(end - start);
  if (!clip || isGroup(clip)) return `${name} · ${length}`;
  if (clip.video) return `${name} · ${clip.video.speed ?? 1}×`;
  return `${name} · ${formatTime(start)} – ${formatTime(end)}`;
}

/** Brings every bar, and the tools on group bars, to the present time of what it stands for. */
export function moveBars(): void {
  const seconds = timelineSeconds();
  const clips = new Map(session.state.layers.map((clip) => [clip.id, clip]));
  const ranges = new Map(
    effectRows().flatMap(({ lane }) => lane.effects.map((range) => [range.id, range] as const)),
  );
  for (const bar of qsa('[data-range-id]')) {
    const { rangeId = '', layerId = '', rangeName = '' } = bar.dataset;
    const clip = rangeId === 'display' ? clips.get(layerId) : undefined;
    const range = clip ? (clip.timing ?? { start: 0, end: null }) : ranges.get(rangeId);
    if (!range) continue;
    place(bar, barPlace(range, seconds));
    const { start, end } = shownSpan(range, seconds);
    write(bar, barText(rangeName, range, seconds, clip));
    const spoken = `${rangeName} ${formatTime(start)} – ${formatTime(end)}`;
    if (bar.ariaLabel !== spoken) bar.ariaLabel = spoken;
  }
  for (const tools of qsa('.group-clip-tools')) {
    const group = clips.get(tools.dataset.layerId ?? '');
    if (group?.timing) place(tools, barPlace(group.timing, seconds));
  }
}

function place({ style }: HTMLElement, { left, width }: BarPlace): void {
  if (style.left !== left) style.left = left;
  if (style.width !== width) style.width = width;
}

/** The icon in front of the text stays. */
function write(bar: HTMLElement, text: string): void {
  const label = bar.querySelector('.bar-text');
  if (!label || label.textContent === text) return;
  const words = Array.from(label.childNodes).find((node) => node.nodeType === Node.TEXT_NODE);
  if (words) words.nodeValue = text;
  else label.append(text);
}
