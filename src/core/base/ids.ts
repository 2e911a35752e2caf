/** An id that no other record has. */
export function newId(kind: string): string {
  return `${kind}-${crypto.randomUUID()}`;
}

const LONGEST = 80;

/** An id made of another one, which may be as long as ids can be. The ending stays whole: it tells equal beginnings apart. */
export function derivedId(beginning: string, ending = ''): string {
  return beginning.slice(0, LONGEST - ending.length) + ending;
}
