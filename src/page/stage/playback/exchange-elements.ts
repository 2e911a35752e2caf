/** A clip goes on in another media element, which takes the first one's place on the page. */

const LISTENERS = ['onloadeddata', 'onplaying', 'onwaiting', 'onstalled', 'onseeked'] as const;

/** Both keep playing: an element stops only when it is on no page once the script has ended. The second may be on none. */
export function exchangeElements(one: HTMLMediaElement, other: HTMLMediaElement): void {
  for (const name of LISTENERS) [one[name], other[name]] = [other[name], one[name]];
  [one.style.cssText, other.style.cssText] = [other.style.cssText, one.style.cssText];
  [one.ariaLabel, other.ariaLabel] = [other.ariaLabel, one.ariaLabel];
  const { parentNode, nextSibling } = other;
  one.replaceWith(other);
  parentNode?.insertBefore(one, nextSibling);
}
