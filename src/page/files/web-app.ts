/** The browser's editor as an installed application: its offline copy, the offer to install it, and opened files. */
import { t } from '#core/language/i18n.ts';
import { change, read } from '../media/editor-database.ts';
import { loadCore } from '../media/engine-files.ts';
import { panels } from '../session/panels.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { openProjectFile } from './open.ts';
import { knownState, stampOf } from './outside-writes.ts';

/** What Chromium sends before it would offer the installation itself. */
interface InstallPrompt extends Event {
  prompt(): Promise<unknown>;
}

interface LaunchQueue {
  setConsumer(consumer: (launch: { files?: readonly FileSystemFileHandle[] }) => void): void;
}

/** Where the site's other pages leave a file that was opened while the application showed one of them. */
const LAUNCHED = ['launched'];

let installPrompt: InstallPrompt | null = null;

/** Not in the desktop's windows: their pages need no copy, and their browser never asks. */
export function installWebApp(): void {
  keepOffline();
  panels.appOffer = {
    get isOpen() {
      return installPrompt !== null;
    },
    accept: () => void installApp(),
  };
  window.addEventListener('beforeinstallprompt', (event) => {
    event.preventDefault();
    installPrompt = event as InstallPrompt;
  });
  window.addEventListener('appinstalled', () => {
    installPrompt = null;
    // It converts the films that are imported, and applications are also used without a network.
    void loadCore().catch(() => {});
    status(t('앱으로 설치했습니다. .vbrv 파일을 더블클릭하면 이 앱에서 열립니다.'));
  });
  const { launchQueue } = window as { launchQueue?: LaunchQueue };
  if (launchQueue) {
    launchQueue.setConsumer(({ files }) => {
      const [handle] = files ?? [];
      if (handle) void openLaunched(handle);
    });
    // Of an installed application the browser then keeps unsaved work also when the disk gets full. It asks nobody.
    void navigator.storage.persist().catch(() => {});
  }
  void takeLaunched().catch(() => {});
}

async function takeLaunched(): Promise<void> {
  const handle = await read<FileSystemFileHandle | undefined>('backup', (store) => store.get(LAUNCHED));
  if (!handle) return;
  await change('backup', (store) => store.delete(LAUNCHED));
  await openLaunched(handle);
}

/** The service worker keeps a copy once the page itself has everything. Without one the editor works all the same. */
function keepOffline(): void {
  const { protocol, hostname } = location;
  const isSafe = protocol === 'https:' || hostname === 'localhost' || hostname === '127.0.0.1';
  if (!isSafe || !('serviceWorker' in navigator)) return;
  const register = () => void navigator.serviceWorker.register('/sw.js').catch(() => {});
  if (document.readyState === 'complete') register();
  else window.addEventListener('load', register, { once: true });
}

async function installApp(): Promise<void> {
  const prompt = installPrompt;
  installPrompt = null;
  await prompt?.prompt();
}

async function openLaunched(handle: FileSystemFileHandle): Promise<void> {
  let file: File;
  try {
    file = await handle.getFile();
  } catch (error) {
    status(t('프로젝트를 열지 못했습니다: ') + messageForPeople(error));
    return;
  }
  // Who opens it anew may only be looking for the window, and would lose what is unsaved.
  const { fileHandle } = session;
  if (fileHandle && (await fileHandle.isSameEntry(handle)) && knownState(fileHandle) === stampOf(file)) {
    status(t('{0}은(는) 이미 열려 있습니다.', file.name));
    return;
  }
  await openProjectFile(file, handle);
}
