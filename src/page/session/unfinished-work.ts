/** Work whose result would be lost with the page. Whoever leaves the page meanwhile is asked first. */
import { createHolds } from '#core/base/holds.ts';
import { session } from './session.ts';

const holds = createHolds();

/** Lasts until the returned function is called. Exports of the project and saves are known without it. */
export const beginUnfinished = holds.hold;

/** What somebody makes and the project doesn't have yet: in a dialog until they apply it, or an edit that is being worked out. */
const drafts = createHolds();

export const beginDraft = drafts.hold;

export const hasDraft = drafts.isHeld;

export const isUnfinished = () => session.exporting || session.saving || holds.isHeld() || hasDraft();
