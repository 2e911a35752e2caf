/** The inspector's tabs on the page. They come in three groups; a group with one tab shows only its panel. */
import { isAudioSource } from '#core/clips/playback.ts';
import { t } from '#core/language/i18n.ts';
import { control, qs, qsa, selectedTab } from '../kit/elements.ts';
import { captureScroll } from '../kit/keep-scroll.ts';
import { readPreference, storePreference } from '../kit/preferences.ts';
import { editors } from '../session/editors.ts';
import { inspectionLayer, motionSegment, selectedSegment } from '../session/live-clips.ts';
import type { TabName } from '../session/panels.ts';
import { clearSelection, select } from '../session/selection.ts';
import { clipById } from '../session/selection-sets.ts';
import { active } from '../session/session.ts';
import { updateBulkInfo } from './bulk-note.ts';
import { renderClipEffects } from './effect/clip-effects.ts';
import {
  groupTarget,
  isTab,
  offeredTabs,
  settledTab,
  type TabGroup,
  type TabSubject,
  tabGroup,
} from './tabs.ts';

/**
 * Brings the tabs, the group buttons and the panels in line with the selection. A pass takes a
 * fresh snapshot of the selection, derives the offered tabs from it, settles on one name and then
 * writes the hidden and selected states to the page. `showTab` also stores the name and refreshes
 * the editors, while `settleTabs` does no more than adjust visibility unless the settled name
 * differs from the selected tab. `lastClipTab` is shared by both and by the group buttons as the
 * tab to fall back on.
 */
const KEY = 'vimbrel.tab';
/** The last tab of the clip's own that was shown. */
let lastClipTab: TabName = 'timing';

export function installTabs(): void {
  for (const tab of qsa<HTMLButtonElement>('.tab')) {
    tab.addEventListener('click', () => showTab(tab.dataset.tab as TabName));
  }
  for (const tab of qsa<HTMLButtonElement>('.group-tab')) {
    tab.addEventListener('click', () => {
      const offered = offeredTabs(subject());
      showTab(groupTarget(tab.dataset.group as TabGroup, lastClipTab, offered));
    });
  }
  control('effectBackToClip').addEventListener('click', backToClip);
}

/** Shows the tab of the last visit. */
export function restoreTab(): void {
  const stored = readPreference(KEY);
  showTab(isTab(stored) ? stored : 'effect');
}

function subject(): TabSubject {
  // An editor without a tab adds nothing, and one without `isOffered` counts as offered.
  const filled = editors().flatMap(({ tab }) => (tab && (tab.isOffered?.() ?? true) ? tab.name : []));
  return {
    clip: active(),
    inspected: inspectionLayer(),
    motion: motionSegment(),
    editors: new Set(filled),
  };
}

/** Shows a tab, or the nearest one that the selection offers. */
export function showTab(wanted: TabName): void {
  const now = subject();
  const offered = offeredTabs(now);
  const name = settledTab(wanted, lastClipTab, offered, now);
  // 'effect' is not remembered, so that losing the effect leads back to a tab of the clip: after
  // 'transform' and then 'effect', a picture without an effect shows 'transform' again.
  if (name !== 'effect') lastClipTab = name;
  // Compared before the loop below marks the new tab, else the old one would be lost.
  const isOther = name !== selectedTab();
  const restoreScroll = captureScroll();
  try {
    for (const tab of qsa('.tab')) tab.ariaSelected = String(tab.dataset.tab === name);
    showGroups(name, offered);
    showPanels(name, now);
    if (name === 'anim') renderClipEffects();
  } finally {
    restoreScroll();
    // Comes after the restore, which would otherwise undo it: another tab starts at its top, the
    // same tab keeps its place.
    if (isOther) qs('.panels')!.scrollTop = 0;
  }
  storePreference(KEY, name);
  updateBulkInfo();
  for (const editor of editors()) editor.refresh?.();
}

/** Follows the selection: leaves a tab that makes no sense any more. */
export function settleTabs(): void {
  const now = subject();
  const offered = offeredTabs(now);
  const shown = selectedTab() as TabName | undefined;
  const name = settledTab(shown ?? 'effect', lastClipTab, offered, now);
  if (name !== shown) {
    showTab(name);
    return;
  }
  showGroups(name, offered);
  showPanels(name, now);
  if (name === 'anim') renderClipEffects();
}

function showGroups(name: TabName, offered: ReadonlySet<TabName>): void {
  const group = tabGroup(name);
  let shown = 0;
  for (const tab of qsa('.tab')) {
    const tabName = tab.dataset.tab as TabName;
    const hidden = tabGroup(tabName) !== group || !offered.has(tabName);
    if (tab.hidden !== hidden) tab.hidden = hidden;
    if (!hidden) shown++;
    if (tabName === 'video') {
      const text = isAudioSource(active()?.src) ? t('음성 편집') : t('영상 편집');
      if (tab.textContent !== text) tab.textContent = text;
    }
  }
  const strip = qs('nav.tabs');
  if (strip) strip.hidden = group === 'anim' || shown < 2;
  for (const tab of qsa('.group-tab')) {
    tab.ariaSelected = String(tab.dataset.group === group);
    if (tab.dataset.group === 'basic') {
      // A focus clip offers only 'timing' and 'anim', so it has no button for the basic group.
      tab.hidden = ![...offered].some((other) => tabGroup(other) === 'basic');
    }
  }
}

function showPanels(name: TabName, { inspected }: TabSubject): void {
  qs('.panels')!.hidden = !inspected;
  for (const panel of qsa('.panel[data-panel]')) {
    const hidden = !inspected || panel.dataset.panel !== name;
    if (panel.hidden !== hidden) panel.hidden = hidden;
  }
}

/** From an effect back to its clip, and from a focus clip's area to the clip's own time. */
function backToClip(): void {
  // Read before `select` or `clearSelection` changes the selection that it comes from.
  const range = selectedSegment();
  if (active()?.focus && !range) {
    showTab('timing');
    return;
  }
  const clip = clipById(range?.clipId);
  if (clip) select(clip.id);
  else clearSelection();
  // Asks `active()` again, as the selection may have changed just above. `showTab` still settles
  // the name if the tab is not offered.
  showTab(active()?.focus ? 'effect' : lastClipTab);
}
