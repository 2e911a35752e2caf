/** The styles of the home and download pages: the editor's grounds, texts and sizes, and the brand's colour as accent. */
import { systemThemeStyles } from '#page/kit/theme-colors.ts';
import download from '../download/download.css?raw';
import home from '../home/home.css?raw';
import frame from './frame.css?raw';

/** A page carries its styles, without what only their authors read. */
export function compactStyles(...sheets: readonly string[]): string {
  return sheets
    .join('\n')
    .replace(/\/\*[\s\S]*?\*\//g, '')
    .replace(/\s*\n\s*/g, '\n');
}

export const siteStyles = compactStyles(systemThemeStyles(), frame, home, download);
