/** Copies of plain records. */

/**
 * Copies objects and lists and shares everything else, above all the long texts of pictures: every edit
 * copies the whole document, so this must cost what its structure costs and not what its media weigh.
 */
export function clone<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((member) => clone(member)) as T;
  // Copying the record as a whole keeps its shape, which is faster than adding key after key.
  const copy = { ...value } as Record<string, unknown>;
  for (const key in copy) {
    const member = copy[key];
    if (typeof member === 'object' && member !== null) copy[key] = clone(member);
  }
  return copy as T;
}

/**
 * A copy, not of what it holds, that is about to get further members. In Node 20 each `{ ...record }` that gets one has a hidden class
 * of its own from then on, and thousands of them are read slowly.
 */
export function openCopy<T extends object>({ ...copy }: T): T {
  return copy as T;
}

/** The record without its undefined members, as it is saved. The order of keys stays. */
export function definedOnly<T extends object>(record: T): T {
  const copy: Partial<T> = {};
  for (const key in record) if (record[key] !== undefined) copy[key] = record[key];
  return copy as T;
}

/** Sets a member under any name, also `__proto__`, which a plain assignment would take for the prototype. */
export function setOwn(target: object, key: string, value: unknown): void {
  Object.defineProperty(target, key, { value, writable: true, enumerable: true, configurable: true });
}
