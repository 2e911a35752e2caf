/**
 * Pasting takes the newer of two: what was copied in the editor, or pictures and files copied in other programs. The
 * editor's copies leave a mark on the system's clipboard, so that a paste can tell.
 */

import { letterKey } from '#core/base/letter-key.ts';
import { ownFile } from '../files/dropped-files.ts';
import { listen } from '../kit/elements.ts';
import { isOutOfSight, isTyping } from '../kit/typing.ts';
import {
  clipboardKind,
  copySelection,
  duplicateSelection,
  pasteClipboard,
} from '../session/commands/clipboard.ts';
import { marks } from '../session/commands/copy-mark.ts';
import { panels } from '../session/panels.ts';

/** How long after an editor's copy the browser's own copy event belongs to it, in milliseconds. */
const MARK_TIME = 1000;
/** How long a paste by key waits for the browser's event, which doesn't come while a button has the focus. */
const EVENT_TIME = 60;

export function fileSignature(files: readonly File[]): string {
  return files
    .map(({ name, size, type, lastModified }) => [name, size, type, lastModified].join(':'))
    .join('|');
}

/** Whether a paste means the editor's own clipboard, although files may lie on the system's. */
export function isOwnPaste(text: string, signature: string): boolean {
  if (!clipboardKind()) return false;
  // A duplicated effect lies on the editor's clipboard without a mark.
  const isMarked = marks.token !== '' && text === marks.token;
  return isMarked || (signature === marks.files && marks.copiedAt > marks.filesAt);
}

let waitingPaste = 0;

function markCopy(event: ClipboardEvent): void {
  if (isTyping(event.target) || !marks.token || Date.now() - marks.copiedAt > MARK_TIME) return;
  event.clipboardData?.setData('text/plain', marks.token);
  event.preventDefault();
}

function paste(event: ClipboardEvent): void {
  if (isTyping(event.target) || isOutOfSight(event.target)) return;
  clearTimeout(waitingPaste);
  event.preventDefault();
  const files = Array.from(event.clipboardData?.files ?? [], ownFile);
  const signature = fileSignature(files);
  if (!files.length || isOwnPaste(event.clipboardData?.getData('text/plain') ?? '', signature)) {
    pasteClipboard();
    return;
  }
  marks.files = signature;
  marks.filesAt = Date.now();
  panels.library?.importFiles(files);
}

function pressKey(event: KeyboardEvent): void {
  const { metaKey, ctrlKey, altKey, target } = event;
  if (event.defaultPrevented || event.isComposing || isTyping(target) || isOutOfSight(target)) return;
  if (!(metaKey || ctrlKey) || altKey) return;
  const key = letterKey(event);
  // The browser's own copy follows and takes the mark along.
  if (key === 'c' || key === 'x') copySelection(key === 'x');
  if (key === 'd') {
    event.preventDefault();
    duplicateSelection();
  }
  if (key === 'v') {
    clearTimeout(waitingPaste);
    waitingPaste = window.setTimeout(() => pasteClipboard(), EVENT_TIME);
  }
}

export function installClipboard(): void {
  panels.clipboard = { duplicateSelection };
  listen(document, 'keydown', pressKey);
  listen(document, 'copy', markCopy);
  listen(document, 'cut', markCopy);
  listen(document, 'paste', paste);
}
