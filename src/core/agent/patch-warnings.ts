/** Warnings about what a patch wrote that would be accepted and do nothing, or not what its numbers suggest. */
import { isFiniteNumber, isRecord, roundTo } from '../base/checks.ts';
import { DEFAULT_CANVAS } from '../clips/canvas.ts';
import { clipStart, clipTrackId } from '../clips/clips.ts';
import { passSeconds } from '../clips/playback.ts';
import { clipSpan, leastOverlap, SAME_TIME } from '../clips/time-span.ts';
import { sameJson } from '../document/edit-history.ts';
import { isGroup } from '../document/group-model.ts';
import { type KeptPlace, keptPlace, withStages } from '../edits/groups/kept-places.ts';
import { soundId } from '../edits/split-sound.ts';
import { isAudioPreset } from '../effects/effects.ts';
import { viewControl } from '../effects/motion/frame-zoom.ts';
import { transitionSpan } from '../effects/transition.ts';
import type { StoredProject } from '../files/package.ts';
import type { EffectSegment, EffectTrack, FrameZoomView } from '../records/effects.ts';
import type { Layer, Output, Project } from '../records/project.ts';
import { COVER_NAME } from './patch-canvas.ts';
import { operationsIn, type WrittenRange } from './patch-records.ts';
import { effectRanges, presetOf, rangeKey } from './patch-summary.ts';
import { soundOnly } from './stored-documents.ts';
import type { TextNote } from './types.ts';

/**
 * An effect range together with the lane and the track that hold it, as a warning needs the lane's
 * visibility and the ids of both.
 */
interface LaneRange {
  range: EffectSegment;
  lane: EffectTrack;
  trackId: string;
}

/**
 * Ranges without an id are left out, because inactiveEffects finds the earlier state of a range by
 * its id.
 */
function laneRanges({ tracks = [] }: StoredProject): LaneRange[] {
  return tracks.flatMap((track) =>
    (track.effectTracks ?? []).flatMap((lane) =>
      (lane.effects ?? []).filter((range) => range?.id).map((range) => ({ range, lane, trackId: track.id })),
    ),
  );
}

/** A package gives its project its own name again, whatever the document says. */
export function nameOfPackage(before: StoredProject, after: StoredProject, file = ''): string[] {
  // The ending counts in upper or lower case. A name that the patch left alone needs no note.
  if (!/\.vbrv$/i.test(file) || before.name === after.name) return [];
  return [
    `the project stays ${JSON.stringify(before.name)}: a .vbrv project is called after its file, which the person renames by the title above the editor`,
  ];
}

/** Effects that the patch added or changed on clips where they do nothing. */
export function idleEffects(before: StoredProject, after: StoredProject): string[] {
  const { layers = [], tracks = [] } = after;
  // Ranges are looked up by rangeKey in the earlier document, so that one which did nothing before
  // and was not touched is not reported again with the next patch.
  const earlier = effectRanges(before);
  const clips = new Map(layers.map((clip) => [clip.id, clip]));
  return [...effectRanges(after).values()].flatMap((range) => {
    const { id, clipId } = range;
    const clip = clips.get(clipId ?? '');
    const preset = presetOf(range) ?? 'none';
    if (!clip || preset === 'none' || sameJson(earlier.get(rangeKey(range)), range)) return [];
    const name = `effect ${id} (${preset}) on clip ${clipId}`;
    const isSound = soundOnly(clip);
    // Presets for pictures and for sounds are judged apart. A picture preset is idle on a clip
    // that is only heard; a sound preset is idle on a clip that has no sound of its own.
    if (!isAudioPreset(preset)) {
      if (isSound) return `${name} does nothing: fade a sound with "video":{"fadeIn":1,"fadeOut":1}`;
      // An effect may be written as the bare name of its preset. That form cannot name fades, so
      // it counts as having none.
      const { startFade, endFade } = typeof range.effect === 'object' ? range.effect : {};
      // The preset is an older form, of which a range has only the fades that it names.
      return preset === 'fade' && !startFade && !endFade
        ? `${name} does nothing: the preset "enter" or "exit" with "transitionMotion":"fade" fades a picture`
        : [];
    }
    // A film may have its sound on a separate clip. Where one exists under soundId, the message
    // names it as the place for the effect.
    if (!isSound && !clip.video?.hasAudio) {
      const sound = clips.has(soundId(clip.id)) ? ` Put it on clip ${soundId(clip.id)}.` : '';
      return `${name} is not heard: sound effects work on sound clips.${sound}`;
    }
    // Of the sound presets, duck alone depends on other tracks. One track with the role "voice"
    // anywhere in the project is enough for it.
    if (preset !== 'duck' || tracks.some((track) => track.role === 'voice')) return [];
    return `${name} does nothing: no track has the role "voice". Set it on the track of the speech ({"op":"set","track":ID,"value":{"role":"voice"}}).`;
  });
}

/** How loud the patch made the tracks of films, whose sounds lie on others. */
export function unheardMixes(before: StoredProject, after: StoredProject): string[] {
  const { layers = [], tracks = [] } = after;
  const earlier = new Map((before.tracks ?? []).map((track) => [track.id, track]));
  return tracks.flatMap((track) => {
    const clips = layers.filter((clip) => clipTrackId(clip) === track.id);
    // A track on which at least one clip sounds is left out, since its mix is heard there. An
    // empty track gets through, but finds no sounds below and so gives no warning.
    if (clips.some((clip) => soundOnly(clip) || clip.video?.hasAudio)) return [];
    // Fields count where the patch gave them a new value. A gain of -3 that the track had before
    // is passed over.
    const written = (['gain', 'pan', 'solo', 'role'] as const).filter(
      (field) => track[field] !== undefined && track[field] !== earlier.get(track.id)?.[field],
    );
    // Sounds are found by id, not by file: for film a, the clip under soundId("a") tells which
    // track is really heard.
    const sounds = new Set(clips.map(({ id }) => soundId(id)));
    const heardOn = new Set(layers.filter(({ id }) => sounds.has(id)).map(clipTrackId));
    return [...heardOn].flatMap((id) => {
      const heard = tracks.find((other) => other.id === id);
      // What the sound's track already has is dropped, so the warning ends once the suggested
      // operation was applied.
      const value = Object.fromEntries(
        written.filter((field) => heard?.[field] !== track[field]).map((field) => [field, track[field]]),
      );
      if (!Object.keys(value).length) return [];
      const mend = JSON.stringify({ op: 'set', track: id, value });
      return `the ${Object.keys(value).join(' and ')} of track ${track.id} is not heard: the sound of its films lies on track ${id}. Set it there: ${mend}`;
    });
  });
}

/** New parts of a recording for which the music does not go down, though it does for others. */
export function missedVoices(before: StoredProject, after: StoredProject): string[] {
  const { layers = [], tracks = [] } = after;
  const ducked = [...effectRanges(after).values()].filter((range) => presetOf(range) === 'duck');
  if (!ducked.length) return [];
  // Parts that were there before the patch are not new, and the clips that carry the ducking are
  // the music itself. Neither should be proposed as a voice.
  const known = new Set([
    ...(before.layers ?? []).map(({ id }) => id),
    ...ducked.map(({ clipId }) => clipId),
  ]);
  const roles = new Map(tracks.map(({ id, role }) => [id, role]));
  const roleOf = (clip: Layer) => roles.get(clipTrackId(clip));
  const sounds = layers.filter(soundOnly);
  // Parts of one recording share their src. If one of them lies on a voice track, a new one on a
  // track without a role is missed; a track with another role is left as it is.
  const voices = new Set(sounds.filter((clip) => roleOf(clip) === 'voice').map(({ src }) => src));
  const missed = sounds.filter((clip) => !known.has(clip.id) && !roleOf(clip) && voices.has(clip.src));
  // The set gives one line for a track, however many of its clips are concerned.
  return [...new Set(missed.map(clipTrackId))].map((track) => {
    const mend = { op: 'set', track, value: { role: 'voice' } };
    return `the music does not go down for track ${track}, as it does for another part of that recording: ${JSON.stringify(mend)}`;
  });
}

/** Effect ranges on lanes that the patch added or changed and that no frame will show. */
export function inactiveEffects(before: StoredProject, after: StoredProject): string[] {
  const earlier = new Map(laneRanges(before).map((found) => [found.range.id, found]));
  return laneRanges(after).flatMap(({ range, lane, trackId }) => {
    const old = earlier.get(range.id);
    // A change of the lane's visibility counts like a change of the range. Hiding a lane therefore
    // reports the ranges on it, though they are themselves the same as before.
    if (old && sameJson(old.range, range) && old.lane.visible === lane.visible) return [];
    const name = `effect ${range.id} (${range.effect?.preset ?? '?'}) on clip ${range.clipId}`;
    // The hidden lane is told first, so that a range which is disabled as well gets one line and
    // not two.
    if (lane.visible === false) {
      const show = `{"op":"set","track":${JSON.stringify(trackId)},"value":…}`;
      return `${name} is on lane ${lane.id} of track ${trackId}, which is hidden: it will not render. Show the lane (${show}) or move the range to a visible lane.`;
    }
    return range.enabled === false ? `${name} is disabled (enabled:false): it will not render.` : [];
  });
}

/** Clips that stand elsewhere on the canvas since the patch put them into a group or took them out of one. */
export function regroupedClips(before: StoredProject, after: StoredProject): string[] {
  const earlier = new Map((before.layers ?? []).map((clip) => [clip.id, clip]));
  const regrouped = (after.layers ?? []).filter((clip) => {
    const old = earlier.get(clip.id);
    const isRegrouped = old && old.groupId !== clip.groupId && !soundOnly(clip);
    // A clip that the patch also placed anew is not reported. Left are those whose unchanged
    // numbers now count from another centre.
    return isRegrouped && sameJson([old.placement, old.corners], [clip.placement, clip.corners]);
  });
  // Returning here spares working out the stages of both documents when no clip has changed its
  // group.
  if (!regrouped.length) return [];
  const stages = [before, after].map((project) => withStages(project as Project)) as [Project, Project];
  return regrouped.flatMap((clip) => {
    const { id, groupId } = clip;
    // The result decides between three outcomes: null means no warning, a place becomes an
    // operation that restores it, and any other empty result leads to the advice to look at the
    // layout.
    const kept = keptPlace(stages, [earlier.get(id)!, clip]);
    if (kept === null) return [];
    const stage = groupId ? `group ${groupId}` : 'the canvas';
    const advice = kept
      ? `To keep it where it was: ${keepingPlace(clip, kept)}`
      : 'Look with vimbrel layout, and give it another one';
    return `clip ${id} counts its placement from the centre of ${stage} now, and is drawn elsewhere by that. ${advice}`;
  });
}

/** Clips that the patch put into a group that isn't there. */
export function lostMembers(before: StoredProject, after: StoredProject): string[] {
  const { layers = [] } = after;
  const groups = layers.filter(isGroup).map(({ id }) => id);
  const earlier = new Map((before.layers ?? []).map(({ id, groupId }) => [id, groupId]));
  // A groupId that was the same before the patch stays quiet, even if it leads nowhere. An id that
  // belongs to an ordinary clip counts as missing, because `groups` holds only clips that are
  // groups.
  return layers.flatMap(({ id, groupId }) =>
    groupId && !groups.includes(groupId) && earlier.get(id) !== groupId
      ? `clip ${id} stands alone, since no group has the id ${groupId}. Groups: ${groups.join(', ') || 'none'}`
      : [],
  );
}

/** A canvas that got another size by itself, which leaves texts and places as they were. */
export function unframedCanvas(before: StoredProject, after: StoredProject, operations: unknown): string[] {
  // A size that is missing before falls back to the default canvas, and one that is missing
  // afterwards to the size before. Leaving out a width is thus not taken for a change.
  const { width, height } = { ...DEFAULT_CANVAS, ...before };
  const size = { width: after.width ?? width, height: after.height ?? height };
  if (!before.layers?.length || (size.width === width && size.height === height)) return [];
  // One reframe anywhere in the patch is enough to stay quiet, as the contents were then taken
  // along.
  if (operationsIn(operations).some((operation) => isRecord(operation) && operation.op === 'reframe'))
    return [];
  // From the new size there is nothing left to take along.
  const steps = [
    { op: 'set', project: true, value: { width, height } },
    { op: 'reframe', ...size },
  ];
  return [
    `only the canvas gets another size, and texts and places stay as they were: ${JSON.stringify(steps)} takes all along`,
  ];
}

/** Tracks that stay behind, empty, as their clips went to others: a transition may take one in front. Those that a person named may be meant to stay. */
export function emptiedTracks(before: StoredProject, after: StoredProject): string[] {
  const used = new Set((after.layers ?? []).map(clipTrackId));
  const kept = new Set((after.layers ?? []).map(({ id }) => id));
  // Built from clips that still exist, by the track that they had before. A track whose clips were
  // all removed is therefore not in it, and no warning follows for that one.
  const left = new Set((before.layers ?? []).filter(({ id }) => kept.has(id)).map(clipTrackId));
  const empty = (after.tracks ?? []).filter(
    ({ id, nameCustom }) => left.has(id) && !used.has(id) && !nameCustom,
  );
  if (empty.length === 0) return [];
  const removals = JSON.stringify(empty.map(({ id }) => ({ op: 'remove', track: id })));
  return [`what lay on these tracks lies on others now. Take away the empty ones: ${removals}`];
}

/** Clips of a scene out of the library that, in front of all others, also last over what lies before or after it. */
export function spilledScenes(before: StoredProject, after: StoredProject): string[] {
  const known = new Set((before.scenes ?? []).map(({ id }) => id));
  const placed = (after.scenes ?? []).filter(({ id, assetId }) => assetId && !known.has(id));
  const onTop = (after.layers ?? []).filter(({ groupId }) => !groupId);
  return placed.flatMap((scene) => {
    // Clips without an end count as endless, so that an open background is found to lie under
    // whatever lasts past the scene.
    const others = onTop
      .filter(({ sceneId }) => sceneId !== scene.id)
      .map((clip) => clipSpan(clip, Infinity));
    // The common time must exceed SAME_TIME. Where the clip does not reach past the scene, the
    // stretch asked for is empty or reversed, the difference is not above zero, and nothing counts
    // as covered.
    const isCovered = (start: number, end: number) =>
      others.some((span) => Math.min(span.end, end) - Math.max(span.start, start) > SAME_TIME);
    return onTop.flatMap((clip) => {
      // An open end is taken as the end of the scene, so a clip without one is not blamed for
      // lasting longer.
      const { start, end } = clipSpan(clip, scene.end);
      if (clip.sceneId !== scene.id || !(isCovered(start, scene.start) || isCovered(scene.end, end)))
        return [];
      // The clip is cut to what it shares with its scene: one from 4 to 8s in a scene from 5 to 7s
      // is offered 5 to 7s.
      const timing = { start: Math.max(start, scene.start), end: Math.min(end, scene.end) };
      const mend = { op: 'set', clip: clip.id, value: { timing } };
      return `clip ${clip.id} (${clip.name}) lasts from ${shown(start)} to ${shown(end)}s, past its scene and over what lies there. This keeps it in the scene: ${JSON.stringify(mend)}`;
    });
  });
}

/** The operation that gives a clip this place. Values merge into those that it has. */
function keepingPlace({ id, placement: now }: Layer, { placement, ...corners }: KeptPlace): string {
  // Since values merge, a key that the kept place lacks would survive. Writing null removes it: a
  // clip with a rotation, whose kept place has none, gets "rotation":null.
  const gone = Object.keys(now ?? {}).filter((key) => !Object.hasOwn(placement, key));
  const whole = { ...placement, ...Object.fromEntries(gone.map((key) => [key, null])) };
  const operation = { op: 'set', clip: id, value: { placement: whole, ...corners } };
  return JSON.stringify(operation, (_, value) => (typeof value === 'number' ? roundTo(value, 1e6) : value));
}

/** Clips that the patch laid over others of their track: one hides the other, and both are heard. */
export function overlappingClips(before: StoredProject, after: StoredProject): string[] {
  const { layers = [], fps = DEFAULT_CANVAS.fps } = after;
  // A place is the track and the timing. A clip that got new words or colours but stands where it
  // stood is not looked at again.
  const placeOf = (clip: Layer) => JSON.stringify([clipTrackId(clip), clip.timing]);
  const earlier = new Map((before.layers ?? []).map((clip) => [clip.id, placeOf(clip)]));
  const spanOf = (clip: Layer) => clipSpan(clip, Infinity);
  const told = new Set<Layer>();
  return layers
    .filter((clip) => earlier.get(clip.id) !== placeOf(clip) && clip.name !== COVER_NAME)
    .flatMap((clip) => {
      // Entered before the search, so that a clip is not compared with itself, and two clips that
      // were both moved onto each other are reported once, for the first of them.
      told.add(clip);
      const [track, span] = [clipTrackId(clip), spanOf(clip)];
      const other = layers.find((candidate) => {
        if (told.has(candidate) || clipTrackId(candidate) !== track) return false;
        const { start, end } = spanOf(candidate);
        return Math.min(end, span.end) - Math.max(start, span.start) > leastOverlap({ fps });
      });
      if (!other) return [];
      return `clip ${clip.id} overlaps clip ${other.id} on track ${track}: give it another time, or a track of its own`;
    });
}

/** Clips that the patch has moved away from the one from which they took over. */
export function partedTransitions(before: StoredProject, after: StoredProject): string[] {
  // Two empty results differ here: undefined says that one of the clips is missing, null that both
  // are there without a common time. The warning needs a span before the patch and null after it.
  const overlap = ({ layers = [] }: StoredProject, id: string, from: string) => {
    const [later, earlier] = [id, from].map((wanted) => layers.find((clip) => clip.id === wanted));
    if (!later || !earlier) return undefined;
    // Both spans are measured with the settings of the later document, and only the clips differ.
    // Another frame rate alone thus does not make the two incomparable.
    return transitionSpan({ ...(after as Project), layers }, later, earlier);
  };
  return (after.layers ?? []).flatMap(({ id, transitionIn }) => {
    if (!transitionIn) return [];
    const { from, type } = transitionIn;
    const old = overlap(before, id, from);
    if (!old || overlap(after, id, from) !== null) return [];
    // The span that was lost gives the duration: clips that shared the time from 3 to 4s are
    // offered a transition of 1s.
    const again = { op: 'transition', from, to: id, type, duration: shown(old.end - old.start) };
    return `clip ${id} no longer overlaps clip ${from}, so that its transition is not seen. This moves it there again: ${JSON.stringify(again)}`;
  });
}

/** Outlines that stayed while the patch gave other times to the clip around which they lie. */
export function partedContours(before: StoredProject, after: StoredProject): string[] {
  const [old, now] = [before, after].map(({ layers = [] }) => new Map(layers.map((clip) => [clip.id, clip])));
  return [...now!.values()].flatMap(({ id, followContour, timing }) => {
    const sourceId = followContour?.sourceId ?? '';
    const source = now!.get(sourceId);
    const known = old!.get(id)?.timing;
    // The outline and its source had the same times before, and the outline still has them. One
    // that was out of step already, or that the patch itself gave another time, is left alone.
    const wasInStep = sameJson(known, old!.get(sourceId)?.timing) && sameJson(known, timing);
    if (!source || !known || !wasInStep || sameJson(source.timing, timing)) return [];
    const again = { op: 'set', clip: id, value: { timing: source.timing } };
    return `clip ${id} follows the outline of clip ${sourceId}, which has other times now. This gives it the same: ${JSON.stringify(again)}`;
  });
}

/** Videos and sounds that the patch lets last longer than what they play of their file. */
export function outlastedMedia(before: StoredProject, after: StoredProject): string[] {
  const { layers = [], fps = DEFAULT_CANVAS.fps } = after;
  const playOf = ({ timing, video }: Layer) => JSON.stringify([timing, video]);
  const earlier = new Map((before.layers ?? []).map((clip) => [clip.id, playOf(clip)]));
  return layers.flatMap((clip) => {
    const { id, video } = clip;
    // A loop and a frozen picture have no end that a clip could outlast. Clips whose timing and
    // video are as before are passed over, too.
    if (!video || video.loop || video.freeze !== undefined || earlier.get(id) === playOf(clip)) return [];
    const played = passSeconds({ ...video, start: video.start ?? 0, speed: video.speed ?? 1 });
    // With 0 for the project's end, a clip without an end of its own does not come out as too
    // long. It follows the project and has no length to correct.
    const { start, end } = clipSpan(clip, 0);
    // One frame of slack is allowed, 1/30s at 30 fps, for lengths that were rounded to frames. The
    // negated comparison also passes over a length that is NaN.
    if (!(end - start > played + 1 / fps)) return [];
    const rest = soundOnly(clip) ? 'then it is silent' : 'then its last frame stands still';
    return `clip ${id} lasts ${shown(end - start)}s and plays for ${shown(played)}s: ${rest}. End it at ${shown(start + played)}s, or let it begin again ("video":{"loop":true})`;
  });
}

/** Films that the patch has made longer or shorter than what is exported of them, as with an intro before everything. */
export function clipsOutside(before: StoredProject, after: StoredProject): string[] {
  const output = exportedRange(after);
  // The range must be the same before and after. A patch that changes it, or changes the stated
  // length that stands in for it, has decided the end itself.
  if (!output || !sameJson(exportedRange(before), output)) return [];
  // Clips without an end last as long as the project. What a group holds may reach past it unseen.
  const lastEnd = ({ layers = [] }: StoredProject, projectEnd: number) =>
    Math.max(0, ...layers.map((clip) => (clip.groupId ? 0 : clipSpan(clip, projectEnd).end)));
  // An open end counts as 0 here and as Infinity in isShorter, so that a clip without an end
  // causes neither warning by itself.
  const isLonger = (film: StoredProject) => lastEnd(film, 0) > output.end + SAME_TIME;
  const isShorter = (film: StoredProject) => lastEnd(film, Infinity) < output.end - SAME_TIME;
  // Both conditions compare with the film before the patch. A film that already reached past its
  // range is not reported each time something else is edited.
  const outside =
    isLonger(after) && !isLonger(before)
      ? 'what follows is not exported. Make it longer'
      : isShorter(after) && !isShorter(before)
        ? 'nothing is seen there. Make it shorter'
        : undefined;
  const end = shown(lastEnd(after, 0));
  // The proposed range keeps its start, so an end at or before that start would give no usable
  // range.
  if (!outside || end <= output.start) return [];
  const whole = JSON.stringify({ output: { start: output.start, end } });
  return [
    `the clips now last until ${end}s, and the output range still ends at ${shown(output.end)}s: ${outside} ({"op":"set","project":true,"value":${whole}}).`,
  ];
}

/** Without a range of its own, all of a film is exported. That follows its clips only where nothing says how long it is. */
export function exportedRange(project: StoredProject & { duration?: unknown }): Output | undefined {
  const { output, durationInFrames, fps = DEFAULT_CANVAS.fps, duration } = project;
  // Frames go before seconds: 300 frames at 30 fps end at 10s, whatever `duration` says.
  const end = durationInFrames === undefined ? duration : durationInFrames / fps;
  return output ?? (isFiniteNumber(end) ? { start: 0, end } : undefined);
}

/**
 * The view from which a clip's first camera move starts where it names none: the full picture,
 * centred.
 */
const WHOLE_PICTURE: FrameZoomView = { zoom: 1, x: 0.5, y: 0.5 };
const SAME_VIEW = 0.001;
/**
 * Slack for rounding, so that a view that touches the picture's edge exactly still counts as
 * inside.
 */
const AT_EDGE = 0.000001;

const shown = (value: number) => roundTo(value, 1000);
const viewText = ({ zoom, x, y }: FrameZoomView) => `zoom ${shown(zoom)} at ${shown(x)},${shown(y)}`;

/** Camera moves of the patch that do not move, or that look past the picture. */
export function frameZoomNotes(before: StoredProject, after: StoredProject): string[] {
  const earlier = new Map(
    (before.layers ?? [])
      .flatMap((clip) => cameraRanges(before, clip))
      .map((range) => [rangeKey(range), range]),
  );
  return (after.layers ?? []).flatMap((clip) => {
    // Holds the end view of the last range with viewHold and starts anew for each clip. This
    // relies on cameraRanges giving the ranges in the order of their start.
    let view = WHOLE_PICTURE;
    return cameraRanges(after, clip).flatMap((range) => {
      const { id, effect } = range;
      const keys = viewControl(effect) === 'keys' ? effect.viewKeys : undefined;
      // A value that is not written comes from the view in force: after a held move to zoom 2, a
      // range without viewFromZoom starts at zoom 2.
      const from = {
        zoom: effect.viewFromZoom ?? view.zoom,
        x: effect.viewFromX ?? view.x,
        y: effect.viewFromY ?? view.y,
      };
      const to = { zoom: effect.viewToZoom ?? 1.5, x: effect.viewToX ?? 0.5, y: effect.viewToY ?? 0.5 };
      // Must come before the return below, because unchanged ranges and ranges with keys also
      // decide where the next one starts. With keys, the last key is the end view.
      if (effect.viewHold === true) view = keys?.length ? keys.at(-1)! : to;
      const old = id === undefined ? undefined : earlier.get(rangeKey(range));
      if (keys?.length || (old && sameJson(old, range))) return [];
      const name = `effect ${id ?? '(new)'} (frameZoom) on clip ${clip.id}`;
      return [...stillNote(name, from, to), ...edgeNote(name, 'from', from), ...edgeNote(name, 'to', to)];
    });
  });
}

/** The clip's camera moves that are in force, in the order in which they follow each other. */
function cameraRanges({ tracks = [] }: StoredProject, clip: Layer): EffectSegment[] {
  const lanes = tracks.find((track) => track.id === clipTrackId(clip))?.effectTracks ?? [];
  const onLanes = lanes
    .filter((lane) => lane.visible !== false)
    .flatMap((lane) => (lane.effects ?? []).filter((range) => range.clipId === clip.id));
  return [...(clip.effects ?? []), ...onLanes]
    .filter((range) => range.enabled !== false && range.effect?.preset === 'frameZoom')
    .map((range) => {
      // A range may still be written with `at`, counted from its clip. A clip at 3s and an `at` of
      // 1 give a start of 4, without which the sort below could not place it.
      const { at } = range as WrittenRange;
      return {
        ...range,
        clipId: clip.id,
        start: range.start ?? clipStart(clip) + (typeof at === 'number' ? at : 0),
      };
    })
    .sort((a, b) => a.start - b.start);
}

function stillNote(name: string, from: FrameZoomView, to: FrameZoomView): string[] {
  const moves = (['zoom', 'x', 'y'] as const).some((key) => Math.abs(from[key] - to[key]) > SAME_VIEW);
  if (moves) return [];
  return [
    `${name} does not move: it starts from the view the previous frameZoom range left (${viewText(from)}; a range leaves its end view only with viewHold:true, otherwise the view snaps back to zoom 1 when it ends) and goes to the same view. Set viewFromZoom/viewFromX/viewFromY, or viewHold:true on the previous range.`,
  ];
}

function edgeNote(name: string, side: 'from' | 'to', view: FrameZoomView): string[] {
  // Half the width of the view, as a share of the picture. At zoom 2 the centre may lie from 0.25
  // to 0.75, and at zoom 1 nowhere but at 0.5.
  const edge = 0.5 / view.zoom;
  const isInside = (place: number) => place >= edge - AT_EDGE && place <= 1 - edge + AT_EDGE;
  if (view.zoom >= 1 && isInside(view.x) && isInside(view.y)) return [];
  const advice =
    view.zoom < 1
      ? ' (zoom below 1)'
      : `; at zoom ${shown(view.zoom)} keep x and y within ${shown(edge)}–${shown(1 - edge)}`;
  return [`${name}: the ${side} view (${viewText(view)}) shows the picture's transparent edges${advice}.`];
}

/** What the editor found of the texts that the patch wrote or placed, or laid out for another canvas. */
export function textWarnings(
  before: StoredProject,
  after: StoredProject,
  notes: readonly TextNote[] = [],
): string[] {
  const earlier = new Map(before.layers?.map((clip) => [clip.id, clip]));
  const isReframed = before.width !== after.width;
  return (after.layers ?? []).flatMap(({ id, text, placement }) => {
    const note = notes.find((other) => other.id === id);
    if (!note || !text) return [];
    const known = earlier.get(id);
    // The two flags build on each other: new words or another canvas width count as written, and
    // whatever is written also counts as placed. A mere shift can thus push a text off the canvas,
    // but is not blamed for broken words.
    const isWritten = isReframed || !sameJson(known?.text, text);
    const isPlaced = isWritten || !sameJson(known?.placement, placement);
    // `cut` and `aside` carry a sign. A cut of 12 means below the canvas, and the proposed shift
    // is the opposite, y -12.
    const { broken = [], overflow, wide, cut, aside } = note;
    return [
      ...(isWritten && broken.length
        ? [
            `text of clip ${id} breaks words: ${broken.join(', ')}. Lines end after any character: write \\n between words, or use a smaller fontSize or a larger maxWidth`,
          ]
        : []),
      ...(isWritten && overflow
        ? [`text of clip ${id} ${text.box ? "doesn't fit its box" : 'is too large to be drawn whole'}`]
        : []),
      ...(isPlaced && wide
        ? [
            `text of clip ${id} is wider than the canvas: write \\n between words, or make it smaller${text.layoutWidth ? '. Its lines still are those of another canvas: {"text":{"layoutWidth":null}} lays them out for this one' : ''}`,
          ]
        : []),
      ...(isPlaced && cut
        ? [
            `text of clip ${id} is cut off ${cut > 0 ? 'below' : 'above'} the canvas: ${JSON.stringify({ op: 'shift', clips: [id], y: -cut })} moves it in`,
          ]
        : []),
      ...(isPlaced && aside
        ? [
            `text of clip ${id} is cut off ${aside > 0 ? 'right' : 'left'} of the canvas: ${JSON.stringify({ op: 'shift', clips: [id], x: -aside })} moves it in`,
          ]
        : []),
    ];
  });
}
