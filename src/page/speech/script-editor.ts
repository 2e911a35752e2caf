/** Cuts a clip by deleting lines of what is said in it. */
import { normalizeVideo } from '#core/clips/playback.ts';
import { clipSpan, projectSeconds } from '#core/clips/time-span.ts';
import type { KeptPart } from '#core/edits/silence.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer } from '#core/records/project.ts';
import { keepAfterCuts, removedRanges } from '#core/speech/script-cuts.ts';
import { type TranscriptLine, transcriptLines } from '#core/speech/transcript-lines.ts';
import { showControls } from '../kit/control-states.ts';
import { control } from '../kit/elements.ts';
import { keyed, showIn, type View, view } from '../kit/view.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import { seekTo } from '../session/clock.ts';
import { keepClipParts, type SoundPartners, soundPartners } from '../session/commands/clip-parts.ts';
import type { ClipDialog } from '../session/editor-handles.ts';
import { session } from '../session/session.ts';
import { status } from '../session/status.ts';
import { clockTime } from '../session/time-format.ts';
import { createListening, noText, preselect, speechPreferences } from './listening.ts';
import { knownTranscript, playedRange, type Transcript } from './transcription.ts';

/**
 * The longest line in characters, apart from the limit that the person sets for subtitles.
 */
const LINE_CHARS = 40;

/** What is shown of a clip. */
interface Script {
  clipId: string;
  /** The file in which this was said. */
  src: string;
  /**
   * open compares this object by identity to tell whether the lines and marks still hold.
   */
  transcript: Transcript;
  lines: TranscriptLine[];
  /** Indexes of the lines to delete. */
  marked: Set<number>;
}

/** Whether the clip plays the line. Cuts may have shaved a little off it. */
function isPlayed({ from, to }: TranscriptLine, clip: Layer): boolean {
  // Both ranges are in seconds of the file. The overlap is negative when they lie apart.
  const played = playedRange(clip);
  const overlap = Math.min(to, played.to) - Math.max(from, played.from);
  // A line of 2 seconds needs 0.3 seconds within the clip, one of 0.4 seconds needs half of
  // itself, 0.2.
  return overlap >= Math.min(0.3, (to - from) / 2);
}

/**
 * Gives pairs of start and end in seconds of the file, which may reach beyond what the clip plays.
 */
function rangesOf({ lines, marked, transcript }: Script) {
  return removedRanges(lines, marked, transcript);
}

/** How long the marked lines last on the timeline, in seconds. */
function markedSeconds(script: Script, clip: Layer): number {
  const played = playedRange(clip);
  // If the clip plays 10 to 20, a range from 18 to 24 gives 2 seconds and one from 25 to 27 gives
  // -5, which the sum counts as 0. At speed 2 those 2 seconds last 1 on the timeline.
  const heard = rangesOf(script).map(([from, to]) => Math.min(to, played.to) - Math.max(from, played.from));
  return heard.reduce((sum, length) => sum + Math.max(0, length), 0) / normalizeVideo(clip.video).speed;
}

/**
 * The parts are in seconds on the timeline, counted from the start of the clip. It throws when a
 * cut would leave nothing or change nothing, before the document is touched.
 */
function keptParts(script: Script, clip: Layer): KeptPart[] {
  const { fps } = session.state;
  const { start, end } = clipSpan(clip, projectSeconds(session.state));
  const length = end - start;
  const kept = keepAfterCuts(rangesOf(script), normalizeVideo(clip.video), length, fps);
  const [first] = kept;
  if (!first) {
    throw new Error(t('모든 문장을 지우면 남는 부분이 없습니다. 필요 없으면 클립을 삭제하세요.'));
  }
  // One part that covers the clip to within a frame means that nothing was cut. At 30 frames per
  // second, a clip of 5 seconds counts as whole from about 4.967 on.
  if (kept.length === 1 && first[0] < 1e-6 && first[1] >= length - 1 / fps) {
    throw new Error(t('지울 문장이 클립 안에 없습니다.'));
  }
  return kept;
}

/** One undo step. Tells whether the document took it: if not, the status line says why. */
function cut(clip: Layer, keep: readonly KeptPart[], pack: boolean, lines: number): boolean {
  const { pictures, ambiguous } = soundPartners(clip);
  // Refused before anything is cut, since it is open which picture belongs to the sound.
  if (ambiguous) {
    throw new Error(
      t(
        '같은 파일·같은 시간의 영상 클립이 여러 개라 함께 자를 화면을 정할 수 없습니다. 겹친 복제본을 지운 뒤 다시 시도하세요.',
      ),
    );
  }
  // The pictures are cut in the same call, which keeps sound and picture together in a single undo
  // step.
  const cuts = keepClipParts(clip, keep, pack, { with: pictures });
  if (!cuts) return false;
  // The order is that of the placeholders in both texts below. The invisible word joiner makes the
  // last text a different string from the plain word, so keep it when editing.
  const values = [lines, cuts.removed.toFixed(1), pictures.length ? t('화면과 소리') : t('소리\u2060')];
  const text = pack
    ? t('대본에서 {0}문장({1}초)의 {2}를 지우고 남은 부분을 앞으로 붙였습니다.', ...values)
    : t('대본에서 {0}문장({1}초)의 {2}를 지웠습니다. 남은 부분은 원래 자리에 있습니다.', ...values);
  status(text + t(' 되돌리려면 ⌘/Ctrl+Z.'));
  return true;
}

/** What a cut of the clip reaches. */
function scopeText({ pictures: [picture], ambiguous, video }: SoundPartners): string {
  // Comes before the picture is named, because cut refuses an ambiguous clip even if it has one.
  if (ambiguous) {
    return t('같은 파일·같은 시간의 영상 클립이 여러 개라 자를 수 없습니다. 겹친 복제본을 지우세요.');
  }
  if (picture) return t('영상 “{0}”의 화면도 같은 구간을 함께 자릅니다.', picture.name);
  return video
    ? t('이 영상 클립의 화면과 소리를 함께 자릅니다.')
    : t('이 음성 클립만 자릅니다. 짝이 되는 영상 클립(같은 파일·같은 시간)을 찾지 못했습니다.');
}

/**
 * A script holds the lines and marks for one clip and one file. show replaces it, clicks change
 * its marks, render draws it, and apply turns the marks into a cut and clears it. Both lists of
 * choices are copied from the subtitle dialog, whose elements must therefore exist by now.
 */
export function installScriptEditor(): ClipDialog {
  const search = control<HTMLInputElement>('scriptSearch');
  const list = control('scriptLines');
  const model = control<HTMLSelectElement>('scriptModel');
  const language = control<HTMLSelectElement>('scriptLanguage');
  let script: Script | null = null;

  for (const [choices, other] of [
    [model, 'autoSubtitleModel'],
    [language, 'autoSubtitleLanguage'],
  ] as const) {
    // An element has one place in the document, so appending the options themselves would take
    // them out of the other dialog.
    choices.append(...[...control<HTMLSelectElement>(other).options].map((option) => option.cloneNode(true)));
  }

  const listening = createListening({
    prefix: 'script',
    close: control<HTMLButtonElement>('scriptClose'),
    loopText: () => t('반복을 끈 뒤 대본으로 편집하세요.'),
    onChange: () => render(),
  });

  const sought = () => search.value.trim();
  // Every text includes the empty string, so without the first check an empty search would find
  // all lines.
  const isFound = ({ text }: TranscriptLine) => sought() !== '' && text.includes(sought());

  /** When a line is heard on the timeline, in seconds. */
  function timeOf({ from }: TranscriptLine, clip: Layer): number {
    // For a clip at 10 with video start 3 and speed 2, a line from 7 is heard at 10 + (7 - 3) / 2
    // = 12. A line that begins before the clip's part is given the start of the clip.
    const { start, speed } = normalizeVideo(clip.video);
    return clipSpan(clip, projectSeconds(session.state)).start + (Math.max(from, start) - start) / speed;
  }

  function lineView(line: TranscriptLine, index: number, clip: Layer, isMarked: boolean): View {
    const title = isMarked ? t('누르면 다시 남깁니다') : t('누르면 지울 문장으로 표시합니다');
    // The index is a stable key, as the lines of a script keep their order and number until
    // another script replaces it.
    return keyed(
      String(index),
      view(
        'li',
        { 'data-line': index, class: isFound(line) ? 'found' : '' },
        view(
          'button',
          { type: 'button', class: 'cue-time', title: t('이 문장 듣기') },
          clockTime(timeOf(line, clip)),
        ),
        view(
          'button',
          { type: 'button', class: 'script-line', 'aria-pressed': String(isMarked), title },
          line.text,
        ),
      ),
    );
  }

  list.addEventListener('click', ({ target }) => {
    const { clip } = listening;
    const button = (target as Element).closest('button');
    // Outside a line this is NaN, which finds no line, so the check below ends the click.
    const index = Number(button?.closest<HTMLElement>('[data-line]')?.dataset.line);
    const line = script?.lines[index];
    if (!button || !script || !line || !clip) return;
    if (button.matches('.cue-time')) {
      // seekTo counts in frames, the player in seconds of the file.
      seekTo(timeOf(line, clip) * session.state.fps);
      listening.player.play(clip.src, line.from, line.to);
      return;
    }
    // delete tells whether the mark was there, so one click sets it and the next takes it away.
    if (!script.marked.delete(index)) script.marked.add(index);
    render();
  });

  function render(): void {
    const { clip, isRunning } = listening;
    // show calls render again, but by then the script is null or has the new file, so this branch
    // isn't entered twice.
    if (script && clip && clip.src !== script.src) {
      // An agent has given the clip another file, in which other things are said at these times.
      show(known());
      // Has to follow show, which clears the error.
      listening.showError(new Error(t('작업이 변경되었습니다. 다시 시도하세요.')));
      return;
    }
    const { lines = [], marked = new Set() } = script ?? {};
    // The entries keep each line's index in the whole script, which the marks and click handler
    // use, even when lines outside the clip are left out.
    const heard = clip ? [...lines.entries()].filter(([, line]) => isPlayed(line, clip)) : [];
    showIn(
      list,
      heard.map(([index, line]) => lineView(line, index, clip!, marked.has(index))),
    );
    // This is text once something is marked, so even "0.0" counts as true and the summary appears.
    const seconds = script && clip && marked.size && markedSeconds(script, clip).toFixed(1);
    showControls({
      scriptTools: { hidden: !script },
      scriptListen: { disabled: isRunning, text: script ? t('다시 받아쓰기') : t('받아쓰기') },
      scriptSummary: { text: seconds ? t('지울 문장 {0}개 · 약 {1}초', marked.size, seconds) : '' },
      scriptApplyKeep: { disabled: isRunning || !marked.size },
      scriptApplyPack: { disabled: isRunning || !marked.size },
    });
    if (clip) showReach(soundPartners(clip));
  }

  function showReach(partners: SoundPartners): void {
    const note = t(
      '“지우고 붙이기”는 같은 그룹의 다른 멤버 {0}개를 옮기지 않으므로 그 뒤로는 시간이 어긋날 수 있습니다.',
      partners.others,
    );
    showControls({
      scriptScope: { text: scopeText(partners) },
      scriptPackNote: { text: partners.others ? note : '' },
    });
    control('scriptScope').className = partners.ambiguous ? 'warning' : 'hint';
  }

  // A transcript needs a clip: known gives null without one, and listen checks for it before
  // handing over. Marks start empty each time, so call render instead to keep them.
  function show(transcript: Transcript | null): void {
    const { clip } = listening;
    script = transcript && {
      clipId: clip!.id,
      src: clip!.src,
      transcript,
      lines: transcriptLines(transcript.chunks, { maxChars: LINE_CHARS, audioEnd: transcript.to }),
      marked: new Set(),
    };
    // What was heard may lie in other parts of the same film.
    const isSilent = script && !(clip && script.lines.some((line) => isPlayed(line, clip)));
    // Without a script the tools are hidden and listening can be started again.
    if (isSilent) script = null;
    listening.showError(isSilent ? new Error(t('알아들을 수 있는 말소리를 찾지 못했습니다.')) : null);
    render();
  }

  async function hear(): Promise<void> {
    // Old lines and marks go before listening starts, so they are gone even if it fails or is
    // stopped.
    show(null);
    await listening.listen((_, transcript) => show(transcript));
  }

  // Depends on the chosen model and language as well as on the clip, so it must be asked again
  // after either changes.
  const known = () => (listening.clip ? knownTranscript(listening.clip, listening.choice()) : null);

  function apply(pack: boolean): void {
    try {
      const { clip } = listening;
      if (!clip || !script) throw new Error(t('클립이 삭제되었습니다.'));
      // keptParts may throw, which leaves the document as it was and keeps the marks for another
      // try.
      const isCut = cut(clip, keptParts(script, clip), pack, script.marked.size);
      // The status line lies behind the dialog.
      if (!isCut) throw new Error(control('status').textContent);
      // The cut has used up the marks, so the next opening builds its lines anew.
      script = null;
      listening.dialog.close();
    } catch (error) {
      listening.showError(error);
    }
  }

  control('scriptListen').onclick = () => void hear();
  // Another choice shows what is already known for it, or an empty list, and does not start
  // listening by itself.
  for (const choices of [model, language]) choices.addEventListener('change', () => show(known()));
  search.oninput = render;
  control('scriptMarkFound').onclick = () => {
    const { clip } = listening;
    if (!script || !clip) return;
    for (const [index, line] of script.lines.entries()) {
      // Lines that the clip doesn't play aren't in the list, so they must not be marked unseen.
      // Earlier marks stay.
      if (isFound(line) && isPlayed(line, clip)) script.marked.add(index);
    }
    render();
  };
  control('scriptClearMarks').onclick = () => {
    script?.marked.clear();
    render();
  };
  control('scriptApplyKeep').onclick = () => apply(false);
  control('scriptApplyPack').onclick = () => apply(true);

  return {
    open(clip) {
      if (!listening.begins(clip) || !clip) return;
      const stored = speechPreferences();
      // The choices must be set before known reads them. Setting them from code fires no change
      // event, hence the explicit call for the hint.
      preselect(model, stored.model);
      preselect(language, stored.language);
      void listening.showModelHint();
      // Emptied before the lines are drawn, because lineView highlights what matches the search.
      search.value = '';
      listening.showStatus(noText);
      const transcript = known();
      // Who has only closed the dialog finds the lines that they have marked.
      if (script?.clipId === clip.id && script.transcript === transcript) render();
      else show(transcript);
      showDialog(listening.dialog);
      // Starts once the dialog is open, since listening moves the focus to its close button, which
      // can't take it while hidden.
      if (!transcript) void hear();
    },
  };
}
