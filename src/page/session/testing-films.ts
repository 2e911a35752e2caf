/** For tests: films in groups, as a row of pieces of their files, and random edits of them. What must be played is told from those alone. */
import { applyPatch } from '#core/agent/patch.ts';
import { clamp } from '#core/base/checks.ts';
import { clipStart } from '#core/clips/clips.ts';
import { isAudioSource, isVideoSource } from '#core/clips/playback.ts';
import { clipSpan, covers, nearestFrame, type Span } from '#core/clips/time-span.ts';
import { playedSpan } from '#core/document/group-model.ts';
import { type RandomSource, savable } from '#core/document/testing.ts';
import type { VideoPatch } from '#core/edits/change-video.ts';
import { splitAtPlayhead } from './commands/clip-commands.ts';
import { recordEdit } from './commands/commands.ts';
import { changeLiveGroupSpeed, changeLiveVideo } from './films-in-step.ts';
import { apply } from './history/apply.ts';
import { recordApplied } from './history/history.ts';
import { copyLastStep } from './press-copy.ts';
import { select } from './selection.ts';
import { sceneSeconds, session } from './session.ts';
import { layer } from './testing.ts';

/** Seconds of a file that are played from one end to the other. */
interface Piece {
  start: number;
  end: number;
  speed: number;
  reverse?: boolean;
}

/** A group, and what is seen of the film in it. */
export interface ShownFilm {
  id: string;
  pieces: readonly Piece[];
}

/** The seconds of the file that are seen and heard in a frame. */
export interface Moment {
  seen: number[];
  heard: number[];
}

/** By their ids: when films are seen, in frames, and what they play then. */
export type FilmRow = ReadonlyMap<string, { first: number; last: number; moments: readonly Moment[] }>;

/** What has changed about the films that weren't edited. The later ones may `follow` the end of the edited one. */
export function changeOfOthers(
  before: FilmRow,
  now: FilmRow,
  { edited, follow }: { edited: string | undefined; follow: boolean },
): string | undefined {
  const [was, is] = [before, now].map((row) => row.get(edited ?? ''));
  if (follow && is!.first !== was!.first) return `${edited} begins at ${is!.first}, not at ${was!.first}`;
  const isAlike = (a: readonly number[], b: readonly number[]) =>
    a.length === b.length && a.every((second, index) => Math.abs(second - b[index]!) < 1e-3);
  for (const [id, { first, moments }] of before) {
    const next = now.get(id);
    if (id === edited) continue;
    const by = follow && first >= was!.last ? is!.last - was!.last : 0;
    if (next?.first !== first + by) return `${id} begins at ${next?.first}, not at ${first + by}`;
    const isSame = ({ seen, heard }: Moment, frame: number) =>
      isAlike(seen, next.moments[frame]?.seen ?? []) && isAlike(heard, next.moments[frame]?.heard ?? []);
    if (next.moments.length !== moments.length || !moments.every(isSame)) return `${id} plays otherwise`;
  }
  return undefined;
}

const secondsOf = ({ start, end, speed }: Piece) => (end - start) / speed;

/** What pieces play at a time after the first one has begun, or less than `slack` seconds from there. */
function playedAbout(pieces: readonly Piece[], time: number, slack: number) {
  let passed = time;
  return pieces.flatMap((piece) => {
    const { start, end, speed, reverse } = piece;
    const [at, seconds] = [passed, secondsOf(piece)];
    passed -= seconds;
    if (at < -slack || at > seconds + slack) return [];
    const way = clamp(at, 0, seconds) * speed;
    return { speed, reverse, second: reverse ? end - way : start + way };
  });
}

/** Where a film plays something else than it should. Each edit may have moved its cuts by less than a frame. */
export function wrongFrame({ pieces }: ShownFilm, moments: readonly Moment[]): string | undefined {
  const { fps } = session.state;
  const slack = (1.25 + 0.75 * pieces.length) / fps;
  const seconds = pieces.reduce((sum, piece) => sum + secondsOf(piece), 0);
  // A slow film may lose a part of the last picture of its file.
  const last = Math.max(...pieces.map(({ speed }) => 1 / speed)) / fps;
  if (Math.abs(seconds - moments.length / fps) > slack + last)
    return `${moments.length} frames for ${seconds} s`;
  const wrong = moments.findIndex(({ seen, heard }, frame) => {
    const near = playedAbout(pieces, frame / fps, slack);
    const isNear = (second: number) =>
      near.some((one) => Math.abs(second - one.second) < slack * Math.max(1, one.speed));
    // What plays backwards is silent.
    const counts = near.map(({ reverse }) => (reverse ? 0 : 1));
    return seen.length !== 1 || !counts.includes(heard.length as 0 | 1) || ![...seen, ...heard].every(isNear);
  });
  return wrong < 0
    ? undefined
    : `frame ${wrong} of ${moments.length} plays ${JSON.stringify(moments[wrong])}`;
}

/** What comes before a time, in seconds from the first piece, and what comes after it. */
function cutPieces(pieces: readonly Piece[], time: number): [Piece[], Piece[]] {
  const parts: [Piece[], Piece[]] = [[], []];
  const least = 0.5 / session.state.fps;
  let left = time;
  for (const piece of pieces) {
    const seconds = secondsOf(piece);
    const cut = piece.reverse ? piece.end - left * piece.speed : piece.start + left * piece.speed;
    const halves = [
      { ...piece, end: cut },
      { ...piece, start: cut },
    ] as const;
    const [before, after] = piece.reverse ? halves.toReversed() : halves;
    if (left > least) parts[0].push(left > seconds - least ? piece : before!);
    if (left < seconds - least) parts[1].push(left < least ? piece : after!);
    left -= seconds;
  }
  return parts;
}

/** Makes an edit, and tells which films take the place of that one; nothing where it would come to too little or too much. */
type FilmEdit = (film: ShownFilm, random: RandomSource) => ShownFilm[] | undefined;

const isUsual = (piece: Piece) =>
  piece.speed >= 0.25 && piece.speed <= 8 && secondsOf(piece) >= 0.3 && secondsOf(piece) <= 20;

/** The clips that show the pieces of a film. */
function filmClips(id: string) {
  const { state } = session;
  const least = 0.5 / state.fps;
  return state.layers
    .filter((clip) => {
      const span = clip.groupId === id && isVideoSource(clip.src) && playedSpan(state, clip, sceneSeconds());
      return span && span.end - span.start > least;
    })
    .sort((a, b) => clipStart(a) - clipStart(b));
}

/** Another value in the video tab, for a film or for its sound. */
const typed =
  (patchOf: (piece: Piece, random: RandomSource) => VideoPatch & Partial<Piece>): FilmEdit =>
  ({ id, pieces }, random) => {
    const place = random.integer(pieces.length);
    const patch = patchOf(pieces[place]!, random);
    const next = { ...pieces[place]!, ...patch };
    if (!isUsual(next)) return undefined;
    const sounds = session.state.layers.filter(({ groupId, src }) => groupId === id && isAudioSource(src));
    const isWhole = session.state.layers.filter(({ groupId }) => groupId === id).length === 2;
    const bySound = isWhole && !('reverse' in patch) && random.chance(0.5);
    const clip = bySound ? sounds[0]! : filmClips(id)[place]!;
    copyLastStep().change(() => changeLiveVideo(clip.id, patch));
    recordEdit();
    return [{ id, pieces: pieces.with(place, next) }];
  };

const anySpeed = (random: RandomSource) => random.pick([0.25, 0.5, 0.9, 1, 1.7, 3, 8]);

const groupSpeed =
  (change: (id: string, speed: number) => void, least = 0): FilmEdit =>
  ({ id, pieces }, random) => {
    const speed = anySpeed(random);
    const factor = speed / layer(id).groupSpeed!;
    const next = pieces.map((piece) => ({ ...piece, speed: piece.speed * factor }));
    // What the group hides may be faster.
    const isPossible = session.state.layers.every(({ groupId, video }) => {
      const rate = groupId === id && video ? video.speed * factor : 1;
      return rate >= 0.25 && rate <= 8;
    });
    if (factor < least || !isPossible || !next.every(isUsual)) return undefined;
    change(id, speed);
    return [{ id, pieces: next }];
  };

/** A frame within a clip, which leaves some on both sides. */
function frameWithin(id: string, random: RandomSource): number | undefined {
  const { state } = session;
  const { start, end } = playedSpan(state, layer(id), sceneSeconds())!;
  const [first, last] = [start, end].map((time) => nearestFrame(time, state.fps)) as [number, number];
  return last - first > 20 ? first + 10 + random.integer(last - first - 20) : undefined;
}

function cutAt(id: string, frame: number): string {
  select(id);
  session.frame = frame;
  splitAtPlayhead();
  return session.selectedId!;
}

/** Edits after which the later films keep their distance. */
export const retimings: Readonly<Record<string, FilmEdit>> = {
  start: typed(({ start, end }, random) => {
    const first = Math.max(0, start - 2);
    return { start: Math.round((first + random.next() * (end - first)) * 1000) / 1000 };
  }),
  end: typed(({ start, end }, random) => {
    const { fps } = session.state;
    return { end: Math.round((start + random.next() * (end + 2 - start)) * fps) / fps };
  }),
  speed: typed((_, random) => ({ speed: anySpeed(random) })),
  reverse: typed(({ reverse }) => ({ reverse: reverse ? undefined : true })),
  'group speed': groupSpeed((id, speed) => {
    changeLiveGroupSpeed(id, speed);
    recordEdit();
  }),
};

function patchByAgent(...operations: object[]): void {
  apply(savable(applyPatch(savable(session.state), operations).project as never));
  recordApplied();
}

/** Edits after which they stay where they are. */
export const cuts: Readonly<Record<string, FilmEdit>> = {
  // Slower ones would lie over the next film.
  'an agent’s group speed': groupSpeed((id, speed) => {
    patchByAgent({ op: 'set', clip: id, value: { groupSpeed: speed } });
  }, 1),
  'an agent’s earlier end'({ id, pieces: [piece] }, random) {
    const { state } = session;
    const span = clipSpan(layer(id), sceneSeconds());
    const { start } = span;
    const members = state.layers.filter(({ groupId }) => groupId === id);
    const isWhole = members.every(({ timing }) => covers(timing!, span) && covers(span, timing as Span));
    const end = start + Math.round(random.next() * secondsOf(piece!) * state.fps) / state.fps;
    const next = { ...piece!, end: piece!.start + (end - start) * piece!.speed };
    if (members.length > 2 || !isWhole || piece!.reverse || !isUsual(next)) return undefined;
    const value = { timing: { start, end }, video: { end: next.end } };
    patchByAgent(...members.map((clip) => ({ op: 'set', clip: clip.id, value })));
    return [{ id, pieces: [next] }];
  },
  cut({ id, pieces }, random) {
    const frame = frameWithin(id, random);
    if (frame === undefined) return undefined;
    const parts = cutPieces(pieces, frame / session.state.fps - clipStart(layer(id)));
    return [
      { id, pieces: parts[0] },
      { id: cutAt(id, frame), pieces: parts[1] },
    ];
  },
  'cut in the opened group'({ id, pieces }, random) {
    const place = random.integer(pieces.length);
    const clip = filmClips(id)[place]!;
    const frame = frameWithin(clip.id, random);
    if (frame === undefined) return undefined;
    const { start } = playedSpan(session.state, clip, sceneSeconds())!;
    const parts = cutPieces([pieces[place]!], frame / session.state.fps - start);
    session.expandedGroups.add(id);
    cutAt(clip.id, frame);
    return [{ id, pieces: pieces.toSpliced(place, 1, ...parts.flat()) }];
  },
  trim({ id, pieces }, random) {
    const frame = frameWithin(id, random);
    if (frame === undefined) return undefined;
    const edge = random.pick(['start', 'end'] as const);
    const { start, end } = clipSpan(layer(id), sceneSeconds());
    const time = frame / session.state.fps;
    layer(id).timing = edge === 'start' ? { start: time, end } : { start, end: time };
    recordEdit();
    const [before, after] = cutPieces(pieces, time - start);
    return [{ id, pieces: edge === 'start' ? after : before }];
  },
};
