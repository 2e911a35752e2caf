/**
 * Questions of the main process where the system has no dialogs of its own. It calls `ask` and `chooseFile`, and takes
 * what they settle with as the person's answer. Closing the window is no answer.
 */
import '../windows.css';
import './dialog.css';
import { desktop, markPage } from '../desktop.ts';
import { icon, make } from './elements.ts';

export interface Message {
  kind: 'question' | 'warning' | 'error';
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  main: number;
}

export interface FolderView {
  title: string;
  folder: string;
  /** The folder above, if there is one. */
  above: string | null;
  folders: string[];
  files: string[];
  /** The proposed name of a file to save; null when something existing is chosen. */
  name: string | null;
  /** The folder itself is what is chosen. */
  choosesFolder: boolean;
  labels: { choose: string; cancel: string; name: string; above: string };
}

/** Where to go on, or what was chosen in the shown folder: "" is the folder itself. */
export type FileStep = { go: string } | { chosen: string } | null;

function ask({ kind, title, message, detail = '', buttons, main }: Message): Promise<number> {
  return new Promise((answer) => {
    document.title = title;
    const actions = buttons.map((label, index) => {
      const button = make('button', index === main ? 'main' : 'line', label);
      button.addEventListener('click', () => answer(index));
      return button;
    });
    document.body.className = `dialog ${kind}`;
    document.body.replaceChildren(
      make('main', '', make('h1', '', message), make('p', '', detail)),
      make('footer', '', ...actions),
    );
    actions[main]?.focus();
  });
}

function chooseFile(view: FolderView): Promise<FileStep> {
  return new Promise((answer) => {
    const { title, folder, above, folders, files, labels } = view;
    document.title = title;
    const field = make('input');
    field.type = 'text';
    field.value = view.name ?? '';
    field.ariaLabel = labels.name;
    let chosen: string | null = view.choosesFolder ? '' : null;

    const choose = make('button', 'main', labels.choose);
    const finish = () => {
      const name = view.name === null ? chosen : field.value.trim();
      if (name !== null && (name || view.choosesFolder)) answer({ chosen: name });
    };
    const up = make('button', 'square', icon('M8 12.75v-9.5M4.25 7 8 3.25 11.75 7'));
    up.title = labels.above;
    up.ariaLabel = labels.above;
    up.disabled = above === null;
    up.addEventListener('click', () => answer({ go: above! }));

    const entry = (name: string, isFolder: boolean) => {
      const line = make('button', isFolder ? 'folder' : '', name);
      line.prepend(
        icon(
          isFolder
            ? 'M2.75 4.5a1 1 0 0 1 1-1h2.7l1.6 1.75h4.2a1 1 0 0 1 1 1v5.25a1 1 0 0 1-1 1h-8.5a1 1 0 0 1-1-1Z'
            : 'M4.5 2.75h4.75l2.75 2.75v7a.75.75 0 0 1-.75.75H4.5a.75.75 0 0 1-.75-.75v-9a.75.75 0 0 1 .75-.75Z',
        ),
      );
      line.addEventListener('click', () => {
        if (isFolder) return answer({ go: name });
        chosen = name;
        field.value = name;
        for (const other of list.children) other.ariaPressed = String(other === line);
        choose.disabled = false;
      });
      line.addEventListener('dblclick', finish);
      return line;
    };
    const list = make(
      'section',
      '',
      ...folders.map((name) => entry(name, true)),
      ...files.map((name) => entry(name, false)),
    );

    choose.disabled = view.name === null && chosen === null;
    choose.addEventListener('click', finish);
    field.addEventListener('keydown', ({ key }) => {
      if (key === 'Enter') finish();
    });
    const cancel = make('button', 'line', labels.cancel);
    cancel.addEventListener('click', () => answer(null));
    document.body.className = 'dialog files';
    document.body.replaceChildren(
      make('header', '', up, make('bdi', '', folder)),
      list,
      make('footer', '', ...(view.name === null ? [] : [field]), cancel, choose),
    );
    if (view.name !== null) field.select();
  });
}

markPage(desktop.language());
addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') close();
});
Object.assign(globalThis, { ask, chooseFile });
