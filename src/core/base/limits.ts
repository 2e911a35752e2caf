/** Limits that the whole document model shares. */

/** No time in a document lies beyond this many seconds, so that it stays exact in whole microseconds. */
export const MAX_SECONDS = 9007199254;

/** How far a clip may be placed from the canvas centre, in half-canvas units. */
export const PLACEMENT_REACH = 21;

/** The limits of a placement's scale and of its stretch along one axis. */
export const MIN_SCALE = 0.05;
export const MAX_SCALE = 10;

/** The form of every id in a document. */
export const ID_FORM = /^[a-zA-Z0-9_-]{1,80}$/;
