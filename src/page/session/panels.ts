/**
 * The handles of the page's panels and editors. Each is empty until its `install…` has run, so that the session
 * can call a panel (`panels.timeline?.render()`) without importing it: arrows run from the panels to the session.
 * Whoever builds a panel adds its handle's type here and sets it when installing.
 */

// biome-ignore lint/suspicious/noEmptyInterface: filled by the panels as they are built
export interface Panels {}

export const panels: Panels = {};
