/** Which letter a key stands for in shortcuts. */

/**
 * In lower case. Where an input method or another alphabet writes something else, it is the Latin letter printed on the
 * same key. Keys without a letter keep their name.
 */
export function letterKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  const isLatin = /^[\x20-\x7e]$/.test(key);
  const printed = isLatin ? undefined : /^Key([A-Z])$/.exec(code)?.[1];
  return (printed ?? key).toLowerCase();
}
