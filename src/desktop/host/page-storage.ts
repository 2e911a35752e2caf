/**
 * What pages store belongs to their origin, and so to the port. It is remembered here too, and given to the pages of a run that has
 * to do with another port.
 */
import { isRecord } from '#core/base/checks.ts';
import type { DevToolsSession } from './devtools.ts';

export interface StoredItems {
  /** Where they were stored last. */
  origin: string;
  items: Record<string, string>;
}

export interface PageStorageOptions {
  /** That of the pages whose items are remembered. */
  origin: string;
  known: StoredItems | null;
  remember(stored: StoredItems): void;
}

export interface PageStorage {
  /** The window's first page finds what an earlier run has stored elsewhere. */
  watch(session: DevToolsSession): Promise<void>;
}

export function createPageStorage({ origin, known, remember }: PageStorageOptions): PageStorage {
  const storageId = { securityOrigin: origin, isLocalStorage: true };
  let items = known?.items ?? {};
  /** Until a page of this run has them. */
  let isElsewhere = known !== null && known.origin !== origin;

  return {
    async watch(session) {
      await session.send('DOMStorage.enable');
      const source = `if (origin === ${JSON.stringify(origin)}) {
        localStorage.clear();
        for (const item of ${JSON.stringify(Object.entries(items))}) localStorage.setItem(...item);
      }`;
      const moving = isElsewhere && (await session.send('Page.addScriptToEvaluateOnNewDocument', { source }));

      async function takeAll(): Promise<void> {
        const { entries } = await session.send('DOMStorage.getDOMStorageItems', { storageId });
        isElsewhere = false;
        items = Object.fromEntries(entries);
        remember({ origin, items });
        if (moving) await session.send('Page.removeScriptToEvaluateOnNewDocument', moving);
      }

      session.on(({ method, params }) => {
        const isStoring =
          method.startsWith('DOMStorage.') && 'storageId' in params && params.storageId.isLocalStorage;
        // A page of another origin has none of them.
        if (method === 'Page.loadEventFired' || isStoring) takeAll().catch(() => {});
      });
    },
  };
}

export const isStored = (value: unknown): value is StoredItems =>
  isRecord(value) &&
  typeof value.origin === 'string' &&
  isRecord(value.items) &&
  Object.values(value.items).every((item) => typeof item === 'string');
