/** Where the person allows or denies what agents ask to delete. Nothing else in the application can allow it. */
import type { DeletionOutcome, DeletionRequest } from '#core/desktop/project-service.ts';
import { projectEqual } from '#core/document/project-merge.ts';
import { onLocaleChange, t } from '#core/language/i18n.ts';
import { enable } from '../kit/keep-focus.ts';
import { messageForPeople } from '../session/refusals.ts';

export interface DeletionPanelOptions {
  parent: HTMLElement;
  /**
   * Null or left out puts the panel at the end of `parent`.
   */
  before?: Element | null;
  /**
   * A rejection is shown in the panel as a message, and the request stays open for another try.
   */
  resolve(id: string, choice: 'allow' | 'deny'): Promise<DeletionOutcome>;
  /** The address of a picture of the asset. */
  preview?(request: DeletionRequest): string | null | undefined;
}

export interface DeletionPanel {
  element: HTMLElement;
  update(requests: readonly DeletionRequest[]): void;
  clear(): void;
}

/**
 * Puts the panel into `parent` at once, though hidden, since there is neither a request nor a
 * message yet. From then on `pending` and `message` are the whole state: update(), clear() and
 * decide() change them and call render().
 */
export function createAssetDeletionPanel(options: DeletionPanelOptions): DeletionPanel {
  const { parent, before = null, resolve, preview = () => null } = options;
  let pending: readonly DeletionRequest[] = [];
  // The last outcome or error. It keeps the panel visible after the last request has gone, until
  // clear() empties it or another decision replaces it.
  let message = '';
  const panel = document.createElement('section');
  panel.className = 'deletion-panel';
  parent.insertBefore(panel, before);

  // Builds all the contents anew, so the buttons of every row are replaced too. Call it only when
  // something has changed, or a button disappears under the pointer.
  function render(): void {
    panel.hidden = !pending.length && !message;
    panel.ariaLabel = t('에이전트 삭제 요청');
    const heading = text(
      'h3',
      pending.length ? t('에이전트 삭제 요청 {0}개', pending.length) : t('삭제 요청 처리 결과'),
    );
    const hint = pending.length ? [text('p', t('허용하기 전에는 에셋을 삭제하지 않습니다.'), 'hint')] : [];
    const result = text('p', message);
    result.role = 'status';
    result.hidden = !message;
    panel.replaceChildren(heading, ...hint, ...pending.map(row), result);
  }

  function row(request: DeletionRequest): HTMLElement {
    const { id, name } = request;
    const line = document.createElement('div');
    line.className = 'deletion-request';
    line.dataset.request = id;
    line.dataset.once = '';
    const words = document.createElement('div');
    words.append(text('strong', name), text('small', t('보관함에서 제거할 미사용 에셋')));
    const address = preview(request);
    if (address) {
      const image = document.createElement('img');
      // The empty alt marks the picture as decoration: the name stands beside it as text.
      Object.assign(image, { src: address, alt: '', width: 44, height: 44 });
      line.append(image);
    }
    const allow = text('button', t('허용'), 'line danger');
    allow.ariaLabel = t('{0} 삭제 허용', name);
    const deny = text('button', t('비허용'), 'line');
    deny.ariaLabel = t('{0} 삭제 비허용', name);
    for (const [button, choice] of [
      [allow, 'allow'],
      [deny, 'deny'],
    ] as const) {
      button.type = 'button';
      button.addEventListener('click', (event) => {
        // The decision is the person's own: no script may press this.
        if (event.isTrusted) void decide(id, choice, [allow, deny]);
      });
    }
    line.append(words, allow, deny);
    return line;
  }

  // Turns off both buttons of the row before asking, so that the opposite choice cannot follow
  // while the answer is awaited. Rows of other requests stay usable.
  async function decide(
    id: string,
    choice: 'allow' | 'deny',
    buttons: readonly HTMLButtonElement[],
  ): Promise<void> {
    // The pressed one keeps the focus: by keys, the same choice of the next request comes after it, not the other one.
    for (const button of buttons) enable(button, false);
    try {
      const { request } = await resolve(id, choice);
      message = outcomeText(request);
      // Removed here without waiting for the next update(). If that brings the same remaining
      // requests, it finds nothing to change.
      pending = pending.filter((other) => other.id !== id);
      render();
    } catch (error) {
      // `pending` is left alone, so the row is drawn again with fresh, enabled buttons.
      message = messageForPeople(error);
      render();
    }
  }

  render();
  onLocaleChange(render);
  return {
    element: panel,
    update(next) {
      // Decided requests are dropped before the comparison. With a and b waiting, a list of a, b
      // and a denied c changes nothing.
      const waiting = next.filter(({ status }) => status === 'pending');
      // Each decision asks again: the button that a person is about to press stays the same one.
      if (projectEqual(waiting, pending)) return;
      pending = waiting;
      render();
    },
    clear() {
      pending = [];
      message = '';
      render();
    },
  };
}

/**
 * Goes by the status in the reply, not by the button pressed: after allowing, the person may still
 * read that the request was cancelled. Every status besides approved and denied gets that last
 * text.
 */
function outcomeText({ status }: DeletionRequest): string {
  if (status === 'approved') return t('삭제를 허용했습니다.');
  if (status === 'denied') return t('삭제를 비허용했습니다. 에이전트가 CLI에서 확인할 수 있습니다.');
  return t('에셋이 변경되어 요청을 취소했습니다.');
}

function text<Name extends 'h3' | 'p' | 'strong' | 'small' | 'button'>(
  name: Name,
  content: string,
  className = '',
): HTMLElementTagNameMap[Name] {
  const element = document.createElement(name);
  // Set as text, so markup in an asset name is shown as it is written and not parsed.
  element.textContent = content;
  if (className) element.className = className;
  return element;
}
