import type { Page } from 'playwright';

export interface Point {
  x: number;
  y: number;
}

/** Drops files and folders of the disk, as a file manager does. */
export async function dropFiles(page: Page, { x, y }: Point, paths: readonly string[]): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  const data = { items: [], files: [...paths], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await browser.send('Input.dispatchDragEvent', { type, x, y, data });
  }
  await browser.detach();
}
