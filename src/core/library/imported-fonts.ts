/** Fonts that come as files, beside pictures, films and sounds. Texts find them only in the project's own list of fonts. */
import { isRecord } from '../base/checks.ts';
import { textStart } from '../base/text-start.ts';
import { mediaKindOf } from '../files/media-index.ts';
import type { Asset, ProjectFont } from '../records/project.ts';
import { stripExtension } from './asset-names.ts';

const LONGEST_NAME = 120;

export const isFontFile = (path: string): boolean => mediaKindOf(path) === 'font';

/** The font of a file. Its id is the `fontFamily` of texts. */
export function importedFont({ id, name, src }: Pick<Asset, 'id' | 'name' | 'src'>): ProjectFont {
  return { id: `userfont-${id}`, name: textStart(stripExtension(name).trim(), LONGEST_NAME) || id, src };
}

/** Gives the project those fonts that another program has listed in the library, where the editor opens only media. */
export function takeListedFonts(document: { assets?: unknown; fonts?: unknown }): void {
  const { assets, fonts = [] } = document;
  if (!Array.isArray(assets) || !Array.isArray(fonts)) return;
  const isFont = (asset: unknown): asset is Asset =>
    isRecord(asset) && typeof asset.src === 'string' && typeof asset.id === 'string' && isFontFile(asset.src);
  const listed = assets.filter(isFont);
  if (!listed.length) return;
  const known = new Set(fonts.map((font: unknown) => (isRecord(font) ? font.src : null)));
  const found = listed.filter(({ src }) => !known.has(src));
  document.assets = assets.filter((asset) => !isFont(asset));
  document.fonts = [
    ...fonts,
    ...found.map((asset) => importedFont({ ...asset, name: `${asset.name ?? ''}` })),
  ];
}
