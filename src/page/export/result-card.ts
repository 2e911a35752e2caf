/**
 * The card that shows an export, the person's or an agent's. One runs at a time: while it does, the export button
 * is off, and the card's own button cancels it.
 */
import { t } from '#core/language/i18n.ts';
import { holdMedia } from '#core/media/media-holds.ts';
import { activeElement, control } from '../kit/elements.ts';
import { enable } from '../kit/keep-focus.ts';
import { setPlaying } from '../session/clock.ts';
import { addEditor } from '../session/editors.ts';
import { messageForPeople } from '../session/refusals.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { exportCanceled } from './export-cancel.ts';
import { releaseDownload } from './file-sink.ts';

let running: AbortController | null = null;
/** Another project may open while the film of this one is made. */
let releaseMedia = () => {};

const HIDDEN_AT_FIRST = [
  ...['downloads', 'resultVideo', 'resultImage', 'savedFile', 'exportReceipt', 'png', 'mov', 'mp4'],
  'cancelExport',
];

/** Makes the card ready for a new export. */
export function resetResult(title: string): void {
  control('result').hidden = false;
  const { href } = control<HTMLAnchorElement>('savedFile');
  if (href.startsWith('blob:')) releaseDownload(href);
  for (const id of HIDDEN_AT_FIRST) control(id).hidden = true;
  control<HTMLVideoElement>('resultVideo').pause();
  showProgress(0, title);
}

export function showProgress(percent: number | null, text?: string): void {
  if (percent !== null) control<HTMLProgressElement>('progress').value = percent;
  if (text !== undefined) control('renderStatus').textContent = text;
}

/** Why there is no file. */
export function showFailure(error: Error): void {
  const isCanceled = error.name === 'AbortError';
  showProgress(null, isCanceled ? t('출력을 취소했어요') : `${t('출력 실패')} · ${messageForPeople(error)}`);
}

type FileLink = 'savedFile' | 'exportReceipt';

/** Puts a finished file of the page behind one of the card's links. */
export function offerFile(link: FileLink, address: string, name: string): void {
  const element = offerLink(link, address);
  element.download = name;
  element.onclick = null;
}

/** For a file that lies elsewhere: `save` fetches it once the person wants it. */
export function offerSaving(link: FileLink, save: () => void): void {
  // The address of a link shows under the pointer, and nobody needs to read where the file lies.
  const element = offerLink(link, '#');
  element.removeAttribute('download');
  element.onclick = (event) => {
    event.preventDefault();
    save();
  };
}

function offerLink(link: FileLink, address: string): HTMLAnchorElement {
  const element = control<HTMLAnchorElement>(link);
  element.href = address;
  element.hidden = false;
  control('downloads').hidden = false;
  return element;
}

export function playResult(address: string): void {
  const video = control<HTMLVideoElement>('resultVideo');
  video.src = address;
  video.hidden = false;
}

/** Its signal cancels the export. The caller has seen that `session.exporting` is false. */
export function beginExport(title: string): AbortController {
  session.exporting = true;
  releaseMedia = holdMedia();
  running = new AbortController();
  enable(control('render'), false);
  resetResult(title);
  control('cancelExport').hidden = false;
  return running;
}

/** Whoever began the export by keys goes on at its card. */
export function turnToResult(): void {
  if (control('render').matches(':focus-visible')) control('cancelExport').focus();
}

export function endExport(): void {
  session.exporting = false;
  releaseMedia();
  running = null;
  // Whoever closed it meanwhile finds the file, or learns why there is none.
  control('result').hidden = false;
  const waits = activeElement() === control('cancelExport');
  control('cancelExport').hidden = true;
  enable(control('render'), true);
  if (waits) control(control('savedFile').checkVisibility() ? 'savedFile' : 'closeResult').focus();
}

export function installResultCard(): void {
  control('cancelExport').onclick = () => running?.abort(exportCanceled());
  control('closeResult').onclick = () => {
    const card = control('result');
    if (card.contains(activeElement())) control('render').focus();
    card.hidden = true;
    if (running)
      status(t('계속 내보내는 중입니다. 파일 메뉴의 “내보내기”에서 다시 보거나 취소할 수 있습니다.'));
    // It would go on sounding, out of reach.
    control<HTMLVideoElement>('resultVideo').pause();
  };
  playAlone(control('resultVideo'));
}

/** The film and the stage would sound over each other. */
function playAlone(film: HTMLVideoElement): void {
  let wasPlaying = false;
  film.addEventListener('play', () => session.playing && setPlaying(false));
  addEditor({
    frameDrawn() {
      if (session.playing && !wasPlaying) film.pause();
      wasPlaying = session.playing;
    },
  });
}
