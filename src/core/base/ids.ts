/** An id that no other record has. */
export function newId(kind: string): string {
  return `${kind}-${crypto.randomUUID()}`;
}
