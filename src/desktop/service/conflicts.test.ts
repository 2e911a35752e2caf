import { expect, test } from 'vitest';
import { conflictAt } from '#core/document/project-merge.ts';
import type { StoredProject } from '#core/files/package.ts';
import { createConflicts } from './conflicts.ts';

test('of two effects that have lain at one place each keeps its own choice, or has none', () => {
  const effect = (clipId: string) => ({ id: 'effect-1', clipId, effect: { strength: 1 } });
  const film = (lanes: Record<string, string>) =>
    ({
      layers: [{ id: 'one' }, { id: 'two' }],
      tracks: Object.entries(lanes).map(([id, clip]) => ({
        id,
        effectTracks: [{ id: 'lane', effects: [effect(clip)] }],
      })),
    }) as unknown as StoredProject;
  const path = ['tracks', 'main', 'effectTracks', 'lane', 'effects', 'effect-1', 'effect', 'strength'];
  const strengths = (remote: number) => [conflictAt(path, { base: 0, local: 1, remote })];
  const conflicts = createConflicts(() => {});
  conflicts.keep(strengths(2), film({ main: 'one' }), 'agent');
  const moved = film({ other: 'one', main: 'two' });
  conflicts.follow(moved);
  conflicts.keep(strengths(3), moved, 'agent');
  const { conflicts: left } = conflicts.list();
  expect(new Set(left.map(({ key }) => key)).size).toBe(left.length);
  expect(conflicts.find(JSON.stringify(path), moved)).toMatchObject({ clipId: 'two', theirs: 3 });
});
