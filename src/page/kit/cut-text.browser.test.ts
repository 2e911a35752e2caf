/*
 * Checks in a laid-out page that a text cut off by its box gets a tooltip only while the pointer
 * is over it.
 */
import { beforeAll, expect, test } from 'vitest';
import { installCutText } from './cut-text.ts';

beforeAll(installCutText);

const ELLIPSIS =
  'display: block; width: 60px; overflow: hidden; text-overflow: ellipsis; white-space: nowrap';

test.each([
  ['a name that has no room', '', 'A walk along the beach', 'A walk along the beach'],
  ['one that has', '', 'Sea', ''],
  ['one that tells more', 'Double-click to rename', 'A walk along the beach', ''],
])('the tooltip of %s', (_, title, text, wanted) => {
  // The title sits on the parent, so the third row shows that a tooltip further up keeps the cut
  // text from getting its own.
  document.body.innerHTML = `<p title="${title}"><span style="${ELLIPSIS}">${text}</span></p><i></i>`;
  const span = document.querySelector('span')!;
  const over = () => new PointerEvent('pointerover', { bubbles: true });
  span.dispatchEvent(over());
  expect(span.title).toBe(wanted);
  // It would stay when the text changes.
  document.querySelector('i')!.dispatchEvent(over());
  expect(span.title).toBe('');
});
