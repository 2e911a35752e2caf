/** Joins the workspace's panes, panel windows and themes with the live project. */
import { onLocaleChange, t } from '#core/language/i18n.ts';
import { desktop } from './kit/desktop.ts';
import { installThemes, updateThemeButton } from './kit/themes.ts';
import { installDetachedPanels } from './kit/windows/detached-panels.ts';
import { installEditorLayout } from './kit/windows/pane-layout.ts';
import { panels } from './session/panels.ts';
import { draw, renderTimeline, syncControls } from './session/refresh.ts';
import { status } from './session/status.ts';
import { fitToPanels } from './stage/main-window.ts';

export function installPanes(): void {
  panels.layout = installEditorLayout({ onResize: () => panels.window?.notifyResize() });
}

export function installAppearance(): void {
  installThemes({
    saveSetting(theme) {
      desktop?.settings?.({ theme }).catch(() => {
        // The page has its new look; only the window's frame keeps the old one.
      });
    },
    onChange({ label }) {
      renderTimeline();
      syncControls();
      draw();
      status(t('테마를 “{0}”(으)로 바꿨습니다.', t(label)));
    },
  });
  onLocaleChange(updateThemeButton);
}

export function installPanelWindows(): void {
  installDetachedPanels({
    status,
    beforeMove(key) {
      if (key === 'timeline') panels.timeline?.settleZoom();
    },
    onMove(key, detached) {
      // A glide runs on the frames of the window that the panel has left.
      if (key === 'timeline') panels.timeline?.reset(false);
      if (key === 'preview') panels.library?.previewMoved(detached);
    },
    onSettled: fitToPanels,
    onResize(key, phase) {
      if (key !== 'timeline') return;
      panels.timeline?.settleZoom();
      panels.timeline?.layOut();
      if (phase === 'end') panels.timeline?.refreshMedia();
    },
  });
}
