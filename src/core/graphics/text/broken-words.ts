/** The words that the end of a line cuts in two. */
import type { TextLayout } from './text-layout.ts';

/** Scripts whose readers expect whole words. Korean, Japanese and Chinese lines may end after any character. */
const LETTER =
  /^[\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}\p{Script=Arabic}\p{Script=Hebrew}\p{Nd}]/u;

/** Each with a stroke where it breaks: "Frien/ds". */
export function brokenWords({ lines }: Pick<TextLayout, 'lines'>): string[] {
  return lines.slice(1).flatMap((line, index) => {
    const above = lines[index]!.items;
    const [first, last] = [line.items[0], above.at(-1)];
    // A line feed stands between the two, or a blank.
    if (!first || !last || last.index + last.text.length !== first.index) return [];
    const isLetter = ({ text }: { text: string }) => LETTER.test(text);
    if (!isLetter(first) || !isLetter(last)) return [];
    const head = above.slice(above.findLastIndex((item) => !isLetter(item)) + 1);
    const end = line.items.findIndex((item) => !isLetter(item));
    const tail = end < 0 ? line.items : line.items.slice(0, end);
    const word = (items: typeof head) => items.map(({ text }) => text).join('');
    return `${word(head)}/${word(tail)}`;
  });
}
