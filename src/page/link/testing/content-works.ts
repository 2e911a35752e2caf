/** For tests: edits of what clips say, show and sound like. */
import { clipEnd, clipStart, clipTrackId, showsMedia } from '#core/clips/clips.ts';
import { isGroup } from '#core/document/group-model.ts';
import { changeVideo } from '#core/edits/change-video.ts';
import { sliceSound } from '#core/edits/clip-cuts.ts';
import { copyClips, pasteClips } from '#core/edits/clipboard.ts';
import { removeClips } from '#core/edits/remove-clips.ts';
import { reframeProject } from '#core/edits/resize-canvas.ts';
import { trackIsFree } from '#core/edits/track-room.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { editTextContent, nameOfText } from '#core/graphics/text/text-edit.ts';
import { soundOf } from '#core/media/media-store.ts';
import type { Layer, Track } from '#core/records/project.ts';
import type { Copy, Side } from './copy.ts';
import {
  anyClip,
  clipOf,
  isNamed,
  type Kind,
  need,
  onGrid,
  ownTrack,
  picture,
  type Work,
} from './work-parts.ts';

/** Sets how loud a clip is. Of one that the other side has cut, each part gets its own stretch of that. */
const sounding = (plan: Kind['plan']): Kind => {
  // Shares one setting out among the pieces in the order of their content. Stills are skipped and
  // take up no stretch of it. A single piece gets the value as it is, without slicing.
  const sharesOf = (copy: Copy, { clip, value }: Work['args'], side: Side) => {
    const pieces = copy.pieces(clip, side).filter(({ video }) => video!.freeze === undefined);
    if (pieces.length === 1) return [{ id: pieces[0]!.id, value }];
    const lengths = pieces.map((piece) => clipEnd(piece) - clipStart(piece));
    const length = lengths.reduce((sum, one) => sum + one, 0);
    // Runs along the pieces, each starting where the one before ended. Pieces of 2 and 3 seconds
    // get the stretches 0 to 2 and 2 to 5 of a length of 5, so a curve goes on across the cut.
    let to = 0;
    return pieces.map(({ id }, index) => {
      const from = to;
      to += lengths[index]!;
      return { id, value: sliceSound(value, from, to, length) };
    });
  };
  return {
    plan,
    person(copy, args, side) {
      // Worked out before the edit, from the film as it stands, so that all shares rest on the
      // same lengths.
      const shares = sharesOf(copy, args, side);
      copy.edit((project) => {
        for (const { id, value } of shares) changeVideo(project, id, value);
      });
    },
    agent(copy, args, side) {
      copy.patch(
        ...sharesOf(copy, args, side).map(({ id, value }) => ({
          op: 'set',
          clip: id,
          value: { video: value },
        })),
      );
    },
  };
};

/**
 * A muted clip doesn't count, nor does one whose sound is no longer its own. Without a video the
 * result is undefined, which filters take as a no.
 */
const isHeard = ({ video }: Layer) => video?.hasAudio && !video.muted;

/** Whether a clip plays a film that has no sound. */
const isSilent = ({ film }: Copy, { src, video }: Layer) =>
  video && !video.hasAudio && !film.layers.some((sound) => sound.src === soundOf(src));

/**
 * The times are seconds of the timeline. The arguments of a work are not typed this closely, hence
 * the casts where captions are read.
 */
interface Caption {
  id: string;
  content: string;
  start: number;
  end: number;
}

export const contents: Record<string, Kind> = {
  retype: {
    plan: (copy, random) => ({
      clip: anyClip(copy, random, ({ text }) => text).id,
      content: random.pick(['Hello there', 'Good morning', 'The end']),
    }),
    person(copy, { clip, content }, side) {
      // Every piece of a cut title gets the whole new content, not a share of it as with sound.
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      copy.edit((project) => {
        for (const id of ids) {
          const title = clipOf(project, id);
          title.text = normalizeText(editTextContent(title.text!, content));
          // The name is made from the text, so it has to be renewed after that.
          title.name = nameOfText(title.text);
        }
      });
    },
    agent(copy, { clip, content }, side) {
      copy.patch(
        ...copy.pieces(clip, side).map(({ id }) => ({ op: 'set', clip: id, value: { text: content } })),
      );
    },
  },
  /** Subtitles for all of a film, on one track. */
  captions: {
    plan(_, random) {
      // The captions follow each other without a gap. Starting from 0.4 with a length of 0.8, the
      // second one lasts from 1.2 to 2, before rounding to the grid.
      const [from, length] = [random.integer(3) * 0.4, random.pick([0.8, 1.2])];
      const captions = Array.from({ length: 4 }, (_, index): Caption => {
        const start = onGrid(from + index * length);
        return { id: random.id('caption'), content: `Line ${index}`, start, end: onGrid(start + length) };
      });
      return { captions, track: random.id('captions') };
    },
    person(copy, { captions, track }) {
      copy.edit((project) => {
        // The person's edit makes the shared track first, then puts the captions on it. The agent
        // just names it in each clip.
        project.tracks!.push({ id: track, name: track } as Track);
        for (const { id, content, start, end } of captions as Caption[]) {
          const text = normalizeText({ content, role: 'subtitle' });
          ownTrack(project, picture(id, start, end, { trackId: track, text }));
        }
      });
    },
    agent(copy, { captions, track }) {
      copy.patch(
        ...(captions as Caption[]).map(({ id, content, start, end }) => ({
          op: 'add',
          clip: { id, text: { content, role: 'subtitle' }, trackId: track, timing: { start, end } },
        })),
      );
    },
  },
  fade: sounding((copy, random) => ({
    clip: anyClip(copy, random, isHeard).id,
    value: random.pick([{ fadeIn: 0.8 }, { fadeOut: 0.8 }, { fadeIn: 0.4, fadeOut: 0.4 }]),
  })),
  volumeCurve: sounding((copy, random) => ({
    clip: anyClip(copy, random, isHeard).id,
    value: {
      volumeKeys: [
        { time: 0, volume: 0.2 },
        { time: 0.8 + random.integer(4) / 5, volume: 1 },
      ],
    },
  })),
  reverse: {
    // A film that plays backwards already would not change, so it isn't chosen.
    plan: (copy, random) => ({
      clip: anyClip(copy, random, (clip) => isSilent(copy, clip) && !clip.video!.reverse).id,
    }),
    person(copy, { clip }, side) {
      // Fails when the other side has cut the film. The clip is fetched before the edit because it
      // carries the old video settings, which are compared with the new ones afterwards.
      const film = copy.whole(clip, side);
      copy.edit((project) => changeVideo(project, film.id, { reverse: true }));
      // Has to follow the edit. For a film of 10 seconds showing 2 to 6, the beginning goes from 2
      // to 10 - 6 = 4 if the range itself stays, so the clock notes a turn of 2.
      copy.noteOtherFilm(film);
    },
    agent(copy, { clip }, side) {
      const film = copy.whole(clip, side);
      copy.patch({ op: 'set', clip: film.id, value: { video: { reverse: true } } });
      copy.noteOtherFilm(film);
    },
  },
  /** Another take of a film, or another picture. */
  replace: {
    plan(copy, random) {
      const clip = anyClip(copy, random, (one) => showsMedia(one) && (!one.video || isSilent(copy, one)));
      return { clip: clip.id, src: clip.video ? 'b.mp4' : 'b.png' };
    },
    agent(copy, { clip, src }, side) {
      const whole = copy.whole(clip, side);
      copy.patch({ op: 'set', clip: whole.id, value: { src } });
      // Pictures have no seconds to compare, so this is for films alone. As with reversing, it
      // needs the clip from before the patch.
      if (whole.video) copy.noteOtherFilm(whole);
      // A clip whose `partOf` names its origin keeps its recorded cut. Any other is cut loose, and
      // no longer counts as a piece of the clip it came from.
      if (!whole.partOf) copy.noteApart(whole.id);
    },
  },
  /** As when an agent writes its document anew, and calls a clip otherwise. */
  rename: {
    plan: (copy, random) => ({
      clip: anyClip(copy, random, (one) => !isGroup(one) && !one.groupId).id,
      id: random.id('again'),
    }),
    agent(copy, { clip, id }, side) {
      const whole = copy.whole(clip, side);
      // The new entry repeats what the document says, without the link to another clip. The track
      // is written out below, so that the clip stays on it under its new name.
      const { partOf: _, ...written } = need(copy.seen.layers!.find((one) => one.id === whole.id));
      copy.patch(
        { op: 'remove', clip: whole.id },
        { op: 'add', clip: { ...written, id, trackId: clipTrackId(whole) } },
      );
      // The other side still uses the old name. With this its later work on that name finds the
      // renamed clip.
      copy.noteName(whole.id, id, side === 'local' ? 'remote' : 'local');
    },
  },
  /** As who writes a document anew, and uses the name of a clip that is gone for another one. */
  reuseId: {
    plan(copy, random) {
      // Right behind the film it would go along with that.
      const start = 8.2 + random.integer(4);
      return {
        // Done twice, it only moves that clip.
        clip: anyClip(
          copy,
          random,
          (one) => !isGroup(one) && !one.groupId && !/-again$/.test(clipTrackId(one)),
        ).id,
        start,
        end: start + 2,
      };
    },
    agent(copy, { clip, start, end }, side) {
      // The pieces may be gone already, in which case nothing is removed and the name is still
      // used again. They are listed once, before the first patch changes the film.
      for (const { id } of copy.piecesLeft(clip, side)) copy.patch({ op: 'remove', clip: id, cascade: true });
      // The ending of the track's name is what the plan looks for, so that a clip made here isn't
      // chosen again.
      const again = { id: clip, src: 'b.png', timing: { start, end }, trackId: `${clip}-again` };
      copy.patch({ op: 'add', clip: again });
      // From now on the other side's use of the name leads to one that no clip has, so its work on
      // the old clip fails instead of changing the new one.
      copy.noteReused(clip, side);
    },
  },
  /** A part of a picture takes the place of that, where it was seen. */
  crop: {
    plan: (copy, random) => ({
      clip: anyClip(copy, random, (one) => showsMedia(one) && !one.video).id,
      share: random.pick([0.25, 0.5]),
    }),
    person(copy, { clip, share }, side) {
      const ids = copy.pieces(clip, side).map(({ id }) => id);
      copy.edit((project) => {
        for (const id of ids) {
          // Hides the imported helper of the same name within this loop.
          const picture = clipOf(project, id);
          const { width, height } = picture.dimensions;
          const { x, scale } = picture.placement;
          // The share goes into the size and the scale alike, and into the source: 0.25 ends it in
          // 1, 0.5 in 2, so the two crops differ as files.
          Object.assign(picture, {
            src: `data:image/png;base64,CCC${4 * share}`,
            dimensions: { width: width * share, height: height * share },
            placement: { ...picture.placement, x: x + 40, scale: scale * share },
          });
        }
      });
    },
  },
  /** Puts a copy right behind a clip. */
  duplicate: {
    plan(copy, random) {
      const { id } = anyClip(copy, random, (clip) => !isGroup(clip) && !clip.groupId);
      // The agent's form of the copy. A clip that the film has but the document doesn't list gives
      // an empty record here.
      const { partOf: _, effects: __, ...written } = copy.seen.layers!.find((clip) => clip.id === id) ?? {};
      const { start, end } = copy.span(clipOf(copy.film, id));
      const track = clipTrackId(clipOf(copy.film, id));
      const copied = copyClips(copy.film, [id]);
      // The copy lasts as long as the clip: one from 2 to 5 is followed by one from 5 to 8. Both
      // forms are taken now, so later changes to the original don't reach the copy.
      return { copied, written, track, id: random.id('copy'), start: end, end: end + end - start };
    },
    person: (copy, { copied, start }) => copy.edit((project) => void pasteClips(project, copied, start)),
    agent(copy, { written, track, id, start, end }) {
      const timing = { start, end };
      // The other side may have put something behind the clip since. The copy then gets a track
      // under its own name.
      const isFree = trackIsFree(copy.film, track, timing);
      if (!isFree) copy.madeRoom = true;
      copy.patch({ op: 'add', clip: { ...written, id, timing, trackId: isFree ? track : id } });
    },
  },
  /** What the other side has put onto the track meanwhile stays there. */
  removeTrack: {
    plan({ film }, random) {
      const clipsOn = (track: string) => film.layers.filter((clip) => clipTrackId(clip) === track);
      const isFit = ({ id }: Track) => isNamed(id) && !clipsOn(id).some(isGroup);
      const track = need(random.pick(film.tracks!.filter(isFit))).id;
      // The list is fixed while planning. Clips that reach the track later are not in it and
      // therefore survive.
      return { track, clips: clipsOn(track).map(({ id }) => id) };
    },
    person(copy, { track, clips }, side) {
      const gone = clips.flatMap((clip: string) => copy.piecesLeft(clip, side).map(({ id }) => id));
      copy.edit((project) => {
        removeClips(project, gone);
        // Checked after the removal: the track goes only if no clip is left on it.
        if (project.layers.every((clip) => clipTrackId(clip) !== track))
          project.tracks = project.tracks!.filter(({ id }) => id !== track);
      });
    },
    agent(copy, { track, clips }, side) {
      const gone = clips
        .flatMap((clip: string) => copy.withSound(clip, side))
        .flatMap((clip: string) => copy.piecesLeft(clip, side).map(({ id }) => id));
      copy.patch(...gone.map((clip: string) => ({ op: 'remove', clip })));
      // Needs a patch of its own, since the film shows what is left on the track only after the
      // first one has been taken over.
      if (copy.film.layers.every((clip) => clipTrackId(clip) !== track)) copy.patch({ op: 'remove', track });
    },
  },
  frameRate: {
    plan: (_, random) => ({ fps: random.pick([24, 25, 60]) }),
    person(copy, { fps }) {
      copy.edit((project) => {
        // The size is handed back unchanged, so that the frame rate is all that differs.
        const { width, height } = project;
        Object.assign(project, reframeProject(project, { width, height, fps }).project);
      });
    },
    agent: (copy, { fps }) => copy.patch({ op: 'set', project: true, value: { fps } }),
  },
};
