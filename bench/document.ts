/** Editing, checking and merging whole documents of many clips with effects. */

import { mediaRequests } from '#core/agent/agent-form.ts';
import { expandAgentProject, textsToDraw } from '#core/agent/agent-project.ts';
import { playingFile } from '#core/agent/clip-media.ts';
import { normalizeProject } from '#core/document/project.ts';
import { mergeProject } from '#core/document/project-merge.ts';
import { splitVideoClip, trimVideoClip } from '#core/edits/clip-cuts.ts';
import { copyClips, pasteClips } from '#core/edits/clipboard.ts';
import { dealEffects, partsInPlace } from '#core/edits/deal-effects.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { setGroupSpeed } from '#core/edits/groups/group-timing.ts';
import { keepParts } from '#core/edits/kept-parts.ts';
import { reframeProject } from '#core/edits/resize-canvas.ts';
import { applyShifts, insertHold, shiftClip } from '#core/edits/ripple.ts';
import { transact } from '#core/edits/transaction.ts';
import { refuseWebAddresses } from '#core/files/saved-document.ts';
import { registerRemote, soundOf } from '#core/media/media-store.ts';
import { mergeDocuments } from '#core/merge/merge-documents.ts';
import type { Project } from '#core/records/project.ts';
import { mergedForm, withoutDrawn } from '#page/link/exchanged-document.ts';
import { completeProject } from '#page/link/load-project.ts';
import { measure, measureByTurns, ratio } from './measure.ts';

const CLIPS_PER_TRACK = 10;
/**
 * The curve passes 0, 0.5 and 1 at the times 0, 1 and 2.
 */
const animation = { progress: [0, 1, 2].map((time) => ({ time, value: time / 2, curve: 'smooth' })) };
/**
 * A long text that each clip ends differently, as clip 12 does with AAAAAA12, so that no two
 * posters are equal although they differ just in their last characters.
 */
const poster = `data:image/png;base64,${'A'.repeat(2000)}`;

function manyClips(count: number): Project {
  const layers = Array.from({ length: count }, (_, index) => {
    // Each clip lasts three seconds and leaves one free before the next: clip 27 is on track-2
    // from 28 to 31.
    const start = (index % CLIPS_PER_TRACK) * 4;
    return {
      id: `layer-${index}`,
      trackId: `track-${Math.floor(index / CLIPS_PER_TRACK)}`,
      src: 'data:image/png;base64,AAAA',
      poster: `${poster}${String(index).padStart(8, 'A')}`,
      timing: { start, end: start + 3 },
      shadow: {},
      ...(index % 10 === 9 && { text: { content: `Text ${index}` } }),
    };
  });
  // The count has to be a multiple of ten, or the clips left over would name a track that is not
  // in the list.
  const tracks = Array.from({ length: count / CLIPS_PER_TRACK }, (_, track) => ({
    id: `track-${track}`,
    effectTracks: ['move', 'enter'].map((preset) => ({
      id: preset,
      effects: Array.from({ length: CLIPS_PER_TRACK }, (_, clip) => ({
        id: `${preset}-${clip}`,
        clipId: `layer-${track * CLIPS_PER_TRACK + clip}`,
        start: clip * 4,
        end: clip * 4 + 2,
        effect: {
          preset,
          ...(preset === 'move' && { animation }),
        },
      })),
    })),
  }));
  return normalizeProject({ layers, tracks, durationInFrames: 3000 });
}

/** A copy as it comes from disk or another program: no text is shared. */
function edited(project: Project, edit: (copy: Project) => void): Project {
  const copy: Project = JSON.parse(JSON.stringify(project));
  edit(copy);
  return copy;
}

function measures(count: number) {
  const project = manyClips(count);
  // One side moves the first twenty clips sideways, drops the one in the middle and puts a copy of
  // the sixth in at a quarter. With 500 clips it removes index 250 and inserts at 125.
  const local = edited(project, ({ layers }) => {
    for (const layer of layers.slice(0, 20)) layer.placement.x += 10;
    layers.splice(count / 2, 1);
    layers.splice(count / 4, 0, { ...layers[5]!, id: 'mine' });
  });
  // The other side moves the last twenty clips down, so both sides never move the same clip. A
  // third of 500 is no whole number, and splice cuts it to 166.
  const remote = edited(project, ({ layers }) => {
    for (const layer of layers.slice(-20)) layer.placement.y += 10;
    layers.splice(count / 3, 0, { ...layers[6]!, id: 'theirs' });
  });
  // Holds the edits of the local side as well, and moves ten neighbours from index 3 to the end.
  // The inner splice takes them out before push puts them back.
  const reordered = edited(local, ({ layers }) => layers.push(...layers.splice(3, 10)));
  const ids = project.layers.map((layer) => layer.id);
  // Counted up in every run, so that each transaction has a position to change and none of them
  // ends up with the value of the run before.
  let x = 0;
  // The order of these five has to match the list of names at the comparison of small and large,
  // which pairs them by index.
  return [
    measure(`${count} clips: one edit, its copy and its checks`, () =>
      transact(project, ({ layers }) => {
        layers[count / 2]!.placement.x = ++x % 100;
      }),
    ),
    measure(`${count} clips: the check before saving`, () => normalizeProject(project)),
    measure(`${count} clips: copying and pasting all`, () =>
      pasteClips({ ...project }, copyClips(project, ids), 10),
    ),
    measure(`${count} clips: merging two edited copies`, () => mergeProject(project, local, remote)),
    measure(`${count} clips: merging with another order`, () => mergeProject(project, reordered, remote)),
  ];
}

/**
 * An edit changes the document it is given, in place. What it returns is ignored, which is why a
 * bare splice or Object.assign can serve as one.
 */
type Edit = (copy: Project) => void;

/**
 * Touches the last five clips alone, a small change that stands against the larger edit of the
 * other side.
 */
const lookAnew: Edit = ({ layers }) => {
  for (const layer of layers.slice(-5)) layer.placement.y += 10;
};

/** Everything behind it makes room for a new clip. */
const putClip =
  (id: string, start: number): Edit =>
  (copy) => {
    // A clip in a group is not listed by itself. A clip that starts exactly at the given time
    // moves too, so with a start of 0 every clip outside a group does.
    const clips = copy.layers.filter(({ groupId, timing }) => !groupId && timing!.start >= start);
    applyShifts(
      copy,
      clips.map((clip) => ({ clip, delta: 2 })),
    );
    // The new clip is a copy of the first one and as long as the shift above, two seconds, so it
    // fills the gap exactly. It lies on a track of its own that has its id.
    copy.layers.push({ ...copy.layers[0]!, id, trackId: id, timing: { start, end: start + 2 } });
    // The first clip may belong to a group, and its copy must not join that group.
    Reflect.deleteProperty(copy.layers.at(-1)!, 'groupId');
    copy.tracks!.push({ id, name: id, effectTracks: [] });
  };
const putIntro = putClip('intro', 0);

const cutSome: Edit = (copy) => {
  for (const layer of copy.layers.slice(0, 200)) layer.placement.y += 10;
  // The filter makes a list of its own, so replacing clips in the document during the loop skips
  // none. A caption from 36 to 39 is cut at 37, into one second and two.
  for (const clip of copy.layers.filter(({ text }) => text).slice(0, 20)) {
    const parts = splitVideoClip(clip, clip.timing!.start + 1, copy.fps, `${clip.id}-rest`);
    // The effects are dealt out while the old clip is still in the list, and the two parts take
    // its place after that.
    dealEffects(copy, clip, partsInPlace(copy, ...parts));
    copy.layers.splice(copy.layers.indexOf(clip), 1, ...parts);
  }
};

/** What plays a recording after each tenth pause is held for a second. */
const holdSome: Edit = (copy) => {
  const films = copy.layers.filter(({ trackId }) => trackId === 'film');
  // The ids are chosen before the first hold is put in. With 1000 parts they are those at 50, 150
  // and so on up to 950, ten in all.
  for (const { id } of films.filter((_, index) => index % 100 === 50)) {
    // Read anew for each hold, because those put in before it may have moved this clip.
    const { start } = copy.layers.find((clip) => clip.id === id)!.timing!;
    insertHold(copy, id, start + 1, 1, { holdId: `${id}-hold`, rightId: `${id}-rest` });
  }
};

/** In each group the last clip moves on. */
const moveLast =
  (delta: number): Edit =>
  (copy) => {
    for (const { id } of copy.layers.filter(({ group }) => group)) {
      // The last by its place in the list, not by its time. Where both sides use this edit with
      // different amounts, they move the same clip of each group to different places.
      const last = copy.layers.findLast(({ groupId }) => groupId === id)!;
      shiftClip(copy, last, delta);
    }
  };

function inGroups(project: Project, size = CLIPS_PER_TRACK): Project {
  // Grouping changes the document, so it works on a copy and the project passed in stays usable
  // for other cases.
  const copy = edited(project, () => {});
  const ids = project.layers.map(({ id }) => id);
  // A group is named after the index of its first clip: groups of 200 are group-0, group-200 and
  // so on. A last batch may be shorter, so the two clips of a recording form group-0 alone.
  for (let first = 0; first < ids.length; first += size)
    createGroup(copy, ids.slice(first, first + size), { id: `group-${first}` });
  return normalizeProject(copy);
}

/** All on one track, one after the other. */
const captions = (count: number): Project =>
  normalizeProject({
    layers: Array.from({ length: count }, (_, index) => ({
      id: `caption-${index}`,
      trackId: 'captions',
      src: 'data:image/png;base64,AAAA',
      timing: { start: index * 2, end: index * 2 + 1.8 },
      text: { content: `Caption ${index}` },
    })),
    tracks: [{ id: 'captions' }],
    durationInFrames: count * 60,
  });

/**
 * Has to divide evenly by the 4 and the 8 that the cuts use, as the number of cuts is taken from
 * it by division.
 */
const TALK_SECONDS = 4000;
const talk = registerRemote('talk.mp4', { type: 'video/mp4', size: 1 });

/** A recording with its sound. */
function recording(): Project {
  const end = TALK_SECONDS;
  // Film and sound spread this same object, so they start with equal times and cover the whole
  // recording.
  const clip = { timing: { start: 0, end }, video: { start: 0, end, duration: end, loop: false } };
  return normalizeProject({
    layers: [
      { ...clip, id: 'film', trackId: 'film', src: talk },
      { ...clip, id: 'sound', trackId: 'sound', src: soundOf(talk)! },
    ],
    tracks: [{ id: 'film' }, { id: 'sound' }],
    durationInFrames: end * 30,
  });
}

/** Cuts a second out of it in each of so many. */
const cutSeconds =
  (every: number, first = every - 1): Edit =>
  (copy) => {
    // The second that begins at `first` goes, in each stretch of `every` seconds. With 4 the parts
    // are 0 to 3, 4 to 7 and so on. With 8 and 3 they are 0 to 3, 4 to 11, 12 to 19, and with 8
    // alone 0 to 7, 8 to 15, so those two never cut the same second.
    const count = TALK_SECONDS / every;
    const starts = Array.from({ length: count + 1 }, (_, part) =>
      part ? part * every - every + first + 1 : 0,
    );
    // The last part is held to the end of the recording. With 4 it would run from 4000 to 4000,
    // which is empty, and the filter below drops it: 1000 parts remain. With 8 and 3 it runs from
    // 3996 to 4000 and stays.
    const kept = starts.map((start, part) => [start, Math.min(part * every + first, TALK_SECONDS)] as const);
    keepParts(
      copy,
      'film',
      kept.filter(([start, end]) => start < end),
      { pack: true, partners: ['sound'] },
    );
  };
const cutPauses = cutSeconds(4);

const trimTalk: Edit = (copy) => {
  // Both the film and its sound lose their last minute and end at 3940, so they stay equally long.
  copy.layers = copy.layers.map((clip) => trimVideoClip(clip, 'end', clip.timing!.end! - 60, copy.fps));
};

/**
 * Starts move by 0, 0.1 or 0.2 seconds and ends by 0 or 0.1, so clip 5 starts 0.2 later and ends
 * 0.1 later. Captions of 1.8 seconds keep a length above zero and still end before the next one
 * starts.
 */
const retimeAll: Edit = ({ layers }) => {
  for (const [index, { timing }] of layers.entries()) {
    timing!.start += (index % 3) / 10;
    timing!.end! += (index % 2) / 10;
  }
};

/** One edit after the other. */
const both =
  (first: Edit, next: Edit): Edit =>
  (copy) => {
    // The second edit sees what the first has done, so their order counts.
    first(copy);
    next(copy);
  };

/**
 * Reframing gives back a project, whose fields are laid over the copy because an edit has to
 * change the object it was given.
 */
const changeRate: Edit = (copy) => Object.assign(copy, reframeProject(copy, { ...copy, fps: 60 }).project);

const dimensions = { width: 1024, height: 576 };
const still = { src: 'data:image/png;base64,AAAA', dimensions };
const talkFile = playingFile(talk, { duration: TALK_SECONDS, fps: 30, hasAudio: true, dimensions });

/** What the page makes of a project's text before it shows it, once all media are loaded and all texts are drawn. */
function open(text: string): Project {
  // Parsed anew in each call, so every run starts from the plain text and none works on what an
  // earlier one has left.
  const document = JSON.parse(text);
  refuseWebAddresses(document);
  // The recording gets the description of a film with sound, and all other media share one still.
  // Nothing is loaded, so loading is no part of the time.
  const media = new Map(mediaRequests(document).map(({ src }) => [src, src === talk ? talkFile : still]));
  const texts = new Map(textsToDraw(document).map(({ clip }) => [clip.id, still]));
  return completeProject(expandAgentProject(document, { media, texts }));
}

/** What an agent's apply waits for, beside what a person waits for who opens the project: as the agent has written it, or as it is then. */
async function mergeBesideOpening(name: string, project: Project, sides: readonly [Edit, Edit]) {
  // Opened once before the edits, so that both sides begin with a document in the form that the
  // page gives it.
  const begun = open(JSON.stringify(withoutDrawn(project)));
  const [mine, theirs] = sides.map((edit) => edited(begun, edit)) as [Project, Project];
  // Brought into the form for merging outside the measured part. The opening that is measured
  // includes this step.
  const [base, local, remote] = [begun, mine, theirs].map(mergedForm);
  // Merged once without a clock, to learn how many clips the result has.
  const merged = mergeDocuments(base, local, remote).project as Project;
  // The opening is measured with the merged document if that has more clips than the other side's,
  // or else with the other side's.
  const text = JSON.stringify(withoutDrawn(merged.layers.length > theirs.layers.length ? merged : theirs));
  const measured = await measureByTurns(
    {
      [`${name}: opening`]: async () => mergedForm(open(text)),
      [`${name}: merging`]: async () => mergeDocuments(base, local, remote),
    },
    15,
  );
  // Taken by position, so opening has to stay the first of the two works and merging the second.
  const [opening, merging] = Object.values(measured);
  ratio('merging beside opening', merging!, opening!);
}

const small = measures(500);
const large = measures(5000);
// A ratio near ten means that the time grows in step with the clips, and one near a hundred that
// it grows with their square.
for (const [index, name] of [
  'edit',
  'check',
  'copy and paste',
  'merge',
  'merge with another order',
].entries()) {
  ratio(`ten times the clips: ${name}`, large[index]!, small[index]!);
}
const film = manyClips(2000);
await mergeBesideOpening('2000 clips, moved and cut', film, [putIntro, cutSome]);
// Takes out one clip, the first with a text, against five moved clips at the other end of the
// list.
await mergeBesideOpening('2000 clips, few edits', film, [({ layers }) => layers.splice(9, 1), lookAnew]);
await mergeBesideOpening('2000 clips, an intro', film, [putIntro, lookAnew]);
await mergeBesideOpening('2000 clips in groups, an intro', inGroups(film), [putIntro, lookAnew]);
await mergeBesideOpening('2000 captions, an intro', captions(2000), [putIntro, lookAnew]);
// The clips go in before caption 1000 and caption 1500, so each side also shifts the captions
// behind its own.
await mergeBesideOpening('2000 captions, a clip of each side among them', captions(2000), [
  putClip('mine', 2000),
  putClip('theirs', 3000),
]);
await mergeBesideOpening('a talk gets an intro, and loses 1000 pauses', recording(), [putIntro, cutPauses]);
/**
 * The recording is cut already, so the cuts belong to the common start and neither side has to
 * make them.
 */
const parts = normalizeProject(edited(recording(), cutPauses));
await mergeBesideOpening('1000 parts with their sounds, an intro', parts, [putIntro, lookAnew]);
await mergeBesideOpening('1000 parts with their sounds, stills', parts, [holdSome, lookAnew]);
await mergeBesideOpening('groups of 200 clips, work of both in them', inGroups(captions(2000), 200), [
  moveLast(1),
  moveLast(2),
]);
await mergeBesideOpening('a talk is trimmed, and loses 1000 pauses', recording(), [trimTalk, cutPauses]);
await mergeBesideOpening('a talk loses 500 pauses on each side', recording(), [
  cutSeconds(8, 3),
  cutSeconds(8),
]);
// The recording is grouped so that one speed applies to film and sound together. It changes before
// the intro comes in.
await mergeBesideOpening('a talk gets faster with an intro, and loses 500 pauses', inGroups(recording()), [
  both((copy) => setGroupSpeed(copy, 'group-0', 1.25), putIntro),
  cutSeconds(8),
]);
await mergeBesideOpening('1000 captions get other times, and another frame rate', captions(1000), [
  changeRate,
  retimeAll,
]);
// One side puts the uncut recording back in place of all the parts, while the other has moved and
// changed those same parts.
await mergeBesideOpening('1000 pauses come back to a talk that has an intro by now', parts, [
  (copy) => Object.assign(copy, recording()),
  both(lookAnew, putIntro),
]);
await mergeBesideOpening('a talk loses the same 1000 pauses on both sides', recording(), [
  cutPauses,
  cutPauses,
]);
