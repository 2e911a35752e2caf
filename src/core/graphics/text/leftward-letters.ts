/** Where the letters of scripts that are read from right to left stand in a line. */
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

/** Each stretch of them begins at its right end. Blanks and numbers between them belong to it, and a number after them. */
export function placeLeftward(line: readonly Letter[]): void {
  let stretch: Letter[] = [];
  /** Blanks and marks, which belong to what stands on both sides of them. */
  let between: Letter[] = [];
  const end = () => {
    mirror(stretch);
    for (const number of numbersIn(stretch)) mirror(number);
    for (const letter of stretch) letter.isLeftward = true;
    stretch = [];
    between = [];
  };
  for (const letter of line) {
    if (isRightward(letter)) end();
    else if (isLeftward(letter) || (stretch.length && isDigit(letter))) {
      stretch.push(...between, letter);
      between = [];
    } else if (stretch.length) between.push(letter);
  }
  end();
}

/** They are read from left to right everywhere. */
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
  const left = Math.min(...letters.map(({ x }) => x));
  const right = Math.max(...letters.map(({ x, width }) => x + width));
  for (const letter of letters) letter.x = left + right - letter.x - letter.width;
}
