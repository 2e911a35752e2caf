/** The file that somebody opens with the installed editor while its window shows one of the site's other pages. */

/** Hands it over to the editor, which finds it in the database of its backups. */
export function passLaunchedFile(editor: string): void {
  interface Launch {
    files?: readonly FileSystemFileHandle[];
  }
  const { launchQueue } = window as {
    launchQueue?: { setConsumer(consumer: (launch: Launch) => void): void };
  };
  launchQueue?.setConsumer(({ files }) => {
    const [file] = files ?? [];
    if (!file) return;
    const opening = indexedDB.open('vimbrel-editor', 2);
    opening.onupgradeneeded = () => {
      for (const name of ['backup', 'media']) {
        if (!opening.result.objectStoreNames.contains(name)) opening.result.createObjectStore(name);
      }
    };
    opening.onsuccess = () => {
      const change = opening.result.transaction('backup', 'readwrite');
      change.objectStore('backup').put(file, ['launched']);
      change.oncomplete = () => location.assign(editor);
    };
  });
}
