/** Where letters stand in lines with scripts that are read from right to left. */
import { RIGHT_TO_LEFT } from '../../base/right-to-left.ts';

interface Letter {
  readonly text: string;
  x: number;
  readonly width: number;
  isLeftward?: boolean;
}

const isDigit = ({ text }: Letter) => /^\p{Nd}/u.test(text);
const isLeftward = (letter: Letter) => RIGHT_TO_LEFT.test(letter.text) && !isDigit(letter);
const isRightward = (letter: Letter) => /^\p{L}/u.test(letter.text) && !isLeftward(letter);

/** Whether a paragraph begins at its right end, as its first letter tells. */
export function isLeftwardParagraph(words: string): boolean {
  return RIGHT_TO_LEFT.test(/\p{L}/u.exec(words)?.[0] ?? '');
}

/** Letters of the other direction begin at the other end of their stretch, and numbers are read to the right everywhere. */
export function placeLeftward(line: readonly Letter[], isLeftwardLine: boolean): void {
  if (!isLeftwardLine && !line.some(isLeftward)) return;
  const turned = isLeftwardLine
    ? stretches(line, isRightward, isLeftward)
    : stretches(line, isLeftward, isRightward);
  const within = new Set(turned.flat());
  const leftward = line.filter((letter) => within.has(letter) !== isLeftwardLine);
  if (isLeftwardLine) mirror(line);
  for (const letters of [...turned, ...numbersIn(leftward)]) mirror(letters);
  for (const letter of leftward) letter.isLeftward = true;
}

/** Blanks and marks between the letters of a stretch belong to it, and so does a number after them. */
function stretches(
  line: readonly Letter[],
  belongs: (letter: Letter) => boolean,
  ends: (letter: Letter) => boolean,
): Letter[][] {
  const found: Letter[][] = [];
  let stretch: Letter[] | undefined;
  let between: Letter[] = [];
  for (const letter of line) {
    if (ends(letter)) stretch = undefined;
    else if (stretch && (belongs(letter) || isDigit(letter))) {
      stretch.push(...between, letter);
      between = [];
    } else if (stretch) between.push(letter);
    else if (belongs(letter)) {
      stretch = [letter];
      found.push(stretch);
      between = [];
    }
  }
  return found;
}

function numbersIn(letters: readonly Letter[]): Letter[][] {
  const numbers: Letter[][] = [];
  for (const [at, letter] of letters.entries()) {
    const last = numbers.at(-1);
    const goesOn = last !== undefined && last.at(-1) === letters[at - 1];
    const next = letters[at + 1];
    if (isDigit(letter)) {
      if (goesOn) last.push(letter);
      else numbers.push([letter]);
    } else if (goesOn && /^[.,:/]$/.test(letter.text) && next && isDigit(next)) last.push(letter);
  }
  return numbers;
}

function mirror(letters: readonly Letter[]): void {
  if (!letters.length) return;
  const left = Math.min(...letters.map(({ x }) => x));
  const right = Math.max(...letters.map(({ x, width }) => x + width));
  for (const letter of letters) letter.x = left + right - letter.x - letter.width;
}
