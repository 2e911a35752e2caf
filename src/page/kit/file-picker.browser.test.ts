import { expect, test, vi } from 'vitest';
import { popups } from './elements.ts';
import { chooseFiles } from './file-picker.ts';

test("the page chooses the files of a field that lies in a panel's own window", () => {
  const frame = document.body.appendChild(document.createElement('iframe'));
  const field = frame.contentDocument!.body.appendChild(document.createElement('input'));
  Object.assign(field, { id: 'photos', type: 'file', multiple: true });
  const taken = vi.fn();
  field.addEventListener('change', () => taken(Array.from(field.files!, ({ name }) => name)));
  popups.set('assets', { win: frame.contentWindow } as never);

  const asked: HTMLInputElement[] = [];
  const click = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (
    this: HTMLInputElement,
  ) {
    asked.push(this);
  });
  chooseFiles(field);
  expect(asked.map(({ ownerDocument, multiple }) => [ownerDocument === document, multiple])).toEqual([
    [true, true],
  ]);
  // A `FileList` has no constructor, so a `DataTransfer` builds one.
  const choice = new DataTransfer();
  for (const name of ['sea.png', 'harbour.png']) choice.items.add(new File(['picture'], name));
  asked[0]!.files = choice.files;
  asked[0]!.dispatchEvent(new Event('change'));
  expect(taken.mock.calls).toEqual([[['sea.png', 'harbour.png']]]);
  expect(asked[0]!.isConnected).toBe(false);

  // The prototype and `popups` are shared, so both are put back.
  click.mockRestore();
  popups.delete('assets');
  frame.remove();
});
