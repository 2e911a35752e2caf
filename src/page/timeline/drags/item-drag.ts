/**
 * Dragging an asset or a track over the page by plain pointer events. Browsers report their own drags badly or, by touch,
 * not at all; where one does begin, it takes over from this one.
 */
import { t } from '#core/language/i18n.ts';
import { type Drag, startDrag } from '../../kit/drag.ts';
import { control } from '../../kit/elements.ts';
import { setPlaying } from '../../session/clock.ts';
import { finishEdit } from '../../session/commands/commands.ts';
import { reorderProjectTrack, sameTrackKind } from '../../session/commands/tracks.ts';
import { panels } from '../../session/panels.ts';
import { playheadTime } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { settleTimelineSpace } from '../space.ts';
import { stopTimelineZoom } from '../zoom.ts';
import { dropOnTimeline, finishAssetDrag, prepareAssetDrag, showAssetDrag } from './asset-drag.ts';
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

let running: Drag | null = null;

/** Ends the running drag without a drop. */
export function cancelItemDrag(): void {
  running?.cancel();
}

interface ItemDragOptions {
  /** The browser may begin a drag of its own from the same press. */
  native?: boolean;
  /** A list that the press scrolls until it leaves it, as a finger expects. Then it takes the item along. */
  scrolls?: HTMLElement | null;
}

/** `owner` is what was pressed. */
export function startItemDrag(
  press: PointerEvent,
  owner: HTMLElement,
  item: DraggedItem,
  { native = false, scrolls = null }: ItemDragOptions = {},
): void {
  cancelItemDrag();
  if (press.button !== 0) return;
  stopTimelineZoom();
  if (!native) press.preventDefault();
  press.stopPropagation();
  owner.focus({ preventScroll: true });

  const page = owner.ownerDocument;
  const origin = { x: press.clientX, y: press.clientY };
  const scrolled = scrolls?.scrollTop ?? 0;
  let ghost: HTMLElement | null = null;

  const drag = startDrag(press, {
    holder: owner,
    capture: !native,
    threshold: THRESHOLD,
    endings: { cancel: 'restore', blur: 'restore', missedRelease: 'restore' },
    move,
    end({ moved, release }) {
      // Some rows take a drop only as long as something is dragged.
      const target = release && page.elementFromPoint(release.clientX, release.clientY);
      clear();
      if (!moved || !release || (scrolls && !ghost)) return;
      const { clientX, clientY, altKey } = release;
      if (item.kind === 'track') dropTrack(item.id, target, clientY);
      else dropAsset(item.id, target, { clientX, altKey });
    },
    restore: clear,
  });
  running = drag;
  runningGestures.itemDrag = true;

  function move(event: PointerEvent): void {
    const { clientX, clientY, altKey } = event;
    if (!ghost && scrolls && isOver(scrolls, event)) {
      scrolls.scrollTop = scrolled + origin.y - clientY;
      return;
    }
    ghost ??= begin();
    ghost.style.transform = `translate(${clientX + GHOST_OFFSET}px, ${clientY + GHOST_OFFSET}px)`;
    panels.timeline?.edgeScroll?.(
      event,
      () => drag.repeat(event),
      () => running === drag,
      origin,
    );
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
      showAssetDrag();
    }
    const label = page.createElement('div');
    label.className = 'item-drag-ghost';
    label.textContent = `${item.kind === 'track' ? '⠿' : '＋'} ${item.name}`;
    page.body.append(label);
    return label;
  }

  function clear(): void {
    running = null;
    runningGestures.itemDrag = false;
    if (item.kind === 'asset' && ghost) finishAssetDrag();
    ghost?.remove();
    panels.timeline?.clearDrop?.();
    clearDropMarks(page);
    setTimeout(settleTimelineSpace);
  }
}

function isOver(element: HTMLElement, { clientX, clientY }: PointerEvent): boolean {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  return clientX > left && clientX < right && clientY > top && clientY < bottom;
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
  finishEdit(t('트랙 순서를 변경했습니다. 위쪽 트랙이 화면 앞에 표시됩니다.'));
}
