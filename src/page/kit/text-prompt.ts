/** Asks for one line of text. Each window has one prompt, made on its first use. */
import { t } from '#core/language/i18n.ts';
import { showDialog } from './windows/show-dialog.ts';

export interface TextQuestion {
  title: string;
  label?: string;
  value?: string;
  /** The text of the button that accepts. */
  ok?: string;
  /** What is wrong with the text, or nothing. May throw that instead. */
  validate?(text: string): string | undefined;
}

interface Prompt {
  dialog: HTMLDialogElement;
  form: HTMLFormElement;
  title: HTMLElement;
  label: HTMLElement;
  field: HTMLInputElement;
  problem: HTMLElement;
  cancel: HTMLButtonElement;
  ok: HTMLButtonElement;
  /** What was asked last. */
  question: AbortController;
}

const prompts = new WeakMap<Document, Prompt>();
const MAX_LENGTH = 300;

function createPrompt(page: Document): Prompt {
  const make = <Name extends keyof HTMLElementTagNameMap>(name: Name, className = '') => {
    const element = page.createElement(name);
    if (className) element.className = className;
    return element;
  };
  const dialog = make('dialog', 'text-prompt');
  const form = make('form');
  const title = make('h2');
  const row = make('label', 'field wide');
  const label = make('span');
  const field = make('input');
  Object.assign(field, { type: 'text', maxLength: MAX_LENGTH, autocomplete: 'off' });
  const problem = make('p', 'warning');
  problem.role = 'alert';
  const actions = make('div', 'dialog-actions');
  const cancel = make('button');
  cancel.type = 'button';
  const ok = make('button', 'main');
  row.append(label, field);
  actions.append(cancel, ok);
  form.append(title, row, problem, actions);
  dialog.append(form);
  page.body.append(dialog);
  return { dialog, form, title, label, field, problem, cancel, ok, question: new AbortController() };
}

/** The text as it was typed, or null when the question was cancelled. */
export function askText(
  { title, label = '', value = '', ok = t('확인'), validate }: TextQuestion,
  page: Document = document,
): Promise<string | null> {
  let prompt = prompts.get(page);
  if (!prompt) {
    prompt = createPrompt(page);
    prompts.set(page, prompt);
  }
  const { dialog, form, field, problem, cancel } = prompt;
  // A key for another command also works while one types: the text is for that alone.
  prompt.question.abort();
  const question = new AbortController();
  prompt.question = question;
  prompt.title.textContent = title;
  dialog.ariaLabel = title;
  prompt.label.textContent = label;
  field.ariaLabel = label || title;
  field.value = value;
  problem.textContent = '';
  cancel.textContent = t('취소');
  prompt.ok.textContent = ok;

  return new Promise((resolve) => {
    const { signal } = question;
    signal.addEventListener('abort', () => resolve(null));
    const finish = (text: string | null) => {
      resolve(text);
      question.abort();
      if (dialog.open) dialog.close();
    };
    form.addEventListener(
      'submit',
      (event) => {
        event.preventDefault();
        problem.textContent = problemOf(field.value, validate);
        if (problem.textContent) field.focus();
        else finish(field.value);
      },
      { signal },
    );
    cancel.addEventListener('click', () => finish(null), { signal });
    // The browser tells late that the question before was closed.
    dialog.addEventListener('close', () => dialog.open || finish(null), { signal });
    showDialog(dialog);
    // At once: what is typed next must neither miss the field nor be selected and typed over.
    field.focus();
    field.select();
  });
}

/** A typed number, in which a comma is a point as in every field of numbers; NaN for anything else. */
export const typedNumber = (text: string) => Number(text.trim().replace(',', '.') || Number.NaN);

/** Asks for another name. Null too when the old one stays: somebody else may have given it another one meanwhile. */
export async function askOtherName(
  question: TextQuestion & { value: string },
  page?: Document,
): Promise<string | null> {
  const name = await askText(question, page);
  return name === question.value ? null : name;
}

function problemOf(text: string, validate: TextQuestion['validate']): string {
  try {
    return validate?.(text) ?? '';
  } catch (error) {
    return error instanceof Error ? error.message : String(error);
  }
}
