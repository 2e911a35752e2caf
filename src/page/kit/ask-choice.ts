/** Asks the person to choose one of a few ways to go on. */
import { t } from '#core/language/i18n.ts';
import { showDialog } from './windows/show-dialog.ts';

export interface Choice<Value> {
  value: Value;
  label: string;
  /** Why it can't be chosen now. */
  disabled?: string | undefined;
}

export interface ChoiceQuestion<Value> {
  title?: string;
  text: string;
  /** What it is about, such as names from the project. */
  detail?: string;
  /** The first one is the main one. */
  choices: readonly Choice<Value>[];
}

/** Asks before something that can't be taken back, or that loses work. */
export async function askConsent(
  question: Omit<ChoiceQuestion<true>, 'choices'>,
  action: string,
  page?: Document,
): Promise<boolean> {
  return (await askChoice({ ...question, choices: [{ value: true, label: action }] }, page)) === true;
}

/** Null when the person cancels. The dialog opens in the window that shows `page`. */
export function askChoice<Value>(
  { title, text, detail, choices }: ChoiceQuestion<Value>,
  page: Document = document,
): Promise<Value | null> {
  const make = <Name extends keyof HTMLElementTagNameMap>(name: Name, content = '', className = '') => {
    const element = page.createElement(name);
    element.textContent = content;
    if (className) element.className = className;
    return element;
  };
  return new Promise((resolve) => {
    const dialog = make('dialog');
    dialog.ariaLabel = title ?? text;
    const actions = make('div', '', 'dialog-actions');
    const button = (label: string, value: Value | null, className = '') => {
      const element = make('button', label, className);
      element.type = 'button';
      element.addEventListener('click', () => {
        resolve(value);
        dialog.close();
      });
      actions.append(element);
      return element;
    };
    button(t('취소'), null);
    for (const [index, { value, label, disabled }] of choices.toReversed().entries()) {
      const isMain = index === choices.length - 1;
      const element = button(label, value, isMain ? 'main' : 'line');
      element.disabled = disabled !== undefined;
      element.autofocus = isMain;
      element.title = disabled ?? '';
    }
    if (title) dialog.append(make('h2', title));
    dialog.append(make('p', text));
    if (detail) dialog.append(make('p', detail, 'hint'));
    dialog.append(actions);
    dialog.addEventListener('close', () => {
      resolve(null);
      dialog.remove();
    });
    page.body.append(dialog);
    showDialog(dialog);
  });
}
