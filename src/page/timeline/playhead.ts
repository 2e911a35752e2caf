/** The playhead on the timeline, and the view that follows it by pages during playback. */
import { control, windowOf } from '../kit/elements.ts';
import { playheadTime, session } from '../session/session.ts';
import { updateOutputMarkers } from './output-flags.ts';
import { measureTimeline, timelineSeconds } from './space.ts';

/** How long the view waits after the person scrolled, and between two looks at the layout, in milliseconds. */
const WAIT = { afterScroll: 3000, between: 200 };
/** Where a page begins before the playhead, and where it ends behind it, in pixels. */
const ROOM = { left: 30, right: 30 };

let line: HTMLElement | null = null;
let head: HTMLElement | null = null;
/** What was last written into the line. */
let gap: { mark: HTMLElement | null; background: string } = { mark: null, background: '' };
/** The share of the pane at which the playhead stood the last time. */
let lastShare = 0;
let userScrolledAt = -1e9;
let pagedAt = -1e9;

export function markUserScroll(): void {
  userScrolledAt = performance.now();
}

/** Places the playhead without a look at the layout, since every frame of a playback does it. */
export function updateTimelinePlayhead(): void {
  updateOutputMarkers();
  const root = control('effectTimeline');
  if (!line?.isConnected) line = root.querySelector('.timeline-playhead');
  if (!head?.isConnected) head = root.querySelector('.ruler-head');
  const share = playheadTime() / timelineSeconds();
  line?.style.setProperty('--p', String(share));
  if (head) head.style.left = `${share * 100}%`;
  const isBack = share < lastShare - 1e-6;
  lastShare = share;

  const now = performance.now();
  if (!session.playing || session.timelineDrag || now - userScrolledAt <= WAIT.afterScroll) return;
  if (!isBack && now - pagedAt < WAIT.between) return;
  pagedAt = now;
  // At a frame's start the layout is clean, and reading it costs nothing.
  windowOf(root).requestAnimationFrame(() => pagePlayhead(root, share, isBack));
}

/** Turns the page when the playhead has left the view to the right, or jumped back out of it. */
function pagePlayhead(root: HTMLElement, share: number, isBack: boolean): void {
  const box = session.playing && !session.timelineDrag && measureTimeline();
  if (!box) return;
  const x = box.left + box.width * share;
  if (x > box.viewRight - ROOM.right || (isBack && x < box.viewLeft)) {
    root.scrollLeft += x - box.viewLeft - ROOM.left;
  }
}

/** Scrolls sideways so that the playhead stands in the middle. */
export function revealPlayhead(): void {
  revealTime(playheadTime());
}

/** Scrolls sideways so that a time stands in the middle. With `ifHidden`, one that is in sight stays where it is. */
export function revealTime(seconds: number, { ifHidden = false } = {}): void {
  const box = measureTimeline();
  if (!box) return;
  const x = box.left + (box.width * seconds) / timelineSeconds();
  if (ifHidden && x >= box.viewLeft && x <= box.viewRight - ROOM.right) return;
  const root = control('effectTimeline');
  root.scrollLeft = Math.max(0, root.scrollLeft + x - (box.viewLeft + box.viewRight) / 2);
}

/** Measures where the line crosses the head of the docked section, and returns what leaves the line out there. */
export function updatePlayheadGap(): () => void {
  const root = control('effectTimeline');
  const mark = root.querySelector<HTMLElement>('.timeline-playhead');
  if (!mark) return () => {};
  const strip = root.querySelector('.timeline-body .section-head')?.getBoundingClientRect();
  let background = '';
  if (strip?.height) {
    const { top } = mark.getBoundingClientRect();
    const [from, to] = [Math.round(strip.top - top), Math.round(strip.bottom - top)];
    const color = 'var(--danger)';
    background = `linear-gradient(${color} 0 ${from}px, #0000 ${from}px ${to}px, ${color} ${to}px)`;
  }
  return () => {
    if (gap.mark === mark && gap.background === background) return;
    gap = { mark, background };
    mark.style.background = background;
  };
}
