/** Puts the timeline into the page. */
import { control, windowOf } from '../kit/elements.ts';
import { panels } from '../session/panels.ts';
import { onWaveform } from '../sound/waveform.ts';
import { installBarKeys } from './bars/bar-keys.ts';
import { installClipNameField } from './clip-name-field.ts';
import { installTimelineDensity, syncTimelineDensity } from './density.ts';
import { fitAudioHeight, hidesSound, installDock } from './dock.ts';
import { clearDrop, installTimelineDrops, previewAssetDrop } from './drags/drops.ts';
import { edgeScroll } from './drags/edge-scroll.ts';
import { installTimelinePointer } from './drags/pointer.ts';
import { installGrid } from './grid.ts';
import { installOutputControls, updateOutputMarkers } from './output-flags.ts';
import { scheduleTimelineGeometry, syncTimelinePanes } from './panes.ts';
import { markUserScroll, revealPlayhead, updateTimelinePlayhead } from './playhead.ts';
import {
  focusSelected,
  followGesture,
  followView,
  refreshTimelineMedia,
  renderTimeline,
  startRowsAnew,
  turnToNew,
} from './render.ts';
import { toggleGroupOpen } from './rows/group-rows.ts';
import { rememberExpandedTrack } from './rows/open-lanes.ts';
import { installRowActions } from './rows/row-actions.ts';
import { installTrackButtons } from './rows/track-buttons.ts';
import { renderTimelineTicks } from './ticks.ts';
import { installTimelineZoom, startAnew, stopTimelineZoom } from './zoom.ts';

/**
 * Meant to run once for a page: another call would append a second pair of bodies and add the
 * listeners again.
 */
export function installTimeline(): void {
  const root = control('effectTimeline');
  const names = document.createElement('div');
  names.className = 'timeline-names-body';
  control('timelineNames').append(names);
  const body = document.createElement('div');
  body.className = 'timeline-body';
  root.append(body);

  // Capturing lets the root hear these even if a bar stops the event on its way up. Passive
  // listeners cannot cancel the event, so the browser need not wait for them before it scrolls.
  const seen = { capture: true, passive: true };
  for (const type of ['wheel', 'touchstart', 'pointerdown'])
    root.addEventListener(type, markUserScroll, seen);
  // In the capture phase, so the zoom is stopped before the press reaches what lies under the
  // pointer. The wrapper keeps the event from being passed on as the argument of stopTimelineZoom.
  root.addEventListener('pointerdown', () => stopTimelineZoom(), true);
  root.addEventListener('scroll', scheduleTimelineGeometry, { passive: true });
  // Bars of streamed sounds show theirs only now.
  onWaveform(scheduleTimelineGeometry);
  installRowActions();
  installDock();
  installTimelineZoom();
  installTimelineDensity();
  installOutputControls();
  installTrackButtons();
  installTimelinePointer();
  installBarKeys();
  installTimelineDrops();
  installGrid();
  installClipNameField();
  control('revealPlayhead').addEventListener('click', revealPlayhead);
  syncTimelineDensity();

  // Other panels reach the timeline through this object and need not import its modules.
  panels.timeline = {
    render() {
      renderTimeline();
      // After the rendering, because the sections to be watched are looked up in the rendered
      // rows.
      watchSizes(root);
    },
    followGesture,
    focusSelected,
    turnToNew,
    placePlayhead: updateTimelinePlayhead,
    revealPlayhead,
    settleZoom: () => stopTimelineZoom(),
    followView,
    layOut() {
      fitAudioHeight();
      syncTimelinePanes();
      renderTimelineTicks();
    },
    refreshMedia: refreshTimelineMedia,
    // A fresh start resets both the zoom and the rows; otherwise only a running zoom is stopped
    // and the rows keep their state.
    reset(fresh) {
      if (fresh) {
        startAnew();
        startRowsAnew();
      } else stopTimelineZoom(false);
    },
    toggleGroup: toggleGroupOpen,
    hidesSound,
    updateOutputMarkers,
    rememberExpanded: rememberExpandedTrack,
    // Looked up at the time of the call, so the scene lane may be installed later or be absent.
    deselectScene: () => panels.sceneLane?.deselect(),
    previewAssetDrop,
    clearDrop,
    edgeScroll,
  };
}

/**
 * The observer in use and the window it belongs to; null until the first render.
 */
let sizes: { readonly win: Window; readonly observer: ResizeObserver } | null = null;

/** An observer reports only what its own window shows, so a timeline that moved gets another one. */
function watchSizes(root: HTMLElement): void {
  const win = windowOf(root);
  // Every render comes through here, so the same window must not get a second observer.
  if (sizes?.win === win) return;
  // The old observer would otherwise go on reporting the same elements beside the new one.
  sizes?.observer.disconnect();
  const observer = new win.ResizeObserver(scheduleTimelineGeometry);
  const watched = [
    root,
    root.parentElement,
    ...root.querySelectorAll('.timeline-names, .timeline-body > .timeline-section'),
  ];
  // The root may have no parent, which leaves a null in the list.
  for (const element of watched) if (element) observer.observe(element);
  sizes = { win, observer };
}
