/** The application's menu, in the language of the run. */
import { t } from '#core/language/i18n.ts';
import type { HostWindow, Menu } from '../host/host.ts';

/**
 * `chooseProject` takes a null window, while `reload` needs a real one, so its menu item checks
 * first.
 */
export interface MenuActions {
  showLauncher(): void;
  chooseProject(window: HostWindow | null): void;
  showSettings(): void;
  quit(): void;
  reload(window: HostWindow): void;
}

/**
 * Labels are translated during this call, so another language needs a new menu. Several actions
 * are handed over bare as `run`, without their object: an implementation of `MenuActions` must not
 * rely on `this`.
 */
export function applicationMenu(actions: MenuActions): Menu[] {
  return [
    {
      label: t('파일'),
      items: [
        { label: t('시작 창'), key: { letter: 'n', shift: true }, run: actions.showLauncher },
        { label: t('프로젝트 열기…'), run: actions.chooseProject },
        null,
        { label: t('설정…'), key: { letter: ',' }, run: actions.showSettings },
        null,
        { label: t('종료'), key: { letter: 'q' }, run: actions.quit },
      ],
    },
    {
      label: t('보기'),
      items: [
        { label: t('새로고침'), key: { letter: 'r' }, run: (window) => window && actions.reload(window) },
        { label: t('개발자 도구'), run: (window) => window?.openDevTools() },
        null,
        { label: t('전체 화면'), run: (window) => window?.toggleFullscreen() },
      ],
    },
  ];
}
