/** The page's side of panel windows: the corner buttons, what is remembered, and the offer to reopen. */
import { localized, t } from '#core/language/i18n.ts';
import { byId, isDetached, isUnloading, qs, qsa } from '../elements.ts';
import { alignPanelWindowAction, detach, dock, setPanelWindowAction } from './panel-windows.ts';

const storageKey = 'vimbrel.detached';

export type PanelKey = 'preview' | 'timeline' | 'assets' | 'inspector';

const PANELS = localized(
  (): Record<PanelKey, { title: string; width: number; height: number }> => ({
    preview: { title: t('에셋 미리보기'), width: 800, height: 600 },
    timeline: { title: t('타임라인'), width: 1100, height: 380 },
    assets: { title: t('에셋'), width: 360, height: 740 },
    inspector: { title: t('설정'), width: 380, height: 720 },
  }),
);
const panelKeys = Object.keys(PANELS) as PanelKey[];

export interface DetachedPanelsOptions {
  status: (text: string) => void;
  /** Runs before a panel moves, while its window can still be measured. */
  beforeMove?: (key: PanelKey) => void;
  /** Runs as soon as a panel has moved, and once for each panel at the start without `detached`. */
  onMove?: (key: PanelKey, detached?: boolean) => void;
  /** Runs after a real move, when the page has its new shape: everything that fits itself to it redraws. */
  onSettled?: (key: PanelKey) => void;
  onResize?: (key: PanelKey, phase: 'frame' | 'end') => void;
}

let options: DetachedPanelsOptions = { status: () => {} };

function panelOf(key: PanelKey): HTMLElement | null {
  if (key === 'preview') return byId('assetPreview');
  if (key === 'timeline') return qs('.timeline-card');
  if (key === 'assets') return byId('assetPane');
  return qs('.workspace > #inspector') ?? qs('.inspector');
}

const headers =
  '.asset-tabs, .inspector-body > .group-tabs, .inspector-body > .tabs, .timeline-head, .asset-preview-head';

export function togglePanel(key: PanelKey): void {
  options.beforeMove?.(key);
  if (isDetached(key)) {
    dock(key, (_, detached) => panelMoved(key, detached));
    return;
  }
  const panel = panelOf(key);
  if (!panel) return;
  const { width, height } = PANELS[key];
  const isExplorer = key === 'assets' && qs('.workspace')?.dataset.assetLayout === 'explorer';
  const opened = detach(key, panel, {
    title: () => t('{0} · VIMBREL 편집실', PANELS[key].title),
    width: isExplorer ? 760 : width,
    height,
    onChange: (_, detached) => panelMoved(key, detached),
    onResize: (_, phase) => options.onResize?.(key, phase),
  });
  if (!opened) {
    options.status(t('팝업이 차단됐습니다. 브라우저 주소창에서 이 사이트의 팝업을 허용해 주세요.'));
  }
}

export function panelMoved(key: PanelKey, detached?: boolean): void {
  options.onMove?.(key, detached);
  qs('.workspace')?.classList.toggle(`no-${key}`, isDetached(key));
  for (const button of qsa(`[data-detach="${key}"]`)) setPanelWindowAction(button, isDetached(key));
  rememberDetached();
  if (detached !== undefined) setTimeout(() => options.onSettled?.(key));
}

function savedDetached(): PanelKey[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(storageKey) ?? '[]');
    return Array.isArray(stored) ? panelKeys.filter((key) => stored.includes(key)) : [];
  } catch {
    return [];
  }
}

function rememberDetached(): void {
  // Windows that close with the editor were not docked by the person.
  if (isUnloading()) return;
  try {
    localStorage.setItem(storageKey, JSON.stringify(panelKeys.filter(isDetached)));
  } catch {
    // Without storage the next start offers nothing.
  }
}

export function installDetachedPanels(given: DetachedPanelsOptions): void {
  options = given;
  for (const key of panelKeys) {
    const panel = panelOf(key);
    if (!panel) continue;
    const button = document.createElement('button');
    button.type = 'button';
    button.className = 'small text-btn detach-btn';
    button.dataset.detach = key;
    button.addEventListener('click', ({ detail }) => {
      togglePanel(key);
      // A move costs the focus, which whoever pressed a key needs again.
      if (!detail) button.focus({ preventScroll: true });
    });
    panel.classList.add('window-panel');
    setPanelWindowAction(button, false);
    panel.append(button);
    alignPanelWindowAction(panel, button, panel.querySelector<HTMLElement>(headers));
  }
  const before = savedDetached();
  for (const key of panelKeys) panelMoved(key);
  if (before.length) offerReopening(before);
}

/** A browser opens windows only from a click, so the page cannot reopen them by itself. Some open only one for each click. */
function offerReopening(keys: readonly PanelKey[]): void {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'small reopen-detached';
  const offer = (count: number) => {
    button.textContent = t('⧉ 분리했던 창 {0}개 다시 열기', count);
  };
  offer(keys.length);
  button.addEventListener('click', () => {
    for (const key of keys) if (!isDetached(key)) togglePanel(key);
    const left = keys.filter((key) => !isDetached(key)).length;
    if (left) offer(left);
    else button.remove();
  });
  qs('.top-actions')?.prepend(button);
}
