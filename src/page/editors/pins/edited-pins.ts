/** The pin range that the effect tab and the stage edit, and what the person has chosen there. */

import { motionFrames } from '#core/effects/motion/moment.ts';
import { type PinPreview, pinPosition, UNPINNED } from '#core/effects/warp/pin-deform.ts';
import type { EffectSegment, Pin } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { holdsPlayhead } from '../../inspector/timing/range-motion.ts';
import { selectedTab } from '../../kit/elements.ts';
import type { Subject } from '../../kit/fields.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { panels } from '../../session/panels.ts';
import { draw } from '../../session/refresh.ts';
import { clipById } from '../../session/selection-sets.ts';
import { active, session } from '../../session/session.ts';
import { showRefusal } from '../../session/status.ts';
import { isKeyed, momentBefore } from './poses.ts';

export interface PinRange {
  readonly range: EffectSegment;
  readonly clip: Layer;
  /** The first frame of its motion, and the one after the last. */
  readonly start: number;
  readonly end: number;
  /** Where the playhead stands in it, from 0 to 1. */
  readonly moment: number;
}

export const choice = {
  pinId: null as string | null,
  /** Whether new pins hold the picture in place. */
  locks: false,
  /** The pose before this one is shown, to compare. */
  compares: false,
  /** A pin is being pulled: the picture shows the whole pull. */
  pulls: false,
};

export function selectedPins(): PinRange | null {
  const range = selectedSegment();
  const clip = range?.effect.preset === 'pin' && (clipById(range.clipId) ?? active());
  if (!range || !clip) return null;
  const { fps, durationInFrames } = session.state;
  const { first: start, length } = motionFrames(range, durationInFrames, fps);
  const end = start + Math.max(1, length);
  return { range, clip, start, end, moment: pinPosition(session.frame, start, end) };
}

/** The same while the pins can be edited on the stage. */
export function pinsOnStage(): PinRange | null {
  const pins = panels.stage?.hasGpu ? selectedPins() : null;
  return pins && selectedTab() === 'effect' ? pins : null;
}

export const editedPins: Subject<PinRange> = {
  record: selectedPins,
  preview: draw,
  commit: recordEdit,
  refuse: showRefusal,
};

export const isInside = ({ range }: PinRange) => holdsPlayhead(range);

export function chosenPin({ range }: PinRange): Pin | undefined {
  return range.effect.pins?.find(({ id }) => id === choice.pinId);
}

/** Whether pins can go back to rest: a pose is saved only inside of the range. */
export function canRelease(pins: PinRange): boolean {
  return !isKeyed(pins.range.effect) || isInside(pins);
}

/** While a range stands still, its pull can be shown apart from the playhead. */
export function isEdited({ range }: PinRange): boolean {
  return range.enabled && !session.playing;
}

/** What the picture shows in place of the playhead's frame. */
export function wantedPreview(pins: PinRange): PinPreview | null {
  const { range } = pins;
  if (!isEdited(pins)) return null;
  if (choice.compares) {
    const u = momentBefore(range.effect, pins);
    return u === null ? UNPINNED : { id: range.id, u };
  }
  return choice.pulls && !isKeyed(range.effect) ? range.id : null;
}
