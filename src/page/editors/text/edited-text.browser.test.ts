/*
 * Puts edits of one or several texts through the session and checks what ends up in each clip. An
 * edit starts as a draft from editedText.record, or as a function for changeTexts, restyleTexts or
 * relookTexts, and reaches the layers later, so tests await it or poll. All tests share one page
 * and one session: each opens its own project, while markup that a test adds to the body stays for
 * those after it.
 */
import fontAddress from '@fontsource/do-hyeon/files/do-hyeon-latin-400-normal.woff2?url';
import { beforeAll, expect, test } from 'vitest';
import { normalizeText, normalizeTextLabel } from '#core/graphics/text/text.ts';
import { registerMedia } from '#core/media/media-store.ts';
import type { TextBox, TextRecord } from '#core/records/graphics.ts';
import { applyStep, commit, commitNow } from '../../session/history/history.ts';
import { snapshot } from '../../session/history/snapshot.ts';
import { selectAlone } from '../../session/selection.ts';
import { session } from '../../session/session.ts';
import { clip, layer, openProject } from '../../session/testing.ts';
import savedStyles from '../appearance/saved-styles.html?raw';
import { bindWordArt } from '../appearance/word-art.ts';
import { editedText, leadText, relookTexts, restyleTexts } from './edited-text.ts';
import { installFontList } from './font-list.ts';
import { motionFields } from './motion-fields.ts';
import { installStyleSharing } from './share-style.ts';
import { changeTexts } from './text-changes.ts';
import panel from './text-panel.html?raw';

// Set once for all tests. Those that need more controls append them, so that this element stays in
// the page.
beforeAll(() => {
  document.body.innerHTML = '<p id="textError"></p>';
});

/**
 * A clip whose text has passed normalizeText, so fields that are not given in `more` have their
 * defaults, such as a font size of 48.
 */
const title = (id: string, content: string, more: object = {}) =>
  clip(id, 0, 2, { text: normalizeText({ content, ...more }) });

test('the room around the words of several texts changes, and their boxes stay as large as they were', async () => {
  const text = (id: string, width: number) => {
    const box: TextBox = { width, height: 100, padding: 16, verticalAlign: 'top' };
    return clip(id, 0, 2, { text: normalizeText({ content: id, box }), dimensions: { width, height: 100 } });
  };
  openProject([text('a', 200), text('b', 300)]);
  selectAlone(layer('a'));
  // Selecting one clip comes first and the set of both after it: the edit needs a leading text and
  // the others that follow.
  session.multiSelection = new Set(['a', 'b']);
  const draft = editedText.record()!;
  // The draft has a single box with a single width, while the clips are 200 and 300 wide. If the
  // box were written as a whole, one of them would lose its width. Only the padding that differs
  // may be passed on.
  draft.box = { ...draft.box!, padding: 20 };
  editedText.commit(draft);
  // The commit is not awaited, so the result is polled for. Once b has it, a is checked directly.
  await expect.poll(() => layer('b').text!.box).toMatchObject({ width: 300, padding: 20 });
  expect(layer('a').text!.box).toMatchObject({ width: 200, padding: 20 });
});

test('a detail of a name tag, box or inner shadow changes for the texts that have one', async () => {
  const innerShadow = { color: '#000000', blur: 4, offsetX: 0, offsetY: 2, opacity: 0.5 };
  const parts = {
    ...{ label: normalizeTextLabel({}), innerShadow },
    box: { width: 200, height: 100, padding: 16, verticalAlign: 'top' },
  };
  // Differs from the first text in the colour of its shadow alone, to show that a change of blur
  // leaves that colour.
  const own = { ...parts, innerShadow: { ...innerShadow, color: '#ff0000' } };
  openProject([title('a', 'One', parts), title('b', 'Two', own), title('c', 'Three')]);
  selectAlone(layer('a'));
  session.multiSelection = new Set(['a', 'b', 'c']);
  const draft = editedText.record()!;
  draft.label = { ...draft.label!, radius: 9 };
  draft.box = { ...draft.box!, padding: 20 };
  draft.innerShadow = { ...innerShadow, blur: 8 };
  editedText.commit(draft);
  // The blur of 8 comes from the draft, and the red is b's own.
  const changed = { label: { radius: 9 }, box: { padding: 20 }, innerShadow: { color: '#ff0000', blur: 8 } };
  await expect.poll(() => layer('b').text).toMatchObject(changed);
  // The third text has no tag, box or shadow whose detail could change, and it is given none.
  expect(layer('c').text).toMatchObject({ box: null, innerShadow: null });
  expect(layer('c').text).not.toHaveProperty('label');

  // One that is added is for all, and no more than that.
  const added = { ...innerShadow, color: '#0000ff' };
  // The list repeats the present shadow and adds a second one. The text without a shadow gets the
  // added one alone, and b gets it after its own red one.
  editedText.commit({ ...editedText.record()!, innerShadow: [{ ...innerShadow, blur: 8 }, added] });
  await expect.poll(() => layer('c').text!.innerShadow).toEqual(added);
  expect(layer('b').text!.innerShadow).toMatchObject([{ color: '#ff0000' }, added]);
});

test('a size that is given up for several texts leaves what an agent has written meanwhile', async () => {
  openProject([title('a', 'One'), title('b', 'Two', { fontSize: 30 })]);
  selectAlone(layer('a'));
  session.multiSelection = new Set(['a', 'b']);
  const draft = editedText.record()!;
  draft.fontSize = 77;
  // Taken before the preview, because it has to know the sizes from before. Calling it later gives
  // the preview up.
  const giveUp = editedText.keep!()!;
  editedText.preview(draft);
  const texts = () => ['a', 'b'].map((id) => [layer(id).text!.content, layer(id).text!.fontSize]);
  await expect.poll(texts).toEqual([
    ['One', 77],
    ['Two', 77],
  ]);
  commit();
  // Plays a change from outside that arrives while the preview is on: the snapshot already has the
  // size 77 in it, and new words are put in for b.
  const written = snapshot();
  written.layers[1]!.text!.content = 'Written';
  applyStep(written, { joined: (step) => step, choose: () => {} });
  giveUp();
  // The sizes return to 48 and 30, each text to its own. The words written in between stay, so
  // giving up must not put back whole texts.
  await expect.poll(texts).toEqual([
    ['One', 48],
    ['Written', 30],
  ]);
});

test('a text that is changed, and then as it was, leaves no undo step', async () => {
  openProject([title('a', 'One')]);
  selectAlone(layer('a'));
  // Awaits the change and checks that it took hold, so the test can't pass because nothing
  // happened.
  const give = async (fontSize: number) => {
    await restyleTexts({ fontSize });
    expect(layer('a').text!.fontSize).toBe(fontSize);
  };
  await give(60);
  commitNow();
  // As an agent writes it.
  const { keepAspect: _, ...placement } = layer('a').placement;
  // Opens the same clip again without keepAspect in its placement. A record that lacks this key
  // has to pass the same check.
  openProject([{ ...layer('a'), placement }]);
  await give(77);
  // There is no commit between 77 and 60. The commit that follows compares with the start, where
  // the size was 60 too, and finds nothing to record.
  await give(60);
  commitNow();
  expect(session.history.length).toBe(1);
});

test('a text is called by its words, unless an agent has named it', async () => {
  openProject([title('a', 'One'), title('b', 'Anna')]);
  // The first name equals the words of its text, so it follows them. The second says something
  // else and is kept.
  Object.assign(layer('a'), { name: 'One' });
  Object.assign(layer('b'), { name: 'Lower third' });
  const ids = ['a', 'b'];
  await changeTexts({ ids, build: (text) => normalizeText({ ...text, content: `${text.content} more` }) });
  expect(ids.map((id) => layer(id).name)).toEqual(['One more', 'Lower third']);
});

test('words that are typed stay, also where their picture has no room for all of them', async () => {
  openProject([title('a', 'One')]);
  // 99 lines and a last one make 100, too many for the picture.
  const content = `${'Line\n'.repeat(99)}end`;
  const change = { ids: ['a'], build: (text: TextRecord) => normalizeText({ ...text, content }) };
  // The same change is refused when it is not marked as typed, and accepted when it is. Then the
  // text holds the full content, and there is something to commit.
  expect(await changeTexts(change)).toBe(false);
  expect(await changeTexts({ ...change, isTyped: true })).toBe(true);
  expect([commit(), layer('a').text!.content]).toEqual([true, content]);
});

test('a copy that is made while a font or picture loads gets it, too', async () => {
  openProject([title('a', 'One'), title('b', 'One')]);
  const picture = document.createElement('canvas').toDataURL();
  const fills = [{ type: 'image', src: picture }];
  const given = changeTexts({ ids: ['a'], build: (text) => normalizeText({ ...text, fills }) });
  // The copy is pushed while the change is still pending, so it is made of a text without the
  // fill. That is why the promise is awaited only afterwards.
  session.state.layers.push({ ...structuredClone(layer('a')), id: 'copy' });
  await given;
  const counts = ['a', 'copy', 'b'].map((id) => layer(id).text!.fills.length);
  // The third text has the same words but is no copy, and gets no fill. Equal content is not
  // enough.
  expect(counts).toEqual([1, 1, 0]);
});

test('words that are typed into half a text all appear there, and have their old way once they are back', async () => {
  const motion = { before: 0, after: 2 };
  const text = normalizeText({ content: 'Hello my dear friends', reveal: 'words' });
  openProject([clip('a', 0, 2, { text, motion })]);
  // Spreads the old record, so only the words change and the reveal by words stays.
  const say = (content: string) => changeTexts({ ids: ['a'], build: (old) => ({ ...old, content }) });
  await say('Hello');
  // With the single word left, the motion is gone from the clip and the word is seen at once. The
  // old values have to outlive this state, because the next call brings them back with the full
  // words.
  expect(layer('a').motion).toBeUndefined();
  await say(text.content);
  expect(layer('a').motion).toEqual(motion);
});

test.each(['100 songs', 'Songs'])('with “%s” another text counts to what it says', async (words) => {
  openProject([title('a', words), title('b', '2,500 films')]);
  selectAlone(layer('a'));
  session.multiSelection = new Set(['a', 'b']);
  // Uses the check of the panel's own table, so the counter is switched on just as the field would
  // do it.
  const switchOn = motionFields.checks!.find(({ id }) => id === 'textCount')!;
  const draft = editedText.record()!;
  switchOn.write(draft, true);
  editedText.commit(draft);
  // The draft counts to 100, but b takes the 2,500 from its own words, and grouping from the comma
  // in them. The first text gets 100 in both runs, also where its words hold no number.
  await expect.poll(() => layer('b').text!.count).toMatchObject({ to: 2500, grouping: true });
  expect(layer('a').text!.count!.to).toBe(100);
});

test('a saved style with a counter counts to what a text says, or to where it counted down', async () => {
  // The markup is a template. Its ids begin with wordArt once the panel name is filled in, and the
  // selectors below depend on that.
  const styles = savedStyles.replaceAll('%panel%', 'wordArt');
  document.body.insertAdjacentHTML('beforeend', `<div id="wordArtPresets"></div>${styles}`);
  openProject([
    title('up', '100 songs', { count: { to: 100 } }),
    title('down', '10', { count: { from: 10, to: 0 } }),
    title('films', '2,500 films'),
  ]);
  // Any error that the panel reports fails the test at once, instead of leaving a poll to time
  // out.
  const error = { show: (reason: unknown) => expect.unreachable(String(reason)), clear() {} };
  bindWordArt({ record: leadText, target: () => session.selectedId!, restyle: relookTexts, error });
  const list = document.querySelector<HTMLSelectElement>('#wordArtSaved')!;
  // A style that counts up adapts its end to the number in the text it is given to. One that
  // counts down keeps 10 to 0, although the text says 2,500.
  for (const [id, count] of [
    ['up', { from: 0, to: 2500, grouping: true }],
    ['down', { from: 10, to: 0 }],
  ] as const) {
    selectAlone(layer(id));
    document.querySelector<HTMLInputElement>('#wordArtStyleName')!.value = id;
    document.querySelector<HTMLElement>('#wordArtSave')!.click();
    // Other pages save styles meanwhile.
    const place = () => Array.from(list.options, ({ text }) => text).indexOf(id);
    await expect.poll(place).toBeGreaterThan(0);
    selectAlone(layer('films'));
    list.selectedIndex = place();
    list.dispatchEvent(new Event('change'));
    document.querySelector<HTMLElement>('#wordArtSavedApply')!.click();
    await expect.poll(() => layer('films').text!.count).toMatchObject(count);
  }
});

test('a number is written as the panel says, and counts where it did under a new look', async () => {
  openProject([
    title('a', '1000 songs', { count: { to: 1000 } }),
    title('b', 'Top 10', { count: { to: 100 } }),
  ]);
  selectAlone(layer('a'));
  const grouping = motionFields.checks!.find(({ id }) => id === 'textCountGrouping')!;
  // Off comes first and on second, so the last step shows that grouping can be brought back.
  for (const isOn of [false, true]) {
    const draft = editedText.record()!;
    grouping.write(draft, isOn);
    editedText.commit(draft);
    await expect.poll(() => layer('a').text!.count!.grouping).toBe(isOn);
  }
  selectAlone(layer('b'));
  await relookTexts(() => ({ color: '#112233' }));
  // The words say 10 but the counter ends at 100. A look that has no count leaves that end alone
  // and does not read it from the words again.
  expect(layer('b').text).toMatchObject({ color: '#112233', count: { to: 100 } });
});

test('a new font is for the text that was selected when its file was chosen, and for all that had lost it', async () => {
  document.body.insertAdjacentHTML(
    'beforeend',
    '<input type="file" id="textFontFile"><button id="textFontAdd"></button><button id="textFontRemove"></button>',
  );
  installFontList();
  // The bytes are no font, so this family can't load, and the third text, which uses it, has lost
  // its font.
  const lost = { id: 'userfont-lost', name: 'letters', src: registerMedia(new Blob(['damaged'])) };
  openProject([title('a', 'First'), title('b', 'Second'), title('c', 'Third', { fontFamily: lost.id })], {
    fonts: [lost],
  });
  selectAlone(layer('a'));
  const chosen = new DataTransfer();
  chosen.items.add(new File([await (await fetch(fontAddress)).blob()], 'Letters.woff2'));
  const field = document.querySelector<HTMLInputElement>('#textFontFile')!;
  field.files = chosen.files;
  field.dispatchEvent(new Event('change'));
  // The selection moves on while the chosen file is still being read. The new font has to go to
  // the text that was selected at the change event.
  selectAlone(layer('b'));
  const fonts = () => ['a', 'b', 'c'].map((id) => layer(id).text!.fontFamily);
  // The font that b has before the new one is ready. It must still have it at the end.
  const [, other] = fonts();
  await expect.poll(() => session.state.fonts).toHaveLength(2);
  const { id } = session.state.fonts![1]!;
  // The new font is the second in the project. The third text gets it without being selected,
  // because its own was lost.
  await expect.poll(fonts).toEqual([id, other, id]);
});

test('who selects another text right after giving one a look, or sharing it, changes nothing of that', async () => {
  document.body.insertAdjacentHTML('beforeend', panel);
  installStyleSharing();
  openProject([
    title('a', 'First'),
    clip('a2', 2, 4, { trackId: 'a', text: normalizeText({ content: 'First, too' }) }),
    title('b', 'Second'),
    clip('b2', 2, 4, { trackId: 'b', text: normalizeText({ content: 'Second, too' }) }),
  ]);
  selectAlone(layer('a'));
  // Not awaited until b is selected, so the look is still under way when the selection changes.
  const given = relookTexts(() => ({ color: '#112233' }));
  selectAlone(layer('b'));
  await given;
  selectAlone(layer('a'));
  document.querySelector<HTMLInputElement>('[data-share="color"]')!.checked = true;
  document.querySelector<HTMLElement>('#textShareApply')!.click();
  // The same for sharing: a2, on the track of the first text, must get the colour although b is
  // selected by then.
  selectAlone(layer('b'));
  await expect.poll(() => layer('a2').text!.color).toBe('#112233');
  // The colour of a text that nobody has changed. Both texts on the other track must still have
  // it.
  const { color } = normalizeText({ content: 'b' });
  expect(['a', 'b', 'b2'].map((id) => layer(id).text!.color)).toEqual(['#112233', color, color]);
});
