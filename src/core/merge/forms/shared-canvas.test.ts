/*
 * Checks that a merge carries a new canvas size over to work done meanwhile on the old one. Small
 * edit functions are applied to copies of one base, the copies are merged, and the result is
 * compared with the frame of a film that had the same edits made in sequence. The last tests use
 * bare layers instead, to see what happens to values that are missing or merely written out.
 */
import { describe, expect, test } from 'vitest';
import { clone } from '../../base/clone.ts';
import { timeRange } from '../../clips/time-span.ts';
import { savable, testClip, testProject } from '../../document/testing.ts';
import { createGroup } from '../../edits/groups/group-edit.ts';
import { type ReframeRequest, reframeProject } from '../../edits/reframe.ts';
import { removeClips } from '../../edits/remove-clips.ts';
import { reframeProject as resizeProject } from '../../edits/resize-canvas.ts';
import { changedFrame } from '../../frame/testing-film.ts';
import type { Conflict, Project } from '../../records/project.ts';
import { withChoice } from '../choices.ts';
import { mergeFilms } from '../merge-documents.ts';

type Edit = (project: Project) => unknown;

/**
 * Each clip gets a track named after itself, so whoever adds one to a project must add a track
 * with that id too.
 */
const clip = (id: string, x: number, more: object = {}) =>
  testClip(id, {
    trackId: id,
    timing: timeRange(0, 1),
    placement: { x, y: 50, scale: 0.5 },
    ...more,
  } as never);

function film(): Project {
  const title = { text: { content: 'Title' }, dimensions: { width: 100, height: 50 } };
  const project = testProject(
    [clip('photo', -200), clip('title', 300, title), clip('one', 0), clip('two', 9)],
    {
      ...{ width: 1920, height: 1080, durationInFrames: 2 },
      tracks: ['photo', 'title', 'one', 'two'].map((id) => ({ id, name: id })),
    },
  );
  // Two of the four clips are grouped, so a change of canvas is also tried on clips inside a
  // group.
  createGroup(project, ['one', 'two'], { id: 'group' });
  return savable(project);
}

/**
 * Edits run in the given order on a clone, so one base can serve several sides. What an edit
 * returns is ignored: it has to change the copy itself.
 */
function edited(project: Project, ...edits: readonly Edit[]): Project {
  const copy = clone(project);
  for (const edit of edits) edit(copy);
  return savable(copy);
}

/**
 * The resized project comes back as a result, so it is assigned onto the copy; `reframe` below
 * works on the project it is given.
 */
const resize =
  (width: number, height: number): Edit =>
  (project) =>
    Object.assign(project, resizeProject(project, { width, height }).project);
const reframe =
  (request: ReframeRequest): Edit =>
  (project) =>
    reframeProject(project, request);
const place =
  (id: string, x: number): Edit =>
  ({ layers }) =>
    Object.assign(layers.find((other) => other.id === id)!.placement, { x });

const turn =
  (id: string, rotation: number): Edit =>
  ({ layers }) =>
    Object.assign(layers.find((other) => other.id === id)!.placement, { rotation });

const portrait = { width: 1080, height: 1920 };

describe('a film that gets another canvas', () => {
  test.each<[string, Edit]>([
    ['in the editor', resize(1080, 1920)],
    ['by an agent', reframe(portrait)],
    [
      'by an agent who shows a part of it',
      reframe({ ...portrait, from: { x: 420, y: 0, width: 1080, height: 1080 } }),
    ],
    ['alone', (project) => Object.assign(project, portrait)],
  ])('%s has what the other side makes meanwhile where it stands in the picture', (_, canvas) => {
    const base = film();
    // The title is moved here and turned on the other side, so both changes to one placement have
    // to survive.
    const works: Edit[] = [
      place('title', 400),
      place('two', 100),
      turn('photo', 30),
      (project) => {
        project.layers.push(clip('caption', 700));
        project.tracks!.push({ id: 'caption', name: 'caption' });
      },
      (project) => removeClips(project, ['one']),
    ];
    const [worked, seen] = [edited(base, ...works), edited(base, canvas, turn('title', 20))];
    // The canvas changes after the work here, so the places set on the old canvas are carried
    // along with the picture.
    const wanted = edited(worked, canvas, turn('title', 20));
    // Both directions count, because the merge tries an agent's way of reframing first when the
    // new canvas comes from the remote side.
    for (const [local, remote] of [
      [worked, seen],
      [seen, worked],
    ] as const) {
      const { project, conflicts } = mergeFilms(base, local, remote);
      expect(conflicts).toEqual([]);
      expect(changedFrame(wanted, savable(project), undefined, [], 1e-4)).toBeUndefined();
    }
  });

  test('on both sides has the person’s, and all of it fits the other one when that is chosen', () => {
    const base = film();
    // Both are 1080 wide, so only the height is disputed. The title's 90 is set after the resize
    // and counts pixels of the new canvas.
    const [mine, theirs] = [
      edited(base, resize(1080, 1080)),
      edited(base, resize(1080, 1920), place('title', 90)),
    ];
    const { project, conflicts } = mergeFilms(base, mine, theirs);
    expect(conflicts.map(({ path }) => path)).toEqual([['height']]);
    // The place of the title isn't disputed, so it arrives at 90 on the person's square canvas as
    // well.
    expect(changedFrame(edited(mine, place('title', 90)), savable(project))).toBeUndefined();
    const [{ path, remote }] = conflicts as [Conflict];
    // Choosing the remote height must give the whole remote film, with its clips placed for 1920,
    // not just another number.
    expect(changedFrame(theirs, savable(withChoice(project, path, remote)))).toBeUndefined();
  });

  test('and a clip that was moved on it has only that moved', () => {
    const base = edited(film(), (project) => removeClips(project, ['photo', 'group']));
    const local = edited(base, resize(1080, 1920), place('title', 90));
    const remote = edited(base, (project) => {
      project.layers.push(clip('caption', 0));
      project.tracks!.push({ id: 'caption', name: 'caption' });
    });
    const { project } = mergeFilms(base, local, remote);
    // The caption stays in the middle at 0, and 90 isn't scaled again, as it was set on the new
    // canvas.
    expect(project.layers.map(({ placement }) => placement.x)).toEqual([90, 0]);
  });

  test('by an agent has a clip where it stands in the picture, also when all others are in the middle', () => {
    // It changes the first layer, which is the photo once the title and the group are gone.
    const lift =
      (y: number): Edit =>
      ({ layers }) =>
        Object.assign(layers[0]!.placement, { x: 0, y });
    const base = edited(film(), (project) => removeClips(project, ['title', 'group']), lift(0));
    const { project } = mergeFilms(base, edited(base, lift(160)), edited(base, reframe(portrait)));
    // The width shrinks from 1920 to 1080, a factor of 0.5625, and 160 * 0.5625 is 90. In the base
    // the photo is in the middle, where its place can't tell which way of reframing was used.
    expect(project.layers[0]!.placement).toMatchObject({ x: 0, y: 90 });
  });

  test('leaves the letters as large that an agent writes meanwhile', () => {
    const film = (width: number, x: number, ...more: object[]) => ({
      ...{ width, height: 720 },
      layers: [{ id: 'photo', placement: { x, y: 0, scale: 1 } }, ...more],
    });
    const caption = {
      ...{ id: 'caption', text: { content: 'Caption' }, placement: { x: 400, y: 0 } },
      // Without settings it does nothing.
      effects: [{ id: 'none', start: 0, end: 1 }],
    };
    const { project } = mergeFilms<object>(film(1280, 100), film(1280, 100, caption), film(640, 50));
    // Half the width halves x from 400 to 200. At 400 the text would lie outside the new picture,
    // which reaches 320 from the middle; inside it, the agent's own place would be kept. No scale
    // may be added.
    expect((project as Project).layers[1]!.placement).toEqual({ x: 200, y: 0 });
  });

  test.each<[string, object[], object, object, object[]]>([
    [
      'and a clip has the size that the other side gives it',
      [{ id: 'photo' }],
      { placement: { scale: 0.8 } },
      { placement: { x: 0, y: 0, scale: 1 } },
      [{ placement: { x: 0, y: 0, scale: 0.8 } }],
    ],
    [
      'and a clip stays deleted',
      [{ id: 'photo' }, { id: 'other' }],
      { isGone: true },
      { dimensions: { width: 1024, height: 576 }, placement: { x: 0, y: 0, scale: 1 } },
      [{ id: 'other' }],
    ],
    [
      'and a group stays deleted',
      [{ id: 'box', group: true }, { id: 'other' }],
      { isGone: true },
      { frame: { x: 0, y: 0, width: 1280, height: 720 } },
      [{ id: 'other' }],
    ],
    [
      'and nobody has to choose where a sound stands, which isn’t seen',
      [{ id: 'music', src: 'data:audio/wav;base64,AAAA', placement: { x: 0, y: 0, scale: 1 } }],
      { placement: { x: 0, y: 0, scale: 0.8 } },
      { placement: { x: 0, y: 0, scale: 0.5 } },
      [{ placement: { x: 0, y: 0, scale: 0.8 } }],
    ],
  ])('can be the same one, for which a command only writes out what it measures, %s', (...given) => {
    // The first value is only the name of the row. `isGone` is a mark for this test and means that
    // the local side lacks the first layer.
    const [, [first, ...others], mine, theirs, wanted] = given;
    const local = 'isGone' in mine ? others : [{ ...first, ...mine }, ...others];
    const { project, conflicts } = mergeFilms<object>(
      { layers: [first, ...others] },
      { layers: local },
      { layers: [{ ...first, ...theirs }, ...others] },
    );
    expect(conflicts).toEqual([]);
    // Only the listed fields are compared, but the number of layers must match, so a deleted one
    // that came back would fail.
    expect((project as Project).layers).toMatchObject(wanted);
  });
});
