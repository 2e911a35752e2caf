/**
 * Films are loaded a few at a time: of a page that loads some eighty at once the browser forgets a part. And it puts off those
 * of a page that nobody sees, until something was played there.
 */
import { createGate } from '#core/base/gate.ts';
import { t } from '#core/language/i18n.ts';
import { whenSeen } from '../kit/seen-time.ts';
import { createVideo, type WaitVideoOptions, waitVideo } from './video-lifecycle.ts';

const MOST_AT_ONCE = 8;
/** Milliseconds after which a wait for the person is worth telling. */
const TELL_AFTER = 2000;

const pass = createGate(MOST_AT_ONCE);
let tell: (text: string) => void = () => {};
let played: Promise<void> | undefined;
let isPutOff = false;

/** Takes a film's turn to load, for as long as the job runs. Whoever runs it mustn't ask for another turn meanwhile. */
export const inTurn = <T>(load: () => Promise<T>, signal?: AbortSignal): Promise<T> =>
  pass(async () => {
    await mayLoad();
    signal?.throwIfAborted();
    return load();
  }, signal);

/** Gives an element that its caller keeps its film, and waits for the first picture. */
export function loadVideo(
  video: HTMLVideoElement,
  address: string,
  { signal, timeout }: Omit<WaitVideoOptions, 'action'> = {},
): Promise<void> {
  const action = () => {
    video.src = address;
  };
  return inTurn(() => waitVideo(video, 'loadeddata', { action, signal, timeout }), signal);
}

/** To be called once, at the start of the page. Resolves when films load. `status` shows a text to the person. */
export async function loadUnseen(status: (text: string) => void): Promise<void> {
  tell = status;
  isPutOff = document.hidden;
  await mayPlay();
  isPutOff = false;
}

/** Whether a film that was given its file now would wait until the page is seen, whatever is played meanwhile. */
export const putsFilmsOff = () => isPutOff;

/** Some browsers refuse to play anything until the page is seen, and others give no answer. */
function mayPlay(): Promise<void> {
  played ??= playPicture().catch(whenSeen);
  return Promise.race([played, whenSeen()]);
}

async function mayLoad(): Promise<void> {
  if (!document.hidden) return;
  let isTold = false;
  const timer = setTimeout(() => {
    isTold = true;
    tell(t('이 탭을 열면 영상을 이어서 읽습니다.'));
  }, TELL_AFTER);
  await mayPlay();
  clearTimeout(timer);
  if (isTold) tell(t('영상을 이어서 읽는 중…'));
}

/** Plays a film of one picture without sound, which needs no press. */
async function playPicture(): Promise<void> {
  const canvas = document.createElement('canvas');
  const paint = () => canvas.getContext('2d')!.fillRect(0, 0, 1, 1);
  paint();
  const stream = canvas.captureStream();
  const film = createVideo();
  film.srcObject = stream;
  try {
    const playing = film.play();
    // The stream begins with the next change.
    paint();
    await playing;
  } finally {
    for (const track of stream.getTracks()) track.stop();
    film.srcObject = null;
  }
}
