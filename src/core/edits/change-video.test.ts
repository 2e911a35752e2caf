/*
 * Checks that a film clip's effects and shown source range stay right when its speed or direction
 * changes. Most cases build a small project, change it through `changeVideo` or `setGroupSpeed`,
 * and then compare drawn frames or the clip's timing and source range. Frame comparisons work on
 * `savable` results taken before and after, because the edits change the live project in place.
 */
import { expect, test } from 'vitest';
import { clipSpan } from '../clips/time-span.ts';
import { savable, testClip, testProject } from '../document/testing.ts';
import { changedFrame } from '../frame/testing-film.ts';
import type { Project } from '../records/project.ts';
import { changeVideo } from './change-video.ts';
import { trimVideoClip } from './clip-cuts.ts';
import { dealEffects, partsInPlace } from './deal-effects.ts';
import { placeEffect } from './effect-placement.ts';
import { createGroup } from './groups/group-edit.ts';
import { setGroupSpeed } from './groups/group-timing.ts';
import { shiftClip } from './ripple.ts';

function trimStart(project: Project, time: number): void {
  const [clip] = project.layers as [Project['layers'][0]];
  // The old span has to be read before `Object.assign` overwrites the clip's timing, since
  // `dealEffects` needs to know where the clip lay.
  const was = clipSpan(clip, 0);
  Object.assign(clip, trimVideoClip(clip, 'start', time, project.fps));
  dealEffects(project, clip, partsInPlace(project, clip), { was });
}

test.each([0.5, 2])(
  'an effect that a trim has hidden shows again where it was when the film plays %s times as fast',
  (speed) => {
    const film = { trackId: 'film', timing: { start: 6, end: 10 }, video: { start: 0, end: 4, loop: false } };
    const project = testProject([testClip('film', film)], {
      durationInFrames: 450,
      tracks: [{ id: 'film', name: 'film' }],
    });
    placeEffect(project, project.layers[0]!, { preset: 'zoom', zoomTo: 2 } as never, { at: 7, span: 1 });
    const [wanted, trimmed] = [savable(project), savable(project)];
    changeVideo(wanted, 'film', { speed });
    trimStart(trimmed, 9);
    changeVideo(trimmed, 'film', { speed });
    // The first trim hid 3 s of source, which now last 3 / speed. At double speed the start goes
    // from 9 back to 7.5, and the shift of -1.5 puts it at 6; at half speed it goes to 3, and the
    // shift is +3. Both projects then begin at frame 180.
    trimStart(trimmed, 9 - 3 / speed);
    shiftClip(trimmed, trimmed.layers[0]!, 3 / speed - 3);
    const frames = Array.from(
      { length: (4 / speed) * 30 },
      (_, frame) => [180 + frame, 180 + frame] as const,
    );
    expect(changedFrame(savable(wanted), savable(trimmed), frames)).toBeUndefined();
  },
);

test.each(['film', 'group'])(
  'keys at plain seconds stay with their pictures in a %s at half its speed',
  (kind) => {
    const timing = { start: 0, end: 4 };
    const film = { timing, trackId: 'film', video: { start: 0, end: 4, loop: false } };
    const focusX = [0, 2, 3].map((time) => ({ time, value: time === 2 ? 1 : 0 }));
    const focus = { preset: 'blur', blurMode: 'focus', animation: { focusX } } as never;
    const clips = [
      testClip('film', film),
      ...(kind === 'group' ? [testClip('area', { timing, focus })] : []),
    ];
    const project = testProject(clips, { tracks: [{ id: 'film', name: 'film' }] });
    // Effect keys count from the effect's start at 1 s, so the zoom peaks at 2 s, frame 60,
    // together with the focus key at 2 s. At half speed that picture has to be at frame 120.
    const zoom = [0, 1, 2].map((time) => ({ time, value: time === 1 ? 3 : 1 }));
    const effect = { preset: 'zoom', animation: { zoom } } as never;
    placeEffect(project, project.layers[0]!, effect, { at: 1, span: 3 });
    if (kind === 'group') createGroup(project, ['film', 'area'], { id: 'group' });
    const before = savable(project);
    if (kind === 'group') setGroupSpeed(project, 'group', 0.5);
    else changeVideo(project, 'film', { speed: 0.5 });
    // The last frame of an effect stays one frame, so its way is a little longer than twice the old one.
    const frames = [60, 90].map((frame) => [[frame - 1, frame, frame + 1], 2 * frame] as const);
    expect(changedFrame(before, savable(project), frames, ['videoTime'])).toBeUndefined();
  },
);

test('a clip that shows the beginning of a long film gets half as long at twice the speed, and can be drawn out', () => {
  const film = { timing: { start: 1, end: 5 }, video: { start: 0, end: 60, duration: 60, loop: false } };
  const project = testProject([testClip('film', film)]);
  const [clip] = project.layers as [Project['layers'][0]];
  // Only 4 s of the 60 s are seen, so 4 s more on the timeline give a source end of 8, not 64. The
  // project's own clip still ends at 5 afterwards.
  const longer = trimVideoClip(clip, 'end', 9, project.fps);
  expect(longer).toMatchObject({ timing: { start: 1, end: 9 }, video: { start: 0, end: 8 } });
  changeVideo(project, 'film', { speed: 2 });
  expect(project.layers[0]).toMatchObject({ timing: { start: 1, end: 3 }, video: { start: 0, end: 4 } });
});

test('a clip that shows the beginning of a long film shows the same backwards, and forwards again', () => {
  const film = { timing: { start: 1, end: 5 }, video: { start: 0, end: 60, duration: 60, loop: false } };
  const project = testProject([testClip('film', film)]);
  // Turning the stored range of 0 to 60 would begin at second 60. The range is first narrowed to
  // the 4 s that are seen.
  changeVideo(project, 'film', { reverse: true });
  expect(project.layers[0]!.video).toMatchObject({ start: 0, end: 4, reverse: true });
  changeVideo(project, 'film', { reverse: undefined });
  expect(project.layers[0]!.video).toMatchObject({ start: 0, end: 4 });
});
