/** Which letter a key stands for in shortcuts. */

export interface PressedLetter {
  readonly key: string;
  readonly code: string;
}

/**
 * In lower case. Where an input method, another alphabet or an accent writes something else, it is the Latin letter, the digit,
 * the comma or the full stop printed on the same key. Other keys keep their name. The desktop application sends this function to its pages
 * as text, so it uses nothing around it.
 */
export function letterKey({ key, code }: PressedLetter): string {
  if (/^[\x20-\x7e]$/.test(key)) return key.toLowerCase();
  const printed = /^(?:Key|Digit)([A-Z\d])$/.exec(code)?.[1] ?? { Comma: ',', Period: '.' }[code];
  return (printed ?? key).toLowerCase();
}
