/** Files and programs change projects without telling: only looking at them shows it. */
import { errorMessage } from '../system/request-error.ts';
import { packForeignDocument } from './foreign-document.ts';
import { bringMedia } from './packages/mend-copy.ts';
import { readMarker } from './packages/source-marker.ts';
import type { Service } from './service.ts';

const DOCUMENT_POLL_MS = 500;
const FOLDER_POLL_MS = 1000;
/** On macOS a look for a file that has moved starts a program. */
const SOURCE_POLL_MS = 3000;

export function watchDisk(service: Service, onMoved: () => void): NodeJS.Timeout[] {
  const { root, store, events, log, mutate, storage, source, lookAtFolder } = service;
  let place = source?.path;
  let isForeign = false;

  async function restoreCopy(): Promise<void> {
    await store.restoreDocument();
    // The editor goes on showing them.
    await bringMedia(root, { source: source!.path, media: (await readMarker(root))?.media, log });
  }

  async function pollDocument(): Promise<void> {
    if (await store.hasLostDocument()) await mutate(restoreCopy);
    const diskRevision = await store.foreignChange();
    if (!diskRevision) {
      // Whoever wrote it seems to be done.
      if (isForeign) await packForeignDocument(service);
      isForeign = false;
      return;
    }
    isForeign = true;
    events.announce('change', { diskRevision });
    log('change detected in project.json');
  }

  async function pollSource(): Promise<void> {
    const found = await source?.glance();
    if (found !== place) {
      place = found;
      onMoved();
    }
    // Whoever looks at the old film would edit it in vain.
    if (!events.clients.size || !(await store.hasForeignArchive())) return;
    await mutate(store.renewFromArchive).catch((error) => log(`newer project file: ${errorMessage(error)}`));
  }

  const every = (delay: number, look: () => Promise<unknown>) => {
    let looking = false;
    return setInterval(() => {
      if (looking) return;
      looking = true;
      look()
        .catch(() => {})
        .finally(() => {
          looking = false;
        });
    }, delay);
  };
  const timers = [every(DOCUMENT_POLL_MS, pollDocument), every(SOURCE_POLL_MS, pollSource)];
  if (storage === 'folder') {
    void lookAtFolder().catch(() => {});
    timers.push(every(FOLDER_POLL_MS, lookAtFolder));
  }
  return timers;
}
