/** For the tools that take pictures: exports from an editor's page, and makes small films for the web of them. */
import { execFileSync } from 'node:child_process';

const LONGEST_EXPORT_MS = 1_200_000;

/** @param {string[]} options */
export const ffmpeg = (...options) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...options]);

/**
 * As a person does it. Files come as downloads where the page finds no `showSaveFilePicker`.
 * @param {import('playwright').Page} page @param {'mp4' | 'frame-png'} format @param {string} target
 */
export async function exportFile(page, format, target) {
  await page.click('#render');
  await page.check(`input[value=${format}]`);
  const download = page.waitForEvent('download', { timeout: LONGEST_EXPORT_MS });
  await page.click('#exportStart');
  if (format === 'mp4') await page.locator('#savedFile').click({ timeout: LONGEST_EXPORT_MS });
  await (await download).saveAs(target);
}

/**
 * Writes a silent film and its still picture, `<target>.mp4` and `<target>.jpg`.
 * @param {string} film @param {string} target
 * @param {{ size: string, quality: number, stillAt: number }} options `size` is WIDTH:HEIGHT, `stillAt` seconds
 */
export function writeForWeb(film, target, { size, quality, stillAt }) {
  const scale = ['-vf', `scale=${size}:flags=lanczos`];
  const codec = ['-c:v', 'libx264', '-preset', 'veryslow', '-crf', String(quality), '-pix_fmt', 'yuv420p'];
  ffmpeg('-i', film, '-an', ...scale, ...codec, '-movflags', '+faststart', `${target}.mp4`);
  ffmpeg('-ss', String(stillAt), '-i', film, '-frames:v', '1', ...scale, '-q:v', '3', `${target}.jpg`);
}
