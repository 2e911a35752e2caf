/** Makes subtitles of what is said in a clip. They come onto the timeline once the person has looked through them. */

import { normalizeVideo } from '#core/clips/playback.ts';
import { clipSpan, projectSeconds, SAME_TIME } from '#core/clips/time-span.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { playedLines, subtitleCues } from '#core/speech/subtitle-cues.ts';
import type { TranscriptLine } from '#core/speech/transcript-lines.ts';
import { showControls } from '../kit/control-states.ts';
import { control } from '../kit/elements.ts';
import { keyed, showIn, type View, view } from '../kit/view.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import { findDevice } from '../models/runtime.ts';
import type { ClipDialog } from '../session/editor-handles.ts';
import { addEditor } from '../session/editors.ts';
import { panels } from '../session/panels.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { clockTime } from '../session/time-format.ts';
import { beginDraft } from '../session/unfinished-work.ts';
import { createListening, noText, preselect, rememberSpeech, speechPreferences } from './listening.ts';
import type { Transcript } from './transcription.ts';

/** Subtitles of what is said in a file that aren't on the timeline yet. */
interface Review {
  /**
   * Times are seconds of the file. A removal replaces the array, while typing changes the text of
   * a line in place.
   */
  lines: readonly TranscriptLine[];
  /**
   * Set by typing or by removing a subtitle. It keeps the draft of holdCorrections open while a
   * clip still plays the lines.
   */
  isCorrected: boolean;
  /** What the dialog says of them. */
  text(): string;
}

/**
 * Has the start and end on the timeline, while `line` keeps those in the file. `line` must be the
 * very object held in the review, because typing writes to it and drop finds it by identity.
 */
type ShownCue = ReturnType<typeof playedLines<TranscriptLine>>[number];

/**
 * Both limits are allowed values. The message in start.onclick spells them out, so change them
 * together.
 */
const MIN_CHARS = 8;
const MAX_CHARS = 120;

/** When a clip plays which part of its file. */
function playedBy(clip: Layer) {
  // The start of the video is a time in the file, that of the span a time on the timeline, hence
  // the new name `offset`.
  const { start: offset, speed } = normalizeVideo(clip.video);
  // `length` counts seconds on the timeline. A clip from 10 to 14 with offset 3 and speed 2 has
  // length 4 and plays the file from 3 to 11.
  const { start, end } = clipSpan(clip, projectSeconds(session.state));
  return { start, offset, speed, length: end - start };
}

/**
 * Listening fills `reviews`, render shows what the current clip plays of them, and place moves
 * that to the timeline and drops it here. Handlers ask cuesOf anew each time, because the clip can
 * change while the dialog is open.
 */
export function installAutoSubtitles(): ClipDialog {
  const start = control<HTMLButtonElement>('autoSubtitleStart');
  const add = control<HTMLButtonElement>('autoSubtitleAdd');
  const chars = control<HTMLInputElement>('autoSubtitleChars');
  const list = control('autoSubtitleCues');
  /** By their file. Corrections outlast the closing of the dialog, and stay with what is said, wherever a clip plays that. */
  const reviews = new Map<string, Review>();
  let isAdding = false;
  // Does nothing at first, so that holdCorrections can call it without a check.
  let endDraft = () => {};

  const listening = createListening({
    prefix: 'autoSubtitle',
    close: control<HTMLButtonElement>('autoSubtitleCancel'),
    loopText: () => t('반복을 끈 뒤 자동 자막을 만드세요.'),
    onChange: () => render(),
  });

  // The default is evaluated at each call, so it gives the clip as it is at that moment, or
  // undefined once it is gone.
  const reviewOf = (clip = listening.clip) => clip && reviews.get(clip.src);

  /** The subtitles of a clip, by default of the one that the dialog is about. */
  function cuesOf(clip = listening.clip): ShownCue[] {
    const review = reviewOf(clip);
    if (!clip || !review) return [];
    const { loop, reverse, freeze } = normalizeVideo(clip.video);
    // Offset and speed alone can't place a line in a looped, reversed or frozen clip, so it gets
    // no subtitles. The comparison with undefined lets a freeze at 0 count too.
    return loop || reverse || freeze !== undefined ? [] : playedLines(review.lines, playedBy(clip));
  }

  function cueView({ start: time, line }: ShownCue, index: number): View {
    // The key is the start in the file, which stays the same when earlier lines go, whereas
    // `data-cue` follows the position. The input has no text here: render fills it.
    return keyed(
      String(line.from),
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

  // An element outside the list's items gives -1, at which an array has nothing, so the handlers
  // stop there.
  const placeOf = (element: Element) => Number(element.closest<HTMLElement>('[data-cue]')?.dataset.cue ?? -1);

  /** Takes subtitles out of those that wait for the timeline. */
  function drop(cues: readonly ShownCue[]): void {
    // Lines are compared as objects, not by their text or times, so two that say the same remain
    // distinct. It looks through the reviews of all files because place calls it after waiting,
    // when the dialog may have lost its clip.
    const dropped = new Set(cues.map(({ line }) => line));
    for (const review of reviews.values()) review.lines = review.lines.filter((line) => !dropped.has(line));
  }

  /** What other clips play of the file. A line that has begun in one of them ends there. */
  function linesElsewhere(clip: Layer): TranscriptLine[] {
    const { offset } = playedBy(clip);
    const own = new Set(cuesOf(clip).map(({ line }) => line));
    // With offset 10, a line from 4 to 12 is copied as 4 to 10 and one from 4 to 8 keeps its end.
    // From the offset on, lines that this clip shows are left out, since new ones replace them,
    // and the others stay whole.
    return (reviewOf(clip)?.lines ?? []).flatMap((line) => {
      if (line.from < offset - SAME_TIME) return { ...line, to: Math.min(line.to, offset) };
      return own.has(line) ? [] : line;
    });
  }

  // Call it after the lines have changed: holdCorrections counts what is left, and removing the
  // last subtitle must end the draft.
  function noteCorrection(): void {
    const review = reviewOf();
    if (review) review.isCorrected = true;
    holdCorrections();
  }

  /** Whoever closes the window is asked first, as long as a clip plays what was corrected. */
  function holdCorrections(): void {
    // The old draft ends before another begins, so at most one is open however often this runs.
    endDraft();
    const isWaiting = (clip: Layer) => reviewOf(clip)?.isCorrected && cuesOf(clip).length > 0;
    endDraft = session.state.layers.some(isWaiting) ? beginDraft() : () => {};
  }
  // Clips can come and go without this dialog, which changes whether a corrected line is still
  // played.
  addEditor({ refresh: holdCorrections });

  list.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button');
    const index = button ? placeOf(button) : -1;
    const cue = cuesOf()[index];
    if (!button || !cue) return;
    if (!button.matches('.cue-remove')) {
      // The player takes times of the file, so these come from the line and not from the cue.
      listening.player.play(listening.clip!.src, cue.line.from, cue.line.to);
      return;
    }
    drop([cue]);
    noteCorrection();
    render();
    const others = list.querySelectorAll<HTMLElement>('.cue-remove');
    // After the removal the same index holds the next subtitle. Removing the last of three looks
    // at 2, finds nothing and takes 1; when none is left, the focus goes to the start button.
    (others[index] ?? others[index - 1] ?? start).focus();
  });
  list.addEventListener('input', ({ target }) => {
    const field = target as HTMLInputElement;
    const cue = cuesOf()[placeOf(field)];
    if (!cue) return;
    // Changes the shared line, so other clips that play it get the new text too. The field shows
    // it already and needs no render.
    cue.line.text = field.value;
    noteCorrection();
  });

  function render(): void {
    const { isRunning } = listening;
    const cues = cuesOf();
    const { length } = cues;
    showIn(list, cues.map(cueView));
    for (const [index, field] of list.querySelectorAll('input').entries()) {
      const { text } = cues[index]!.line;
      // Setting the value of a field can move the caret, so a field that already has the text is
      // left alone.
      if (field.value !== text) field.value = text;
    }
    showControls({
      autoSubtitleReview: { hidden: !length },
      autoSubtitleChars: { disabled: isRunning },
      autoSubtitleStart: { disabled: isRunning, text: length ? t('다시 만들기') : t('자막 만들기') },
      autoSubtitleAdd: {
        hidden: !length,
        disabled: isRunning || isAdding,
        text: t('타임라인에 추가 ({0}개)', length),
      },
    });
    start.classList.toggle('main', !length);
  }

  /** What is said in a clip, as subtitles that fit it. */
  function linesOf(clip: Layer, { chunks, to }: Transcript): TranscriptLine[] {
    const played = playedBy(clip);
    const { start, offset, speed } = played;
    const { fps } = session.state;
    const cues = subtitleCues(chunks, { ...played, fps, maxChars: chars.valueAsNumber, audioEnd: to });
    // listen catches this and shows it. The earlier review stays, as it is replaced only after
    // this function returns.
    if (!cues.length) throw new Error(t('알아들을 수 있는 말소리를 찾지 못했습니다.'));
    // Turns a time on the timeline back into one of the file. With start 10, offset 3 and speed 2,
    // a cue at 12 was heard at 3 + (12 - 10) * 2 = 7.
    const heardAt = (time: number) => offset + (time - start) * speed;
    return cues.map((cue) => ({ from: heardAt(cue.start), to: heardAt(cue.end), text: cue.content }));
  }

  start.onclick = async () => {
    const maxChars = chars.valueAsNumber;
    // An empty field gives NaN, for which both comparisons are false, so the negated form refuses
    // it as well.
    if (!(maxChars >= MIN_CHARS && maxChars <= MAX_CHARS)) {
      listening.showError(new Error(t('한 자막의 최대 글자 수는 8~120으로 입력하세요.')));
      return;
    }
    rememberSpeech({ maxChars });
    const began = performance.now();
    await listening.listen((clip, transcript) => {
      const made = linesOf(clip, transcript);
      // Worked out once, because the text is made again when the language changes and the seconds
      // must not grow by then.
      const facts = [made.length, Math.round((performance.now() - began) / 1000)];
      const text = () =>
        t(
          '자막 {0}개를 만들었습니다 ({1}초). 들어 보고 문구를 고친 뒤 “타임라인에 추가”를 누르세요.',
          ...facts,
        );
      // Has to come before reviews.set, since it reads the previous review of the same file.
      const others = linesElsewhere(clip);
      const lines = [...others, ...made].sort((one, other) => one.from - other.from);
      // Newly made lines hold no corrections, so the mark passes on only together with lines kept
      // from before.
      const isCorrected = others.length > 0 && reviewOf(clip)!.isCorrected;
      reviews.set(clip.src, { lines, isCorrected, text });
      holdCorrections();
      listening.showStatus(text);
    });
  };

  async function place(cues: readonly ShownCue[]): Promise<void> {
    // Subtitles with nothing but spaces are not added, yet drop below takes them out along with
    // the rest.
    const placed = cues
      .map(({ start, end, line }) => ({ start, end, content: line.text.trim() }))
      .filter(({ content }) => content);
    if (!placed.length) throw new Error(t('추가할 자막이 없습니다.'));
    isAdding = true;
    render();
    await panels.textEditor?.addSubtitles(placed);
    // Comes after the wait, so that subtitles which could not be added stay in the dialog for
    // another try.
    drop(cues);
    holdCorrections();
    listening.dialog.close();
    status(t('자동 자막 {0}개를 타임라인에 추가했습니다. 되돌리려면 ⌘/Ctrl+Z.', placed.length));
  }

  add.onclick = async () => {
    listening.showError(null);
    await place(cuesOf()).catch(listening.showError);
    // Reached after a failure too, since the catch above has shown it; otherwise the button would
    // stay disabled.
    isAdding = false;
    render();
  };

  const stored = speechPreferences();
  preselect(control<HTMLSelectElement>('autoSubtitleModel'), stored.model);
  preselect(control<HTMLSelectElement>('autoSubtitleLanguage'), stored.language);
  if (stored.maxChars) chars.value = String(stored.maxChars);

  return {
    open(clip) {
      if (!listening.begins(clip)) return;
      // Subtitles left from an earlier run bring back their message; otherwise the status is
      // emptied.
      listening.showStatus(cuesOf().length ? reviewOf()!.text : noText);
      void findDevice().then(({ webgpu }) => {
        control('autoSubtitleGpu').hidden = webgpu;
      });
      render();
      showDialog(listening.dialog);
    },
  };
}
