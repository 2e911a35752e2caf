/**
 * Questions of the main process where the system has no dialogs of its own. It calls `ask` and `chooseFile`, and takes
 * what they settle with as the person's answer. Closing the window is no answer.
 */
import '../windows.css';
import './dialog.css';
import { desktop, markPage } from '../desktop.ts';
import { chooseFile } from './choose-file.ts';
import { make } from './elements.ts';

export interface Message {
  kind: 'question' | 'warning' | 'error';
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  main: number;
  cancel: number;
}

function ask({ kind, title, message, detail = '', buttons, main, cancel }: Message): Promise<number> {
  return new Promise((answer) => {
    const lookOf = (index: number) => {
      if (index === main) return 'main';
      return index === cancel ? '' : 'line';
    };
    const actions = buttons.map((label, index) => {
      const button = make('button', lookOf(index), label);
      button.addEventListener('click', () => answer(index));
      return button;
    });
    // As in the editor: the way back first, the main one last.
    const order = [...new Set([cancel, ...buttons.keys()])].filter((index) => index !== main).concat(main);
    const content = [
      make('main', '', make('h1', '', message), make('p', '', detail)),
      make('footer', '', ...order.map((index) => actions[index]!)),
    ];
    if (document.body.classList.contains('files')) {
      // About the file that is being chosen, which stays in sight.
      const sheet = make('dialog', '', ...content);
      sheet.addEventListener('cancel', () => answer(cancel));
      document.body.append(sheet);
      sheet.showModal();
    } else {
      document.title = title;
      document.body.className = 'dialog';
      document.body.dataset.kind = kind;
      document.body.replaceChildren(...content);
    }
    actions[main]?.focus();
  });
}

markPage(desktop.language());
addEventListener('keydown', ({ key }) => {
  if (key === 'Escape' && !document.querySelector('dialog[open]')) close();
});
Object.assign(globalThis, { ask, chooseFile });
