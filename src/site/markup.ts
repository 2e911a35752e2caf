/** Markup as tagged templates: texts that are filled in are escaped, markup that is filled in stays. */

export class Markup {
  constructor(readonly text: string) {}
  toString(): string {
    return this.text;
  }
}

type Content = string | number | Markup | false | null | undefined | readonly Content[];

/** `&`, `"`, `<` and `>`; apostrophes stay, since our attributes stand in double quotes. */
export function escapeText(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;');
}

function render(content: Content): string {
  if (content === false || content === null || content === undefined) return '';
  if (content instanceof Markup) return content.text;
  return typeof content === 'object' ? content.map(render).join('') : escapeText(String(content));
}

export function html(pieces: TemplateStringsArray, ...contents: Content[]): Markup {
  return new Markup(pieces.reduce((text, piece, index) => text + render(contents[index - 1]) + piece));
}

/**
 * A script inside a page. The function travels as text: it may use nothing but the page's globals and what it is given.
 */
export function inlineScript<Given extends readonly unknown[]>(
  script: (...given: Given) => void,
  ...given: Given
): Markup {
  const values = given.map((value) => JSON.stringify(value).replaceAll('<', '\\u003c')).join(', ');
  return new Markup(`<script>(${script})(${values})</script>`);
}
