/**
 * Quick changes of a text or a shape are one undo step, which is recorded a moment after the last of them. Whoever turns to
 * something else before that has finished them: what they do next is a step of its own.
 */
import { isElement, listen } from '../kit/elements.ts';
import { isTyping } from '../kit/typing.ts';
import { endBurst } from '../session/history/history.ts';
import { session } from '../session/session.ts';

const isInPanel = (target: EventTarget | null) =>
  isElement(target) && target.closest('[data-panel="text"], [data-panel="shape"]') !== null;

/** Keys that set a control which isn't typed into, or lead to the next one. */
const OF_CONTROLS = /^(?:Arrow|Home|End|Page|Tab|Enter|Escape| |Shift|Control|Alt|Meta)/;

export function watchFinishedChanges(): void {
  // Words that are typed on the stage end with their own editor.
  const finish = () => session.inlineTextId === null && endBurst();
  listen(document, 'pointerdown', ({ target }) => isInPanel(target) || finish(), true);
  listen(
    document,
    'keydown',
    ({ target, key }) => isTyping(target) || (isInPanel(target) && OF_CONTROLS.test(key)) || finish(),
    true,
  );
}
