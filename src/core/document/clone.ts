/** A deep copy of plain records and lists. */

/**
 * Copies objects and lists and shares everything else, above all the long texts of pictures: every edit
 * copies the whole document, so this must cost what its structure costs and not what its media weigh.
 */
export function clone<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map(clone) as T;
  const copy: Record<string, unknown> = {};
  for (const key of Object.keys(value)) {
    const member = clone((value as Record<string, unknown>)[key]);
    if (key === '__proto__') setOwn(copy, key, member);
    else copy[key] = member;
  }
  return copy as T;
}

/** Sets a member under any name, also `__proto__`, which a plain assignment would take for the prototype. */
export function setOwn(target: object, key: string, value: unknown): void {
  Object.defineProperty(target, key, { value, writable: true, enumerable: true, configurable: true });
}
