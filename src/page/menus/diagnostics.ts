/** Two tools of the desktop's help menu for finding out why dragging or playing is slow. */
import type { TraceState } from '#core/desktop/bridge.ts';
import { t } from '#core/language/i18n.ts';
import { mediaPolicyReports } from '#core/media/adaptive-media.ts';
import { lastExportReport } from '../export/exporter.ts';
import { copyText } from '../kit/copy-text.ts';
import { type DesktopBridge, desktop } from '../kit/desktop.ts';
import {
  dragPerformance,
  operationPerformance,
  previewPerformance,
} from '../kit/diagnostics/performance-overlay.ts';
import type { MenuEntry } from '../kit/menu/menu-entry.ts';
import { bridge } from '../link/bridge.ts';
import { dirty } from '../session/history/history.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { showError, status } from '../session/status.ts';
import { stagePreview } from '../stage/preview.ts';
import { dragRuntime } from '../timeline/drags/asset-drag.ts';
import { dragFlags, setDragFlag } from '../timeline/drags/drop-signs.ts';

/** Where the menu opens, in pixels of the main window: beside what is dragged. */
const MENU_PLACE = 80;
/**
 * Tested without regard to case and anywhere in the renderer's name. A hit means that the picture
 * is drawn without graphics hardware, which alone can explain slow playing.
 */
const SOFTWARE = /swiftshader|llvmpipe|softpipe|software|basic render/i;

/**
 * Outside of the desktop nothing is registered, so panels.diagnostics stays unset there. Both
 * entries go through the desktop bridge: one copies a report, the other opens a menu of switches.
 */
export function installDiagnostics(): void {
  if (!desktop) return;
  panels.diagnostics = {
    copyReport: () => void copyReport(desktop!).catch(showError),
    openDragMenu: () => panels.menu?.open(MENU_PLACE, MENU_PLACE, dragMenu(desktop!), document),
  };
}

/**
 * Built anew at each opening, so the check marks show the flags as they are at that moment.
 */
function dragMenu({ performanceTrace }: DesktopBridge): MenuEntry[] {
  const flag = (name: keyof typeof dragFlags, label: string): MenuEntry => ({
    label,
    checked: dragFlags[name],
    // Reads the flag when the entry is chosen, not when the menu was built, so it turns over
    // whatever holds by then.
    run: () => setDragFlag(name, !dragFlags[name]),
  });
  // The entry for tracing is there only if the bridge offers performanceTrace; otherwise the list
  // ends with the three switches.
  return [
    { title: t('드래그 진단 · 비교 후 원래대로 켜세요') },
    flag('preview', t('배치 표시')),
    flag('snap', t('스냅선')),
    flag('media', t('파형·썸네일')),
    ...(performanceTrace
      ? [
          {
            label: t('성능 추적 시작/종료'),
            // The same command starts and ends a trace. Which of the two happened is known only
            // from the state that comes back.
            run: () => void performanceTrace().then(showTrace).catch(showError),
          },
        ]
      : []),
  ];
}

function showTrace(trace: TraceState): void {
  // A running trace shows how to end it, a finished one the path of its file. Without a path the
  // status becomes empty.
  status(trace.recording ? t('성능 추적 중 · 드래그 후 같은 메뉴로 종료하세요') : (trace.path ?? ''));
}

/**
 * The application's part is spread first, so that a key which both have keeps the page's value.
 * That would drop the application's mediaParallelism, which is why pageReport takes the runtime
 * and joins both lists itself. A bridge without performanceDiagnostics gives undefined, which
 * spreads to nothing, and the page's part is copied alone.
 */
async function copyReport({ performanceDiagnostics }: DesktopBridge): Promise<void> {
  const runtime = await performanceDiagnostics?.();
  await copyText(JSON.stringify({ ...runtime, ...pageReport(runtime) }, null, 2));
  status(t('성능 진단을 복사했습니다.'));
}

/** What the page knows. It takes the place of what the application says of the same things. */
export function pageReport(runtime: { mediaParallelism: readonly unknown[] } | undefined) {
  const { state, history, views } = session;
  // Without a preview the null runs on through each `&&` below: renderer, surface and
  // softwareRenderer all become null instead of false or zero. A null softwareRenderer thus means
  // unknown, while false means that a name was read and didn't match.
  const preview = stagePreview();
  const renderer = preview && rendererName(preview.compositor.gl);
  return {
    save: {
      saving: session.saving,
      unsaved: dirty(),
      storage: bridge?.info.storage ?? null,
      error: withoutAddresses(bridge?.saveError || bridge?.error),
    },
    drag: { active: dragPerformance.active, flags: { ...dragFlags }, runtime: dragRuntime() },
    operations: operationPerformance.report(),
    export: lastExportReport(),
    mediaParallelism: [...(runtime?.mediaParallelism ?? []), ...mediaPolicyReports()],
    preview: {
      renderer,
      devicePixelRatio: window.devicePixelRatio || 1,
      surface: preview && { width: preview.canvas.width, height: preview.canvas.height },
      softwareRenderer: renderer && SOFTWARE.test(renderer),
      ...previewPerformance.report(performance.now()),
    },
    project: {
      width: state.width,
      height: state.height,
      fps: state.fps,
      clips: state.layers.length,
      textClips: state.layers.filter((clip) => clip.text).length,
      tracks: state.tracks?.length ?? 0,
      historyEntries: history.length,
    },
    videos: Array.from(views.values(), ({ image }) => image).flatMap((element) =>
      element?.tagName === 'VIDEO' ? [videoReport(element as HTMLVideoElement)] : [],
    ),
  };
}

/** Null where the browser keeps the name to itself. */
function rendererName(gl: WebGL2RenderingContext): string | null {
  // The extension must be asked for first, since the constant for the unmasked name is a property
  // of the object it returns. Without it that null is handed on.
  const names = gl.getExtension('WEBGL_debug_renderer_info');
  return names && (gl.getParameter(names.UNMASKED_RENDERER_WEBGL) as string | null);
}

/** Addresses of the project's service hold what gives access to it. */
export function withoutAddresses(error: string | null | undefined): string | null {
  // Takes out everything from the scheme up to the next space, angle bracket or quotation mark,
  // and leaves the words around it readable. The `||` at the end turns a missing or empty error
  // into null, so the report has one value for "no error".
  return error?.replace(/\b[a-z][a-z\d+.-]*:\/\/[^\s<>"'`]*/gi, '[URL omitted]') || null;
}

/**
 * The frame counts are left out, not set to zero, where the browser can't tell them. Width and
 * height are those of the film itself, not of its element, and are 0 until its metadata have
 * loaded.
 */
function videoReport(video: HTMLVideoElement) {
  const quality = video.getVideoPlaybackQuality?.();
  return {
    width: video.videoWidth,
    height: video.videoHeight,
    ...(quality && { totalFrames: quality.totalVideoFrames, droppedFrames: quality.droppedVideoFrames }),
  };
}
