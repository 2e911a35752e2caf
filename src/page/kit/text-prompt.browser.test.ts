import { expect, test } from 'vitest';
import { askText } from './text-prompt.ts';

test('whoever types on at once writes the whole name', async () => {
  const name = askText({ title: 'Name', value: 'Old' });
  const field = document.querySelector<HTMLInputElement>('dialog[open] input')!;
  // One letter comes before the page has done anything else, as it does on a busy machine.
  document.execCommand('insertText', false, 'N');
  await new Promise((next) => setTimeout(next));
  document.execCommand('insertText', false, 'ew');
  field.form!.requestSubmit();
  expect(await name).toBe('New');
});

test('a question that another one follows has no answer', async () => {
  const names = ['Folder', 'File'].map((title) => askText({ title }));
  const field = document.querySelector<HTMLInputElement>('dialog[open] input')!;
  field.value = 'Sea';
  field.form!.requestSubmit();
  expect(await Promise.all(names)).toEqual([null, 'Sea']);
});
