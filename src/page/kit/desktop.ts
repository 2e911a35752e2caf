import type { DesktopBridge as Bridge } from '#core/desktop/bridge.ts';

/** What the desktop application offers a page. An older or smaller application may lack members. */
export type DesktopBridge = Partial<Bridge>;

/** Null in a browser. This is the page's only test of where it runs. */
export const desktop: DesktopBridge | null =
  (globalThis as { vimbrelDesktop?: DesktopBridge }).vimbrelDesktop ?? null;
