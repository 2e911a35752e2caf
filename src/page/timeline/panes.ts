/**
 * What on the timeline is placed by measuring: the least height of its panes, the grip on the docked section's head,
 * the gap that the head leaves in the playhead, the shades outside of the output range, and the ruler's marks.
 */
import { control, styleOf, windowOf } from '../kit/elements.ts';
import { updateOutputMarkers } from './output-flags.ts';
import { updatePlayheadGap } from './playhead.ts';
import { runningGestures } from './running-gestures.ts';
import { measureView } from './space.ts';
import { renderTimelineTicks } from './ticks.ts';

let pending: { readonly win: Window; readonly id: number } | null = null;

function writeVariable({ style }: HTMLElement, name: string, value: string): void {
  if (style.getPropertyValue(name) !== value) style.setProperty(name, value);
}

/** One pass over everything that is measured, now. */
export function syncTimelinePanes(): void {
  measureView();
  updateOutputMarkers(true);
  const root = control('effectTimeline');
  const { paddingTop, paddingBottom } = styleOf(root);
  const height = root.clientHeight - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom);
  writeVariable(root, '--tl-vh', `${Math.max(0, height || 0)}px`);
  const dock = root.querySelector<HTMLElement>('.timeline-body > .dock');
  if (dock) writeVariable(dock, '--scrolled', `${root.scrollLeft}px`);
  updateStripGrip();
}

/** Puts the grip onto the head of the docked section, or out of sight without one. */
export function updateStripGrip(): void {
  updatePlayheadGap();
  const root = control('effectTimeline');
  const split = root.parentElement;
  const head = root.querySelector('.timeline-body .section-head');
  if (!split) return;
  if (!head) {
    writeVariable(split, '--strip-y', '-99px');
    return;
  }
  const { top, height } = head.getBoundingClientRect();
  const style = styleOf(root);
  const right = Number.parseFloat(style.paddingRight) - Number.parseFloat(style.getPropertyValue('--tl-pl'));
  const y = top - split.getBoundingClientRect().top + height / 2;
  const taken = root.offsetWidth - root.clientWidth + right;
  writeVariable(split, '--strip-y', `${Math.round(y)}px`);
  writeVariable(split, '--strip-r', `${Math.round(taken)}px`);
}

/** One pass in the next frame, however often it is asked for. */
export function scheduleTimelineGeometry(): void {
  const win = windowOf(control('effectTimeline'));
  // While its window is resized or the timeline is zoomed, each frame of that lays it out.
  const isResizing = win.document.body.classList.contains('window-resizing');
  if (runningGestures.zoom || isResizing || pending?.win === win) return;
  cancelTimelineGeometry();
  const id = win.requestAnimationFrame(() => {
    pending = null;
    syncTimelinePanes();
    renderTimelineTicks();
  });
  pending = { win, id };
}

export function cancelTimelineGeometry(): void {
  pending?.win.cancelAnimationFrame(pending.id);
  pending = null;
}
