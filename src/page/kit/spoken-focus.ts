/** What a screen reader says when the focus comes: neither twice the same, nor too little. */
import { isElement, listen } from './elements.ts';

export function installSpokenFocus(): void {
  let spoken: HTMLElement | null = null;
  listen(
    document,
    'focusin',
    ({ target, relatedTarget }) => {
      // Its title may say something else the next time.
      if (spoken) spoken.ariaDescription = null;
      spoken = null;
      if (!isElement(target)) return;
      const dialog = target.closest('dialog');
      if (dialog && !(isElement(relatedTarget) && dialog.contains(relatedTarget))) describeDialog(dialog);
      const rest = target.ariaDescription === null ? restOfTitle(target) : null;
      if (rest === null) return;
      target.ariaDescription = rest;
      spoken = target;
    },
    true,
  );
}

/** What a title says after the control's name, which is said before it. Null where it says something else. */
function restOfTitle({ title, ariaLabel, textContent }: HTMLElement): string | null {
  const name = (ariaLabel ?? textContent).trim();
  if (!name || !title.startsWith(name)) return null;
  const rest = title.slice(name.length);
  // "Play or pause" says more than "Play".
  return /^ ?[^\s·(:\n]/.test(rest) ? null : rest.replace(/^[\s·:]+/, '');
}

/** What stands above a dialog's first control says what it is about, or what it asks. */
function describeDialog(dialog: HTMLDialogElement): void {
  const control = dialog.querySelector('button, input, select, textarea');
  const isAbove = (text: Element) =>
    !control || (text.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  const texts = Array.from(dialog.querySelectorAll<HTMLElement>(':scope > p:not([role])'))
    .filter((text) => isAbove(text) && text.checkVisibility())
    .map(({ textContent }) => textContent.trim())
    .filter((text) => text && text !== dialog.ariaLabel);
  dialog.ariaDescription = texts.join(' ') || null;
}
