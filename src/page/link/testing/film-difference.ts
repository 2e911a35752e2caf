/** For tests: whether two films look and sound alike, however their clips are called and cut. */
import { clipSpan, projectSeconds } from '#core/clips/time-span.ts';
import { groupAncestors, playedSpan } from '#core/document/group-model.ts';
import { sceneMembers } from '#core/document/scene-model.ts';
import { clipEffects } from '#core/edits/effect-placement.ts';
import { playedPart } from '#core/edits/groups/cut-away.ts';
import { changedFrame, type FramePair } from '#core/frame/testing-film.ts';
import { familyOf, wholeOf } from '#core/merge/cuts/cuts-since.ts';
import { audibleClips, clipFxBars, clipPlacement } from '#core/mix/clip-sound.ts';
import type { Layer, Project } from '#core/records/project.ts';
import { clipGain } from '#core/sound/audio-dsp.ts';

/** Times that agents and the editor round in their own way differ by less. */
const ROUNDING = 2e-3;

/** Its place among the numbers of a sound. */
const SPEED = 4;

interface Heard {
  numbers: number[];
  rest: string;
}

const byNumbers = (a: Heard, b: Heard) =>
  a.numbers.reduce((order, value, at) => order || value - b.numbers[at]!, 0);

/** A sound that was cut, and plays on without a gap, is heard as one. */
function joined(sounds: readonly Heard[]): Heard[] {
  const whole: Heard[] = [];
  for (const sound of sounds) {
    const [start, end, from, length, ...rest] = sound.numbers as [number, number, number, number];
    const earlier = whole.find(({ numbers: [, stop, first, shown, ...others], rest: fx }) => {
      const goesOn = Math.abs(stop! - start) < ROUNDING && Math.abs(first! + shown! - from) < ROUNDING;
      return goesOn && fx === sound.rest && `${others}` === `${rest}`;
    });
    if (earlier) earlier.numbers.splice(1, 3, end, earlier.numbers[2]!, earlier.numbers[3]! + length);
    else whole.push(sound);
  }
  return whole;
}

/** Nobody hears a shorter fade: it only keeps a cut from clicking. */
const LEAST_FADE = 0.1;

/** How loud clips are where a fade or a volume curve changes that. */
function loudness(project: Project, clips: readonly Layer[]): Heard[] {
  const audible = (fade = 0) => (fade < LEAST_FADE ? 0 : fade);
  return clips.flatMap((clip) => {
    const { volumeKeys, ...video } = clip.video!;
    const [fadeIn, fadeOut] = [audible(video.fadeIn), audible(video.fadeOut)];
    if (!fadeIn && !fadeOut && !volumeKeys?.length) return [];
    const gains = { ...clip.video!, fadeIn, fadeOut };
    const { start, end } = clipSpan(clip, projectSeconds(project));
    const moments = Array.from({ length: Math.ceil(end / 0.2) }, (_, step) => step * 0.2 + 0.07);
    return (
      moments
        .filter((time) => time > start && time < end)
        .map((time) => ({ numbers: [time, clipGain(gains, time - start, end - start)], rest: clip.src }))
        // What was cut off a clip has no fade, and sounds like the rest of that.
        .filter(({ numbers: [_, gain] }) => Math.abs(gain! - 1) > ROUNDING)
    );
  });
}

/** How large the picture is, what is heard, in the order of time, and the marks that lie on the film. */
function besides(project: Project): Heard[] {
  // Of a group that was cut, one half shows nothing of some clips.
  const played = audibleClips(project).filter((clip) => playedSpan(project, clip, projectSeconds(project)));
  const parts = played.map((clip) => playedPart(project, clip));
  const heard = parts.map((clip): Heard => {
    const rate = 1000;
    const { start, end, source, speed, volume } = clipPlacement(clip, project, rate);
    const numbers = [start / rate, end / rate, source.start, source.length, speed, volume];
    return { numbers, rest: JSON.stringify(clipFxBars(project, clip).map(({ type }) => type)) };
  });
  const marks = [...new Set(project.markers?.map(({ time }) => time))];
  return [
    { numbers: [project.width, project.height, project.fps], rest: 'canvas' },
    // What was cut ends earlier until it is joined.
    ...joined(heard.sort(byNumbers)).sort(byNumbers),
    ...loudness(project, parts).sort((a, b) => a.numbers[0]! - b.numbers[0]! || (a.rest < b.rest ? -1 : 1)),
    ...marks.map((time) => ({ numbers: [time], rest: 'marker' })),
    ...project.scenes
      .map(({ name, start, end }) => ({ numbers: [start, end], rest: `scene ${name}` }))
      .sort((a, b) => (a.rest < b.rest ? -1 : 1)),
  ];
}

/** In a moment a fast clip plays more of its source. */
const isAlike = (a: Heard | undefined, b: Heard | undefined, slack: number) =>
  a?.rest === b?.rest &&
  a?.numbers.every(
    (value, at) => Math.abs(value - b!.numbers[at]!) <= slack * Math.max(1, a.numbers[SPEED] ?? 1),
  );

/** What one film shows or sounds otherwise than the other. Where clips get faster, they may end on the frame beside. */
export function filmDifference(before: Project, after: Project, frames = 0): string | undefined {
  const [wanted, found] = [before, withScenesOf(after, before)].map(withFreeLines) as [Project, Project];
  const change = exactDifference(wanted, found, frames);
  const isRounded =
    change &&
    frames &&
    areRounded(wanted, found, frames) &&
    !exactDifference(withoutEffects(wanted), withoutEffects(found), frames);
  return isRounded ? undefined : change;
}

/** A scene has got longer over what it holds, where otherwise one side's edit would have been refused. */
function withScenesOf(project: Project, { scenes: wanted }: Project): Project {
  const scenes = project.scenes.map((scene) => {
    const other = wanted.find(({ id }) => id === scene.id);
    if (!other) return scene;
    const spans = sceneMembers(project, scene.id).map((clip) => clipSpan(clip, projectSeconds(project)));
    const { start, end } = scene;
    const hasGrown = {
      start: start < other.start && spans.some((span) => Math.abs(span.start - start) < ROUNDING),
      end: end > other.end && spans.some((span) => Math.abs(span.end - end) < ROUNDING),
    };
    return {
      ...scene,
      ...(hasGrown.start && { start: other.start }),
      ...(hasGrown.end && { end: other.end }),
    };
  });
  return { ...project, scenes };
}

/** A text that was laid out for a canvas as wide as this one breaks its lines as any that has no width. */
const withFreeLines = (project: Project): Project => ({
  ...project,
  layers: project.layers.map((clip) =>
    clip.text?.layoutWidth === project.width ? { ...clip, text: { ...clip.text, layoutWidth: null } } : clip,
  ),
});

function exactDifference(wanted: Project, found: Project, frames: number): string | undefined {
  const [a, b] = [besides(wanted), besides(found)];
  const slack = ROUNDING + frames / wanted.fps;
  const length = Math.max(a.length, b.length);
  for (let at = 0; at < length; at++) {
    if (!isAlike(a[at], b[at], slack)) return `${JSON.stringify(a[at])} → ${JSON.stringify(b[at])}`;
  }
  const last = Math.max(wanted.durationInFrames, found.durationInFrames);
  const fastest = Math.max(1, ...wanted.layers.map(({ video }) => video?.speed ?? 1));
  const late = (frames * fastest) / wanted.fps;
  const stills = frames ? wanted.layers.filter(({ video }) => video?.freeze !== undefined) : [];
  const pairs = Array.from({ length: last }, (_, frame): FramePair => {
    // An effect stands in a still as in one of the frames beside that.
    const edges = stills
      .map((clip) => clipSpan(clip, projectSeconds(wanted)))
      .filter(({ start, end }) => start * wanted.fps < frame + 1 && end * wanted.fps > frame - 1)
      .flatMap(({ start, end }) => [
        Math.floor(start * wanted.fps) - frames,
        Math.ceil(end * wanted.fps) + frames,
      ]);
    const beside = Array.from({ length: 2 * frames + 1 }, (_, step) => frame + step - frames);
    const near = [frame, ...beside, ...edges].map((other) => Math.max(0, other));
    return [[...new Set(near)], frame];
  });
  return changedFrame(wanted, found, pairs, [], ROUNDING, late);
}

/** The film with its clips in an order that says nothing. What two have cut in another order has other names. */
export const unstacked = (project: Project): Project => {
  const nameOf = ({ id, partOf, video }: Layer) =>
    partOf ? `${partOf.clip} ${partOf.from.toFixed(3)} ${video?.freeze === undefined}` : id;
  return { ...project, layers: project.layers.toSorted((a, b) => (nameOf(a) < nameOf(b) ? -1 : 1)) };
};

export const without = (project: Project, ids: ReadonlySet<string>): Project => ({
  ...project,
  layers: project.layers.filter(({ id }) => !ids.has(id)),
});

/** Whether two clips are the same one: what two have cut in another order has other names. */
function isSameClip(a: Layer, b: Layer): boolean {
  if (!wholeOf(a) || !wholeOf(b)) return a.id === b.id && !wholeOf(a) === !wholeOf(b);
  const areHeld = [a, b].map(({ video }) => video?.freeze !== undefined);
  return (
    (a.id === b.id || wholeOf(a) === wholeOf(b)) &&
    Math.abs(a.partOf!.from - b.partOf!.from) < 0.1 &&
    areHeld[0] === areHeld[1]
  );
}

/** Whether the effects of two films only lie up to some frames beside: one that trembles looks quite different then. */
function areRounded(wanted: Project, found: Project, frames: number): boolean {
  const fastest = Math.max(1, ...wanted.layers.map(({ video }) => video?.speed ?? 1));
  const beside = ROUNDING + frames / wanted.fps;
  const rangesOf = (project: Project, clip: Layer) =>
    clipEffects(project, clip.id).map(({ segment: { start, end, motion, effect } }) => {
      const { before, after, until = 0 } = motion ?? { before: 0, after: 0 };
      // Of its motion a fast film passes more in a frame.
      const moments = [before, after, until].map((seconds) => seconds / fastest);
      return { numbers: [start, end ?? 0, ...moments], look: JSON.stringify(effect) };
    });
  return wanted.layers.every((clip) => {
    const other = found.layers.find((layer) => isSameClip(layer, clip));
    const [ranges, others] = [rangesOf(wanted, clip), other ? rangesOf(found, other) : []];
    const isNear = (a: readonly number[], b: readonly number[]) =>
      a.every((value, at) => Math.abs(value - b[at]!) <= beside);
    return (
      ranges.length === others.length &&
      ranges.every(({ numbers, look }) =>
        others.some((range) => range.look === look && isNear(range.numbers, numbers)),
      )
    );
  });
}

const withoutEffects = (project: Project): Project => ({
  ...project,
  layers: project.layers.map((clip) => ({ ...clip, effects: [] })),
  tracks: (project.tracks ?? []).map((track) => ({ ...track, effectTracks: [] })),
});

/** The film with a single clip in it, and the groups around that. */
export const alone = (project: Project, wanted: Layer): Project =>
  only(project, project.layers.filter((layer) => isSameClip(layer, wanted)).slice(0, 1));

/** The film with all parts of a clip in it, and the groups around those. */
export const withParts = (project: Project, part: Layer): Project =>
  only(
    project,
    project.layers.filter((layer) => familyOf(layer) === familyOf(part)),
  );

function only(project: Project, clips: readonly Layer[]): Project {
  const around = new Set(clips.flatMap((clip) => [clip, ...groupAncestors(project, clip)]));
  return { ...project, layers: [...around], markers: [], scenes: [] };
}
