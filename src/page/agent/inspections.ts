/** The commands with which an agent looks at the project. None of them moves the person's playhead or selection. */
import type { AgentReply, CommandArgs } from '#core/agent/types.ts';
import { replaceLostFonts } from '#core/document/library.ts';
import { t } from '#core/language/i18n.ts';
import { masterSettings } from '#core/mix/clip-sound.ts';
import type { Project } from '#core/records/project.ts';
import { renderFrames } from '../export/frame-renderer.ts';
import { comparisonCandidate, releaseTemporary, type Temporary } from '../link/comparison-candidate.ts';
import { mediaUrl } from '../media/media-url.ts';
import { type AgentActivity, panels } from '../session/panels.ts';
import { settledProject } from '../session/ready.ts';
import { playheadTime, session } from '../session/session.ts';
import { frameLabel } from '../session/time-format.ts';
import { type AgentRun, answerCommand, writePicture } from './agent-run.ts';
import { audioSheet } from './audio-sheet.ts';
import { wantedNames } from './command-values.ts';
import { composeSheet } from './contact-sheet.ts';
import { measureLoudness } from './loudness.ts';
import { mediaSheet } from './media-sheet.ts';
import { agentSized, onChecker } from './picture-drawing.ts';
import { commandFrame, sheetFrames } from './sheet-frames.ts';
import { hundredths } from './waveforms.ts';

/**
 * In characters; a longer note is cut, not refused.
 */
const LONGEST_NOTE = 500;
/**
 * Limits the part of a file name that is made from asset names.
 */
const LONGEST_NAMES = 60;

/** Puts a picture into the project, answers with where it is, and shows it to the person. */
async function answerPicture(
  run: AgentRun,
  path: string,
  picture: Blob,
  { answer, activity }: { answer: AgentReply; activity?: AgentActivity },
): Promise<void> {
  // The order matters: the picture is written before the answer gives its path, and the log comes
  // last, so a failed write or answer shows the person nothing.
  await writePicture(run, path, picture);
  await answerCommand(run, { path, ...answer });
  if (activity) panels.agentActivity?.log({ ...activity, picture });
}

/**
 * Takes the rate from the project that was rendered, which for an earlier revision may differ from
 * the live one.
 */
const timeOf = (frame: number, { fps }: Pick<Project, 'fps'>) => hundredths(frame / fps);

/**
 * Asks for a list of one frame and takes its only picture. Unless transparency is wanted, the
 * picture is laid on a checker.
 */
async function wholeFrame(project: Project, frame: number, { transparent = false } = {}): Promise<Blob> {
  const [picture] = await renderFrames(project, [frame], { mediaUrl });
  return transparent ? picture! : onChecker(picture!, project);
}

/** The frame that a command means, as large as it asks for. */
async function chosenFrame(project: Project, args: CommandArgs) {
  // An earlier revision may have another frame rate.
  const frame = commandFrame(args, project, playheadTime() * project.fps);
  // Rendered whole first and brought to the wanted size afterwards, so the checker is resized
  // along with the picture.
  const whole = await wholeFrame(project, frame, { transparent: Boolean(args.transparent) });
  return { frame, time: timeOf(frame, project), picture: await agentSized(whole, args.width) };
}

export async function lookAtFrame(run: AgentRun): Promise<void> {
  const { args } = run;
  // Only undefined means the live project; any other value is parsed as a document.
  if (args.proposalText !== undefined) return lookAtEarlierFrame(run, args.proposalText);
  const live = await settledProject();
  const { frame, time, picture } = await chosenFrame(live, args);
  // Frame 45 at 30 fps is written to renders/frame-1.50s.png.
  await answerPicture(run, `renders/frame-${time.toFixed(2)}s.png`, picture, {
    answer: { time, frame },
    activity: { text: t('AI가 {0} 프레임을 확인했습니다.', frameLabel(frame, live.fps)) },
  });
}

/**
 * Renders a document given as text in place of the live project. It passes no activity, so the
 * person's log gets no entry for it.
 */
async function lookAtEarlierFrame(run: AgentRun, text: string): Promise<void> {
  const { b, args } = run;
  const revision = `${args.earlierRevision}`;
  // Made before the try and filled by comparisonCandidate(), so that the finally block can release
  // what was gathered even if a later step throws.
  const temporary: Temporary = { sources: new Set(), cleanups: [] };
  try {
    const document = JSON.parse(text);
    // It may be older than the editor's first look at it.
    replaceLostFonts(document);
    const earlier = await comparisonCandidate(document, b, temporary);
    const { frame, time, picture } = await chosenFrame(earlier, args);
    // The first eight characters of the revision keep this picture from overwriting the live
    // project's frame of the same time.
    const path = `renders/frame-${time.toFixed(2)}s-${revision.slice(0, 8)}.png`;
    await answerPicture(run, path, picture, { answer: { time, frame, revision } });
  } finally {
    releaseTemporary(temporary);
  }
}

/**
 * One list of frames serves the sheet, the file name and the answer, so the entries in the answer
 * stand in the order of the cells.
 */
export async function lookAtSheet(run: AgentRun): Promise<void> {
  const live = await settledProject();
  const frames = sheetFrames(run.args, live);
  const sheet = await composeSheet(frames, live, run.args);
  // Frames 0 to 90 at 30 fps give 0.00-3.00.
  const span = [frames[0]!, frames.at(-1)!].map((frame) => timeOf(frame, live).toFixed(2)).join('-');
  await answerPicture(run, `renders/sheet-${span}s.png`, sheet, {
    answer: { frames: frames.map((frame) => ({ frame, time: timeOf(frame, live) })) },
    activity: { text: t('AI가 {0}개 프레임을 한 장으로 확인했습니다.', frames.length) },
  });
}

export async function lookAtMedia(run: AgentRun): Promise<void> {
  const { picture, assets, view } = await mediaSheet(run.args);
  // Each run of characters other than ASCII letters, digits, underscore, dot and hyphen becomes
  // one underscore, slashes included, so the result stays a single part of the path. The names "my
  // clip.png" and "b" give my_clip.png-b. Without names the file is media.png.
  const names = wantedNames(run.args.names)
    .join('-')
    .replace(/[^\w.-]+/g, '_')
    .slice(0, LONGEST_NAMES);
  await answerPicture(run, names ? `renders/media-${names}.png` : 'renders/media.png', picture, {
    answer: { assets, view },
    activity: { text: t('AI가 에셋 {0}개를 한 장으로 확인했습니다.', assets.length) },
  });
}

export async function listen(run: AgentRun): Promise<void> {
  const { args } = run;
  const live = await settledProject();
  const { picture, clips, view } = await audioSheet(live, args);
  // The file name uses the range that the sheet reports, not the one in the arguments.
  const { axis, from, to } = view;
  // Measured on request only, over the same clips that the sheet returned. Otherwise the answer
  // has no `loudness` key.
  const loudness = args.loudness ? { loudness: await measureLoudness(live, clips, args) } : {};
  await answerPicture(run, `renders/audio-${axis}-${from.toFixed(2)}-${to.toFixed(2)}s.png`, picture, {
    answer: { clips, view, master: masterSettings(live), ...loudness },
    activity: { text: t('AI가 소리 {0}개를 파형으로 확인했습니다.', clips.length) },
  });
}

/** Points something out to the person, who decides whether to go there. */
export async function showFrame(run: AgentRun): Promise<void> {
  const { note } = run.args;
  const live = await settledProject();
  // The playhead's frame can be handed over as it is, since this is the live project with its own
  // frame rate.
  const frame = commandFrame(run.args, live, session.frame);
  const label = frameLabel(frame, live.fps);
  // A note that is not text counts as no note, and the person then reads the general sentence.
  const words = typeof note === 'string' ? note.slice(0, LONGEST_NOTE) : '';
  // `seek` is in seconds and merely goes into the log entry; the playhead is not moved here.
  // Without an activity panel the argument is not evaluated, so no frame is rendered.
  panels.agentActivity?.log({
    text: words ? t('AI: {0} — {1}', label, words) : t('AI가 {0}을(를) 봐 달라고 합니다.', label),
    picture: await wholeFrame(live, frame),
    seek: frame / live.fps,
  });
  await answerCommand(run, { shown: true, time: timeOf(frame, live), frame });
}
