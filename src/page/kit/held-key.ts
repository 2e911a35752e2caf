/** A key that is held makes the browser tell of it again and again. All that it does belongs to one press. */
import { letterKey } from '#core/base/letter-key.ts';
import { listen } from './elements.ts';
import { isTyping } from './typing.ts';

let presses = 0;
let isRepeated = false;

/** The page's entry calls it once. */
export function watchHeldKeys(): void {
  listen(document, 'keydown', noteKey, true);
  listen(document, 'keydown', actOnce, true);
  const end = () => noteKey({ repeat: false });
  for (const type of ['keyup', 'pointerdown'] as const) listen(document, type, end, true);
  // Another window hears that the key is let go.
  listen(window, 'blur', end);
}

/** Everything else goes a step further, or back. */
const ONCE = /^(?:delete|backspace|enter|[a-y])$/;

/** What was deleted or cut gives its place to the next clip, which would go as well: after a second the whole film. */
function actOnce(event: KeyboardEvent): void {
  if (!event.repeat || !ONCE.test(letterKey(event)) || isTyping(event.target)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

export function noteKey({ repeat }: Pick<KeyboardEvent, 'repeat'>): void {
  if (!repeat) presses += 1;
  isRepeated = repeat;
}

/** Which press the page is at, and whether it has been told of that before. */
export function keyPress(): { readonly id: number; readonly isRepeated: boolean } {
  return { id: presses, isRepeated };
}
