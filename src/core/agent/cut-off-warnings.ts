/** Warnings about what a patch wrote where a group has cut its clip off: nobody sees or hears it there. */
import { roundTo } from '../base/checks.ts';
import { clipSpan, SAME_TIME, type Span } from '../clips/time-span.ts';
import { sameJson } from '../document/edit-history.ts';
import { groupWindow } from '../document/group-model.ts';
import { absoluteEffectRanges } from '../document/project-validation.ts';
import type { StoredProject } from '../files/package.ts';
import type { Layer, Project } from '../records/project.ts';
import { effectRanges, presetOf, rangeKey } from './patch-summary.ts';

/** A group that was cut holds its film whole, and shows a part of it. */
const shownOf = ({ layers = [], tracks }: StoredProject, clip: Layer): Span =>
  groupWindow({ layers, tracks } as Project, clip);

/**
 * Both checks compare the two versions, so that a patch hears only of what it wrote itself and not
 * of settings that were there before.
 */
export function cutOffSettings(before: StoredProject, after: StoredProject): string[] {
  return [...cutOffEffects(before, after), ...cutOffFades(before, after)];
}

function cutOffEffects(before: StoredProject, after: StoredProject): string[] {
  const [old, now] = [before, after].map((project) => effectRanges(absoluteEffectRanges(project)));
  const clips = new Map((after.layers ?? []).map((clip) => [clip.id, clip]));
  return [...now!.values()].flatMap((range) => {
    // Clips come from the patched project alone: an effect whose clip is gone, or whose clip is in
    // no group, gives no warning.
    const clip = clips.get(range.clipId ?? '');
    if (!clip?.groupId || sameJson(old!.get(rangeKey(range)), range)) return [];
    // A range without a start or an end takes that side from its clip. definedTimes leaves out
    // missing and null values, as spreading them would overwrite the clip's times.
    const { start, end } = { ...clipSpan(clip, Infinity), ...definedTimes(range) };
    const shown = shownOf(after, clip);
    // An effect that reaches into the shown part by more than SAME_TIME does something, so only
    // one that lies wholly outside is reported.
    if (start < shown.end - SAME_TIME && end > shown.start + SAME_TIME) return [];
    return `effect ${range.id} (${presetOf(range)}) lies where group ${clip.groupId} has cut clip ${clip.id} off, and does nothing: add it to the group`;
  });
}

const definedTimes = ({ start, end }: { start?: number; end?: number | null }): Partial<Span> => ({
  ...(typeof start === 'number' && { start }),
  ...(typeof end === 'number' && { end }),
});

function cutOffFades(before: StoredProject, after: StoredProject): string[] {
  // A clip that is new in this patch has no earlier entry, so its old fades count as 0 and any
  // fade it brings is looked at.
  const earlier = new Map((before.layers ?? []).map((clip) => [clip.id, clip.video]));
  return (after.layers ?? []).flatMap((clip) => {
    const { id, groupId, video } = clip;
    const { fadeIn = 0, fadeOut = 0 } = video ?? {};
    const old = earlier.get(id);
    if (!groupId || ((old?.fadeIn ?? 0) === fadeIn && (old?.fadeOut ?? 0) === fadeOut)) return [];
    const [own, shown] = [clipSpan(clip, Infinity), shownOf(after, clip)];
    // Only a side that the group has really cut matters: where the clip's own edge is still shown,
    // its fade is heard as written.
    const isIn = fadeIn > 0 && own.start < shown.start - SAME_TIME;
    const isOut = fadeOut > 0 && own.end > shown.end + SAME_TIME;
    if (!isIn && !isOut) return [];
    // Key times count from the clip's own start, not from the shown part. A clip at 10–20 shown
    // from 13 to 18, with fades of 1 and 2 seconds, gets volume 0 at 3, 1 at 4, 1 at 6 and 0 at 8.
    const key = (time: number, volume: number) => ({ time: roundTo(time - own.start, 1000), volume });
    const volumeKeys = [
      ...(isIn ? [key(shown.start, 0), key(shown.start + fadeIn, 1)] : []),
      ...(isOut ? [key(shown.end - fadeOut, 1), key(shown.end, 0)] : []),
    ];
    // Null is written only for the fade that the keys replace. A fade on the side that wasn't cut
    // is left out of the operation.
    const heard = { volumeKeys, ...(isIn && { fadeIn: null }), ...(isOut && { fadeOut: null }) };
    const mend = { op: 'set', clip: id, value: { video: heard } };
    // The operation is given as JSON so that an agent can send it back as its next patch.
    return `clip ${id} fades where group ${groupId} has cut it off, which is not heard. This fades what is heard: ${JSON.stringify(mend)}`;
  });
}
