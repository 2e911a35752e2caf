/** Brings the timeline on the page up to the live project. Only what differs is touched, so it runs after every edit. */

import { clipStart } from '#core/clips/clips.ts';
import { sceneTimelineProject } from '#core/edits/scenes/scene-edit.ts';
import type { Layer } from '#core/records/project.ts';
import { curveView, trackCurve } from '../inspector/video/sound-curves.ts';
import { operationPerformance } from '../kit/diagnostics/performance-overlay.ts';
import { activeElement, control, isElement, styleOf, windowOf } from '../kit/elements.ts';
import { framePainted } from '../kit/next-frame.ts';
import { isTakenUp, isTyping } from '../kit/typing.ts';
import { showIn, view } from '../kit/view.ts';
import { retimeGroupEdit } from '../session/group-upkeep.ts';
import { selectedSegment } from '../session/live-clips.ts';
import { panels } from '../session/panels.ts';
import { clipById } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import { showError } from '../session/status.ts';
import { markMultiSelection } from '../stage/picked-marks.ts';
import { fillBarMedia, fillGroupStrips } from './bars/bar-media.ts';
import { nearestBar } from './bars/nearest-bar.ts';
import { CLIP_RANGE } from './bars/range-bar.ts';
import { timelineCompact } from './density.ts';
import { audioCollapsed, audioOnTop, fitAudioHeight, unfoldFor } from './dock.ts';
import { followNearTime, nearTime } from './near-time.ts';
import { syncTimelinePanes } from './panes.ts';
import { revealTime, updateTimelinePlayhead } from './playhead.ts';
import { builtGroups } from './rows/group-rows.ts';
import { createRowKeeper, type KeepRow } from './rows/kept-rows.ts';
import { expandedTracks } from './rows/open-lanes.ts';
import { timelineRows } from './rows/timeline-rows.ts';
import { syncTimelineSpace, timelineScale, timelineSeconds, viewWidth } from './space.ts';
import { renderTimelineTicks } from './ticks.ts';
import type { TimelineState } from './timeline-state.ts';
import { keepWholeInView, showZoomLevel, stopTimelineZoom } from './zoom.ts';

/** Tracks whose rows have come near the view: only they have bars. */
const nearTracks = new Set<string>();
/** Watches the other tracks, to build their bars when they scroll near. */
let barObserver: IntersectionObserver | null = null;

/**
 * An opened project gets its rows in steps of so many tracks, each in a frame of its own: those of thousands would stop the
 * page for seconds.
 */
const ROWS_AT_ONCE = 300;
let rowLimit = ROWS_AT_ONCE;
let isAddingRows = false;

export function startRowsAnew(): void {
  rowLimit = ROWS_AT_ONCE;
}

async function addFurtherRows(): Promise<void> {
  if (isAddingRows) return;
  isAddingRows = true;
  try {
    const isWhole = () => (session.state.tracks?.length ?? 0) <= rowLimit;
    if (!isWhole()) {
      while (!isWhole()) {
        await framePainted();
        rowLimit += ROWS_AT_ONCE;
        followGesture();
      }
      fillNearRows();
      syncTimelinePanes();
      decorateBars();
    }
    // Rows that come later come at once.
    rowLimit = Number.POSITIVE_INFINITY;
  } finally {
    isAddingRows = false;
  }
}

function timelineState(): TimelineState {
  const { state } = session;
  const seconds = timelineSeconds();
  const { sceneLane, curveEditor } = panels;
  const selectedTrack = session.rowSelTrackId ?? session.selectedTrackId;
  return {
    project: state,
    shown: sceneTimelineProject(state, sceneLane?.activeId),
    seconds,
    pixelsPerSecond: (viewWidth() * timelineScale()) / seconds,
    selectedClip: session.selectedId,
    selectedTrack,
    selectedLane: { trackId: session.selectedTrackId, id: session.selectedEffectTrackId },
    selectedRange: session.selectedEffectId,
    pickedClips: session.multiSelection,
    openTracks: expandedTracks(),
    openGroups: session.expandedGroups,
    tallGroups: session.tallGroups,
    builtGroups: builtGroups(),
    compact: timelineCompact(),
    audioOnTop: audioOnTop(),
    collapsed: audioCollapsed(),
    rowLimit,
    // What is selected is scrolled to by its bar.
    isNear: (trackId) => trackId === selectedTrack || nearTracks.has(trackId),
    near: nearTime(),
    focused: focusedRange(),
    curves: curveEditor ? trackCurve : null,
    sceneRow: sceneLane?.row(),
  };
}

/** The clip or effect whose bar has the focus. */
function focusedRange(): string | undefined {
  const bar = activeElement()?.closest<HTMLElement>('.timeline-body [data-range-id]');
  const { rangeId, layerId } = bar?.dataset ?? {};
  return rangeId === CLIP_RANGE ? layerId : rangeId;
}

/** Lasts through a drag. */
let keepRow: KeepRow | undefined;

/** Shows the rows as they are to be now, and tells whether anything changed. Nothing is measured. */
export function showRows(): boolean {
  keepRow = undefined;
  return showRowsWith(keepRow);
}

/** The same while something is dragged, when nothing but times changes. */
export function followGesture(): void {
  keepRow ??= createRowKeeper();
  showRowsWith(keepRow);
}

function showRowsWith(keep: KeepRow | undefined): boolean {
  const rows = timelineRows(timelineState(), keep);
  const root = control('effectTimeline');
  const names = root.querySelector('.timeline-names-body')!;
  const body = root.querySelector('.timeline-body')!;
  const namesChanged = showIn(
    names,
    rows.map((row) => row.name),
  );
  const playhead = view('div', { class: 'timeline-playhead' });
  const tint = panels.sceneLane?.tint();
  return showIn(body, [tint, ...rows.map((row) => row.track), playhead]) || namesChanged;
}

/** What is being dragged there must stay under the pointer. */
const isHeldOnBar = () => curveView.dragging || session.keyframeDrag;

/** Makes the bars that have come near the view. */
function showNearBars(): boolean {
  if (!followNearTime()) return false;
  showRows();
  markMultiSelection();
  return true;
}

/** After a scroll or a step of a zoom. */
export function followView(): void {
  if (isHeldOnBar() || !showNearBars()) return;
  syncTimelinePanes();
  decorateBars();
}

export function renderTimeline(): void {
  stopTimelineZoom();
  if (isHeldOnBar()) return;
  try {
    retimeGroupEdit();
  } catch (error) {
    showError(error);
    return;
  }
  const began = performance.now();
  syncTimelineSpace();
  showZoomLevel();
  const focus = rememberFocus();
  const hasChanged = showRows();
  if (showNearBars() || hasChanged) {
    fillNearRows();
    fitAudioHeight();
    syncTimelinePanes();
    renderTimelineTicks();
    focus.restore();
    revealOpened();
  }
  decorateBars();
  void addFurtherRows();
  updateTimelinePlayhead();
  const { tracks } = session.state;
  const selected = tracks?.find(({ id }) => id === session.selectedTrackId);
  control('effectCount').textContent = selected?.name ?? '';
  operationPerformance.record('timelineRender', performance.now() - began);
}

/** Gives bars to the rows near the view now, and to the others when they come near it. */
function fillNearRows(): void {
  barObserver?.disconnect();
  const root = control('effectTimeline');
  const waiting = Array.from(
    root.querySelectorAll<HTMLElement>('.timeline-body .timeline-group[data-waiting]'),
  );
  if (!waiting.length) return;
  const { top, bottom, height } = root.getBoundingClientRect();
  const margin = Math.max(200, height);
  const boxes = waiting.map((row) => ({ row, box: row.getBoundingClientRect() }));
  const isNear = ({ box }: { box: DOMRect }) =>
    box.height > 0 && box.bottom >= top - margin && box.top <= bottom + margin;
  const near = boxes.filter(isNear).map(({ row }) => row);
  if (near.length) fillRows(near);

  const { IntersectionObserver } = windowOf(root);
  const observer = new IntersectionObserver(
    (entries) => {
      const rows = entries.filter(({ isIntersecting }) => isIntersecting).map(({ target }) => target);
      for (const row of rows) observer.unobserve(row);
      if (!rows.length) return;
      fillRows(rows as HTMLElement[]);
      syncTimelinePanes();
      decorateBars();
    },
    { root, rootMargin: `${margin}px 0px` },
  );
  for (const row of waiting) if (!near.includes(row)) observer.observe(row);
  barObserver = observer;
}

function fillRows(rows: readonly HTMLElement[]): void {
  const began = performance.now();
  for (const { dataset } of rows) if (dataset.trackId) nearTracks.add(dataset.trackId);
  showRows();
  markMultiSelection();
  operationPerformance.record('timelineBars', performance.now() - began);
}

/** What other parts of the page and slower work put onto bars. */
function decorateBars(): void {
  fillBarMedia();
  fillGroupStrips();
  const root = control('effectTimeline');
  const { curveEditor, keyframeStrip } = panels;
  if (curveEditor) {
    for (const bar of root.querySelectorAll<HTMLElement>('.audio-clip')) {
      const clip = clipById(bar.dataset.layerId);
      if (clip) curveEditor.attach(bar, clip);
    }
  }
  if (keyframeStrip) {
    for (const key of root.querySelectorAll('.kf-dot')) key.remove();
    const lane = root
      .querySelector<HTMLElement>('.effect-range.current')
      ?.closest<HTMLElement>('.timeline-track');
    const range = selectedSegment();
    if (lane && range) keyframeStrip.decorate(lane, range);
  }
}

/** The groups that were open when the rows were last seen to. */
let shownGroups: ReadonlySet<string> = new Set();

/** A group that was opened at the timeline's bottom seemed not to open. */
function revealOpened(): void {
  const before = shownGroups;
  shownGroups = new Set(session.expandedGroups);
  const opened = [...shownGroups].find((id) => !before.has(id));
  if (!opened) return;
  const row = findBar(control('effectTimeline'), CLIP_RANGE, opened);
  revealRow(row?.closest<HTMLElement>('.timeline-group') ?? undefined);
}

/** What was selected when the focus was last seen to. */
let shownSelection = '';
/** The track and the clip whose row was last brought into the view. */
let shownRow = '';

/**
 * The bar with the focus keeps it, and its height in the view, also when its range got another bar. But when something
 * else has been selected the keys go on with that: Delete must not take what was pressed before.
 */
function rememberFocus(): { restore(): void } {
  const { selectedId, selectedTrackId, selectedEffectTrackId, selectedEffectId } = session;
  const range = selectedEffectId && [selectedTrackId, selectedEffectTrackId, selectedEffectId];
  const selection = JSON.stringify([selectedId, range]);
  const isOther = selection !== shownSelection;
  shownSelection = selection;
  // While a bar is held, its row stays under the hand: this changes when it is let go.
  const selectedRow = JSON.stringify([session.rowSelTrackId, session.rowSelLayerId]);
  const isOtherRow = selectedRow !== shownRow;
  shownRow = selectedRow;
  const root = control('effectTimeline');
  const { activeElement } = root.ownerDocument;
  const bar =
    isElement(activeElement) &&
    root.contains(activeElement) &&
    activeElement.closest<HTMLElement>('[data-range-id]');
  if (!bar) return { restore: () => (isOtherRow || isOther) && revealRow(selectedBar(root)) };
  const { rangeId = '', layerId = '', effectTrackId } = bar.dataset;
  const { top, height } = bar.getBoundingClientRect();
  const byKeys = bar.matches(':focus-visible');
  const neighbour = byKeys ? (nearestBar(bar) ?? root.querySelector<HTMLElement>('.timeline-add')) : null;
  // Whoever types a name into the bar stays there, and with nothing selected whoever sees the focus keeps the place.
  const keeps = !isOther || isTyping(activeElement) || (!selectedId && byKeys);
  return {
    restore() {
      const same = bar.isConnected ? bar : findBar(root, rangeId, layerId, effectTrackId);
      const next = (keeps ? same : null) ?? selectedBar(root) ?? (neighbour?.isConnected ? neighbour : root);
      if (next !== bar) next.focus({ preventScroll: true });
      if (next !== same) {
        if (next !== root) revealRow(next);
        return;
      }
      const now = next.getBoundingClientRect();
      rowScroller(next).scrollTop += now.top - top;
      // Whoever has scrolled it out of the view wants to see something else.
      if (isOtherRow || now.height > height) revealRow(next);
    },
  };
}

/** The docked section scrolls by itself, unless the timeline is too low for it to be docked. */
function rowScroller(bar: HTMLElement): HTMLElement {
  const dock = bar.closest<HTMLElement>('.dock');
  return dock && styleOf(dock).position === 'sticky' ? dock : control('effectTimeline');
}

/**
 * Brings a row out from under the ruler and the docked section. One that has just been selected has grown, perhaps out of
 * the view. Its top stays in sight.
 */
function revealRow(bar: HTMLElement | undefined): void {
  if (!bar) return;
  const root = control('effectTimeline');
  const scroller = rowScroller(bar);
  const row = bar.getBoundingClientRect();
  const view = scroller.getBoundingClientRect();
  const isDocked = scroller !== root;
  const heads = isDocked ? '.dock > .section-head' : ':is(.ruler-row, .scene-row)';
  const covered = Array.from(
    root.querySelectorAll(`.timeline-body > ${heads}`),
    (head) => head.getBoundingClientRect().bottom,
  );
  const top = Math.max(view.top, ...covered);
  const dock = isDocked ? null : root.querySelector('.timeline-body > .dock')?.getBoundingClientRect();
  const aboveScrollBar = view.top + scroller.clientTop + scroller.clientHeight;
  const bottom = Math.min(dock?.top ?? aboveScrollBar, aboveScrollBar);
  const hidden = row.top < top ? row.top - top : Math.min(Math.max(0, row.bottom - bottom), row.top - top);
  if (hidden) scroller.scrollTop += hidden;
}

/** Gives the focus to what is selected, so that the keys go on with it. */
export function focusSelected(): void {
  const root = control('effectTimeline');
  (selectedBar(root) ?? root).focus();
}

export function turnToNew(clips: readonly Layer[]): void {
  if (unfoldFor(clips)) revealRow(selectedBar(control('effectTimeline')));
  keepWholeInView(clips);
  if (clips.length) revealTime(Math.min(...clips.map(clipStart)), { ifHidden: true });
  if (activeElement()?.matches(':focus-visible') && !isTakenUp()) focusSelected();
}

/** The bar of the selected range or clip, unless its row is closed. */
function selectedBar(root: HTMLElement): HTMLElement | undefined {
  const { selectedEffectId, selectedEffectTrackId, selectedTrackId, selectedId } = session;
  return selectedEffectId
    ? findBar(root, selectedEffectId, selectedTrackId ?? '', selectedEffectTrackId ?? '')
    : findBar(root, CLIP_RANGE, selectedId ?? '');
}

/** An effect's bar has a lane: the track's others may hold a range of the same id. */
function findBar(
  root: HTMLElement,
  rangeId: string,
  layerId: string,
  laneId?: string,
): HTMLElement | undefined {
  const bars = Array.from(root.querySelectorAll<HTMLElement>('[data-range-id]')).filter(
    ({ dataset }) => dataset.rangeId === rangeId && dataset.layerId === layerId,
  );
  // Lanes may use the same ids, and an effect may have moved to another one.
  return bars.find(({ dataset }) => dataset.effectTrackId === laneId) ?? bars[0];
}

/** Fits everything to the panel's new size: which clips are too narrow, and what the bars show. */
export function refreshTimelineMedia(): void {
  const began = performance.now();
  syncTimelinePanes();
  showRows();
  renderTimelineTicks();
  fillBarMedia(true);
  fillGroupStrips();
  operationPerformance.record('resizeMedia', performance.now() - began);
}
