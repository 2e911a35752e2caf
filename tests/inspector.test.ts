/*
 * Types, slides and clicks in the inspector's fields and checks what the clip, the status line and
 * the undo history make of it. The tests start from the sample project with the cat selected, from
 * a project packed into the address, or from a file given to the load field. Many of them type key
 * by key, because the editor takes up a number while it is still unfinished, and Enter, Tab or
 * Escape then decides whether it stays. Whether an edit counted is read from the undo and redo
 * buttons.
 */
import type { Page } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { says, serveEditor } from './support/editor.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';

const editor = serveEditor();
const films = filmFolder();
afterAll(films.dispose);

/** The sample project at a frame where both pictures stand still, with the cat selected. */
async function openWithCat(): Promise<Page> {
  const page = await editor.open();
  await page.fill('#frameNumber', '60');
  await page.click('[data-layer-id="demo-cat"].placement');
  return page;
}

const status = (page: Page) => page.textContent('#status');

test('a typed number moves the clip at once and is one undo step', async () => {
  const page = await openWithCat();
  await page.click('[data-group="basic"]');
  const box = page.locator('[data-layer-id="demo-cat"].placement');
  const before = (await box.boundingBox())!;
  const x = page.locator('#x');
  expect(await x.inputValue()).toBe('-300');

  await x.click();
  await page.keyboard.press('ControlOrMeta+A');
  // The point at the end leaves the number unfinished, yet the clip has to move from -300 to -200
  // already. The 5 that follows must make -200.5, so the field may not tidy up its text to "-200"
  // in between.
  await page.keyboard.type('-200.');
  await expect.poll(async () => (await box.boundingBox())!.x).toBeGreaterThan(before.x + 20);
  expect(await page.inputValue('#xRange')).toBe('-200');
  await page.keyboard.type('5');
  expect(await x.inputValue()).toBe('-200.5');
  await page.keyboard.press('Enter');
  // That is for scrolling.
  await page.mouse.wheel(0, 100);

  // The scale ends at 10, so 11 is refused: the status names the range and the field goes back to
  // 1.
  await page.fill('#scale', '11');
  await page.keyboard.press('Enter');
  expect(await status(page)).toBe('크기 배율: 0.05~10 범위로 입력하세요.');
  expect(await page.inputValue('#scale')).toBe('1');

  await page.fill('#y', '0');
  await page.keyboard.press('Tab');
  // What was refused before is over.
  expect(await status(page)).toBe('');
  // One undo brings y back from 0 to 30 and leaves x at -200.5. Neither the refused scale nor the
  // turn of the wheel may have left a step in between.
  await page.click('#undo');
  await expect.poll(() => page.inputValue('#y')).toBe('30');
  expect(await x.inputValue()).toBe('-200.5');
  await page.click('#redo');
  await expect.poll(() => page.inputValue('#y')).toBe('0');
});

test('a text box keeps its padding while the first digits of its new width are typed', async () => {
  const box = { width: 600, height: 300, padding: 60 };
  const project = { layers: [{ id: 'a', text: { content: 'Wide', box } }] };
  // The project travels in the address as encoded JSON. The page opens it after loading, so the
  // helper waits for the message that says so.
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify(project))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  await page.click('.timeline-bar[data-layer-id="a"]');
  await page.click('[data-group="basic"]');
  await page.click('[data-tab="place"]');
  await page.click('#mediaWidth');
  await page.keyboard.press('ControlOrMeta+A');
  // On the way to 900 the width is 9 and then 90, less than the two paddings of 60 take up
  // together. A padding that was cut down to fit those widths must be back at 60 in the end.
  await page.keyboard.type('900');
  await page.keyboard.press('Enter');
  const shown = ['textBoxWidth', 'textBoxHeight', 'textBoxPadding'].map((id) => page.inputValue(`#${id}`));
  expect(await Promise.all(shown)).toEqual(['900', '300', '60']);
});

test('a width that is typed for several clips is that of each, and a reset is for all', async () => {
  const shape = { type: 'rectangle', strokeEnabled: false };
  const sizes = { wide: [400, 200], tall: [100, 300] } as const;
  const layers = Object.entries(sizes).map(([id, [width, height]]) => ({
    id,
    shape: { ...shape, width, height },
  }));
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify({ layers }))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  const barOf = (id: string) => page.locator(`.timeline-bar[data-layer-id="${id}"]`);
  // Reads the width of both clips by clicking one after the other. This changes the selection and
  // leaves the second clip selected, so callers have to select again what they need.
  const widths = async () => {
    const found: string[] = [];
    for (const id of Object.keys(sizes)) {
      await barOf(id).click();
      found.push(await page.inputValue('#mediaWidth'));
    }
    return found;
  };
  const before = await widths();
  await barOf('wide').click();
  await barOf('tall').click({ modifiers: ['Shift'] });
  const note = page.locator('#bulkInfo');
  // The note about several clips depends on the open panel: times stay with each clip, while the
  // fields of the place tab are for the whole selection.
  expect(await note.textContent()).toContain('시간은 클립마다 따로라서');
  await page.click('[data-group="basic"]');
  await page.click('[data-tab="place"]');
  expect(await note.textContent()).toContain('모두에 적용됩니다.');
  // The selected one can't be as wide as that.
  await page.fill('#mediaWidth', '3000');
  await page.press('#mediaWidth', 'Enter');
  // A width that is refused for the selected clip must not reach the other one either, so there is
  // nothing to undo.
  expect(await page.isDisabled('#undo')).toBe(true);
  await page.fill('#mediaWidth', '600');
  await page.press('#mediaWidth', 'Enter');
  // The clips start with different widths. Sharing the change as a factor would keep them apart,
  // so equal results show that the width itself was taken over.
  expect(await widths()).toEqual(['600', '600']);
  // Both clips were changed in one step, and one undo gives both their widths back.
  await page.click('#undo');
  expect(await widths()).toEqual(before);

  // The selected one has the usual size already.
  await barOf('wide').click();
  await page.click('[data-group="basic"]');
  await page.click('[data-tab="place"]');
  await page.fill('#scale', '2');
  await page.press('#scale', 'Enter');
  // At this point the wide clip has twice its size and the tall one is as it was. The reset has to
  // look at both, and not stop because the number on show needs no change.
  await barOf('tall').click({ modifiers: ['Shift'] });
  await page.click('#resetPlacement');
  expect(await widths()).toEqual(before);
});

/** What people type into fields, and what stands there afterwards. */
const typedNumbers: [clip: string, tab: string, field: string, typed: string, kept: string][] = [
  ['text', 'place', 'scale', '12', '0.5'],
  ['text', 'place', 'x', '50000', '40'],
  ['text', 'place', 'scale', '1,5', '1.5'],
  ['text', 'place', 'mediaRotation', '3607', '0'],
  ['text', 'place', 'frameNumber', '200', '90'],
  ['text', 'text', 'textRangeSize', '300', '48'],
  ['text', 'text', 'textLetterSpacing', '2,5', '2.5'],
  ['long', 'text', 'textRangeSize', '240', '48'],
  ['shape', 'shape', 'shapeWidth', '5000', '200'],
  ['shape', 'place', 'mediaWidth', '28137', '576'],
];

function openGraphics(): Promise<Page> {
  // The clips share the range from 0 to 3 s, which is 90 frames, so a frame of 200 ends up as 90.
  // The x of 40 and the scale of 0.5 are unusual enough to be recognised when a refused number
  // gives way to them.
  const layers = [
    {
      id: 'text',
      text: { content: 'Words', background: '#000000' },
      placement: { x: 40, scale: 0.5, keepAspect: false },
    },
    { id: 'long', text: { content: 'Words '.repeat(20) } },
    { id: 'shape', shape: { type: 'rectangle' } },
  ].map((clip) => ({ ...clip, timing: { start: 0, end: 3 } }));
  return editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify({ layers, output: { start: 0, end: 3 } }))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
}

test('a number outside its limits leaves what was there, but the frame becomes the last one; a comma is a point', async () => {
  const page = await openGraphics();
  const kept: typeof typedNumbers = [];
  // The rows run on one page, so a later row starts from what an earlier one left: the scale stays
  // at 0.5 when 12 is refused and becomes 1.5 afterwards.
  for (const [clip, tab, field, typed] of typedNumbers) {
    await page.click(`.timeline-bar[data-layer-id="${clip}"]`);
    await page.click('[data-group="basic"]');
    await page.click(`[data-tab="${tab}"]`);
    await page.focus(`#${field}`);
    await page.keyboard.press('ControlOrMeta+A');
    await page.keyboard.type(typed);
    await page.keyboard.press('Enter');
    kept.push([clip, tab, field, typed, await page.inputValue(`#${field}`)]);
  }
  // Comparing the collected rows at once lets a failure show each field that differs, and not just
  // the first.
  expect(kept).toEqual(typedNumbers);
  expect(await page.textContent('#shapeError')).toBe('도형 설정 오류');

  // After the number that stands there already the keys are the editor's again.
  await page.focus('#frameNumber');
  await page.keyboard.press('ControlOrMeta+A');
  await page.keyboard.type('90');
  await page.keyboard.press('Enter');
  // If the field still held the keys, copy and paste would work on its text. A fourth bar shows
  // that the clip was copied instead, and the frame has to remain 90.
  await page.keyboard.press('ControlOrMeta+C');
  await page.keyboard.press('ControlOrMeta+V');
  await expect.poll(() => page.locator('.timeline-bar').count()).toBe(4);
  expect(await page.inputValue('#frameNumber')).toBe('90');
});

test('Escape gives up what is typed or slid, and leaves no undo step', async () => {
  const page = await openGraphics();
  const fields: [clip: string, group: string, tab: string, field: string][] = [
    ['text', 'basic', 'place', 'frameNumber'],
    ['text', 'basic', 'place', 'x'],
    ['text', 'basic', 'place', 'mediaWidth'],
    ['text', 'basic', 'text', 'textRangeSize'],
    ['shape', 'basic', 'shape', 'shapeWidth'],
    ['shape', 'adjust', 'timing', 'layerDuration'],
  ];
  for (const [clip, group, tab, field] of fields) {
    await page.click(`.timeline-bar[data-layer-id="${clip}"]`);
    await page.click(`[data-group="${group}"]`);
    await page.click(`[data-tab="${tab}"]`);
    // The value is read anew for each row, as it is what Escape has to bring back after the typed
    // 2.
    const before = await page.inputValue(`#${field}`);
    await page.focus(`#${field}`);
    await page.keyboard.press('ControlOrMeta+A');
    await page.keyboard.type('2');
    await page.keyboard.press('Escape');
    await expect.poll(() => page.inputValue(`#${field}`), { message: field }).toBe(before);
  }
  const sliders: [clip: string, tab: string, slider: string, field: string][] = [
    ['text', 'text', 'textBackgroundOpacityRange', 'textBackgroundOpacity'],
    ['shape', 'place', 'scaleRange', 'scale'],
  ];
  for (const [clip, tab, slider, field] of sliders) {
    await page.click(`.timeline-bar[data-layer-id="${clip}"]`);
    await page.click('[data-group="basic"]');
    await page.click(`[data-tab="${tab}"]`);
    // A slider inside a closed section has no box to press on, so the section is opened first.
    // Sliders outside of one are left as they are.
    await page.$eval(`#${slider}`, (input) => input.closest('details')?.setAttribute('open', ''));
    await page.locator(`#${slider}`).scrollIntoViewIfNeeded();
    const before = await page.inputValue(`#${field}`);
    const { x, y, width, height } = (await page.locator(`#${slider}`).boundingBox())!;
    // Takes a share of the slider's width, from 0 at its left end to 1 at its right.
    const slide = (share: number) => page.mouse.move(x + width * share, y + height / 2);
    await slide(0.2);
    await page.mouse.down();
    await slide(0.5);
    await expect.poll(() => page.inputValue(`#${field}`)).not.toBe(before);
    await page.keyboard.press('Escape');
    // The button is still down after Escape. Moving on and letting go must not take up the
    // abandoned drag again, or the field would follow to 80 percent.
    await slide(0.8);
    await page.mouse.up();
    await expect.poll(() => page.inputValue(`#${field}`)).toBe(before);
  }
  // Six fields and two sliders were given up by now, and none of them may have left a step.
  expect(await page.isDisabled('#undo')).toBe(true);
  // The next Escape is the editor's.
  await page.keyboard.press('Escape');
  await expect.poll(() => page.locator('.timeline-bar.selected-clip').count()).toBe(0);
});

test('an effect is added from its card, edited, and removed with the Delete key', async () => {
  const page = await openWithCat();
  await page.click('[data-asset-tab="effects"]');
  await page.click('.effect-card[data-preset="zoom"]');
  expect(await status(page)).toContain('스케일 효과를');
  expect(await page.textContent('#effectTitle')).toBe('스케일');
  expect(await page.textContent('#effectRange')).toBe('좌옹이 · 2.00~3.00초');

  // Entering the number takes the playhead to frame 89, the last one inside a range that begins at
  // 60 and ends before 90.
  await page.fill('#zoomTo', '180');
  await page.keyboard.press('Enter');
  // The stage shows the end that is being edited.
  expect(await page.inputValue('#frameNumber')).toBe('89');
  expect(await page.textContent('#zoomHint')).toContain('100%에서 180%로');
  // Enter has left the focus in the field, so these keys still go there. The 1500 is refused and
  // 180 stays.
  await page.keyboard.press('ControlOrMeta+A');
  await page.keyboard.type('1500');
  await page.keyboard.press('Enter');
  expect(await page.inputValue('#zoomTo')).toBe('180');
  await page.click('#zoomCurve [data-value="easeOut"]');
  expect(await page.getAttribute('#zoomCurve [data-value="easeOut"]', 'aria-pressed')).toBe('true');
  // Undo takes back the choice of the curve alone, as that was the last step.
  await page.click('#undo');
  await expect.poll(() => page.getAttribute('#zoomCurve [data-value="smooth"]', 'aria-pressed')).toBe('true');

  await page.click('#effectBackToClip');
  await page.click('[data-group="anim"]');
  // The locator looks the list up each time it is used, so it also serves after the deletion.
  const effects = page.locator('.clip-effect b');
  expect(await effects.allTextContents()).toEqual(['트랜지션 인', '플로트', '스케일']);
  await effects.last().click();
  // With the effect open, Delete takes the effect and not the clip, whose own panel can still be
  // opened below.
  await page.keyboard.press('Delete');
  await page.click('#effectBackToClip');
  await page.click('[data-group="anim"]');
  expect(await effects.allTextContents()).toEqual(['트랜지션 인', '플로트']);
});

test('a range is typed in frames, and the tab and the unit outlast the visit', async () => {
  const page = await openWithCat();
  await page.click('[data-group="adjust"]');
  await page.selectOption('[data-panel="timing"] .range-unit', 'frames');
  expect(await page.inputValue('#layerDuration')).toBe('120');
  // The field is emptied and then typed into key by key, so that the clip passes through a length
  // of 9 frames before it gets 90.
  await page.fill('#layerDuration', '');
  await page.keyboard.type('90');
  await page.keyboard.press('Enter');
  expect(await page.textContent('#layerEndHint')).toContain('3.00초(90프레임)에 끝납니다');
  await page.fill('#layerStart', '');
  // An empty start is no error: it becomes 0 and the status says that the value was adjusted. The
  // next valid entry clears that message.
  await page.keyboard.press('Tab');
  expect(await status(page)).toContain('가능한 범위로 맞췄습니다');
  expect(await page.inputValue('#layerStart')).toBe('0');
  await page.fill('#layerDuration', '91');
  await page.keyboard.press('Enter');
  expect(await status(page)).toBe('');

  await page.click('[data-group="anim"]');
  // On the way to 90 frames the clip lasted nine, which has cost it no effects.
  expect(await page.locator('.clip-effect b').allTextContents()).toEqual(['트랜지션 인', '플로트']);
  // The sample project begins anew, so the typed lengths are gone. What has to last is the open
  // group, whose effects show without a click, and the unit: the length reads 120 frames and not 4
  // seconds.
  await page.reload();
  await page.fill('#frameNumber', '60');
  await page.click('[data-layer-id="demo-cat"].placement');
  expect(await page.isVisible('#clipEffects')).toBe(true);
  await page.click('[data-group="adjust"]');
  expect(await page.inputValue('#layerDuration')).toBe('120');
});

test('a film is trimmed, sped up and panned as it is typed and dragged, in one undo step each', async () => {
  films.ffmpeg(...testPicture('30', 8), ...testTone(8), '-pix_fmt', 'yuv420p', 'film.mp4');
  const film = {
    ...{ id: 'film', name: 'Film', timing: { start: 0, end: 8 } },
    src: `data:video/mp4;base64,${Buffer.from(films.read('film.mp4')).toString('base64')}`,
    video: { duration: 8, start: 0, end: 8, speed: 1, loop: false, muted: false, volume: 1, hasAudio: true },
  };
  // Eight seconds of film at twice the speed fill four seconds, from 10 to 14.
  const faster = { timing: { start: 10, end: 14 }, video: { ...film.video, speed: 2 } };
  const layers = [{ ...film, id: 'faster', ...faster }, film];
  // The 600 frames are 20 s and leave room for the film at half speed, which takes 16 s.
  const project = { version: 2, durationInFrames: 600, layers, selectedLayerId: 'film' };
  const page = await editor.open();
  const buffer = Buffer.from(JSON.stringify(project));
  await page.setInputFiles('#load', { name: 'film.json', mimeType: 'application/json', buffer });
  await expect.poll(() => status(page)).toBe('film.json을(를) 열었습니다.');
  await page.click('[data-layer-id="film"].placement');
  await page.click('[data-group="basic"]');
  await page.click('[data-tab="video"]');

  await page.click('#videoSpeed');
  await page.keyboard.press('ControlOrMeta+A');
  // The text passes through 0 and "0." before it is a usable speed, and no error may be left from
  // those once it reads 0.5.
  await page.keyboard.type('0.5');
  expect(await status(page)).not.toContain('오류');
  expect(await page.textContent('#videoTrimInfo')).toContain('0.5× 재생 시 16.00초');
  await page.keyboard.press('Enter');
  await page.click('#videoSpeed');
  await page.keyboard.press('ControlOrMeta+A');
  await page.keyboard.type('20');
  await page.keyboard.press('Enter');
  expect([await status(page), await page.inputValue('#videoSpeed')]).toEqual(['영상 재생 설정 오류', '0.5']);
  await page.selectOption('#videoSpeedPreset', '2');

  // The stage shows the edge that is trimmed.
  await page.locator('#videoTrimEnd').fill('4');
  // Four seconds of film at twice the speed last 2 s, or 60 frames. Counted from 0, the last of
  // them is 59.
  expect(await page.inputValue('#frameNumber')).toBe('59');
  await page.locator('#videoPan').fill('0.5');
  // A double click puts the slider back to its middle, and counts as a step of its own.
  await page.locator('#videoPan').dblclick();
  expect(await page.inputValue('#videoPan')).toBe('0');
  await page.uncheck('#videoAudio');

  const values = () =>
    page.evaluate(() =>
      ['videoSpeed', 'videoEnd', 'videoPan'].map(
        (id) => document.querySelector<HTMLInputElement>(`#${id}`)!.value,
      ),
    );
  expect(await values()).toEqual(['2', '4', '0']);
  // Four steps came after the choice of double speed: the trim, the pan, its reset and the sound.
  // Two more undos take back that choice and the 0.5, while the refused 20 left no step.
  for (let step = 0; step < 4; step++) await page.click('#undo');
  expect(await values()).toEqual(['2', '8', '0']);
  for (let step = 0; step < 2; step++) await page.click('#undo');
  expect(await values()).toEqual(['1', '8', '0']);

  // Escape takes back what is typed, or slid to.
  await page.click('#videoSpeed');
  await page.keyboard.type('3');
  await page.keyboard.press('Escape');
  await page.hover('#videoTrimEnd');
  await page.mouse.down();
  // The trim slider follows the pointer sideways while the button is down, so going to the other
  // slider is enough to drag it.
  await page.hover('#videoTrimStart');
  expect(await values()).not.toEqual(['1', '8', '0']);
  await page.keyboard.press('Escape');
  await page.mouse.up();
  expect(await values()).toEqual(['1', '8', '0']);
  // An edit would have ended what can be redone.
  expect(await page.isEnabled('#redo')).toBe(true);

  // Another film that is picked with it gets its own speed back, too.
  const barOf = (id: string) => page.locator(`.timeline-bar[data-layer-id="${id}"]`).first();
  await barOf('faster').click();
  expect(await values()).toEqual(['2', '8', '0']);
  await barOf('film').click({ modifiers: ['ControlOrMeta'] });
  // The film has its usual speed already, so the reset must not be skipped on its account: the
  // other one still goes from 2 to 1.
  await page.click('#videoReset');
  await barOf('faster').click();
  expect(await values()).toEqual(['1', '8', '0']);
  await barOf('film').click();

  // The film doesn't run on from the frame that is to be held while the length is typed.
  await page.click('#play');
  await page.click('#videoHold');
  // The button offers to play again, so holding the frame has stopped playback.
  expect(await page.getAttribute('#play', 'aria-label')).toBe('재생');
});

/** How far each choice in the inspector moves by being made, in pixels, where it does. */
function movedChoices(page: Page): Promise<[choice: string, distance: number][]> {
  return page.evaluate(async () => {
    const panel = document.querySelector('.panels')!;
    // Adding the scroll position gives the place within the panel's content. A shift is therefore
    // still found where scrolling makes up for it on the screen.
    const place = (element: Element) => element.getBoundingClientRect().top + panel.scrollTop;
    const moved: [string, number][] = [];
    async function choose(element: HTMLElement, name: string, change: () => void) {
      if (!element.checkVisibility()) return;
      const before = place(element);
      change();
      // Waits for two frames, so that what the change sets off has been laid out before the place
      // is measured again.
      for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
      const distance = Math.round(place(element) - before);
      // A choice that hides itself has an empty box and would seem to have jumped, so it is left
      // out, like shifts that round to zero.
      if (distance && element.checkVisibility()) moved.push([name, distance]);
    }
    for (const list of panel.querySelectorAll('select')) {
      for (const { value, hidden } of list.options) {
        if (hidden) continue;
        // Setting the value from a script fires no event, so the editor has to be told of the
        // change by hand.
        await choose(list, `${list.id} ${value}`, () => {
          list.value = value;
          list.dispatchEvent(new Event('change', { bubbles: true }));
        });
      }
    }
    // The buttons show other parts of the panel.
    for (const kind of ['.check', '.seg > button']) {
      for (const choice of panel.querySelectorAll<HTMLElement>(kind)) {
        await choose(choice, choice.textContent, () => choice.click());
      }
    }
    return moved;
  });
}

test('a choice stays under the pointer while what depends on it comes and goes', async () => {
  const page = await openWithCat();
  for (const preset of ['enter', 'frameZoom', 'blur', 'light:police']) {
    // The tab with the cards is not open here and a preset may have several cards, so the event is
    // sent straight to the first.
    await page.locator(`.effect-card[data-preset="${preset}"]`).first().dispatchEvent('click');
    await page.locator('#effectTitle').waitFor();
    expect(await movedChoices(page), preset).toEqual([]);
  }
});

test('a long panel stays where it was scrolled to while parts of it come and go', async () => {
  const page = await editor.open({
    address: `#json=${encodeURIComponent(JSON.stringify({ layers: [{ id: 'a', shape: { type: 'star' } }] }))}`,
    started: (opened) => says(opened, '프로젝트를 열었습니다'),
  });
  await page.click('.timeline-bar[data-layer-id="a"]');
  await page.click('[data-group="basic"]');
  await page.click('[data-tab="shape"]');
  await page.locator('summary', { hasText: '겹쳐 칠하기' }).locator('visible=true').press('Enter');
  const scroll = () => page.locator('.panels').evaluate((panel) => panel.scrollTop);
  const imageFill = page.locator('#shapeImageFillAdd');
  await imageFill.focus();
  const before = await scroll();
  // The panel has to be scrolled well down first, or staying in place would show nothing.
  expect(before).toBeGreaterThan(100);
  // Without a picture its reason appears above all else.
  await page.keyboard.press('Enter');
  await page.locator('#shapeError').waitFor();
  // The message pushes the rest down, so the panel may scroll further to make up for it, but not
  // back.
  expect(await scroll()).toBeGreaterThanOrEqual(before);

  // What has the focus stays in view below the rows that it adds.
  const fill = page.locator('#shapeFillAdd');
  await fill.focus();
  // Each press adds a row above the button and pushes it down, and the panel has to scroll along
  // to keep its lower edge in view.
  for (let row = 0; row < 3; row++) await page.keyboard.press('Enter');
  await expect.poll(() => page.locator('#shapeFills > .list-row').count()).toBe(3);
  const [button, panel] = await Promise.all([fill.boundingBox(), page.locator('.panels').boundingBox()]);
  expect(button!.y + button!.height).toBeLessThanOrEqual(panel!.y + panel!.height);

  await page.click('[data-tab="place"]');
  // The place is kept within a tab; another tab begins at its top.
  expect(await scroll()).toBe(0);
});
