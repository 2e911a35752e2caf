/** An editor window as the desktop opens one: the built page, connected to the real service of a project on the disk. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { PROJECT_FILE, type StoredProject } from '#core/files/package.ts';
import type { Served } from '#desktop/service/testing/served-project.ts';
import type { EditorSite } from './editor.ts';

declare global {
  interface Window {
    /** What the page has told the main process about its opening. */
    loading: { phase: string; error?: string }[];
  }
}

/** What the page needs of the main process to reach its project. */
function desktopBridge(
  { editorAuthorization }: Pick<Served, 'editorAuthorization'>,
  language = 'ko',
): string {
  return `
    window.loading = [];
    window.vimbrelDesktop = {
      platform: 'linux',
      resources: { temporalCacheBytes: 128 * 2 ** 20 },
      language: () => '${language}',
      on: () => () => {},
      editorAuthorization: async () => '${editorAuthorization}',
      projectLoading: async (state) => { window.loading.push(state); return true; },
      resolveAssetDeletion: (id, choice) => window.resolveAssetDeletion(id, choice),
    };`;
}

export interface ServedEditorOptions {
  language?: string;
  /** More script that runs before the page's own. */
  before?: string;
  /** Another tab is in front from the beginning. */
  isBehind?: boolean;
  /** False: gives the page while the project is still opening. */
  isAwaited?: boolean;
}

/** Waits until the project is on screen, or why it can't be is. */
export const hasOpened = (page: Page) =>
  page.waitForFunction(
    () => window.loading.some(({ phase }) => phase === 'ready' || phase === 'error'),
    undefined,
    { timeout: 100_000, polling: 200 },
  );

export async function openServed(
  editor: EditorSite,
  service: Served,
  { language, before = '', isBehind = false, isAwaited = true }: ServedEditorOptions = {},
): Promise<Page> {
  const context = await editor.newContext();
  await context.exposeFunction('resolveAssetDeletion', service.resolveAssetDeletion);
  const options = {
    address: `#bridge=${encodeURIComponent(service.base)}`,
    before: desktopBridge(service, language) + before,
    isBehind,
    started: isAwaited ? hasOpened : async () => {},
  };
  return editor.open(options, context);
}

/** The document as it is on the disk now. */
export function onDisk({ root }: Pick<Served, 'root'>): StoredProject {
  return JSON.parse(readFileSync(join(root, PROJECT_FILE), 'utf8'));
}
