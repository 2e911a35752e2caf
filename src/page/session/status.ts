/** The one channel for messages to the person. The newest message replaces the last. */
import { panels } from './panels.ts';
import { messageForPeople } from './refusals.ts';

let isRefusal = false;
let isStillTrue = () => true;

export function status(text: string): void {
  isRefusal = false;
  isStillTrue = () => true;
  panels.statusLine?.show(text);
}

/** For what is said of a state that may change, such as the selection. */
export function statusWhile(isTrue: () => boolean, text: string): void {
  status(text);
  isStillTrue = isTrue;
}

export function clearOutdatedStatus(): void {
  if (!isStillTrue()) status('');
}

/** Why an edit isn't done. The reason stays until another one is. */
export function showRefusal(error: unknown): void {
  showError(error);
  isRefusal = true;
}

export function clearRefusal(): void {
  if (isRefusal) status('');
}

export function showError(error: unknown): void {
  status(messageForPeople(error));
}

/** What went wrong with a file. Some messages name it themselves. */
export function fileError(name: string, error: unknown): string {
  const text = messageForPeople(error);
  return text.startsWith(name) ? text : `${name}: ${text}`;
}
