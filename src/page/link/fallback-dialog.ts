/** Asks how to go on when the desktop could not make a file playable. */
import { t } from '#core/language/i18n.ts';

export type LocalFallback = 'retry' | 'browser' | 'cancel';

export function chooseLocalFallback({ message }: Error): Promise<LocalFallback> {
  return new Promise((resolve) => {
    const dialog = document.createElement('dialog');
    dialog.className = 'local-fallback';
    const text = document.createElement('p');
    text.textContent = t('로컬 처리를 완료하지 못했습니다. ') + message;
    const actions = document.createElement('div');
    actions.className = 'dialog-actions';
    const choices: [LocalFallback, string][] = [
      ['retry', t('로컬 처리 재시도')],
      ['browser', t('브라우저에서 변환')],
      ['cancel', t('취소')],
    ];
    for (const [choice, label] of choices) {
      const button = document.createElement('button');
      button.type = 'button';
      button.textContent = label;
      if (choice === 'retry') button.className = 'main';
      button.addEventListener('click', () => {
        resolve(choice);
        dialog.close();
      });
      actions.append(button);
    }
    dialog.append(text, actions);
    dialog.addEventListener('close', () => {
      resolve('cancel');
      dialog.remove();
    });
    document.body.append(dialog);
    dialog.showModal();
  });
}
