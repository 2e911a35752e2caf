/**
 * Where the lines of typed words stand and end. A browser breaks lines by widths of its own, so two floats beside each line leave
 * it the place and the room that it has in the drawn text. They lie outside of the words, where input methods write too.
 */
import type { TextLine } from '#core/graphics/text/text-layout.ts';

const ALIGN_SHARE = { left: 0, center: 0.5, right: 1 };

/** What holds an element whose lines are placed. */
export function lineHolder(element: HTMLElement): HTMLElement {
  const holder = document.createElement('div');
  holder.className = 'inline-text-lines';
  holder.append(document.createElement('div'), element);
  return holder;
}

/**
 * The property by which a stretch of one style keeps clear of the one before it in its line: the canvas draws each where its
 * letters would begin without kerning.
 */
export function gapBefore(paragraph: number, piece: number): string {
  return `--gap-${paragraph}-${piece}`;
}

/** Hardly a picture has room for more. Those after them, of a text that is pasted whole, only cost time. */
const MOST_LINES = 250;

/** Places the lines of an element with a holder in a box of this width. */
export function placeLines(element: HTMLElement, all: readonly TextLine[], width: number): void {
  const lines = all.slice(0, MOST_LINES);
  const holder = element.parentElement!;
  const ruler = createRuler(element, lines);
  const rooms = lines.map((line, index) => {
    const shift = placePieces(holder, line, ruler);
    const [first, last, next] = [line.items[0], line.items.at(-1), lines[index + 1]?.items[0]];
    // The letters fit, and the next one doesn't.
    const spare = line.height / 4;
    if (!first || !last) return spare;
    const end = last.index + last.text.length;
    const taken = ruler.widthOf(first.index, end) + shift;
    return taken + (next?.index === end ? ruler.widthOf(end, end + next.text.length) / 2 : spare);
  });
  ruler.remove();
  const lefts = lines.map((line) => (width - line.width) * ALIGN_SHARE[line.align]);
  // Lines may reach out of the box.
  const reach = Math.max(0, ...lefts.flatMap((left, index) => [-left, left + rooms[index]! - width]));
  const whole = width + 2 * reach;
  const floats = lines.flatMap(({ height }, index) => {
    const left = reach + lefts[index]!;
    return [float('left', left, height), float('right', whole - left - rooms[index]!, height)];
  });
  holder.style.width = `${whole}px`;
  element.previousElementSibling!.replaceChildren(...floats);
}

function float(side: 'left' | 'right', width: number, height: number): HTMLElement {
  const box = document.createElement('i');
  Object.assign(box.style, { float: side, clear: side, width: `${width}px`, height: `${height}px` });
  return box;
}

/** Returns how much farther the last stretch of a line begins than the browser would begin it. */
function placePieces(holder: HTMLElement, { items }: TextLine, { pieces, widthOf }: Ruler): number {
  let shift = 0;
  for (const { from, gap } of pieces) {
    const first = items.find(({ index }) => index === from);
    if (!first) continue;
    const isPlaced = first !== items[0] && !items.some(({ isLeftward }) => isLeftward);
    const next = isPlaced ? first.x - widthOf(items[0]!.index, from) : shift;
    holder.style.setProperty(gap, `${next - shift}px`);
    shift = next;
  }
  return shift;
}

/** Measures the words that an element shows, by their UTF-16 offsets. */
interface Ruler {
  /** Stretches of one style. */
  readonly pieces: readonly { readonly from: number; readonly gap: string }[];
  widthOf(start: number, end: number): number;
  remove(): void;
}

function createRuler(element: HTMLElement, lines: readonly TextLine[]): Ruler {
  const page = element.ownerDocument;
  // In paragraphs of one line each, which nothing turns or scales.
  const copy = element.cloneNode(true) as HTMLElement;
  copy.lang = '';
  copy.classList.add('inline-text-ruler');
  page.body.append(copy);
  const range = page.createRange();
  const pieces: { from: number; gap: string }[] = [];
  const texts: { node: Node; from: number; length: number }[] = [];
  const starts = lines.flatMap(({ items }) => items[0]?.index ?? []);
  let from = 0;
  for (const [index, paragraph] of Array.from(copy.children).entries()) {
    const nodes = page.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT);
    while (nodes.nextNode()) {
      const node = nodes.currentNode as Text;
      const piece = Array.from(paragraph.children).findIndex(({ firstChild }) => firstChild === node);
      if (piece >= 0) pieces.push({ from, gap: gapBefore(index, piece) });
      // A browser looks through all of a node's letters to measure some.
      const end = starts.find((start) => start > from);
      if (end !== undefined && end < from + node.length) node.splitText(end - from);
      const { length } = node;
      texts.push({ node, from, length });
      from += length;
    }
    from += 1;
  }
  return {
    pieces,
    widthOf: (start, end) =>
      texts.reduce((sum, { node, from, length }) => {
        if (end <= from || from + length <= start) return sum;
        range.setStart(node, Math.max(0, start - from));
        range.setEnd(node, Math.min(length, end - from));
        return Array.from(range.getClientRects()).reduce((all, { width }) => all + width, sum);
      }, 0),
    remove: () => copy.remove(),
  };
}
