/** Shortcuts as the menus write them. */

/** What stands for the key that commands are pressed with. */
export function modKey(): string {
  return globalThis.navigator?.platform.startsWith('Mac') ? '⌘' : 'Ctrl+';
}

/** "⌘S" on a Mac, "Ctrl+S" elsewhere; with Shift "⇧⌘S" and "⇧Ctrl+S". */
export function shortcut(key: string, { shift = false } = {}): string {
  return (shift ? '⇧' : '') + modKey() + key;
}
