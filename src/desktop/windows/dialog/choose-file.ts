/** The view of one folder in which a person chooses a file or folder. The main process shows the next one. */
import { icon, make } from './elements.ts';

export interface FolderView {
  title: string;
  /** The folder's. */
  path: string;
  /** That path led nowhere, and waits to be corrected. */
  isPathWrong: boolean;
  /** There is a folder above. */
  hasParent: boolean;
  folders: string[];
  files: string[];
  /** The proposed name of a file to save; null when something existing is chosen. */
  name: string | null;
  /** The folder itself is what is chosen. */
  choosesFolder: boolean;
  /** Why the last step failed. */
  problem: string;
  labels: Record<'choose' | 'cancel' | 'name' | 'path' | 'above' | 'newFolder' | 'create' | 'empty', string>;
}

/**
 * Where to go on, a folder to make, or what was chosen in the shown folder: "" is the folder itself. `name` is what the
 * field for it holds meanwhile.
 */
export type FileStep = ({ go: string } | { make: string } | { chosen: string }) & { name: string | null };

const ICONS = {
  above: 'M8 12.75v-9.5M4.25 7 8 3.25 11.75 7',
  newFolder:
    'M13.25 8V6.25a1 1 0 0 0-1-1h-4.2L6.45 3.5h-2.7a1 1 0 0 0-1 1v7a1 1 0 0 0 1 1H8M11.75 9.5v4M9.75 11.5h4',
  folder: 'M2.75 4.5a1 1 0 0 1 1-1h2.7l1.6 1.75h4.2a1 1 0 0 1 1 1v5.25a1 1 0 0 1-1 1h-8.5a1 1 0 0 1-1-1Z',
  file: 'M4.5 2.75h4.75l2.75 2.75v7a.75.75 0 0 1-.75.75H4.5a.75.75 0 0 1-.75-.75v-9a.75.75 0 0 1 .75-.75Z',
};

export function chooseFile(view: FolderView): Promise<FileStep | null> {
  return new Promise((resolve) => {
    const { title, labels, choosesFolder } = view;
    const isSave = view.name !== null;
    document.title = title;
    const name = textField(labels.name, view.name ?? '');
    const answer = (step: { go: string } | { make: string } | { chosen: string }) =>
      resolve({ ...step, name: isSave ? name.value.trim() : null });

    const path = textField(labels.path, view.path);
    onEnter(path, () => answer({ go: path.value.trim() }));
    const above = tool('above', labels.above, () => answer({ go: '..' }));
    above.disabled = !view.hasParent;
    const newFolder = tool('newFolder', labels.newFolder, askFolderName);

    /** Puts a line into the list for the name of a folder to make. */
    function askFolderName(): void {
      newFolder.disabled = true;
      const field = textField(labels.newFolder, labels.newFolder);
      const create = make('button', 'line', labels.create);
      const line = make('div', 'new-folder', icon(ICONS.folder), field, create);
      const finish = () => {
        if (field.value.trim()) answer({ make: field.value.trim() });
      };
      create.addEventListener('click', finish);
      onEnter(field, finish);
      line.addEventListener('keydown', (event) => {
        if (event.key !== 'Escape') return;
        event.stopPropagation();
        line.remove();
        newFolder.disabled = false;
        newFolder.focus();
      });
      list.prepend(line);
      field.select();
    }

    let chosen: string | null = choosesFolder ? '' : null;
    const choose = make('button', 'main', labels.choose);
    const updateChoose = () => {
      choose.disabled = isSave ? !name.value.trim() : chosen === null;
    };
    const finish = () => {
      if (!choose.disabled) answer({ chosen: isSave ? name.value.trim() : chosen! });
    };
    choose.addEventListener('click', finish);
    name.addEventListener('input', updateChoose);
    onEnter(name, finish);

    const entries = [
      ...view.folders.map((label) => {
        const line = entry('folder', label);
        line.addEventListener('click', () => answer({ go: `./${label}` }));
        return line;
      }),
      ...view.files.map((label) => {
        const line = entry('file', label);
        line.addEventListener('click', () => {
          chosen = label;
          name.value = label;
          for (const other of entries) other.ariaPressed = String(other === line);
          updateChoose();
        });
        line.addEventListener('dblclick', finish);
        onEnter(line, () => {
          line.click();
          finish();
        });
        return line;
      }),
    ];
    const list = make('section', '', ...entries);
    if (!entries.length) list.append(make('p', '', labels.empty));
    list.addEventListener('keydown', (event) => {
      if ((event.target as Element).localName === 'button') moveFocus(event, entries, () => above.click());
    });

    const cancel = make('button', 'line', labels.cancel);
    cancel.addEventListener('click', () => resolve(null));
    document.body.className = 'dialog files';
    document.body.replaceChildren(
      make('header', '', above, path, newFolder),
      make('output', '', view.problem),
      list,
      make('footer', '', ...(isSave ? [name] : []), cancel, choose),
    );
    updateChoose();
    if (view.isPathWrong) path.select();
    else if (isSave) {
      name.focus();
      // Whoever types another name keeps the ending.
      name.setSelectionRange(0, name.value.replace(/\.[^.]+$/, '').length);
    } else (entries[0] ?? path).focus();
  });
}

function textField(label: string, value: string): HTMLInputElement {
  const field = make('input');
  Object.assign(field, { type: 'text', value, ariaLabel: label, title: label, spellcheck: false });
  return field;
}

function tool(name: 'above' | 'newFolder', label: string, run: () => void): HTMLButtonElement {
  const button = make('button', 'square', icon(ICONS[name]));
  Object.assign(button, { title: label, ariaLabel: label });
  button.addEventListener('click', run);
  return button;
}

function entry(kind: 'folder' | 'file', label: string): HTMLButtonElement {
  return make('button', kind, icon(ICONS[kind]), make('span', '', label));
}

function onEnter(element: HTMLElement, run: () => void): void {
  element.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    run();
  });
}

/** Arrows walk through the list, letters jump to names that begin with them, and Backspace leads to the folder above. */
function moveFocus(event: KeyboardEvent, entries: readonly HTMLElement[], goUp: () => void): void {
  const { key, ctrlKey, metaKey, altKey } = event;
  if (ctrlKey || metaKey || altKey) return;
  const at = entries.indexOf(document.activeElement as HTMLElement);
  const steps: Record<string, number> = {
    ArrowDown: at + 1,
    ArrowUp: at - 1,
    Home: 0,
    End: entries.length - 1,
  };
  let next = entries[steps[key] ?? -1];
  if (key === 'Backspace') goUp();
  else if (key.length === 1 && key !== ' ') {
    const ring = [...entries.slice(at + 1), ...entries.slice(0, at + 1)];
    next = ring.find(({ textContent }) => textContent.toLowerCase().startsWith(key.toLowerCase()));
  } else if (!(key in steps)) return;
  event.preventDefault();
  next?.focus();
}
