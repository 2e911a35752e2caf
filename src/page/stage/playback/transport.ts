/** The transport bar: play, the steps to the next frames, the playhead's number and time. */
import { t } from '#core/language/i18n.ts';
import { activeElement, byId, control } from '../../kit/elements.ts';
import { setIcon } from '../../kit/icons.ts';
import { readPreference, storePreference } from '../../kit/preferences.ts';
import { isBeingTyped, isTyping, onGivenUp } from '../../kit/typing.ts';
import { playheadBounds, seekTo, setPlaying } from '../../session/clock.ts';
import { panels } from '../../session/panels.ts';
import { draw, syncControls } from '../../session/refresh.ts';
import { seenFrame, session } from '../../session/session.ts';

const PLAYHEAD_LOCK = 'vimbrel.playhead-lock';

export function installTransport(): void {
  const lock = control<HTMLInputElement>('playheadLock');
  const loop = control<HTMLInputElement>('loop');
  lock.checked = readPreference(PLAYHEAD_LOCK) !== 'off';
  panels.transport = {
    showPlaying,
    showHeld,
    updateTime,
    loops: () => loop.checked,
    locked: () => lock.checked,
  };
  showPlaying(false);

  control('play').addEventListener('click', () => setPlaying(!session.playing));
  control('restart').addEventListener('click', () => {
    session.frame = playheadBounds().min;
    session.last = performance.now();
    panels.media?.playbackChanged();
    draw();
  });
  control('prev').addEventListener('click', () => stepFrame(-1));
  control('next').addEventListener('click', () => stepFrame(1));
  lock.addEventListener('change', () => {
    storePreference(PLAYHEAD_LOCK, lock.checked ? 'on' : 'off');
    if (lock.checked) seekTo(session.frame);
    else syncControls();
  });
  installFrameNumber();
}

/** A playhead outside its bounds may step towards them, never further away. */
export function stepFrame(step: -1 | 1): void {
  setPlaying(false);
  const { min, max } = playheadBounds();
  const { frame } = session;
  session.frame = Math.max(Math.min(frame, min), Math.min(Math.max(frame, max), frame + step));
  draw();
}

function installFrameNumber(): void {
  const field = control<HTMLInputElement>('frameNumber');
  field.addEventListener('input', () => {
    const frame = field.value === '' ? Number.NaN : Number(field.value);
    const { min, max } = playheadBounds();
    if (Number.isInteger(frame) && frame >= min && frame <= max) seekTo(frame);
  });
  field.addEventListener('change', () => {
    seekTo(Number(field.value) || 0);
    field.value = String(session.frame);
  });
  let before = 0;
  for (const type of ['focus', 'change']) {
    field.addEventListener(type, () => {
      before = session.frame;
    });
  }
  onGivenUp(field, () => seekTo(before));
}

function showPlaying(playing: boolean): void {
  control('stage').classList.toggle('playing', playing);
  const button = control('play');
  const text = playing ? t('일시정지') : t('재생');
  setIcon(button, playing ? 'pause' : 'play');
  const label = button.querySelector('.label');
  if (label) label.textContent = text;
  button.ariaLabel = text;
  showHeld(false);
}

function showHeld(held: boolean): void {
  const spinner = byId('playbackLoading');
  if (spinner && spinner.hidden === held) spinner.hidden = !held;
}

/** The frame that the time last told. */
let toldFrame = 0;

function updateTime(): void {
  const frame = seenFrame();
  const { durationInFrames, fps } = session.state;
  const field = control<HTMLInputElement>('frameNumber');
  // An empty field that has the focus is about to be typed into.
  const isKept = isBeingTyped(field) || (field.value === '' && activeElement() === field);
  if (field.value !== String(frame) && !isKept) {
    field.value = String(frame);
    // While it runs, too, the first digit takes the place of what a click has selected.
    if (activeElement() === field && isTyping(field)) field.select();
  }
  write('totalFrames', `/ ${durationInFrames}f`);
  const seconds = (frames: number) => (frames / fps).toFixed(2);
  // Only the frame may go to another line.
  const told = (at: number) =>
    t('{0} / {1}초 · {2}f', seconds(at), seconds(durationInFrames), at).replaceAll(/ (?!·)/g, '\u00a0');
  const text = told(frame);
  const time = control('time');
  // It keeps room for the last frame, so that no button moves while the film plays.
  time.dataset.longest = told(durationInFrames);
  if (time.textContent === text) return;
  // Spoken where somebody steps, but neither while it runs nor when an edit makes the film longer.
  time.ariaLive = session.playing || frame === toldFrame ? 'off' : 'polite';
  time.textContent = text;
  toldFrame = frame;
}

function write(id: string, text: string): void {
  const element = control(id);
  if (element.textContent !== text) element.textContent = text;
}
