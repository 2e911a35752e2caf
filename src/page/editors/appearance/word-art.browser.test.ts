/*
 * Runs the word art panel in a real page, with a plain variable as the edited text, and checks
 * what looks and saved styles change in it. The first test presses a look, saves the result as a
 * style, and gives that style to another text under different lists of project fonts. Its steps
 * build on each other, as each one edits the text that the last one left. The other tests call the
 * limit on warps and the placing of gradient colours directly.
 */
import { expect, test, vi } from 'vitest';
import { normalizeText } from '#core/graphics/text/text.ts';
import { patchTextStyle } from '#core/graphics/text/text-edit.ts';
import { session } from '../../session/session.ts';
import { newStop } from './gradient-stops.ts';
import savedStyles from './saved-styles.html?raw';
import { flushStyles } from './saved-styles.ts';
import { uncrowded } from './uncrowded-warp.ts';
import { bindWordArt } from './word-art.ts';

test('looks and saved styles change how a text looks, not its words and box', async () => {
  // Styles left in the storage would show up in the list and could already have the name used
  // below.
  localStorage.clear();
  document.body.innerHTML = `<div id="wordArtPresets"></div>${savedStyles.replaceAll('%panel%', 'wordArt')}`;
  const box = { width: 300, height: 100 };
  let text = normalizeText({ content: '안녕', runs: [{ start: 0, end: 1, color: '#ff0000' }] });
  const refuse = vi.fn();
  const show = bindWordArt({
    record: () => text,
    target: () => text.content,
    // `patch` is a function of the current text, so the stub calls it with the text as it is at
    // that moment.
    restyle: async (patch) => {
      text = patchTextStyle(text, patch(text));
    },
    error: { show: refuse, clear() {} },
  });
  show();
  const press = (selector: string) => document.querySelector<HTMLElement>(selector)!.click();
  // An image that hasn't loaded has a natural width of 0, so only pictures that were really drawn
  // count.
  const drawn = () => Array.from(document.images).filter(({ naturalWidth }) => naturalWidth > 9);
  await vi.waitFor(() => expect(drawn()).toHaveLength(27), 30_000);

  press('[data-look="rainbow"]');
  expect(text).toMatchObject({ warp: 'wave', color: '#ff595e', runs: [] });
  expect(text.warpBend).toBeLessThan(25);

  const typed = { lineHeight: 2, box, fontFamily: 'userfont-elsewhere', paragraphAligns: ['left'] };
  text = normalizeText({ ...text, ...typed, runs: [{ start: 0, end: 2, color: '#00ff00' }] });
  session.state.fonts = [{ id: typed.fontFamily, name: 'Brand', src: '' }];
  document.querySelector<HTMLInputElement>('#wordArtStyleName')!.value = 'Mine';
  press('#wordArtSave');
  const list = document.querySelector<HTMLSelectElement>('#wordArtSaved')!;
  // Other pages save styles meanwhile.
  const place = () => Array.from(list.options, ({ text }) => text).indexOf('Mine');
  await vi.waitFor(() => expect(place()).toBeGreaterThan(0), 20_000);
  text = normalizeText({ content: 'other 5', label: {}, count: { to: 5 }, fontFamily: 'jua' });
  session.state.fonts = [];
  const apply = async () => {
    list.selectedIndex = place();
    // Setting `selectedIndex` from a script fires no event. Without this one the apply button
    // would stay disabled and the click would do nothing.
    list.dispatchEvent(new Event('change'));
    press('#wordArtSavedApply');
    // The click only starts the work; this waits until the style has been applied or has failed.
    await flushStyles();
  };
  await apply();
  // The font belongs to another project.
  expect(text).toMatchObject({
    ...{ content: 'other 5', warp: 'wave', lineHeight: 2, box: null, fontFamily: 'jua', align: 'left' },
    color: '#00ff00',
  });
  // The label and count of the second text go, as the style has neither, and no error was shown on
  // the way.
  expect([text.label, text.count, refuse.mock.calls]).toEqual([undefined, undefined, []]);
  // The same font name under another id: the style finds the font by its name, not by the id it
  // was saved with.
  session.state.fonts = [{ id: 'userfont-here', name: 'Brand', src: '' }];
  await apply();
  expect(text.fontFamily).toBe('userfont-here');
});

test('few letters take less of a warp, many take all of it, and it keeps its direction', () => {
  const bend = (content: string, more: object) =>
    uncrowded(normalizeText({ content, maxWidth: 0.95, ...more })).warpBend;
  const circle = { warp: 'circle', warpBend: 100 };
  const words = ['안녕', '안녕하세요', '빙글빙글 도는 동그란 글자'];
  const [short, longer, whole] = words.map((content) => bend(content, circle));
  expect(short).toBeLessThan(30);
  expect(longer).toBeGreaterThan(short!);
  expect(whole).toBe(100);
  // The limit works on the size of the bend and puts its sign back afterwards, so the opposite
  // direction gives exactly the negative.
  expect(bend('안녕', { ...circle, warpBend: -100 })).toBe(-short!);
  // Letters that are larger have no more room, and a single one has nothing to crowd.
  expect(bend('안녕', { ...circle, fontSize: 200 })).toBeCloseTo(short!, -1);
  expect(bend('안', circle)).toBe(100);
  expect(bend('안녕', { warp: 'slant', warpBend: 18 })).toBe(18);
});

test('a new colour of a gradient stands in the first of its largest gaps', () => {
  const stops = [newStop([])];
  for (let more = 0; more < 3; more++) {
    stops.push(newStop(stops));
    stops.sort((a, b) => a.offset - b.offset);
  }
  // The offsets come as 0.5, 0.25 and 0.75. Four gaps of 0.25 are then equal, and the middle of
  // the first, 0.125, is expected as 0.13.
  expect(stops.map(({ offset }) => offset)).toEqual([0.13, 0.25, 0.5, 0.75]);
});
