import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { setLocale } from '#core/language/i18n.ts';
import { session } from '../session/session.ts';
import { clip, openProject } from '../session/testing.ts';
import { cleanUpUnused } from './upkeep.ts';

test('of the unused assets those stay that another program uses by the time of the answer', async () => {
  setLocale('ko');
  document.body.innerHTML = '<div id="assetPane"></div>';
  const assets = ['sea', 'beach', 'later'].map((id) => ({
    ...{ id, name: id, src: `data:image/png;base64,${btoa(id)}` },
    dimensions: { width: 8, height: 8 },
  }));
  openProject([], { assets: assets.slice(0, 2) });
  const cleaned = cleanUpUnused();
  const answer = page.getByRole('button', { name: '보관함에서만 삭제' });
  await expect.element(answer).toBeVisible();
  session.state.layers.push(clip('one', 0, 2, { src: assets[0]!.src }));
  session.state.assets!.push(assets[2]!);
  await answer.click();
  await cleaned;
  expect(session.state.assets!.map(({ id }) => id)).toEqual(['sea', 'later']);
});
