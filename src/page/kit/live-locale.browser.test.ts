/*
 * Puts one Korean word on the page twice, as authored heading and as a name drawn through view,
 * and expects a switch to English to translate only the heading.
 */
import { afterAll, expect, test } from 'vitest';
import { setLocale } from '#core/language/i18n.ts';
import { installLiveLocale } from './live-locale.ts';
import { showIn, view } from './view.ts';

afterAll(() => setLocale('ko'));

test('a name that is a word of the page stays when the language changes', () => {
  setLocale('ko');
  document.body.innerHTML = '<h2>효과</h2><div></div>';
  installLiveLocale();
  const [title, list] = document.body.children as unknown as [Element, Element];
  // Views are skipped when the change of language walks the body again.
  const showClip = () => showIn(list, [view('button', { title: '효과' }, '효과')]);
  showClip();
  setLocale('en');
  showClip();
  expect([title.textContent, list.textContent]).toEqual(['Effect', '효과']);
  expect(list.querySelector('button')!.title).toBe('효과');
});
