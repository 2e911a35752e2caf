/** Decides whose menu a right-click on the timeline or the stage opens. What it hits gets selected first. */
import type { Layer } from '#core/records/project.ts';
import { control, isElement } from '../kit/elements.ts';
import { openMenu } from '../kit/menu/popup-menu.ts';
import { selectedSegment } from '../session/live-clips.ts';
import { panels } from '../session/panels.ts';
import { pickEffect, select } from '../session/selection.ts';
import { clipById } from '../session/selection-sets.ts';
import { active, playheadTime, session } from '../session/session.ts';
import { isPresenting } from '../stage/geometry.ts';
import { clipUnder } from '../stage/gestures/press.ts';
import { CLIP_RANGE } from '../timeline/bars/range-bar.ts';
import { dropTime } from '../timeline/drags/drop-time.ts';
import { itemOf, selectItem } from '../timeline/drags/press.ts';
import { clipMenu, type MenuPlace } from './clip-menu.ts';
import { effectMenu, emptyMenu } from './effect-menu.ts';
import { openMarkerMenu, pressMarkerKey } from './markers.ts';

export function installContextMenus(): void {
  const timeline = control('effectTimeline');
  timeline.addEventListener('contextmenu', openMarkerMenu, true);
  timeline.addEventListener('contextmenu', openTimelineMenu);
  timeline.addEventListener('keydown', pressMarkerKey);
  // A click on a marker only moves the playhead: Delete still means the selected clip.
  timeline.addEventListener('mousedown', (event) => {
    if (isElement(event.target) && event.target.closest('[data-marker-id]')) event.preventDefault();
  });
  control('stage').addEventListener('contextmenu', openStageMenu);
}

function openTimelineMenu(event: MouseEvent): void {
  const { target, clientX: x, clientY: y } = event;
  if (!isElement(target) || target.closest('.timeline-names, .cluster-range')) return;
  event.preventDefault();
  panels.library?.cancelItemDrag();
  const page = target.ownerDocument;
  const bar = target.closest<HTMLElement>('.timeline-bar[data-range-id]');
  const { layerId, rangeId } = bar?.dataset ?? {};
  if (!bar || !rangeId) {
    const trackId = target.closest<HTMLElement>('[data-track-id]')?.dataset.trackId;
    const track = session.state.tracks?.find(({ id }) => id === trackId);
    openMenu(x, y, emptyMenu(dropTime(event), track), page);
  } else if (rangeId === CLIP_RANGE) {
    // Nothing clicks onto the clip's own edges: an effect that begins there would lie outside.
    openClipMenu(clipById(layerId), { x, y, at: dropTime(event, 0, []), page });
  } else {
    const item = itemOf(bar);
    if (!item) return;
    // With its lane: others may have a range of the same id.
    selectItem(item);
    pickEffect(rangeId);
    const range = selectedSegment();
    if (range) openMenu(x, y, effectMenu(range), page);
  }
}

function openStageMenu(event: MouseEvent): void {
  const { target, clientX: x, clientY: y } = event;
  event.preventDefault();
  // Nothing is edited in the player, and the menu would lie behind it.
  if (!isElement(target) || isPresenting()) return;
  const place = { x, y, at: playheadTime(), page: target.ownerDocument };
  const boxClip = clipById(target.closest<HTMLElement>('[data-layer-id]')?.dataset.layerId);
  // The selected clip's box lies over all others, also where that is seen behind them.
  const clip = boxClip && boxClip === active() ? boxClip : clipUnder(event, boxClip);
  if (clip) openClipMenu(clip, place);
  else openMenu(x, y, emptyMenu(place.at), place.page);
}

function openClipMenu(pressed: Layer | undefined, place: MenuPlace): void {
  if (!pressed) return;
  const isPicked = session.multiSelection.has(pressed.id);
  if (!isPicked) select(pressed.id);
  // Of a closed group the whole gets selected.
  const clip = isPicked ? pressed : (active() ?? pressed);
  session.selectionKind = 'clip';
  openMenu(place.x, place.y, clipMenu(clip, place), place.page);
}
