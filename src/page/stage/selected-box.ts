/** The selected clip's box and its handles. Nine buttons for each of many clips would be most of what a rebuild costs. */
import { t } from '#core/language/i18n.ts';
import { session } from '../session/session.ts';

const CORNERS = ['nw', 'ne', 'sw', 'se', 'n', 's', 'e', 'w'] as const;

/** A box gets its handles when it is first selected. */
export function markSelectedBox(selectedId: string | null | undefined): void {
  for (const [id, { box, image }] of session.views) {
    const isSelected = box.classList.toggle('selected', id === selectedId);
    if (isSelected && !box.querySelector('.rotate-handle')) image.after(...createHandles(image.ariaLabel));
  }
}

function createHandles(name: string | null): HTMLButtonElement[] {
  const title = t('모서리 드래그 · Shift: 현재 비율 유지 · Alt: 중심에서 크기 조절');
  const resize = CORNERS.map((corner) => {
    const handle = handleButton(`resize-handle ${corner}`, title, `${name} ${corner}${t(' 크기 조절')}`);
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
