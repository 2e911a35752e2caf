import { focusedWindow } from './elements.ts';

/** Puts a text on the system's clipboard. The browser lets only the window do that which has the keys. */
export async function copyText(text: string): Promise<void> {
  await focusedWindow().navigator.clipboard.writeText(text);
}
