/**
 * The editor page's entry: brings in the styles and installs each part of the page in order, before the first
 * `rebuild`.
 */
import './styles.ts';
import { installAgentPanel } from './agent/agent-panel.ts';
import { installAgentProjects } from './agent/agent-projects.ts';
import { installEditors } from './editors/install.ts';
import { installExportDialog } from './export/export-dialog.ts';
import { installDesktopHeader } from './files/desktop-header.ts';
import { installFiles } from './files/install.ts';
import { installBulkEditing } from './inspector/bulk-note.ts';
import { installInspector } from './inspector/install.ts';
import { installPlacementFields } from './inspector/place/placement-fields.ts';
import { installCutText } from './kit/cut-text.ts';
import { desktop } from './kit/desktop.ts';
import { createPerformanceOverlay } from './kit/diagnostics/performance-overlay.ts';
import { installDragKeys } from './kit/drag.ts';
import { control, installWindows, qsa } from './kit/elements.ts';
import { installGestureGate } from './kit/gesture-idle.ts';
import { watchHeldKeys } from './kit/held-key.ts';
import { installKeepFocus } from './kit/keep-focus.ts';
import { installLiveLocale, trackDom } from './kit/live-locale.ts';
import { closeMenu, installPopupMenu, openMenu } from './kit/menu/popup-menu.ts';
import { countQuietly } from './kit/quiet-counts.ts';
import { ignoreSecondClicks } from './kit/second-click.ts';
import { installSpokenFocus } from './kit/spoken-focus.ts';
import { watchTyping } from './kit/typing.ts';
import { installLibrary } from './library/install.ts';
import { installLink } from './link/install.ts';
import { loadUnseen } from './media/film-loading.ts';
import { installMedia } from './media/install.ts';
import { prepareMediaResources } from './media/media-resources.ts';
import { installAboutDialog } from './menus/about-dialog.ts';
import { installHistoryDialog } from './menus/history-dialog.ts';
import { installMenus } from './menus/install.ts';
import { installSearch } from './search/install.ts';
import { startClock } from './session/clock.ts';
import { followLanguage } from './session/follow-language.ts';
import { panels } from './session/panels.ts';
import { ready, startsWith } from './session/ready.ts';
import { draw, rebuild, syncControls } from './session/refresh.ts';
import { status } from './session/status.ts';
import { installSound } from './sound/install.ts';
import { installSpeech } from './speech/install.ts';
import { installCanvasSettings } from './stage/canvas-settings.ts';
import { installDesktopCanvasSettings } from './stage/desktop-canvas-settings.ts';
import { installStage } from './stage/install.ts';
import { installMainWindow } from './stage/main-window.ts';
import { installClipMedia } from './stage/playback/clip-media.ts';
import { finishStart, logDiagnostics, openAddress, openFirstDocument } from './start.ts';
import { installClipButtons } from './timeline/clip-buttons.ts';
import { installTimeline } from './timeline/install.ts';
import { installAppearance, installPanelWindows, installPanes } from './workspace.ts';

installWindows();
watchTyping();
watchHeldKeys();
ignoreSecondClicks();
installGestureGate();
installDragKeys();
installPopupMenu();
installKeepFocus();
installSpokenFocus();
installCutText();
// Runs once over the lines that the page has at this moment; one added later is not covered.
// `#time` is left out of the outputs.
for (const line of qsa('[role="status"], output:not(#time)')) countQuietly(line);
// Other parts reach the menu through the shared `panels`, without importing it.
panels.menu = { open: openMenu, close: closeMenu };
installMedia();
// Looks the element up at each call and sets plain text, so markup in a message appears as
// characters.
panels.statusLine = {
  show(text) {
    control('status').textContent = text;
  },
};
// Not awaited, so the start goes on. Even if loading ends at once, this `draw` runs only after the
// whole module, when every part is installed.
void loadUnseen(status).then(draw);
void prepareMediaResources();
logDiagnostics();
installDesktopHeader(desktop);
installDesktopCanvasSettings(desktop);
// Takes in the page as it is before the parts below add to it; the `trackDom` call further down
// picks up what they have built.
if (desktop) installLiveLocale();
// Called before the stage, the inspector and the timeline are installed, so it has to do without
// them; they are first filled by `rebuild`.
openFirstDocument();

installStage();
installClipMedia();
installSound();
installCanvasSettings();
installClipButtons();
installInspector();
installLibrary();
installPlacementFields();
installBulkEditing();
installHistoryDialog();
installAboutDialog();
installFiles();
installLink();
installAgentPanel();
installAgentProjects();
installExportDialog();
installTimeline();
installSearch();
installMenus();
installMainWindow();
installPanes();
installEditors();
installSpeech();
// The first full build, which has to wait for the last install above. The controls and the picture
// follow it.
rebuild();
syncControls();
draw();

installAppearance();
installPanelWindows();
// What was built since then follows a change of language too.
if (desktop) trackDom(document.body);
followLanguage();
// `finishStart` is called right here, and only its result is handed over. This stands before
// `ready()` is asked, so that the work is known by then.
startsWith(finishStart());
// The address is opened only once `ready()` has resolved, and in no case before the clock below
// has been started, because a promise calls back after the running code.
void ready().then(openAddress);
// Last of the direct steps, so the clock finds all parts installed and the page drawn once.
startClock(createPerformanceOverlay());
