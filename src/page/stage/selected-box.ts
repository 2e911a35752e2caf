/** The selected clip's box and its handles. Nine buttons for each of many clips would be most of what a rebuild costs. */
import { localized, t } from '#core/language/i18n.ts';
import { session } from '../session/session.ts';

/** By the compass, as the styles and the gestures know them. */
const corners = localized(() => ({
  nw: t('왼쪽 위'),
  ne: t('오른쪽 위'),
  sw: t('왼쪽 아래'),
  se: t('오른쪽 아래'),
  n: t('위'),
  s: t('아래'),
  e: t('오른쪽'),
  w: t('왼쪽'),
}));

/** A box gets its handles when it is first selected, and others when the clip or the language has another name for them. */
export function markSelectedBox(selectedId: string | null | undefined): void {
  for (const [id, { box, image }] of session.views) {
    const isSelected = box.classList.toggle('selected', id === selectedId);
    if (!isSelected || box.querySelector('.resize-handle')?.ariaLabel === handleName(image.ariaLabel, 'nw'))
      continue;
    for (const handle of box.querySelectorAll('.resize-handle, .rotate-handle')) handle.remove();
    image.after(...createHandles(image.ariaLabel));
  }
}

function handleName(clipName: string | null, corner: keyof typeof corners): string {
  return `${clipName} ${corners[corner]}${t(' 크기 조절')}`;
}

/** The handles of the clip with this name, to be put around it by their classes. */
export function createHandles(name: string | null): HTMLButtonElement[] {
  const title = t('모서리 드래그 · Shift: 현재 비율 유지 · Alt: 중심에서 크기 조절');
  const resize = (Object.keys(corners) as (keyof typeof corners)[]).map((corner) => {
    const handle = handleButton(`resize-handle ${corner}`, title, handleName(name, corner));
    handle.dataset.corner = corner;
    return handle;
  });
  const hint = t('끌어서 클립 회전 (Shift: 15°씩, Alt: 세밀하게)');
  const rotate = handleButton('rotate-handle', hint, name + t(' 회전'));
  rotate.dataset.rotclip = '1';
  return [...resize, rotate];
}

function handleButton(className: string, title: string, ariaLabel: string): HTMLButtonElement {
  const button = document.createElement('button');
  return Object.assign(button, { type: 'button', className, title, ariaLabel, tabIndex: -1 });
}

/** Below these lengths, in screen pixels, a side has no room for its handle, and a clip for more than one. */
const SIDE_ROOM = 48;
const CORNER_ROOM = 30;

/** Leaves so many handles to a clip of this size on the screen that it can still be taken hold of itself. */
export function fitHandles({ classList }: Element, width: number, height: number): void {
  classList.toggle('narrow', width < SIDE_ROOM);
  classList.toggle('flat', height < SIDE_ROOM);
  classList.toggle('tiny', Math.min(width, height) < CORNER_ROOM);
}
