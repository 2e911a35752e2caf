/** New ids of a patch. They follow from what it is made of, so that made again it is the document that was compared. */
import { createHash } from 'node:crypto';

const UUID = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/g;

/** `made` with repeatable ids in place of the random ones that `source` doesn't have. */
export function withRepeatableIds<T>(made: T, source: unknown): T {
  const text = JSON.stringify(made);
  const sourceText = JSON.stringify(source);
  const known = new Set(sourceText.match(UUID));
  const drawn = new Set(text.match(UUID)?.filter((id) => !known.has(id)));
  if (!drawn.size) return made;
  const seed = createHash('sha256').update(sourceText).digest('hex');
  const ids = new Map(Array.from(drawn, (id, index) => [id, uuid(`${seed} ${index}`)]));
  return JSON.parse(text.replace(UUID, (id) => ids.get(id) ?? id));
}

function uuid(seed: string): string {
  const digits = createHash('sha256').update(seed).digest('hex');
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*$/, '$1-$2-$3-$4-$5');
}
