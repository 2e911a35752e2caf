/** Reads a text from front to back, one token after the other, in a time that grows only with its length. */

export interface TokenReader {
  /** What a sticky pattern (flag "y") matches right here, and goes past it; null where it doesn't match. */
  take(pattern: RegExp): RegExpExecArray | null;
  /** Goes past the next occurrence of `end`; false where there is none. */
  skipPast(end: string): boolean;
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
    skipPast(end) {
      const found = text.indexOf(end, position);
      if (found < 0) return false;
      position = found + end.length;
      return true;
    },
    atEnd: () => position >= text.length,
  };
}
