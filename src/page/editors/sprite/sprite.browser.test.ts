/** The exported frames show the cells that the panels name. */
import { beforeAll, expect, test } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { setLocale } from '#core/language/i18n.ts';
import type { Effect, EffectSegment } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { renderFrames } from '../../export/frame-renderer.ts';
import { showEffectPanels } from '../../inspector/effect/effect-panels.ts';
import { watchTyping } from '../../kit/typing.ts';
import { addEffectToClip } from '../../session/commands/add-effect.ts';
import { editors } from '../../session/editors.ts';
import { selectedSegment } from '../../session/live-clips.ts';
import { type Panels, panels } from '../../session/panels.ts';
import { session } from '../../session/session.ts';
import { blindStage, clip, layer, messages, openProject } from '../../session/testing.ts';
import { exportedPixels, painted } from '../testing.ts';
import { installSpriteEditor } from './install.ts';
import rangeOptions from './sprite-range-options.html?raw';
import section from './sprite-section.html?raw';

// The expected messages and option texts below are Korean.
setLocale('ko');
const COLOURS = ['red', 'lime', 'blue', 'white'] as const;
const CANVAS = { width: 128, height: 72 };
let installed: Panels;

const find = <E extends HTMLElement = HTMLInputElement>(id: string) => document.getElementById(id) as E;

/**
 * Sends both events, as typing a value and then leaving the field does, so it reaches fields that
 * listen to either. They bubble for the sake of listeners further up the page.
 */
function give(input: HTMLInputElement | HTMLSelectElement, value: string): void {
  input.value = value;
  input.dispatchEvent(new Event('input', { bubbles: true }));
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

beforeAll(() => {
  const tabs =
    '<nav class="tabs"><button class="tab" data-tab="transform" aria-selected="true"></button></nav>';
  document.body.innerHTML = tabs + section + rangeOptions;
  watchTyping();
  installSpriteEditor();
  // Does just what these tests need of an inspector: it refreshes the installed editors and shows
  // the sprite panel for the selected range. Without it, no panel would follow a change of the
  // project or the selection.
  panels.inspector = {
    sync() {
      for (const editor of editors()) editor.refresh?.();
      showEffectPanels(['sprite'], selectedSegment());
    },
    showTab() {},
    updateBulkInfo() {},
  } as unknown as Panels['inspector'];
  // Copied after the inspector is set, so that each openProject below gets that inspector together
  // with a stage that draws nothing the tests look at.
  installed = { ...panels, stage: blindStage() };
});

/** The colours in the middle of exported frames. */
async function shown(...frames: number[]): Promise<string[]> {
  const pictures = await renderFrames(session.state, frames);
  const bitmaps = await Promise.all(pictures.map((png) => createImageBitmap(png)));
  return bitmaps.map((bitmap) => {
    const context = new OffscreenCanvas(128, 72).getContext('2d')!;
    context.drawImage(bitmap, 0, 0);
    const [r, g] = context.getImageData(64, 36, 1, 1).data as unknown as [number, number];
    // One pixel is enough, since each cell is a flat colour. White is the one with both red and
    // green, and whatever has neither counts as blue.
    return r && g ? 'white' : r ? 'red' : g ? 'lime' : 'blue';
  });
}

test('a sheet plays all of its cells, and a range the action that was chosen for it', async () => {
  // 80 / 20 gives four square cells as soon as the sprite is switched on, one for each colour.
  const dimensions = { width: 80, height: 20 };
  const src = painted(dimensions, (context) => {
    for (const [index, colour] of COLOURS.entries()) {
      context.fillStyle = colour;
      context.fillRect(index * 20, 0, 20, 20);
    }
  });
  const picture = { src, dimensions };
  openProject([clip('a', 0, 10, picture)], CANVAS, installed);
  session.selectedId = 'a';
  panels.inspector!.sync();
  find('spriteOn').click();
  give(find('spriteFps'), '10');
  // At 10 cells a second each cell lasts three project frames. Frame 12 would be the fifth cell,
  // so the sheet starts over with red.
  expect(await shown(0, 3, 6, 9, 12)).toEqual([...COLOURS, 'red']);

  find('spriteActionAdd').click();
  const field = (name: string) => document.querySelector<HTMLInputElement>(`[data-field="0 ${name}"]`)!;
  give(field('name'), '뛰기');
  give(field('from'), '2');
  give(field('to'), '3');
  // The fields count cells from 1 and the record from 0: 2 and 3 are stored as 1 and 2.
  expect(layer('a').sprite!.actions).toMatchObject([{ name: '뛰기', from: 1, to: 2 }]);
  // An action can't end before it begins.
  give(field('to'), '1');
  expect([field('to').value, messages.at(-1)]).toEqual(['3', '스프라이트 동작 설정을 확인하세요.']);

  // The range begins at second 1, which is frame 30, and its action starts from its first cell
  // there.
  addEffectToClip(layer('a'), 'sprite', 1);
  const effect = () => (selectedSegment() as EffectSegment).effect;
  const choice = find<HTMLSelectElement>('spriteEffectAction');
  expect(Array.from(choice.options, ({ text }) => text)).toEqual(['모든 프레임', '뛰기 (2~3)']);
  give(choice, layer('a').sprite!.actions[0]!.id);
  give(find('spriteEffectFps'), '5');
  // At 5 cells a second a cell lasts six frames. The action has two cells, lime and blue, so frame
  // 42 is back at lime. Played once, it stays on blue instead.
  expect(await shown(30, 36, 42)).toEqual(['lime', 'blue', 'lime']);
  give(find('spriteEffectMode'), 'once');
  expect(await shown(30, 36, 42)).toEqual(['lime', 'blue', 'blue']);
  give(find('spriteEffectFps'), '0');
  // The refused 0 leaves the 5 that was there before. Emptying the field removes it, and the
  // placeholder then names the 10 of the sheet.
  expect([effect().spriteFps, messages.at(-1)]).toEqual([5, '초당 프레임은 1~60 사이로 입력하세요.']);
  give(find('spriteEffectFps'), '');
  expect([effect().spriteFps, find('spriteEffectFps').placeholder]).toEqual([undefined, '10']);

  // The action goes with its cells, and the range plays all that are left.
  give(find('spriteCount'), '2');
  // Two cells are left, 0 and 1, but the action reached to cell 2.
  expect([layer('a').sprite!.actions, choice.value]).toEqual([[], '']);
  // The second click switches the sprite off, and the clip has the size of its whole picture
  // again.
  find('spriteOn').click();
  expect(layer('a').dimensions).toEqual({ width: 80, height: 20 });
});

/**
 * One pin is dragged away and the other is locked in place, so the picture is bent and not just
 * moved.
 */
const pulled = { id: 'pulled', u: 0.7, v: 0.5, dx: 0.2, dy: 0.3, locked: false };
const held = { ...pulled, id: 'held', u: 0.2, locked: true };
const pinned: Effect = { ...presetEffect('pin'), pinMode: 'hold', pins: [held, pulled] };

test.each<[string, Partial<Layer>]>([
  ['a mask', { mask: { shape: 'ellipse', x: 0.1, y: 0.2, width: 0.5, height: 0.6, feather: 0.1 } }],
  ['pins', { effects: [{ id: 'pins', start: 0, end: 1, enabled: true, effect: pinned }] }],
])('%s holds the same of each cell as of a picture that is no sheet', async (_, looks) => {
  const drawing = (context: CanvasRenderingContext2D, left: number) => {
    for (let at = 0; at < 16; at++) {
      // Neighbouring tiles differ, which makes a shift or a wrong bend visible. The index runs 0,
      // 3, 1, 4, 2, and 4 has no colour in the list, so that tile is black.
      context.fillStyle = COLOURS[(at * 3) % 5] ?? 'black';
      context.fillRect(left + (at % 4) * 20, Math.floor(at / 4) * 15, 20, 15);
    }
  };
  const cell = { width: 80, height: 60 };
  const lastFrame = async (picture: Partial<Layer>) => {
    openProject([clip('a', 0, 1, { ...looks, ...picture, dimensions: cell })], CANVAS, installed);
    return (await exportedPixels(29)).data;
  };
  const alone = await lastFrame({ src: painted(cell, (context) => drawing(context, 0)) });
  // The drawing is in the second cell and the first is left empty. Frame 29 is at about 0.97
  // seconds, and 0.97 × 1.5 is about 1.45, so cell 1 is on. A mask or pin measured against the
  // whole sheet would land elsewhere.
  const sprite = await lastFrame({
    src: painted({ width: 160, height: 60 }, (context) => drawing(context, 80)),
    sprite: { columns: 2, rows: 1, count: 2, fps: 1.5, actions: [] },
  });
  // Edges may be smoothed a little differently, so a byte counts as changed from a difference of
  // more than 40, and fewer than one in a hundred may be.
  const changed = alone.filter((value, at) => Math.abs(value - sprite[at]!) > 40);
  expect(changed.length / alone.length).toBeLessThan(0.01);
});
