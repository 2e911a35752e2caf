/** How a text is painted, as a whole: its ready-made looks, its gradient, fills, outlines, shadows and relief. */
import type { TextRecord } from '#core/records/graphics.ts';
import type { Fields, Subject } from '../../kit/fields.ts';
import { bindPaintFields } from './paint-fields.ts';
import { bindPaintLists, bindShadowList } from './paint-lists.ts';
import { bindSurfaceFields } from './surface-fields.ts';
import { bindWordArt, type StyledTexts } from './word-art.ts';

export function bindTextAppearance(subject: Subject<TextRecord>, texts: StyledTexts): Fields {
  const showWordArt = bindWordArt(texts);
  const fields = [
    bindPaintFields(subject, 'text'),
    bindPaintLists(subject, 'text'),
    bindShadowList(subject),
    bindSurfaceFields(subject, 'text'),
  ];
  return {
    sync() {
      showWordArt();
      for (const { sync } of fields) sync();
    },
  };
}
