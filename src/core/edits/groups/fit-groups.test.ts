/*
 * Checks how groups widen after a member's end is changed by hand. Each test copies the layers
 * first, since `fitGroups` finds changed members by comparing them with that copy.
 */
import { expect, test } from 'vitest';
import { clone } from '../../base/clone.ts';
import { projectSeconds, timeRange } from '../../clips/time-span.ts';
import { testClip, testProject } from '../../document/testing.ts';
import { fitGroups } from './fit-groups.ts';
import { createGroup, splitGroup } from './group-edit.ts';

test('a sum’s rounding error makes no half of a group longer, which would end what that doesn’t show', () => {
  const project = testProject([
    testClip('long', { timing: { start: 0, end: 6 } }),
    testClip('short', { timing: { start: 1, end: 3 } }),
  ]);
  createGroup(project, ['long', 'short'], { id: 'group' });
  splitGroup(project, 'group', 3, { partId: 'half' });
  const before = clone(project.layers);
  // This passes the group's cut at 3 by less than `SAME_TIME`. Growing for it would end `long` at
  // 3, as far as the group shows it.
  project.layers.find(({ id }) => id === 'short')!.timing!.end = 3.000000001;
  fitGroups(project, before, projectSeconds(project));
  expect(project.layers.find(({ id }) => id === 'long')!.timing).toEqual({ start: 0, end: 6 });
});

test('a group that lies before the film within a trimmed one still begins there when a clip in it gets longer', () => {
  const project = testProject([
    testClip('clip', { timing: timeRange(-2, 3), groupId: 'inner' }),
    testClip('inner', { group: true, timing: timeRange(-2, 3), groupId: 'outer' }),
    testClip('outer', { group: true, groupTrimmed: true, timing: { start: 1, end: 3 } }),
  ]);
  const before = clone(project.layers);
  project.layers[0]!.timing!.end = 5;
  // Member starts are raised to 0, but the group's own start of -2 is smaller and wins, so only
  // the end grows, from 3 to 5.
  fitGroups(project, before, projectSeconds(project));
  expect(project.layers[1]!.timing).toMatchObject({ start: -2, end: 5 });
});
