/**
 * Changes the language of a page that is open, as the desktop does: of the texts that its authors wrote, and of controls
 * that were built once. What the editor draws from its state it draws anew by itself; what people wrote stays.
 */
import { copyBlocksFor } from '#core/language/copy-blocks.ts';
import { htmlLang, locale, onLocaleChange } from '#core/language/i18n.ts';
import { defaultLocale } from '#core/language/locales.ts';
import { recognise, type Said, say } from '#core/language/recognise.ts';
import { isElement } from './elements.ts';
import { isView } from './view.ts';

const ATTRIBUTES = ['title', 'aria-label', 'placeholder', 'alt'] as const;
/** Numbers read the same everywhere. */
const NEUTRAL = /^[\s\d.,:;·%()\-+/×]*$/;

/** Something on the page that says a text which is known. It may leave the page and come back. */
interface Tracked {
  said: Said[];
  read(): string;
  write(text: string): void;
}

/** A paragraph that is translated as a whole, between its two comments. */
interface Block {
  start: Comment;
  end: Comment;
  key: string;
  korean: string;
}

const tracked: Tracked[] = [];
const blocks: Block[] = [];
/** What was looked at already, known or not: attributes by name, texts and blocks under an empty name. */
const seen = new WeakMap<Node, Set<string>>();

/** Comes before whatever else follows the language, and before anything that a project holds is on the page. */
export function installLiveLocale(): void {
  onLocaleChange((next, previous) => {
    trackDom(document.body);
    for (const block of blocks) showBlock(block, next);
    for (const { said, read, write } of tracked) {
      // What says something else by now has been changed by the editor.
      if (read() === say(said, previous)) write(say(said, next));
    }
    document.documentElement.lang = htmlLang();
  });
  document.documentElement.lang = htmlLang();
  trackDom(document.body);
}

/** Remembers the texts under a node, and shows them in the present language. */
export function trackDom<Root extends Element | DocumentFragment>(root: Root): Root {
  const found: Block[] = [];
  if (isElement(root)) trackAttributes(root);
  walk(root, found);
  blocks.push(...found);
  if (locale !== defaultLocale) for (const block of found) showBlock(block, locale);
  return root;
}

function walk(parent: Node, found: Block[]): void {
  for (const node of Array.from(parent.childNodes)) {
    // Drawn from the editor's state, with names in it that may be words of the page.
    if (isView(node)) continue;
    if (node.nodeType === Node.TEXT_NODE) trackText(node as Text);
    else if (node.nodeType === Node.COMMENT_NODE) {
      const block = blockAt(node as Comment);
      if (block) found.push(block);
    } else if (isElement(node)) visit(node, found);
  }
}

function visit(element: HTMLElement, found: Block[]): void {
  const { tagName } = element;
  // The name of a language is said in that language.
  if (tagName === 'SCRIPT' || tagName === 'STYLE' || element.dataset?.language) return;
  trackAttributes(element);
  if (tagName === 'TEMPLATE') trackDom((element as HTMLTemplateElement).content);
  else if (tagName !== 'TEXTAREA' && !isEditable(element)) walk(element, found);
}

function isEditable(element: HTMLElement): boolean {
  const value = element.getAttribute('contenteditable');
  return value !== null && value !== 'false';
}

/** Whether this is looked at for the first time. */
function isNew(node: Node, name = ''): boolean {
  let names = seen.get(node);
  if (!names) {
    names = new Set();
    seen.set(node, names);
  }
  if (names.has(name)) return false;
  names.add(name);
  return true;
}

function track(text: string, read: () => string, write: (text: string) => void): void {
  const said = recognise(text, locale);
  if (!said) return;
  tracked.push({ said, read, write });
  const now = say(said, locale);
  if (now !== text) write(now);
}

function trackText(node: Text): void {
  const text = node.data.trim();
  if (NEUTRAL.test(text) || !isNew(node)) return;
  const [before, after] = node.data.split(text, 2) as [string, string];
  track(
    text,
    () => node.data.trim(),
    (next) => {
      node.data = before + next + after;
    },
  );
}

function trackAttributes(element: Element): void {
  for (const name of ATTRIBUTES) {
    const value = element.getAttribute(name);
    if (!value || !isNew(element, name)) continue;
    track(
      value,
      () => element.getAttribute(name) ?? '',
      (next) => element.setAttribute(name, next),
    );
  }
}

/** The paragraph that begins here, as its authors wrote it: nothing in it has been translated yet. */
function blockAt(start: Comment): Block | null {
  if (!start.data.startsWith('copy:') || !isNew(start)) return null;
  const key = start.data.slice('copy:'.length);
  const paragraph = document.createElement('div');
  let node = start.nextSibling;
  for (; node && !isEnd(node); node = node.nextSibling) paragraph.append(node.cloneNode(true));
  if (!node || !copyBlocksFor(locale)?.has(key)) return null;
  return { start, end: node as Comment, key, korean: paragraph.innerHTML };
}

function isEnd(node: Node): boolean {
  return node.nodeType === Node.COMMENT_NODE && node.nodeValue === '/copy';
}

function showBlock({ start, end, key, korean }: Block, language: string): void {
  const translated = language === defaultLocale ? undefined : copyBlocksFor(language)?.get(key);
  while (start.nextSibling && start.nextSibling !== end) start.nextSibling.remove();
  const template = document.createElement('template');
  template.innerHTML = translated ?? korean;
  end.before(template.content);
}
