/** What both dialogs that listen to a clip share: the choice of a model and a language, progress, stopping, failures. */
import { isRecord } from '#core/base/checks.ts';
import { normalizeVideo } from '#core/clips/playback.ts';
import { playedPart } from '#core/edits/groups/cut-away.ts';
import { locale, onLocaleChange, t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { showControl } from '../kit/control-states.ts';
import { control } from '../kit/elements.ts';
import { readPreference, storePreference } from '../kit/preferences.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import { createRangePlayer, type RangePlayer } from '../media/range-player.ts';
import { setPlaying } from '../session/clock.ts';
import { addEditor } from '../session/editors.ts';
import { tellOfSelection } from '../session/selection.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { modelHint, progressText, speechError } from './speech-texts.ts';
import {
  knownTranscript,
  type ListeningProgress,
  modelStatus,
  type SpeechChoice,
  type Transcript,
  transcribeClip,
} from './transcription.ts';

/** The last choices, for both dialogs. */
const PREFERENCE = 'vimbrel.autoSubtitles';

export type SpeechPreferences = Partial<Record<keyof SpeechChoice | 'maxChars', unknown>>;

/** At first, what is said is taken for the person's own language. */
export function speechPreferences(): SpeechPreferences {
  const preferences: SpeechPreferences = { language: locale };
  try {
    const stored: unknown = JSON.parse(readPreference(PREFERENCE) ?? '{}');
    return isRecord(stored) ? { ...preferences, ...stored } : preferences;
  } catch {
    return preferences;
  }
}

export const rememberSpeech = (changes: SpeechPreferences) =>
  storePreference(PREFERENCE, JSON.stringify({ ...speechPreferences(), ...changes }));

/** Shows a stored choice, if the list still has it. */
export function preselect(list: HTMLSelectElement, value: unknown): void {
  if ([...list.options].some((option) => option.value === value)) list.value = String(value);
}

export interface ListeningOptions {
  /** What the ids of the dialog's elements begin with. */
  prefix: 'autoSubtitle' | 'script';
  /** The button that closes the dialog, and stops what runs. */
  close: HTMLButtonElement;
  /** Why a looping clip is refused. */
  loopText(): string;
  /** Listening began or ended, or the open dialog is to show the document, or another language. */
  onChange(): void;
}

export interface Listening {
  readonly dialog: HTMLDialogElement;
  readonly isRunning: boolean;
  readonly player: RangePlayer;
  /** The clip that the dialog is about, as it is heard now. */
  readonly clip: Layer | undefined;
  choice(): SpeechChoice;
  /** Shows the dialog for a clip. False when it shows already or can't be about this clip: the status line says why. */
  begins(clip: Layer | undefined): boolean;
  /** Listens and hands over what was said. Whatever fails shows in the dialog. */
  listen(use: (clip: Layer, transcript: Transcript) => void): Promise<void>;
  showModelHint(): Promise<void>;
  /** The text follows the language. */
  showStatus(text: () => string): void;
  /** Shows a failure, or nothing for none. */
  showError(error: unknown): void;
}

export const noText = () => '';

export function createListening({ prefix, close, loopText, onChange }: ListeningOptions): Listening {
  const part = <Kind extends HTMLElement>(name: string) => control<Kind>(prefix + name);
  const dialog = part<HTMLDialogElement>('Dialog');
  const model = part<HTMLSelectElement>('Model');
  const language = part<HTMLSelectElement>('Language');
  const progress = part<HTMLProgressElement>('Progress');
  let running: AbortController | null = null;
  let clipId: string | null = null;
  let statusText = noText;

  const showStatus = (text: () => string) => {
    statusText = text;
    showControl(part('Status'), { text: text() });
  };
  const showError = (error: unknown) => {
    part('Error').textContent = error ? speechError(error) : '';
    part('Error').hidden = !error;
  };
  const player = createRangePlayer(showError);

  function showProgress(news: ListeningProgress): void {
    const value = progressText(news)[1];
    showStatus(() => progressText(news)[0]);
    if (value === null) progress.removeAttribute('value');
    else progress.value = value;
  }

  function setRunning(controller: AbortController | null): void {
    running = controller;
    const isRunning = controller !== null;
    progress.hidden = !isRunning;
    model.disabled = isRunning;
    language.disabled = isRunning;
    refresh();
    // The button that began it is off now, and keys that no control has would reach the editor.
    if (isRunning) close.focus();
  }

  function refresh(): void {
    const { clip } = listening;
    if (clip) showControl(part('Name'), { text: clip.name });
    showControl(close, { text: running ? t('중지') : t('닫기') });
    showStatus(statusText);
    onChange();
  }

  async function showModelHint(): Promise<void> {
    const asked = model.value;
    const text = modelHint(await modelStatus(asked as SpeechChoice['model']));
    if (asked === model.value) part('Cache').textContent = text;
  }

  close.onclick = () => {
    if (running) running.abort();
    else dialog.close();
  };
  dialog.addEventListener('close', () => {
    player.stop();
    // Another project has opened: nobody waits for it any more.
    if (!listening.clip) running?.abort();
  });
  dialog.addEventListener('keydown', (event) => {
    // Its keys are none of the editor's shortcuts.
    event.stopPropagation();
    if (running && event.key === 'Escape') event.preventDefault();
  });
  model.addEventListener('change', () => void showModelHint());
  onLocaleChange(() => void showModelHint());
  addEditor({
    refresh() {
      if (dialog.open) refresh();
    },
  });

  const listening: Listening = {
    dialog,
    player: {
      stop: player.stop,
      play(...range) {
        setPlaying(false);
        player.play(...range);
      },
    },
    get isRunning() {
      return running !== null;
    },
    get clip() {
      const clip = session.state.layers.find(({ id }) => id === clipId);
      return clip && playedPart(session.state, clip);
    },
    choice: () => ({ model: model.value, language: language.value }) as SpeechChoice,
    begins(clip) {
      if (running) {
        showDialog(dialog);
        return false;
      }
      const video = clip?.video && normalizeVideo(clip.video);
      if (!clip || !video?.hasAudio) {
        tellOfSelection(t('소리가 있는 영상·음성 클립을 선택하세요.'));
        return false;
      }
      if (video.loop) {
        status(loopText());
        return false;
      }
      clipId = clip.id;
      showControl(part('Name'), { text: clip.name });
      showError(null);
      void showModelHint();
      return true;
    },
    async listen(use) {
      const controller = new AbortController();
      rememberSpeech(listening.choice());
      showError(null);
      player.stop();
      setRunning(controller);
      const current = () => {
        if (listening.clip) return listening.clip;
        throw new Error(t('클립이 삭제되었습니다.'));
      };
      try {
        const options = { ...listening.choice(), signal: controller.signal, onProgress: showProgress };
        let transcript: Transcript | null = null;
        while (!transcript) {
          await transcribeClip(current(), options);
          // Meanwhile an agent may have given the clip another file, or more of its own.
          transcript = knownTranscript(current(), options);
        }
        showStatus(noText);
        use(current(), transcript);
      } catch (error) {
        showStatus(noText);
        showError(error);
      } finally {
        setRunning(null);
        void showModelHint();
      }
    },
    showModelHint,
    showStatus,
    showError,
  };
  return listening;
}
