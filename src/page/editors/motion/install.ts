/** The keys of effects: their values over time, and the settings that do without keys. */

import { selectedTab } from '../../kit/elements.ts';
import { addEditor } from '../../session/editors.ts';
import { panels } from '../../session/panels.ts';
import { addKeyAt, currentChannel, forgetOthers } from './current-channel.ts';
import { editedRange } from './edited-range.ts';
import { installKeyPanel } from './key-panel.ts';
import { keyedRange } from './keyed-range.ts';
import { installLookSettings } from './look-settings.ts';
import { installMovePath } from './move-path.ts';
import { installSimpleSettings } from './simple-settings.ts';

/**
 * provideKeys comes first, so that other editors can add keys through panels.motionEditor
 * whichever tab is selected.
 */
export function installMotionEditor(): void {
  provideKeys();
  const syncKeys = installKeyPanel();
  const syncSettings = installSimpleSettings();
  const syncLook = installLookSettings();
  const syncPath = installMovePath();

  function sync(): void {
    // Both refreshes and drawn frames end up here, so nothing in these panels is updated while
    // another tab is selected.
    if (selectedTab() !== 'effect') return;
    const range = editedRange.record() ?? null;
    // Without an edited range the id is undefined, which is the same call that a replaced project
    // makes.
    forgetOthers(range?.id);
    syncKeys(range);
    syncSettings(range);
    syncLook(range);
    // The path takes the bare effect, or undefined where no range is edited.
    syncPath(range?.effect);
  }
  addEditor({ projectReplaced: () => forgetOthers(undefined), refresh: sync, frameDrawn: sync });
}

/** Without the panel, for what only sets keys. */
export function provideKeys(): void {
  panels.motionEditor = { addKeyAt, channelOf: (range) => currentChannel(keyedRange(range)) };
}
