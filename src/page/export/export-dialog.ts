/** The dialog in which a person chooses what to export, and the exports that it starts. */
import { exportedFrames, leastOverlap } from '#core/clips/time-span.ts';
import { contentEnd } from '#core/document/group-model.ts';
import { estimateMp4, type Mp4Quality } from '#core/formats/mp4-quality.ts';
import { t } from '#core/language/i18n.ts';
import { audibleClips } from '#core/mix/clip-sound.ts';
import { showControls } from '../kit/control-states.ts';
import { errorDetails, recordDiagnostic } from '../kit/diagnostics/runtime-diagnostics.ts';
import { control, qs, qsa } from '../kit/elements.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import { isEngineCached } from '../media/engine-files.ts';
import { mediaUrl } from '../media/media-url.ts';
import { setPlaying, shownFrame } from '../session/clock.ts';
import { addEditor } from '../session/editors.ts';
import { outputRange } from '../session/output-range.ts';
import { project, settledProject } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { showError, status } from '../session/status.ts';
import { unlessCanceled } from './export-cancel.ts';
import type { ProgressInfo } from './export-job.ts';
import { exportProject, lastExportReport } from './exporter.ts';
import { openSink, type Sink } from './file-sink.ts';
import { renderFrames } from './frame-renderer.ts';
import {
  beginExport,
  endExport,
  installResultCard,
  offerFile,
  playResult,
  showFailure,
  showProgress,
  turnToResult,
} from './result-card.ts';

type FileFormat = 'mp4' | 'prores-mov' | 'wav' | 'mp3';

/**
 * The labels are functions, so each is translated when it is shown and not when the module loads.
 */
const FILES: Readonly<Record<FileFormat, { extension: string; type: string; label: () => string }>> = {
  mp4: { extension: 'mp4', type: 'video/mp4', label: () => 'MP4' },
  'prores-mov': { extension: 'mov', type: 'video/quicktime', label: () => t('투명 MOV') },
  wav: { extension: 'wav', type: 'audio/wav', label: () => t('소리만 WAV') },
  mp3: { extension: 'mp3', type: 'audio/mpeg', label: () => t('소리만 MP3') },
};

const REVOKE_MS = 5000;

export function installExportDialog(): void {
  installResultCard();
  const dialog = control<HTMLDialogElement>('exportDialog');
  control('render').onclick = openDialog;
  control('exportCancelDialog').onclick = () => dialog.close();
  control('exportAll').onclick = () => {
    control('outputAll').click();
    control('exportStart').focus();
  };
  // The format is read and the export begun within the click itself; openSink in browserExport
  // depends on that.
  control('exportStart').onclick = () => {
    const format = chosenFormat();
    dialog.close();
    void (format === 'frame-png' ? framePng() : browserExport(format));
  };
  for (const choice of qsa<HTMLInputElement>('input[name=exportFormat]')) choice.onchange = updateMp4Options;
  control('mp4Quality').onchange = updateMp4Options;
  addEditor({
    // An agent may go on editing, or another project open, while the person chooses.
    refresh() {
      if (dialog.open) describeExport();
    },
  });
}

/**
 * Needs one format checked in the page at all times; without it the assertion hides a null and the
 * code that reads its value throws.
 */
const formatChoice = () => qs<HTMLInputElement>('input[name=exportFormat]:checked')!;

/**
 * The cast checks nothing: the values in the page must be the keys of FILES or 'frame-png'.
 */
const chosenFormat = () => formatChoice().value as FileFormat | 'frame-png';

const chosenQuality = () => control<HTMLSelectElement>('mp4Quality').value as Mp4Quality;

/** Up to two decimals, without zeros at the end. */
const secondsText = (seconds: number) => t('{0}초', Number(seconds.toFixed(2)));

/**
 * The texts are filled in before the dialog shows, as refresh() passes over a closed one.
 */
function openDialog(): void {
  describeExport();
  showDialog(control<HTMLDialogElement>('exportDialog'));
  // Also where a button stands before the formats.
  formatChoice().focus();
  // Not awaited, so the dialog opens at once and this note follows when the cache has answered.
  void isEngineCached().then((isReady) => {
    control('proresEngineNote').textContent = isReady
      ? t('엔진 준비됨 · 바로 만듭니다')
      : t('처음 한 번 인코딩 엔진(약 30MB)을 내려받아 브라우저에 저장합니다');
  });
}

const exportedCount = () => exportedFrames({ ...session.state, output: outputRange() }).count;

/** Says what would be exported now. */
function describeExport(): void {
  const { width, height, fps } = session.state;
  const { start, end } = outputRange();
  control('exportInfo').textContent = t(
    '{0}×{1} · {2}fps · 출력 구간 {3}~{4} ({5}프레임)',
    ...[width, height, fps, secondsText(start), secondsText(end), exportedCount()],
  );
  // Content past the end counts only when it exceeds leastOverlap, so a smaller remainder brings
  // no hint.
  const goesOn = contentEnd(session.state) > end + leastOverlap(session.state);
  showControls({
    exportRest: {
      text: goesOn ? t('이 구간 뒤에도 클립이 있습니다. 모두 내보내려면 “처음부터 끝까지”를 누르세요.') : '',
    },
    exportRestRow: { hidden: !goesOn },
  });
  control('framePngInfo').textContent =
    t`지금 보고 있는 ${shownFrame()}번 프레임 · ${width}×${height} · 투명 배경`;
  updateMp4Options();
}

/**
 * Runs on each change of format or quality and at the end of describeExport, so the estimate
 * follows the range and the project too.
 */
function updateMp4Options(): void {
  const isMp4 = chosenFormat() === 'mp4';
  for (const row of ['mp4QualityRow', 'exportBackgroundRow']) control(row).hidden = !isMp4;
  const { bitrate, bytes } = estimateMp4(session.state, exportedCount(), {
    quality: chosenQuality(),
    hasAudio: audibleClips(session.state).length > 0,
  });
  const rate = (bitrate / 1e6).toFixed(1);
  control('mp4SizeEstimate').textContent =
    t`예상 약 ${sizeText(bytes)} · ${rate} Mbps · 실제 크기는 영상 내용에 따라 달라집니다.`;
}

/**
 * Units are decimal: 1,234,567,890 gives “1.23 GB” and 56,700,000 gives “57 MB”. Kilobytes are
 * rounded up, so 1,200 bytes read “2 KB” and a file with any content never reads 0.
 */
export function sizeText(bytes: number): string {
  if (bytes >= 1e9) return `${(bytes / 1e9).toFixed(2)} GB`;
  return bytes >= 1e6 ? `${Math.round(bytes / 1e6)} MB` : `${Math.ceil(bytes / 1e3)} KB`;
}

/** Named by the time in UTC, so that films from computers all over the world stand in their order. */
function exportName(): string {
  // The first 19 characters end with the seconds, and taking out the non-digits leaves fourteen
  // digits, which sort as text in order of time. Two exports begun within one second get the same
  // name.
  return `vimbrel_${new Date().toISOString().slice(0, 19).replace(/\D/g, '')}`;
}

/** An agent may have begun one while the person chose. */
function isAnotherRunning(): boolean {
  if (session.exporting) status(t('다른 내보내기가 끝난 뒤에 다시 시도하세요.'));
  return session.exporting;
}

/**
 * Opens the file first, then begins the export, then makes it. Once the work is under way, the
 * finally block ends the export on each way out: success, failure or cancel.
 */
async function browserExport(format: FileFormat): Promise<void> {
  if (isAnotherRunning()) return;
  const { extension, type, label } = FILES[format];
  const baseName = exportName();
  let sink: Sink;
  try {
    // Before anything is awaited: the browser's picker needs the click.
    sink = await openSink(`${baseName}.${extension}`, type, extension);
  } catch (error) {
    // Closing the browser's picker raises an AbortError, which is the person's choice and gets no
    // message.
    if ((error as Error).name !== 'AbortError') showError(error);
    return;
  }
  // The picker may have stood open for long, and another export may have begun meanwhile. The sink
  // is open by now, so it has to be given up.
  if (isAnotherRunning()) {
    await sink.abort().catch(() => {});
    return;
  }
  const { signal } = beginExport(label() + t(' 만드는 중…'));
  turnToResult();
  setPlaying(false);
  const started = performance.now();
  try {
    // The wait comes first, and quality and background are read after it, so a change made during
    // the wait still counts. The format and the name were fixed before.
    const result = await exportProject(await unlessCanceled(settledProject(), signal), {
      format,
      sink,
      mediaUrl,
      signal,
      mp4Quality: chosenQuality(),
      background: control<HTMLInputElement>('exportBackground').value,
      baseName,
      onProgress: (done, total, info) => progressed(format, label(), done, total, info),
    });
    showProgress(100, t`완료 · ${((performance.now() - started) / 1000).toFixed(1)}초 걸림`);
    if ('staged' in result) return;
    const { url, name } = result;
    if (url) {
      offerFile('savedFile', url, name);
      if (format === 'mp4') playResult(url);
      status(t('출력이 끝났어요. 파일을 받아 주세요.'));
    } else {
      status(t`${name} 파일로 저장했어요. 이 컴퓨터 안에서만 처리했습니다.`);
    }
  } catch (error) {
    const isCanceled = (error as Error).name === 'AbortError';
    const details = { format, error: errorDetails(error), report: lastExportReport() };
    recordDiagnostic('export.ui-failed', details, isCanceled ? 'info' : 'error');
    // First, so that the next export can begin as soon as the person reads of this one's end.
    await sink.abort().catch(() => {});
    showFailure(error as Error);
    showError(error);
  } finally {
    endExport();
  }
}

function progressed(
  format: FileFormat,
  label: string,
  done: number,
  total: number,
  info: ProgressInfo | undefined,
): void {
  if (info?.phase === 'audio') {
    // Sound takes the bar only to 90: 30 of 60 seconds give 45. With a count of 0 there is no
    // share to show.
    const share = info.count ? Math.round((info.done / info.count) * 90) : null;
    showProgress(share, t`음성 합성 중 · ${info.done}/${info.count}`);
  } else if (info?.phase === 'engine') {
    // A size of 0 reads as 0%, which avoids a division by zero.
    const share = info.size ? Math.round((info.loaded / info.size) * 100) : 0;
    showProgress(share, t`ProRes 엔진 준비 중 · ${share}% (처음 한 번만)`);
  } else if (info?.phase === 'encode' && format === 'mp3') {
    showProgress(null, t('MP3로 바꾸는 중…'));
  } else {
    // A fraction in the count moves the bar, but the text rounds it down and names whole frames
    // only.
    showProgress(Math.round((done / total) * 100), t`${label} · ${Math.floor(done)}/${total} 프레임`);
  }
}

/** The frame that the playhead stands on, with its transparency. */
async function framePng(): Promise<void> {
  if (isAnotherRunning()) return;
  // Fixed before the project is awaited, so picture, file name and message speak of the same frame
  // even if the playhead moves on.
  const frame = shownFrame();
  try {
    const [picture] = await renderFrames(await project(), [frame], { mediaUrl });
    const link = document.createElement('a');
    link.href = URL.createObjectURL(picture!);
    // Frame 42 becomes 0042, so that the files sort by frame.
    link.download = `vimbrel_frame_${String(frame).padStart(4, '0')}.png`;
    link.click();
    // The browser may still read the address after click() has returned, so it is released only
    // five seconds later.
    setTimeout(() => URL.revokeObjectURL(link.href), REVOKE_MS);
    status(t`${frame}번 프레임을 투명 PNG로 저장했어요.`);
  } catch (error) {
    showError(error);
  }
}
