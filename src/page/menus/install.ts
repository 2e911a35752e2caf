/** Puts the menus, the keys and the clipboard into the page. The popup menu itself is there before every panel. */

import { installHandTool } from '../stage/gestures/hand-tool.ts';
import { installContextMenus } from './context-menus.ts';
import { installDiagnostics } from './diagnostics.ts';
import { watchFinishedChanges } from './finished-changes.ts';
import { installLastPress } from './last-press.ts';
import { installMenubar } from './menubar.ts';
import { installShortcuts } from './shortcuts.ts';
import { installClipboard } from './system-clipboard.ts';
import { installZoomTarget } from './zoom-target.ts';

export function installMenus(): void {
  installLastPress();
  installHandTool();
  installZoomTarget();
  installContextMenus();
  installMenubar();
  installClipboard();
  watchFinishedChanges();
  installShortcuts();
  installDiagnostics();
}
