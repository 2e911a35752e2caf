/**
 * Dragging an asset or a track over the page by plain pointer events. Browsers report their own drags badly or, by touch,
 * not at all; where one does begin, it takes over from this one.
 */
import { t } from '#core/language/i18n.ts';
import { control, windowOf } from '../../kit/elements.ts';
import { createFrameBatch } from '../../kit/frame-batch.ts';
import { setPlaying } from '../../session/clock.ts';
import { reorderProjectTrack, sameTrackKind } from '../../session/commands/tracks.ts';
import { commit } from '../../session/history/history.ts';
import { panels } from '../../session/panels.ts';
import { draw, rebuild } from '../../session/refresh.ts';
import { playheadTime } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { settleTimelineSpace } from '../space.ts';
import { stopTimelineZoom } from '../zoom.ts';
import { dropOnTimeline, finishAssetDrag, prepareAssetDrag, setAssetDragging } from './asset-drag.ts';
import { runningGestures } from './running-gestures.ts';

export interface DraggedItem {
  kind: 'asset' | 'track';
  id: string;
  name: string;
}

/** Nearer to the press than this it is a click, in pixels. */
const THRESHOLD = 5;
const GHOST_OFFSET = 12;
const MARKS = ['drop-target', 'drop-before', 'drop-after'];

let cancel: (() => void) | null = null;

/** Ends the running drag without a drop. */
export function cancelItemDrag(): void {
  cancel?.();
}

/** `owner` is what was pressed. With `native` the browser may begin a drag of its own from the same press. */
export function startItemDrag(
  press: PointerEvent,
  owner: HTMLElement,
  item: DraggedItem,
  { native = false } = {},
): void {
  cancelItemDrag();
  if (press.button !== 0) return;
  stopTimelineZoom();
  if (!native) press.preventDefault();
  press.stopPropagation();
  owner.focus({ preventScroll: true });
  if (!native) owner.setPointerCapture(press.pointerId);

  const win = windowOf(owner);
  const page = owner.ownerDocument;
  const origin = { x: press.clientX, y: press.clientY };
  const listening = new AbortController();
  const isOn = () => !listening.signal.aborted;
  let ghost: HTMLElement | null = null;

  const moves = createFrameBatch<PointerEvent>(
    (event) => {
      if (!event.buttons && event.type === 'pointermove') clear();
      else move(event);
    },
    {
      requestFrame: (run) => win.requestAnimationFrame(run),
      cancelFrame: (id) => win.cancelAnimationFrame(id),
    },
  );

  function move(event: PointerEvent): void {
    const { clientX, clientY, altKey } = event;
    if (!ghost) {
      if (Math.hypot(clientX - origin.x, clientY - origin.y) < THRESHOLD) return;
      ghost = begin();
    }
    ghost.style.transform = `translate(${clientX + GHOST_OFFSET}px, ${clientY + GHOST_OFFSET}px)`;
    panels.timeline?.edgeScroll?.(event, () => moves.push(event), isOn, origin);
    const target = page.elementFromPoint(clientX, clientY);
    clearDropMarks(page);
    if (item.kind === 'track') {
      markTrack(target, clientY);
      return;
    }
    panels.timeline?.previewAssetDrop?.({ target, clientX, altKey });
    target?.closest('#stage')?.classList.add('drop-target');
  }

  function begin(): HTMLElement {
    setPlaying(false);
    if (item.kind === 'asset') {
      prepareAssetDrag(item.id);
      setAssetDragging(true);
    }
    const label = page.createElement('div');
    label.className = 'item-drag-ghost';
    label.textContent = `${item.kind === 'track' ? '⠿' : '＋'} ${item.name}`;
    page.body.append(label);
    return label;
  }

  function drop(event: PointerEvent): void {
    moves.flush();
    const { clientX, clientY, altKey } = event;
    const target = page.elementFromPoint(clientX, clientY);
    const wasDragged = ghost !== null;
    clear();
    if (!wasDragged) return;
    if (item.kind === 'track') dropTrack(item.id, target, clientY);
    else dropAsset(item.id, target, { clientX, altKey });
  }

  function clear(): void {
    if (!isOn()) return;
    listening.abort();
    cancel = null;
    runningGestures.itemDrag = false;
    moves.cancel();
    if (item.kind === 'asset' && ghost) {
      setAssetDragging(false);
      finishAssetDrag();
    }
    ghost?.remove();
    panels.timeline?.clearDrop?.();
    clearDropMarks(page);
    setTimeout(settleTimelineSpace);
    if (owner.hasPointerCapture(press.pointerId)) owner.releasePointerCapture(press.pointerId);
  }

  function pointer(
    type: 'pointermove' | 'pointerup' | 'pointercancel',
    react: (event: PointerEvent) => void,
  ) {
    const own = (event: PointerEvent) => {
      if (event.pointerId === press.pointerId) react(event);
    };
    win.addEventListener(type, own, { capture: true, signal: listening.signal });
  }
  const { signal } = listening;
  pointer('pointermove', moves.push);
  pointer('pointerup', drop);
  pointer('pointercancel', clear);
  win.addEventListener('blur', clear, { signal });
  page.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      clear();
    },
    { capture: true, signal },
  );
  page.addEventListener('visibilitychange', () => document.hidden && clear(), { signal });
  // A row that was drawn anew loses its grip, but not the drag.
  owner.addEventListener('lostpointercapture', () => owner.isConnected && clear(), { signal });
  cancel = clear;
  runningGestures.itemDrag = true;
}

export function clearDropMarks(page: Document): void {
  const selector = MARKS.map((name) => `.${name}`).join();
  for (const element of page.querySelectorAll(selector)) element.classList.remove(...MARKS);
}

function dropAsset(id: string, target: Element | null, pointer: { clientX: number; altKey: boolean }): void {
  if (target && control('effectTimeline').contains(target)) {
    dropOnTimeline(id, { target, ...pointer });
  } else if (target?.closest('#stage')) {
    panels.library?.placeAsset(id, { at: playheadTime(), auto: true });
  } else {
    status(t('에셋을 타임라인의 빈 구간 또는 새 트랙에 놓으세요.'));
  }
}

/** A track's two cells, in the panes of names and of tracks, and the side of it that the pointer is on. */
function trackUnder(target: Element | null, y: number) {
  const group = target?.closest<HTMLElement>('.timeline-group[data-track-id]');
  const id = group?.dataset.trackId;
  if (!group || !id) return null;
  const { top, height } = group.getBoundingClientRect();
  const isAfter = y > top + height / 2;
  return { id, isAfter };
}

export function markTrack(target: Element | null, y: number): void {
  const track = trackUnder(target, y);
  if (!track) return;
  const mark = track.isAfter ? 'drop-after' : 'drop-before';
  for (const cell of target!.ownerDocument.querySelectorAll<HTMLElement>('.timeline-group')) {
    if (cell.dataset.trackId === track.id) cell.classList.add('drop-target', mark);
  }
}

export function dropTrack(id: string, target: Element | null, y: number): void {
  const track = trackUnder(target, y);
  if (!track || track.id === id) return;
  if (!sameTrackKind(id, track.id)) {
    status(t('미디어 트랙과 오디오 트랙은 서로 순서를 바꿀 수 없습니다.'));
    return;
  }
  if (!reorderProjectTrack(id, track.id, track.isAfter)) return;
  commit();
  rebuild();
  draw();
  status(t('트랙 순서를 변경했습니다. 위쪽 트랙이 화면 앞에 표시됩니다.'));
}
