/** What the page begins with: the start modes of its address, and the sample pictures of the browser's editor. */
import { automaticName } from '#core/clips/names.ts';
import { prepareLayer } from '#core/edits/editor-form.ts';
import { encodeBase64 } from '#core/formats/base64.ts';
import { t } from '#core/language/i18n.ts';
import { registerRemote } from '#core/media/media-store.ts';
import type { Size } from '#core/records/project.ts';
import { showOpenPrompt } from './files/open-prompt.ts';
import { transferToken } from './files/restore.ts';
import { desktop } from './kit/desktop.ts';
import { configureDiagnostics, installRuntimeDiagnostics } from './kit/diagnostics/runtime-diagnostics.ts';
import { commit, markSaved } from './session/history/history.ts';
import { isLazy } from './session/history/history-list.ts';
import { emptyProject, sampleProject } from './session/initial-document.ts';
import { panels } from './session/panels.ts';
import { draw, rebuild, syncControls } from './session/refresh.ts';
import { session } from './session/session.ts';
import { showError, status } from './session/status.ts';

/** The query of the address as the page was opened: `new`, `open`, `resume`, `profile`. */
export const startParams = new URLSearchParams(location.search);

/** Gives the session its first document. A start mode acts once: the address loses it, so a reload starts plainly. */
export function openFirstDocument(): void {
  // Whoever comes for a project of their own sees no samples before it.
  const isLinked = /^#(?:p|json)=/.test(location.hash);
  const bringsProject = startParams.has('resume') || isLinked || transferToken() !== null;
  const isNew = startParams.has('new') || bringsProject;
  session.state = isNew ? emptyProject(150) : desktop ? emptyProject(120) : sampleProject();
  session.demo = !desktop && !isNew;
  session.projectName = automaticName('project').name;
  session.last = performance.now();
  // Their files come later. Until then their copies and parts are clips like all others.
  for (const { src } of session.state.layers) registerRemote(src, { type: 'image/png', size: 0 });
  for (const clip of session.state.layers) prepareLayer(clip);
  if (['new', 'open', 'resume'].some((mode) => startParams.has(mode))) {
    history.replaceState(history.state, '', location.pathname + location.hash);
  }
}

/** What goes wrong in a desktop window goes into the application's log, with the state of the editor. */
export function logDiagnostics(): void {
  const write = desktop?.recordDiagnostic;
  if (!desktop || !write) return;
  configureDiagnostics({ write: (entry) => write.call(desktop, entry), context: editorContext });
  installRuntimeDiagnostics(window);
}

function editorContext(): object {
  const { frame, state } = session;
  const videos = Array.from(document.querySelectorAll('video'));
  const { projectId = null, editorRevision = null, diskRevision = null } = panels.link?.info ?? {};
  return {
    frame,
    fps: state.fps,
    width: state.width,
    height: state.height,
    layers: state.layers.length,
    videoLayers: state.layers.filter((clip) => clip.video).length,
    videoElements: videos.length,
    loadedVideoElements: videos.filter(({ readyState }) => readyState >= HTMLMediaElement.HAVE_CURRENT_DATA)
      .length,
    projectId,
    editorRevision,
    diskRevision,
  };
}

/** The rest of the start, once every part of the page is there. */
export async function finishStart(): Promise<void> {
  if (!desktop) recordFirstStep();
  try {
    if (session.demo) await openSamples();
    status(t('에셋을 가져온 뒤 타임라인으로 끌어 놓으세요.'));
  } catch (error) {
    showError(error);
  }
  if (desktop) {
    panels.files?.allowBackup();
    session.backupReady = true;
    markSaved();
  } else {
    await panels.files?.offerRestore({ resume: startParams.get('resume') });
  }
}

/** Opens what the address names, or asks for a file where it says so. */
export function openAddress(): void {
  void panels.link?.openLinkedProject();
  if (startParams.has('open')) showOpenPrompt();
}

/**
 * Puts the sample pictures into the document itself and into its undo steps. Projects that were opened meanwhile hold none of
 * their addresses.
 */
async function openSamples(): Promise<void> {
  const addresses = sampleProject().layers.map(({ src }) => src);
  const loaded = await Promise.all(addresses.map(loadPicture));
  const pictures = new Map(addresses.map((address, index) => [address, loaded[index]!]));
  let isFilled = false;
  const steps = session.history.flatMap((step) => (isLazy(step) ? [] : step));
  for (const { layers, assets = [] } of [session.state, ...steps]) {
    for (const record of [...layers, ...assets]) {
      const picture = pictures.get(record.src);
      if (!picture) continue;
      Object.assign(record, { ...picture, dimensions: { ...picture.dimensions } });
      isFilled = true;
    }
  }
  if (!isFilled) return;
  rebuild();
  syncControls();
  draw();
}

/** What a project starts with can be gone back to from the first edit on, and isn't work that somebody could lose. */
function recordFirstStep(): void {
  commit();
  session.savedEntry = session.history[session.historyIndex] ?? null;
}

async function loadPicture(address: string): Promise<{ src: string; dimensions: Size }> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(t('예시 이미지를 읽지 못했습니다.'));
  const file = await response.blob();
  const bitmap = await createImageBitmap(file);
  const { width, height } = bitmap;
  bitmap.close();
  const bytes = new Uint8Array(await file.arrayBuffer());
  return { src: `data:${file.type};base64,${encodeBase64(bytes)}`, dimensions: { width, height } };
}
