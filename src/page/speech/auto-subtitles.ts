/** Makes subtitles of what is said in a clip. They come onto the timeline once the person has looked through them. */

import { normalizeVideo } from '#core/clips/playback.ts';
import { clipSpan, projectSeconds } from '#core/clips/time-span.ts';
import type { Cue } from '#core/graphics/text/subtitles.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { subtitleCues } from '#core/speech/subtitle-cues.ts';
import { showControls } from '../kit/control-states.ts';
import { control } from '../kit/elements.ts';
import { keyed, showIn, type View, view } from '../kit/view.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import { findDevice } from '../models/runtime.ts';
import type { ClipDialog } from '../session/editor-handles.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { clockTime } from '../session/time-format.ts';
import { beginDraft } from '../session/unfinished-work.ts';
import { createListening, noText, preselect, rememberSpeech, speechPreferences } from './listening.ts';
import type { Transcript } from './transcription.ts';

/** Subtitles that aren't on the timeline yet. */
interface Review {
  cues: ReviewedCue[];
  /** What the dialog says of them. */
  text(): string;
  /** Somebody has corrected them, who would lose that with the page. */
  endDraft?(): void;
}

interface ReviewedCue extends Cue {
  /** Seconds of the source. */
  from: number;
  to: number;
}

const MIN_CHARS = 8;
const MAX_CHARS = 120;

/** What a clip plays of which file, and when. However loud it is, the same is said. */
function playedBy({ src, timing, video }: Layer): string {
  const { start, end, speed, loop, reverse, freeze } = normalizeVideo(video);
  return JSON.stringify([src, timing?.start, timing?.end, start, end, speed, loop, reverse, freeze]);
}

export function installAutoSubtitles(): ClipDialog {
  const start = control<HTMLButtonElement>('autoSubtitleStart');
  const add = control<HTMLButtonElement>('autoSubtitleAdd');
  const chars = control<HTMLInputElement>('autoSubtitleChars');
  const list = control('autoSubtitleCues');
  /** By what their clip plays: they fit nothing else. Corrections outlast the closing of the dialog, and other clips in it. */
  const reviews = new Map<string, Review>();
  let review: Review | undefined;
  let isAdding = false;

  const listening = createListening({
    prefix: 'autoSubtitle',
    close: control<HTMLButtonElement>('autoSubtitleCancel'),
    loopText: () => t('반복을 끈 뒤 자동 자막을 만드세요.'),
    onChange: () => render(),
  });

  function cueView({ start: time, from }: ReviewedCue, index: number): View {
    return keyed(
      String(from),
      view(
        'li',
        { 'data-cue': index },
        view('button', { type: 'button', class: 'cue-time', title: t('이 자막 듣기') }, clockTime(time)),
        view('input', { type: 'text', 'aria-label': t('자막 {0} 문구', index + 1) }),
        view(
          'button',
          { type: 'button', class: 'cue-remove', 'data-once': '', title: t('이 자막 빼기') },
          '×',
        ),
      ),
    );
  }

  const cueAt = (element: Element) => Number(element.closest<HTMLElement>('[data-cue]')?.dataset.cue ?? -1);

  function removeCue(index: number): void {
    review?.cues.splice(index, 1);
    noteCorrection();
    render();
    const others = list.querySelectorAll<HTMLElement>('.cue-remove');
    (others[index] ?? others[index - 1] ?? start).focus();
  }

  list.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button');
    const index = button ? cueAt(button) : -1;
    const cue = review?.cues[index];
    if (!button || !cue) return;
    if (button.matches('.cue-remove')) removeCue(index);
    else if (listening.clip) listening.player.play(listening.clip.src, cue.from, cue.to);
  });
  list.addEventListener('input', ({ target }) => {
    const field = target as HTMLInputElement;
    const cue = review?.cues[cueAt(field)];
    if (!cue) return;
    cue.content = field.value;
    noteCorrection();
  });

  function noteCorrection(): void {
    if (review) review.endDraft ??= beginDraft();
  }

  function drop(played: string): void {
    reviews.get(played)?.endDraft?.();
    reviews.delete(played);
  }

  function render(): void {
    const { isRunning } = listening;
    const cues = review?.cues ?? [];
    showIn(list, cues.map(cueView));
    for (const [index, field] of list.querySelectorAll('input').entries()) {
      const { content } = cues[index]!;
      if (field.value !== content) field.value = content;
    }
    showControls({
      autoSubtitleReview: { hidden: !review },
      autoSubtitleChars: { disabled: isRunning },
      autoSubtitleStart: { disabled: isRunning, text: review ? t('다시 만들기') : t('자막 만들기') },
      autoSubtitleAdd: {
        hidden: !review,
        disabled: isRunning || isAdding || !cues.length,
        text: t('타임라인에 추가 ({0}개)', cues.length),
      },
    });
    start.classList.toggle('main', !review);
  }

  function cuesOf(clip: Layer, { chunks, to }: Transcript): ReviewedCue[] {
    const { start: offset, speed } = normalizeVideo(clip.video);
    const { start, end } = clipSpan(clip, projectSeconds(session.state));
    const cues = subtitleCues(chunks, {
      ...{ start, offset, speed, length: end - start, fps: session.state.fps },
      ...{ maxChars: chars.valueAsNumber, audioEnd: to },
    });
    if (!cues.length) throw new Error(t('알아들을 수 있는 말소리를 찾지 못했습니다.'));
    const heardAt = (time: number) => offset + (time - start) * speed;
    return cues.map((cue) => ({ ...cue, from: heardAt(cue.start), to: heardAt(cue.end) }));
  }

  start.onclick = async () => {
    const maxChars = chars.valueAsNumber;
    if (!(maxChars >= MIN_CHARS && maxChars <= MAX_CHARS)) {
      listening.showError(new Error(t('한 자막의 최대 글자 수는 8~120으로 입력하세요.')));
      return;
    }
    rememberSpeech({ maxChars });
    const began = performance.now();
    await listening.listen((clip, transcript) => {
      const cues = cuesOf(clip, transcript);
      const made = [cues.length, Math.round((performance.now() - began) / 1000)];
      const text = () =>
        t(
          '자막 {0}개를 만들었습니다 ({1}초). 들어 보고 문구를 고친 뒤 “타임라인에 추가”를 누르세요.',
          ...made,
        );
      review = { cues, text };
      drop(playedBy(clip));
      reviews.set(playedBy(clip), review);
      listening.showStatus(text);
    });
  };

  async function place(made: Review): Promise<void> {
    const played = listening.clip && playedBy(listening.clip);
    if (!played || reviews.get(played) !== made) {
      throw new Error(t('클립이 바뀌어 자막 시간이 맞지 않습니다. 다시 만드세요.'));
    }
    const placed = made.cues
      .map(({ start, end, content }) => ({ start, end, content: content.trim() }))
      .filter(({ content }) => content);
    if (!placed.length) throw new Error(t('추가할 자막이 없습니다.'));
    isAdding = true;
    render();
    await panels.textEditor?.addSubtitles(placed);
    drop(played);
    review = undefined;
    listening.dialog.close();
    status(t('자동 자막 {0}개를 타임라인에 추가했습니다. 되돌리려면 ⌘/Ctrl+Z.', placed.length));
  }

  add.onclick = async () => {
    if (!review) return;
    listening.showError(null);
    await place(review).catch(listening.showError);
    isAdding = false;
    render();
  };

  const stored = speechPreferences();
  preselect(control<HTMLSelectElement>('autoSubtitleModel'), stored.model);
  preselect(control<HTMLSelectElement>('autoSubtitleLanguage'), stored.language);
  if (stored.maxChars) chars.value = String(stored.maxChars);

  return {
    open(clip) {
      if (!listening.begins(clip) || !listening.clip) return;
      review = reviews.get(playedBy(listening.clip));
      listening.showStatus(review?.text ?? noText);
      void findDevice().then(({ webgpu }) => {
        control('autoSubtitleGpu').hidden = webgpu;
      });
      render();
      showDialog(listening.dialog);
    },
  };
}
