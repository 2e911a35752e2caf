/** Whole looks for texts: the ready-made word art, and the person's own styles. */
import { clone, definedOnly } from '#core/base/clone.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { foldTextRuns, type StylePatch } from '#core/graphics/text/text-edit.ts';
import { USER_FONT } from '#core/graphics/text/text-fonts.ts';
import { COUNT_NUMBER } from '#core/graphics/text/text-reveal.ts';
import { STYLE_GROUPS, WORDART_PRESETS } from '#core/graphics/text/text-style.ts';
import type { TextRecord } from '#core/records/graphics.ts';
import { drawTextCanvas } from '../../draw/text-canvas.ts';
import type { PanelError } from '../../session/panel-error.ts';
import { session } from '../../session/session.ts';
import { bindLookGrid } from './look-grid.ts';
import { bindSavedStyles } from './saved-styles.ts';
import { uncrowded } from './uncrowded-warp.ts';

/** What of a text belongs to its style: neither its words nor its box and place. */
const STYLE_KEYS: readonly (keyof TextRecord)[] = [
  ...new Set(STYLE_GROUPS.flatMap(({ keys = [] }) => keys)),
  'letterSpacing',
  'lineHeight',
];

const SAMPLE = { content: 'Aa', fontSize: 36 };
/** A circle shows with a few letters more. */
const ROUND_SAMPLE = { content: 'VIMBREL', fontSize: 24 };
const SAMPLE_WIDTH = 480;

export interface StyledTexts {
  /** The text whose look the panel shows. */
  record(): TextRecord | null;
  /** Tells one selection from another. */
  target(): string;
  /** Restyles every selected text, given each as it is by then. */
  restyle(patch: (text: TextRecord) => StylePatch): Promise<void>;
  readonly error: PanelError;
}

/** Fonts of the person's own have another id in each project, where they are found by their names. */
type TextStyle = Partial<TextRecord> & { fontName?: string };

const ownFonts = () => session.state.fonts ?? [];

function styleOf(value: unknown): TextStyle {
  // What all letters or lines have of their own is what is seen of the text.
  const text = foldTextRuns({ content: SAMPLE.content, ...(value as object) });
  const style = Object.fromEntries(STYLE_KEYS.map((key) => [key, text[key]]));
  // Of the words, only the number that its counter stands for: other texts have others.
  const number = text.count && COUNT_NUMBER.exec(text.content)?.[0];
  const { fontName = ownFonts().find(({ id }) => id === text.fontFamily)?.name } = value as TextStyle;
  return definedOnly(clone({ ...style, align: text.paragraphAligns[0], content: number, fontName }));
}

/** Without a font of the person's own that the project lacks: a text keeps the one it has. */
function withUsableFont({ fontFamily = '', fontName, ...style }: TextStyle): Partial<TextRecord> {
  const fonts = ownFonts();
  const same = fonts.find(({ id }) => id === fontFamily) ?? fonts.find(({ name }) => name === fontName);
  const usable = USER_FONT.test(fontFamily) ? same?.id : fontFamily;
  return usable ? { ...style, fontFamily: usable } : style;
}

/** Returns what shows the word art when the panel first has a text. */
export function bindWordArt(texts: StyledTexts): () => void {
  bindSavedStyles({
    ...texts,
    prefix: 'wordArt',
    storageKey: 'vimbrel.wordart-styles',
    styleOf,
    // A style without a name tag or a counter takes them away.
    apply: (style) => texts.restyle(() => ({ label: null, count: null, ...withUsableFont(style) })),
  });
  return bindLookGrid(
    'wordArtPresets',
    WORDART_PRESETS,
    (canvas, { id, patch }) => {
      const sample = normalizeText({ ...(id === 'circle' ? ROUND_SAMPLE : SAMPLE), ...patch });
      drawTextCanvas(canvas, { ...sample, ...uncrowded(sample) }, SAMPLE_WIDTH);
    },
    ({ patch }) => {
      const restyled = (text: TextRecord) => ({
        ...patch,
        ...uncrowded(normalizeText({ ...text, ...patch })),
      });
      void texts.restyle(restyled).catch(texts.error.show);
    },
  );
}
