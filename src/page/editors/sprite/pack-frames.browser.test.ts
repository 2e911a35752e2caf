/** Frames that people choose become the cells of a sheet. */
import { expect, test } from 'vitest';
import { setLocale } from '#core/language/i18n.ts';
import { packFrames } from './pack-frames.ts';

// Packs small single-colour PNGs and checks the file name, the grid and single pixels of the
// resulting sheet, then checks that an oversized sheet is refused. The locale is fixed first
// because the refusal is matched by its Korean text.
setLocale('ko');

async function frame(name: string, color: string, width: number, height: number): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.fillStyle = color;
  context.fillRect(0, 0, width, height);
  return new File([await canvas.convertToBlob()], name, { type: 'image/png' });
}

test('frames are packed by their numbers, each in the middle of its cell', async () => {
  // Frame 10 comes first on purpose, to show that the order of choosing doesn't matter.
  const files = await Promise.all([
    frame('walk_0010.png', '#0000ff', 40, 20),
    frame('walk_0001.png', '#ff0000', 64, 48),
    frame('walk_0002.png', '#00ff00', 20, 40),
  ]);
  const { file, sprite } = await packFrames(files);
  expect([file.name, sprite]).toEqual(['walk-sprite.png', { columns: 2, rows: 2, count: 3 }]);
  const sheet = await createImageBitmap(file);
  expect([sheet.width, sheet.height]).toEqual([128, 96]);
  const context = new OffscreenCanvas(128, 96).getContext('2d')!;
  context.drawImage(sheet, 0, 0);
  const at = (x: number, y: number) => Array.from(context.getImageData(x, y, 1, 1).data);
  // Cells are 64 by 48. The green frame is 20 wide, so it starts at 64 + 22, and the pixel at 64 +
  // 21 is still transparent. The fourth cell stays empty.
  expect([at(1, 1), at(96, 24), at(64 + 21, 24), at(32, 72), at(96, 72)]).toEqual([
    [255, 0, 0, 255],
    [0, 255, 0, 255],
    [0, 0, 0, 0],
    [0, 0, 255, 255],
    [0, 0, 0, 0],
  ]);
});

test('a sheet that no browser could hold is refused before it is drawn', async () => {
  // Side by side the two need 8200 pixels, just over the limit of 8192.
  const files = await Promise.all([0, 1].map((index) => frame(`a${index}.png`, '#fff', 4100, 10)));
  await expect(packFrames(files)).rejects.toThrow('프레임이 너무 크거나 많습니다.');
});
