/*
 * Shows descriptions one after another in the same list and checks which nodes, focus and foreign
 * content survive. Within a test each call of `show` builds on the one before, because showIn
 * remembers by element what it has shown. The list is new for every test, so nothing is remembered
 * across them.
 */
import { beforeEach, expect, test } from 'vitest';
import { iconView, keyed, showIn, type ViewChild, view } from './view.ts';

let list: HTMLElement;

beforeEach(() => {
  document.body.innerHTML = '<div id="list"></div>';
  list = document.getElementById('list')!;
});

const item = (key: string, text = key) => keyed(key, view('button', { class: 'item' }, text));
const show = (...children: ViewChild[]) => showIn(list, children);
const texts = () => Array.from(list.children, ({ textContent }) => textContent);

test('only what differs is touched', () => {
  const row = (name: string, left: string) =>
    view('button', { class: 'row', title: name, style: { left } }, iconView('eye'), `${name}!`);
  expect(show(row('a', '1px'))).toBe(true);
  // The record is a new one with equal values, so this takes the comparison of every attribute and
  // child, not the shortcut for an identical record.
  expect(show(row('a', '1px'))).toBe(false);
  const button = list.querySelector('button')!;
  const observer = new MutationObserver(() => {});
  observer.observe(list, { subtree: true, childList: true, characterData: true, attributes: true });
  expect(show(row('a', '2px'))).toBe(true);
  // Records of added nodes or changed texts would appear here as null.
  expect(observer.takeRecords().map(({ attributeName }) => attributeName)).toEqual(['style']);
  expect(list.querySelector('button')).toBe(button);
});

test('elements keep their focus while others come, go and change places', () => {
  show(item('a'), item('b'), item('c'), item('d'));
  const [, , c] = list.children;
  (c as HTMLElement).focus();
  // A field would take that for the end of what is typed in it.
  let blurs = 0;
  c!.addEventListener('blur', () => blurs++);
  show(item('new'), item('a'), item('c', 'renamed'), item('e'));
  expect(texts()).toEqual(['new', 'a', 'renamed', 'e']);
  expect(document.activeElement).toBe(c);
  // Before this, c stood at place 2 and e at 3. Now e comes first, so c has to move while it has
  // the focus.
  show(item('e'), item('c'), item('a'));
  expect(texts()).toEqual(['e', 'c', 'a']);
  expect(list.children[1]).toBe(c);
  show(item('e'), item('a'), item('c'));
  expect([document.activeElement, blurs]).toEqual([c, 0]);
});

test('an optional element never takes the place of its neighbour', () => {
  const head = (caret: boolean) => [
    caret && view('button', { class: 'caret' }),
    view('button', { class: 'name' }),
  ];
  show(...head(true));
  const name = list.lastElementChild;
  // The first class is part of the type, so the name's description skips the caret at place 0 and
  // finds its own button at 1.
  show(...head(false));
  expect(list.children).toHaveLength(1);
  expect(list.firstElementChild).toBe(name);
  show(...head(true));
  expect(Array.from(list.children, ({ className }) => className)).toEqual(['caret', 'name']);
});

test("what others put into an element, its classes and a label's stand-in stay", () => {
  show(view('div', { class: 'cell' }, item('a'), item('b')));
  const cell = list.querySelector('.cell')!;
  cell.classList.add('marked');
  const guest = document.createElement('i');
  cell.append(guest);
  const field = document.createElement('input');
  const label = cell.firstElementChild!;
  label.replaceWith(field);

  // The label is off the page but still gets its new text, and c goes behind b, before the guest.
  show(view('div', { class: 'cell selected' }, item('a', 'other'), item('b'), item('c')));
  expect(cell.className).toBe('cell marked selected');
  expect(Array.from(cell.children, ({ localName }) => localName)).toEqual(['input', 'button', 'button', 'i']);
  field.replaceWith(label);
  expect(cell.textContent).toBe('otherbc');
});

test('a field that goes while it has the focus can have everything shown anew', () => {
  show(item('a'), view('div', { class: 'cell' }));
  const field = document.createElement('input');
  list.querySelector('.cell')!.append(field);
  field.focus();
  field.addEventListener('blur', () => show(item('b'), item('taken')));
  // Removing the cell blurs the field, which calls `show` again from within this call. By then b
  // and c are recorded as shown, so the inner call keeps b and replaces c.
  show(item('b'), item('c'));
  expect(texts()).toEqual(['b', 'taken']);
});
