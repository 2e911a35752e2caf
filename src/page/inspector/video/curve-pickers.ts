/** The pickers of easing curves. Their icons are drawn with the easing that the renderer uses. */

import type { CurveName } from '#core/base/easing.ts';
import { applyCurve, curves } from '#core/effects/effects.ts';
import { onLocaleChange } from '#core/language/i18n.ts';
import type { Effect } from '#core/records/effects.ts';
import { showControl } from '../../kit/control-states.ts';
import { control } from '../../kit/elements.ts';
import { bulkEffects } from '../../session/bulk-edit.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { editingEffect } from '../../session/live-clips.ts';
import { active } from '../../session/session.ts';

/**
 * The click handler writes the chosen curve name straight into this field, so a field added here
 * must accept every CurveName.
 */
type CurveField =
  'curve' | 'startCurve' | 'endCurve' | 'lightAngleCurve' | 'lightLevelCurve' | 'lightColorCurve';

/**
 * `read` is called at each click and each sync rather than once at installation, because the
 * effect being edited changes with the selection.
 */
interface Picker {
  field: CurveField;
  read(): Effect | null;
}

/**
 * For an effect of another preset this gives null: the light pickers then show linear, and a click
 * on them does nothing.
 */
function editedLight(): Effect | null {
  const effect = editingEffect();
  return effect?.preset === 'light' ? effect : null;
}

const ownEntry = () => active()?.effect ?? null;

/**
 * The keys are the ids of the holder elements. Five pickers share the field `curve`, so a sync
 * shows the same choice in all five.
 */
const PICKERS: Readonly<Record<string, Picker>> = {
  lightAngleCurve: { field: 'lightAngleCurve', read: editedLight },
  lightLevelCurve: { field: 'lightLevelCurve', read: editedLight },
  lightColorCurve: { field: 'lightColorCurve', read: editedLight },
  startCurve: { field: 'startCurve', read: ownEntry },
  endCurve: { field: 'endCurve', read: ownEntry },
  zoomCurve: { field: 'curve', read: editingEffect },
  transitionCurve: { field: 'curve', read: editingEffect },
  rotateCurve: { field: 'curve', read: editingEffect },
  moveCurve: { field: 'curve', read: editingEffect },
  viewCurve: { field: 'curve', read: editingEffect },
};

/**
 * Every id in the table needs its holder on the page by now. A change of language rewrites the
 * titles and labels in place, so the buttons keep their listeners and their marked choice.
 */
export function installCurvePickers(): void {
  for (const [id, picker] of Object.entries(PICKERS)) fillPicker(control(id), picker);
  onLocaleChange(() => {
    for (const id of Object.keys(PICKERS)) {
      for (const button of control(id).querySelectorAll<HTMLElement>('[data-value]')) {
        button.title = curves[button.dataset.value as CurveName];
        button.querySelector('span')!.textContent = button.title;
      }
    }
  });
}

export function syncCurvePickers(): void {
  for (const [id, { field, read }] of Object.entries(PICKERS)) {
    // Without an effect, or with the field unset, linear is shown as chosen.
    showControl(control(id), { choice: read()?.[field] ?? 'linear' });
  }
}

function fillPicker(holder: HTMLElement, { field, read }: Picker): void {
  holder.replaceChildren(
    ...(Object.keys(curves) as CurveName[]).map((curve) => {
      const button = document.createElement('button');
      button.type = 'button';
      button.dataset.value = curve;
      button.title = curves[curve];
      const label = document.createElement('span');
      label.textContent = curves[curve];
      button.append(curveIcon(curve), label);
      button.addEventListener('click', () => {
        const effect = read();
        if (!effect) return;
        // All picked effects get it, also where the selected one has it already.
        const others = effect === ownEntry() ? [] : bulkEffects();
        // The effects are changed first and recorded once afterwards, so one click is one edit
        // however many are picked. The clip's own entry, recognised by object identity, is changed
        // alone.
        for (const each of [effect, ...others]) each[field] = curve;
        recordEdit();
      });
      return button;
    }),
  );
}

/** The curve in a box of 24 units, from its lower left to its upper right corner. */
export function curvePath(curve: CurveName): string {
  // SVG counts y downwards, hence the subtraction from 22. The 21 samples run from x 2 to x 22;
  // halfway, at i = 10, a linear curve gives "12 12.00".
  const points = Array.from(
    { length: 21 },
    (_, i) => `${2 + i} ${(22 - 20 * applyCurve(i / 20, curve)).toFixed(2)}`,
  );
  return `M${points.join('L')}`;
}

function curveIcon(curve: CurveName): SVGSVGElement {
  // Elements made with plain createElement would not be drawn as SVG.
  const namespace = 'http://www.w3.org/2000/svg';
  const picture = document.createElementNS(namespace, 'svg');
  picture.setAttribute('class', 'curve-icon');
  picture.setAttribute('viewBox', '0 0 24 24');
  picture.setAttribute('aria-hidden', 'true');
  // The base line is appended first, so the curve is painted over it.
  for (const [className, d] of [
    ['curve-base', 'M2 22H22'],
    ['curve-line', curvePath(curve)],
  ] as const) {
    const path = document.createElementNS(namespace, 'path');
    path.setAttribute('class', className);
    path.setAttribute('d', d);
    picture.append(path);
  }
  return picture;
}
