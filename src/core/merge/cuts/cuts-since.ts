/** What one side has cut since the base. */
import { listsBy } from '../../base/lists-by.ts';
import { clipContent, contentStart } from '../../clips/content.ts';
import { indexed, withProjectIndex } from '../../clips/project-index.ts';
import { clipSpan, projectSeconds, SAME_TIME, type Span } from '../../clips/time-span.ts';
import { isGroup } from '../../document/group-model.ts';
import { projectEqual } from '../../document/project-merge.ts';
import { countBelow, type OccupiedTime, occupiedTime } from '../../edits/occupied-time.ts';
import { partName } from '../../edits/part-names.ts';
import type { NameFields } from '../../records/names.ts';
import type { Layer, Project, VideoSettings } from '../../records/project.ts';
import { isSameDelta, type Times, timesIn } from '../joined-times.ts';
import { byId } from '../sides.ts';

export interface Cut {
  whole: string;
  part: string;
  /** What was cut: the clip itself, or a part that was there before. */
  piece?: string | undefined;
  /** Seconds of the content. */
  from: number;
  /** What both parts show. */
  shown: Span;
  isGroup: boolean;
  /** The moment of the film that the parts show when a still was cut. */
  freeze?: number;
  /** A still that was put between the two parts. */
  still?: Still;
  /** What the second part is called, which tells how often the clip was cut. */
  names: { [Field in keyof NameFields]?: NameFields[Field] | undefined };
  /** How much later the second part goes on, in seconds. */
  pause: number;
  /** The film with whose still a sound pauses. */
  film?: string;
  /** Whether the sound behind the pause was moved or trimmed since, or plays otherwise than before that. */
  isChanged?: boolean;
  /** The copy in which it doesn't pause: there what the still shows was taken out, and the gap closed. */
  leftIn?: Project;
}

interface Still {
  id: string;
  duration: number;
  /** What it shows, also of a film whose frames lie elsewhere at another speed. */
  picture: Pick<VideoSettings, 'start' | 'end' | 'freeze'>;
}

/** The clips that were cut off others since. */
export function partsSince(base: Project, side: Project): Layer[] {
  const parts = side.layers.filter((clip) => wholeOf(clip) !== undefined);
  const before = byId(parts.length ? base.layers : []);
  return parts.filter(({ id }) => !before.has(id));
}

export function cutsSince(base: Project, side: Project): Cut[] {
  const parts = partsSince(base, side);
  if (!parts.length) return [];
  const now = byId(side.layers);
  /** A still that was cut shows the same moment before. */
  const isOfStill = (clip: Layer) =>
    held.some(
      (other) =>
        familyOf(other) === familyOf(clip) &&
        other.video!.freeze === clip.video!.freeze &&
        contentStart(other) < contentStart(clip) - SAME_TIME,
    );
  const held = parts.some(isHeld) ? [base, side].flatMap(({ layers }) => layers.filter(isHeld)) : [];
  const stills = parts.filter((clip) => isHeld(clip) && !isOfStill(clip));
  const seconds = projectSeconds(base);
  const pieceAt = (whole: string, from: number) =>
    partsAt(base, whole, from).find((clip) => {
      const { start, end } = clipContent(clip, seconds);
      return start < from - SAME_TIME && end > from + SAME_TIME;
    })?.id;
  const cutsTo = (clip: Layer): Cut[] => {
    const { clip: whole, from } = clip.partOf!;
    const first = now.get(whole) ?? clip;
    const seconds = projectSeconds(side);
    const shown = { start: clipContent(first, seconds).start, end: clipContent(clip, seconds).end };
    const { name, nameCustom, autoName } = clip;
    const names = { name, nameCustom, autoName };
    if (stills.includes(clip)) {
      const isFollowed = parts.some(
        (part) =>
          part !== clip && part.partOf!.clip === whole && Math.abs(part.partOf!.from - from) < SAME_TIME,
      );
      if (isFollowed) return [];
      // What came after the still has been deleted since.
      const still = stillOf(clip, side);
      return [
        {
          whole,
          part: partName(clip.id, whole),
          from,
          shown,
          isGroup: false,
          names,
          still,
          pause: still.duration,
        },
      ];
    }
    const held = stills.find(
      ({ partOf }) => partOf!.clip === whole && Math.abs(partOf!.from - from) < SAME_TIME,
    );
    const still = held && stillOf(held, side);
    const paused = still ? { pause: still.duration } : pauseBefore(clip, side, stills);
    return [
      {
        whole,
        part: clip.id,
        piece: pieceAt(whole, from),
        from,
        shown,
        isGroup: isGroup(clip),
        names,
        ...(isHeld(clip) && { freeze: clip.video!.freeze! }),
        ...(still && { still }),
        ...paused,
      },
    ];
  };
  return withProjectIndex(() => parts.flatMap(cutsTo));
}

/** Notes what doesn't pause on the other side. */
export function noteOther(cuts: readonly Cut[], base: Project, other: Project): void {
  const rows = new Map<string, Times[]>();
  const rowOf = (whole: string) => {
    if (!rows.has(whole)) rows.set(whole, partsInTime(whole, other));
    return rows.get(whole)!;
  };
  for (const one of cuts) {
    if (one.pause && isClosedAt(one, base, rowOf)) one.leftIn = other;
  }
}

/** All that was cut from a clip, in the order in which it plays. */
function partsInTime(whole: string, project: Project): Times[] {
  const times = partsOf(project, whole).map((clip) => timesIn(clip, project));
  return times.sort((a, b) => a.span.start - b.span.start);
}

/** Whether one side has taken out what a clip showed at a cut, and closed the gap. `rowOf` finds the parts that it has left. */
function isClosedAt(
  { whole, from }: Cut,
  base: Project,
  rowOf: (whole: string) => readonly Times[],
): boolean {
  const old = base.layers.find(({ id }) => id === whole);
  if (!old) return false;
  const was = timesIn(old, base);
  const parts = rowOf(whole);
  // Its parts may lie in any order.
  const isShown = (part: Times) =>
    !isHeld(part.clip) && part.from < from - SAME_TIME && part.to > from + SAME_TIME;
  if (parts.some(isShown)) return false;
  const place = parts.findIndex((part) => part.from > from - SAME_TIME);
  const [last, next] = [parts[place - 1], parts[place]];
  const shown = !last ? was.from : isHeld(last.clip) ? last.from : last.to;
  if (!next || shown > from + SAME_TIME) return false;
  const [gone, gap] = [next.from - shown, next.span.start - (last?.span.end ?? was.span.start)];
  return gone > SAME_TIME && gap < gone / Math.max(was.rate, next.rate) / 2;
}

/** How long a sound has paused before one of its parts: it plays the same second of a film as the still shows. */
function pauseBefore(
  clip: Layer,
  side: Project,
  stills: readonly Layer[],
): Pick<Cut, 'pause' | 'film' | 'isChanged'> {
  const { clip: whole, from } = clip.partOf!;
  const still = stills.find(({ partOf }) => Math.abs(partOf!.from - from) < SAME_TIME);
  if (!still) return { pause: 0 };
  const now = partsOf(side, whole);
  const { start } = clipSpan(clip, projectSeconds(side));
  const gaps = now.map((other) => start - clipSpan(other, projectSeconds(side)).end);
  const pause = stillOf(still, side).duration;
  const settingsOf = ({ video }: Layer) => ({ ...video, start: 0, end: 0 });
  const playsOtherwise = (other: Layer) => !projectEqual(settingsOf(other), settingsOf(clip));
  const isChanged = !gaps.some((gap) => isSameDelta(gap, pause)) || now.some(playsOtherwise);
  return { pause, film: still.partOf!.clip, isChanged };
}

function stillOf(clip: Layer, side: Project): Still {
  const { start, end } = clipSpan(clip, projectSeconds(side));
  const { start: from, end: to, freeze } = clip.video!;
  return { id: clip.id, duration: end - start, picture: { start: from, end: to, freeze } };
}

/** The clip from which this one was cut. A picture that was trimmed at its start is a part of itself. */
export const wholeOf = ({ id, partOf }: Layer): string | undefined =>
  partOf?.clip === id ? undefined : partOf?.clip;

/** The clip that one or its parts were at first. */
export const familyOf = ({ id, partOf }: Layer): string => partOf?.clip ?? id;

/** A clip with all that was cut off it. */
export const partsOf = ({ layers }: Project, whole: string): Layer[] =>
  layers.filter((clip) => familyOf(clip) === whole);

/** The parts of a clip in the order of their content. */
interface ContentRow extends OccupiedTime {
  parts: readonly (Span & { clip: Layer; place: number })[];
}

/** The parts of each clip, which are put in order once somebody asks for them. */
function contentRows(project: Project): (whole: string) => ContentRow {
  const families = listsBy(project.layers, familyOf);
  const rows = new Map<string, ContentRow>();
  const rowOf = (whole: string): ContentRow => {
    const family = families.get(whole) ?? [];
    const parts = family.map((clip, place) => ({
      clip,
      place,
      ...clipContent(clip, projectSeconds(project)),
    }));
    parts.sort((a, b) => a.start - b.start);
    return { parts, ...occupiedTime(parts) };
  };
  return (whole) => {
    if (!rows.has(whole)) rows.set(whole, rowOf(whole));
    return rows.get(whole)!;
  };
}

const SLACK = 2 * SAME_TIME;

/**
 * Those of its parts that show a moment of its content, or begin or end there. A talk may have a thousand: in an indexing pass nobody looks
 * through them for each.
 */
export function partsAt(project: Project, whole: string, moment: number): Layer[] {
  const build = () => contentRows(project);
  const { parts, starts, reach } = (indexed(project.layers, 'contentRows', build) ?? build())(whole);
  const found: ContentRow['parts'][number][] = [];
  for (let next = countBelow(starts, moment + SLACK); next && reach[next - 1]! > moment - SLACK; next--)
    if (parts[next - 1]!.end > moment - SLACK) found.push(parts[next - 1]!);
  return found.sort((a, b) => a.place - b.place).map(({ clip }) => clip);
}

/** Whether a clip is the still of a film. */
export const isHeld = ({ video }: Layer) => video?.freeze !== undefined;
