/** On the desktop pictures may be larger, and any whole frame rate can be typed. */

import type { DesktopBridge } from '../kit/desktop.ts';
import { control } from '../kit/elements.ts';

/**
 * Extends the canvas dialog's controls when there is a desktop bridge, and leaves them alone
 * without one. The number field takes over the id and value of the list it replaces, so a later
 * lookup of `fps` finds the field.
 */
const RATES = [24, 25, 30, 50, 60, 90, 120, 144, 165, 240];

export function installDesktopCanvasSettings(desktop: DesktopBridge | null): void {
  if (!desktop) return;
  const presets = control<HTMLSelectElement>('canvasPreset');
  const custom = presets.querySelector<HTMLOptionElement>('[value="custom"]');
  for (const [width, height] of [
    [3840, 2160],
    [2160, 3840],
  ]) {
    // Goes in front of the custom option, with its value as width, `x` and height.
    presets.add(new Option(`4K · ${width}×${height}`, `${width}x${height}`), custom);
  }
  const list = control<HTMLSelectElement>('fps');
  const field = document.createElement('input');
  Object.assign(field, { id: 'fps', type: 'number', min: '1', step: '1', value: list.value });
  const suggestions = document.createElement('datalist');
  suggestions.id = 'fpsSuggestions';
  suggestions.append(...RATES.map((rate) => new Option(String(rate), String(rate))));
  field.setAttribute('list', suggestions.id);
  list.replaceWith(field, suggestions);
}
