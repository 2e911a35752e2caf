/** An agent takes the pauses out of a film that a person has placed, which is a group with its sound, while somebody else works on it. */
import { expect, test } from 'vitest';
import { clipEnd, clipStart, clipTrackId } from '#core/clips/clips.ts';
import { contentStart } from '#core/clips/content.ts';
import { isGroup } from '#core/document/group-model.ts';
import type { StoredProject } from '#core/files/package.ts';
import { Copy } from './testing/copy.ts';
import { opened } from './testing/documents.ts';
import { savedFilm } from './testing/films.ts';
import { mergedIn } from './testing/forms.ts';
import { person } from './testing/met-edits.ts';
import { run } from './testing/works.ts';

const placement = { x: 0, y: 0, scale: 1.25 };
const placed = savedFilm({
  layers: [
    { id: 'talk', group: true, trackId: 'main', placement, timing: { start: 0, end: 24 } },
    { id: 'film', groupId: 'talk', src: 'talk.mp4', timing: { start: 0, end: 24 }, video: { end: 24 } },
    { id: 'title', src: 'a.png', timing: { start: 1, end: 6 } },
  ],
} as never);

type Edit = (copy: Copy) => void;
const does =
  (...work: Parameters<typeof person>): Edit =>
  (copy) =>
    run(copy, person(...work));
const enlarge =
  (id: string): Edit =>
  (copy) =>
    copy.edit(({ layers }) => {
      layers.find((clip) => clip.id === id)!.placement!.scale = 2;
    });
/** The group ends before the first pause, and the file comes again from behind each. */
const leave =
  (...[[, end], ...parts]: [[number, number], ...[number, number][]]): Edit =>
  (copy) => {
    let start = end;
    const added = parts.map(([from, to]) => {
      const timing = { start, end: start + to - from };
      start = timing.end;
      const video = { start: from, end: to };
      return {
        op: 'add',
        clip: { id: `at-${from}`, src: 'talk.mp4', trackId: 'main', placement, video, timing },
      };
    });
    copy.patch({ op: 'set', clip: 'talk', value: { timing: { end } } }, ...added);
  };

/** When each part of the film plays, from which second of the file, and how large. */
const shown = (document: StoredProject) =>
  opened(document)
    .layers.filter(isGroup)
    .sort((a, b) => clipStart(a) - clipStart(b))
    .map(
      (clip) => `${clipStart(clip)}–${clipEnd(clip)} from ${contentStart(clip)} ×${clip.placement!.scale}`,
    );

test.each<[string, Edit[], string[]]>([
  ['makes it larger', [enlarge('talk')], ['0–4 from 0 ×2', '4–8 from 6 ×2', '8–13 from 19 ×2']],
  [
    'cuts it, and makes the second part larger',
    [does('cut', { clip: 'talk', at: 12, part: 'rest' }), enlarge('rest')],
    ['0–4 from 0 ×1.25', '4–8 from 6 ×1.25', '8–13 from 19 ×2'],
  ],
  [
    'ends it earlier',
    [does('trimGroup', { clip: 'talk', edge: 'end', to: 20 })],
    ['0–4 from 0 ×1.25', '4–8 from 6 ×1.25', '8–9 from 19 ×1.25'],
  ],
  [
    'deletes its sound',
    [does('removeTrack', { track: 'film-audio', clips: ['film-audio'] })],
    ['0–4 from 0 ×1.25', '4–8 from 6 ×1.25', '8–13 from 19 ×1.25'],
  ],
  // What is no part of the group doesn't go along with a film that has left its place in it.
  ['makes only the film in it faster', [does('speed', { clip: 'film', speed: 2 })], ['0–4 from 0 ×1.25']],
  ['takes the film out of its group', [does('leave', { clip: 'film' })], ['0–4 from 0 ×1.25']],
  [
    'moves it',
    [does('move', { clip: 'talk', by: 2 })],
    ['2–6 from 0 ×1.25', '6–10 from 6 ×1.25', '10–15 from 19 ×1.25'],
  ],
  [
    'puts a title into it',
    [does('join', { clip: 'title', group: 'talk' })],
    ['0–4 from 0 ×1.25', '4–8 from 6 ×1.25', '8–13 from 19 ×1.25'],
  ],
  [
    'takes out another pause',
    [leave([0, 8], [9, 24])],
    ['0–4 from 0 ×1.25', '4–6 from 6 ×1.25', '6–7 from 9 ×1.25', '7–12 from 19 ×1.25'],
  ],
])('all that is left of it follows where the other one %s', (_, edits, wanted) => {
  const [base, mine, theirs] = [new Copy(placed), new Copy(placed), new Copy(placed)];
  for (const edit of edits) edit(mine);
  leave([0, 4], [6, 10], [19, 24])(theirs);
  const { project, conflicts } = mergedIn('saved', [base, mine, theirs]);
  expect(shown(project)).toEqual(wanted);
  expect(conflicts).toEqual([]);
  const { tracks, layers } = opened(project);
  const used = new Set(layers.map(clipTrackId));
  expect(tracks!.filter(({ id }) => !used.has(id))).toEqual([]);
});
