/**
 * Work that reads media which no open document names: an export of the project that was open before, or the opening of
 * another. As long as any of it runs, nothing is let go.
 */
import { createHolds } from '../base/holds.ts';

const holds = createHolds();

/** Keeps all media until the returned function is called. */
export const holdMedia = holds.hold;

export async function holdingMedia<T>(work: () => Promise<T>): Promise<T> {
  const release = holdMedia();
  try {
    return await work();
  } finally {
    release();
  }
}

/** Runs at once, or when the last hold ends. */
export const whenMediaRest = holds.whenFree;
