/** Puts the inspector into the page. */

import { control } from '../kit/elements.ts';
import { addEffectToClip } from '../session/commands/add-effect.ts';
import { panels } from '../session/panels.ts';
import { active } from '../session/session.ts';
import { updateBulkInfo } from './bulk-note.ts';
import { installAdjustmentPanels } from './effect/adjustment-panels.ts';
import { installDuckPanel } from './effect/duck-panel.ts';
import { installEffectFields } from './effect/effect-fields.ts';
import { installMotionPanels } from './effect/motion-panels.ts';
import { installNumericControls } from './numeric-controls.ts';
import { syncInspector } from './refresh.ts';
import { installTabs, restoreTab, showTab } from './tab-strip.ts';
import { installRangeFields } from './timing/range-fields.ts';
import { installCurveControls } from './video/curve-controls.ts';
import { installCurvePickers } from './video/curve-pickers.ts';
import { installVideoFields } from './video/video-fields.ts';

/**
 * Sets up the inspector's controls group by group, then wires three buttons and publishes the
 * inspector in the shared `panels`. Each installer looks after its own elements and bindings. The
 * saved tab is restored last, once the tabs are installed and the inspector can be reached through
 * `panels`.
 */
export function installInspector(): void {
  // Builds its rows inside containers that the page must already have, and binds them afterwards
  // by id.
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
  // The library is looked up at the click, so it may be set after this runs; without one the click
  // does nothing.
  control('openEffectLibrary').addEventListener('click', () => panels.library?.showTab('effects'));
  // Asks for the active clip at each click, not once at installation.
  control('focusAddMove').addEventListener('click', () => addEffectToClip(active(), 'move'));
  control('focusAddZoom').addEventListener('click', () => addEffectToClip(active(), 'zoom'));
  panels.inspector = { sync: syncInspector, showTab, updateBulkInfo };
  restoreTab();
}
