/*
 * Opens small projects in the shared session, selects clips, builds the menus that a right click
 * would show, and presses their entries by label. What an entry did is then read back from the
 * session, from the messages and from the effect ranges. The order matters: openProject fills the
 * session and the panels, the selection follows, and the menu is built last, because it depends on
 * both. A menu that was built before a change still shows the old state, so the tests build
 * another one after each step that they want to see.
 */
import { expect, test } from 'vitest';
import { normalizeVideo } from '#core/clips/playback.ts';
import { GROUP_SOURCE } from '#core/document/group-model.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import type { Layer } from '#core/records/project.ts';
import type { MenuCommand, MenuEntry } from '../kit/menu/menu-entry.ts';
import { addEffectToClip } from '../session/commands/add-effect.ts';
import { copySelection } from '../session/commands/clipboard.ts';
import { recordEdit } from '../session/commands/commands.ts';
import { type Panels, panels, type SceneLaneHandle } from '../session/panels.ts';
import { pickEffect, select } from '../session/selection.ts';
import { effectRows } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import { blindStage, clip, layer, messages, openProject } from '../session/testing.ts';
import { reconcileEffects } from '../session/track-upkeep.ts';
import { clipMenu, groupSpeedMenu } from './clip-menu.ts';
import { effectMenu, emptyMenu } from './effect-menu.ts';

const place = { x: 0, y: 0, at: 1, page: {} as Document };
const FILM = 'data:video/mp4;base64,AAAA';
const SOUND = 'data:audio/wav;base64,AAAA';
/**
 * Films and sounds share this record. The clip menu tells them apart by the media type in their
 * source, not by whether they have video data.
 */
const video = normalizeVideo({ duration: 4, start: 0, end: 4, hasAudio: true });

/**
 * Finds the first entry with exactly this label, and gives undefined where the menu has none.
 * Separators are plain '-' strings and have to be ruled out before 'in' may be used on an entry.
 */
function command(entries: readonly MenuEntry[], label: string): MenuCommand | undefined {
  return entries.find(
    (entry): entry is MenuCommand => entry !== '-' && 'label' in entry && entry.label === label,
  );
}

/**
 * Titles, separators and the list of effects have no label and drop out, so what remains is the
 * commands in the order of the menu.
 */
const labels = (entries: readonly MenuEntry[]) =>
  entries.flatMap((entry) => (entry !== '-' && 'label' in entry ? [entry.label] : []));
/**
 * Takes just the ids out of the effect choices, each of which is a tuple that begins with its id.
 */
const effectsOf = (entries: readonly MenuEntry[]) =>
  entries.flatMap((entry) => (entry !== '-' && 'effects' in entry ? entry.effects.map(([id]) => id) : []));

/** All editors that menus lead to. Nothing here presses what belongs to them. */
const editors = Object.fromEntries(
  ['textEditor', 'cropEditor', 'autoSubtitles', 'scriptEditor', 'clipSound', 'clipMerge'].map((name) => [
    name,
    {},
  ]),
) as Panels;

/**
 * Opens a project with one clip of 4 seconds and gives its menu. The clip is selected first,
 * because clipMenu takes the ids that it works on from the selection, not from the clip it is
 * given.
 */
function menuOf(fields: Partial<Layer>, parts: Panels = editors): MenuEntry[] {
  openProject([clip('a', 0, 4, fields)], {}, parts);
  select('a');
  return clipMenu(layer('a'), place);
}

test('a menu offers what suits its clip', () => {
  const picture = labels(menuOf({}));
  // A still picture can be cropped but not split, since isSplittable turns it down. The text box
  // below is the other way round.
  expect(picture).toContain('자르기…');
  expect(picture).not.toContain('재생 위치에서 분할');
  expect(labels(menuOf({ text: normalizeText({ content: 'a' }) }))).toEqual(
    expect.arrayContaining(['텍스트 박스 편집', '선택한 텍스트 박스를 SRT로 내보내기', '재생 위치에서 분할']),
  );
  // A film counts as a picture for cropping too, so it has that entry next to the ones for speech
  // and freeze frames.
  expect(labels(menuOf({ src: FILM, video }))).toEqual(
    expect.arrayContaining(['자동 자막…', '대본으로 편집…', '프레임 정지 삽입…', '자르기…']),
  );
  // The same video record with a sound as its source: the entries for silence appear, transitions
  // go, and the effects are those for sound.
  const sound = menuOf({ src: SOUND, video });
  expect(labels(sound)).toEqual(
    expect.arrayContaining(['무음 지우기 (자리 유지)', '무음 지우고 붙이기', '자동 자막…']),
  );
  expect(labels(sound)).not.toContain('트랜지션…');
  expect(effectsOf(sound)).toEqual(['duck', 'gate', 'eq', 'compressor', 'reverb']);
});

test('what belongs to editors that are not there is not offered', () => {
  // The clip is a film and a text at once, so that the entries of several editors would suit it.
  // With no panels given, those have to be missing nevertheless.
  const film = labels(menuOf({ src: FILM, video, text: normalizeText({ content: 'a' }) }, {}));
  for (const label of ['자르기…', '텍스트 박스 편집', '자동 자막…', '대본으로 편집…', '선택 합치기']) {
    expect(film).not.toContain(label);
  }
});

test('a menu of several clips has what acts on all of them', () => {
  // The stage is there because grouping is disabled when panels.stage reports no GPU.
  openProject([clip('a', 0, 4), clip('b', 0, 4)], {}, { ...editors, stage: blindStage() });
  select('a');
  session.multiSelection = new Set(['a', 'b']);
  const menu = clipMenu(layer('b'), place);
  expect(menu[0]).toEqual({ title: '클립 2개' });
  // The exact list also shows what is left out for several clips: renaming, effects, splitting and
  // moving between tracks, each of which is meant for one clip.
  expect(labels(menu)).toEqual([
    ...['복사', '잘라내기', '붙여넣기', '복제', '그룹으로 묶기', '그룹으로 이동…', '선택 합치기'],
    ...['리플 삭제', '리플 삭제 (모든 트랙)', '2개 삭제'],
  ]);
  command(menu, '그룹으로 묶기')!.run();
  // Grouping leaves the new group selected, which is how the test gets hold of it without knowing
  // its id.
  const group = layer(session.selectedId!);
  expect(labels(clipMenu(group, place))).toEqual(
    expect.arrayContaining(['그룹 배속…', '그룹 음소거', '그룹 전체 해제']),
  );
});

test('gaps are closed where there are any, and neither that nor a freeze frame is offered inside groups', () => {
  // The group and its member lie on tracks of their own. On track t, clip a ends at 4 and b starts
  // at 5, so there is a gap of one second before b and none before a, which starts at 0.
  const group = clip('g', 6, 7, { group: true, src: GROUP_SOURCE });
  const member = clip('c', 6, 7, { groupId: 'g', src: FILM, video });
  openProject([clip('a', 0, 4, { trackId: 't' }), clip('b', 5, 6, { trackId: 't' }), group, member]);
  session.expandedGroups.add('g');
  const commandOf = (id: string, label: string) => {
    select(id);
    return command(clipMenu(layer(id), place), label)!;
  };
  // Gives the text that says why an entry is disabled, or false when it can be pressed.
  const reason = (id: string, label: string) => commandOf(id, label).disabled;
  expect(reason('c', '리플 삭제')).toBe('그룹 안에서는 쓸 수 없습니다.');
  // A film with sound is a group that nobody has made, so the entry itself says what to do.
  const problem = expect.stringContaining('먼저 그룹을 해제하세요.');
  // The same text stands in both fields: one keeps the entry from being pressed, the other shows
  // the reason in the menu.
  expect(commandOf('c', '프레임 정지 삽입…')).toMatchObject({ disabled: problem, description: problem });
  expect(reason('a', '앞 빈 구간 닫기')).toBe('앞에 빈 구간이 없습니다.');
  expect(reason('b', '앞 빈 구간 닫기')).toBe(false);
});

test('deleting takes a group with all that it holds', () => {
  openProject([clip('a', 0, 4), clip('b', 0, 4), clip('c', 0, 4)], {}, { stage: blindStage() });
  select('a');
  session.multiSelection = new Set(['a', 'b']);
  command(clipMenu(layer('a'), place), '그룹으로 묶기')!.run();
  // Read from the session after grouping, since the group did not exist when the project was
  // opened.
  const group = layer(session.selectedId!);
  select('c');
  // Moving into a group is possible here because there is now a group for c to go to.
  expect(command(clipMenu(layer('c'), place), '그룹으로 이동…')!.disabled).toBe(false);
  select(group.id);
  command(clipMenu(group, place), '삭제')!.run();
  expect(session.state.layers.map(({ id }) => id)).toEqual(['c']);
  // The tracks inside the group have to go with it, or they would stay behind with the id of a
  // group that is gone.
  expect(session.state.tracks!.filter(({ groupId }) => groupId)).toEqual([]);
  expect(messages.at(-1)).toBe('삭제했습니다.');
});

test('a faster group is shorter, and gets its length back', () => {
  openProject([clip('a', 0, 10, { group: true, src: GROUP_SOURCE, groupSpeed: 1 })]);
  const choose = (label: string) => command(groupSpeedMenu(layer('a')), label)!.run();
  choose('2×');
  // 10 seconds at double speed take 5. Going back to 1× below has to give the full 10 again, so
  // the length must not be lost on the way.
  expect(layer('a').timing).toEqual({ start: 0, end: 5 });
  expect(messages.at(-1)).toContain('0초 ~ 5초');
  expect(command(groupSpeedMenu(layer('a')), '2×')!.checked).toBe(true);
  choose('1×');
  expect(layer('a').timing).toEqual({ start: 0, end: 10 });
});

test.each([
  ['', {}],
  [' inside of another one', { groupId: 'around' }],
])('what follows a slower group on its track%s moves on, and comes back with its speed', (_, level) => {
  // All clips of the row share one track. With the second case they also lie in the group
  // "around", where the same rules have to hold.
  const row = { ...level, trackId: 'row' };
  const group = { ...row, group: true, src: GROUP_SOURCE } as const;
  const effect = { ...clip('x', 0, 1).effect, preset: 'shake' as const };
  const range = { id: 'r', clipId: 'title', start: 5, end: 6, enabled: true, effect };
  // An odd number of frames, which the double speed can't halve.
  const end = 61 / 30;
  openProject(
    [
      ...[clip('first', 0, 1, row), clip('slow', 1, end, group), clip('next', end, 4, group)],
      ...[clip('title', 5, 6, row), clip('held', end, 4, { groupId: 'next' }), clip('above', 3, 4, level)],
      clip('around', 0, 9, { group: true, src: GROUP_SOURCE }),
    ],
    { tracks: [{ id: 'row', name: 'row', effectTracks: [{ id: 'l', name: 'l', effects: [range] }] }] },
  );
  const before = structuredClone(session.state.layers);
  // Start times in frames at 30 per second, rounded to hundredths so that floating point noise
  // does not fail the comparison: 61 / 30 seconds gives 61. The effect range comes last, after the
  // five clips.
  const starts = () => {
    const clips = ['first', 'next', 'held', 'title', 'above'].map(layer);
    const ranges = effectRows().flatMap(({ lane }) => lane.effects);
    return [...clips.map(({ timing }) => timing!), ...ranges].map(
      ({ start }) => Math.round(start * 3000) / 100,
    );
  };
  // The group runs from frame 30 to 61, which is 31 frames. At 0.5× it has 62, so what follows
  // moves by 31. At 2× the 15.5 frames become 16, a shift of -15, and at 1.5× the 20.67 become 21,
  // a shift of -10. The clip before it stays at 0, and the one on another track at 90.
  const moved = (frames: number) => [0, 61 + frames, 61 + frames, 150 + frames, 90, 150 + frames];
  for (const [speed, frames] of [
    ['0.5×', 31],
    ['2×', -15],
    ['1.5×', -10],
    ['1×', 0],
  ] as const) {
    command(groupSpeedMenu(layer('slow')), speed)!.run();
    expect(starts()).toEqual(moved(frames));
  }
  // The comparison covers whole clips, not just their starts: rounding at the speeds in between
  // must leave no trace once the speed is 1 again.
  expect(session.state.layers).toEqual(before);
  expect(session.history).toHaveLength(5);
});

test('what is chosen for one of several groups changes all of them', () => {
  const group = { group: true, src: GROUP_SOURCE } as const;
  openProject([clip('a', 0, 4, group), clip('b', 0, 8, { ...group, audioMuted: true }), clip('c', 0, 4)]);
  select('a');
  session.multiSelection = new Set(['a', 'b', 'c']);
  // The menu of a, which is not muted, offers to mute, so b stays muted and does not flip. Clip c
  // is selected as well but is no group, and keeps its sound.
  command(clipMenu(layer('a'), place), '그룹 음소거')!.run();
  command(groupSpeedMenu(layer('a'), [layer('a'), layer('b')]), '2×')!.run();
  expect(session.state.layers.map(({ audioMuted, timing }) => [audioMuted, timing!.end])).toEqual([
    [true, 2],
    [true, 4],
    [undefined, 4],
  ]);
});

test('a speed that one of several groups can not have leaves all as they were, also for the next edit', () => {
  // Both groups and the title follow each other on one track inside of "outer", so a change to the
  // first would push the others along.
  const group = { trackId: 'row', groupId: 'outer', group: true, src: GROUP_SOURCE } as const;
  openProject([
    ...[
      clip('a', 0, 4, group),
      clip('b', 4, 6, group),
      clip('title', 6, 8, { trackId: 'row', groupId: 'outer' }),
    ],
    clip('film', 4, 6, { groupId: 'b', src: FILM, video: { ...video, speed: 3 } }),
    clip('outer', 0, 8, { group: true, src: GROUP_SOURCE }),
  ]);
  addEffectToClip(layer('title'), 'float', 6.5);
  const ranges = () => effectRows().flatMap(({ lane }) => lane.effects.map(({ start, end }) => [start, end]));
  // Group a could be four times as fast, but b holds a film that already runs at 3×. The refusal
  // for b must take back what was done to a.
  command(groupSpeedMenu(layer('a'), [layer('a'), layer('b')]), '4×')!.run();
  expect(layer('a').timing).toEqual({ start: 0, end: 4 });
  layer('title').timing = { start: 7, end: 9 };
  recordEdit();
  // The title moved by one second, and its effect with it, from 6.5 to 7.5. The outer group grew
  // to 9 to hold it. Leftovers of the refused speed would show up here as other numbers.
  expect([ranges(), layer('outer').timing]).toEqual([[[7.5, 8.5]], { start: 0, end: 9 }]);
});

test('the effects of a slower group last as much longer, also past the end that the timeline had', () => {
  openProject([
    clip('group', 2, 7, { group: true, src: GROUP_SOURCE }),
    clip('a', 2, 7, { groupId: 'group' }),
  ]);
  addEffectToClip(layer('group'), 'exit');
  addEffectToClip(layer('a'), 'float', 5);
  command(groupSpeedMenu(layer('group')), '0.25×')!.run();
  // 5 seconds at a quarter of the speed take 20, so the clip ends at 2 + 20 = 22.
  expect(layer('a').timing).toEqual({ start: 2, end: 22 });
  // Ranges stretch around the start of the group. The float was put at 5, which is 3 seconds in,
  // and now begins at 2 + 3 × 4 = 14. The exit still ends together with the group.
  expect(effectRows().flatMap(({ lane }) => lane.effects.map(({ start, end }) => [start, end]))).toEqual([
    [20, 22],
    [14, 18],
  ]);
});

test('a clip goes into the scenes that it crosses, and out again', () => {
  const scene = (id: string, start: number, end: number) => ({ id, name: id, start, end });
  openProject([clip('a', 1, 3)], { durationInFrames: 300, scenes: [scene('one', 0, 4), scene('two', 4, 8)] });
  const menu = () => clipMenu(layer('a'), place);
  select('a');
  // The clip runs from 1 to 3 and so touches scene one alone. Scene two starts at 4 and is not
  // offered.
  expect(labels(menu()).filter((label) => label.includes('씬'))).toEqual(['현재 영역 one 씬에 넣기']);
  // No times are given while the name is enough to tell the scene.
  expect(command(menu(), '현재 영역 one 씬에 넣기')!.description).toBeUndefined();
  command(menu(), '현재 영역 one 씬에 넣기')!.run();
  expect(layer('a').sceneId).toBe('one');
  expect(messages.at(-1)).toBe('“one” 씬에 클립 1개가 들어 있습니다.');
  select('a');
  expect(command(menu(), '경계 넘기 허용')!.checked).toBe(false);
  command(menu(), '씬에서 제외')!.run();
  expect(layer('a').sceneId).toBeUndefined();
  expect(session.selectedId).toBeNull();

  // Both uses of a scene have its name.
  session.state.scenes = [scene('one', 0, 2), { ...scene('two', 2, 8), name: 'one' }];
  const use = { label: '현재 영역 one 씬에 넣기', description: '2초 ~ 8초' };
  expect(menu()).toContainEqual(expect.objectContaining(use));
});

test('empty space takes a group, and an effect where a clip is', () => {
  openProject([clip('a', 1, 3)]);
  const [trackA] = session.state.tracks!;
  const menu = emptyMenu(2, trackA);
  expect(menu[0]).toEqual({ title: `${trackA!.name} · 2.00초` });
  // No panels were given to openProject, so there is nothing that could add an asset.
  expect(command(menu, '에셋 추가…')!.disabled).toBe(true);
  command(menu, '빈 그룹 만들기')!.run();
  expect(layer(session.selectedId!).timing!.start).toBe(2);

  const scenes = [{ id: 's', name: 's', start: 0, end: 2 }];
  openProject([clip('a', 0, 2, { sceneId: 's' }), clip('later', 2, 4, { trackId: 'a' })], { scenes });
  const pasteAt = (time: number) =>
    command(emptyMenu(time, session.state.tracks![0]), '여기에 붙여넣기')!.run();
  const owners = () => effectRows().flatMap(({ lane }) => lane.effects.map(({ clipId }) => clipId));
  addEffectToClip(layer('a'), 'shake', 0);
  copySelection();
  // At 3 seconds the track has the clip "later", which therefore gets the copied effect, while the
  // one on a stays.
  pasteAt(3);
  expect(owners()).toEqual(['a', 'later']);
  // Nobody sees that clip now.
  panels.sceneLane = { activeId: 's' } as SceneLaneHandle;
  // Scene s is open and "later" is not part of it, so this paste must not add a range to a clip
  // out of sight.
  pasteAt(3);
  expect(owners()).toEqual(['a', 'later']);
});

test('an effect range is switched off and deleted', () => {
  const effect = { ...layer('a').effect, preset: 'shake' as const };
  const range = { id: 'r', clipId: 'a', start: 1, end: 2, enabled: true, effect };
  openProject([clip('a', 0, 4)], {
    tracks: [{ id: 'a', name: 'a', effectTracks: [{ id: 'l', name: 'l', effects: [range] }] }],
  });
  // Reads the ranges from the session each time, because the objects in them are replaced between
  // the steps.
  const live = () => session.state.tracks![0]!.effectTracks![0]!.effects;
  pickEffect('r');
  // Every refresh of the page makes the ranges anew, also while a menu is open.
  for (const [label, left] of [
    ['끄기', [{ id: 'r', enabled: false }]],
    ['삭제', []],
  ] as const) {
    const menu = effectMenu(live()[0]!);
    reconcileEffects();
    command(menu, label)!.run();
    expect(live()).toMatchObject(left);
  }
});
