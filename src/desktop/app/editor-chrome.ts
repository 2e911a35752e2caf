/** Which windows look like editors: theirs and those of the panels that they detach. */
import type { WindowTheme } from '#core/desktop/bridge.ts';
import type { HostWindow } from '../host/host.ts';
import { editorBackground, LEAST_PANEL } from './window-kinds.ts';

interface Panel {
  owner: HostWindow;
  /** The name that the editor's page gave its window. */
  name: string;
}

export interface EditorChrome {
  isEditorStyled(window: HostWindow): boolean;
  /** Makes a window one of them; a panel closes with its owner. */
  watch(window: HostWindow, panel?: Panel): void;
  /** An editor's window and those of its panels. */
  windowsOf(editor: HostWindow): HostWindow[];
  windowTheme(window: HostWindow, theme: WindowTheme): { fullscreen: boolean };
  panelWindowTheme(owner: HostWindow, name: string, theme: WindowTheme): { fullscreen: boolean };
}

export function createEditorChrome(): EditorChrome {
  const styled = new Map<HostWindow, Panel | undefined>();

  function windowTheme(window: HostWindow, theme: WindowTheme): { fullscreen: boolean } {
    if (theme !== 'dark' && theme !== 'light') throw new Error('Invalid window theme');
    if (window.isClosed) return { fullscreen: false };
    if (styled.has(window)) {
      const color = editorBackground[theme];
      void window.setBackground({ light: color, dark: color });
    }
    return { fullscreen: window.isFullscreen };
  }

  return {
    isEditorStyled: (window) => styled.has(window),
    watch(window, panel) {
      styled.set(window, panel);
      window.on('closed', () => styled.delete(window));
      window.on('fullscreen', (full) => {
        if (panel) panel.owner.notify('panel-fullscreen', { name: panel.name, full });
        else window.notify('fullscreen', full);
      });
      if (!panel) return;
      window.keepAtLeast(LEAST_PANEL);
      // A page that has crashed can't close it, and the one that comes back has the panel in its place.
      for (const end of ['closed', 'gone'] as const) panel.owner.on(end, () => window.destroy());
    },
    windowsOf: (editor) =>
      [...styled.keys()].filter((window) => (styled.get(window)?.owner ?? window) === editor),
    windowTheme,
    panelWindowTheme(owner, name, theme) {
      const found = [...styled].find(([, panel]) => panel?.owner === owner && panel.name === name);
      if (!found) throw new Error('Panel window not found');
      return windowTheme(found[0], theme);
    },
  };
}
