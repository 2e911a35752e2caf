/** The settings window. Every change is stored at once. */
import '../windows.css';
import './settings.css';
import type { DesktopSettings, ThemeChoice } from '#core/desktop/bridge.ts';
import { desktop, element, fillTexts, markPage, showPath } from '../desktop.ts';
import { filled, type SettingsTexts, settingsTexts, sizeText } from './texts.ts';

/**
 * Language and texts are replaced together by the listener at the end, so the functions read them
 * at each call and must not keep copies.
 */
let language = desktop.language();
let texts: SettingsTexts = settingsTexts[language];
const choice = (id: string) => element<HTMLSelectElement>(id);
const field = (id: string) => element<HTMLInputElement>(id);

function applyLanguage(): void {
  markPage(language);
  fillTexts(texts);
}

/** Shows a message, or asks when it names what is to be done. */
function tell(message: string, action?: string): Promise<boolean> {
  // One dialog serves for messages and questions. Without an action only the button that closes it
  // shows; with one, the promise gives true only when the dialog closes with 'yes'.
  const dialog = element<HTMLDialogElement>('message');
  dialog.querySelector('p')!.textContent = message;
  const [cancel, go] = dialog.querySelectorAll('button');
  cancel!.hidden = action === undefined;
  go!.textContent = action ?? texts.close;
  // A dialog keeps its returnValue from the last showing. Unless it is emptied here, an earlier
  // 'yes' would still count when this one is dismissed with Escape.
  dialog.returnValue = '';
  dialog.showModal();
  return new Promise((answer) => {
    dialog.addEventListener('close', () => answer(dialog.returnValue === 'yes'), { once: true });
  });
}

/** Does what the person asks for there, and says why when that fails. */
function on(id: string, event: 'change' | 'click', act: () => Promise<unknown>): void {
  element(id).addEventListener(event, () => act().catch((error: Error) => tell(error.message)));
}

function showLanguages({ langAuto, langNext }: DesktopSettings): void {
  const { languages, system } = desktop.languages();
  // Falls back to the bare code when the system's language is not in the list.
  const systemName = languages.find(({ code }) => code === system)?.name ?? system;
  choice('language').replaceChildren(
    new Option(`${texts.auto} (${systemName})`, 'auto'),
    ...languages.map(({ code, name }) => new Option(name, code)),
  );
  // Has to follow the new options, because replacing them drops the selection.
  choice('language').value = langAuto ? 'auto' : langNext;
}

function showAiSearch({ aiSearch }: DesktopSettings): void {
  field('aiEnabled').checked = aiSearch.enabled === true;
  // While the person is typing in this box, a change that arrives from elsewhere leaves the text
  // alone.
  if (document.activeElement !== field('aiBatch')) field('aiBatch').value = String(aiSearch.batch);
}

async function storeAiSearch(): Promise<void> {
  const batch = field('aiBatch').value;
  // An empty box counts as 4, since Number('') would give 0. Afterwards the box shows the batch
  // that was really stored, even while it has the focus.
  const stored = await desktop.settings({
    aiSearch: { enabled: field('aiEnabled').checked, batch: batch === '' ? 4 : Number(batch) },
  });
  field('aiBatch').value = String(stored.aiSearch.batch);
}

async function changeFolder(): Promise<void> {
  const folder = await desktop.chooseFolder(field('folder').value);
  if (!folder) return;
  // Stored before it is shown, so a failure leaves the old path on display.
  await desktop.settings({ projectsFolder: folder });
  showPath('folder', folder);
}

async function openLogs(): Promise<void> {
  const problem = await desktop.openLogs();
  if (problem) await tell(problem);
}

async function showTool(): Promise<void> {
  const { installed, onPath, folder, path } = await desktop.cliStatus();
  // The offer to extend the path is for an installed tool outside it, and not on Windows. The hint
  // then names the folder that is missing there; otherwise it names the tool's own path.
  const needsPath = installed && !onPath && desktop.platform !== 'win32';
  element('cliState').textContent = installed ? texts.installed : texts.missing;
  element('cliState').classList.toggle('lit', installed);
  element('install').textContent = installed ? texts.reinstall : texts.install;
  element('addPath').hidden = !needsPath;
  element('cliHint').textContent = installed
    ? filled(needsPath ? texts.notOnPath : texts.where, needsPath ? folder : path)
    : '';
}

async function showCache(): Promise<void> {
  const { bytes, openProjects } = await desktop.cacheInfo();
  field('clearCache').disabled = !bytes || openProjects > 0;
  element('cacheHint').textContent = openProjects
    ? texts.cacheOpen
    : bytes
      ? filled(texts.cacheSize, sizeText(bytes))
      : texts.cacheEmpty;
}

async function clearCache(): Promise<void> {
  // Asked anew, so that the question names the present size and not the one last shown.
  const { bytes } = await desktop.cacheInfo();
  if (!(await tell(filled(texts.cacheConfirm, sizeText(bytes)), texts.clearCache))) return;
  field('clearCache').disabled = true;
  // The cache state is shown again after a failure too, which also sets the button right. It comes
  // before the line below, because showCache writes the same hint and would wipe out the freed
  // size.
  const answer = await desktop.clearCache().finally(showCache);
  if (answer.cleared) element('cacheHint').textContent = filled(texts.cacheFreed, sizeText(answer.bytes));
}

async function addPath(): Promise<void> {
  const { onPath, profile = '' } = await desktop.addCliToPath();
  // Goes first, as showTool sets the same hint that the next line replaces.
  await showTool();
  if (onPath) element('cliHint').textContent = filled(texts.pathAdded, profile);
}

applyLanguage();
/**
 * The texts are in place before this wait, while the handlers below are attached only after it,
 * when the controls hold the stored values.
 */
const { settings, version } = await desktop.state();
showLanguages(settings);
choice('theme').value = settings.theme;
showPath('folder', settings.projectsFolder);
choice('startup').value = settings.startup;
element('version').textContent = version;
showAiSearch(settings);
// Neither is awaited, so a slow answer about the tool or the cache doesn't hold up the handlers.
void showTool();
void showCache();

// Nothing is redrawn here; the window changes its language in the 'settings' listener.
on('language', 'change', () => desktop.setLanguage(choice('language').value));
on('theme', 'change', () => desktop.settings({ theme: choice('theme').value as ThemeChoice }));
on('startup', 'change', () =>
  desktop.settings({ startup: choice('startup').value as DesktopSettings['startup'] }),
);
on('change', 'click', changeFolder);
for (const id of ['aiEnabled', 'aiBatch']) on(id, 'change', storeAiSearch);
on('install', 'click', () => desktop.installCli().finally(showTool));
on('addPath', 'click', addPath);
on('logs', 'click', openLogs);
on('clearCache', 'click', clearCache);
// Projects open and close meanwhile.
addEventListener('focus', () => void showCache());
// Hints and labels for the tool and the cache are composed in code, so a new language needs them
// built again. The language list is rebuilt on every change, as its automatic entry and its
// selection depend on the settings too.
desktop.on('settings', (changed) => {
  const isNewLanguage = changed.lang !== language;
  if (isNewLanguage) {
    language = changed.lang;
    texts = settingsTexts[language];
    applyLanguage();
    void showTool();
    void showCache();
  }
  showLanguages(changed);
  choice('theme').value = changed.theme;
  showAiSearch(changed);
});
