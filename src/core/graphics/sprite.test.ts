/*
 * Checks how a sheet's settings are completed and refused, and which cell shows at a given frame.
 * Most cases share one sheet of 4 by 2 cells with the action 'run' on cells 4 to 7, in a project
 * of 30 frames a second.
 */
import { describe, expect, it } from 'vitest';
import type { SpriteMode } from '../records/graphics.ts';
import { normalizeSprite, spriteFrameAt, spriteGrid, spriteWindow } from './sprite.ts';

const sheet = normalizeSprite({
  columns: 4,
  rows: 2,
  actions: [{ id: 'run', name: ' 달리기 ', from: 4, to: 7 }],
})!;

describe('a sprite sheet', () => {
  it('counts its cells and trims the names of its actions', () => {
    expect(sheet).toEqual({
      ...sheet,
      count: 8,
      fps: 12,
      actions: [{ id: 'run', name: '달리기', from: 4, to: 7 }],
    });
    expect(normalizeSprite(null)).toBeNull();
    expect(() => normalizeSprite({ columns: 4, rows: 2, count: 9 })).toThrow('스프라이트 설정을 확인하세요.');
    // With 8 cells the last index is 7, so an action that ends at 8 is refused.
    const actions = [{ id: 'a', name: 'a', from: 0, to: 8 }];
    expect(() => normalizeSprite({ ...sheet, actions })).toThrow('스프라이트 동작 설정을 확인하세요.');
  });

  it('loops from the clip’s appearance while nothing else plays', () => {
    // At 12 cells a second, frame 2 is step 0.8 and still shows cell 0, and frame 3 is step 1.2.
    // Frame 20 is step 8, which wraps to 0, and negative frames count as 0.
    const cells = [-3, 0, 2, 3, 4, 5, 20].map((local) => spriteFrameAt(sheet, [], local, 30));
    expect(cells).toEqual([0, 0, 0, 1, 1, 2, 0]);
  });

  it('plays an action, then holds its last cell', () => {
    const effect = { spriteAction: 'run', spriteFps: 30, spriteMode: 'once' as const };
    const cells = [0, 1, 3, 29].map((frame) =>
      spriteFrameAt(sheet, [{ running: frame < 29, frame, effect }], 0, 30),
    );
    expect(cells).toEqual([4, 5, 7, 7]);
  });

  // Three cells in pingpong repeat every 2 * 3 - 2 = 4 steps, so the end cells are not shown twice
  // in a row.
  it.each<[SpriteMode, number[]]>([
    ['loop', [0, 1, 2, 0, 1, 2, 0]],
    ['pingpong', [0, 1, 2, 1, 0, 1, 2]],
    ['once', [0, 1, 2, 2, 2, 2, 2]],
  ])('plays %s', (spriteMode, expected) => {
    const three = normalizeSprite({ columns: 3, rows: 1 })!;
    const effect = { spriteFps: 30, spriteMode };
    expect(
      expected.map((_, frame) => spriteFrameAt(three, [{ running: true, frame, effect }], frame, 30)),
    ).toEqual(expected);
  });

  it('lets the range play that began first, and the one hold that began last', () => {
    const at = (running: boolean, frame: number) => ({ running, frame, effect: { spriteFps: 30 } });
    // The finished moment is passed over and the first running one, at frame 2, decides.
    expect(spriteFrameAt(sheet, [at(false, 1), at(true, 2), at(true, 3)], 5, 30)).toBe(2);
    // Nothing runs, so the last moment holds cell 3; the sheet's own loop would show cell 4 at
    // frame 12.
    expect(spriteFrameAt(sheet, [at(false, 1), at(false, 3)], 12, 30)).toBe(3);
  });

  it('finds a cell’s window and a grid for loose frames', () => {
    // Cell 5 is column 1 of row 1, hence 1/4 and 1/2.
    expect(spriteWindow(sheet, 5)).toEqual([0.25, 0.5, 0.25, 0.5]);
    // An index past the end is held at the last cell, 7.
    expect(spriteWindow(sheet, 12)).toEqual(spriteWindow(sheet, 7));
    expect([1, 2, 5, 17].map(spriteGrid)).toEqual([
      { columns: 1, rows: 1 },
      { columns: 2, rows: 1 },
      { columns: 3, rows: 2 },
      { columns: 5, rows: 4 },
    ]);
  });
});
