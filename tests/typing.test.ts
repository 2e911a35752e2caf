/** People type straight onto the picture: what they type, where it stands, and what stays of it. */
import { renameSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright';
import { afterAll, expect, test, vi } from 'vitest';
import { createWorkshop, type Served } from '#desktop/service/testing/served-project.ts';
import { says, serveEditor } from './support/editor.ts';
import { exportedFrame } from './support/exported-frame.ts';
import { type Ink, inkIn, inkOnStage } from './support/ink.ts';
import { onDisk, openServed } from './support/served-editor.ts';
import { boxOf } from './support/two-clips.ts';

// Five minutes for a test, because the polls within it wait up to 30 seconds each and one test has
// many of them.
vi.setConfig({ testTimeout: 300_000 });
const editor = serveEditor();
/** Here only one window has the keys. */
const onScreen = serveEditor({ hasRealTabs: true });
const workshop = createWorkshop();
afterAll(workshop.close);

/**
 * Loose on purpose: beside its id and text a clip may carry whatever fields of the project a test
 * wants to try, such as placement, timing or visible.
 */
type Clip = { id: string; text?: object } & Record<string, unknown>;

/**
 * Writes a project of 1280 × 720 into a folder, serves it with the editor's address as an allowed
 * origin, and opens the editor on it. What is in `more` is spread last, so it can add `output` or
 * `tracks` and would also win over the size. The service is returned as well, for tests that play
 * the agent or read the file.
 */
async function openWith(
  name: string,
  layers: readonly Clip[],
  more: object = {},
): Promise<{ page: Page; service: Served }> {
  const root = workshop.write({ 'project.vimbrel': { width: 1280, height: 720, layers, ...more } }, name);
  const service = await workshop.serve(root, { origins: [editor.address] });
  return { page: await openServed(editor, service), service };
}

/**
 * Double-clicks the middle of the clip's box and returns once the words have the focus. Without
 * that wait the first keys could go to the page instead. The clip has to have a box on the stage
 * at the current frame.
 */
async function typeInto(page: Page, id: string): Promise<void> {
  const { x, y, width, height } = await boxOf(page, id);
  await page.mouse.dblclick(x + width / 2, y + height / 2);
  await page.locator('.inline-text-edit:focus').waitFor();
}

/**
 * One string for each line that is being edited, read from the page and not from the project, so
 * it tells what is seen before anything is saved. An empty line counts as ''.
 */
const typed = (page: Page) =>
  page.locator('.inline-text-edit > div').evaluateAll((lines) => lines.map((line) => line.textContent));

/**
 * Reads the file anew at each call. It throws while the clip isn't there, which `vi.waitFor` takes
 * as a reason to try again.
 */
const textOnDisk = (service: Served, id: string) =>
  onDisk(service).layers!.find((clip) => clip.id === id)!.text!;

/** What input methods do: they show what they have, and then put it in. */
async function composing(page: Page): Promise<(steps: readonly string[], result?: string) => Promise<void>> {
  // One session serves all compositions of a test. It speaks Chromium's own protocol, as
  // Playwright's keyboard has no way to leave a syllable unfinished.
  const session: CDPSession = await page.context().newCDPSession(page);
  // Without a result the last step is what goes in: ㅎ, 하, 한 ends as 한. With one, the last step is
  // replaced: に, にほ, にほん and then 日本.
  return async (steps, result = steps.at(-1)!) => {
    for (const text of steps) {
      // The caret stands behind what has been composed so far.
      const caret = { selectionStart: text.length, selectionEnd: text.length };
      await session.send('Input.imeSetComposition', { text, ...caret });
    }
    await session.send('Input.insertText', { text: result });
  };
}

/** One pixel of the screen is more than two of the canvas. */
function expectSamePlace(name: string, seen: Ink, wanted: Ink): void {
  // Center and edges are put in one row on both sides, so each number is compared with the one at
  // the same index. One without a counterpart gives NaN, which is not less than the limit and
  // fails, too.
  const apart = [...seen.center, ...seen.edges].map(
    (value, at) => value - [...wanted.center, ...wanted.edges][at]!,
  );
  // The largest distance in either direction counts. The message keeps the signs, so a failure
  // shows which way the words have moved.
  expect(Math.max(...apart.map(Math.abs)), `${name}: ${apart.map((way) => way.toFixed(1))}`).toBeLessThan(
    5.5,
  );
}

/**
 * Spread before the text of each place, so a place could still choose its own colour or outline.
 */
const red = { color: '#ff0000', outlineWidth: 0 };
/**
 * Much larger than the words in it, so that alignment to a side or to the top moves them visibly.
 */
const box = { width: 700, height: 300, padding: 20 };
/**
 * The member is turned and stretched itself, within a group that is turned the other way, shifted
 * and scaled. A position that leaves out one of the two comes out elsewhere.
 */
const turn = { rotation: 30, scaleX: 1.5, scale: 0.9, x: 100, y: 60 };
/**
 * Each key becomes the id of a clip. The runs in #ff0100 are one step away from the red around
 * them: they look the same, yet cut the line into pieces of their own. The end of a run is
 * exclusive: 6 to 8 in `pieces` is the "AT" after the second "AV", so the cut falls between
 * letters that are kerned. In `leftward` 7 to 11 is "chef", in `numbers` it is "1:11". `member`
 * has to stay the last entry, as the group takes its time from the last clip.
 */
const places: Readonly<Record<string, object>> = {
  plain: { text: { content: 'Hello AVATAR' } },
  lines: {
    text: { content: 'Hello AVATAR\n둘째 줄 second\nx', paragraphAligns: ['left', 'right', 'center'] },
  },
  returns: { text: { content: 'Hello\r\nAV\rx', align: 'right' } },
  wrapped: { text: { content: 'The quick brown fox jumps over 게으른 개. '.repeat(3), fontSize: 60 } },
  top: { text: { content: 'Top left\nAV', align: 'left', box: { ...box, verticalAlign: 'top' } } },
  spaced: { text: { content: 'right', lineHeight: 2, letterSpacing: 12, align: 'right', box } },
  sizes: { text: { content: 'Big small', fontSize: 40, runs: [{ start: 0, end: 3, fontSize: 120 }] } },
  pieces: {
    text: { content: 'AVATAVAT「東」「京」', fontSize: 100, runs: [{ start: 6, end: 8, color: '#ff0100' }] },
  },
  leftward: {
    text: {
      content: '(שלום) chef, 3 שפים…',
      fontSize: 90,
      runs: [{ start: 7, end: 11, color: '#ff0100' }],
    },
  },
  font: { text: { content: '본고딕 Noto', fontFamily: 'noto-sans-kr', fontSize: 100 } },
  numbers: {
    text: {
      content: '11월 1일 1:11',
      fontFamily: 'pretendard',
      fontSize: 100,
      runs: [{ start: 7, end: 11, color: '#ff0100' }],
    },
  },
  member: { text: { content: 'Turned AV', fontSize: 80 }, placement: turn, groupId: 'group' },
};

test('what is typed stands where the stage and the exported frame show it, also turned in a group', async () => {
  // Each place gets a second of its own: the first is shown from 0 to 1, the next from 1 to 2, so
  // no two are on the stage together.
  const clips = Object.entries(places).map(([id, clip], second): Clip => {
    const { text, ...more } = clip as { text: object };
    return { ...more, id, text: { ...red, ...text }, timing: { start: second, end: second + 1 } };
  });
  // The group lasts as long as the last clip, which is its member.
  const group = { id: 'group', group: true, placement: { x: -80, y: 30, scale: 0.8, rotation: -50 } };
  const { page } = await openWith('places', [...clips, { ...group, timing: clips.at(-1)!.timing }]);
  // Frames, handles and the toolbar would be measured along with the letters. What is being typed
  // is spared from the rule.
  await page.addStyleTag({
    content:
      '.placement::after, .placement > *:not(.inline-text), .stage-toolbar { visibility: hidden !important }',
  });
  // Five frames into each second, at 30 frames a second: 5 for the first place, 35 for the next,
  // 335 for the twelfth.
  for (const [second, { id }] of clips.entries()) {
    await page.fill('#frameNumber', String(second * 30 + 5));
    await page.keyboard.press('Enter');
    // The first double click goes into the group; the one in `typeInto` then reaches the text
    // within it.
    if (id === 'member') await page.locator('[data-layer-id="group"].placement').dblclick();
    // The stage needs time to draw the new frame, or the ink of the one before would be taken as
    // the measure.
    await page.waitForTimeout(500);
    // Taken before the words are opened. Nothing is typed afterwards, End just moves the caret, so
    // both pictures have to show the same letters in the same place.
    const shown = await inkOnStage(page);
    await typeInto(page, id);
    await page.keyboard.press('End');
    expectSamePlace(id, await inkOnStage(page), shown);
    await page.keyboard.press('Escape');
  }
  // The loop has ended on the member of the group with its typing closed, so the export is
  // compared with the hardest of the places.
  expectSamePlace('export', await inkIn(page, await exportedFrame(page)), await inkOnStage(page));
});

test('a syllable stays whole when an agent changes the film while it is written', async () => {
  // The agent changes a clip that isn't visible, so the words being written are touched by nothing
  // but the update itself.
  const clips = [
    { id: 'other', text: { content: 'B' }, visible: false },
    { id: 'words', text: { content: 'A' } },
  ];
  const { page, service } = await openWith('syllables', clips);
  await typeInto(page, 'words');
  await page.keyboard.press('End');
  const session = await page.context().newCDPSession(page);
  // Sends a step and leaves the composition open, unlike `composing`, which would put the text in.
  // The pause gives the page time to react between two steps.
  const compose = async (text: string) => {
    await session.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
    await wait(100);
  };
  await compose('ㅎ');
  // Who looks for the right word doesn't write meanwhile.
  const { project, revision } = await service.read();
  // Besides the new name the order of the clips is turned round, so `words` moves from index 1 to
  // 0. An editor that held on to the index, or built its text box anew, would lose the syllable.
  const layers = project.layers.map((clip: Clip) =>
    clip.id === 'other' ? { ...clip, name: 'Changed' } : clip,
  );
  await service.apply({ ...project, layers: layers.reverse() }, revision);
  // Waits until the change has arrived, so that the next steps really continue a syllable begun
  // before it.
  await says(page, '외부 변경을 반영했습니다.');
  for (const text of ['하', '한']) await compose(text);
  await session.send('Input.insertText', { text: '한' });
  // A composition that broke off would leave pieces behind, such as the ㅎ beside the finished
  // syllable.
  expect(await typed(page)).toEqual(['A한']);
});

test('who types right after the press that adds a text types into it', async () => {
  // Neither fonts nor the rest of the page's start, which looks for earlier work, may let a key in between.
  const before = 'document.fonts.load = navigator.locks.request = () => new Promise(() => {});';
  const page = await editor.open({ before });
  await page.click('[data-asset-tab="more"]');
  // Resize and press happen in one script, with no time for the page to settle between them.
  await page.evaluate(() => {
    // The stage may be about to change its size, as it is when the page has just opened.
    window.dispatchEvent(new Event('resize'));
    document.getElementById('addText')!.click();
  });
  // There is no wait for the focus here, as that is what is tested: the first key has to find the
  // words ready. `typeInto` would hide a delay.
  await page.keyboard.type('max');
  expect(await typed(page)).toEqual(['max']);

  // Also once they have given it another size.
  await page.click('#textRangeSize', { clickCount: 3 });
  // Enter after 80 takes the size and returns to the words, where the rest goes on behind "max".
  // The three clicks before have selected the old number, so 80 replaces it.
  await page.keyboard.type('80\n imo');
  expect(await typed(page)).toEqual(['max imo']);

  // A press beside a line goes to its nearest letter.
  const { x, y, height } = (await page.locator('.inline-text-edit span').boundingBox())!;
  // Ten pixels to the left of the first letter, at the middle of its height, so the caret lands
  // before "max".
  await page.mouse.click(x - 10, y + height / 2);
  await page.keyboard.type('to ');
  expect(await typed(page)).toEqual(['to max imo']);

  // Three clicks select a line, which leaves the next one where it is.
  await page.keyboard.press('End');
  await page.keyboard.type('\nend');
  await page.locator('.inline-text-edit span').first().click({ clickCount: 3 });
  await page.keyboard.type('one');
  expect(await typed(page)).toEqual(['one', 'end']);

  // A picture that is pasted over words leaves them.
  await page.keyboard.press('Control+A');
  // The event is made by the script, so the browser itself inserts nothing and just the editor's
  // own handling is seen. Its transfer is empty, like a paste that has no text. With all words
  // selected, taking it for an empty text would wipe out both lines.
  await page.locator('.inline-text-edit').evaluate((words) => {
    const pasted = { inputType: 'insertFromPaste', dataTransfer: new DataTransfer(), cancelable: true };
    words.dispatchEvent(new InputEvent('beforeinput', pasted));
  });
  expect(await typed(page)).toEqual(['one', 'end']);
});

test('letters of several sizes keep them when the size that is typed for all is given up', async () => {
  // The H has a size of its own, the other four letters have none and fall back to 48.
  const text = { content: 'Hello', runs: [{ start: 0, end: 1, fontSize: 96 }] };
  const project = { layers: [{ id: 'title', text, timing: { start: 0, end: 4 } }] };
  // The project travels in the address, so this test needs no service. Waiting for the message
  // makes sure that the clip is there before it is double-clicked.
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify(project))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  await typeInto(page, 'title');
  // One size for each piece of letters that share a style. With 77 for all there is a single
  // piece; with the old sizes there are two, H and "ello".
  const sizes = () =>
    page
      .locator('.inline-text-edit span')
      .evaluateAll((letters) => letters.map((piece) => getComputedStyle(piece).fontSize));
  await page.click('#textRangeSize');
  await page.keyboard.type('77');
  await expect.poll(sizes).toEqual(['77px']);
  // The first Escape belongs to the size field and gives up its number. The second, pressed in the
  // words, ends the typing.
  await page.keyboard.press('Escape');
  await expect.poll(sizes).toEqual(['96px', '48px']);
  await page.locator('.inline-text-edit').press('Escape');
  // What was given up must leave no step behind, or undo would do nothing that anybody can see.
  await expect.poll(() => page.isDisabled('#undo')).toBe(true);
});

test('who opens a text in a timeline that has a window of its own types into it', async () => {
  const project = { layers: [{ id: 'title', text: { content: 'Title' }, timing: { start: 0, end: 4 } }] };
  const page = await onScreen.open({
    address: `#json=${encodeURIComponent(JSON.stringify(project))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  // The wait for the new window starts before the press; started afterwards, it could miss the
  // window.
  const [timeline] = await Promise.all([page.waitForEvent('popup'), page.click('[data-detach="timeline"]')]);
  // The keys have to be with the timeline first, or the wait at the end would prove nothing.
  await timeline.waitForFunction(() => document.hasFocus());
  await timeline.locator('.timeline-bar[data-layer-id="title"]').dblclick();
  // Both halves are needed: an element can be the active one of its document while another window
  // has the keys.
  await page.waitForFunction(
    () => document.hasFocus() && document.activeElement?.matches('.inline-text-edit'),
  );
});

test('a dialog that was chosen in a timeline with a window of its own has the keys', async () => {
  const dot =
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';
  // The picture is held in the project itself, so no file has to be served for it.
  const project = { layers: [{ id: 'dot', src: dot, timing: { start: 0, end: 4 } }] };
  const page = await onScreen.open({
    address: `#json=${encodeURIComponent(JSON.stringify(project))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  const [timeline] = await Promise.all([page.waitForEvent('popup'), page.click('[data-detach="timeline"]')]);
  await timeline.waitForFunction(() => document.hasFocus());
  // It may still be open behind the timeline when it is chosen again.
  for (const _time of ['first', 'second']) {
    await timeline.bringToFront();
    await timeline.locator('.timeline-bar[data-layer-id="dot"]').click({ button: 'right' });
    await timeline.getByRole('menuitem', { name: '자르기…' }).click();
    // The second argument is what would be handed to the function; it is left empty so that the
    // timeout is taken as an option.
    await page.waitForFunction(
      () => document.hasFocus() && document.activeElement?.closest('dialog')?.matches('#cropDialog'),
      undefined,
      { timeout: 20_000 },
    );
  }
});

test('texts outside of the output are typed into, too, also one that is added at its end', async () => {
  // The output is the first second. `near` and `new` lie in it, `far` begins four seconds after
  // its end.
  const clips = [
    { id: 'near', text: { content: 'Near' }, placement: { y: 200 }, timing: { start: 0, end: 1 } },
    { id: 'new', text: { content: 'Text' }, placement: { y: -200 }, timing: { start: 0, end: 1 } },
    { id: 'far', text: { content: 'Far' }, timing: { start: 5, end: 6 } },
  ];
  const { page } = await openWith('card', clips, { output: { start: 0, end: 1 } });
  const note = page.locator('.outside-output');
  // Frame 30 is at one second, the first that no longer belongs to an output from 0 to 1. A text
  // added here begins outside of it.
  await page.fill('#frameNumber', '30');
  await page.keyboard.press('Enter');
  await page.click('[data-asset-tab="more"]');
  await page.click('#addText');
  // Nothing of it is taken for a shortcut.
  await page.keyboard.type('The end is in motion');
  expect(await typed(page)).toEqual(['The end is in motion']);
  // The note about the output would stand over the words, so it waits until the typing has ended.
  expect(await note.isVisible()).toBe(false);
  await page.keyboard.press('Escape');
  await note.waitFor();
  // The canvas still shows the last frame of the output here, and what is in it.
  await typeInto(page, 'near');
  await page.keyboard.type('er');
  expect(await typed(page)).toEqual(['Nearer']);
  // What an English editor has put there only says what it is.
  await typeInto(page, 'new');
  await page.keyboard.type('Sea');
  expect(await typed(page)).toEqual(['Sea']);

  // It can't be double-clicked on the stage, so it is opened by its bar.
  await page.locator('.layer-range', { hasText: 'Far' }).dblclick();
  await page.keyboard.type(' away');
  expect(await typed(page)).toEqual(['Far away']);
  // Typing outside must not stretch the output: it still runs from 0 to 1 second.
  expect(await page.textContent('#outputMenu')).toContain('0초 ~ 1초');
});

test('a text that fades in is typed into at its first frame, where only its frame is seen', async () => {
  const timing = { start: 0, end: 2 };
  // The effect covers the first half second of the clip, and the test stays at the first frame,
  // where the fade has just begun.
  const fade = { id: 'in', clipId: 'name', start: 0, end: 0.5, effect: { preset: 'enter' } };
  const { page } = await openWith(
    'faded',
    [
      { id: 'ground', trackId: 'ground', shape: { type: 'rectangle', width: 1280, height: 720 }, timing },
      { id: 'name', trackId: 'name', text: { content: 'Ben' }, timing },
    ],
    {
      tracks: [
        { id: 'ground', name: 'ground' },
        { id: 'name', name: 'name', effectTracks: [{ id: 'lane', name: 'lane', effects: [fade] }] },
      ],
    },
  );
  // Selecting the clip in the timeline puts its frame on the stage, which is all there is to aim
  // at.
  await page.locator('.layer-range[data-layer-id="name"]').click();
  await typeInto(page, 'name');
  await page.keyboard.type(' in motion');
  expect(await typed(page)).toEqual(['Ben in motion']);
});

test('Korean and Japanese input, styled letters and undo, typed and after a reload', async () => {
  // A second clip of a known id, so that the added text, whose id the test doesn't know, can be
  // found as the one that isn't `old`.
  const { page, service } = await openWith('words', [
    { id: 'old', text: { content: 'old' }, placement: { y: 250 } },
  ]);
  const compose = await composing(page);
  await page.click('[data-asset-tab="more"]');
  await page.click('#addText');
  await page.locator('.inline-text-edit:focus').waitFor();
  // Over several lines at once, the last of them empty.
  await page.keyboard.type('x\n');
  await page.keyboard.press('Control+A');
  // The first composition replaces the whole selection, the second goes on behind it: 한, then 한글.
  await compose(['ㅎ', '하', '한']);
  await compose(['ㄱ', '그', '글']);
  await page.keyboard.press('Enter');
  await compose(['に', 'にほ', 'にほん'], '日本');
  await page.keyboard.type(' ok');
  expect(await typed(page)).toEqual(['한글', '日本 ok']);
  // A tab becomes a space. The vertical tab, the line separator and the pair of \r\n each become
  // one line break, so the text ends with a single empty line. One undo then takes back all of it.
  await page.keyboard.insertText('a\tb\vc\u2028d\r\n');
  expect(await typed(page)).toEqual(['한글', '日本 oka b', 'c', 'd', '']);
  await page.keyboard.press('Control+z');

  // A selection that was made backwards grows on backwards, also once its letters are bold.
  for (const key of ['Shift+ArrowLeft', 'Control+b', 'Shift+ArrowLeft']) await page.keyboard.press(key);
  expect(await page.evaluate(() => getSelection()!.toString())).toBe('ok');
  // Undo takes the bold away, and End drops the selection.
  for (const key of ['Control+z', 'End']) await page.keyboard.press(key);

  // A word of its own colour, which an input method then writes over.
  await page.keyboard.press('Shift+Control+ArrowLeft');
  await page.fill('#textRangeColor', '#00ff00');
  await page.click('#textRangeBold');
  // A press in the words goes back to them, from whichever field.
  await page.focus('#textRangeColor');
  // The double click selects the word again, so the composition writes over it and takes on its
  // style.
  await page.locator('.inline-text-edit span', { hasText: 'ok' }).dblclick();
  await compose(['ㄴ', '네']);
  expect(await typed(page)).toEqual(['한글', '日本 네']);
  // A composition of two steps is undone at once and brought back at once.
  await page.keyboard.press('Control+z');
  expect(await typed(page)).toEqual(['한글', '日本 ok']);
  await page.keyboard.press('Control+Shift+Z');
  await page.keyboard.press('Control+A');
  // A button takes a number as given, and brings back the words.
  await page.click('#textRangeSize');
  // The 6 alone is not yet the size. A press on a heading doesn't end the entry, so the 0 joins it
  // to 60, and the button for the alignment then takes that number.
  await page.keyboard.type('6');
  await page.locator('[data-panel="text"] h2').first().click();
  await page.keyboard.type('0');
  await page.click('#textAlignToolbar [data-value="right"]');
  await page.keyboard.press('Escape');

  // Until the editor has saved for the first time there is no such clip, hence the `?.` in the
  // first check.
  const clip = () => onDisk(service).layers!.find(({ id }) => id !== 'old')!;
  // A counting number keeps to the side of the whole text, so all lines together give it theirs.
  const aligned = {
    ...{ content: '한글\n日本 네', fontSize: 60 },
    ...{ align: 'right', paragraphAligns: ['right', 'right'] },
  };
  await vi.waitFor(() => expect(clip()?.text).toMatchObject(aligned), { timeout: 30_000 });
  // Counted over the whole text with its line break: 한 0, 글 1, break 2, 日 3, 本 4, space 5, 네 6.
  // The size was given to all letters, so it is in the text and not in the run.
  expect(clip().text!.runs).toEqual([{ start: 6, end: 7, color: '#00ff00', bold: false }]);
  // The clip is named after its words, with a space for the line break.
  expect(clip().name).toBe('한글 日本 네');

  await page.reload();
  // The page starts over after a reload, so its bars can't be used before the project is ready.
  await page.waitForFunction(() => window.loading.some(({ phase }) => phase === 'ready'));
  await page.locator('.layer-range', { hasText: '한글' }).dblclick();
  await page.locator('.inline-text-edit:focus').waitFor();
  // The colour is set while the words are open and before they are deleted, so it has to outlast
  // them.
  await page.fill('#textRangeColor', '#0000ff');
  await page.locator('.inline-text-edit span').first().click();
  await page.keyboard.press('Control+A');
  await page.keyboard.press('Delete');
  // A press in the corner of the stage, away from the words, ends the typing.
  await page.locator('#stage').click({ position: { x: 5, y: 5 } });
  // A text without words would be gone, so the old ones come back, in their new style.
  const kept = { content: '한글\n日本 네', color: '#0000ff' };
  await vi.waitFor(() => expect(clip().text).toMatchObject(kept), { timeout: 30_000 });
});

test('typing goes on while another program edits the project, and the text itself', async () => {
  const { page, service } = await openWith('shared', [
    { id: 'a', text: { content: 'a' } },
    { id: 'b', text: { content: 'b' }, timing: { start: 2, end: 3 } },
  ]);
  const session = await page.context().newCDPSession(page);
  await typeInto(page, 'a');
  await page.keyboard.type('bc ');
  // The syllable is left unfinished. The next check still expects it in the file: saving doesn't
  // wait for the input method.
  await session.send('Input.imeSetComposition', { text: '하', selectionStart: 1, selectionEnd: 1 });
  await vi.waitFor(() => expect(textOnDisk(service, 'a').content).toBe('abc 하'), { timeout: 30_000 });
  // The lock keeps the service from writing meanwhile. The project is written beside its file and
  // then renamed over it, so no reader meets half a file.
  await service.withProjectLock(async () => {
    const project = onDisk(service);
    for (const clip of project.layers!) Object.assign(clip.text!, { color: '#ff0000' });
    writeFileSync(`${service.projectPath}.new`, JSON.stringify(project));
    renameSync(`${service.projectPath}.new`, service.projectPath);
  });
  const letters = page.locator('.inline-text-edit span');
  // The colour has to show in the words that are open, before a single key is pressed after the
  // change.
  await expect.poll(() => letters.getAttribute('style')).toContain('rgb(255, 0, 0)');
  await page.keyboard.type(' d');
  await page.keyboard.press('Escape');
  // Both sides stay: the words of the person and the colour of the other program.
  await vi.waitFor(
    () => expect(textOnDisk(service, 'a')).toMatchObject({ content: 'abc 하 d', color: '#ff0000' }),
    { timeout: 30_000 },
  );
  expect(textOnDisk(service, 'b')).toMatchObject({ content: 'b', color: '#ff0000' });
});

test.each([0, 200, 400])(
  'words that an agent writes %d ms before a person types there are gone on in, or kept for the person',
  async (delay) => {
    const { page, service } = await openWith(`given-${delay}`, [{ id: 'a', text: { content: 'Sea' } }]);
    await typeInto(page, 'a');
    await page.keyboard.press('End');
    // The agent works on what was saved before the person types, so both start from "Sea" and
    // change the same words.
    const { project, revision } = await service.read();
    project.layers[0].text.content = 'Sunset';
    expect((await service.apply(project, revision)).status).toBe(204);
    await wait(delay);
    // Ten letters at 60 ms take about half a second, so the agent's words can arrive before,
    // during or after them, depending on the delay.
    await page.keyboard.type('abcdefghij', { delay: 60 });
    await page.keyboard.press('Escape');
    // The j is the last letter, so the file that is read next holds all that was typed.
    await vi.waitFor(() => expect(textOnDisk(service, 'a').content).toMatch(/j$/), { timeout: 30_000 });
    const { content } = textOnDisk(service, 'a');
    // Both ends are allowed. Here the agent's words came in time and the person went on in them.
    if (content.startsWith('Sunset')) return;
    // The service tells of it just after it has written the file.
    await vi.waitFor(async () => {
      // Otherwise the person's words stand in the file, and those of the agent have to be kept as
      // a conflict. Nothing may get lost silently.
      const { conflicts } = (await service.call('GET', 'conflicts')).json;
      expect([content, conflicts]).toEqual([
        'Seaabcdefghij',
        expect.arrayContaining([expect.objectContaining({ theirs: 'Sunset' })]),
      ]);
    }, 30_000);
  },
);

test('fast changes all stay, the last one too, and are one step', async () => {
  const { page, service } = await openWith('fast', [
    { id: 'a', text: { content: 'a' } },
    { id: 'b', text: { content: 'unseen' }, visible: false },
  ]);
  await typeInto(page, 'a');
  await page.keyboard.press('Control+A');
  const words = 'the quick brown fox jumps over the lazy dog 0123456789';
  // Whoever never pauses is saved meanwhile, too.
  let isTyping = true;
  // 51 letters at 150 ms take more than seven seconds without a pause. The promise isn't awaited
  // yet, so that the file can be looked at meanwhile.
  const done = page.keyboard.type(words.slice(0, -3), { delay: 150 }).then(() => {
    isTyping = false;
  });
  await vi.waitFor(() => expect(textOnDisk(service, 'a').content).toMatch(/^the/), { timeout: 30_000 });
  // Proves that the file was written during the typing and not at its end.
  expect(isTyping).toBe(true);
  await done;
  // As extensions of the browser do that take dictation.
  await page.evaluate((rest) => document.execCommand('insertText', false, rest), words.slice(-3));
  await page.click('#stage', { position: { x: 5, y: 5 } });
  await vi.waitFor(() => expect(textOnDisk(service, 'a').content).toBe(words), { timeout: 30_000 });

  await page.locator('[data-layer-id="a"].placement').click();
  // As fast as a slider, whatever else the machine does.
  await page.evaluate(() => {
    // Sets the field and reports it as a slider does. All 72 changes run in one script, so nothing
    // can be drawn or saved between them.
    const write = (id: string, value: number) => {
      const field = document.getElementById(id) as HTMLInputElement;
      field.value = String(value);
      field.dispatchEvent(new Event('input'));
    };
    for (let size = 20; size <= 90; size++) write('textRangeSize', size);
    write('textLetterSpacing', 7);
  });
  // A single undo goes from 90 back to 48, past all sizes between, and redo brings back the last
  // values of both fields.
  await page.click('#undo');
  await vi.waitFor(() => expect(textOnDisk(service, 'a')).toMatchObject({ fontSize: 48 }), {
    timeout: 30_000,
  });
  await page.click('#redo');
  const last = { fontSize: 90, letterSpacing: 7, content: words };
  await vi.waitFor(() => expect(textOnDisk(service, 'a')).toMatchObject(last), { timeout: 30_000 });

  // Where nothing can be typed, the editor says why.
  await page.locator('.layer-range', { hasText: 'unseen' }).dblclick();
  await says(page, '화면에 보이지 않는 텍스트 박스');
});

test('a stage that shows a part of the words follows the caret, stays whole, and goes back afterwards', async () => {
  const content = 'a caption that is much wider than what the stage shows of it';
  const { page } = await openWith('zoomed', [{ id: 'a', text: { content, fontSize: 60 } }]);
  const stage = page.locator('#stage');
  const { x, y, width, height } = (await stage.boundingBox())!;
  // The wheel zooms where the pointer is, so it is put in the middle of the stage first.
  await page.mouse.move(x + width / 2, y + height / 2);
  await page.keyboard.down('Control');
  for (let turn = 0; turn < 8; turn++) await page.mouse.wheel(0, -200);
  await page.keyboard.up('Control');
  const canvas = page.locator('#canvas');
  // Measured after zooming and before typing: this is the view that has to come back.
  const before = await canvas.boundingBox();
  await typeInto(page, 'a');
  // The text is wider than the stage, so its two ends can't both be in view and the picture has to
  // move for each.
  for (const key of ['Control+End', 'Control+Home']) {
    await page.keyboard.press(key);
    await page.keyboard.type('and more ');
    // The rectangle of the caret, taken from the empty selection, in the same coordinates as the
    // box of the stage.
    const caret = await page.evaluate(() => {
      const { left, right, top, bottom } = getSelection()!.getRangeAt(0).getClientRects()[0]!;
      return { left, right, top, bottom };
    });
    // The smaller of the two distances to the edges; below zero the caret would be outside. One
    // pixel is left for rounding.
    expect(Math.min(caret.left - x, x + width - caret.right), key).toBeGreaterThan(-1);
    expect(Math.min(caret.top - y, y + height - caret.bottom), key).toBeGreaterThan(-1);
    // The browser scrolls an element to show a caret. Here the canvas has to move instead, as a
    // scrolled stage would stay shifted.
    const scrolled = () => stage.evaluate(({ scrollLeft, scrollTop }) => [scrollLeft, scrollTop]);
    await expect.poll(scrolled).toEqual([0, 0]);
  }
  expect(await canvas.boundingBox()).not.toEqual(before);
  await page.keyboard.press('Escape');
  await expect.poll(() => canvas.boundingBox()).toEqual(before);

  // A right press beside the words ends the typing, too.
  await typeInto(page, 'a');
  await page.keyboard.press('Control+End');
  await page.keyboard.type('more ');
  expect(await canvas.boundingBox()).not.toEqual(before);
  // Twenty pixels into the corner of the stage, with no Escape before it.
  await page.mouse.click(x + 20, y + 20, { button: 'right' });
  await expect.poll(() => canvas.boundingBox()).toEqual(before);
});
