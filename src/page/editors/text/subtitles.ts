/** Subtitles come in from SRT files and from speech, and go out as an SRT file. */

import { MAX_SECONDS } from '#core/base/limits.ts';
import { textStart } from '#core/base/text-start.ts';
import { automaticName } from '#core/clips/names.ts';
import { projectSeconds } from '#core/clips/time-span.ts';
import { playedSpan } from '#core/document/group-model.ts';
import { playedPart } from '#core/edits/groups/cut-away.ts';
import { type Cue, exportSrt, parseSrt, subtitleLanes } from '#core/graphics/text/subtitles.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { textPlacement } from '#core/graphics/text/text-placement.ts';
import { decodeAnyText } from '#core/language/decode-text.ts';
import { t } from '#core/language/i18n.ts';
import type { Layer, Project, Track } from '#core/records/project.ts';
import { download } from '../../files/save.ts';
import { holdGesture } from '../../kit/gesture-idle.ts';
import { createBreaks } from '../../kit/next-frame.ts';
import { DRAWN_AT_ONCE, laterPicture, textPicture } from '../../media/text-pictures.ts';
import { watchForEdits } from '../../session/commands/create-clip.ts';
import { workOut } from '../../session/history/awaited-edits.ts';
import { session } from '../../session/session.ts';
import { status } from '../../session/status.ts';
import { acceptTexts, newTextClip, newTrack } from './new-texts.ts';
import { prepareTexts } from './text-changes.ts';

/** Canvas pixels between subtitles that show at the same time. */
const GAP = 8;

export interface Retiming {
  speed: number;
  /** Seconds. */
  offset: number;
}

export async function importSrt(file: File, retiming: Retiming): Promise<void> {
  const bytes = await workOut(() => file.arrayBuffer());
  const cues = readCues(decodeAnyText(new Uint8Array(bytes)));
  await placeSubtitles(retimeCues(cues, retiming, session.state.fps));
  status(t('SRT 자막을 가져왔습니다. 자막을 선택하면 오른쪽 “텍스트 박스” 패널에서 편집할 수 있습니다.'));
}

/** One wrong line keeps a whole file out, so people need to find it. */
function readCues(source: string): Cue[] {
  try {
    return parseSrt(source);
  } catch (error) {
    const { message, cause: line } = error as Error;
    if (typeof line !== 'string' || !line) throw error;
    throw new Error(`${message} ${t('문제가 있는 줄: {0}', textStart(line, 60))}`);
  }
}

/** Gives cues the times of a video that was sped up and moved, on whole frames. Throws for one before 0 seconds. */
export function retimeCues(cues: readonly Cue[], { speed, offset }: Retiming, fps: number): Cue[] {
  const frameOf = (time: number) => Math.round((time / speed + offset) * fps);
  return cues.map((cue) => {
    const start = frameOf(cue.start);
    if (start < 0) {
      throw new Error(t('이동 시간 때문에 0초보다 앞에 놓이는 자막이 있습니다. 이동 시간을 확인하세요.'));
    }
    return { ...cue, start: start / fps, end: Math.max(start + 1, frameOf(cue.end)) / fps };
  });
}

/** Adds a clip for each cue. Those that overlap stand on tracks of their own, one above the other. */
export async function placeSubtitles(cues: readonly Cue[]): Promise<void> {
  const checkEdits = watchForEdits();
  const laid = subtitleLanes(cues);
  const laneCount = Math.max(...laid.map(({ lane }) => lane)) + 1;
  const tracks = Array.from({ length: laneCount }, (_, lane) =>
    newTrack(laneCount === 1 ? automaticName('subtitles') : automaticName('subtitleLane', lane + 1)),
  );
  const clips = await workOut(async (givenUp) => {
    // What an agent changes meanwhile comes in afterwards: else it would keep the subtitles out.
    const letIn = holdGesture();
    try {
      return await drawSubtitles(laid, tracks, givenUp);
    } finally {
      letIn();
    }
  });
  stackLanes(
    clips,
    tracks.map(({ id }) => id),
    session.state.height,
  );
  checkEdits();
  acceptTexts(clips, tracks);
}

async function drawSubtitles(
  laid: readonly (Cue & { lane: number })[],
  tracks: readonly Track[],
  givenUp: AbortSignal,
): Promise<Layer[]> {
  const { state } = session;
  const { fps } = state;
  const texts = laid.map(({ content }) => normalizeText({ content, role: 'subtitle' }));
  await prepareTexts(texts);
  const clips: Layer[] = [];
  const takeBreak = createBreaks();
  for (const [index, { start, end, lane }] of laid.entries()) {
    const first = Math.round(start * fps);
    const timing = { start: first / fps, end: Math.max(first + 1, Math.round(end * fps)) / fps };
    if (timing.end > MAX_SECONDS) throw new Error(t('SRT 구간·문구를 확인하세요.'));
    const place = (size: Layer['dimensions']) => textPlacement(size, state, { subtitle: true });
    const picture = index < DRAWN_AT_ONCE ? textPicture : laterPicture;
    clips.push(newTextClip(texts[index]!, tracks[lane]!, timing, place, picture));
    await takeBreak();
    givenUp.throwIfAborted();
  }
  return clips;
}

/** Moves each lane above the tallest subtitles of those before it, but none out of the canvas. */
export function stackLanes(
  clips: readonly Pick<Layer, 'trackId' | 'placement' | 'dimensions'>[],
  lanes: readonly string[],
  canvasHeight: number,
): void {
  let rise = 0;
  for (const lane of lanes) {
    const inLane = clips.filter(({ trackId }) => trackId === lane);
    for (const { placement, dimensions } of inLane) {
      placement.y = Math.max(placement.y - rise, (dimensions.height - canvasHeight) / 2);
    }
    rise += Math.max(...inLane.map(({ dimensions }) => dimensions.height)) + GAP;
  }
}

/** The given texts, or all subtitles of a project, at the times when they show: each half of a cut group holds them whole. */
export function writtenSrt(project: Project, texts: readonly Layer[]): string {
  const seconds = projectSeconds(project);
  const shown = (texts.length ? texts : project.layers)
    .filter((clip) => clip.text && playedSpan(project, clip, seconds))
    .map((clip) => playedPart(project, clip));
  return exportSrt(shown, { subtitlesOnly: !texts.length, seconds });
}

/** Saves the given text clips, or all subtitles of the project. */
export function exportSubtitles(picked: readonly Layer[] = []): void {
  const clips = picked.filter(({ text }) => text);
  const srt = writtenSrt(session.state, clips);
  if (!srt) {
    status(
      t(
        'SRT에 포함할 자막이 없습니다. 텍스트 박스를 선택하거나 “텍스트 박스” 패널에서 자막으로 사용을 선택하세요.',
      ),
    );
    return;
  }
  const file = new Blob(['\uFEFF', srt], { type: 'application/x-subrip;charset=utf-8' });
  download(URL.createObjectURL(file), 'subtitles.srt');
  status(
    clips.length
      ? t('선택한 텍스트 박스 {0}개를 SRT로 내보냈습니다. 문구와 시간만 저장됩니다.', clips.length)
      : t('SRT에는 문구와 시간만 저장됩니다. 스타일·효과는 프로젝트에 저장하세요.'),
  );
}
