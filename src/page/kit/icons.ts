/** The icons that scripts draw. Their shapes are in icons.html, which every panel window holds too. */

import type { PresetId } from '#core/records/effects.ts';

const namespace = 'http://www.w3.org/2000/svg';

/** A new icon: `icon('undo')` shows the shape `i-undo`. */
export function icon(name: string, page: Document = document): SVGSVGElement {
  const element = page.createElementNS(namespace, 'svg');
  element.setAttribute('class', 'icon');
  element.setAttribute('aria-hidden', 'true');
  const use = page.createElementNS(namespace, 'use');
  use.setAttribute('href', `#i-${name}`);
  element.append(use);
  return element;
}

/** Changes the icon of a button or label; one without an icon gets it in front. */
export function setIcon(holder: Element, name: string): void {
  const use = holder.querySelector(':scope > .icon > use');
  if (use) use.setAttribute('href', `#i-${name}`);
  else holder.prepend(icon(name, holder.ownerDocument));
}

/** The icon's name of an effect, as menus, bars and the inspector show it. */
export function effectIcon(preset: PresetId): string {
  return `fx-${preset === 'enter' || preset === 'exit' ? 'fade' : preset}`;
}
