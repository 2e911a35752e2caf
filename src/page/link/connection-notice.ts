/** The top bar's word on the project service: nothing while all is well, else what is wrong and a way to try again. */
import { onLocaleChange, t } from '#core/language/i18n.ts';
import { control } from '../kit/elements.ts';

export type ConnectionPhase = 'idle' | 'connecting' | 'connected' | 'disconnected' | 'error';

export interface ConnectionNotice {
  update(phase: ConnectionPhase, about?: { detail?: string }): void;
}

export function bridgeConnectionNotice(anchor: Element): ConnectionNotice {
  const button = document.createElement('button');
  Object.assign(button, { type: 'button', id: 'bridgeConnection', className: 'text-btn', hidden: true });
  // The address still names the service, so the page opens the project through it again.
  button.addEventListener('click', () => location.reload());
  anchor.before(button);
  let phase: ConnectionPhase = 'idle';
  let detail = '';

  function show(): void {
    button.dataset.state = phase;
    button.hidden = phase !== 'disconnected' && phase !== 'error';
    button.textContent = `○ ${phase === 'error' ? t('프로젝트 연결 실패') : t('프로젝트 연결 끊김')}`;
    button.title = [detail, t('눌러서 다시 연결')].filter(Boolean).join(' · ');
  }
  show();
  onLocaleChange(show);
  return {
    update(next, about = {}) {
      phase = next;
      detail = about.detail ?? '';
      show();
    },
  };
}

let notice: ConnectionNotice | null = null;

export function installConnectionNotice(): void {
  notice = bridgeConnectionNotice(control('aiButton'));
}

export const showConnection: ConnectionNotice['update'] = (phase, about) => notice?.update(phase, about);
