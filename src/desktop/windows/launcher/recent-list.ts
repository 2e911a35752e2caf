/** The list of recent projects. */
import type { ListedProject } from '#core/desktop/bridge.ts';
import type { LanguageCode } from '#core/language/locales.ts';
import { desktop, element } from '../desktop.ts';
import { type LauncherTexts, timeSince } from './texts.ts';

export interface RecentListOptions {
  projects: readonly ListedProject[];
  search: string;
  language: LanguageCode;
  texts: LauncherTexts;
  /** Shows why something failed. */
  report(error: unknown): void;
}

/**
 * Takes both kinds of slash and skips empty parts: `/films/Trip/` gives `Trip`. A path of slashes
 * alone comes back whole.
 */
const lastPart = (path: string) => path.split(/[/\\]/).filter(Boolean).at(-1) ?? path;

/**
 * Blanks around the search don't count, so a search of blanks alone matches every project.
 */
export function matches({ name = '', root }: ListedProject, search: string): boolean {
  const wanted = search.trim().toLowerCase();
  return name.toLowerCase().includes(wanted) || root.toLowerCase().includes(wanted);
}

export function showRecent(options: RecentListOptions): void {
  const { projects, search } = options;
  // Depends on the projects and not on the search: a search without a hit leaves an empty list and
  // no message.
  element('empty').hidden = projects.length > 0;
  element('recent').hidden = projects.length === 0;
  const list = element('recent');
  // Has to be read before the rows are replaced, which takes the focus from them. It is -1 when
  // the focus is elsewhere, and then nothing is focused below.
  const focused = Array.from(list.children).findIndex((line) => line.matches(':focus-within'));
  list.replaceChildren(
    ...projects.filter((project) => matches(project, search)).map((project) => row(project, options)),
  );
  if (focused < 0) return;
  // Whoever removes a project by keys goes on at the next one.
  const lines = list.querySelectorAll<HTMLElement>(':scope > li');
  // After a removal the same index holds the next project. If the last of three goes, min(2, 1)
  // gives the new last row. With no rows left the index is -1, and the button for a new project
  // gets the focus.
  (lines[Math.min(focused, lines.length - 1)] ?? element('new')).focus();
}

/**
 * A project that exists opens by a click or Enter on its row. A missing one has no such listeners,
 * and can only be located or taken off the list.
 */
function row(project: ListedProject, { texts, language, report }: RecentListOptions): HTMLElement {
  const { root, name, exists, thumbnail, openedAt = 0 } = project;
  const line = document.createElement('li');
  line.tabIndex = 0;
  line.title = root;
  line.classList.toggle('missing', !exists);

  const picture = document.createElement(thumbnail ? 'img' : 'span');
  picture.className = 'thumbnail';
  if (thumbnail) (picture as HTMLImageElement).src = thumbnail;

  const lines = document.createElement('div');
  const title = document.createElement('b');
  title.textContent = name || lastPart(root);
  const place = document.createElement('small');
  if (exists) {
    // The path is cut at its start, as a line that runs from right to left. What stands in it keeps its own order.
    const path = document.createElement('bdi');
    const words = document.createElement('span');
    words.dir = 'ltr';
    // A leading `/` or `~` has no direction of its own, so an invisible left-to-right mark goes
    // before it. `/Users/me/Films/Trip` is shown as `~/Films/Trip`, while the tooltip keeps the
    // full path.
    words.textContent = `\u200e${root.replace(/^\/Users\/[^/]+/, '~')}`;
    path.append(words);
    const time = document.createElement('span');
    time.textContent = ` · ${timeSince(Date.now() - openedAt, language)}`;
    place.append(path, time);
  } else place.textContent = texts.missing;
  lines.append(title, place);

  const actions = document.createElement('div');
  actions.className = 'actions';
  const action = (label: string, run: () => Promise<unknown>) => {
    const button = document.createElement('button');
    button.type = 'button';
    button.textContent = label;
    button.addEventListener('click', (event) => {
      // The row listens for clicks too, and would open the project as well.
      event.stopPropagation();
      run().catch(report);
    });
    actions.append(button);
    return button;
  };
  if (exists) {
    action(texts.reveal, () => desktop.reveal(root));
    const forget = action('×', () => desktop.forget(root));
    forget.className = 'square';
    forget.title = texts.forget;
    forget.ariaLabel = texts.forget;
    const open = () => desktop.open(root).catch(report);
    line.addEventListener('click', open);
    line.addEventListener('keydown', (event) => {
      // Enter on a button in the row bubbles up to here, and is left to that button.
      if (event.key === 'Enter' && event.target === line) void open();
    });
  } else {
    action(texts.locate, () => desktop.locate(root));
    action(texts.forget, () => desktop.forget(root));
  }
  line.append(picture, lines, actions);
  return line;
}
