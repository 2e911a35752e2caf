/** Moving several picked clips and effect ranges along time together. */
import { roundTo } from '#core/base/checks.ts';
import { clipStart, moveVideoClip } from '#core/clips/clips.ts';
import { clipSpan, projectSeconds, setSpan, timeRange } from '#core/clips/time-span.ts';
import { sceneLimits } from '#core/edits/scenes/scene-edit.ts';
import { t } from '#core/language/i18n.ts';
import type { TimeRange } from '#core/records/effects.ts';
import type { Project } from '#core/records/project.ts';
import { recordEdit } from '../../session/commands/commands.ts';
import { copyPress } from '../../session/press-copy.ts';
import { clipById, findSegment } from '../../session/selection-sets.ts';
import { status } from '../../session/status.ts';
import type { TimeGroupPlan } from '../../session/time-group.ts';
import { type SnappedDelta, snapDelta, type TimelineDrag } from './timeline-drag.ts';

/** As far as all of them can go: no one leaves its scene or passes a neighbour. By whole frames, where nothing stops or attracts them. */
export function jointShift(
  project: Project,
  { clips, lo, hi }: TimeGroupPlan,
  { delta, line }: SnappedDelta,
): number {
  const seconds = projectSeconds(project);
  const wanted = line === null ? roundTo(delta, project.fps) : delta;
  let shift = wanted;
  for (const { original } of clips) {
    const { start, end } = clipSpan(original, seconds);
    const allowed =
      sceneLimits(project, original, 'move', timeRange(start + wanted, end + wanted)).start - start;
    shift = wanted < 0 ? Math.max(shift, allowed) : Math.min(shift, allowed);
  }
  return Math.max(lo, Math.min(hi, shift));
}

/** Shifts all of them from where they were when the plan was made. */
export function shiftTogether({ clips, effects }: TimeGroupPlan, shift: number): void {
  for (const { id, original } of clips) {
    const clip = clipById(id);
    if (clip) Object.assign(clip, moveVideoClip(original, clipStart(original) + shift));
  }
  for (const { key, start, end } of effects) {
    const range = findSegment(key)?.seg;
    if (range) setSpan(range, start + shift, end === null ? null : end + shift);
  }
}

/** `pressed` is the range of the item under the pointer: its edges are the ones that snap. */
export function dragTogether(plan: TimeGroupPlan, pressed: TimeRange): TimelineDrag {
  const press = copyPress();
  const { project } = press;
  const seconds = projectSeconds(project);
  let shift = 0;
  return {
    move(pointer) {
      const snapped = snapDelta(pressed, 'move', pointer, plan.targets, seconds);
      shift = jointShift(project, plan, snapped);
      press.edit(() => shiftTogether(plan, shift));
      const sign = shift < 0 ? '' : '+';
      status(t('{0}개를 함께 옮기는 중 · {1}초', plan.count, sign + shift.toFixed(2)));
      return { line: snapped.line };
    },
    end() {
      // Neighbours may have left them no way to go.
      if (recordEdit()) status(shift ? t('{0}개를 함께 옮겼습니다.', plan.count) : '');
    },
    revert: press.restore,
  };
}
