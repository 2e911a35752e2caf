/** The editor of lamp clips: tiles that add them, their tab, and marks on the stage for those that can't be seen. */
import { addEditor } from '../../session/editors.ts';
import { installLampPanel } from './lamp-panel.ts';
import { createLampMarkers } from './markers.ts';

export function installLampEditor(): void {
  const markers = createLampMarkers();
  addEditor({
    tab: { name: 'lamp' },
    overlays: [markers.element],
    refresh: installLampPanel(),
    frameDrawn: markers.draw,
    grab: markers.grab,
  });
}
