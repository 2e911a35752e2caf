/** Arranges the top bar for a desktop window, whose title bar it is, and lets the project be renamed there. */
import { t } from '#core/language/i18n.ts';
import type { DesktopBridge } from '../kit/desktop.ts';
import { control, qs } from '../kit/elements.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';

/**
 * Limits what can be typed; a longer name that is already there is still shown whole.
 */
const MAX_NAME = 120;

/**
 * Without a bridge the page stays as it is. The bridge's methods are called only if present, so
 * one that lacks a method merely goes without that feature.
 */
export function installDesktopHeader(desktop: DesktopBridge | null): void {
  if (!desktop) return;
  const { body } = document;
  body.classList.add('desktop-editor');
  body.dataset.desktopOs = desktop.platform ?? '';
  arrange();
  renameOnClick(desktop);
  qs('.brand')!.addEventListener('click', (event) => {
    event.preventDefault();
    void desktop.showLauncher?.();
  });
  desktop.on?.('fullscreen', (full) => showFullscreen(full === true));
  followTheme(desktop);
}

/**
 * Appending moves the existing elements instead of copying them, so their listeners and ids stay
 * valid.
 */
function arrange(): void {
  // Menus and shortcuts go on pressing them where they can't be seen.
  control('menuSources').append(control('openHistory'), control('feedbackLink'));
  const project = document.createElement('div');
  project.className = 'desktop-project';
  project.append(control('projectName'), qs('.save-actions')!);
  qs('.menubar')!.after(project);
  qs('.top-actions')!.append(...['undo', 'redo', 'aiButton', 'render'].map((id) => control(id)));
  const line = control('status');
  line.classList.add('desktop-status');
  document.body.append(line);
}

function showFullscreen(full: boolean): void {
  document.body.classList.toggle('desktop-fullscreen', full);
}

/** The window's frame has the colours of the page. */
function followTheme(desktop: DesktopBridge): void {
  const system = matchMedia('(prefers-color-scheme: dark)');
  const root = document.documentElement;
  // A theme chosen on the page wins over the system's: "dark" stays dark on a light system, and
  // any value but "dark" or "light" follows the system. The answer also tells whether the window
  // is fullscreen, which sets the class before any event comes.
  const send = async () => {
    const { theme } = root.dataset;
    const shown = theme === 'dark' || theme === 'light' ? theme : system.matches ? 'dark' : 'light';
    try {
      const answer = await desktop.windowTheme?.(shown);
      if (answer) showFullscreen(answer.fullscreen);
    } catch {
      // The frame keeps its colours.
    }
  };
  void send();
  new MutationObserver(send).observe(root, { attributeFilter: ['data-theme'] });
  system.addEventListener('change', send);
}

function renameOnClick(desktop: DesktopBridge): void {
  const label = control('projectName');
  label.classList.add('renamable');
  label.tabIndex = 0;
  label.role = 'button';
  label.title = t('클릭해서 프로젝트 이름(파일 이름)을 바꿉니다');
  const start = () => {
    // A hidden label means that the field is already open.
    if (!label.hidden) askName(desktop, label);
  };
  label.addEventListener('click', start);
  label.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    // Otherwise the space could scroll the page or end up in the field that has just taken the
    // focus.
    event.preventDefault();
    start();
  });
}

function askName(desktop: DesktopBridge, label: HTMLElement): void {
  // The mark at the end isn't part of the name: "Trip •" is edited as "Trip".
  const before = label.textContent?.replace(/ •$/, '') ?? '';
  const field = document.createElement('input');
  Object.assign(field, {
    type: 'text',
    className: 'project-name-input',
    maxLength: MAX_NAME,
    value: before,
  });
  field.ariaLabel = t('프로젝트 이름');
  label.hidden = true;
  label.after(field);
  field.focus();
  field.select();

  // The hidden label doubles as the sign that editing goes on, so it has to be shown before the
  // field is removed. An empty or unchanged name sends no request.
  const finish = (isMeant: boolean) => {
    // Removing the field takes the focus from it, which would finish once more.
    if (!label.hidden) return;
    label.hidden = false;
    const name = field.value.trim();
    field.remove();
    if (isMeant && name && name !== before && name !== session.projectName) void rename(desktop, name);
  };
  field.addEventListener('keydown', (event) => {
    // Keeps typed letters from reaching shortcuts further up. While a syllable is being composed,
    // Enter only confirms it and must not end the editing.
    event.stopPropagation();
    if (event.isComposing) return;
    if (event.key === 'Enter') finish(true);
    if (event.key === 'Escape') finish(false);
  });
  // Clicking elsewhere accepts the name; Escape is the way to drop it.
  field.addEventListener('blur', () => finish(true));
}

async function rename(desktop: DesktopBridge, name: string): Promise<void> {
  try {
    await desktop.renameProject?.(name);
  } catch (error) {
    status(withoutChannel(messageForPeople(error)));
  }
}

/** The desktop's requests put their own name before the reason of a failure. */
function withoutChannel(message: string): string {
  // "Error invoking remote method 'x': Error: Name taken" becomes "Name taken"; a message without
  // that beginning stays as it is.
  return message.replace(/^Error invoking remote method '[^']*': (?:Error: )?/, '');
}
