/** What one side has cut since the base. */
import { clipEnd } from '../clips/clips.ts';
import { clipContent } from '../clips/content.ts';
import { clipSpan, projectSeconds, SAME_TIME } from '../clips/time-span.ts';
import { isGroup } from '../document/group-model.ts';
import { partName } from '../edits/part-names.ts';
import type { Layer, Project, VideoSettings } from '../records/project.ts';
import { byId } from './sides.ts';

export interface Cut {
  whole: string;
  part: string;
  /** Seconds of the content. */
  from: number;
  /** Where the second part ends. */
  to: number;
  isGroup: boolean;
  /** A still that was put between the two parts. */
  still?: Still;
  /** How much later the second part goes on, in seconds: a film with a still in it pauses with its sound. */
  pause: number;
}

interface Still {
  id: string;
  duration: number;
  /** What it shows, also of a film whose frames lie elsewhere at another speed. */
  picture: Pick<VideoSettings, 'start' | 'end' | 'freeze'>;
  /** That of the film when it was frozen. */
  speed: number;
}

export function cutsSince(base: Project, side: Project): Cut[] {
  const before = byId(base.layers);
  const parts = side.layers.filter(({ id, partOf }) => partOf && partOf.clip !== id && !before.has(id));
  const isStill = (clip: Layer) => isHeld(clip) && !isHeld(before.get(clip.partOf!.clip) ?? clip);
  const stills = parts.filter(isStill);
  return parts.flatMap((clip) => {
    const { clip: whole, from } = clip.partOf!;
    const to = clipContent(clip, projectSeconds(side)).end;
    if (stills.includes(clip)) {
      const isFollowed = parts.some(
        (part) =>
          part !== clip && part.partOf!.clip === whole && Math.abs(part.partOf!.from - from) < SAME_TIME,
      );
      if (isFollowed) return [];
      // What came after the still has been deleted since.
      const still = stillOf(clip, side);
      return [
        { whole, part: partName(clip.id, whole), from, to, isGroup: false, still, pause: still.duration },
      ];
    }
    const held = stills.find(
      ({ partOf }) => partOf!.clip === whole && Math.abs(partOf!.from - from) < SAME_TIME,
    );
    const still = held && stillOf(held, side);
    const pause = still?.duration ?? pauseBefore(clip, side, stills);
    return [{ whole, part: clip.id, from, to, isGroup: isGroup(clip), ...(still && { still }), pause }];
  });
}

/** How long a sound has paused before one of its parts: it plays the same second of a film as the still shows. */
function pauseBefore({ partOf, timing }: Layer, side: Project, stills: readonly Layer[]): number {
  const { clip: whole, from } = partOf!;
  const still = stills.find((clip) => Math.abs(clip.partOf!.from - from) < SAME_TIME);
  if (!still) return 0;
  const seconds = projectSeconds(side);
  const goesOn = side.layers.some(
    (other) =>
      (other.id === whole || other.partOf?.clip === whole) &&
      Math.abs(clipContent(other, seconds).end - from) < SAME_TIME &&
      Math.abs(clipEnd(other, seconds) - (timing?.start ?? 0)) < SAME_TIME,
  );
  return goesOn ? 0 : stillOf(still, side).duration;
}

function stillOf(clip: Layer, side: Project): Still {
  const { start, end } = clipSpan(clip, projectSeconds(side));
  const { start: from, end: to, freeze, speed } = clip.video!;
  return { id: clip.id, duration: end - start, picture: { start: from, end: to, freeze }, speed: speed ?? 1 };
}

/** Whether a clip is the still of a film. */
export const isHeld = ({ video }: Layer) => video?.freeze !== undefined;
