/** The editor's icons, drawn into the page: a page needs a handful of them. */
import icons from '#page/kit/icons.html?raw';
import { html, Markup } from '../markup.ts';

export function icon(name: string): Markup {
  const shape = new RegExp(`<symbol id="i-${name}"[^>]*>(.*?)</symbol>`, 's').exec(icons)?.[1];
  if (!shape) throw new Error(`No icon "${name}"`);
  return html`<svg class="icon" viewBox="0 0 16 16" aria-hidden="true">${new Markup(shape)}</svg>`;
}
