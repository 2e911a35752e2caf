/**
 * The parts of a cut clip play on in one element, as if it had never been cut: each part takes it over from the one
 * before, with all that the mixer does to its sound. A second element would set in a moment early or late, which clicks,
 * and its reverb and filters would begin anew.
 */
import { clipTrackId } from '#core/clips/clips.ts';
import { nearestFrame } from '#core/clips/time-span.ts';
import { groupAncestors, playedSpan } from '#core/document/group-model.ts';
import type { Layer } from '#core/records/project.ts';
import { panels } from '../../session/panels.ts';
import { clipById } from '../../session/selection-sets.ts';
import { sceneSeconds, session } from '../../session/session.ts';
import type { StageView } from '../../session/stage-view.ts';
import { playsOn } from '../../sound/sound-runs.ts';
import { exchangeElements, putOnPage } from './exchange-elements.ts';
import { passLead } from './media-pace.ts';

/** Before a drawn frame of playback looks at its clips. */
export function passToNextParts(): void {
  if (!session.playing) return;
  for (const [id, view] of session.views) {
    const clip = isRunning(view) && clipById(id);
    const part = clip && partAtPlayhead(clip);
    const next = part && part !== clip && session.views.get(part.id);
    if (next && canPass(view, next)) exchange([clip, view], [part, next]);
  }
}

/** A part may be over before any frame of it was drawn. */
function partAtPlayhead(clip: Layer): Layer | undefined {
  let part: Layer | undefined = clip;
  while (part && isOver(part)) part = nextPart(part);
  return part;
}

function isOver(clip: Layer): boolean {
  const span = playedSpan(session.state, clip, sceneSeconds());
  return span !== null && nearestFrame(span.end, session.state.fps) <= session.frame;
}

/**
 * A film may lie there twice, say blurred behind itself, and be cut in both places. Each part goes on in the next one of its
 * own row, or else in one that follows no other.
 */
function nextPart(clip: Layer): Layer | undefined {
  const { state } = session;
  const parts = state.layers.filter((part) => playsOn(state, clip, part));
  const [first] = parts;
  const played = first ? state.layers.filter((other) => playsOn(state, other, first)) : [];
  const next = new Map<Layer, Layer>();
  for (const isOwnRow of [true, false]) {
    for (const before of played) {
      const at = parts.findIndex((part) => !isOwnRow || rowOf(part) === rowOf(before));
      if (at >= 0 && !next.has(before)) next.set(before, parts.splice(at, 1)[0]!);
    }
  }
  return next.get(clip);
}

/** Both halves of a cut group lie on one track, but what they hold doesn't. */
const rowOf = (clip: Layer) => clipTrackId(groupAncestors(session.state, clip).at(-1) ?? clip);

/** Whether a clip is about to take over an element that plays. */
export function followsPart(clip: Layer, view: StageView): boolean {
  for (const [id, other] of session.views) {
    const before = isRunning(other) && canPass(other, view) && clipById(id);
    if (before && playsOn(session.state, before, clip) && nextPart(before) === clip) return true;
  }
  return false;
}

/** A view that was made anew, since the clip has just been cut there, doesn't know yet that its element plays. */
const isRunning = ({ image }: StageView) => 'paused' in image && !image.paused && !image.ended;

function canPass(view: StageView, next: StageView): boolean {
  return view.mediaSrc === next.mediaSrc && !view.playPending && !next.wasPlaying;
}

/** What a view knows of its element, not of its clip. */
const OF_ELEMENT = [
  ...(['image', 'parkedAt', 'target', 'moved', 'startedAt', 'playAt', 'waitingAt', 'lastSeek'] as const),
  ...(['seekCost', 'startSeeked', 'wasPlaying', 'lastTime', 'pace', 'ahead', 'nextPass'] as const),
] satisfies (keyof StageView)[];
const ofElement = (view: StageView) => Object.fromEntries(OF_ELEMENT.map((name) => [name, view[name]]));

type Part = readonly [clip: Layer, view: StageView];

function exchange(before: Part, next: Part): void {
  const [[clip, view], [nextClip, nextView]] = [before, next];
  putOnPage(nextView);
  exchangeElements(view.image as HTMLMediaElement, nextView.image as HTMLMediaElement);
  const playing = ofElement(view);
  Object.assign(view, ofElement(nextView));
  Object.assign(nextView, playing);
  passLead(view, nextView);

  const mixer = panels.sound?.mixer;
  mixer?.exchange(clip.id, nextClip.id);
  // They may lie on two tracks.
  for (const [part, { image }] of [before, next]) {
    if (mixer?.has(part.id)) mixer.attach(part.id, image as HTMLMediaElement, clipTrackId(part));
  }
}
