/** Where the media elements of clips stand on the page, and how a clip goes on in another one. */
import type { StageView } from '../../session/stage-view.ts';

const LISTENERS = ['onloadeddata', 'onplaying', 'onwaiting', 'onstalled', 'onseeked'] as const;

/** Gives a clip's element its place, below what else its box holds. */
export function putOnPage({ box, image }: StageView): void {
  if (image.parentNode !== box) box.prepend(image);
}

/**
 * The second takes the first one's place, and may be on no page. Both keep playing: an element stops only when it is on none
 * once the script has ended.
 */
export function exchangeElements(one: HTMLMediaElement, other: HTMLMediaElement): void {
  for (const name of LISTENERS) [one[name], other[name]] = [other[name], one[name]];
  [one.style.cssText, other.style.cssText] = [other.style.cssText, one.style.cssText];
  [one.ariaLabel, other.ariaLabel] = [other.ariaLabel, one.ariaLabel];
  const { parentNode, nextSibling } = other;
  one.replaceWith(other);
  parentNode?.insertBefore(one, nextSibling);
}
