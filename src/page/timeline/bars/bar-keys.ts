/** What the keys do to the bar that has the focus. */

import { letterKey } from '#core/base/letter-key.ts';
import { clipTrackId, moveVideoClip } from '#core/clips/clips.ts';
import { clipSpan, nearestFrame, projectSeconds, setSpan } from '#core/clips/time-span.ts';
import { trackIsFree } from '#core/edits/track-room.ts';
import { constrainLaneRange } from '#core/effects/lane-room.ts';
import { dragTimeRange } from '#core/effects/time-range.ts';
import type { TimeRange } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { control, isElement } from '../../kit/elements.ts';
import { deleteByKey, deleteRange } from '../../session/commands/clip-commands.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { tellTimes } from '../../session/commands/create-clip.ts';
import { draw, renderTimeline, syncControls } from '../../session/refresh.ts';
import { selectAlone } from '../../session/selection.ts';
import { clipById, type RangeAddress } from '../../session/selection-sets.ts';
import { session } from '../../session/session.ts';
import type { TimeGroupPlan } from '../../session/time-group.ts';
import { jointShift, shiftTogether } from '../drags/joint-drag.ts';
import { forgetTap, itemOf, planTogether, pressBar, selectItem } from '../drags/press.ts';
import { findRange, tellRange } from '../drags/range-drag.ts';
import { gridStep } from '../grid.ts';
import { nearestBar } from './nearest-bar.ts';

export interface Nudge {
  direction: 1 | -1;
  /** With Shift: to the next line of the grid that is another frame, or by ten frames without one. */
  far: boolean;
  grid: number;
}

/** How far a key moves something that starts at `start`, in seconds. */
export function nudgeDelta(start: number, { direction, far, grid }: Nudge, fps: number): number {
  if (!far || !(grid > 0)) return (direction * (far ? 10 : 1)) / fps;
  const frame = (time: number) => nearestFrame(time, fps);
  let line = direction > 0 ? Math.floor(start / grid) : Math.ceil(start / grid);
  while ((frame(line * grid) - frame(start)) * direction <= 0) line += direction;
  return (frame(line * grid) - frame(start)) / fps;
}

function nudged({ fps, durationInFrames }: Project, range: TimeRange, nudge: Nudge): TimeRange {
  return dragTimeRange(range, 'move', nudgeDelta(range.start, nudge, fps), durationInFrames / fps, fps);
}

/** Moves a clip along its track, unless another one is in its way. Tells whether it did. */
export function nudgeClip(clip: Layer, nudge: Nudge): boolean {
  const { state } = session;
  const moved = moveVideoClip(clip, nudged(state, clip.timing!, nudge).start);
  if (
    !clip.trackId ||
    !trackIsFree(state, clipTrackId(clip), clipSpan(moved, projectSeconds(state)), [clip.id])
  ) {
    return false;
  }
  Object.assign(clip, moved);
  return true;
}

/** Moves an effect range as far as its clip and its neighbours let it. */
export function nudgeRange(address: RangeAddress, nudge: Nudge): void {
  const { state } = session;
  const found = findRange(state, address);
  const clip = clipById(found?.range.clipId);
  if (!found || !clip) return;
  const { range, lane } = found;
  const next = nudged(state, range, nudge);
  const place = constrainLaneRange(next, clip, lane, range, projectSeconds(state), state.fps);
  if (place) setSpan(range, place.start, place.end);
}

/** Moves all that is picked with the bar that has the focus, which starts at `start`. */
function nudgeTogether(plan: TimeGroupPlan, start: number, nudge: Nudge): void {
  const { state } = session;
  shiftTogether(plan, jointShift(state, plan, { delta: nudgeDelta(start, nudge, state.fps), line: null }));
}

export function removeRange(address: RangeAddress): void {
  const found = findRange(session.state, address);
  if (found) deleteRange(found.lane, found.range);
}

/** Copies, cuts or duplicates. */
function isClipboardKey(event: KeyboardEvent): boolean {
  return (event.ctrlKey || event.metaKey) && !event.altKey && /^[cxd]$/.test(letterKey(event));
}

function pressKey(event: KeyboardEvent): void {
  const { key, shiftKey, target } = event;
  const bar = isElement(target) && target.closest<HTMLElement>('[data-range-id]');
  const item = bar && !control('timelineNames').contains(bar) && itemOf(bar);
  if (!item) return;
  if (isClipboardKey(event) && bar.matches(':focus-visible')) {
    // The clipboard, which takes the key next, works on what is selected.
    selectItem(item);
    syncControls();
    draw();
    return;
  }
  const isArrow = key === 'ArrowLeft' || key === 'ArrowRight';
  if (!isArrow && key !== 'Delete' && key !== 'Backspace') return;
  event.preventDefault();
  const { clip, address } = item;
  if (isArrow) {
    event.stopPropagation();
    const nudge: Nudge = { direction: key === 'ArrowLeft' ? -1 : 1, far: shiftKey, grid: gridStep() };
    const together = planTogether(item);
    if (together) nudgeTogether(together, item.range.start, nudge);
    else if (!clip) nudgeRange(address, nudge);
    else if (!nudgeClip(clip, nudge)) return;
    selectItem(item);
    if (!recordEdit() || together) return;
    if (clip) tellTimes(clip);
    else tellRange(address);
    return;
  }
  // A hand sees what is selected next. Whoever goes by the ring stays where they are.
  const next = bar.matches(':focus-visible') ? nearestBar(bar) : null;
  selectItem(item);
  if (clip) deleteByKey(event);
  else removeRange(address);
  const neighbour = clip && next && itemOf(next)?.clip;
  if (!neighbour || clipById(clip.id)) return;
  selectAlone(neighbour);
  syncControls();
  draw();
}

export function installBarKeys(): void {
  const root = control('effectTimeline');
  root.addEventListener('keydown', pressKey);
  // A bar is a button: Enter selects what it stands for, and picks with the same keys as a press.
  root.addEventListener('click', (event) => {
    const bar = isElement(event.target) && event.target.closest<HTMLElement>('[data-range-id]');
    // Enter and Space that are typed into its name press the bar around that too.
    if (!bar || (event as PointerEvent).pointerType || bar.querySelector(':focus')) return;
    // Only a hand taps twice.
    forgetTap();
    const press = pressBar(bar, 'move', event);
    press?.release?.();
    press?.click?.();
    // The rows have their heights by what was selected before.
    renderTimeline();
  });
}
