/** The tabs of the panel on the left: media, and what can be added from it. */
import { control, qs, qsa } from '../kit/elements.ts';
import { readPreference, storePreference } from '../kit/preferences.ts';
import { type AssetTab, panels } from '../session/panels.ts';

/**
 * Makes one tab and its panel the shown ones, from a click or from the name stored at the last
 * change, and stores each choice again.
 */
const KEY = 'vimbrel.asset-tab';

export function installAssetTabs(): void {
  for (const tab of qsa('[data-asset-tab]')) {
    tab.addEventListener('click', () => showAssetTab(tab.dataset.assetTab as AssetTab));
  }
  const stored = readPreference(KEY);
  // A stored name counts only if some tab carries it now; otherwise 'files' opens, so the pane
  // never starts with every panel hidden.
  const isTab = qsa('[data-asset-tab]').some((tab) => tab.dataset.assetTab === stored);
  showAssetTab(isTab ? (stored as AssetTab) : 'files');
}

export function showAssetTab(name: AssetTab): void {
  for (const tab of qsa('[data-asset-tab]')) tab.ariaSelected = String(tab.dataset.assetTab === name);
  for (const panel of qsa('[data-asset-panel]')) panel.hidden = panel.dataset.assetPanel !== name;
  storePreference(KEY, name);
  if (name === 'files') panels.library?.render();
  control('assetPane').scrollTop = 0;
  const shown = qs(`[data-asset-panel="${name}"]`);
  if (shown) shown.scrollTop = 0;
}
