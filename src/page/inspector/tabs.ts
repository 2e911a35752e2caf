/** Which tabs the inspector offers for a selection, and which one it shows when a tab stops making sense. */
import { isAudioSource } from '#core/clips/playback.ts';
import { isAudioPreset } from '#core/effects/effects.ts';
import type { EffectSegment } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import type { TabName } from '../session/panels.ts';

export type TabGroup = 'basic' | 'anim' | 'adjust';

const GROUPS: Readonly<Record<TabName, TabGroup>> = {
  text: 'basic',
  shape: 'basic',
  lamp: 'basic',
  video: 'basic',
  place: 'basic',
  transform: 'adjust',
  timing: 'adjust',
  effect: 'anim',
  anim: 'anim',
};

export const TAB_NAMES = Object.keys(GROUPS) as readonly TabName[];

export function isTab(name: unknown): name is TabName {
  return typeof name === 'string' && Object.hasOwn(GROUPS, name);
}

export function tabGroup(name: TabName | undefined): TabGroup {
  return name ? GROUPS[name] : 'adjust';
}

/** The tabs of a group, the one to open first in front. */
export function groupTabs(group: TabGroup): TabName[] {
  return TAB_NAMES.filter((name) => GROUPS[name] === group);
}

/** What the tabs depend on. */
export interface TabSubject {
  clip: Layer | undefined;
  /** The selected clip's record, or that of the selected lane; null when the inspector has nothing to show. */
  inspected: Layer | undefined;
  /** What the effect tab edits. */
  motion: EffectSegment | null;
  /** The tabs whose editors are there and have something to edit. */
  editors: ReadonlySet<TabName>;
}

export function offeredTabs({ clip, inspected, motion, editors }: TabSubject): ReadonlySet<TabName> {
  const isSound = isAudioSource(clip?.src);
  const isPlain = !isSound && !clip?.focus;
  const offers: Readonly<Record<TabName, boolean>> = {
    effect: motion !== null && (!isSound || isAudioPreset(motion.effect.preset)),
    shape: Boolean(clip?.shape) && editors.has('shape'),
    lamp: Boolean(clip?.lamp) && editors.has('lamp'),
    text: editors.has('text'),
    timing: true,
    place: isPlain,
    transform: Boolean(clip) && isPlain && editors.has('transform'),
    video: Boolean(inspected?.video),
    anim: true,
  };
  return new Set(TAB_NAMES.filter((name) => offers[name]));
}

/**
 * The tab to show when `wanted` was asked for, or was shown so far: itself where it is offered, else the last tab of the
 * clip's own, else the nearest one of its group. A sound clip has its settings in one tab.
 */
export function settledTab(
  wanted: TabName,
  last: TabName,
  offered: ReadonlySet<TabName>,
  { clip, inspected }: Pick<TabSubject, 'clip' | 'inspected'>,
): TabName {
  if (offered.has(wanted)) return wanted;
  // The choice waits for the next selection.
  if (!inspected) return wanted === 'effect' ? last : wanted;
  if (isAudioSource(clip?.src) && (wanted === 'place' || wanted === 'effect')) return 'video';
  const near = [last, ...groupTabs(tabGroup(wanted)), ...TAB_NAMES];
  return near.find((name) => name !== 'effect' && offered.has(name)) ?? 'timing';
}

/** The tab that a press on a group opens. */
export function groupTarget(group: TabGroup, last: TabName, offered: ReadonlySet<TabName>): TabName {
  if (group === 'anim') return offered.has('effect') ? 'effect' : 'anim';
  const tabs = groupTabs(group);
  const preferred = tabGroup(last) === group ? [last, ...tabs] : tabs;
  return preferred.find((name) => offered.has(name)) ?? tabs.at(-1)!;
}
