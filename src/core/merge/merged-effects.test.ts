/*
 * Merges two diverging states of one project and checks what becomes of effects, transitions and
 * the stacking of clips. A test builds a base, derives a local and a remote side from it with
 * edits, and passes base, local and remote in that order to the merge; then it looks at the merged
 * project and often at the conflicts, an empty list meaning that nobody has to choose. One base
 * serves several sides, so the tests rely on `edited` leaving its input as it was. One test runs
 * `holdRanges` and then `shareLeftovers` on three states and reads the outcome from those same
 * objects.
 */
import { expect, test } from 'vitest';
import { clone } from '../base/clone.ts';
import { clipStart } from '../clips/clips.ts';
import { growProject, timeRange } from '../clips/time-span.ts';
import { validateProjectStructure } from '../document/project-validation.ts';
import { savable } from '../document/testing.ts';
import { trimVideoClip } from '../edits/clip-cuts.ts';
import { clipEffects } from '../edits/effect-placement.ts';
import { setTransition } from '../edits/transition-edit.ts';
import { changedFrame } from '../frame/testing-film.ts';
import type { Project } from '../records/project.ts';
import { holdRanges, shareLeftovers } from './clip-ranges.ts';
import { mergeDocuments, mergeFilms } from './merge-documents.ts';
import { lanesOf } from './sides.ts';
import {
  add,
  both,
  clipOf,
  cut,
  type Edit,
  edited,
  effect,
  film,
  freeze,
  intro,
  move,
  place,
  remove,
  shiftEffects,
  speed,
  transition,
  trimEnd,
  trimStart,
} from './testing-merges.ts';

test('an effect that one side deletes is gone though the other one has taken it along with a trimmed beginning', () => {
  // Writes the times straight into the first effect of the film, so `film()` must have laid one
  // there; without it, `[0]` is undefined and this throws.
  const lay =
    (start: number, end: number): Edit =>
    (project) =>
      void Object.assign(clipEffects(project, 'film')[0]!.segment, { start, end });
  const trimmed: Edit = (project) => {
    const clip = clipOf(project, 'film');
    Object.assign(clip, trimVideoClip(clip, 'start', 3, project.fps));
  };
  const deleted: Edit = (project) => {
    // Effects lie in lanes and name their clip by `clipId`, so deleting them means filtering the
    // lanes while the clip itself stays.
    for (const lane of lanesOf(project))
      lane.effects = lane.effects.filter(({ clipId }) => clipId !== 'film');
  };
  const base = edited(film(), lay(1, 2));
  // The beginning is trimmed at 3, behind the old range of 1 to 2, so this side also lays the
  // effect at 3.5 to 4. It has thus changed what the other side deletes, and the deletion has to
  // win without a conflict.
  const written = edited(base, trimmed, lay(3.5, 4));
  const { project, conflicts } = mergeDocuments(base, written, edited(base, deleted));
  expect([clipEffects(project, 'film'), conflicts]).toEqual([[], []]);
});

test.each([
  ['hides', film(), trimEnd('film', 1)],
  ['shows again', edited(film(), trimEnd('film', 1)), trimEnd('film', 4)],
])(
  'an effect that a trimmed end %s stays with its pictures while the other side trims the beginning',
  (_, base, trim) => {
    const sides = [edited(base, trim), edited(base, trimStart('film', 0.5))] as const;
    for (const [local, remote] of [sides, sides.toReversed()] as const) {
      const { project, conflicts } = mergeDocuments(base, local!, remote!);
      // Ending the film at 0.8 and drawing it out to 4 brings back an effect that was merely
      // hidden. Its range must again be 1 to 2: the beginning trimmed to 0.5 takes pictures away
      // but shifts none of those that remain.
      const ranges = clipEffects(edited(project, trimEnd('film', 0.8), trimEnd('film', 4)), 'film');
      expect([ranges.map(({ segment }) => [segment.start, segment.end]), conflicts]).toEqual([[[1, 2]], []]);
    }
  },
);

test('nobody has to choose for the effect of a film that both trim at its beginning, with what follows, though an agent leaves that in place', () => {
  /** The film begins when it did, with another second. */
  const along = both(
    (project) => {
      // The film keeps its start but shows pictures from 1.2 s later in the file, so it lasts 1.2
      // s less. `next` moves up by the same 1.2 s, which leaves no gap.
      const { timing, video } = clipOf(project, 'film');
      timing!.end! -= 1.2;
      video!.start += 1.2;
    },
    move('next', -1.2),
  );
  const base = film();
  // Both sides carry the same trim, so they differ in the effect alone: local shifts it by 0.8 s,
  // remote leaves its times as they were.
  const { conflicts } = mergeDocuments(
    base,
    edited(base, along, shiftEffects('film', -0.8)),
    edited(base, along),
  );
  expect(conflicts).toEqual([]);
});

test('a transition moves no clip that the other side has moved while it deleted the earlier one', () => {
  const base = film();
  const deleted = edited(base, remove('title'), freeze('film', 2));
  const { project, conflicts } = mergeDocuments(base, edited(base, transition('title', 'next')), deleted);
  expect(conflicts).toEqual([]);
  // The transition has lost its earlier clip, so the merged project must show the same frames as
  // `deleted`. An overlap kept for it would pull `next` forward from where the still has pushed
  // it.
  expect(changedFrame(deleted, savable(project))).toBeUndefined();
});

test('a clip whose transition goes with the earlier one still makes room for what comes before the film', () => {
  const base = film();
  const closed = edited(base, remove('film'), move('next', -4));
  const { project } = mergeDocuments(base, edited(base, transition('film', 'next'), intro), closed);
  expect(clipStart(clipOf(project, 'next'))).toBe(2);
});

test('a transition of which one changes the type lasts as long as the other one wants', () => {
  const base = edited(film(), transition('film', 'next'));
  const local = edited(base, transition('film', 'next', 0.5, 'slide-left'));
  const { project, conflicts } = mergeDocuments(base, local, edited(base, transition('film', 'next', 1.5)));
  expect(conflicts).toEqual([]);
  // The film ends at 4, so an overlap of 1.5 s starts `next` at 2.5, and its 3 s take it to 5.5.
  // The 0.5 that local passes along with its new type doesn't count against the length remote
  // wants.
  expect(clipOf(project, 'next')).toMatchObject({
    timing: timeRange(2.5, 5.5),
    transitionIn: { type: 'slide-left' },
  });
});

test.each<[string, Edit]>([
  ['in the still of a film that the other one has made faster', both(speed('film', 2), freeze('film', 1.5))],
  ['from a film whose speed the other one has changed twice', both(speed('film', 4), speed('film', 2))],
])('an effect is gone also %s', (_, faster) => {
  const base = edited(film(), effect('film', 1));
  const without: Edit = (project) => {
    for (const lane of project.tracks!.flatMap((track) => track.effectTracks ?? []))
      lane.effects = lane.effects.filter(({ effect: { preset } }) => preset !== 'rotate');
  };
  const { project, conflicts } = mergeDocuments(base, edited(base, faster), edited(base, without));
  expect(conflicts).toEqual([]);
  // Searches all tracks as text, because a freeze or a second change of speed can leave the effect
  // on another part or under another id, where a look at `film` alone would miss it.
  expect(JSON.stringify(project.tracks)).not.toContain('rotate');
});

test('an effect that falls between two frames of a film that got faster begins with the later one', () => {
  const base = film();
  const faster = both(move('film', 8), speed('film', 4));
  // The film starts at 8 and plays four times as fast, so what began 1.8 s into it now begins
  // after 1.8 / 4 = 0.45 s.
  const { project } = mergeDocuments(base, edited(base, faster), edited(base, effect('film', 1.8)));
  const { segment } = clipEffects(project, 'film').find(({ segment: { id } }) => id === 'rotate')!;
  // 8.45 s are 253.5 frames.
  expect(segment.start * base.fps).toBeCloseTo(254);
});

test('a part that another speed makes shorter than a frame keeps its effects within itself', () => {
  const base = edited(film(), effect('film', 1));
  // The still goes in two frames before the end of the film, so `hold-rest` is two frames long. At
  // four times the speed they become half a frame.
  const local = edited(base, shiftEffects('film', 0.4), freeze('film', 4 - 2 / 30));
  const remote = edited(base, speed('film', 4));
  const { project } = mergeDocuments(base, local, remote);
  // Asked before the validation, since a project that had just dropped the effect would be valid
  // too.
  expect(clipEffects(project, 'hold-rest')).not.toEqual([]);
  expect(validateProjectStructure(project).errors).toEqual([]);
});

test('what a cut has left of an effect lies within its part in all copies, also where one is shorter than a frame', () => {
  const base = edited(film(), effect('film', 1), cut('film', 3, 'part'));
  // The base is passed through `edited` as well, because the two calls below change what they are
  // given. Ending at 3.01 leaves `part` 0.01 s, less than a frame of 1/30 s, and that end must
  // reach the two untrimmed states too.
  const sides = [edited(base), edited(base), edited(base, trimEnd('part', 3.01))] as const;
  holdRanges(sides);
  shareLeftovers(sides);
  const ends = sides.map((side) => clipOf(side, 'part').effects?.map(({ end }) => end));
  expect(ends).toEqual([[3.01], [3.01], [3.01]]);
});

/** What an agent puts into the group begins before all that it has held. */
const early = both(add('new', 1, 3, { groupId: 'group' }), (project) => {
  clipOf(project, 'group').timing!.start = 1;
});

const layOnGroup =
  (start: number, end: number | null): Edit =>
  (project) =>
    void Object.assign(clipEffects(project, 'group')[0]!.segment, { start, end });

test('nobody has to choose for the effect of a group that one side moves, and that gets longer with what the other one puts into it', () => {
  const base = edited(film(), effect('group', 2), layOnGroup(2, 6));
  const moved = clone(base);
  // Until the editor saves them, times lie between those that documents can tell.
  const by = 28 / 3;
  for (const id of ['group', 'one', 'two']) {
    const clip = clipOf(moved, id);
    clip.timing = timeRange(clipStart(clip) + by, clip.timing!.end! + by);
    // The origin is a time in the project like the others, so it moves by the same amount. The
    // check is against undefined because an origin of 0 has to move too.
    if (clip.groupOrigin !== undefined) clip.groupOrigin += by;
  }
  shiftEffects('group', by)(moved);
  growProject(moved, 20);
  const { project, conflicts } = mergeDocuments(base, moved, edited(base, early, layOnGroup(1, null)));
  expect(conflicts).toEqual([]);
  // Remote lets the effect begin at 1 and local moves everything by 9.333, so both together give
  // 10.333. Five digits allow for times that were rounded on the way.
  expect(clipEffects(project, 'group')[0]!.segment.start).toBeCloseTo(1 + by, 5);
});

test('the other time of an effect can be chosen where it was though its group begins earlier by now', () => {
  const base = edited(film(), effect('group', 2), layOnGroup(2, 3));
  const { conflicts } = mergeDocuments(
    base,
    edited(base, layOnGroup(3, 4)),
    edited(base, early, layOnGroup(4, 5)),
  );
  // Remote has drawn the beginning of the group to 1, but that must not shift the times on offer:
  // both ranges come back as the sides wrote them.
  expect(conflicts).toMatchObject([{ local: { start: 3, end: 4 }, remote: { start: 4, end: 5 } }]);
});

test.each([
  { half: 'group', until: 3, cutAt: 2.5, clip: [5, 8] },
  { half: 'rest', until: 3, cutAt: 4, clip: [1, 3] },
  { half: 'group', until: null, cutAt: 4, clip: [1, 3] },
] as const)(
  'no more is seen of an effect that was cut at $cutAt with its group where one side puts a clip from $clip into $half',
  ({ half, until, cutAt, clip: [start, end] }) => {
    const base = edited(film(), effect('group', 2), layOnGroup(2, until), cut('group', cutAt, 'rest'));
    const local = edited(base, add('new', start, end, { groupId: half }), (project) => {
      const { timing } = clipOf(project, half);
      // Widens the half until it holds the new clip. In the first case `group` ends at 2.5 and now
      // reaches 8, across 2.5 to 3, where the effect once went on; that piece must not come back.
      Object.assign(timing!, { start: Math.min(timing!.start, start), end: Math.max(timing!.end!, end) });
    });
    const { project } = mergeDocuments(base, local, edited(base, move('title', 1)));
    const rangesIn = (copy: Project) => clipEffects(copy, half).map(({ segment }) => segment);
    expect(rangesIn(project)).toEqual(rangesIn(local));
  },
);

test('what took over from an intro begins with the film once that intro is undone', () => {
  const base = edited(film(), intro);
  const takeOver: Edit = (project) => {
    move('film', -0.5)(project);
    setTransition(project, { from: 'intro', to: 'film', type: 'dissolve', duration: 0.5 });
  };
  const { project } = mergeDocuments(base, film(), edited(base, takeOver));
  // The intro had moved the film to 2 and the overlap drew it back to 1.5. Taking off just the 2 s
  // would give −0.5, so the overlap has to go along with the intro.
  expect(clipOf(savable(project), 'film').timing).toEqual({ start: 0, end: 4 });
});

test('what takes over from a clip is in front of it, also where the other side has raised that', () => {
  const base = film();
  const raised = edited(base, intro, transition('intro', 'title'));
  const { project, conflicts } = mergeDocuments(base, edited(base, transition('title', 'next')), raised);
  expect(conflicts).toEqual([]);
  const stack = project.layers.map(({ id }) => id).filter((id) => ['intro', 'title', 'next'].includes(id));
  // A later place in `layers` is further in front. Local needs `next` in front of `title`, remote
  // needs `title` in front of `intro`, and this order alone satisfies both.
  expect(stack).toEqual(['intro', 'title', 'next']);
});

test('an effect has the same name after another one of its name is gone', () => {
  const [base, renamed] = [film(), film()];
  const rangeOf = (project: Project) => clipEffects(project, 'title')[0]!.segment;
  rangeOf(base).id = 'title-effect-1';
  rangeOf(renamed).id = 'effect-1';
  const faint: Edit = (project) => {
    rangeOf(project).effect.strength = 0.1;
  };
  // Remote comes from a second film whose effect has another id. Matched by id alone, the effect
  // would look deleted and added anew, and the strength that local has set would have nowhere to
  // go.
  const { project, conflicts } = mergeDocuments(
    base,
    edited(base, faint),
    edited(renamed, place('film', 30)),
  );
  expect(conflicts).toEqual([]);
  expect(clipEffects(project, 'title').map(({ segment }) => [segment.id, segment.effect.strength])).toEqual([
    ['title-effect-1', 0.1],
  ]);
});

test('an effect to which an agent has cut its clip stays as long as it is though the person has worked on that clip', () => {
  const base = edited(film(), effect('next', 4));
  const { project } = mergeDocuments(base, edited(base, place('next', 50)), edited(base, trimEnd('next', 5)));
  expect(clipEffects(project, 'next')[0]!.segment).toMatchObject({ start: 4, end: 5, open: false });
});

test('an effect on a still stays there when the other side cuts that', () => {
  const base = edited(film(), freeze('film', 2));
  const { project, conflicts } = mergeDocuments(
    base,
    edited(base, cut('hold', 2.4, 'rest')),
    edited(base, effect('hold', 2.5)),
  );
  expect(conflicts).toEqual([]);
  // The still lasts from 2 to 3 and is cut at 2.4. The effect begins at 2.5, so it belongs to
  // `rest`, although remote has laid it on `hold`.
  expect(clipEffects(project, 'rest').map(({ segment }) => segment.effect.preset)).toContain('rotate');
});

test('a clip takes over from part of a film that takes over from another part of it', () => {
  const base = edited(film(), cut('film', 2, 'rest'));
  const first = [move('rest', -0.5), transition('film', 'rest')];
  const mine = edited(base, ...first, move('title', 2), transition('rest', 'title'));
  const { project } = mergeFilms(base, mine, edited(base, place('next', 50)));
  // `rest` runs from 1.5 to 3.5 and `title` begins at 3, half a second before that ends. Both
  // overlaps have to come through the merge as local made them.
  expect(['rest', 'title'].map((id) => clipStart(clipOf(project, id)))).toEqual([1.5, 3]);
});
