/** For tests: the edits that people and agents make, each with all that it needs to be made again on another copy. */
import { soundId } from '#core/agent/clip-media.ts';
import { clipStart, clipTrackId, retimeVideoClip } from '#core/clips/clips.ts';
import { growProject, projectSeconds, timeRange } from '#core/clips/time-span.ts';
import { groupDescendants, isGroup } from '#core/document/group-model.ts';
import { addMarker } from '#core/document/markers.ts';
import type { RandomSource } from '#core/document/testing.ts';
import { reorderTrackDefinitions } from '#core/document/track-order.ts';
import { isSplittable, splitVideoClip, trimVideoClip } from '#core/edits/clip-cuts.ts';
import { copyClips, moveClipToTrack, pasteClips, trackIsFree } from '#core/edits/clipboard.ts';
import { dealEffects, partsInPlace } from '#core/edits/deal-effects.ts';
import { clipEffects, placeEffect } from '#core/edits/effect-placement.ts';
import { followSplit } from '#core/edits/follow-split.ts';
import { createGroup, splitGroup } from '#core/edits/groups/group-edit.ts';
import { dissolveGroup, moveGroupMembers } from '#core/edits/groups/group-levels.ts';
import { setGroupSpeed } from '#core/edits/groups/group-timing.ts';
import { removeClips } from '#core/edits/remove-clips.ts';
import { applyShifts, type Hold, insertHold, rippleShifts, shiftClip } from '#core/edits/ripple.ts';
import { addScene } from '#core/edits/scenes/scene-edit.ts';
import { setTransition } from '#core/edits/transition-edit.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { soundOf } from '#core/media/media-store.ts';
import type { Effect, EffectSegment, PresetId } from '#core/records/effects.ts';
import type { Layer, Project, Track } from '#core/records/project.ts';
import type { Copy, Side } from './copy.ts';

/** Times are seconds of a clip's content where they name one, and of the timeline elsewhere. */
export interface Work {
  kind: string;
  byAgent: boolean;
  side: Side;
  // biome-ignore lint/suspicious/noExplicitAny: each kind knows its own.
  args: any;
}

type Run = (copy: Copy, args: Work['args'], side: Side) => void;
interface Kind {
  /** Chooses what to do, or throws where there is nothing of the kind. */
  plan(copy: Copy, random: RandomSource): object;
  person?: Run;
  agent?: Run;
}

function need<T>(value: T | undefined | null): T {
  if (value === undefined || value === null) throw new Error('Nothing to edit');
  return value;
}

const anyClip = ({ film }: Copy, random: RandomSource, fits: (clip: Layer) => unknown = () => true): Layer =>
  need(random.pick(film.layers.filter((clip) => isNamed(clip.id) && fits(clip))));

/** Whether the other side knows it by this id: those that the editor makes up are others with each run. */
export const isNamed = (id: string) => !/[0-9a-f]{8}-/.test(id);

/** Twelve frames: also at four times the speed that is a whole number of them. */
const STEP = 0.4;
const onGrid = (seconds: number) => Math.round(Math.round(seconds / STEP) * STEP * 10) / 10;
const clipOf = (project: Project, id: string) => need(project.layers.find((clip) => clip.id === id));

/** A moment inside of what a clip shows, away from its ends. */
function momentIn(copy: Copy, clip: Layer, random: RandomSource): number {
  const { start, end } = copy.content(clip);
  const time = onGrid(start + random.next() * (end - start));
  if (time <= start + 0.1 || time >= end - 0.1) throw new Error('Too short');
  return time;
}

/** A clip that now lies on another one gets a track of its own. */
function giveRoom(copy: Copy, project: Project, id: string): void {
  const clip = clipOf(project, id);
  const span = { start: clipStart(clip), end: clip.timing?.end ?? projectSeconds(project) };
  growProject(project, span.end);
  if (trackIsFree(project, clipTrackId(clip), span, [id])) return;
  moveClipToTrack(project, id);
  copy.madeRoom = true;
}

function ownTrack(project: Project, clip: Layer): void {
  const track = project.tracks?.find(({ id }) => id === clip.trackId);
  if (!track) project.tracks = [...(project.tracks ?? []), { id: clip.trackId!, name: clip.id } as Track];
  project.layers.push(clip);
  growProject(project, clip.timing!.end!);
}

const picture = (id: string, start: number, end: number, more: object = {}) =>
  ({ id, name: id, src: 'data:image/png;base64,AAAA', timing: timeRange(start, end), ...more }) as Layer;

const fields: Record<string, Kind> = {
  place: {
    plan(copy, random) {
      const field = random.pick(['x', 'y', 'rotation', 'scale']);
      const value = field === 'scale' ? 0.5 + random.integer(9) / 10 : random.integer(90);
      return { clip: anyClip(copy, random).id, field, value };
    },
    person(copy, { clip, field, value }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      copy.edit((project) => {
        for (const id of ids) Reflect.set(clipOf(project, id).placement, field, value);
      });
    },
    agent(copy, { clip, field, value }, side) {
      const pieces = copy.pieces(clip, side);
      copy.patch(
        ...pieces.map(({ id }) => ({ op: 'set', clip: id, value: { placement: { [field]: value } } })),
      );
    },
  },
  look: {
    plan(copy, random) {
      const clip = anyClip(copy, random);
      const value = random.pick([
        { blend: random.pick(['multiply', 'screen']) },
        { visible: false },
        ...(clip.text ? [{ text: { color: random.pick(['#ff0000', '#00ff00']) } }] : []),
        ...(clip.video ? [{ video: { volume: random.integer(10) / 10 } }] : []),
      ]);
      return { clip: clip.id, value };
    },
    person(copy, { clip, value }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      copy.edit((project) => {
        for (const id of ids) {
          const target = clipOf(project, id);
          for (const [field, next] of Object.entries(value)) {
            const old = target[field as keyof Layer];
            Reflect.set(target, field, typeof next === 'object' ? { ...(old as object), ...next } : next);
          }
        }
      });
    },
    agent(copy, { clip, value }, side) {
      copy.patch(...copy.pieces(clip, side).map(({ id }) => ({ op: 'set', clip: id, value })));
    },
  },
};

/** The part of an effect that lies in a piece of its clip. */
function partsOf(copy: Copy, args: Work['args'], side: Side) {
  const { clip, from, to } = args;
  const parts = copy.pieces(clip, side).flatMap((piece) => {
    const { start, end } = copy.content(piece);
    const [first, last] = [Math.max(from, start), Math.min(to, end)];
    if (last - first < 0.02) return [];
    const at = copy.toTimeline(piece, first);
    const span = copy.toTimeline(piece, last) - at;
    const motion = { before: first - from, after: to - last };
    const isWhole = motion.before < 0.01 && motion.after < 0.01;
    return [{ piece, at, span, motion: isWhole ? undefined : motion }];
  });
  if (!parts.length) throw new Error('Its time is gone');
  return parts;
}

const SEEN: PresetId[] = ['shake', 'zoom', 'rotate', 'blur', 'float'];

const effects: Record<string, Kind> = {
  effect: {
    plan(copy, random) {
      const clip = anyClip(copy, random, (other) => !other.video?.hasAudio);
      const { start, end } = copy.content(clip);
      const from = onGrid(start + random.next() * (end - start - 0.5));
      const to = Math.min(end, from + STEP * (2 + random.integer(5)));
      if (from < start || to - from < 0.4) throw new Error('Too short');
      return { clip: clip.id, from, to, preset: random.pick(SEEN), id: random.id('effect') };
    },
    person(copy, args, side) {
      const parts = partsOf(copy, args, side);
      copy.edit((project) => {
        for (const { piece, at, span, motion } of parts) {
          placeEffect(project, clipOf(project, piece.id), presetEffect(args.preset), { at, span, motion });
        }
      });
    },
    agent(copy, args, side) {
      const operations = partsOf(copy, args, side).map(({ piece, at, span, motion }, index) => ({
        op: 'add',
        to: piece.id,
        effect: {
          id: `${args.id}-${index}`,
          at: Math.round((at - clipStart(piece)) * 1e6) / 1e6,
          duration: Math.round(span * 1e6) / 1e6,
          effect: { preset: args.preset },
          ...(motion && { motion }),
        },
      }));
      copy.patch(...operations);
    },
  },
  changeEffect: {
    plan(copy, random) {
      const clip = anyClip(copy, random, ({ id }) => clipEffects(copy.film, id).length);
      const { effect } = random.pick(clipEffects(copy.film, clip.id)).segment;
      const value = random.pick<Partial<Effect>>([
        { strength: 2 + random.integer(3) },
        { speed: 2 + random.integer(3) },
        {
          animation: {
            blur: [
              { time: 0, value: 0, curve: 'linear' },
              { time: 1, value: random.integer(20), curve: 'linear' },
            ],
          } as never,
        },
      ]);
      return { clip: clip.id, effect, value };
    },
    person(copy, { clip, effect, value }, side) {
      const ranges = new Set(copy.ranges(clip, effect, side).map(keyOf));
      copy.edit((project) => {
        for (const range of rangesOf(project)) {
          if (ranges.has(keyOf(range))) range.effect = { ...range.effect, ...value };
        }
      });
    },
    agent(copy, { clip, effect, value }, side) {
      copy.patch(
        ...copy
          .ranges(clip, effect, side)
          .map(({ id }) => ({ op: 'set', effect: id, value: { effect: value } })),
      );
    },
  },
  removeEffect: {
    plan(copy, random) {
      const clip = anyClip(copy, random, ({ id }) => clipEffects(copy.film, id).length);
      return { clip: clip.id, effect: random.pick(clipEffects(copy.film, clip.id)).segment.effect };
    },
    person(copy, { clip, effect }, side) {
      const ranges = new Set(copy.ranges(clip, effect, side).map(keyOf));
      copy.edit((project) => {
        for (const lane of project.tracks!.flatMap((track) => track.effectTracks!)) {
          lane.effects = lane.effects.filter((range) => !ranges.has(keyOf(range)));
        }
      });
    },
    agent(copy, { clip, effect }, side) {
      copy.patch(...copy.ranges(clip, effect, side).map(({ id }) => ({ op: 'remove', effect: id })));
    },
  },
  moveEffect: {
    plan(copy, random) {
      const clip = anyClip(copy, random, ({ id }) => clipEffects(copy.film, id).length);
      const { effect } = random.pick(clipEffects(copy.film, clip.id)).segment;
      return { clip: clip.id, effect, by: random.pick([-STEP, STEP]) };
    },
    person(copy, { clip, effect, by }, side) {
      const [range, ...others] = copy.ranges(clip, effect, side);
      const { start, end } = copy.span(copy.whole(clip, side));
      if (others.length || range!.start + by < start || range!.end! + by > end) throw new Error('No room');
      copy.edit((project) => {
        const moving = rangesOf(project).find((other) => keyOf(other) === keyOf(range!))!;
        moving.start += by;
        moving.end! += by;
      });
    },
  },
};

const rangesOf = (project: Project) =>
  project.tracks!.flatMap((track) => track.effectTracks!).flatMap((lane) => lane.effects);
/** Ids are unique only within a clip. */
const keyOf = ({ id, clipId, start }: EffectSegment) => `${id} ${clipId} ${start}`;

const FOLLOWING = { letsFollow: true };

const times: Record<string, Kind> = {
  cut: {
    plan(copy, random) {
      const clip = anyClip(copy, random, isSplittable);
      return { clip: clip.id, at: momentIn(copy, clip, random), part: random.id('part') };
    },
    person(copy, { clip: id, at, part }, side) {
      const whole = copy.pieceAt(id, at, side);
      const time = copy.toTimeline(whole, at);
      const inner = copy.members(whole.id).map((clip) => clip.id);
      const twins: [string, string][] = [];
      copy.edit((project) => {
        const clip = clipOf(project, whole.id);
        if (isGroup(clip)) {
          const second = splitGroup(project, clip.id, time, { partId: part });
          const members = groupDescendants(project, second);
          for (const [index, member] of inner.entries()) twins.push([member, members[index]!.id]);
          twins.push([whole.id, second]);
          return;
        }
        const parts = splitVideoClip(clip, time, project.fps, part);
        dealEffects(project, clip, partsInPlace(project, ...parts));
        project.layers.splice(project.layers.indexOf(clip), 1, ...parts);
        followSplit(project, ...parts);
        twins.push([whole.id, part]);
      });
      for (const [from, to] of twins) copy.noteCut(from, to, side);
    },
  },
  move: {
    plan: (copy, random) => ({
      clip: anyClip(copy, random).id,
      by: random.pick([-1.2, -0.4, 0.4, 1.2, 2.4, 5.2]),
    }),
    person(copy, { clip, by }, side) {
      const pieces = copy.pieces(clip, side);
      if (clipStart(pieces[0]!) + by < 0) throw new Error('Before the beginning');
      copy.edit((project) => {
        growProject(project, projectSeconds(project) + by);
        for (const { id } of pieces) shiftClip(project, clipOf(project, id), by);
        for (const { id } of pieces) giveRoom(copy, project, id);
      });
    },
    agent(copy, { clip, by }, side) {
      const pieces = copy.pieces(clip, side);
      if (clipStart(pieces[0]!) + by < 0) throw new Error('Before the beginning');
      copy.patch(...pieces.map(({ id }) => ({ op: 'move', clip: id, by })));
    },
  },
  trim: {
    plan(copy, random) {
      const clip = anyClip(copy, random, (other) => !isGroup(other));
      return {
        clip: clip.id,
        edge: random.pick(['start', 'end']),
        // Between the moments at which others cut.
        to: Math.round((momentIn(copy, clip, random) - 4 / 30) * 1e6) / 1e6,
      };
    },
    person(copy, { clip: id, edge, to }, side) {
      const { gone, last, time } = trimming(copy, id, edge, to, side);
      copy.edit((project) => {
        const clip = clipOf(project, last.id);
        const next = clip.video
          ? trimVideoClip(clip, edge, time, project.fps)
          : { ...clip, timing: { ...copy.span(last), [edge]: time } };
        project.layers.splice(project.layers.indexOf(clip), 1, next);
        removeClips(project, gone);
      }, FOLLOWING);
    },
    agent(copy, { clip: id, edge, to }, side) {
      const { gone, last, time } = trimming(copy, id, edge, to, side);
      const { video } = last;
      const source = video?.reverse ? (edge === 'start' ? 'end' : 'start') : edge;
      const shown = video && (video.reverse ? video.duration - to : to);
      copy.patch(
        {
          op: 'set',
          clip: last.id,
          value: { timing: { [edge]: time }, ...(video && { video: { [source]: shown } }) },
        },
        ...gone.map((clip) => ({ op: 'remove', clip })),
      );
    },
  },
  speed: {
    plan(copy, random) {
      const clip = anyClip(copy, random, ({ video }) => video && !video.loop && video.freeze === undefined);
      return { clip: clip.id, speed: random.pick([0.5, 2, 4]) };
    },
    person(copy, { clip, speed }, side) {
      const { id, video } = copy.whole(clip, side);
      copy.edit((project) => {
        project.layers = retimeVideoClip(project.layers, id, { ...video!, speed }, project.fps);
        for (const layer of project.layers) growProject(project, layer.timing?.end ?? 0);
      }, FOLLOWING);
    },
    agent(copy, { clip: name, speed }, side) {
      const clip = copy.whole(name, side);
      const { start, end } = clip.video!;
      const stop = clipStart(clip) + (end - start) / speed;
      copy.patch({ op: 'set', clip: clip.id, value: { video: { speed }, timing: { end: stop } } });
    },
  },
  groupSpeed: {
    plan: (copy, random) => ({
      clip: anyClip(copy, random, isGroup).id,
      speed: random.pick([0.5, 2]),
    }),
    person(copy, { clip, speed }, side) {
      const { id } = copy.whole(clip, side);
      copy.edit((project) => void setGroupSpeed(project, id, speed));
    },
    agent(copy, { clip, speed }, side) {
      copy.patch({ op: 'set', clip: copy.whole(clip, side).id, value: { groupSpeed: speed } });
    },
  },
  freeze: {
    plan(copy, random) {
      const clip = anyClip(copy, random, ({ video, groupId }) => video && !video.hasAudio && !groupId);
      const id = random.id('hold');
      return { clip: clip.id, at: momentIn(copy, clip, random), duration: 1, id };
    },
    person(copy, { clip, at, duration, id }, side) {
      const whole = copy.pieceAt(clip, at, side);
      const time = copy.toTimeline(whole, at);
      const ids = { holdId: id, rightId: `${id}-after` };
      const sounds = {
        sameFile: (picture: string, sound: string) => soundOf(picture) === sound,
        restId: (sound: Layer) => `${id}-${sound.id}`,
      };
      let paused: Hold['paused'] = [];
      copy.edit((project) => {
        const hold = insertHold(project, whole.id, time, duration, ids, sounds);
        paused = hold.paused;
        for (const sound of [...paused.map(({ rest }) => rest), ...hold.moved])
          giveRoom(copy, project, sound);
      });
      copy.noteHold(whole.id, id, at, side);
      copy.noteCut(whole.id, ids.rightId, side);
      for (const sound of paused) copy.noteCut(sound.id, sound.rest, side);
    },
    agent(copy, { clip, at, duration }, side) {
      const whole = copy.pieceAt(clip, at, side);
      copy.patch({ op: 'freeze', clip: whole.id, at: copy.toTimeline(whole, at), duration });
      copy.noteHold(whole.id, `${whole.id}-hold`, at, side);
      copy.noteCut(whole.id, `${whole.id}-after`, side);
      const sound = soundId(`${whole.id}-after`);
      if (copy.film.layers.some((other) => other.id === sound)) copy.noteCut(soundId(whole.id), sound, side);
    },
  },
  loop: {
    plan: (copy, random) => ({ clip: anyClip(copy, random, ({ video }) => video && !video.loop).id }),
    person(copy, { clip }, side) {
      const { id } = copy.whole(clip, side);
      copy.edit((project) => {
        clipOf(project, id).video!.loop = true;
      });
    },
    agent(copy, { clip }, side) {
      copy.patch({ op: 'set', clip: copy.whole(clip, side).id, value: { video: { loop: true } } });
    },
  },
};

/** What a trim to a moment leaves of a clip that the other side may have cut. */
function trimming(copy: Copy, id: string, edge: 'start' | 'end', to: number, side: Side) {
  const last = copy.pieceAt(id, to, side);
  const pieces = copy.pieces(id, side);
  const place = pieces.indexOf(last);
  const beyond = edge === 'start' ? pieces.slice(0, place) : pieces.slice(place + 1);
  return { last, gone: beyond.map((clip) => clip.id), time: copy.toTimeline(last, to) };
}

const clips: Record<string, Kind> = {
  newClip: {
    plan(copy, random) {
      const id = random.id('clip');
      const onTrack = random.chance(0.6) ? clipTrackId(anyClip(copy, random, ({ groupId }) => !groupId)) : id;
      const ends = copy.film.layers
        .filter((clip) => clipTrackId(clip) === onTrack)
        .map((clip) => copy.span(clip).end);
      const start = random.chance(0.7) ? Math.max(0, ...ends) : onGrid(random.next() * 6);
      return { id, track: onTrack, start, end: start + 1 + random.integer(4) / 2 };
    },
    person(copy, { id, track, start, end }) {
      copy.edit((project) => {
        const isFree = trackIsFree(project, track, { start, end });
        if (!isFree) copy.madeRoom = true;
        ownTrack(project, picture(id, start, end, { trackId: isFree ? track : id }));
      });
    },
    agent(copy, { id, track, start, end }) {
      const isFree = trackIsFree(copy.film, track, { start, end });
      if (!isFree) copy.madeRoom = true;
      const clip = { id, src: 'a.png', timing: { start, end }, trackId: isFree ? track : id };
      copy.patch({ op: 'add', clip });
    },
  },
  newMember: {
    plan(copy, random) {
      const group = anyClip(copy, random, isGroup);
      const { start, end } = copy.content(group);
      const from = onGrid(start + (random.next() * (end - start)) / 2);
      return { id: random.id('member'), group: group.id, from, length: 1 + random.integer(6) / 2 };
    },
    person(copy, { id, group, from, length }, side) {
      const home = copy.pieceAt(group, from + 0.1, side);
      const start = copy.toTimeline(home, from);
      copy.edit((project) => {
        const clip = picture(id, start, start + length, { trackId: id, groupId: home.id });
        project.tracks!.push({ id, name: id, groupId: home.id } as Track);
        ownTrack(project, clip);
      });
    },
    agent(copy, { id, group, from, length }, side) {
      const home = copy.pieceAt(group, from + 0.1, side);
      const start = copy.toTimeline(home, from);
      const clip = { id, src: 'a.png', groupId: home.id, timing: { start, end: start + length } };
      copy.patch({ op: 'add', clip });
    },
  },
  remove: {
    plan: (copy, random) => ({ clip: anyClip(copy, random).id }),
    person(copy, { clip }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      copy.edit((project) => removeClips(project, ids));
    },
    agent(copy, { clip }, side) {
      // A film that was split from its sound goes with it, as in a document where both are one clip.
      const ids = new Set(copy.document.layers!.map(({ id }) => id));
      const gone = copy
        .pieces(clip, side)
        .flatMap(({ id }) => [id, soundId(id)].filter((one) => ids.has(one)));
      copy.patch(...gone.map((id) => ({ op: 'remove', clip: id, cascade: true })));
    },
  },
  rippleRemove: {
    plan: (copy, random) => ({ clip: anyClip(copy, random, ({ groupId }) => !groupId).id }),
    person(copy, { clip }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      copy.edit((project) => {
        applyShifts(project, rippleShifts(project, ids));
        removeClips(project, ids);
      });
    },
    agent(copy, { clip }, side) {
      const pieces = copy.pieces(clip, side).toReversed();
      copy.patch(...pieces.map(({ id }) => ({ op: 'remove', clip: id, cascade: true, ripple: true })));
    },
  },
  paste: {
    plan(copy, random) {
      const copied = copyClips(copy.film, [anyClip(copy, random).id]);
      return { copied, at: 8 + random.integer(4) };
    },
    person(copy, { copied, at }) {
      copy.edit((project) => void pasteClips(project, copied, at, { sameTrack: false }));
    },
  },
  intro: {
    plan: (_, random) => ({ id: random.id('intro'), length: random.pick([2, 3]) }),
    person(copy, { id, length }) {
      copy.edit((project) => {
        const shifts = project.layers
          .filter(({ groupId }) => !groupId)
          .map((clip) => ({ clip, delta: length }));
        growProject(project, projectSeconds(project) + length);
        applyShifts(project, shifts);
        ownTrack(project, picture(id, 0, length, { trackId: id }));
      });
    },
    agent(copy, { id, length }) {
      const moved = copy.film.layers.filter(
        (clip) => !clip.groupId && copy.document.layers!.some((other) => other.id === clip.id),
      );
      copy.patch(...moved.map((clip) => ({ op: 'move', clip: clip.id, by: length })), {
        op: 'add',
        clip: { id, src: 'a.png', timing: { start: 0, end: length } },
      });
    },
  },
  toTrack: {
    plan(copy, random) {
      const clip = anyClip(copy, random, ({ groupId }) => !groupId);
      const track = random.pick(copy.film.tracks!.filter(({ id, groupId }) => !groupId && isNamed(id)));
      return { clip: clip.id, track: track.id };
    },
    person(copy, { clip, track }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      copy.edit((project) => {
        for (const id of ids) moveClipToTrack(project, id, track);
      });
    },
    agent(copy, { clip, track }, side) {
      const pieces = copy.pieces(clip, side);
      const isFree = pieces.every((piece) => trackIsFree(copy.film, track, copy.span(piece)));
      if (!isFree) throw new Error('No room');
      copy.patch(...pieces.map(({ id }) => ({ op: 'move', clip: id, track })));
    },
  },
};

const structure: Record<string, Kind> = {
  group: {
    plan(copy, random) {
      const first = anyClip(copy, random);
      const second = anyClip(copy, random, (clip) => clip !== first && clip.groupId === first.groupId);
      return { clips: [first.id, second.id], id: random.id('group') };
    },
    person(copy, { clips: chosen, id }, side) {
      const ids = chosen.flatMap((clip: string) => copy.pieces(clip, side).map((piece) => piece.id));
      copy.edit((project) => void createGroup(project, ids, { id }));
    },
  },
  ungroup: {
    plan: (copy, random) => ({ clip: anyClip(copy, random, isGroup).id }),
    person(copy, { clip }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      copy.edit((project) => {
        for (const id of ids) dissolveGroup(project, id);
      });
    },
  },
  join: {
    plan(copy, random) {
      const group = anyClip(copy, random, isGroup);
      const clip = anyClip(copy, random, (other) => other !== group && other.groupId !== group.id);
      return { clip: clip.id, group: group.id };
    },
    person(copy, { clip, group }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      const home = copy.whole(group, side).id;
      copy.edit((project) => void moveGroupMembers(project, ids, home));
    },
  },
  leave: {
    plan: (copy, random) => ({ clip: anyClip(copy, random, ({ groupId }) => groupId).id }),
    person(copy, { clip }, side) {
      const { id } = copy.whole(clip, side);
      copy.edit((project) => void moveGroupMembers(project, [id], null));
    },
  },
  transition: {
    plan(copy, random) {
      const isPicture = (clip: Layer) => !isGroup(clip) && !clip.groupId && !clip.video?.hasAudio;
      const from = anyClip(copy, random, isPicture);
      const to = anyClip(copy, random, (clip) => isPicture(clip) && clipStart(clip) > clipStart(from));
      return { from: from.id, to: to.id, type: 'dissolve', duration: 0.5 };
    },
    person(copy, { from, to, type, duration }, side) {
      const [a, b] = [copy.pieces(from, side).at(-1)!, copy.pieces(to, side)[0]!];
      copy.edit((project) => setTransition(project, { from: a.id, to: b.id, type, duration }));
    },
    agent(copy, { from, to, type, duration }, side) {
      const [a, b] = [copy.pieces(from, side).at(-1)!, copy.pieces(to, side)[0]!];
      copy.patch({ op: 'transition', from: a.id, to: b.id, type, duration });
    },
  },
};

const rest: Record<string, Kind> = {
  marker: {
    plan: (_, random) => ({ time: onGrid(random.next() * 6) }),
    person: (copy, { time }) => copy.edit((project) => void addMarker(project, { time })),
    agent: (copy, { time }) => copy.patch({ op: 'add', marker: { time } }),
  },
  scene: {
    plan(_, random) {
      const start = random.integer(3) * 2;
      return { id: random.id('scene'), start, end: start + 2 };
    },
    person: (copy, { id, start, end }) =>
      copy.edit((project) => void addScene(project, { id, name: id, start, end })),
    agent: (copy, { id, start, end }) => copy.patch({ op: 'add', scene: { id, name: id, start, end } }),
  },
  output: {
    plan: (_, random) => ({ start: onGrid(random.next() * 2), end: 3 + onGrid(random.next() * 2) }),
    person: (copy, output) =>
      copy.edit((project) => {
        project.output = { ...output };
      }),
    agent: (copy, output) => copy.patch({ op: 'set', project: true, value: { output } }),
  },
  hideTrack: {
    plan: (copy, random) => ({
      track: need(random.pick(copy.film.tracks!.filter(({ id }) => isNamed(id)))).id,
    }),
    person(copy, { track }) {
      copy.edit((project) => {
        need(project.tracks!.find(({ id }) => id === track)).visible = false;
      });
    },
    agent: (copy, { track }) => copy.patch({ op: 'set', track, value: { visible: false } }),
  },
  orderTracks: {
    plan(copy, random) {
      const tracks = copy.film.tracks!.filter(({ id, groupId }) => isNamed(id) && !groupId);
      const [from, to] = [random.pick(tracks).id, random.pick(tracks).id];
      if (from === to) throw new Error('The same track');
      return { from, to, after: random.chance(0.5) };
    },
    person(copy, { from, to, after }) {
      copy.edit((project) => {
        for (const id of [from, to]) need(project.tracks!.find((track) => track.id === id));
        project.tracks = reorderTrackDefinitions(project.tracks!, from, to, after);
      });
    },
  },
};

export const kinds: Readonly<Record<string, Kind>> = {
  ...fields,
  ...effects,
  ...times,
  ...clips,
  ...structure,
  ...rest,
};

export function run(copy: Copy, { kind, byAgent, args, side }: Work): void {
  kinds[kind]![byAgent ? 'agent' : 'person']!(copy, args, side);
}
