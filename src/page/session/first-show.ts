/** Work that the first picture of a project doesn't need waits here until the project is on screen. */
import { createHolds } from '#core/base/holds.ts';

const holds = createHolds();

export const isAwaitingShow = holds.isHeld;

/** Resolves when the project being opened is on screen; at once when none is being opened. */
export const whenShown = () => new Promise<void>(holds.whenFree);

/** Holds that work back until the returned function is called; of several holds, until the last one ends. */
export const holdUntilShown = holds.hold;
