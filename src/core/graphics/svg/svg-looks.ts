/** How the elements of an SVG document look: by their attributes, the document's style sheets and their own `style`. */

import type { XmlElement } from '../../formats/xml.ts';
import { elementKind, listValues } from './svg-values.ts';

/** What an element itself says of its properties, without what it takes from those around it. */
export type ReadLook = (element: XmlElement) => (property: string) => string | undefined;

interface Declaration {
  readonly value: string;
  /** The place of its rule among all: of equal selectors the last one wins. */
  readonly order: number;
}

/** Selectors of one name: "*", "path", ".a", "#b". */
const SIMPLE_SELECTOR = /^(?:\*|[.#]?[\w-]+)$/;

export function createLookReader(root: XmlElement): ReadLook {
  // The sheets are read once, and the returned function serves each element from them. It has to
  // be made anew if the document's styles change.
  const rules = readStyleSheets(root);
  return (element) => {
    const { attributes } = element;
    const style = attributes.get('style');
    const own = style ? declarationsIn(style) : undefined;
    const classes = rules.size ? listValues(attributes.get('class') ?? '') : [];

    function ruled(property: string): string | undefined {
      const find = (selector: string) => rules.get(selector)?.get(property);
      let byClass: Declaration | undefined;
      // The order of names in `class` doesn't matter: the rule that stands later in the sheets
      // wins.
      for (const name of classes) {
        const found = find(`.${name}`);
        if (found && !(byClass && byClass.order > found.order)) byClass = found;
      }
      // An id beats a class, a class beats an element's name, and "*" comes last. This is settled
      // for each property by itself.
      return (find(`#${attributes.get('id')}`) ?? byClass ?? find(elementKind(element)) ?? find('*'))?.value;
    }
    return (property) => {
      // As in CSS, the element's own style comes first, then the sheets, and the plain attribute
      // last.
      const value =
        own?.get(property) ?? (rules.size ? ruled(property) : undefined) ?? attributes.get(property)?.trim();
      // Undefined lets the caller fall back on the value from the elements around.
      return value === 'inherit' ? undefined : value;
    };
  };
}

/** Every element of a document, each before those in it. */
export function* everyElement(root: XmlElement): Generator<XmlElement> {
  // A stack of its own instead of recursion, so deep nesting can't exhaust the call stack.
  // Children are pushed last to first, so the first is taken next.
  const waiting = [root];
  for (let element = waiting.pop(); element; element = waiting.pop()) {
    yield element;
    for (let index = element.children.length - 1; index >= 0; index -= 1) {
      waiting.push(element.children[index]!);
    }
  }
}

/**
 * From selector, with its "." or "#", to property to declaration.
 */
type Rules = ReadonlyMap<string, ReadonlyMap<string, Declaration>>;

function readStyleSheets(root: XmlElement): Rules {
  const rules = new Map<string, Map<string, Declaration>>();
  let order = 0;
  for (const element of everyElement(root)) {
    if (elementKind(element) !== 'style') continue;
    for (const rule of withoutComments(element.text).split('}')) {
      const start = rule.indexOf('{');
      order += 1;
      // Text without a brace gives an empty selector, which the test below turns away.
      for (const selector of rule.slice(0, Math.max(0, start)).split(',')) {
        const name = selector.trim();
        // Skips just this selector: in "g path, .a" the rule still counts for ".a".
        if (!SIMPLE_SELECTOR.test(name)) continue;
        const known = rules.get(name) ?? new Map<string, Declaration>();
        rules.set(name, known);
        for (const [property, value] of declarationsIn(rule.slice(start + 1))) {
          known.set(property, { value, order });
        }
      }
    }
  }
  return rules;
}

function withoutComments(sheet: string): string {
  const [first = '', ...others] = sheet.split('/*');
  const behind = others.map((part) => {
    const end = part.indexOf('*/');
    return end < 0 ? '' : part.slice(end + 2);
  });
  return [first, ...behind].join(' ');
}

function declarationsIn(text: string): Map<string, string> {
  const declarations = new Map<string, string>();
  for (const declaration of text.split(';')) {
    // Splits at the first colon, so a value may hold more of them.
    const colon = declaration.indexOf(':');
    const value = declaration
      .slice(colon + 1)
      .replace('!important', '')
      .trim();
    // A later declaration of the same property replaces the earlier one.
    if (colon > 0 && value) declarations.set(declaration.slice(0, colon).trim().toLowerCase(), value);
  }
  return declarations;
}
