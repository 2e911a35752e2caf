/*
 * Makes random test edits to how clips look: their placement, blend, mask and the effects on them.
 * Each kind first plans its arguments from a film and a random source, then can do the same change
 * in two ways: as a person, by altering the project inside copy.edit, or as an agent, by handing
 * operations to copy.patch. Both ways first ask the copy which pieces or effect ranges the planned
 * clip now has on the given side, so a plan still applies after other edits. Where no target or
 * room is left, some kinds throw, which orders.ts counts as a refused work.
 */
import { microseconds } from '#core/base/checks.ts';
import { clipStart } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { setSpan } from '#core/clips/time-span.ts';
import type { RandomSource } from '#core/document/testing.ts';
import { clipEffects, placeEffect } from '#core/edits/effect-placement.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import type { Effect, EffectSegment, PresetId } from '#core/records/effects.ts';
import type { Layer, Project } from '#core/records/project.ts';
import type { Copy, Side } from './copy.ts';
import { anyClip, clipOf, isNamed, type Kind, onGrid, STEP, type Work } from './work-parts.ts';

/** What is seen of a picture, in shares of that. */
const OVAL = { shape: 'ellipse', x: 0, y: 0.1, width: 0.5, height: 0.8 };

export const fields: Record<string, Kind> = {
  place: {
    // Arguments stay plain data, because orders.ts compares works by their JSON text.
    plan(copy, random) {
      const field = random.pick(['x', 'y', 'rotation', 'scale']);
      const value = field === 'scale' ? 0.5 + random.integer(9) / 10 : random.integer(90);
      return { clip: anyClip(copy, random).id, field, value };
    },
    // Takes only the ids from the copy and looks each clip up again in the project that edit hands
    // over, so the change lands in that project. The field name is only known at run time, hence
    // Reflect.set.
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
  /** Several clips get one place, as when they are aligned. */
  align: {
    plan(copy, random) {
      const isPicture = ({ id, src, groupId }: Layer) => isNamed(id) && !groupId && !isAudioSource(src);
      const clips = copy.film.layers.filter((clip) => isPicture(clip) && random.chance(0.6));
      // With a single clip there is nothing to align, so no plan comes of it.
      if (clips.length < 2) throw new Error('Not several');
      return { clips: clips.map(({ id }) => id), field: random.pick(['x', 'y']), value: random.integer(90) };
    },
    person(copy, { clips, field, value }, side) {
      const ids = piecesOf(copy, clips, side);
      copy.edit((project) => {
        for (const id of ids) Reflect.set(clipOf(project, id).placement, field, value);
      });
    },
    agent(copy, { clips, field, value }, side) {
      const ids = piecesOf(copy, clips, side);
      copy.patch(...ids.map((id) => ({ op: 'set', clip: id, value: { placement: { [field]: value } } })));
    },
  },
  look: {
    plan(copy, random) {
      const clip = anyClip(copy, random);
      // The choices depend on the clip: a text colour needs text, volume and muting need video,
      // and a mask is left out for sound.
      const value = random.pick([
        { blend: random.pick(['multiply', 'screen']) },
        { visible: false },
        ...(clip.text ? [{ text: { color: random.pick(['#ff0000', '#00ff00']) } }] : []),
        ...(clip.video ? [{ video: { volume: random.integer(10) / 10 } }, { video: { muted: true } }] : []),
        ...(isAudioSource(clip.src) ? [] : [{ mask: { ...OVAL, x: random.integer(5) / 10 } }]),
      ]);
      return { clip: clip.id, value };
    },
    person(copy, { clip, value }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      copy.edit((project) => {
        for (const id of ids) {
          const target = clipOf(project, id);
          // An object is merged one level deep and anything else replaces the old value. With
          // video { start: 5, end: 9 } and the value { volume: 0.3 }, start and end survive;
          // replacing the object would lose the trim. A clip without a mask gets the new one
          // whole, as spreading undefined adds nothing.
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

/**
 * Clips without any piece left are skipped, and the edit fails only when none of them has one.
 */
function piecesOf(copy: Copy, clips: readonly string[], side: Side): string[] {
  const ids = clips.flatMap((clip) => copy.piecesLeft(clip, side).map(({ id }) => id));
  if (!ids.length) throw new Error('They are gone');
  return ids;
}

/** The part of an effect that lies in a piece of its clip. */
function partsOf(copy: Copy, args: Work['args'], side: Side) {
  // Both times count in what the clip shows, not on the timeline, so they still name the same
  // moments once the clip is moved or cut.
  const { clip, from, to } = args;
  const frame = 1 / copy.film.fps;
  const pieces = copy.pieces(clip, side);
  // The speed comes from the first piece that plays, since a still has none to go by; without such
  // a piece it is 1.
  const speed = pieces.find(({ video }) => video && video.freeze === undefined)?.video?.speed ?? 1;
  const parts = pieces.flatMap((piece) => {
    const { start, end } = copy.content(piece);
    if (start === end) {
      // A still shows one moment of it.
      if (start < from || start >= to) return [];
      // The effect lasts as long as the still, but its motion stands at one frame. For 2 to 5 at
      // speed 2 and 30 frames a second, a still of 3 gets before 0.5, until 0.033 and after 0.967,
      // together the 1.5 seconds of the full effect.
      const { start: at, end: stop } = copy.span(piece);
      const after = Math.max(0, (to - start) / speed - frame);
      const motion = { before: (start - from) / speed, after, until: frame };
      return [{ piece, at, span: stop - at, motion }];
    }
    const [first, last] = [Math.max(from, start), Math.min(to, end)];
    // A sliver under 0.02 is dropped, as is a piece that the effect doesn't reach, where the
    // difference is negative.
    if (last - first < 0.02) return [];
    const at = copy.toTimeline(piece, first);
    const span = copy.toTimeline(piece, last) - at;
    // Content seconds per second of timeline. An effect from 2 to 6 on a piece showing 4 to 9 at
    // double speed covers 4 to 6 in a span of 1, so the rate is 2, before is 1 and after is 0.
    const rate = (last - first) / span;
    const motion = { before: (first - from) / rate, after: (to - last) / rate };
    // A part that misses less than a hundredth of a second at both ends counts as the full effect
    // and carries no motion.
    const isWhole = motion.before < 0.01 && motion.after < 0.01;
    return [{ piece, at, span, motion: isWhole ? undefined : motion }];
  });
  if (!parts.length) throw new Error('Its time is gone');
  return parts;
}

/** Moves both edges of an effect, or one of them. */
function changingTimes(edgeOf: (random: RandomSource) => { edge?: 'start' | 'end' }): Kind {
  const placeOf = (copy: Copy, { clip, effect, by, edge }: Work['args'], side: Side) => {
    const [range, ...others] = copy.ranges(clip, effect, side);
    const whole = copy.whole(clip, side);
    const { start, end } = copy.span(whole);
    // Past so much of what the clip shows.
    const way = copy.toTimeline(whole, by) - copy.toTimeline(whole, 0);
    // With a range from 1 to 3 and a way of 0.5, moving gives 1.5 to 3.5, trimming the end 1 to
    // 3.5 and trimming the start 1.5 to 3.
    const next = {
      start: range!.start + (edge === 'end' ? 0 : way),
      end: range!.end! + (edge === 'start' ? 0 : way),
    };
    // The result must stay within the clip and last longer than 0.1. An effect split over several
    // ranges is refused too, as one shift can't stand for all of them.
    const isIn = next.start >= start && next.end <= end && next.end - next.start > 0.1;
    if (others.length || !isIn) throw new Error('No room');
    return { range: range!, whole, next };
  };
  return {
    plan(copy, random) {
      const clip = anyClip(copy, random, ({ id }) => clipEffects(copy.film, id).length);
      // The effect's settings, not an id, name it from here on, because its parts on several
      // pieces have different ids.
      const { effect } = random.pick(clipEffects(copy.film, clip.id)).segment;
      return { clip: clip.id, effect, by: random.pick([-STEP, STEP]), ...edgeOf(random) };
    },
    person(copy, args, side) {
      const { range, next } = placeOf(copy, args, side);
      copy.edit((project) => {
        // Finds the range before setting its span: the start is part of the key, so the old key no
        // longer fits afterwards.
        const changing = rangesOf(project).find((other) => keyOf(other) === keyOf(range))!;
        setSpan(changing, next.start, next.end);
      });
    },
    agent(copy, args, side) {
      const { range, whole, next } = placeOf(copy, args, side);
      // An agent's time counts from the start of the clip: 4.5 on the timeline is 0.5 in a clip
      // that starts at 4.
      const at = microseconds(next.start - clipStart(whole));
      const value = { at, duration: microseconds(next.end - next.start) };
      copy.patch({ op: 'set', effect: range.id, value });
    },
  };
}

const SEEN: PresetId[] = ['shake', 'zoom', 'rotate', 'blur', 'float'];

/** No two effects are quite the same: that tells them apart. */
const newEffect = (random: RandomSource) => ({
  preset: random.pick(SEEN),
  strength: 1 + random.integer(1000) / 1e5,
});

export const effects: Record<string, Kind> = {
  effect: {
    plan(copy, random) {
      const clip = anyClip(copy, random, (other) => !other.video?.hasAudio);
      const { start, end } = copy.content(clip);
      const from = onGrid(start + random.next() * (end - start - 0.5));
      const to = Math.min(end, from + STEP * (2 + random.integer(5)));
      // Rounding to the grid can put the start before the content, and the cap at its end can
      // leave too little. A still ends here as well, having no length.
      if (from < start || to - from < 0.4) throw new Error('Too short');
      return { clip: clip.id, from, to, effect: newEffect(random), id: random.id('effect') };
    },
    person(copy, args, side) {
      const parts = partsOf(copy, args, side);
      copy.edit((project) => {
        for (const { piece, at, span, motion } of parts) {
          placeEffect(
            project,
            clipOf(project, piece.id),
            { ...presetEffect(args.effect.preset), ...args.effect },
            { at, span, motion },
          );
        }
      });
    },
    agent(copy, args, side) {
      // One planned effect can become several, so the index keeps their ids apart: two pieces get
      // the planned id with -0 and -1.
      const operations = partsOf(copy, args, side).map(({ piece, at, span, motion }, index) => ({
        op: 'add',
        to: piece.id,
        effect: {
          id: `${args.id}-${index}`,
          at: Math.round((at - clipStart(piece)) * 1e6) / 1e6,
          duration: Math.round(span * 1e6) / 1e6,
          effect: args.effect,
          ...(motion && { motion }),
        },
      }));
      copy.patch(...operations);
    },
  },
  /** On all of a clip, however long that is. */
  wholeEffect: {
    plan(copy, random) {
      const clip = anyClip(copy, random, (other) => !other.video?.hasAudio);
      return { clip: clip.id, effect: newEffect(random), id: random.id('effect') };
    },
    person(copy, { clip, effect }, side) {
      const ids = copy.pieces(clip, side).map((piece) => piece.id);
      copy.edit((project) => {
        // The planned preset and strength come last, so they win over the defaults of the preset.
        const settings = { ...presetEffect(effect.preset), ...effect };
        for (const id of ids) {
          const piece = clipOf(project, id);
          const { start, end } = copy.span(piece);
          placeEffect(project, piece, settings, { at: start, span: end - start });
        }
      });
    },
    agent(copy, { clip, effect, id }, side) {
      const whole = copy.whole(clip, side);
      const { start, end } = copy.span(whole);
      copy.patch({ op: 'add', to: whole.id, effect: { id, at: 0, duration: end - start, effect } });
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
      // The ranges are looked up by the old effect, so this has to come before the edit that
      // changes it.
      const changed = copy.ranges(clip, effect, side);
      const ranges = new Set(changed.map(keyOf));
      copy.edit((project) => {
        for (const range of rangesOf(project)) {
          if (ranges.has(keyOf(range))) range.effect = { ...range.effect, ...value };
        }
      });
      copy.noteLook(effect, changed);
    },
    agent(copy, { clip, effect, value }, side) {
      const changed = copy.ranges(clip, effect, side);
      copy.patch(...changed.map(({ id }) => ({ op: 'set', effect: id, value: { effect: value } })));
      copy.noteLook(effect, changed);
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
          // Only the list in the lane is replaced; a lane that becomes empty stays.
          lane.effects = lane.effects.filter((range) => !ranges.has(keyOf(range)));
        }
      });
    },
    agent(copy, { clip, effect }, side) {
      copy.patch(...copy.ranges(clip, effect, side).map(({ id }) => ({ op: 'remove', effect: id })));
    },
  },
  moveEffect: changingTimes(() => ({})),
  trimEffect: changingTimes((random) => ({ edge: random.pick(['start', 'end']) })),
};

/**
 * Expects tracks, and effect lanes on each of them; the project must have both filled in.
 */
const rangesOf = (project: Project) =>
  project.tracks!.flatMap((track) => track.effectTracks!).flatMap((lane) => lane.effects);
/** Ids are unique only within a clip. */
const keyOf = ({ id, clipId, start }: EffectSegment) => `${id} ${clipId} ${start}`;
