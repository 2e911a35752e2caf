/** The start window: recent projects, new ones, and the way to all others. */
import '../windows.css';
import './launcher.css';
import { desktop, element, fillTexts, isCanceled, markPage } from '../desktop.ts';
import { installNewProject } from './new-project.ts';
import { showRecent } from './recent-list.ts';
import { type LauncherTexts, launcherTexts } from './texts.ts';

/**
 * Changes together with `texts` in the settings handler. The functions here read both at each
 * call, so drawing again is enough.
 */
let language = desktop.language();
let texts: LauncherTexts = launcherTexts[language];
const search = element<HTMLInputElement>('search');

/**
 * A failure that comes while the message is open replaces its text, and the dialog isn't opened
 * again.
 */
function report(error: unknown): void {
  if (isCanceled(error)) return;
  const dialog = element<HTMLDialogElement>('message');
  dialog.querySelector('p')!.textContent = (error as Error).message;
  if (!dialog.open) dialog.showModal();
}

function applyLanguage(): void {
  markPage(language);
  fillTexts(texts);
}

/**
 * Reads `state`, which is unset until the first answer of the main process, so the first call has
 * to come after `await ready`.
 */
function drawRecent(): void {
  showRecent({ projects: state.recent, search: search.value, language, texts, report });
}

/**
 * Leaves the area as it is when the status can't be had. A command that isn't installed gets a
 * button, which installs it and then runs this again.
 */
async function drawCli(): Promise<void> {
  const area = element('cli');
  const status = await desktop.cliStatus().catch(() => null);
  if (!status) return;
  const { installed, onPath } = status;
  const words = document.createElement('span');
  const standing = document.createElement('span');
  standing.textContent = installed ? (onPath ? texts.cliOn : texts.cliPath) : texts.cliOff;
  words.append(`${texts.cli} · `, standing);
  words.className = installed ? 'lit' : '';
  area.replaceChildren(words);
  area.hidden = false;
  if (installed) return;
  const install = document.createElement('button');
  install.type = 'button';
  install.textContent = texts.install;
  install.addEventListener('click', () => desktop.installCli().then(drawCli, report));
  area.append(install);
}

applyLanguage();
let state: Awaited<ReturnType<typeof desktop.state>>;
/**
 * The buttons below wait for this one promise, so an early press opens the sheet late instead of
 * failing. The sheet gets getters because all three variables are reassigned later.
 */
const ready = desktop.state().then((first) => {
  state = first;
  return installNewProject({ state: () => state, texts: () => texts, language: () => language });
});
// The window is seen before its state is there, and is pressed at once.
element('new').addEventListener('click', () => ready.then((sheet) => sheet.open('blank'), report));
element('templates').addEventListener('click', () => ready.then((sheet) => sheet.open('template'), report));
element('open').addEventListener('click', () => desktop.choose({}).catch(report));
element('import').addEventListener('click', () => desktop.choose({ archive: true }).catch(report));
element('settings').addEventListener('click', () => desktop.showSettings().catch(report));

const sheet = await ready;
drawRecent();
void drawCli();

async function refreshRecent(): Promise<void> {
  const shown = JSON.stringify(state.recent);
  // Replaced even when the list is the same, since the sheet reads its templates and folder from
  // here.
  state = await desktop.state();
  // A list that is drawn anew under a press loses that.
  if (JSON.stringify(state.recent) !== shown) drawRecent();
}
desktop.on('recent', refreshRecent);
// A disk with projects may have been plugged in meanwhile.
addEventListener('focus', refreshRecent);
desktop.on('settings', async ({ lang }) => {
  state = await desktop.state();
  if (lang !== language) {
    language = lang;
    texts = launcherTexts[lang];
    applyLanguage();
    drawRecent();
    void drawCli();
  }
  // Needed in the same language too: the folder that the sheet proposes comes from the settings.
  sheet.refresh();
});
// Typing filters the projects at hand and fetches nothing.
search.addEventListener('input', drawRecent);
