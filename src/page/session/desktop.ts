import type { MediaResources } from '#core/media/adaptive-media.ts';

/**
 * What the desktop application offers a page, or null in a browser. This is the page's only test of where it runs.
 * Whoever calls a member adds it to the type.
 */
export interface DesktopBridge {
  platform?: string;
  /** Calls the listener with each event's value, until the returned function is called. */
  on?(event: string, listener: (value: unknown) => void): () => void;
  readonly resources?: { temporalCacheBytes: number };
  recordDiagnostic?(entry: object): unknown;
  /** Stores settings of the application; the windows' frames follow its theme. */
  settings?(changes: { theme?: 'light' | 'dark' }): Promise<unknown>;
  /** Gives a panel's window the frame of a theme, and tells whether it fills the screen. */
  panelWindowTheme?(name: string, theme: 'light' | 'dark'): Promise<{ fullscreen: boolean }>;
  /** The same for the editor's own window. */
  windowTheme?(theme: 'light' | 'dark'): Promise<{ fullscreen: boolean }>;
  /** Renames the project's file. The window opens anew under the new name. */
  renameProject?(name: string): Promise<unknown>;
  /** Makes another language the application's. */
  setLanguage?(language: string): unknown;
  /** Opens a project in a window of its own. */
  open?(path: string): Promise<unknown>;
  /** Where a dropped file lies on the disk. */
  pathForFile?(file: File): string;
  /** Lets the person choose a project. */
  choose?(): unknown;
  showLauncher?(): unknown;
  showSettings?(): unknown;
  /** The machine's processors and memory, and what this window uses. */
  mediaResources?(): Promise<MediaResources>;
  /** What the window's processes need at this moment. */
  performanceSample?(): Promise<object>;
}

export const desktop: DesktopBridge | null =
  (globalThis as { vimbrelDesktop?: DesktopBridge }).vimbrelDesktop ?? null;
