/** Where the red letters of a text are seen on the stage, or in a picture of the canvas. */
import type { Page } from 'playwright';

export interface Ink {
  /** The centre of the letters and the edges around them, in canvas pixels. */
  center: [x: number, y: number];
  edges: [left: number, top: number, right: number, bottom: number];
}

/** Red on a light ground, with nothing else red around. */
export async function inkOnStage(page: Page): Promise<Ink> {
  const stage = page.locator('#stage');
  const picture = await stage.screenshot({ caret: 'hide' });
  const [canvas, around] = [await page.locator('.canvas-frame').boundingBox(), await stage.boundingBox()];
  const area = { x: canvas!.x - around!.x, y: canvas!.y - around!.y, width: canvas!.width };
  return inkIn(page, picture, area);
}

/** `area` is the canvas's place in the picture. */
export function inkIn(
  page: Page,
  picture: Buffer,
  area: { x: number; y: number; width?: number } = { x: 0, y: 0 },
): Promise<Ink> {
  return page.evaluate(
    async ({ picture, area }) => {
      const image = new Image();
      image.src = `data:image/png;base64,${picture}`;
      await image.decode();
      const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
      context.fillStyle = '#fff';
      context.fillRect(0, 0, image.width, image.height);
      context.drawImage(image, 0, 0);
      const { data } = context.getImageData(0, 0, image.width, image.height);
      const sum = { x: 0, y: 0, ink: 0 };
      const edges: [number, number, number, number] = [1e9, 1e9, -1e9, -1e9];
      for (let y = 0; y < image.height; y++) {
        for (let x = 0; x < image.width; x++) {
          const [red, green, blue] = data.subarray((y * image.width + x) * 4) as unknown as [
            number,
            number,
            number,
          ];
          const ink = red > 180 ? Math.max(0, red - Math.max(green, blue) - 20) / 235 : 0;
          sum.x += x * ink;
          sum.y += y * ink;
          sum.ink += ink;
          if (ink < 0.5) continue;
          edges[0] = Math.min(edges[0], x);
          edges[1] = Math.min(edges[1], y);
          edges[2] = Math.max(edges[2], x + 1);
          edges[3] = Math.max(edges[3], y + 1);
        }
      }
      const scale = 1280 / (area.width ?? 1280);
      const toCanvas = (value: number, from: number) => Math.round((value - from) * scale * 10) / 10;
      return {
        center: [toCanvas(sum.x / sum.ink, area.x), toCanvas(sum.y / sum.ink, area.y)] as [number, number],
        edges: edges.map((value, side) => toCanvas(value, side % 2 ? area.y : area.x)) as typeof edges,
      };
    },
    { picture: picture.toString('base64'), area },
  );
}
