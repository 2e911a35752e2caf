import { expect, test, vi } from 'vitest';
import { testProject } from '#core/document/testing.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { setLocale } from '#core/language/i18n.ts';
import { commit, markSaved } from '../session/history/history.ts';
import { session } from '../session/session.ts';
import { clip, layer, openProject } from '../session/testing.ts';
import { openInstead } from './replace-project.ts';

test('a document that cannot go live leaves the open project alone', async () => {
  setLocale('ko');
  openProject([clip('a', 0, 2)]);
  layer('a').placement.x = 20;
  const effects = Array.from({ length: 16 }, (_, index) => ({
    ...{ id: `effect-${index}`, start: 0, end: null, enabled: true },
    effect: presetEffect('float'),
  }));
  const full = Array.from({ length: 17 }, (_, index) =>
    clip(`old-${index}`, index, index + 1, { trackId: 'old', effects }),
  );
  await expect(openInstead({ ...testProject([]), layers: full })).rejects.toThrow('기존 효과가 너무 많아');
  expect(layer('a').placement.x).toBe(20);
});

test('what is edited while a project opens is given up only if the person agrees', async () => {
  openProject([clip('a', 0, 2)]);
  markSaved();
  const confirm = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true);
  const openAndEdit = async (x: number) => {
    const opening = openInstead(testProject([]));
    layer('a').placement.x = x;
    commit();
    await opening;
  };
  await expect(openAndEdit(20)).rejects.toThrow();
  expect(layer('a').placement.x).toBe(20);
  await openAndEdit(30);
  expect(session.state.layers).toEqual([]);
  expect(confirm).toHaveBeenCalledTimes(2);
});

test.each([
  ['picture', { src: 'data:image/png;base64,AAAA' }],
  ['film', { src: 'data:video/mp4;base64,AAAA', video: { duration: 2 } }],
])('a project with a %s that cannot be read is not opened', async (_, broken) => {
  openProject([clip('a', 0, 2)]);
  markSaved();
  const layers = [{ ...clip('broken', 0, 2), ...broken }];
  await expect(openInstead({ ...testProject([]), layers })).rejects.toThrow(/decoded|읽지 못했습니다/);
  expect(session.state.layers.map(({ id }) => id)).toEqual(['a']);
});
