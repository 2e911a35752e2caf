/** The application's kinds of window, and their colours. */
import type { WindowTheme } from '#core/desktop/bridge.ts';
import type { ThemeColors, WindowKind, WindowSize } from '../host/host.ts';

export const background: ThemeColors = { light: '#f6f6f4', dark: '#17181a' };

/** Editors and their detached panels take the colours of their page. */
export const editorBackground: Record<WindowTheme, string> = { light: '#ffffff', dark: '#181818' };

export const LEAST_PANEL: WindowSize = { width: 320, height: 180 };

export const windowKinds = {
  launcher: { width: 760, height: 480, fixed: true, background },
  settings: { width: 620, height: 560, fixed: true, background },
  loading: { width: 420, height: 300, fixed: true, background },
  editor: { width: 1440, height: 900, least: { width: 960, height: 600 }, background },
} satisfies Record<string, WindowKind>;
