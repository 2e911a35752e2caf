/** Moves the timeline's bars in place while they are dragged, so that no row is built anew under the pointer. */
import { isGroup } from '#core/document/group-model.ts';
import type { Layer } from '#core/document/types.ts';
import type { TimeRange } from '#core/effects/types.ts';
import { qsa } from '../kit/elements.ts';
import { effectRows } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import { barPlace, CLIP_RANGE, lengthText, spanText } from './range-bar.ts';
import { timelineSeconds } from './space.ts';

const WHOLE: TimeRange = { start: 0, end: null };

/** What a bar says during a drag. `clip` is given for a clip's own bar, not for those of its effects. */
export function movingText(name: string, range: TimeRange, seconds: number, clip?: Layer): string {
  if (!clip || isGroup(clip)) return `${name} · ${lengthText(range, seconds)}`;
  return `${name} · ${clip.video ? `${clip.video.speed ?? 1}×` : spanText(range, seconds)}`;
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
    const clip = rangeId === CLIP_RANGE ? clips.get(layerId) : undefined;
    const range = clip ? (clip.timing ?? WHOLE) : ranges.get(rangeId);
    if (!range) continue;
    place(bar, range, seconds);
    write(bar, movingText(rangeName, range, seconds, clip));
    const spoken = `${rangeName} ${spanText(range, seconds)}`;
    if (bar.ariaLabel !== spoken) bar.ariaLabel = spoken;
  }
  for (const tools of qsa('.group-clip-tools')) {
    const group = clips.get(tools.dataset.layerId ?? '');
    if (group) place(tools, group.timing ?? WHOLE, seconds);
  }
}

function place({ style }: HTMLElement, range: TimeRange, seconds: number): void {
  const { left, width } = barPlace(range, seconds);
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
