/** Clips that are framed, picked and drawn anew by the outline of what is visible of them. */
import { addEditor } from '../../session/editors.ts';
import { installContourDialog } from './contour-dialog.ts';
import { pickClip } from './pick.ts';
import { createSelectionFrame } from './selection-frame.ts';
import { installSelectionPanel } from './selection-panel.ts';

export function installAlphaEditor(): void {
  const frame = createSelectionFrame();
  installContourDialog();
  addEditor({
    overlays: [frame.element],
    refresh: installSelectionPanel(),
    frameDrawn: frame.draw,
    pickClip,
  });
}
