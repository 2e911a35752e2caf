/**
 * What on the timeline is placed by measuring: the least height of its panes, the grip on the docked section's head,
 * the gap that the head leaves in the playhead, the shades outside of the output range, the chips on bars, and the
 * ruler's marks.
 */
import { control, styleOf, windowOf } from '../kit/elements.ts';
import { writeVariable } from '../kit/view.ts';
import { panels } from '../session/panels.ts';
import { fillBarMedia } from './bars/bar-media.ts';
import { stickToView } from './bars/stick-to-view.ts';
import { runningGestures } from './drags/running-gestures.ts';
import { placeOutputMarkers } from './output-flags.ts';
import { updatePlayheadGap } from './playhead.ts';
import { measureView } from './space.ts';
import { renderTimelineTicks } from './ticks.ts';

let pending: { readonly win: Window; readonly id: number } | null = null;

/** One pass over everything that is measured, now. It looks at the layout first and writes afterwards. */
export function syncTimelinePanes(): void {
  keepPlace();
  measureView();
  const steps = [placeOutputMarkers(), placePanes(), placeGrip(), updatePlayheadGap(), stickToView()];
  for (const write of steps) write();
}

/** How far the panes were scrolled, and how wide that of the tracks would be at a scale of 1. */
let seen: {
  readonly page: Document;
  readonly pane: number;
  readonly left: number;
  readonly top: number;
} | null = null;

/** Panes that get another width, or move into another window, go on showing the same time and the same rows. */
function keepPlace(): void {
  const root = control('effectTimeline');
  const page = root.ownerDocument;
  const ruler = root.querySelector('.timeline-ruler')?.getBoundingClientRect().width;
  if (!ruler) return;
  const pane = ruler / (Number(root.style.getPropertyValue('--tzoom')) || 1);
  if (seen) {
    const hasMoved = seen.page !== page;
    if (hasMoved || Math.abs(seen.pane - pane) > 0.5) root.scrollLeft = (seen.left * pane) / seen.pane;
    if (hasMoved) root.scrollTop = seen.top;
  }
  seen = { page, pane, left: root.scrollLeft, top: root.scrollTop };
}

function placePanes(): () => void {
  const root = control('effectTimeline');
  const { paddingTop, paddingBottom } = styleOf(root);
  const height = root.clientHeight - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom);
  const { scrollLeft } = root;
  const dock = root.querySelector<HTMLElement>('.timeline-body > .dock');
  return () => {
    writeVariable(root, '--tl-vh', `${Math.max(0, height || 0)}px`);
    if (dock) writeVariable(dock, '--scrolled', `${scrollLeft}px`);
  };
}

/** The grip lies on the head of the docked section, or out of sight without one. */
function placeGrip(): () => void {
  const root = control('effectTimeline');
  const split = root.parentElement!;
  const head = root.querySelector('.timeline-body .section-head');
  if (!head) return () => writeVariable(split, '--strip-y', '-99px');
  const { top, height } = head.getBoundingClientRect();
  const style = styleOf(root);
  const right = Number.parseFloat(style.paddingRight) - Number.parseFloat(style.getPropertyValue('--tl-pl'));
  const y = top - split.getBoundingClientRect().top + height / 2;
  const taken = root.offsetWidth - root.clientWidth + right;
  return () => {
    writeVariable(split, '--strip-y', `${Math.round(y)}px`);
    writeVariable(split, '--strip-r', `${Math.round(taken)}px`);
  };
}

/** After the docked section's head has moved. */
export function updateStripGrip(): void {
  for (const write of [placeGrip(), updatePlayheadGap(), stickToView()]) write();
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
    // Very long bars show their pictures around the view only.
    fillBarMedia();
    panels.timeline?.followView();
  });
  pending = { win, id };
}

export function cancelTimelineGeometry(): void {
  pending?.win.cancelAnimationFrame(pending.id);
  pending = null;
}
