/*
 * Checks three-way merging of films in which clips lie in groups. A test takes a base film,
 * applies different edits to it for two sides, and merges base, first side and second side with
 * mergeDocuments or mergeFilms. The result is a project and a list of conflicts, and in the
 * disputes over times below the first side's value stands in the project until a choice replaces
 * it. What is wanted is written as plain times, or built by doing both sides' edits in a row on
 * one film and comparing that with changedFrame. Some tests merge in both orders, since the
 * outcome there must not depend on who comes first.
 */
import { expect, test } from 'vitest';
import { clone } from '../base/clone.ts';
import { clipEnd, clipStart, clipTrackId } from '../clips/clips.ts';
import { timeRange } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { validateProjectStructure } from '../document/project-validation.ts';
import { savable, testClip, testProject, WAV } from '../document/testing.ts';
import { clipEffects } from '../edits/effect-placement.ts';
import { createGroup } from '../edits/groups/group-edit.ts';
import { dissolveGroup, moveGroupMembers } from '../edits/groups/group-levels.ts';
import { setGroupSpeed } from '../edits/groups/group-timing.ts';
import { keepParts } from '../edits/kept-parts.ts';
import { reframeProject } from '../edits/resize-canvas.ts';
import { changedFrame } from '../frame/testing-film.ts';
import type { Conflict, Layer, Project, VideoSettings } from '../records/project.ts';
import { withChoice } from './choices.ts';
import { setFrameRate } from './forms/frame-rates.ts';
import { mergeDocuments, mergeFilms } from './merge-documents.ts';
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
  group,
  groupSpeed,
  growTo,
  move,
  place,
  remove,
  speed,
  transition,
  trimEnd,
  trimStart,
} from './testing-merges.ts';

test('what came into a group before its last speed goes with that when the other side’s speed counts', () => {
  const base = film();
  const slower = edited(base, groupSpeed('group', 0.5));
  const faster = edited(base, add('new', 3, 5, { groupId: 'group' }), groupSpeed('group', 2));
  const { project, conflicts } = mergeDocuments(base, slower, faster);
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'group', '$times']]);
  expect(clipOf(project, 'new').timing).toEqual({ start: 4, end: 8 });
});

// One side ends the group at 5.5 by a trim, the other one brings its clips and the group down to
// 4. The earlier end wins, since a group that kept 5.5 would run on for 1.5 s with no clip in it.
test('a group that one side has trimmed ends with its clips, which the other one has made shorter than that', () => {
  const base = film();
  const trimmed: Edit = (project) =>
    void Object.assign(clipOf(project, 'group'), { timing: timeRange(2, 5.5), groupTrimmed: true });
  const shorter = edited(base, ...['one', 'two', 'group'].map((id) => trimEnd(id, 4)));
  const { project } = mergeDocuments(base, shorter, edited(base, trimmed));
  expect(clipOf(project, 'group').timing).toEqual({ start: 2, end: 4 });
});

// Each side trims the start and then closes the gap by moving the group and what follows to the
// left. With 1 s this gives a group at 2 to 5 and a last clip from 5, with 0.5 s a group at 2 to
// 5.5 and a last clip from 5.5. Adding up both moves would draw the clips too far left, so one
// side's row has to stand as a whole.
test('a group that both have trimmed, with all that follows, begins with what the person has left of it', () => {
  const base = edited(film(), add('last', 6, 8, { trackId: clipTrackId(clipOf(film(), 'group')) }));
  const trimmed = (by: number) => {
    const trim: Edit = (project) =>
      void Object.assign(clipOf(project, 'group'), { timing: timeRange(2 + by, 6), groupTrimmed: true });
    return edited(base, trim, move('group', -by), move('last', -by));
  };
  const [local, remote] = [trimmed(1), trimmed(0.5)];
  const { project, conflicts } = mergeDocuments(base, local, remote);
  expect(changedFrame(local, savable(project))).toBeUndefined();
  const [{ path, remote: times }] = conflicts as [Conflict];
  expect(path).toEqual(['layers', 'group', '$times']);
  // Choosing the other side's times has to bring back that side's whole film, so the clip that
  // follows the group must move along with the choice.
  expect(changedFrame(remote, savable(withChoice(project, path, times)))).toBeUndefined();
});

// The speeds belong to two different groups, one inside the other, so they multiply instead of
// competing. That is why no conflict is expected, and why the wanted film is the slower side with
// the outer speed set on top.
test('a new group in one that the other side makes faster gets faster with that', () => {
  const base = film();
  const slower = edited(base, group('one', 'two'), groupSpeed('both', 0.5));
  const faster = edited(base, groupSpeed('group', 2));
  const { project, conflicts } = mergeDocuments(base, slower, faster);
  expect(conflicts).toEqual([]);
  const wanted = edited(slower, groupSpeed('group', 2));
  expect(changedFrame(wanted, savable(project))).toBeUndefined();
});

// The doubled speed shortens what was in the group, but the new clip was added after the group had
// been dissolved and never belonged to it. It keeps its start at 4 and does not close up to the
// shortened film.
test('a new clip stays behind what the other side makes faster with its group', () => {
  const base = edited(film(), remove('next'), group('film', 'title'));
  const dissolved = edited(base, (project) => {
    dissolveGroup(project, 'both');
    // The track is read after the dissolving, so that the new clip lies on the track on which the
    // film is then.
    add('new', 4, 6, { trackId: clipOf(project, 'film').trackId })(project);
  });
  const faster = edited(base, groupSpeed('both', 2));
  expect(clipStart(clipOf(mergeDocuments(base, dissolved, faster).project, 'new'))).toBe(4);
});

// The cut at 3 makes two groups with clips of their own, so a change to the takeover between the
// two clips has to reach the copies in the second half as well. The wanted film does the edit
// first and the cut after it, which gives both halves the changed takeover.
test.each<[string, Edit]>([
  ['has moved', move('two', 0.5)],
  ['shows for longer beside the earlier one', transition('one', 'two', 1)],
])('a clip that the other side %s takes over so in both halves of a group, too', (_, edit) => {
  const base = edited(film(), trimEnd('one', 4), transition('one', 'two'));
  const halves = cut('group', 3, 'rest');
  const { project } = mergeFilms(base, edited(base, halves), edited(base, edit));
  expect(changedFrame(edited(base, edit, halves), savable(project))).toBeUndefined();
});

// Hiding is set on the track of the group, not on the new clip. Once the group is dissolved
// nothing would hide that clip any more, so the merge has to carry the hiding over to it. The
// wanted film is the hidden one without the group, in which nothing of it shows.
test('what one puts into a hidden group is hidden when the other one dissolves that', () => {
  const base = film();
  const hidden = edited(base, add('new', 3, 5, { groupId: 'group' }), (project) => {
    project.tracks!.find(({ id }) => id === clipOf(project, 'group').trackId)!.visible = false;
  });
  const dissolved = edited(base, (project) => dissolveGroup(project, 'group'));
  const { project } = mergeDocuments(base, dissolved, hidden);
  expect(changedFrame(edited(hidden, remove('group')), savable(project))).toBeUndefined();
});

// The other side's picture came into the group while this side dissolved it, so it has to take
// over the group's placement, x 40 and scale 0.5.
test('a picture whose size nobody knows yet gets as small as the group in which it was', () => {
  const base = edited(film(), (project) => {
    clipOf(project, 'group').placement = { x: 40, y: 0, scale: 0.5 };
  });
  const dissolved = edited(base, (project) => dissolveGroup(project, 'group'));
  // This layer is written out by hand without dimensions. The merge must work out the placement
  // without them and must not make up a size, which the last expectation checks.
  const clip = { id: 'new', src: 'media/new.png', groupId: 'group', timing: timeRange(3, 5) } as Layer;
  const { project } = mergeDocuments(base, dissolved, { ...base, layers: [...base.layers, clip] });
  expect(clipOf(project, 'new')).toMatchObject({ placement: { x: 40, scale: 0.5 } });
  expect(clipOf(project, 'new')).not.toHaveProperty('dimensions');
});

// The cut lies at 2.5, but on the other side the group begins only at 3, so the cut falls before
// everything it shows. The merged film must hold the same layers as the cut one, with no second
// set of halves, and look like the later one.
test('a group is cut once, also where the other side has made it begin later with its clips', () => {
  const base = film();
  const later = edited(base, (project) => {
    clipOf(project, 'one').timing = timeRange(3.5, 6);
    clipOf(project, 'group').timing = timeRange(3, 6);
  });
  const halves = edited(base, cut('group', 2.5, 'rest'));
  const { project, conflicts } = mergeDocuments(base, halves, later);
  expect(conflicts).toEqual([]);
  expect(project.layers.map(({ id }) => id).sort()).toEqual(halves.layers.map(({ id }) => id).sort());
  expect(changedFrame(later, savable(project))).toBeUndefined();
});

// The person's cut and the agent's shortened group with the same file added behind it come to the
// same thing, so only one rest may remain. If the agent did nothing more to its piece, the
// person's stays. If the agent gave it an effect or another volume, the agent's piece stays, as
// the person's holds no work that would be lost.
test.each<[string, Edit, string[]]>([
  ['is there once', () => {}, ['rest']],
  ['is as the agent wants it where the person has only cut it', effect('again', 3), ['again']],
  [
    'is as loud as the agent wants it where the person has only cut it',
    (project) => void Object.assign(clipOf(project, 'again').video!, { volume: 0.5 }),
    ['again'],
  ],
])(
  'the rest of a film that the person has cut in its group, and an agent by adding the file again, %s',
  (_, work, rests) => {
    const sound = { src: WAV, video: { start: 0, end: 4, duration: 4 } as VideoSettings };
    const base = edited(film(), add('music', 0, 4, sound), group('film', 'music'));
    const { src, video } = clipOf(base, 'film');
    const byAgent: Edit = (project) => {
      // This is a cut done by hand: the group ends at 2, and a new clip of the same file fills 2
      // to 4 outside of it.
      clipOf(project, 'both').timing!.end = 2;
      add('again', 2, 4, { src, video: { ...video!, start: 3 } })(project);
      work(project);
    };
    const [mine, theirs] = [edited(base, cut('both', 2, 'rest')), edited(base, byAgent)];
    for (const sides of [
      [mine, theirs],
      [theirs, mine],
    ] as const) {
      const { project, conflicts } = mergeFilms(base, ...sides);
      expect(conflicts).toEqual([]);
      // The list holds exactly one id, so this fails both when the rest is there twice and when it
      // is missing.
      expect(project.layers.flatMap(({ id }) => (/^(rest|again)$/.test(id) ? [id] : []))).toEqual(rests);
    }
  },
);

// With no clip in the group, the hiding exists only on the inner track itself. The merge has to
// keep that track and its flag although the group around it is gone and no clip could carry the
// change.
test('a track that one hides stays hidden where the other one dissolves its group, in which nothing lies', () => {
  const base = film();
  // The clips are taken out of the base before the sides are made from it, so both sides start
  // with the empty group.
  base.layers = base.layers.filter(({ groupId }) => groupId !== 'group');
  const inner = base.tracks!.find(({ groupId }) => groupId === 'group')!;
  const dissolved = edited(base, (project) => dissolveGroup(project, 'group'));
  const hidden = edited(base, ({ tracks }) => {
    tracks!.find(({ id }) => id === inner.id)!.visible = false;
  });
  const { project } = mergeDocuments(base, dissolved, hidden);
  expect(project.tracks!.find(({ id }) => id === inner.id)).toMatchObject({ visible: false });
});

// The new group was made inside the old one. When that is dissolved, the new one moves out to the
// top level, hence undefined, while its two clips stay in it. Losing it or asking about it would
// be wrong in either order of the sides.
test('who makes a new group of clips has it, also when the other side dissolves the one around them', () => {
  const base = film();
  const sides = [group('one', 'two'), (project: Project) => dissolveGroup(project, 'group')];
  const [mine, theirs] = sides.map((edit) => edited(base, edit));
  for (const { project, conflicts } of [
    mergeDocuments(base, mine!, theirs!),
    mergeDocuments(base, theirs!, mine!),
  ]) {
    expect(conflicts).toEqual([]);
    expect(['one', 'two', 'both'].map((id) => clipOf(project, id).groupId)).toEqual([
      'both',
      'both',
      undefined,
    ]);
  }
});

// The group is gone in the merged film, and this is the single thing asked about. What the other
// side did to the clips is kept: the one it put into the group is still there, x is 20, and the
// effect remains. The blend was set on the group itself, so it has no clip to go to.
test('who dissolves a group that the other side changes keeps its clips, with what became of them there', () => {
  const base = film();
  const dissolved = edited(base, (project) => dissolveGroup(project, 'group'));
  const joined: Edit = (project) => moveGroupMembers(project, ['next'], 'group');
  const look: Edit = (project) => Object.assign(clipOf(project, 'group'), { blend: 'screen' });
  const changed = edited(base, joined, look, place('one', 20), effect('two', 4));
  const { project, conflicts } = mergeDocuments(base, dissolved, changed);
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'group']]);
  expect(project.layers.map(({ id }) => id).sort()).toEqual(['film', 'next', 'one', 'title', 'two']);
  expect(clipOf(project, 'one').placement!.x).toBe(20);
  expect(clipEffects(project, 'two')).toHaveLength(1);
});

// The first side ends its group at 7 and cuts it at 4, which gives 2 to 4 and 4 to 7. The other
// side's growth to 8 belongs behind the cut, so the rest ends at 8. If the first half grew too, it
// would lie over the second one.
test('only the last half of a cut group grows over clips that get longer on both sides', () => {
  const base = film();
  const longer =
    (id: string, end: number): Edit =>
    (project) => {
      trimEnd(id, end)(project);
      clipOf(project, 'group').timing = timeRange(2, end);
    };
  const local = edited(base, longer('one', 7), cut('group', 4, 'rest'));
  const { project, conflicts } = mergeDocuments(base, local, edited(base, longer('two', 8)));
  expect(conflicts).toEqual([]);
  expect(['group', 'rest'].map((id) => clipEnd(clipOf(project, id)))).toEqual([4, 8]);
});

// The cut shortens the groups, not the clips in them: the clip in the first half still ends at 6,
// 2 s after the cut. A caption that the other side adds at 5 to 6 falls behind the cut and must
// not cost the first half that hidden part.
test('both halves of a cut group can be drawn out over all of their clips, whatever the other side puts behind the cut', () => {
  const base = film();
  const caption = add('caption', 5, 6, { groupId: 'group' });
  const { project } = mergeDocuments(base, edited(base, cut('group', 4, 'rest')), edited(base, caption));
  expect(clipEnd(clipOf(project, 'one'))).toBe(6);
});

// The clip in the second half is drawn out to 8, and the other side moves the clip it came from 1
// s to the left. The half therefore has to end at 8 - 1 = 7. Taking the other side's group end of
// 5 would hide 2 s of the clip, and keeping 8 would leave an empty second.
test('the last half of a cut group shows all of a clip that got longer there, though the other side’s group got shorter', () => {
  const base = film();
  const longer: Edit = (project) => {
    // The cut gives the copies new ids, so the clip is looked up by its group and its end, which
    // works only after the cut.
    const { id } = project.layers.find((clip) => clip.groupId === 'rest' && clipEnd(clip) === 6)!;
    trimEnd(id, 8)(project);
    clipOf(project, 'rest').timing = timeRange(4, 8);
  };
  const earlier: Edit = (project) => {
    move('one', -1)(project);
    clipOf(project, 'group').timing = timeRange(1, 5);
  };
  const local = edited(base, cut('group', 4, 'rest'), longer);
  const { project, conflicts } = mergeDocuments(base, local, edited(base, earlier));
  expect(conflicts).toEqual([]);
  expect(['group', 'rest'].map((id) => clipEnd(clipOf(project, id)))).toEqual([4, 7]);
});

// The trimmed start stays at 3 and is not drawn towards the old beginning at 2. Only the length
// follows the speed: the 3 s from 3 to 6 become 1.5 s, so the group ends at 4.5.
test('a group that one trims and the other one makes faster begins where it was trimmed', () => {
  const base = film();
  const faster: Edit = groupSpeed('group', 2);
  const trimmed: Edit = (project) => {
    Object.assign(clipOf(project, 'group'), { timing: timeRange(3, 6), groupTrimmed: true });
  };
  const { project } = mergeDocuments(base, edited(base, faster), edited(base, trimmed));
  expect(clipOf(project, 'group').timing).toEqual({ start: 3, end: 4.5 });
});

// The effect was set at 2 on the outer group, which the other side moves by 1, so it belongs at 3.
// The trimmed start of the film and the new group between the two must not be taken for a further
// move.
test('an effect moves with its group, also with a new one in that around a clip that was trimmed', () => {
  const base = edited(film(), (project) => void createGroup(project, ['film', 'title'], { id: 'outer' }));
  const local = edited(base, group('film', 'title'), effect('outer', 2));
  const remote = edited(base, trimStart('film', 1), move('outer', 1));
  const { project, conflicts } = mergeDocuments(base, local, remote);
  expect(conflicts).toEqual([]);
  expect(clipEffects(project, 'outer')[0]!.segment.start).toBe(3);
});

// Slowing the group changes the times of the title and of what lies on it. That shift must not
// count as an edit of the effect, or the removal on the other side would end in a conflict or
// bring the effect back.
test('an effect is gone also from a title that the other one has put into a group and made slower with that', () => {
  const base = film();
  const joined: Edit = (project) => {
    moveGroupMembers(project, ['title'], 'group');
    setGroupSpeed(project, 'group', 0.5);
  };
  const without: Edit = (project) => {
    for (const lane of project.tracks!.flatMap((track) => track.effectTracks ?? []))
      lane.effects = lane.effects.filter(({ clipId }) => clipId !== 'title');
  };
  const { project, conflicts } = mergeDocuments(base, edited(base, joined), edited(base, without));
  expect(conflicts).toEqual([]);
  expect(clipEffects(project, 'title')).toEqual([]);
});

// The effect begins in the middle of the new clip, at 4 between 3 and 5. Slowing to half speed
// from 2 makes the clip last from 4 to 8, and the effect has to come to 6, again the middle.
// Comparing whole lists also shows that there is exactly one effect.
test('what is new in a group that the other one makes slower keeps its effects', () => {
  const base = film();
  const added = edited(base, add('new', 3, 5, { groupId: 'group' }), effect('new', 4));
  const slower = edited(base, groupSpeed('group', 0.5));
  const { project } = mergeDocuments(base, added, slower);
  const { start, end } = clipOf(project, 'new').timing!;
  const starts = clipEffects(project, 'new').map(({ segment }) => segment.start);
  expect(starts).toEqual([(start + end!) / 2]);
});

// Moving the second clip 1 s to the left after the grouping leaves the group's end where it was,
// at 8. The merge must not work out the length anew from the clips, even though the other side
// changes one of them by putting a still into it.
test('a new group lasts as long as its clips did when it was made, also with a still that the other one put in', () => {
  const base = film();
  const grouped = both(group('film', 'next'), move('next', -1));
  const { project } = mergeDocuments(base, edited(base, grouped), edited(base, freeze('film', 3)));
  expect(clipOf(project, 'both').timing).toEqual({ start: 0, end: 8 });
});

// One side's single clip is two clips on the other side, so the new speed has to be given to both.
// The list of speeds holds one entry for each clip with video, which makes it fail also if a half
// is missing.
test('what one changes of a clip is changed in both halves of a group that the other one made around it', () => {
  const base = film();
  const halves = both(group('film', 'title'), cut('both', 2, 'rest'));
  for (const [mine, theirs] of [
    [halves, speed('film', 0.5)],
    [speed('film', 0.5), halves],
  ] as const) {
    const { project, conflicts } = mergeDocuments(base, edited(base, mine), edited(base, theirs));
    expect(conflicts).toEqual([]);
    expect(project.layers.flatMap(({ video }) => (video ? [video.speed] : []))).toEqual([0.5, 0.5]);
  }
});

// Each side shortens another clip and fits the group to what is left. After the merge the clips
// end at 4 and 4.5, so the group has to end at the later of these, which neither side may have had
// as its own end.
test('a group that is as long as its clips on both sides is so afterwards', () => {
  const base = film();
  const shorter =
    (id: string, end: number): Edit =>
    (project) => {
      trimEnd(id, end)(project);
      const ends = project.layers.filter(({ groupId }) => groupId === 'group').map((clip) => clipEnd(clip));
      clipOf(project, 'group').timing!.end = Math.max(...ends);
    };
  const local: Edit = (project) => {
    effect('group', 4)(project);
    shorter('one', 4)(project);
  };
  const { project } = mergeDocuments(base, edited(base, local), edited(base, shorter('two', 4.5)));
  expect(clipOf(project, 'group').timing).toEqual({ start: 2, end: 4.5 });
  // The effect on the group, which starts at 4, must reach to the new end and no further.
  expect(clipEffects(savable(project), 'group')[0]!.segment).toMatchObject({ start: 4, end: 4.5 });
});

// The other side trims the group to 5 to 6 and moves it to 0 to 1. Moved along by those 5 s, the
// cut at 3 would fall on -2, before the beginning of the film, and there are no clips left from
// which to take times. The result only has to be a valid project.
test('a group opens that one has cut though the other one has emptied it, and moved its end to the beginning', () => {
  const base = film();
  const shortened: Edit = (project) =>
    void Object.assign(clipOf(project, 'group'), { timing: timeRange(5, 6), groupTrimmed: true });
  const emptied = edited(base, shortened, move('group', -5), remove('one'), remove('two'));
  const { project } = mergeFilms(base, edited(base, cut('group', 3, 'half')), emptied);
  expect(validateProjectStructure(project).errors).toEqual([]);
});

// The group gets a new beginning at 1, before its old one at 2, and is then cut at the old one or
// between the two. The wanted times come from doing the halving and then the slowing on one film,
// since the speed has to act on the half as it was cut.
test.each([2, 1.4])(
  'the first half of a group that is cut at %s s begins where it did at any speed',
  (time) => {
    const base = film();
    const halved: Edit = (project) => {
      moveGroupMembers(project, ['title'], 'group');
      clipOf(project, 'group').timing!.start = 1;
      cut('group', time, 'half')(project);
    };
    const slower = groupSpeed('group', 0.25);
    const { project } = mergeDocuments(base, edited(base, halved), edited(base, slower));
    expect(clipOf(project, 'group').timing).toEqual(clipOf(edited(base, halved, slower), 'group').timing);
    expect(validateProjectStructure(project).errors).toEqual([]);
  },
);

// One side lets the half begin at 1 to make room for the title, the other one moves it by 3. Both
// count: the beginning is 1 + 3 = 4 and the end 6 + 3 = 9. If the group kept the start that the
// other side gave it, the title's first seconds would be hidden.
test('a trimmed group that the other side moves away still shows what came into it', () => {
  const base = edited(film(), cut('group', 4, 'half'));
  const joined: Edit = (project) => {
    moveGroupMembers(project, ['title'], 'half');
    clipOf(project, 'half').timing!.start = 1;
  };
  const { project } = mergeDocuments(base, edited(base, joined), edited(base, move('half', 3)));
  const [half, title] = ['half', 'title'].map((id) => clipOf(project, id).timing!);
  // It moves with the group that it has come into.
  expect([title, half]).toEqual([
    { start: 4, end: 8 },
    { start: 4, end: 9 },
  ]);
});

// The piece cut off on one side comes from the part that the other side has grouped, so it belongs
// in that group too. The first part of the film was cut off before, in the base, and stays
// outside.
test('what one cuts off a part comes into the group that the other one has put around that part', () => {
  const base = edited(film(), cut('film', 2, 'rest'));
  const grouped = edited(base, group('rest', 'title'));
  const { project } = mergeDocuments(base, grouped, edited(base, cut('rest', 3, 'end')));
  expect(['film', 'rest', 'end'].map((id) => clipOf(project, id).groupId)).toEqual([
    undefined,
    'both',
    'both',
  ]);
});

// The groups lie at 4 to 8, 8 to 12 and 12 to 16. Where both make the first 1 s longer, this shift
// must count once, not twice. One side then draws the third out to 18, the other one shortens the
// second to 12 and closes up. The third must end up at 12 to 17: it takes the shift of -1 and
// keeps its extra second.
test.each([
  { name: 'made the first longer', edge: 'end', by: 1, first: [4, 9], rest: [9, 12, 16] },
  { name: 'trimmed the start of the first', edge: 'start', by: -1, first: [4, 7], rest: [7, 10, 14] },
] as const)(
  'films in groups of their own lie in a row where both have $name, and each has trimmed another one',
  ({ edge, by, first, rest }) => {
    const groups = ['one', 'two', 'three'].map((id, place) => {
      const timing = timeRange(4 * place + 4, 4 * place + 8);
      return testClip(id, { group: true, groupOrigin: timing.start, trackId: 'row', timing });
    });
    const films = groups.map(({ id, timing }) => testClip(`${id}-film`, { groupId: id, timing }));
    const base = savable(testProject([...groups, ...films]));
    const trim: Edit = (project) => {
      const clip = clipOf(project, 'one');
      clip.groupTrimmed = true;
      clip.timing![edge]! += 1;
    };
    // Trimming the start leaves the first group at 5 to 8, so only then is it moved back to 4 as
    // well. With a longer end it stays where it is.
    const trimmed = both(trim, ...(by < 0 ? [move('one', by)] : []), move('two', by), move('three', by));
    const [mine, theirs] = [
      edited(base, trimmed, growTo('three', rest[2] + 2)),
      edited(base, trimmed, growTo('two', rest[1]), move('three', -1)),
    ];
    for (const sides of [
      [mine, theirs],
      [theirs, mine],
    ] as const) {
      const { project, conflicts } = mergeFilms(base, ...sides);
      expect(conflicts).toEqual([]);
      expect(clipOf(project, 'one').timing).toEqual(timeRange(first[0], first[1]));
      expect(clipOf(project, 'two').timing).toEqual(timeRange(rest[0], rest[1]));
      expect(clipOf(project, 'three').timing).toEqual(timeRange(rest[1], rest[2] + 1));
      // The films in the groups follow the side that moved them last, so that none drifts away
      // from its group.
      for (const { id } of films) expect(clipOf(project, id).timing).toEqual(clipOf(theirs, id).timing);
    }
  },
);

// The layer's name has to follow the new words in each half. The three cases are a cut made on the
// other side, a cut that is already in the base, and a cut of a group around the title. Two names
// in the list mean that both halves were found and renamed.
test('both halves of a title are called by the words that the other side gives it, before and after the cut', () => {
  const say =
    (content: string): Edit =>
    ({ layers }) => {
      for (const { text } of layers) if (text) text.content = content;
    };
  const called = (base: Project, mine: Edit, theirs: Edit) => {
    const { project } = mergeDocuments(base, edited(base, mine), edited(base, theirs));
    return project.layers.flatMap(({ text, name }) => (text ? [name] : []));
  };
  const named = { name: 'Title', autoName: undefined };
  const whole = edited(film(), (project) => void Object.assign(clipOf(project, 'title'), named));
  const half = cut('title', 3, 'half');
  expect(called(whole, half, say('Sea'))).toEqual(['Sea', 'Sea']);
  expect(called(edited(whole, half), place('film', 10), say('Sea'))).toEqual(['Sea', 'Sea']);
  const grouped = edited(whole, group('film', 'title'));
  expect(called(grouped, cut('both', 3, 'half'), say('Sea'))).toEqual(['Sea', 'Sea']);
});

// One side keeps 2.3, 3.7 and 3.3 s of the 20 s and packs them, the other one changes the speed of
// the group. At twice the speed the 9.3 s that are left take 4.65 s. The wanted film sets the
// speed after the cutting.
test.each([2, 1.25])(
  'pauses that one takes out of a film in a group are gone without gaps though the other makes it %s times as fast',
  (speed) => {
    const end = 20;
    const video = { start: 0, end, loop: false };
    const clips = ['film', 'sound'].map((id) =>
      testClip(id, { trackId: id, timing: timeRange(0, end), video: { ...video } }),
    );
    const film = testProject(clips, { tracks: clips.map(({ id }) => ({ id, name: id })) });
    createGroup(film, ['film', 'sound'], { id: 'group' });
    const base = savable(film);
    // Inside this test, cut is a film and speed a number; they hide the imported edits of the same
    // names.
    const [cut, faster] = [clone(base), clone(base)];
    keepParts(
      cut,
      'film',
      [
        [1.2, 3.5],
        [6.2, 9.9],
        [12, 15.3],
      ],
      { pack: true, partners: ['sound'] },
    );
    setGroupSpeed(faster, 'group', speed);
    const wanted = clone(cut);
    setGroupSpeed(wanted, 'group', speed);
    const timesOf = ({ layers }: Project) =>
      layers.map((clip) => [clipStart(clip), clipEnd(clip)].map((time) => Math.round(time * base.fps)));
    for (const sides of [
      [cut, faster],
      [faster, cut],
    ] as const) {
      const { project, conflicts } = mergeFilms(base, ...sides);
      expect(conflicts).toEqual([]);
      expect(timesOf(project).sort()).toEqual(timesOf(wanted).sort());
    }
  },
);

// The clip is cut down to 0.8 s and moved 2.4 s later, which leaves the group longer than what it
// holds. The other side touches only the title, so the merge has no reason to fit the group to its
// clips and must leave its times as they are.
test('a group that the person leaves longer than its clips stays so, also where one of them takes over from another one since', () => {
  const base = edited(film(), trimEnd('one', 2.8));
  const mine = edited(base, both(move('one', 2.4), transition('two', 'one')));
  const { project } = mergeFilms(base, mine, edited(base, place('title', 50)));
  expect(clipOf(project, 'group').timing).toEqual(clipOf(mine, 'group').timing);
});

// Deleting the half would also take away the clip that the other side has just put into it, so the
// person has to be asked. This must work too when the half lies inside the group it was cut from.
test('a half that was put into the other half is asked for where one deletes it with what the other one has put there', () => {
  const base = edited(film(), cut('group', 4, 'half'), (project) =>
    moveGroupMembers(project, ['half'], 'group'),
  );
  const { conflicts } = mergeFilms(
    base,
    edited(base, remove('half')),
    edited(base, add('new', 4, 6, { groupId: 'half' })),
  );
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'half']]);
});

// In the half, the picture could be seen only from 4 to 6. Outside of it nothing limits the
// picture any more, so its own times have to become 4 to 6. The other side's longer end at 9 is
// not part of what was visible when it left.
test('a picture that leaves half of a group shows no more than it did there, though the other side moves that half', () => {
  const base = edited(film(), cut('group', 4, 'half'));
  const [picture] = base.layers.filter(({ id, groupId }) => groupId === 'half' && id.startsWith('one'));
  const leave: Edit = (project) => void moveGroupMembers(project, [picture!.id], null);
  const { project } = mergeFilms(base, edited(base, growTo('half', 9)), edited(base, leave));
  expect(clipOf(project, picture!.id).timing).toEqual({ start: 4, end: 6 });
});

test('a new film plays with its sound though the person has drawn what follows to the left, and put some of that into a group', () => {
  // Each name gives a pair: a picture on one track and its sound on another, with the same times.
  const clips = (id: string, from: number, to: number, file = 'a.mp4') =>
    ['', '#audio'].map((sound) => ({
      ...{
        id: `${id}${sound}`,
        src: `${file}${sound}`,
        trackId: `main${sound}`,
        timing: timeRange(from, to),
      },
      video: { start: from, end: to, speed: 1, duration: 60 },
    }));
  const names = ['talk', 'sea', 'walk', 'end'];
  const base = { layers: names.flatMap((id, index) => clips(id, index * 4, index * 4 + 4)) };
  const moved = (by: number, ids: readonly string[]) =>
    base.layers.map((clip) => {
      const { start, end } = clip.timing;
      return ids.includes(clip.id) ? { ...clip, timing: timeRange(start + by, end! + by) } : clip;
    });
  const later = ['sea', 'sea#audio', 'walk#audio', 'end', 'end#audio'];
  const box = { id: 'box', group: true, src: '', trackId: 'box', timing: timeRange(8, 12) };
  // One side drops the first pair and moves the rest 4 s to the left, except one picture, which
  // stays at 8 to 12 inside a group. Its sound moves to 4 to 8, so picture track and sound track
  // now have different neighbours around the new film. Placing each track by itself could pull the
  // new pair apart.
  const mine = moved(-4, later)
    .filter(({ id }) => !id.startsWith('talk'))
    .map((clip) => (clip.id === 'walk' ? { ...clip, groupId: 'box', trackId: 'inner' } : clip));
  const theirs = [...moved(2, [...later, 'walk']), ...clips('new', 4, 6, 'b.mp4')];
  const { project } = mergeFilms<unknown>(base, { layers: [...mine, box] }, { layers: theirs });
  const startOf = (id: string) => clipStart(clipOf(project as Project, id));
  expect(startOf('new')).toBe(startOf('new#audio'));
});

// One side puts the second group's new parent into the first, the other one does the reverse.
// Taking both would make a ring in which each group lies in the other, and such a film could not
// open. The first side's nesting counts, and the outer group stays at the top level.
test('a film opens in which two agents have given their new groups the same name, and put those into what the other one’s holds', () => {
  const base = edited(film(), (project) => void createGroup(project, ['title', 'next'], { id: 'other' }));
  const putInto =
    (held: string, home: string): Edit =>
    (project) => {
      createGroup(project, [held], { id: 'new', mayHoldOne: true });
      moveGroupMembers(project, ['new'], home);
    };
  const sides = [putInto('group', 'other'), putInto('other', 'group')].map((edit) => edited(base, edit));
  const { project } = mergeFilms(base, sides[0]!, sides[1]!);
  expect(['new', 'other'].map((id) => clipOf(project, id).groupId)).toEqual(['other', undefined]);
});

// The dissolved group showed its clips only within its own times, so the other side's trim has to
// go to the clip. At a frame rate below 60, a length of 1 / 60 s is less than one frame, and
// rounding at such a rate could leave the clip with no length at all.
test('a clip stays whose group one side dissolves, and the other one trims to a single frame of a higher frame rate', () => {
  const trimTo =
    (length: number): Edit =>
    (project) =>
      void Object.assign(clipOf(project, 'group'), { timing: timeRange(2, 2 + length), groupTrimmed: true });
  const base = edited(film(), trimTo(3));
  const local = edited(base, (project) => void dissolveGroup(project, 'group'));
  // The rate is set before the trim, as 1 / 60 s is one whole frame only at 60 frames per second.
  const remote = edited(base, (project) => setFrameRate(project, 60), trimTo(1 / 60));
  const { project, conflicts } = mergeFilms(base, local, remote);
  expect(conflicts).toEqual([]);
  expect(clipOf(project, 'one').timing).toEqual(timeRange(2, 2 + 1 / 60));
});

// Both sides add the same clip and the same group, so these count as one. The move into that group
// happened on one side only and has to be kept, although the group is not in the base.
test('a group is in a new one that both have made, where only one side has put it', () => {
  const make = both(
    add('shot', 0, 4),
    (project) => void createGroup(project, ['shot'], { id: 'new', mayHoldOne: true }),
  );
  const join: Edit = (project) => void moveGroupMembers(project, ['group'], 'new');
  const base = film();
  const { project } = mergeFilms(base, edited(base, make, join), edited(base, make));
  expect(clipOf(project, 'group').groupId).toBe('new');
});

// The groups share an id but are not the same group, so the second one gets the id new-2. A clip
// that both have claimed stays with the first side and is asked about, while the others go to the
// group of their own side.
test.each([
  ['other clips', ['next', 'group'], []],
  ['one of the same clips', ['title', 'next'], [['layers', 'title', 'groupId']]],
])('two agents’ new groups of one name are both there where they hold %s', (_, held, disputed) => {
  const base = film();
  const make = (ids: string[]) => edited(base, (project) => void createGroup(project, ids, { id: 'new' }));
  const [local, remote] = [make(['film', 'title']), make(held)];
  const { project, conflicts } = mergeFilms(base, local, remote);
  expect(conflicts.map(({ path }) => path)).toEqual(disputed);
  const homes = ['film', 'title', ...held].map((id) => clipOf(project, id).groupId);
  expect(homes).toEqual(['new', 'new', ...held.map((id) => (id === 'title' ? 'new' : 'new-2'))]);
  // An agent that has had no answer proposes it once more.
  const again = mergeFilms(base, savable(project), remote);
  expect(again.project.layers.filter(isGroup)).toHaveLength(3);
  expect(again.conflicts.map(({ path }) => path)).toEqual(disputed);
});

// At speed 0.7 the group ends at 4 / 0.7, about 5.714 s, which does not fall on a whole frame.
// Rounding it at 60 frames per second can shift the end slightly. That shift must not compete with
// the real trim to 1, so the result has the new rate, the end at 1 and no conflict.
test('another frame rate, at which a group of another speed ends a little elsewhere, is no trim of that', () => {
  const base = testProject([
    testClip('group', { group: true, groupSpeed: 0.7, groupOrigin: 0, timing: { start: 0, end: 4 / 0.7 } }),
    testClip('photo', { groupId: 'group', timing: { start: 0, end: 5.7 } }),
  ]);
  const { project: faster } = reframeProject(base, { ...base, fps: 60 });
  const trimmed = clone(base);
  Object.assign(clipOf(trimmed, 'group'), { timing: { start: 0, end: 1 }, groupTrimmed: true });
  const { project, conflicts } = mergeFilms(base, faster, trimmed);
  expect([project.fps, clipOf(project, 'group').timing!.end, conflicts]).toEqual([60, 1, []]);
});
