/**
 * What the build bundles. A new program or page of its own gets a line here.
 *
 * Workers and audio worklets of the page need none: import them where they are started, as
 * `import address from './silence-worker.ts?worker&url'`, and hand the address to `new Worker(address,
 * { type: 'module' })` or `addModule(address)`. Other files: `import address from './table.bin?url'`.
 */

/** Modules of the editor's page, by the name under which they are served. */
export const pageEntries = {
  editor: 'src/page/main.ts',
  exporter: 'src/page/export/exporter.ts',
};

/** Programs, worker threads and modules that Node runs, by their name in `dist/desktop`. */
export const nodeEntries = {
  main: 'src/desktop/main.ts',
  vimbrel: 'src/desktop/cli/vimbrel.ts',
  'page-server': 'src/desktop/app/page-server.ts',
  'project-service': 'src/desktop/service/project-service.ts',
  'media-worker': 'src/desktop/system/media-worker.ts',
};

/** Scripts of the desktop application's own small windows, by their name in `dist/desktop/windows`. */
export const windowEntries = {
  launcher: 'src/desktop/windows/launcher/launcher.ts',
  settings: 'src/desktop/windows/settings/settings.ts',
  loading: 'src/desktop/windows/loading/loading.ts',
  dialog: 'src/desktop/windows/dialog/dialog.ts',
};
