/** Selects the clip that is pressed on the stage. */
import { control, isElement } from '../kit/elements.ts';
import { clearSelection, select } from '../session/selection.ts';

export function installPicking(): void {
  control('stage').addEventListener('pointerdown', ({ target, button }) => {
    if (button !== 0 || !isElement(target)) return;
    const id = target.closest<HTMLElement>('.placement')?.dataset.layerId;
    if (id) select(id);
    else clearSelection();
  });
}
