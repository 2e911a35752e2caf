/**
 * Controls whose function comes from a part of the page that may not be there: `data-needs="textEditor"` names the part.
 * Without it they don't show, whatever else is said of them.
 */
import { qsa } from './elements.ts';

export function showProvided(isThere: (part: string) => boolean): void {
  for (const element of qsa('[data-needs]')) {
    element.classList.toggle('not-provided', !isThere(element.dataset.needs!));
  }
}
