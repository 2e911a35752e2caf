import { beforeAll, expect, test } from 'vitest';
import { normalizeText } from '#core/graphics/text/text.ts';
import type { TextBox } from '#core/records/graphics.ts';
import { selectAlone } from '../../session/selection.ts';
import { session } from '../../session/session.ts';
import { clip, layer, openProject } from '../../session/testing.ts';
import { editedText } from './edited-text.ts';
import { motionFields } from './motion-fields.ts';

beforeAll(() => {
  document.body.innerHTML = '<p id="textError"></p>';
});

test('the room around the words of several texts changes, and their boxes stay as large as they were', async () => {
  const text = (id: string, width: number) => {
    const box: TextBox = { width, height: 100, padding: 16, verticalAlign: 'top' };
    return clip(id, 0, 2, { text: normalizeText({ content: id, box }), dimensions: { width, height: 100 } });
  };
  openProject([text('a', 200), text('b', 300)]);
  selectAlone(layer('a'));
  session.multiSelection = new Set(['a', 'b']);
  const draft = editedText.record()!;
  draft.box = { ...draft.box!, padding: 20 };
  editedText.commit(draft);
  await expect.poll(() => layer('b').text!.box).toMatchObject({ width: 300, padding: 20 });
  expect(layer('a').text!.box).toMatchObject({ width: 200, padding: 20 });
});

test('numbers of several texts count to what each of them says', async () => {
  const title = (id: string, content: string) => clip(id, 0, 2, { text: normalizeText({ content }) });
  openProject([title('a', '100 songs'), title('b', '2,500 films')]);
  selectAlone(layer('a'));
  session.multiSelection = new Set(['a', 'b']);
  const switchOn = motionFields.checks!.find(({ id }) => id === 'textCount')!;
  const draft = editedText.record()!;
  switchOn.write(draft, true);
  editedText.commit(draft);
  await expect.poll(() => layer('b').text!.count).toMatchObject({ to: 2500, grouping: true });
  expect(layer('a').text!.count!.to).toBe(100);
});
