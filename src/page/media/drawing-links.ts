/** Pictures and fonts that a drawing has in other files. Browsers load none of them for a picture. */

const XLINK = 'http://www.w3.org/1999/xlink';
/** An address that leads out of the drawing. */
const ELSEWHERE = /^\s*(?!#|data:)\S/i;
const STYLE_LINK = /@import|url\(\s*["']?(?!["'#\s]|data:)/i;

/** The parts of a drawing that lie in other files. In the place of some, browsers show the sign of a broken picture. */
export function linkedParts(page: Document): Element[] {
  return Array.from(page.querySelectorAll('image, use, feImage')).filter((part) =>
    ELSEWHERE.test(part.getAttribute('href') ?? part.getAttributeNS(XLINK, 'href') ?? ''),
  );
}

/** Whether a file is a drawing of which something lies elsewhere. */
export async function lacksLinked(file: File): Promise<boolean> {
  if (!isDrawing(file)) return false;
  const page = new DOMParser().parseFromString(await file.text(), 'image/svg+xml');
  const styles = Array.from(page.querySelectorAll('style'), ({ textContent }) => textContent).join('\n');
  return STYLE_LINK.test(styles) || linkedParts(page).length > 0;
}

export const isDrawing = ({ type, name }: File): boolean => type === 'image/svg+xml' || /\.svg$/i.test(name);
