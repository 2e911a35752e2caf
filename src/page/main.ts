/** The editor page's entry: brings in the styles and installs each part of the page in order. */
import './styles.ts';
import { installDetachedPanels } from './kit/detached-panels.ts';
import { control, installWindows } from './kit/elements.ts';
import { installEditorLayout } from './kit/pane-layout.ts';
import { installThemes } from './kit/themes.ts';

function status(text: string): void {
  control('status').textContent = text;
}

installWindows();
installEditorLayout();
installThemes();
installDetachedPanels({ status });
