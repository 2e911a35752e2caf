/** The stage as a player that fills the screen: a press plays and pauses, and a bar of controls hides when idle. */
import { t } from '#core/language/i18n.ts';
import { activeElement, control, focusedWindow, isElement } from '../kit/elements.ts';
import { setIcon } from '../kit/icons.ts';
import { passFullScreen } from '../kit/windows/panel-windows.ts';
import { playheadBounds, seekTo, setPlaying } from '../session/clock.ts';
import { panels } from '../session/panels.ts';
import { draw } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { isPresenting, view } from './geometry.ts';
import { applyView, fitView } from './view.ts';

/** How long the bar stays after the pointer's last move, in milliseconds. */
const IDLE_AFTER = 2000;
/** Keys that step the bar's slider, not the editor's playhead. */
const SLIDER_KEYS = new Set([
  'ArrowLeft',
  'ArrowRight',
  'ArrowUp',
  'ArrowDown',
  'Home',
  'End',
  'PageUp',
  'PageDown',
]);

/** Full screen under the name that older browsers of one maker give it. */
interface PrefixedDocument extends Document {
  webkitFullscreenElement?: Element | null;
  webkitExitFullscreen?(): Promise<void> | void;
}
interface PrefixedElement extends HTMLElement {
  webkitRequestFullscreen?(): Promise<void> | void;
}

interface PresentBar {
  element: HTMLElement;
  play: HTMLButtonElement;
  seek: HTMLInputElement;
  time: HTMLElement;
  exit: HTMLButtonElement;
}

let bar: PresentBar;
/** The editor's view, given back when the player closes. */
let editorView: typeof view | null = null;
/** What had the focus in the editor, which gets it back then. */
let focusBefore: Element | null = null;
let idleTimer = 0;
/** What the bar shows. Empty has it written anew. */
let shownKey = '';
/** The bar's slider is being dragged; playback goes on afterwards if it ran before. */
let seeking: { wasPlaying: boolean } | null = null;

/** Whole minutes and seconds. */
export function formatClock(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

export function installPresentation(): void {
  const stage = control('stage');
  bar = createBar();
  stage.append(bar.element);
  panels.presentation = { syncBar: syncPresentBar };
  control('presentPreview').addEventListener('click', togglePresentation);
  for (const type of ['fullscreenchange', 'webkitfullscreenchange']) {
    document.addEventListener(type, followScreen);
  }
  // Before every other listener: nothing is selected or moved in a player.
  stage.addEventListener('pointerdown', pressPlayer, true);
  stage.addEventListener('pointermove', () => {
    if (isPresenting()) presentControls();
  });
}

function fullscreenElement(): Element | null {
  const page: PrefixedDocument = document;
  return page.fullscreenElement ?? page.webkitFullscreenElement ?? null;
}

export function togglePresentation(): void {
  const stage: PrefixedElement = control('stage');
  const page: PrefixedDocument = document;
  if (fullscreenElement() === stage) {
    void (page.exitFullscreen ?? page.webkitExitFullscreen)?.call(page);
    return;
  }
  const request = stage.requestFullscreen ?? stage.webkitRequestFullscreen;
  if (!request) {
    status(t('이 브라우저는 전체화면을 지원하지 않습니다.'));
    return;
  }
  focusBefore = activeElement();
  const open = () => request.call(stage);
  const pressed = focusedWindow();
  const opened = pressed === window ? open() : passFullScreen(pressed).then(open);
  Promise.resolve(opened).catch(() => status(t('전체화면을 열지 못했습니다.')));
}

/** The screen opens and closes the player, also by its own keys. */
function followScreen(): void {
  const stage = control('stage');
  const presenting = fullscreenElement() === stage;
  if (presenting === isPresenting()) return;
  stage.classList.toggle('presenting', presenting);
  shownKey = '';
  if (presenting) {
    editorView = { ...view };
    fitView();
    presentControls();
    bar.play.focus({ preventScroll: true });
  } else {
    clearTimeout(idleTimer);
    stage.classList.remove('idle');
    if (editorView) Object.assign(view, editorView);
    editorView = null;
    applyView();
    if (isElement(focusBefore)) focusBefore.focus({ preventScroll: true });
    focusBefore = null;
  }
  draw();
}

function pressPlayer(event: PointerEvent): void {
  if (!isPresenting()) return;
  presentControls();
  if (isElement(event.target) && bar.element.contains(event.target)) return;
  event.preventDefault();
  event.stopPropagation();
  setPlaying(!session.playing);
}

/** Shows the bar until the pointer has been still for a while. */
export function presentControls(): void {
  const { classList } = control('stage');
  clearTimeout(idleTimer);
  classList.remove('idle');
  idleTimer = window.setTimeout(() => classList.add('idle'), IDLE_AFTER);
}

function createBar(): PresentBar {
  const element = document.createElement('div');
  element.id = 'presentBar';
  element.className = 'present-bar';
  const play = iconButton('play');
  const exit = iconButton('exit');
  setIcon(exit, 'close');
  const seek = document.createElement('input');
  Object.assign(seek, { type: 'range', step: '1', min: '0', max: '1', value: '0' });
  seek.dataset.present = 'seek';
  const time = document.createElement('span');
  time.dataset.present = 'time';
  element.append(play, seek, time, exit);

  // The stage would capture the pointer and take the bar's clicks.
  element.addEventListener('pointerdown', (event) => event.stopPropagation());
  play.addEventListener('click', () => setPlaying(!session.playing));
  exit.addEventListener('click', togglePresentation);
  seek.addEventListener('pointerdown', () => {
    seeking = { wasPlaying: session.playing };
  });
  seek.addEventListener('input', () => {
    presentControls();
    seekTo(Number(seek.value));
  });
  for (const type of ['pointerup', 'pointercancel', 'blur']) seek.addEventListener(type, endSeek);
  seek.addEventListener('keydown', (event) => {
    if (SLIDER_KEYS.has(event.key)) event.stopPropagation();
    presentControls();
  });
  return { element, play, seek, time, exit };
}

function iconButton(action: string): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'square';
  button.dataset.present = action;
  return button;
}

function endSeek(): void {
  if (!seeking) return;
  const { wasPlaying } = seeking;
  seeking = null;
  shownKey = '';
  if (wasPlaying) setPlaying(true);
  syncPresentBar();
}

/** Brings the bar up to date, while there is one to see. */
export function syncPresentBar(): void {
  if (!isPresenting()) return;
  const { frame, playing, state } = session;
  const { min, max } = playheadBounds();
  const key = [playing, frame, min, max].join('|');
  if (key === shownKey) return;
  shownKey = key;
  const { play, seek, time, exit } = bar;
  seek.min = String(min);
  seek.max = String(Math.max(min + 1, max));
  if (!seeking) seek.value = String(frame);
  seek.ariaLabel = t('재생 위치');
  // An icon that changed under the pointer between press and release would swallow the click.
  if (play.dataset.state !== String(playing)) {
    play.dataset.state = String(playing);
    setIcon(play, playing ? 'pause' : 'play');
  }
  play.ariaLabel = playing ? t('일시정지') : t('재생');
  const text = `${formatClock(frame / state.fps)} / ${formatClock(state.durationInFrames / state.fps)}`;
  if (time.textContent !== text) time.textContent = text;
  exit.ariaLabel = t('전체화면 끝내기');
}
