/** Puts the inspector into the page. */
import { watchTyping } from '../kit/control-states.ts';
import { control } from '../kit/elements.ts';
import { showAssetTab } from '../library/asset-tabs.ts';
import { panels } from '../session/panels.ts';
import { active } from '../session/session.ts';
import { addEffectToClip } from './add-effect.ts';
import { installAdjustmentPanels } from './adjustment-panels.ts';
import { updateBulkInfo } from './bulk-note.ts';
import { installCurveControls } from './curve-controls.ts';
import { installCurvePickers } from './curve-pickers.ts';
import { installDuckPanel } from './duck-panel.ts';
import { installEffectFields } from './effect-fields.ts';
import { installMotionPanels } from './motion-panels.ts';
import { installNumericControls } from './numeric-controls.ts';
import { installRangeFields } from './range-fields.ts';
import { syncInspector } from './refresh.ts';
import { installTabs, restoreTab, showTab } from './tab-strip.ts';
import { installVideoFields } from './video-fields.ts';

export function installInspector(): void {
  watchTyping();
  installNumericControls();
  installEffectFields();
  installRangeFields();
  installVideoFields();
  installCurveControls();
  installCurvePickers();
  installMotionPanels();
  installAdjustmentPanels();
  installDuckPanel();
  installTabs();
  control('openEffectLibrary').addEventListener('click', () => showAssetTab('effects'));
  control('focusAddMove').addEventListener('click', () => addEffectToClip(active(), 'move'));
  control('focusAddZoom').addEventListener('click', () => addEffectToClip(active(), 'zoom'));
  panels.inspector = { sync: syncInspector, showTab, updateBulkInfo };
  restoreTab();
}
