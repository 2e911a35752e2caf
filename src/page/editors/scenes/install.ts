/** The lane of scenes on the timeline, and the box of the selected one on the stage. */
import { control, isElement } from '../../kit/elements.ts';
import { setPlaying } from '../../session/clock.ts';
import { addEditor } from '../../session/editors.ts';
import { panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import { followPress } from '../../timeline/drags/pointer.ts';
import { timelineSeconds } from '../../timeline/space.ts';
import {
  activateScene,
  activeScene,
  forgetScene,
  sceneById,
  showSceneBox,
  toggleScene,
} from './lane-state.ts';
import { createSceneBox } from './scene-box.ts';
import { dragScene, stepScene } from './scene-drag.ts';
import { createScene, deleteScene, sceneMenu } from './scene-menu.ts';
import { sceneRow, sceneTint } from './scene-row.ts';

/**
 * Hooks the lane into the editors, the panels and the timeline's root. The listeners sit on the
 * root and look up the bar from each event's target, so bars that are drawn later need none of
 * their own.
 */
export function installScenes(): void {
  const box = createSceneBox();
  addEditor({ overlays: [box.element], frameDrawn: box.draw, grab: box.grab });
  panels.sceneLane = {
    get activeId() {
      // Asked anew at each read; activeScene also drops a selected id whose scene has gone.
      return activeScene()?.id ?? null;
    },
    row: () => sceneRow(session.state.scenes, activeScene()?.id, timelineSeconds()),
    tint: () => sceneTint(session.state.scenes, timelineSeconds()),
    activate: activateScene,
    showAll: forgetScene,
    // Hides the box alone: the scene stays selected and the timeline goes on showing it, unlike
    // showAll.
    deselect: () => showSceneBox(false),
  };

  const root = control('effectTimeline');
  // Ahead of the timeline: a press in the lane never moves the playhead.
  root.addEventListener('pointerdown', press, true);
  root.addEventListener('click', click, true);
  root.addEventListener('contextmenu', openMenu, true);
  root.addEventListener('keydown', pressKey, true);
}

/** The lane itself, and the scene whose bar is meant. */
function hitOf({ target }: Event): { bar: HTMLElement | null; id: string } | null {
  // Three outcomes: null outside the lane, a null bar with the id '' on the lane's free space or
  // its buttons, and a bar with its scene's id.
  if (!isElement(target) || !target.closest('.scene-row')) return null;
  const bar = target.closest<HTMLElement>('[data-scene-id]');
  return { bar, id: bar?.dataset.sceneId ?? '' };
}

function press(event: PointerEvent): void {
  const hit = hitOf(event);
  if (!hit) return;
  // Comes before the checks of bar and button, so that a press on free space or with another
  // button doesn't reach the timeline either.
  event.stopPropagation();
  if (!hit.bar || event.button !== 0) return;
  event.preventDefault();
  setPlaying(false);
  // preventDefault has stopped the browser from focusing the bar, so it is done by hand. pressKey
  // finds its scene through the focused bar.
  hit.bar.focus({ preventScroll: true, focusVisible: false } as FocusOptions);
  const { id } = hit;
  const edge = (event.target as HTMLElement).dataset.sceneEdge;
  const isEdge = edge === 'start' || edge === 'end';
  // One press becomes a drag or a click. An edge offers no click, so pressing it without moving
  // leaves the selection alone.
  followPress(event, () => ({
    holds: 'bar',
    begin: () => dragScene(id, isEdge ? edge : 'move'),
    ...(!isEdge && { click: () => toggleScene(id) }),
  }));
}

function click(event: MouseEvent): void {
  const hit = hitOf(event);
  if (!hit) return;
  event.stopPropagation();
  const { target, detail } = event;
  // A pointer's click has been taken for what the press became.
  if (hit.bar) {
    // A click with detail 0 comes from the keyboard or a script. Toggling on a pointer's click as
    // well would undo what followPress has just done.
    if (!detail) toggleScene(hit.id);
  } else if ((target as HTMLElement).closest('[data-scene-add]')) createScene();
  else if ((target as HTMLElement).closest('[data-scene-all]')) activateScene(null);
}

function openMenu(event: MouseEvent): void {
  const hit = hitOf(event);
  if (!hit) return;
  event.preventDefault();
  event.stopPropagation();
  if (hit.bar) menuAt(hit.bar, event.clientX, event.clientY);
}

function menuAt(bar: HTMLElement, x: number, y: number): void {
  const scene = sceneById(bar.dataset.sceneId);
  if (!scene) return;
  showSceneBox(true);
  panels.menu?.open(x, y, sceneMenu(scene), bar.ownerDocument, bar);
}

function pressKey(event: KeyboardEvent): void {
  const hit = hitOf(event);
  if (!hit?.bar || event.isComposing) return;
  const { key, shiftKey } = event;
  if (key === 'ContextMenu' || (key === 'F10' && shiftKey)) {
    // A key has no pointer position, so the menu opens at the bar's lower left corner.
    const { left, bottom } = hit.bar.getBoundingClientRect();
    menuAt(hit.bar, left, bottom);
  } else if (key === 'Delete' || key === 'Backspace') deleteScene(hit.id);
  else if (key === 'ArrowLeft' || key === 'ArrowRight') stepScene(hit.id, key === 'ArrowLeft' ? -1 : 1);
  else return;
  // Reached only by the keys handled above; all others have returned and go on to the timeline.
  event.preventDefault();
  event.stopPropagation();
}
