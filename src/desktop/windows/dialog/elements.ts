/** Short ways to make elements. Texts stay texts, whatever they hold. */

export function make<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  className = '',
  ...content: (string | Node)[]
): HTMLElementTagNameMap[Name] {
  const made = document.createElement(name);
  made.className = className;
  // `append` makes text nodes of strings.
  made.append(...content);
  return made;
}

export function icon(path: string): SVGElement {
  // SVG elements need their namespace: `createElement` would make unknown HTML elements that draw
  // nothing.
  const picture = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  // Path data is given on a 16 by 16 grid, whatever size the picture gets.
  picture.setAttribute('viewBox', '0 0 16 16');
  picture.classList.add('icon');
  const line = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  line.setAttribute('d', path);
  picture.append(line);
  return picture;
}
