/** The commands with which an agent looks at the project. None of them moves the person's playhead or selection. */
import type { AgentReply } from '#core/agent/types.ts';
import type { Project } from '#core/document/types.ts';
import { t } from '#core/language/i18n.ts';
import { masterSettings } from '#core/sound/clip-sound.ts';
import { renderFrames } from '../export/frame-renderer.ts';
import { comparisonCandidate, releaseTemporary, type Temporary } from '../link/comparison-candidate.ts';
import { mediaUrl } from '../media/media-url.ts';
import { type AgentActivity, panels } from '../session/panels.ts';
import { project } from '../session/ready.ts';
import { session } from '../session/session.ts';
import { type AgentRun, answerCommand } from './agent-run.ts';
import { audioSheet } from './audio-sheet.ts';
import { composeSheet } from './contact-sheet.ts';
import { measureLoudness } from './loudness.ts';
import { mediaSheet, wantedNames } from './media-sheet.ts';
import { agentSized, onChecker } from './picture-drawing.ts';
import { commandFrame, frameLabel, sheetFrames } from './sheet-frames.ts';
import { hundredths } from './waveforms.ts';

const LONGEST_NOTE = 500;
const LONGEST_NAMES = 60;

/** Puts a picture into the project, answers with where it is, and shows it to the person. */
async function answerPicture(
  run: AgentRun,
  path: string,
  picture: Blob,
  { answer, activity }: { answer: AgentReply; activity?: AgentActivity },
): Promise<void> {
  await writePicture(run, path, picture);
  await answerCommand(run, { path, ...answer });
  if (activity) panels.agentActivity?.log({ ...activity, picture });
}

/** The folder's next look must not take it for a new asset. */
export async function writePicture({ b }: AgentRun, path: string, picture: Blob): Promise<void> {
  await b.client.saveMedia(path, picture);
  b.saved.add(path);
}

const timeOf = (frame: number, { fps }: Pick<Project, 'fps'>) => hundredths(frame / fps);
const timeText = (frame: number, { fps }: Pick<Project, 'fps'>) => timeOf(frame, { fps }).toFixed(2);

async function framePicture(document: Project, frame: number, { isPlain = false } = {}): Promise<Blob> {
  const [picture] = await renderFrames(document, [frame], { mediaUrl });
  return isPlain ? picture! : onChecker(picture!, document);
}

export async function lookAtFrame(run: AgentRun): Promise<void> {
  const { args } = run;
  if (args.proposalText !== undefined) return lookAtEarlierFrame(run, args.proposalText);
  const live = await project();
  const frame = commandFrame(args, live, session.frame);
  const whole = await framePicture(live, frame, { isPlain: Boolean(args.transparent) });
  await answerPicture(
    run,
    `renders/frame-${timeText(frame, live)}s.png`,
    await agentSized(whole, args.width),
    {
      answer: { time: timeOf(frame, live), frame },
      activity: { text: t('AI가 {0} 프레임을 확인했습니다.', frameLabel(frame, live.fps)) },
    },
  );
}

async function lookAtEarlierFrame(run: AgentRun, text: string): Promise<void> {
  const { b, args } = run;
  const revision = `${args.earlierRevision}`;
  const temporary: Temporary = { sources: new Set(), cleanups: [] };
  try {
    const earlier = await comparisonCandidate(JSON.parse(text), b, temporary);
    const frame = commandFrame(args, earlier, session.frame);
    const whole = await framePicture(earlier, frame, { isPlain: Boolean(args.transparent) });
    const path = `renders/frame-${timeText(frame, earlier)}s-${revision.slice(0, 8)}.png`;
    await answerPicture(run, path, await agentSized(whole, args.width), {
      answer: { time: timeOf(frame, earlier), frame, revision },
    });
  } finally {
    releaseTemporary(temporary);
  }
}

export async function lookAtSheet(run: AgentRun): Promise<void> {
  const live = await project();
  const frames = sheetFrames(run.args, live);
  const pictures = await renderFrames(live, frames, { mediaUrl });
  const sheet = await composeSheet(pictures, frames, live, run.args);
  const span = `${timeText(frames[0]!, live)}-${timeText(frames.at(-1)!, live)}`;
  await answerPicture(run, `renders/sheet-${span}s.png`, sheet, {
    answer: { frames: frames.map((frame) => ({ frame, time: timeOf(frame, live) })) },
    activity: { text: t('AI가 {0}개 프레임을 한 장으로 확인했습니다.', frames.length) },
  });
}

export async function lookAtMedia(run: AgentRun): Promise<void> {
  const { picture, assets, view } = await mediaSheet(run.args);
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
  const live = await project();
  const { picture, clips, view } = await audioSheet(args);
  const { axis, from, to } = view;
  const loudness = args.loudness ? { loudness: await measureLoudness(live, clips, args) } : {};
  await answerPicture(run, `renders/audio-${axis}-${from.toFixed(2)}-${to.toFixed(2)}s.png`, picture, {
    answer: { clips, view, master: masterSettings(live), ...loudness },
    activity: { text: t('AI가 소리 {0}개를 파형으로 확인했습니다.', clips.length) },
  });
}

/** Points something out to the person, who decides whether to go there. */
export async function showFrame(run: AgentRun): Promise<void> {
  const { note } = run.args;
  const live = await project();
  const frame = commandFrame(run.args, live, session.frame);
  const label = frameLabel(frame, live.fps);
  const words = typeof note === 'string' ? note.slice(0, LONGEST_NOTE) : '';
  panels.agentActivity?.log({
    text: words ? t('AI: {0} — {1}', label, words) : t('AI가 {0}을(를) 봐 달라고 합니다.', label),
    picture: await framePicture(live, frame),
    seek: frame / live.fps,
  });
  await answerCommand(run, { shown: true, time: timeOf(frame, live), frame });
}
