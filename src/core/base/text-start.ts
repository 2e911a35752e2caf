/** The first UTF-16 units of a text, for names of limited length. Half an emoji would show as a broken character. */
export function textStart(text: string, length: number): string {
  return text.slice(0, length).replace(/[\ud800-\udbff]$/, '');
}
