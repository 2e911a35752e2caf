/**
 * Reads an XML document into its elements, with their attributes and texts.
 * Nothing outside the document is ever read, and entities can't make a small document grow large.
 */

import { createTokenReader, type TokenReader } from './token-reader.ts';

export interface XmlElement {
  /** As written, with its prefix. */
  name: string;
  attributes: ReadonlyMap<string, string>;
  /**
   * In document order, but their place among the text is lost: `<a>x<b/>y</a>` gives the text "xy"
   * and one child.
   */
  children: XmlElement[];
  /** Its own text, without that of the elements in it. */
  text: string;
}

const SPACE = '[ \\t\\r\\n]';
/**
 * Without the u flag this compares UTF-16 units. The upper range takes in surrogates, so letters
 * beyond the basic plane pass as two units.
 */
const NAME = '[:A-Z_a-z\\u00c0-\\uffff][-.0-9:A-Z_a-z\\u00b7-\\uffff]*';
/**
 * A sticky pattern matches only at its lastIndex and never searches ahead, so no unread character
 * can be skipped unnoticed.
 */
const sticky = (source: string) => new RegExp(source, 'y');

const DECLARATION = sticky(`<\\?xml${SPACE}[^?<]*\\?>`);
/**
 * The lookahead bars the target "xml" in any case, which is why a late declaration is refused,
 * while `<?xml-stylesheet ?>` still passes.
 */
const INSTRUCTION = sticky(`<\\?(?!(?:[xX][mM][lL])(?:${SPACE}|\\?))${NAME}(?=${SPACE}|\\?>)`);
const COMMENT = /<!--/y;
const CHARACTER_DATA = /<!\[CDATA\[/y;
const DOCUMENT_TYPE = sticky(`<!DOCTYPE${SPACE}`);
const START_TAG = sticky(`<(${NAME})`);
const ATTRIBUTE = sticky(`${SPACE}+(${NAME})${SPACE}*=${SPACE}*(?:"([^<"]*)"|'([^<']*)')`);
const START_TAG_END = sticky(`${SPACE}*(/?)>`);
const END_TAG = sticky(`</(${NAME})${SPACE}*>`);
const TEXT = /[^<]+/y;
/**
 * Takes only a quoted text right behind the name. Parameter entities and those with SYSTEM or
 * PUBLIC don't match and are skipped as other markup, so they stay undeclared.
 */
const ENTITY = sticky(`<!ENTITY${SPACE}+(${NAME})${SPACE}+(?:"([^"]*)"|'([^']*)')${SPACE}*>`);
const OTHER_MARKUP = /<![A-Z]+/y;
/**
 * A quoted string goes as one piece, so a bracket or ">" within it ends nothing.
 */
const DECLARED = /[^"'<>[\]]+|"[^"]*"|'[^']*'/y;
const CODE = '#(\\d+)|#x([0-9A-Fa-f]+)';
const CHARACTER = new RegExp(`&(?:${CODE});`, 'g');
/**
 * The part behind the ampersand is optional so that a bare one matches too and gets refused
 * instead of staying in the text.
 */
const REFERENCE = new RegExp(`&(?:(?:${CODE}|(${NAME}));)?`, 'g');
const NO_TEXT = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/;

/** What all references to a document's own entities may add to it, in characters. */
const MOST_EXPANDED = 1024 * 1024;

/**
 * Shared by the elements that have no attributes, so it must stay empty.
 */
const NO_ATTRIBUTES: ReadonlyMap<string, string> = new Map();

function demand(condition: boolean): asserts condition {
  if (!condition) throw new Error('Malformed XML');
}

/** Throws for a document that isn't well-formed. */
export function parseXml(text: string): XmlElement {
  // Covers the characters as written; those made by numeric references are checked in `character`.
  demand(!NO_TEXT.test(text));
  const reader = createTokenReader(text);
  const references = createReferences();
  // The elements not yet closed, innermost last.
  const open: XmlElement[] = [];
  let root: XmlElement | undefined;
  let hasType = false;
  reader.take(DECLARATION);
  while (!reader.atEnd()) {
    const content = reader.take(TEXT);
    if (content) {
      const [characters] = content;
      // Looks at the text before references are resolved: "]]&gt;" may stand in an element, and
      // outside the root even a reference to a space is refused.
      demand(open.length ? !characters.includes(']]>') : !/[^ \t\r\n]/.test(characters));
      const resolved = references.resolve(characters);
      if (open.length) open.at(-1)!.text += resolved;
      continue;
    }
    const start = reader.take(START_TAG);
    if (start) {
      const attributes = readAttributes(reader, references);
      const element = { name: start[1]!, attributes, children: [], text: '' };
      const parent = open.at(-1);
      demand(parent !== undefined || !root);
      parent?.children.push(element);
      root ??= element;
      const end = reader.take(START_TAG_END);
      demand(end !== null);
      // An element closed by "/>" has no end tag to come, so it must not wait on the stack.
      if (!end[1]) open.push(element);
      continue;
    }
    const end = reader.take(END_TAG);
    if (end) {
      // With nothing open, pop gives undefined, which equals no name, so a stray end tag fails as
      // well.
      demand(open.pop()?.name === end[1]);
    } else if (reader.take(DOCUMENT_TYPE)) {
      demand(!root && !hasType);
      hasType = true;
      readDocumentType(reader, references);
    } else if (reader.take(CHARACTER_DATA)) {
      const characters = reader.takeUntil(']]>');
      demand(open.length > 0 && characters !== null);
      // Added as it is: an ampersand in character data starts no reference.
      open.at(-1)!.text += characters;
    } else {
      demand(skipRemark(reader));
    }
  }
  demand(root !== undefined && !open.length);
  return root;
}

/** A comment or a processing instruction. */
function skipRemark(reader: TokenReader): boolean {
  // The first "--" must be the end, so a comment with a double hyphen inside is refused.
  if (reader.take(COMMENT)) return reader.takeUntil('--') !== null && reader.take(/>/y) !== null;
  return reader.take(INSTRUCTION) !== null && reader.takeUntil('?>') !== null;
}

function readAttributes(reader: TokenReader, references: References): ReadonlyMap<string, string> {
  let attributes: Map<string, string> | undefined;
  for (let match = reader.take(ATTRIBUTE); match; match = reader.take(ATTRIBUTE)) {
    const [, name, quoted, apostrophed] = match;
    attributes ??= new Map();
    demand(!attributes.has(name!));
    // Comes before the references are resolved, so a written line break turns into a space while
    // one given as "&#10;" survives.
    const written = (quoted ?? apostrophed)!.replace(/\r\n|[\t\r\n]/g, ' ');
    attributes.set(name!, references.resolve(written));
  }
  return attributes ?? NO_ATTRIBUTES;
}

/** Only the texts that a document declares for itself count; everything outside is passed over. */
function readDocumentType(reader: TokenReader, references: References): void {
  let isInside = false;
  for (;;) {
    // At the end of the text no pattern matches any more, and the demands below end the loop with
    // an error.
    if (reader.take(DECLARED)) continue;
    if (!isInside && reader.take(/>/y)) return;
    if (reader.take(isInside ? /\]/y : /\[/y)) {
      isInside = !isInside;
      continue;
    }
    demand(isInside);
    // Must be tried before the other markup, whose pattern also matches "<!ENTITY" and would drop
    // the declaration.
    const entity = reader.take(ENTITY);
    if (entity) references.declare(entity[1]!, (entity[2] ?? entity[3])!);
    else if (reader.take(OTHER_MARKUP)) skipDeclaration(reader);
    else demand(skipRemark(reader));
  }
}

function skipDeclaration(reader: TokenReader): void {
  while (!reader.take(/>/y)) demand(reader.take(DECLARED) !== null);
}

interface References {
  declare(name: string, text: string): void;
  /** The text with every reference replaced by what it stands for. */
  resolve(text: string): string;
}

function createReferences(): References {
  const entities = new Map([
    ['amp', '&'],
    ['lt', '<'],
    ['gt', '>'],
    ['quot', '"'],
    ['apos', "'"],
  ]);
  const own = new Set<string>();
  // Counts over the whole document, across all calls of `resolve`.
  let expanded = 0;

  function entity(name: string): string {
    const text = entities.get(name);
    demand(text !== undefined);
    // The five built-in ones leave here: the texts of amp and lt would fail the check below.
    if (!own.has(name)) return text;
    expanded += text.length;
    // An entity made of entities is how a few lines become gigabytes.
    demand(expanded <= MOST_EXPANDED && !/[&<]/.test(text));
    return text;
  }

  return {
    declare(name, text) {
      // The first declaration of a name holds, and the built-in names can't be redefined.
      if (entities.has(name)) return;
      // Numeric references are replaced now, named ones stay. A text with "&#60;" thus holds a "<"
      // and is refused, but only once it is used.
      entities.set(name, text.replace(CHARACTER, character));
      own.add(name);
    },
    resolve(text) {
      if (!text.includes('&')) return text;
      // What is put in isn't scanned again, so "&amp;lt;" gives "&lt;" and not "<".
      return text.replace(REFERENCE, (all, decimal?: string, hexadecimal?: string, name?: string) =>
        name ? entity(name) : character(all, decimal, hexadecimal),
      );
    },
  };
}

function character(_: string, decimal?: string, hexadecimal = ''): string {
  // For a bare ampersand both groups are missing: the empty string parses to NaN, which fails the
  // comparison below. That check must also precede `fromCodePoint`, which throws an error of its
  // own for larger codes.
  const code = decimal ? Number(decimal) : Number.parseInt(hexadecimal, 16);
  demand(code <= 0x10ffff);
  const text = String.fromCodePoint(code);
  demand(!NO_TEXT.test(text));
  return text;
}
