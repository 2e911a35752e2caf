/*
 * Checks that a nameless track without clips gets back the name the person saw, while the others
 * pass through unchanged.
 */
import { expect, test } from 'vitest';
import type { StoredProject } from '#core/files/package.ts';
import type { Project } from '#core/records/project.ts';
import { withKnownNames } from './track-names.ts';

test('a track is called as before when an agent has taken its last clip away', () => {
  const shown = { tracks: ['logo', 'title'].map((id) => ({ id, name: `The ${id}` })) } as Project;
  const tracks = [{ id: 'logo' }, { id: 'title' }, { id: 'new' }, { id: 'music', name: 'Music' }];
  // Only `logo` qualifies: `title` still has a clip, `new` is not in `shown`, and `music` has its
  // own name.
  const document = { layers: [{ id: 'title' }], tracks } as StoredProject;
  expect(withKnownNames(document, shown).tracks).toEqual([
    { id: 'logo', name: 'The logo' },
    ...tracks.slice(1),
  ]);
});
