/** The one channel for messages to the person. The newest message replaces the last. */
import { panels } from './panels.ts';
import { messageForPeople } from './refusals.ts';

export function status(text: string): void {
  panels.statusLine?.show(text);
}

export function showError(error: unknown): void {
  status(messageForPeople(error));
}

/** What went wrong with a file. Some messages name it themselves. */
export function fileError(name: string, error: unknown): string {
  const text = messageForPeople(error);
  return text.startsWith(name) ? text : `${name}: ${text}`;
}
