/** The editor's keys, but for those that a panel, the clipboard or the hand tool takes. */

import { letterKey } from '#core/base/letter-key.ts';
import { isDragging } from '../kit/drag.ts';
import { control, listen, qs } from '../kit/elements.ts';
import { isCovered, isOutOfSight, isTyping } from '../kit/typing.ts';
import { stepMarker } from '../session/commands/clip-commands.ts';
import { makeGroup, ungroup } from '../session/commands/group-commands.ts';
import { clearSelection } from '../session/selection.ts';
import { view } from '../stage/geometry.ts';
import { togglePresentation } from '../stage/presentation.ts';
import { fitView, setZoom } from '../stage/view.ts';
import { fitTimeline, zoomTimelineBy } from '../timeline/zoom.ts';
import { toggleMarkerAtPlayhead } from './markers.ts';
import { type ZoomTarget, zoomTarget } from './zoom-target.ts';

/**
 * Looks the button up at the time of the key press, so the table below can be built before the
 * page's controls are there.
 */
const press = (id: string) => () => control(id).click();

/**
 * `satisfies` checks the values but keeps the exact keys, from which `ShortcutName` is made. A
 * misspelt name in the key tables therefore fails the type check.
 */
const actions = {
  stageIn: () => setZoom(view.zoom * 1.25),
  stageOut: () => setZoom(view.zoom / 1.25),
  stageFit: fitView,
  // In and out are reciprocal factors, so one step each way cancels out: 1.5 × 1/1.5 = 1. The
  // stage does the same with 1.25.
  timelineIn: () => zoomTimelineBy(1.5),
  timelineOut: () => zoomTimelineBy(1 / 1.5),
  timelineFit: fitTimeline,
  present: togglePresentation,
  marker: toggleMarkerAtPlayhead,
  previousMarker: () => stepMarker(-1),
  nextMarker: () => stepMarker(1),
  outputStart: press('setIn'),
  outputEnd: press('setOut'),
  group: makeGroup,
  ungroup,
  undo: press('undo'),
  redo: press('redo'),
  previousFrame: press('prev'),
  nextFrame: press('next'),
} satisfies Record<string, () => void>;

export type ShortcutName = keyof typeof actions;

/** What works on the selection, and not on the film or its playhead. */
const ON_SELECTION: ReadonlySet<ShortcutName> = new Set(['group', 'ungroup']);

type Zoom = 'In' | 'Out' | 'Fit';
const ZOOM_KEYS: Readonly<Record<string, Zoom>> = { '=': 'In', '+': 'In', '-': 'Out', '0': 'Fit' };

const PLAIN_KEYS: Readonly<Record<string, ShortcutName>> = {
  f: 'present',
  m: 'marker',
  i: 'outputStart',
  o: 'outputEnd',
  '[': 'previousMarker',
  ']': 'nextMarker',
};

export type PressedKey = Pick<KeyboardEvent, 'key' | 'code' | 'metaKey' | 'ctrlKey' | 'altKey' | 'shiftKey'>;

/**
 * Works from its arguments alone and runs nothing, so it can be tested without a page. `null`
 * means that the key is left to the browser.
 */
export function shortcutFor(pressed: PressedKey, target: ZoomTarget | null): ShortcutName | null {
  const { metaKey, ctrlKey, altKey, shiftKey } = pressed;
  const key = letterKey(pressed);
  if (metaKey || ctrlKey) {
    // Without a target the browser zooms its page.
    const zoom = ZOOM_KEYS[key];
    // Joins area and direction to a name: Ctrl and `=` over the timeline give `timeline` + `In`,
    // which is `timelineIn`. Renaming an action or a `ZoomTarget` breaks this pairing.
    if (zoom) return target && `${target}${zoom}`;
    if (key === 'g') return shiftKey ? 'ungroup' : 'group';
    if (key === 'z') return shiftKey ? 'redo' : 'undo';
    // Ends here for other keys with Ctrl or Cmd; otherwise Ctrl+F would go on to the plain keys
    // and start the presentation.
    return null;
  }
  const name = PLAIN_KEYS[key];
  // Alt rules out the keys of the table, but not the comma and the full stop below, which step by
  // a frame with Alt as well.
  if (name && !altKey) return name;
  if (key === ',') return 'previousFrame';
  return key === '.' ? 'nextFrame' : null;
}

export function installShortcuts(): void {
  listen(document, 'keydown', (event) => {
    // Skips keys that another handler has claimed, that an input method is still composing, or
    // that are being typed into a field.
    if (event.defaultPrevented || event.isComposing || isTyping(event.target)) return;
    if (event.key === 'Escape') {
      // During a drag or with a dialog open the selection stays. This comes ahead of the
      // `isCovered` check, so Escape doesn't depend on that.
      if (!qs('dialog[open]') && !isDragging()) clearSelection();
      return;
    }
    if (isCovered(event.target)) return;
    // The browser would select the texts of all panels.
    if ((event.ctrlKey || event.metaKey) && letterKey(event) === 'a') event.preventDefault();
    const name = shortcutFor(event, zoomTarget());
    if (!name) return;
    event.preventDefault();
    // The key was already taken from the browser above, so Ctrl+G out of sight groups nothing and
    // doesn't set off the browser's own command either.
    if (!ON_SELECTION.has(name) || !isOutOfSight(event.target)) actions[name]();
  });
}
