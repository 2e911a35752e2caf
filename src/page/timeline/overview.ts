/** Shows the tracks with their clips as bars. A press on a bar selects its clip. */
import { clipSpan } from '#core/document/time-span.ts';
import { trackGroups } from '#core/document/track-order.ts';
import type { Layer } from '#core/document/types.ts';
import { control } from '../kit/elements.ts';
import { panels, type TimelineHandle } from '../session/panels.ts';
import { clipMediaKind, select } from '../session/selection.ts';
import { sceneSeconds, session } from '../session/session.ts';
import { installOutputControls, updateOutputMarkers } from './output-flags.ts';
import { installTrackButtons } from './track-buttons.ts';

/**
 * Stands in for the handle's methods that have no work here, so that callers can call each of them
 * without a check.
 */
const nothing = () => {};

/**
 * Adds an empty body to the timeline and registers the handle. It calls no render() itself, so
 * tracks and bars come with the first call from elsewhere.
 */
export function installTimelineOverview(): void {
  const rows = document.createElement('div');
  rows.className = 'timeline-body';
  const playhead = document.createElement('i');
  playhead.className = 'timeline-playhead';
  control('effectTimeline').append(rows);

  const handle: TimelineHandle = {
    render() {
      const { layers, tracks } = session.state;
      // Everything is built anew, bars and their listeners included, so no reference to a bar may
      // be kept across a render.
      rows.replaceChildren(
        createRuler(),
        ...trackGroups(layers, tracks).map(({ clips }) => {
          const row = document.createElement('div');
          row.style.setProperty('--row', '32px');
          row.className = 'timeline-group track-row';
          const track = document.createElement('div');
          track.className = 'timeline-track';
          track.append(...clips.map(clipBar));
          row.append(track);
          return row;
        }),
      );
      // The same playhead element lasts through all renders. replaceChildren has just taken it
      // out, so it must be put back, after the rows.
      rows.append(playhead);
      handle.placePlayhead();
      updateOutputMarkers(true);
    },
    placePlayhead() {
      // A share of the whole length, not pixels: frame 150 of 600 gives 0.25.
      playhead.style.setProperty('--p', String(session.frame / session.state.durationInFrames));
      updateOutputMarkers();
    },
    toggleGroup(id) {
      // delete() tells whether the id was there, so one call closes an open group or opens a
      // closed one. Only the set changes; nothing is drawn here.
      if (!session.expandedGroups.delete(id)) session.expandedGroups.add(id);
    },
    revealPlayhead: nothing,
    settleZoom: nothing,
    layOut: nothing,
    refreshMedia: nothing,
    reset: nothing,
    updateOutputMarkers,
    rememberExpanded: nothing,
    deselectScene: nothing,
    drawSceneBox: nothing,
    dropPlacementPreview: nothing,
  };
  panels.timeline = handle;
  installOutputControls();
  installTrackButtons();
}

function createRuler(): HTMLElement {
  const row = document.createElement('div');
  row.className = 'track-row ruler-row';
  const ruler = document.createElement('div');
  ruler.className = 'timeline-track timeline-ruler';
  ruler.append(
    ...['range-track', 'range-bar', 'range-edge start', 'range-edge end'].map((className) => {
      const part = document.createElement('i');
      part.className = className;
      return part;
    }),
  );
  row.append(ruler);
  return row;
}

function clipBar(clip: Layer): HTMLButtonElement {
  const seconds = sceneSeconds();
  const { start, end } = clipSpan(clip, seconds);
  const bar = document.createElement('button');
  bar.type = 'button';
  bar.className = 'timeline-bar layer-range';
  // Worked out while the bar is built, from the selection at that moment.
  bar.classList.toggle('selected-clip', clip.id === session.selectedId);
  // All bars share this range id, so layerId is what tells them apart.
  bar.dataset.rangeId = 'display';
  bar.dataset.layerId = clip.id;
  bar.dataset.media = clipMediaKind(clip);
  // Shares of the scene's length, so bars follow the track's width without measuring. In a scene
  // of 20 seconds, a clip from 5 to 10 gets left 25% and width 25%.
  bar.style.left = `${(start / seconds) * 100}%`;
  bar.style.width = `${((end - start) / seconds) * 100}%`;
  bar.textContent = clip.name;
  bar.addEventListener('pointerdown', () => select(clip.id));
  return bar;
}
