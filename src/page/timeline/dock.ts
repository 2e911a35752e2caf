/**
 * The lower of the timeline's two sections. It sticks to the bottom of the view at a height of its own, scrolls by
 * itself and folds to its head. It holds the sound tracks, or the media tracks when the person has swapped the two.
 */
import { isAudioSource } from '#core/clips/playback.ts';
import type { Layer } from '#core/records/project.ts';
import { startDrag } from '../kit/drag.ts';
import { control, isElement } from '../kit/elements.ts';
import { readPreference, storePreference } from '../kit/preferences.ts';
import { renderTimeline, syncControls } from '../session/refresh.ts';
import { keepSelectionInSight } from '../session/selection.ts';
import { CLICK_REACH } from './drags/pointer.ts';
import { syncTimelinePanes, updateStripGrip } from './panes.ts';

const AUDIO_KEY = 'vimbrel.audio-h';
const TOP_KEY = 'vimbrel.audio-top';
const COLLAPSED_KEY = 'vimbrel.audio-collapsed';

/** In pixels; the most is a share of the timeline's height. With `curve` the row of a curve is seen whole. */
const HEIGHT = { first: 110, least: 72, most: 0.5, curve: 148 };
/** Dragged lower than this, the section folds. */
const FOLDS_BELOW = 48;

const dock = {
  onTop: readPreference(TOP_KEY) === '1',
  collapsed: readPreference(COLLAPSED_KEY) === '1',
  /** As the person left it, also while a low window has no room for it. 0 until it is known. */
  height: 0,
  /** How many of its tracks show a curve. */
  curves: 0,
};

export function audioOnTop(): boolean {
  return dock.onTop;
}

export function audioCollapsed(): boolean {
  return dock.collapsed;
}

export function setAudioOnTop(value: boolean): void {
  dock.onTop = value;
  storePreference(TOP_KEY, value ? '1' : '0');
  showFold();
}

function setAudioCollapsed(value: boolean): void {
  dock.collapsed = value;
  storePreference(COLLAPSED_KEY, value ? '1' : '0');
  showFold();
}

function showFold(): void {
  if (keepSelectionInSight()) syncControls();
  else renderTimeline();
}

/** Whether the clip's row is in the folded section. */
const isFolded = ({ groupId, src }: Layer) => dock.collapsed && !groupId && isAudioSource(src) !== dock.onTop;

/** Whether the clip can't be seen anywhere. Pictures are still on the stage. */
export const hidesSound = (clip: Layer): boolean => isFolded(clip) && isAudioSource(clip.src);

/** In the folded section nobody would find what they have just added. Tells whether it has unfolded. */
export function unfoldFor(clips: readonly Layer[]): boolean {
  const isHidden = clips.some(isFolded);
  if (isHidden) setAudioCollapsed(false);
  return isHidden;
}

function split(): HTMLElement {
  return control('effectTimeline').parentElement!;
}

function shownHeight(): number {
  return Number.parseFloat(split().style.getPropertyValue('--audio-h'));
}

function setAudioHeight(pixels: number, save = false): void {
  dock.height = pixels;
  const most = Math.max(HEIGHT.least, HEIGHT.most * control('effectTimeline').clientHeight);
  const height = Math.round(Math.max(HEIGHT.least, Math.min(most, pixels)));
  const { style } = split();
  const value = `${height}px`;
  if (style.getPropertyValue('--audio-h') !== value) {
    style.setProperty('--audio-h', value);
    updateStripGrip();
  }
  if (save) storePreference(AUDIO_KEY, String(height));
}

/** The height as it was left, within what the timeline's present height allows. A curve that just appeared makes room. */
export function fitAudioHeight(): void {
  const stored = Number(readPreference(AUDIO_KEY));
  const height = dock.height || (Number.isFinite(stored) && stored > 0 ? stored : HEIGHT.first);
  const curves = split().querySelectorAll('.timeline-names .dock .envelope-on').length;
  setAudioHeight(curves > dock.curves ? Math.max(height, HEIGHT.curve) : height);
  dock.curves = curves;
}

interface Docks {
  names: HTMLElement;
  body: HTMLElement;
}

function docks(): Docks | null {
  const [names, body] = split().querySelectorAll<HTMLElement>('.timeline-section.dock');
  return names && body ? { names, body } : null;
}

/**
 * The half that was brought to where the other one is. It tells of that a frame later, when the other may have gone on
 * and must not come back.
 */
let follower: { half: HTMLElement | null; top: number } = { half: null, top: 0 };

/** Both halves of the section scroll as one, and its head is a handle. */
export function installDock(): void {
  const root = control('effectTimeline');
  // Scrolling doesn't bubble.
  root.addEventListener(
    'scroll',
    ({ target }) => {
      const halves = isElement(target) && target.classList.contains('dock') && docks();
      if (!halves || (target === follower.half && target.scrollTop === follower.top)) return;
      const other = target === halves.body ? halves.names : halves.body;
      if (other.scrollTop === target.scrollTop) return;
      other.scrollTop = target.scrollTop;
      follower = { half: other, top: other.scrollTop };
    },
    { capture: true, passive: true },
  );
  root.addEventListener('wheel', scrollDock, { passive: false });
  root.addEventListener('pointerdown', startAudioResize);
  root.addEventListener('keydown', pressHead);
  root.addEventListener('dblclick', ({ target }) => {
    if (headOf(target)) setAudioCollapsed(!dock.collapsed);
  });
}

/** The section's head, unless one of its buttons was hit. */
function headOf(target: EventTarget | null): HTMLElement | null {
  return isElement(target) && !target.closest('button') ? target.closest<HTMLElement>('.section-head') : null;
}

/** In pixels, for each press of an arrow key. */
const STEP = 16;

/** What the keys do to the section's head. */
function pressHead(event: KeyboardEvent): void {
  const { key, target } = event;
  if (!isElement(target) || !target.matches('.section-grip')) return;
  const step = key === 'ArrowUp' ? STEP : key === 'ArrowDown' ? -STEP : 0;
  if (key !== 'Enter' && !step) return;
  event.preventDefault();
  if (step && !dock.collapsed) setAudioHeight(shownHeight() + step, true);
  else if (step >= 0) setAudioCollapsed(!dock.collapsed);
}

/** The section scrolls to its end before the timeline does. */
function scrollDock(event: WheelEvent): void {
  const { target, deltaX, deltaY, ctrlKey, metaKey } = event;
  const halves = isElement(target) && target.closest('.dock') && docks();
  if (!halves || ctrlKey || metaKey || !deltaY) return;
  const { scrollTop, clientHeight, scrollHeight } = halves.body;
  const room = scrollHeight - clientHeight;
  if (room <= 1 || (deltaY < 0 ? scrollTop <= 0 : scrollTop >= room - 1)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  halves.body.scrollTop += deltaY;
  halves.names.scrollTop = halves.body.scrollTop;
  // Two fingers never go quite straight.
  control('effectTimeline').scrollLeft += deltaX;
}

function startAudioResize(event: PointerEvent): void {
  const head = headOf(event.target);
  const halves = docks();
  if (event.button !== 0 || !head || !halves) return;
  event.preventDefault();
  const start = { y: event.clientY, height: dock.collapsed ? 0 : halves.body.offsetHeight };
  startDrag(event, {
    holder: head,
    passesKeys: true,
    threshold: CLICK_REACH,
    move({ clientY }) {
      const height = start.height + start.y - clientY;
      const folds = height < FOLDS_BELOW;
      if (folds !== dock.collapsed) setAudioCollapsed(folds);
      if (!folds) setAudioHeight(height);
    },
    end({ moved }) {
      // In a low window less is shown than the person wants.
      if (moved) setAudioHeight(shownHeight(), true);
      syncTimelinePanes();
    },
  });
}
