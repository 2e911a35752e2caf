/*
 * Damages one sound project at chosen places and checks that `salvageForm` takes out just what is
 * wrong. Each row sets values by path in a copy of `whole`, and `differences` then tells what the
 * salvaged document lacks against the damaged one. Two more tests check how `damaged` names the
 * clips.
 */
import { expect, test } from 'vitest';
import { clone } from '../base/clone.ts';
import { differences } from '../document/project-differences.ts';
import type { StoredProject } from '../files/package.ts';
import { salvageForm } from './salvaged-form.ts';

const timing = { start: 1, end: 4 };
const range = (id: string, clipId: string) => ({ id, clipId, start: 1, end: 2, effect: {} });
const lane = (effects: object[]) => [{ id: 'lane', effects }];
/**
 * Its parts depend on each other: ranges on lanes name their clip by `clipId`, `member` names its
 * group, and 120 frames at 30 a second make the 4 seconds at which the clips end.
 */
const whole = {
  layers: [
    {
      id: 'pic',
      src: 'a.png',
      timing,
      placement: { x: 5, scale: 1 },
      effects: [{ id: 'zoom', at: 0, duration: 1 }],
    },
    { id: 'film', src: 'a.mp4', trackId: 'films', timing, video: { start: 2, end: 5, speed: 1 } },
    { id: 'group', group: true, timing },
    { id: 'member', src: 'a.png', groupId: 'group', timing },
    {
      id: 'title',
      text: { content: 'Sea', fontSize: 60, color: '#ff0000', fontFamily: 'userfont-a' },
      timing,
    },
    { id: 'star', src: 'a.png', shape: { type: 'star', fill: '#ff0000', sides: 6 }, timing },
  ],
  tracks: [
    { id: 'pic', effectTracks: lane([range('shake', 'pic')]) },
    { id: 'films', effectTracks: lane([range('zoom', 'film'), range('blur', 'film')]) },
  ],
  fonts: [{ id: 'userfont-a', name: 'Sea', src: 'a.ttf' }],
  output: { start: 0, end: 2 },
  ...{ fps: 30, durationInFrames: 120 },
};

// Changes find list items by index, losses name them by id: `layers.0` is `layers.pic`. A range
// whose clip is gone is lost whole. In the last row the output may end at 8, since `duration` is 9
// and the 120 frames are left out.
test.each<[changes: Record<string, unknown>, lost: string[]]>([
  [{}, []],
  [{ 'layers.0.placement.x': 1e9 }, ['layers.pic.placement.x']],
  [{ 'layers.0.timing.end': 0.5 }, ['layers.pic.timing.end']],
  [{ 'layers.0.effects.0.duration': 9 }, ['layers.pic.effects.zoom.duration']],
  [
    { 'layers.1.video.end': 1, 'layers.4.timing.start': 'NaN' },
    ['layers.film.video.end', 'layers.title.timing.start'],
  ],
  [
    { 'layers.4.text.fontSize': 'large', 'layers.4.text.color': 'red' },
    ['layers.title.text.fontSize', 'layers.title.text.color'],
  ],
  [
    { 'layers.5.shape.type': 'sun', 'layers.5.shape.fill': 'red' },
    ['layers.star.shape.type', 'layers.star.shape.fill'],
  ],
  [{ 'layers.2.groupId': 'group' }, ['layers.group.groupId']],
  [{ 'tracks.0.effectTracks.0.effects.0.clipId': 'gone' }, ['tracks.pic.effectTracks.lane.effects.shake']],
  [{ 'tracks.0.gain': 'loud' }, ['tracks.pic.gain']],
  [{ 'tracks.1.effectTracks.0.effects.1.end': 'late' }, ['tracks.films.effectTracks.lane.effects.blur.end']],
  [{ output: [] }, ['output']],
  [
    { durationInFrames: undefined, duration: 9, 'output.end': 8, 'tracks.0.gain': 'loud' },
    ['tracks.pic.gain'],
  ],
])('a document with %j lacks %j', (changes, lost) => {
  const document = clone(whole);
  for (const [path, value] of Object.entries(changes)) {
    const steps = path.split('.');
    const owner = steps.slice(0, -1).reduce<object>((at, step) => Reflect.get(at, step), document);
    Reflect.set(owner, steps.at(-1)!, value);
  }
  // Drops keys that are undefined, so `durationInFrames` is really absent in the last row.
  const form = JSON.parse(JSON.stringify(document)) as StoredProject;
  // On null the form is compared with itself: right for the row without changes, while a row that
  // expects a loss fails.
  const sound = salvageForm(form)?.document ?? form;
  expect(
    differences(form, sound)
      .map(({ path }) => path.join('.'))
      .sort(),
  ).toEqual(lost.sort());
});

test('a project opens empty where none of its clips can be mended', () => {
  const form = { layers: [{ id: 'a', name: 'Sea', src: 4 }] } as unknown as StoredProject;
  expect(salvageForm(form)).toMatchObject({ document: { layers: [] }, damaged: ['Sea'] });
});

test('a caption that lacks something is told by its words', () => {
  // The clip has no name, so the first line of its text stands in for one.
  const layers = [{ id: 'c128', text: { content: 'Sea\nand sky', color: 'red' } }];
  expect(salvageForm({ layers } as unknown as StoredProject)?.damaged).toEqual(['Sea']);
});
