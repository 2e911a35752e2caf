/*
 * Changes the session while a question is open and then agrees, to show that the library commands
 * look again at what is there after the answer. Each command is started without an await, since it
 * ends only after the click, and is awaited once the button is pressed.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { setLocale } from '#core/language/i18n.ts';
import { session } from '../session/session.ts';
import { clip, messages, openProject } from '../session/testing.ts';
import { deleteFolder } from './folder-commands.ts';
import { cleanUpUnused } from './upkeep.ts';

const assets = ['sea', 'beach', 'later'].map((id) => ({
  ...{ id, name: id, src: `data:image/png;base64,${btoa(id)}` },
  dimensions: { width: 8, height: 8 },
}));

test('of the unused assets those stay that another program uses by the time of the answer', async () => {
  setLocale('ko');
  document.body.innerHTML = '<div id="assetPane"></div>';
  openProject([], { assets: assets.slice(0, 2) });
  const cleaned = cleanUpUnused();
  const answer = page.getByRole('button', { name: '보관함에서만 삭제' });
  await expect.element(answer).toBeVisible();
  // Asked about were sea and beach. Now sea is used, and later is unused but was never asked
  // about, so beach alone goes.
  session.state.layers.push(clip('one', 0, 2, { src: assets[0]!.src }));
  session.state.assets!.push(assets[2]!);
  await answer.click();
  await cleaned;
  expect(session.state.assets!.map(({ id }) => id)).toEqual(['sea', 'later']);
});

test('a folder stays into which another program has put something by the time of the answer', async () => {
  setLocale('ko');
  document.body.innerHTML = '<div id="assetPane"></div>';
  // Trip is still empty when the question comes up.
  openProject([], { assets: assets.slice(0, 1), assetFolders: ['Trip'] });
  const deleted = deleteFolder('Trip');
  const answer = page.getByRole('button', { name: '삭제' });
  await expect.element(answer).toBeVisible();
  session.state.assets![0]!.folder = 'Trip';
  await answer.click();
  await deleted;
  expect(messages.at(-1)).toBe('폴더가 비어 있지 않습니다. 안의 에셋을 먼저 옮기세요.');
});
