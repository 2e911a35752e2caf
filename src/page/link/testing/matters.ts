/** For tests: what the edits of two have to do with each other, and what of them is in no document. */
import { clipTrackId } from '#core/clips/clips.ts';
import { clipEffects } from '#core/edits/effect-placement.ts';
import type { Layer } from '#core/records/project.ts';
import type { Copy } from './copy.ts';
import type { Work } from './work-parts.ts';

/**
 * Whether both want something of the same value. What comes of it may be the same in each order: moves add up, though who moves
 * a clip wants it to be at a place, and another colour of a hidden clip is not seen.
 */
export function isSameMatter({ film: { layers } }: Copy, parts: readonly Layer[], a: Work, b: Work): boolean {
  /** A group moves with the only clip in it, and its sound. */
  const homeOf = (id: string): string => {
    const groupId = [...layers, ...parts].find((clip) => clip.id === id && clip.groupId)?.groupId;
    const members = [...layers, ...parts].filter((clip) => clip.groupId === groupId);
    const films = new Set(members.map((clip) => clip.id.replace(/-audio$/, '')));
    return groupId && films.size === 1 ? homeOf(groupId) : id;
  };
  const wholeOf = (id: string) => parts.find((clip) => clip.id === id)?.partOf?.clip ?? id;
  // What a clip is called in the second half of a cut group, and its sound, name it too.
  const clipsOf = ({ kind, args: { scene, to, clip = scene, clips = clip ? [clip] : [] } }: Work): string[] =>
    (kind === 'transition' ? [to] : clips).map((id: string) =>
      homeOf(wholeOf(id).replace(/--p[0-9a-z]+$|-audio$/, '')),
    );
  return matterOf(a) === matterOf(b) && clipsOf(a).some((id) => clipsOf(b).includes(id));
}

/** What loops can't be cut, no effect changed that is gone, and a sound fades where something was cut out of it. */
const MATTERS: Readonly<Record<string, string>> = {
  loop: 'cut',
  crop: 'replace',
  changeTransition: 'transition',
  fade: 'cutOut',
  removeEffect: 'changeEffect',
  moveSome: 'move',
  align: 'place',
  closeGap: 'move',
  lengthen: 'trim',
  extend: 'trim',
  slip: 'trim',
  trimAlong: 'trim',
  trimEffect: 'moveEffect',
  resizeScene: 'moveScene',
  removeScene: 'moveScene',
  removeTrack: 'remove',
  join: 'group',
  leave: 'group',
};
const matterOf = ({ kind }: Work) => MATTERS[kind] ?? kind;

/** Whether a film was moved for an intro or a still that is gone again: nothing tells any more why it lies where it does. */
export const isMovedForNothing = (works: readonly Work[]) =>
  works.some(({ kind, byAgent, args }) => {
    const isMade = (id: string) =>
      kind === 'freeze' && byAgent
        ? id === `${args.clip}-hold`
        : (args.captions ?? [args]).some((one: { id: string }) => one.id === id);
    const removal = works.find(
      (work) => /remove/i.test(work.kind) && [work.args.clip, ...(work.args.clips ?? [])].some(isMade),
    );
    const hasMoved = /newClip|captions/.test(kind)
      ? /^ripple/.test(removal?.kind ?? '')
      : /intro|insert|freeze/.test(kind);
    return removal && hasMoved;
  });

/** Whether the id of a clip that is gone belongs to another one. */
export const isReused = (old: Layer | undefined, clip: Layer) =>
  old !== undefined && clipTrackId(old) !== clipTrackId(clip) && old.src !== clip.src;

/** Whether one side has deleted a clip on which the other one has worked. */
export function isDeletedWork(
  id: string | undefined,
  base: Pick<Copy, 'film'>,
  sides: readonly Pick<Copy, 'film'>[],
): boolean {
  const old = base.film.layers.find((clip) => clip.id === id);
  const stateIn = ({ film }: Pick<Copy, 'film'>) => {
    const clip = film.layers.find((other) => other.id === id && !isReused(old, other));
    return clip && JSON.stringify([clip, clipEffects(film, clip.id).map(({ segment }) => segment)]);
  };
  const [before, ...after] = [base, ...sides].map(stateIn);
  return before !== undefined && after.includes(undefined) && after.some((now) => now && now !== before);
}

/**
 * Whether one side has given a group other times, or another look, and dissolved it, while the other one has put something into it: what
 * became of the group is in no document any more.
 */
export function isUntold(works: readonly Work[], others: readonly Work[]): boolean {
  return works.some(
    ({ kind, args: { clip } }, index) =>
      kind === 'ungroup' &&
      works
        .slice(0, index)
        .some(
          ({ kind, args }) =>
            [args.clip, args.track, ...(args.clips ?? [])].includes(clip) &&
            /move|closeGap|groupSpeed|hideTrack|place|look/.test(kind),
        ) &&
      others.some(({ args }) => args.group === clip),
  );
}

/** Whether a clip that the other side moves was trimmed at a speed that it no longer has: how far that has moved it is in no document. */
export const isSpeedUntold = (works: readonly Work[], others: readonly Work[]) =>
  others.some(({ kind, args: { clip } }) => {
    const kinds = works.filter(({ args }) => args.clip === clip).map((work) => work.kind);
    return kind === 'move' && /speed.*trim.*speed/.test(`${kinds}`);
  });
