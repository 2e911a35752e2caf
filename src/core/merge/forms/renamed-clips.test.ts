/*
 * Merges a film in which one side moves or deletes a clip while the other removes it and adds a
 * different one under the same id. Both rows check where each clip starts and which ids are
 * disputed.
 */
import { expect, test } from 'vitest';
import { clipStart } from '../../clips/clips.ts';
import { mergeFilms } from '../merge-documents.ts';
import { add, both, type Edit, edited, film, move, remove } from '../testing-merges.ts';

const reuse = both(remove('title'), add('title', 8, 9, { trackId: 'main' }));

test.each<[string, Edit, string[], string[]]>([
  ['moves', move('title', 2), ['title 3', 'title-again 8'], ['title']],
  ['deletes', remove('title'), ['title 8'], []],
])(
  'another clip to which an agent gives the id of a title that the person %s lies where the agent wants it',
  (_, work, clips, disputed) => {
    const base = film();
    const { project, conflicts } = mergeFilms(base, edited(base, work), edited(base, reuse));
    // The prefix also finds `title-again`, which the new clip keeps while the moved one still
    // holds `title`.
    const titles = project.layers.filter(({ id }) => id.startsWith('title'));
    expect(titles.map((clip) => `${clip.id} ${clipStart(clip)}`).sort()).toEqual(clips);
    expect(conflicts.map(({ path }) => path[1])).toEqual(disputed);
  },
);
