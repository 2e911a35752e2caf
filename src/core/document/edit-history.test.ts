/*
 * Pins the label that a history step gets from the project states before and after it. A table of
 * edits runs on deep copies of one shared project, and further cases build films with their own
 * tracks by hand. Some edits change two things at once, so the expected labels also fix which
 * check in `historyLabel` answers first.
 */
import { expect, it } from 'vitest';
import type { Project } from '../records/project.ts';
import { historyLabel } from './edit-history.ts';
import { PNG, savable, testClip, testProject } from './testing.ts';

/**
 * A range of one second whose id follows its start, so that `range(4)` can join `range(1)` in one
 * lane under another id.
 */
const range = (start: number) => ({
  id: `r${start}`,
  clipId: 'a',
  start,
  end: start + 1,
  effect: { preset: 'float' },
});
const scene = { id: 's', name: 'S', start: 0, end: 1 };
const start = testProject([testClip('a', { trackId: 't' }), testClip('b', { trackId: 'u' })], {
  tracks: [
    { id: 't', name: 'T', effectTracks: [{ id: 'fx', name: 'FX', effects: [range(1)] }] },
    { id: 'u', name: 'U' },
  ] as never,
});

// What an edit returns is ignored; the change it leaves in the project counts. The first row also
// drops a clip, yet scenes are compared before clips are counted.
it.each<[label: string, edit: (project: Project) => void]>([
  ['씬 편집', (project) => project.layers.pop() && project.scenes.push(scene)],
  ['캔버스 1920×720 · 30fps', (project) => (project.width = 1920)],
  ['에셋 가져오기', (project) => (project.assets = [{ id: 'x', src: PNG }] as never)],
  ['에셋 폴더 정리', (project) => (project.assetFolders = ['a'])],
  ['미디어 트랙 삭제', (project) => project.tracks!.pop()],
  ['트랙 표시 변경', (project) => (project.tracks![0]!.visible = false)],
  ['트랙 이름 변경', (project) => (project.tracks![0]!.name = 'X')],
  [
    '텍스트 박스 편집',
    (project) => {
      // A new track name gives its own label only while the clips are the same. With the text
      // changed too, that check falls through and the text answers.
      project.tracks![0]!.name = 'X';
      project.layers[0]!.text = { content: 'X' } as never;
    },
  ],
  ['트랙 순서·이름 편집', (project) => project.tracks!.reverse()[0]!.name],
  [
    '효과 트랙 추가',
    (project) => project.tracks![0]!.effectTracks!.push({ id: 'x', name: 'x', effects: [] }),
  ],
  ['클립 삭제', (project) => project.layers.pop()],
  ['효과 트랙 이름 변경', (project) => (project.tracks![0]!.effectTracks![0]!.name = 'X')],
  ['효과 추가', (project) => project.tracks![0]!.effectTracks![0]!.effects.push(range(4) as never)],
  ['효과 설정·구간 편집', (project) => (project.tracks![0]!.effectTracks![0]!.effects[0]!.end = 3)],
  ['장면 길이 변경', (project) => (project.durationInFrames = 400)],
  ['클립 배치·속성 편집', (project) => (project.layers[0]!.placement.x = 5)],
  ['트랙 순서·이름 편집', (project) => (project.markers = [{ id: 'm1', time: 1 }])],
])('calls a step "%s"', (label, edit) => {
  // The copy keeps `start` as it was, both for the comparison below and for the later rows.
  const after = structuredClone(start);
  edit(after);
  // Rows that expect the last label get the very `layers` array of `start`, so no clip check can
  // answer before it.
  expect(
    historyLabel(start, label.startsWith('트랙 순서') ? { ...after, layers: start.layers } : savable(after)),
  ).toBe(label);
});

it('tells of a clip, not of tracks, where a film with its sound is split or deleted', () => {
  const film = (id: string) => ({
    layers: [testClip(id, { group: true, trackId: 't' }), testClip(`${id}-picture`, { groupId: id })],
    tracks: [{ id: `${id}-picture`, name: 'P', groupId: id }],
  });
  // The two tracks of `start` stay in front, and each film adds one that its group owns. The clips
  // of `start` are left out.
  const withFilms = (...ids: string[]) => {
    const films = ids.map(film);
    const tracks = [...start.tracks!, ...films.flatMap((each) => each.tracks)];
    return { ...start, layers: films.flatMap((each) => each.layers), tracks };
  };
  // Tracks grow from three to four, but those outside groups stay at two. As the two counts
  // disagree, the number of clips decides.
  expect(historyLabel(withFilms('a'), withFilms('a', 'b'))).toBe('클립 추가·분할');
  expect(historyLabel(withFilms('a', 'b'), withFilms('b'))).toBe('클립 삭제');
  // Here the clips are the same on both sides, so counting them gives no label and the one for
  // tracks remains.
  const { layers } = withFilms('a');
  expect(historyLabel({ ...start, layers }, { ...withFilms('a') }), 'a new track in a group').toBe(
    '미디어 트랙 추가',
  );
});

it('names the first state, and takes another order of keys for a change', () => {
  expect(historyLabel(null, { ...start, scenes: [scene] })).toBe('시작 상태');
  // Moving `id` behind the other keys changes no value, but keys are compared by position.
  const { id, ...rest } = start.layers[0]!;
  expect(historyLabel(start, { ...start, layers: [{ ...rest, id }, start.layers[1]!] })).toBe(
    '클립 배치·속성 편집',
  );
  // With nothing changed each check fails, and the last label is what remains.
  expect(historyLabel(start, structuredClone(start))).toBe('트랙 순서·이름 편집');
});
