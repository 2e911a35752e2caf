/** Texts that are too long to be drawn, found without the fonts that only an editor has. */
import { canvasConfig } from '../clips/canvas.ts';
import { sameJson } from '../document/edit-history.ts';
import type { StoredProject } from '../files/package.ts';
import { normalizeTextCount } from '../graphics/text/text.ts';
import { isCutOff, layoutText, type MeasureText } from '../graphics/text/text-layout.ts';
import { countedText } from '../graphics/text/text-reveal.ts';
import type { TextRecord } from '../records/graphics.ts';
import type { Diagnostic } from '../records/project.ts';

/** Letters of these scripts fill squares. */
const WIDE = /[\p{Script=Hangul}\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u;
/** On average no font draws narrower characters than this, in font sizes: what it cuts off, every font does. */
const NARROWEST = { wide: 0.5, other: 0.3 };

const narrowest: MeasureText = (content, { fontSize }, letterSpacing) =>
  Math.max(0, fontSize * (WIDE.test(content) ? NARROWEST.wide : NARROWEST.other) + letterSpacing);

/** Those that the document before it could still draw, or lacks. Others may be changed: nobody could mend them else. */
export function oversizedTexts(before: StoredProject, after: StoredProject): Diagnostic[] {
  const earlier = new Map(before.layers?.map((clip) => [clip.id, clip.text]));
  const isTooLong = (text: TextRecord | undefined, { width }: StoredProject) =>
    text !== undefined && isCutOff(layoutText(text, canvasConfig({ width }).width, narrowest));
  return (after.layers ?? []).flatMap(({ id, text }, index) => {
    if (!isTooLong(text, after) || isTooLong(earlier.get(id), before)) return [];
    const message = 'The text is too large to be drawn: use fewer words, a smaller fontSize or several clips';
    const path = `layers.${index}.text`;
    return {
      ...{ code: 'VALIDATION_ERROR', path, field: 'text', layerId: id, message },
      ...{ value: null, allowed: { largestPicture: '4096 × 4096 pixels' } },
    };
  });
}

/** Counters that the patch wrote and whose number gets longer than the one in the text, which is all the room it has. */
export function shrinkingCounters(before: StoredProject, after: StoredProject): string[] {
  const earlier = new Map(before.layers?.map((clip) => [clip.id, clip.text]));
  return (after.layers ?? []).flatMap(({ id, text }) => {
    const content = text?.count && !sameJson(earlier.get(id), text) && longestCounted(text);
    if (!content || content.length <= text.content.length) return [];
    const mend = { op: 'set', clip: id, value: { text: { content } } };
    return `text of clip ${id} is drawn smaller as its number gets longer. Write the longest one: ${JSON.stringify(mend)}`;
  });
}

function longestCounted({ content, count: written }: TextRecord): string | null {
  try {
    const count = normalizeTextCount(written)!;
    const [first, last] = [count.from, count.to].map(
      (value) => countedText({ content, runs: [], count }, value).content,
    ) as [string, string];
    return first.length > last.length ? first : last;
  } catch {
    // What is wrong with it is told by the check of the whole document.
    return null;
  }
}
