/**
 * Arabic letters that are drawn apart from their neighbours, as on a curve or in another colour, in the forms that they take beside
 * those.
 */

const JOINER = '\u200d';
/** At its end, browsers take a joiner for a part of what would come next, unless a mark keeps it in the Arabic. */
const KEPT_JOINER = `${JOINER}\u200f`;
/** Join no other letter. */
const ALONE = '\\u0621\\u0674\\u06e5\\u06e6\\u08ad';
/** Join the letter before them only. */
const LAST = [
  '\\u0622-\\u0625\\u0627\\u0629\\u062f-\\u0632\\u0648\\u0671-\\u0673\\u0675-\\u0677\\u0688-\\u0699\\u06c0',
  '\\u06c3-\\u06cb\\u06cd\\u06cf\\u06d2\\u06d3\\u06d5\\u06ee\\u06ef\\u0759-\\u075b\\u076b\\u076c\\u0771',
  '\\u0773\\u0774\\u0778\\u0779\\u08aa-\\u08ac\\u08ae\\u08b1\\u08b2\\u08b9',
].join('');
const letterBut = (others: string) => `(?![${others}])(?=\\p{L})[\\p{Script=Arabic}\\u0640]`;
const LEADS_ON = new RegExp(`${letterBut(ALONE + LAST)}\\p{M}*$`, 'u');
const FOLLOWS = new RegExp(`^${letterBut(ALONE)}`, 'u');
/** Two letters that are always written as one sign. */
const LAM = /\u0644\p{M}*$/u;
const ALEF = /^[\u0622\u0623\u0625\u0627]\p{M}*/u;
/** UTF-16 units that hold a letter with all of its marks. */
const NEAR = 8;

/** What to draw for some letters of a text, without an alef that belongs to the sign before them. */
export function joinedLetters(content: string, index: number, letters: string): string {
  const end = index + letters.length;
  const before = content.slice(Math.max(0, index - NEAR), index);
  const after = content.slice(end, end + NEAR);
  const [drawn = ''] = (LAM.test(before) && ALEF.exec(letters)) || [];
  const [alef = ''] = (LAM.test(letters) && ALEF.exec(after)) || [];
  const follows = !drawn && LEADS_ON.test(before) && FOLLOWS.test(letters);
  const leadsOn = !alef && LEADS_ON.test(letters) && FOLLOWS.test(after);
  const own = letters.slice(drawn.length);
  return `${follows ? JOINER : ''}${own}${alef}${leadsOn ? KEPT_JOINER : ''}`;
}
