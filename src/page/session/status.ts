/** The one channel for messages to the person. The newest message replaces the last. */
import { panels } from './panels.ts';
import { refusalForPeople } from './refusals.ts';

export function status(text: string): void {
  panels.statusLine?.show(text);
}

export function showError(error: unknown): void {
  status(refusalForPeople(error instanceof Error ? error.message : String(error)));
}

/** What went wrong with a file. Some messages name it themselves. */
export function fileError(name: string, { message }: Error): string {
  const text = refusalForPeople(message);
  return text.startsWith(name) ? text : `${name}: ${text}`;
}
