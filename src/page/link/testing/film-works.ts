/*
 * Holds random edits to a film, each planned once and then carried out on a copy in a person's
 * way, through the editor's own functions, or in an agent's way, through patch operations. A plan
 * holds ids and plain values instead of clip objects, so it can be carried out on a copy that has
 * changed in the meantime. The clips are therefore looked up again when the work is done, and one
 * id may then stand for several pieces. Where lookups come up empty, the helpers here throw
 * instead of writing an empty change. The steps share the copy: they read its film, and some set
 * `madeRoom` on it when clips come to lie on other tracks.
 */
import { canvasConfig } from '#core/clips/canvas.ts';
import { clipStart, clipTrackId } from '#core/clips/clips.ts';
import { isAudioSource } from '#core/clips/playback.ts';
import { isGroup } from '#core/document/group-model.ts';
import { addMarker, editMarker, removeMarker } from '#core/document/markers.ts';
import type { RandomSource } from '#core/document/testing.ts';
import { reorderTrackDefinitions } from '#core/document/track-order.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { dissolveGroup, moveGroupMembers } from '#core/edits/groups/group-levels.ts';
import { reframeProject } from '#core/edits/resize-canvas.ts';
import { shiftClip } from '#core/edits/ripple.ts';
import { addScene, editScene, removeScene, setSceneMembership } from '#core/edits/scenes/scene-edit.ts';
import { soundId } from '#core/edits/split-sound.ts';
import { clearTransition, setTransition } from '#core/edits/transition-edit.ts';
import type { Layer } from '#core/records/project.ts';
import type { Copy, Side } from './copy.ts';
import { anyClip, clipOf, hiddenLike, isNamed, type Kind, need, onGrid, type Work } from './work-parts.ts';

/**
 * Edits to what ties clips together: groups and transitions.
 */
export const structure: Record<string, Kind> = {
  group: {
    plan(copy, random) {
      const first = anyClip(copy, random);
      // Both clips must have the same parent. Two clips outside any group match as well, since
      // both have no `groupId`.
      const second = anyClip(copy, random, (clip) => clip !== first && clip.groupId === first.groupId);
      return { clips: [first.id, second.id], id: random.id('group') };
    },
    person(copy, { clips: chosen, id }, side) {
      // Either clip may have been cut since the plan, so all its remaining pieces go into the
      // group. One surviving clip is enough, which is why the group may hold one.
      const ids = chosen.flatMap((clip: string) => copy.piecesLeft(clip, side).map((piece) => piece.id));
      if (!ids.length) throw new Error('They are gone');
      // It lies where the foremost of them does, and programs put the track of a film's sound in places of their own.
      const isSound = (clip: Layer) => ids.includes(clip.id) && isAudioSource(clip.src);
      // Asked before the edit, while the layers still lie as they did.
      if (copy.film.layers.some(isSound)) copy.madeRoom = true;
      copy.edit((project) => void createGroup(project, ids, { id, mayHoldOne: true }));
    },
    agent(copy, { clips: chosen, id }, side) {
      const pieces = writtenPieces(copy, chosen, side);
      const spans = pieces.map((piece) => copy.span(piece));
      // The group reaches from the earliest start to the latest end: pieces at 1–3 and 2–5 give a
      // group at 1–5.
      const timing = {
        start: Math.min(...spans.map(({ start }) => start)),
        end: Math.max(...spans.map(({ end }) => end)),
      };
      // The plan chose both clips under one parent, so the first piece's parent is taken for the
      // new group, which is then nested there.
      const { groupId } = pieces[0]!;
      const tracks = pieces.map(clipTrackId);
      // The group comes first in the patch because the operations after it name its id. It goes
      // behind the last track, in the film's order, that holds one of its pieces.
      copy.patch(
        {
          op: 'add',
          clip: { id, group: true, timing, ...(groupId && { groupId }) },
          after: copy.film.tracks!.findLast((track) => tracks.includes(track.id))!.id,
        },
        ...putInto(copy, pieces, id),
      );
    },
  },
  ungroup: {
    plan: (copy, random) => ({ clip: anyClip(copy, random, isGroup).id }),
    person(copy, { clip }, side) {
      // The ids are gathered before the edit and noted as dissolved before the groups are gone.
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      for (const id of ids) copy.noteDissolved(id);
      copy.edit((project) => {
        for (const id of ids) dissolveGroup(project, id);
      });
    },
  },
  join: {
    plan(copy, random) {
      const group = anyClip(copy, random, isGroup);
      // Leaves out the group itself and what already lies directly in it, so that the move changes
      // something.
      const clip = anyClip(copy, random, (other) => other !== group && other.groupId !== group.id);
      return { clip: clip.id, group: group.id };
    },
    person(copy, { clip, group }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      const home = copy.whole(group, side).id;
      const trackOf = (id: string) => copy.film.layers.find((other) => other.id === id)?.trackId;
      // Remembered before the edit, because `trackOf` reads the film anew at each call. The
      // comparison below needs both states.
      const tracks = ids.map(trackOf);
      copy.edit((project) => void moveGroupMembers(project, ids, home));
      // A track on which others lie stays with them.
      if (ids.some((id, index) => trackOf(id) !== tracks[index])) copy.madeRoom = true;
    },
    agent(copy, { clip, group }, side) {
      const home = copy.whole(group, side).id;
      copy.patch(...putInto(copy, writtenPieces(copy, [clip], side), home));
    },
  },
  leave: {
    plan: (copy, random) => ({ clip: anyClip(copy, random, ({ groupId }) => groupId).id }),
    person(copy, { clip }, side) {
      const { id } = copy.whole(clip, side);
      copy.edit((project) => void moveGroupMembers(project, [id], null));
    },
    agent(copy, { clip }, side) {
      copy.whole(clip, side);
      copy.patch(...putInto(copy, writtenPieces(copy, [clip], side), null));
    },
  },
  transition: {
    plan(copy, random) {
      const ids = new Set(copy.film.layers.map(({ id }) => id));
      // One whose sound lies apart would leave that behind.
      const isPicture = (clip: Layer) =>
        !isGroup(clip) && !clip.groupId && !clip.video?.hasAudio && !ids.has(soundId(clip.id));
      const from = anyClip(copy, random, isPicture);
      // Starting strictly later also rules out `from` itself and fixes which of the two clips goes
      // first.
      const to = anyClip(copy, random, (clip) => isPicture(clip) && clipStart(clip) > clipStart(from));
      return { from: from.id, to: to.id, type: 'dissolve', duration: 0.5 };
    },
    person(copy, { from, to, type, duration }, side) {
      const { a, b, others, by } = takingOver(copy, { from, to, duration }, side);
      copy.edit((project) => {
        // The remaining pieces of the later clip are shifted by the amount its first piece has to
        // move. That piece itself isn't in `others`; its place is left to the transition.
        for (const id of others) shiftClip(project, clipOf(project, id), by);
        setTransition(project, { from: a.id, to: b.id, type, duration });
      });
    },
    agent(copy, { from, to, type, duration }, side) {
      const { a, b, others, by } = takingOver(copy, { from, to, duration }, side);
      // As in the person's way, the moves stand before the transition.
      copy.patch(...others.map((clip) => ({ op: 'move', clip, by })), {
        op: 'transition',
        from: a.id,
        to: b.id,
        type,
        duration,
      });
    },
  },
  /** Another look of a transition, or none. */
  changeTransition: {
    plan(copy, random) {
      const { id, transitionIn } = anyClip(copy, random, (clip) => clip.transitionIn);
      // Null stands for taking the transition away.
      return { clip: id, from: transitionIn!.from, type: random.pick(['push-left', 'slide-left', null]) };
    },
    person(copy, { clip, type }, side) {
      // The first piece is the one that can carry the transition, as `takingOver` also joins the
      // earlier clip to the first piece of the later one.
      const { id } = copy.pieces(clip, side)[0]!;
      copy.edit((project) => {
        const { transitionIn } = clipOf(project, id);
        if (type) need(transitionIn).type = type;
        else clearTransition(project, id);
      });
    },
    agent(copy, { clip, type }, side) {
      const { id, transitionIn } = copy.pieces(clip, side)[0]!;
      // The clip it comes from is read from the piece as it is now, not from the plan, since a cut
      // may have given that another id.
      const change = type ? { from: need(transitionIn).from, type } : { clear: true };
      copy.patch({ op: 'transition', to: id, ...change });
    },
  },
};

/** Clips go into a group with their tracks. Those on which others lie stay with them. */
function putInto(copy: Copy, clips: readonly Layer[], groupId: string | null): object[] {
  // Without a group this is null, and spreading null adds no key to the new track.
  const owner = groupId && { groupId };
  return [...new Set(clips.map(clipTrackId))].flatMap((track) => {
    // Compared by identity, so the clips handed in must be the very objects in the film's layers.
    // A copy of one would count as a stranger on its own track.
    const isShared = copy.film.layers.some((clip) => clipTrackId(clip) === track && !clips.includes(clip));
    copy.madeRoom ||= isShared;
    // Built from the old track and the group, so two shared tracks that go into one group get
    // different ids: `t1` and `t2` into `g` become `t1-g` and `t2-g`.
    const own = { id: `${track}-${groupId}`, ...owner, ...hiddenLike(copy.film, track) };
    const moved = clips.filter((clip) => clipTrackId(clip) === track);
    // A track with no other clips moves as a whole. Otherwise a new track is added beside it and
    // the clips change to that. The track stands before its clips, as they name its id. A null
    // `groupId` is written out here, so that leaving a group is said and not just omitted.
    return [
      isShared ? { op: 'add', track: own, after: track } : { op: 'set', track, value: { groupId } },
      ...moved.map(({ id }) => ({
        op: 'set',
        clip: id,
        value: { groupId, ...(isShared && { trackId: own.id }) },
      })),
    ];
  });
}

/** What an agent's document says of clips, each with its sound. */
function writtenPieces(copy: Copy, clips: readonly string[], side: Side): Layer[] {
  const written = new Set(copy.seen.layers!.map(({ id }) => id));
  const ids = clips.flatMap((clip) => copy.withSound(clip, side));
  // Pieces that are in the film but not in the document the agent has seen are dropped, as a patch
  // could not name them there.
  const pieces = ids.flatMap((id) => copy.piecesLeft(id, side)).filter(({ id }) => written.has(id));
  if (!pieces.length) throw new Error('They are gone');
  return pieces;
}

/** The clips of a transition, and what the other side has cut off the later one, which goes along. */
function takingOver(copy: Copy, { from, to, duration }: Work['args'], side: Side) {
  // The transition lies where the last piece of the earlier clip meets the first piece of the
  // later one.
  const a = copy.pieces(from, side).at(-1)!;
  const [b, ...others] = copy.pieces(to, side) as [Layer, ...Layer[]];
  // The later clip has to start `duration` before the earlier one ends. If that ends at 5, the
  // duration is 0.5 and the later one starts at 6, the shift is 5 - 0.5 - 6 = -1.5.
  const by = copy.span(a).end - duration - copy.span(b).start;
  return { a, b, others: others.map(({ id }) => id), by };
}

/** A track, and those of the new clips that would lie on it, had the other side left them room. */
function hiddenTracks({ film }: Copy, { track, clips }: Work['args']): string[] {
  // A clip whose track has the clip's own id lies on a track apart. The set keeps a track from
  // being named twice.
  const apart = film.layers.filter((clip) => clips.includes(clip.id) && clipTrackId(clip) === clip.id);
  return [...new Set([track, ...apart.map(({ id }) => id)])];
}

const anyScene = ({ film }: Copy, random: RandomSource): string => need(random.pick(film.scenes)).id;

/**
 * Two of these share a shape, 1280 × 720 and 1920 × 1080, so a change between them only scales,
 * while the others change the proportions.
 */
const CANVASES = [
  { width: 1280, height: 720 },
  { width: 720, height: 1280 },
  { width: 1080, height: 1080 },
  { width: 1920, height: 1080 },
];

/**
 * Edits to the film around its clips: canvas, markers, scenes, output range and tracks.
 */
export const rest: Record<string, Kind> = {
  canvas: {
    plan: (_, random) => random.pick(CANVASES),
    person: (copy, size) =>
      copy.edit((project) => {
        // `reframeProject` hands back its result, while an edit changes the project it is given,
        // so the result is written over that.
        Object.assign(project, reframeProject(project, { ...canvasConfig(project), ...size }).project);
      }),
    // `isSaved` isn't part of the plan and is split off so that it doesn't end up in the patch.
    agent(copy, { isSaved, ...size }) {
      if (isSaved) copy.edit(() => {});
      // The command first asks the editor how large clips are drawn.
      const drawn = new Map(copy.film.layers.map(({ id, dimensions }) => [id, dimensions]));
      // Sizes the document states itself win over those from the film. A clip with neither gets no
      // key at all.
      const layers = copy.seen.layers!.map((clip) => {
        const dimensions = clip.dimensions ?? drawn.get(clip.id);
        return { ...clip, ...(dimensions && { dimensions }) };
      });
      // Has to happen before the patch, so that the reframing finds the sizes.
      copy.document = { ...copy.seen, layers };
      copy.patch({ op: 'reframe', ...size });
    },
  },
  marker: {
    plan: (_, random) => ({ time: onGrid(random.next() * 6) }),
    person: (copy, { time }) => copy.edit((project) => void addMarker(project, { time })),
    agent: (copy, { time }) => copy.patch({ op: 'add', marker: { time } }),
  },
  /** Moves a marker, or deletes it. */
  changeMarker: {
    plan: ({ film }, random) => ({
      marker: need(random.pick(film.markers ?? [])).id,
      time: random.pick([null, onGrid(random.next() * 6)]),
    }),
    // Compared with null and not by truth, because 0 is a real time for a marker.
    person: (copy, { marker, time }) =>
      copy.edit((project) =>
        time === null ? removeMarker(project, marker) : editMarker(project, marker, { time }),
      ),
    agent: (copy, { marker, time }) =>
      copy.patch(time === null ? { op: 'remove', marker } : { op: 'set', marker, value: { time } }),
  },
  scene: {
    plan(_, random) {
      // Scenes are planned two seconds long from an even second, so two of them coincide, touch or
      // lie apart, but don't partly overlap. The id serves as the name too, by which
      // `filmDifference` tells scenes apart.
      const start = random.integer(3) * 2;
      return { id: random.id('scene'), start, end: start + 2 };
    },
    person: (copy, { id, start, end }) =>
      copy.edit((project) => void addScene(project, { id, name: id, start, end })),
    agent: (copy, { id, start, end }) => copy.patch({ op: 'add', scene: { id, name: id, start, end } }),
  },
  /** With all clips that belong to it. */
  moveScene: {
    plan: (copy, random) => ({ scene: anyScene(copy, random), by: random.pick([-0.4, 0.8, 2.4]) }),
    person: (copy, { scene, by }) =>
      copy.edit((project) => {
        // The start is read when the edit is made, so the shift adds to what has happened to the
        // scene since. One that now starts at 2.8 goes to 3.6 with a shift of 0.8.
        const { start } = project.scenes.find(({ id }) => id === scene)!;
        editScene(project, scene, { start: start + by }, { move: true });
      }),
    agent: (copy, { scene, by }) => copy.patch({ op: 'move', scene, by }),
  },
  resizeScene: {
    // The end falls between about 4 and 8, so a scene planned for 4 to 6 can shrink as well as
    // grow.
    plan: (copy, random) => ({ scene: anyScene(copy, random), end: 4 + onGrid(random.next() * 4) }),
    person: (copy, { scene, end }) => copy.edit((project) => void editScene(project, scene, { end })),
    agent: (copy, { scene, end }) => copy.patch({ op: 'set', scene, value: { end } }),
  },
  removeScene: {
    plan: (copy, random) => ({ scene: anyScene(copy, random) }),
    person: (copy, { scene }) => copy.edit((project) => removeScene(project, scene)),
    agent: (copy, { scene }) => copy.patch({ op: 'remove', scene }),
  },
  /** A clip comes into a scene, or leaves its own. */
  toScene: {
    plan(copy, random) {
      // Clips inside a group are left out.
      const clip = anyClip(copy, random, ({ groupId }) => !groupId);
      return {
        clip: clip.id,
        scene: clip.sceneId ? null : anyScene(copy, random),
        overflow: random.chance(0.3),
      };
    },
    person(copy, { clip, scene, overflow }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      copy.edit((project) => setSceneMembership(project, ids, scene, overflow));
    },
    agent(copy, { clip, scene, overflow }, side) {
      // Leaving a scene writes null for both values, so no overflow mark stays behind on a clip
      // without a scene.
      const value = { sceneId: scene, sceneOverflow: scene && overflow ? true : null };
      copy.patch(...copy.pieces(clip, side).map(({ id }) => ({ op: 'set', clip: id, value })));
    },
  },
  output: {
    // The start stays within about 2 and the end begins at 3, so the range can't turn round or be
    // empty.
    plan: (_, random) => ({ start: onGrid(random.next() * 2), end: 3 + onGrid(random.next() * 2) }),
    person: (copy, output) =>
      copy.edit((project) => {
        // A copy, so that the project doesn't share the plan's object.
        project.output = { ...output };
      }),
    agent(copy, output) {
      const { film, document } = copy;
      const isLonger = film.layers.every((clip) => copy.span(clip).end < output.end);
      // A document that doesn't say how long it is lasts as long as its clips.
      const isShort = isLonger && document.durationInFrames === undefined;
      // Rounded up, so that the last frame begun still belongs to the film: an end at 3.25 seconds
      // with 30 frames a second is 97.5, and gives 98.
      const value = { output, ...(isShort && { durationInFrames: Math.ceil(output.end * film.fps) }) };
      copy.patch({ op: 'set', project: true, value });
    },
  },
  hideTrack: {
    plan(copy, random) {
      const track = need(random.pick(copy.film.tracks!.filter(({ id }) => isNamed(id)))).id;
      // Noted at planning time, so that `hiddenTracks` can later find those of them that have come
      // to lie on tracks of their own.
      const clips = copy.film.layers.filter((clip) => clipTrackId(clip) === track).map(({ id }) => id);
      return { track, clips };
    },
    person(copy, args) {
      copy.edit((project) => {
        for (const id of hiddenTracks(copy, args))
          need(project.tracks!.find((track) => track.id === id)).visible = false;
      });
    },
    agent(copy, args) {
      const hidden = hiddenTracks(copy, args);
      copy.patch(...hidden.map((track) => ({ op: 'set', track, value: { visible: false } })));
    },
  },
  orderTracks: {
    plan(copy, random) {
      // Tracks inside groups are left out, so both ends of the move lie on the outermost level.
      const tracks = copy.film.tracks!.filter(({ id, groupId }) => isNamed(id) && !groupId);
      const [from, to] = [need(random.pick(tracks)).id, need(random.pick(tracks)).id];
      if (from === to) throw new Error('The same track');
      return { from, to, after: random.chance(0.5) };
    },
    person(copy, { from, to, after }) {
      copy.edit((project) => {
        // Both tracks are looked up first, since either may have gone since the plan.
        for (const id of [from, to]) need(project.tracks!.find((track) => track.id === id));
        project.tracks = reorderTrackDefinitions(project.tracks!, from, to, after);
      });
    },
  },
};
