/** The editor of lights on clips: their settings in the effect tab, and suns on the stage that turn them. */
import { addEditor } from '../../session/editors.ts';
import { installLightPanel } from './light-panel.ts';
import { createSuns } from './suns.ts';

export function installLightEditor(): void {
  const suns = createSuns(installLightPanel());
  addEditor({ overlays: [suns.element], frameDrawn: suns.draw, grab: suns.grab });
}
