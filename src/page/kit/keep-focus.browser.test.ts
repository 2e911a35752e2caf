/*
 * Checks in a real browser where the focus lands once the control that has it is removed, left or
 * switched off. installKeepFocus puts its listeners on the document once, so they outlast the
 * markup that each test writes into the body. The fallback works only after Tab and is off again
 * after a pointer press, so the tests drive it with real key presses and clicks.
 */
import { beforeAll, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { enable, installKeepFocus } from './keep-focus.ts';

beforeAll(installKeepFocus);

const focused = () => document.activeElement?.textContent;

function show(html: string): HTMLElement {
  document.body.innerHTML = html;
  return document.getElementById('list')!;
}

const buttons = (...names: string[]) => names.map((name) => `<button>${name}</button>`).join('');

/**
 * Going by Tab instead of focus() also turns on the key mode that the fallback needs. After nine
 * steps it gives up without an error.
 */
async function goTo(name: string): Promise<void> {
  for (let steps = 0; steps < 9 && focused() !== name; steps++) await userEvent.keyboard('{Tab}');
}

// The old "two" has one control before it in the list, so its index there is 1. Of "one, three"
// that picks "three"; with "one" alone nothing is at 1 and the last is taken; an empty list passes
// the search on to the body.
test.each([
  ['made anew', buttons('one', 'two', 'three'), 'two'],
  ['made anew without it', buttons('one', 'three'), 'three'],
  ['made anew without it and the next', buttons('one'), 'one'],
  ['emptied', '', 'after'],
])('whoever presses a button in a list that is %s goes on nearby', async (_, next, expected) => {
  const list = show(
    `${buttons('before')}<div id="list">${buttons('one', 'two', 'three')}</div>${buttons('after')}`,
  );
  list.addEventListener('click', () => {
    list.innerHTML = next;
  });
  await goTo('two');
  await userEvent.keyboard('{Enter}');
  // The focus moves in a timeout after focusout, so it has to be polled for.
  await expect.poll(focused).toBe(expected);
});

test('whoever has pressed a field and types into it gets no other control when it goes', async () => {
  const list = show(`<div id="list"><input>${buttons('one')}</div>${buttons('after')}`);
  const field = list.querySelector('input')!;
  field.addEventListener('change', () => field.remove());
  await userEvent.click(field);
  await userEvent.keyboard('5{Enter}');
  // That nothing takes the focus can't be polled for; the wait outlasts the timeout in which it
  // would happen.
  await new Promise((next) => setTimeout(next, 50));
  expect(document.activeElement).toBe(document.body);
});

test('a button that is off while its work runs keeps the focus through it, whatever is asked or looked at meanwhile', async () => {
  show(`${buttons('save', 'next')}<dialog>${buttons('yes')}</dialog>`);
  const save = document.querySelector('button')!;
  const dialog = document.querySelector('dialog')!;
  await goTo('save');
  enable(save, false);
  // The button still is the active element, as when its window goes to the back, so it must not be
  // switched off for real.
  save.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
  expect([focused(), save.disabled]).toEqual(['save', false]);
  dialog.showModal();
  expect(focused()).toBe('yes');
  dialog.close();
  expect([focused(), save.disabled]).toEqual(['save', false]);
  enable(save, true);
  expect([focused(), save.ariaDisabled]).toEqual(['save', null]);

  enable(save, false);
  // Moving on to a control outside a dialog turns the mere aria-disabled into a real disabled.
  await userEvent.keyboard('{Tab}');
  expect([focused(), save.disabled]).toEqual(['next', true]);
});
