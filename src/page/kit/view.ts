/**
 * Parts of the page as plain records. `view` describes an element, `showIn` brings the page to match a description and
 * touches only what differs from the last one, so an element keeps its focus, its scroll position and what others put
 * into it. What a panel shows can so be worked out, and tested, without a page.
 */

export type ViewChild = View | string | null | undefined | false;

type Value = string | number | boolean | null | undefined;

/** Attributes by their names; `true` is an attribute without a value, and false leaves it out. */
export interface ViewProps {
  readonly class?: string;
  /** Custom properties too. */
  readonly style?: Readonly<Record<string, string>>;
  readonly [attribute: string]: Value | Readonly<Record<string, string>>;
}

export interface View {
  readonly tag: string;
  /** Tag and first class: an element never turns into one of another type. */
  readonly type: string;
  /** Tells an element from siblings of its type while they come, go and change places. */
  readonly key: string | undefined;
  readonly props: ViewProps;
  readonly children: readonly ViewChild[];
}

export function view(tag: string, props: ViewProps = {}, ...children: ViewChild[]): View {
  const { class: className = '' } = props;
  const end = className.indexOf(' ');
  const type = `${tag}.${end < 0 ? className : className.slice(0, end)}`;
  return { tag, type, key: undefined, props, children };
}

export function keyed(key: string, { tag, type, props, children }: View): View {
  return { tag, type, key, props, children };
}

/** An icon of the page's family: `iconView('eye')` shows `i-eye`. */
export function iconView(name: string, className = 'icon'): View {
  return view('svg', { class: className, 'aria-hidden': 'true' }, view('use', { href: `#i-${name}` }));
}

const SVG = 'http://www.w3.org/2000/svg';
const SVG_TAGS = new Set(['svg', 'use', 'path']);

/** What stands on the page for a description. */
interface Shown {
  view: View | string;
  readonly node: Element | Text;
  children: Shown[];
}

const shownIn = new WeakMap<Element, Shown[]>();
const made = new WeakSet<Node>();
let writes = 0;

/** Whether a node stands on the page for a description: whoever gave that writes its texts. */
export function isView(node: Node): boolean {
  return made.has(node);
}

/** Makes these the children of an element, beside those that others have put there. Tells whether anything changed. */
export function showIn(parent: Element, children: readonly ViewChild[]): boolean {
  const before = writes;
  shownIn.set(parent, showChildren(parent, shownIn.get(parent) ?? [], children));
  const changed = writes !== before;
  const gone = leaving;
  leaving = [];
  for (const node of gone) node.remove();
  return changed;
}

/** What goes does so last: a field that loses the focus thereby takes its value, and has everything shown again. */
let leaving: ChildNode[] = [];

function showChildren(parent: Element, before: Shown[], wanted: readonly ViewChild[]): Shown[] {
  const after: Shown[] = [];
  const find = createFinder(before);
  let last: Node | null = null;
  let furthest = -1;
  for (const child of wanted) {
    if (!child && child !== '') continue;
    const place = find(child);
    const old = before[place];
    const shown = old ?? create(child, parent.ownerDocument);
    if (old) update(old, child);
    else made.add(shown.node);
    // Those that come in their old order stay where they are.
    if (place < furthest || !old) {
      const next: Node | null = last ? last.nextSibling : (before[0]?.node ?? null);
      insert(parent, shown.node, next?.parentNode === parent ? next : null);
    }
    furthest = Math.max(furthest, place);
    // Somebody may show something else in its place for a while.
    if (shown.node.parentNode === parent) last = shown.node;
    after.push(shown);
  }
  if (before.length) {
    const kept = new Set(after);
    for (const old of before) {
      if (kept.has(old)) continue;
      writes++;
      leaving.push(old.node);
    }
  }
  return after;
}

/** Moving an element would cost what is inside it the focus, and a name that is being typed there its end. */
function insert(parent: Element, node: Element | Text, next: Node | null): void {
  writes++;
  const { activeElement } = parent.ownerDocument;
  const hadFocus = activeElement !== null && node.contains(activeElement);
  // Not every browser can do that.
  if (hadFocus && 'moveBefore' in parent) parent.moveBefore(node, next);
  else parent.insertBefore(node, next);
  if (hadFocus) (activeElement as HTMLElement).focus({ preventScroll: true });
}

/** Finds the place of the element that stood for a description the last time, −1 for a new one. */
function createFinder(before: readonly Shown[]): (child: View | string) => number {
  let next = 0;
  let places: Map<string, number> | null = null;
  const used = new Set<number>();
  const matches = (place: number, child: View | string) => {
    const old = before[place]!.view;
    if (typeof old === 'string' || typeof child === 'string') return typeof old === typeof child;
    return old.key === child.key && old.type === child.type;
  };
  return (child) => {
    let place = next;
    if (place >= before.length || used.has(place) || !matches(place, child)) {
      if (typeof child !== 'string' && child.key !== undefined) {
        places ??= new Map(
          before.flatMap(({ view: old }, index) =>
            typeof old !== 'string' && old.key !== undefined ? [[old.key, index]] : [],
          ),
        );
        place = places.get(child.key) ?? -1;
      } else {
        place = before.findIndex((_, index) => index >= next && !used.has(index) && matches(index, child));
      }
      if (place >= 0 && (used.has(place) || !matches(place, child))) place = -1;
    }
    if (place < 0) return -1;
    used.add(place);
    next = place + 1;
    return place;
  };
}

function create(child: View | string, page: Document): Shown {
  if (typeof child === 'string') return { view: child, node: page.createTextNode(child), children: [] };
  const { tag, props, children } = child;
  const node = SVG_TAGS.has(tag) ? page.createElementNS(SVG, tag) : page.createElement(tag);
  for (const name in props) {
    const value = props[name];
    if (typeof value === 'object' && value) writeStyle(node as HTMLElement, {}, value);
    else writeAttribute(node, name, value);
  }
  const shown: Shown = { view: child, node, children: [] };
  for (const inner of children) {
    if (!inner && inner !== '') continue;
    const made = create(inner, page);
    node.append(made.node);
    shown.children.push(made);
  }
  return shown;
}

function update(shown: Shown, next: View | string): void {
  const old = shown.view;
  // Whoever keeps a description for what didn't change saves the comparison.
  if (next === old) return;
  shown.view = next;
  if (typeof next === 'string' || typeof old === 'string') {
    writes++;
    (shown.node as Text).nodeValue = next as string;
    return;
  }
  const node = shown.node as HTMLElement;
  const { props } = next;
  for (const name in props) {
    const value = props[name];
    const before = old.props[name];
    if (typeof value === 'object' && value) writeStyle(node, old.props.style ?? {}, value);
    else if (value === before) continue;
    else if (name === 'class') writeClasses(node, String(before ?? ''), String(value ?? ''));
    else writeAttribute(node, name, value);
  }
  for (const name in old.props) {
    if (name in props) continue;
    if (name === 'style') writeStyle(node, old.props.style ?? {}, {});
    else if (name === 'class') writeClasses(node, old.props.class ?? '', '');
    else writeAttribute(node, name, undefined);
  }
  if (next.children.length || shown.children.length) {
    shown.children = showChildren(node, shown.children, next.children);
  }
}

function writeAttribute(node: Element, name: string, value: Value): void {
  writes++;
  if (value === undefined || value === null || value === false) node.removeAttribute(name);
  else node.setAttribute(name, value === true ? '' : String(value));
}

/** Classes that others have given the element stay. */
function writeClasses({ classList }: Element, before: string, after: string): void {
  writes++;
  const wanted = after.split(' ');
  for (const name of before.split(' ')) if (name && !wanted.includes(name)) classList.remove(name);
  for (const name of wanted) if (name) classList.add(name);
}

function writeStyle(
  { style }: HTMLElement,
  before: Readonly<Record<string, string>>,
  after: Readonly<Record<string, string>>,
): void {
  for (const name in after) {
    if (after[name] === before[name]) continue;
    writes++;
    style.setProperty(name, after[name]!);
  }
  for (const name in before) {
    if (name in after) continue;
    writes++;
    style.removeProperty(name);
  }
}

/** Sets a custom property unless it has the value: writing it would have the styles below worked out anew. */
export function writeVariable({ style }: HTMLElement, name: string, value: string): void {
  if (style.getPropertyValue(name) !== value) style.setProperty(name, value);
}
