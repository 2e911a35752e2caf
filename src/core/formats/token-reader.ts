/** Reads a text from front to back, one token after the other, in a time that grows only with its length. */

export interface TokenReader {
  /** What a sticky pattern (flag "y") matches right here, and goes past it; null where it doesn't match. */
  take(pattern: RegExp): RegExpExecArray | null;
  /** The text up to the next occurrence of `end`, which it goes past; null where there is none. */
  takeUntil(end: string): string | null;
  atEnd(): boolean;
}

export function createTokenReader(text: string): TokenReader {
  let position = 0;
  return {
    take(pattern) {
      pattern.lastIndex = position;
      const match = pattern.exec(text);
      if (match) position = pattern.lastIndex;
      return match;
    },
    takeUntil(end) {
      const found = text.indexOf(end, position);
      if (found < 0) return null;
      const taken = text.slice(position, found);
      position = found + end.length;
      return taken;
    },
    atEnd: () => position >= text.length,
  };
}
