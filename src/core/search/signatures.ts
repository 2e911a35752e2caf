/**
 * Texts that tell whether something looks as it did when it was indexed. What changes no picture is left out of them:
 * names, sound, scenes, and where on the timeline the whole of it lies.
 */
import { isFiniteNumber, isRecord, microseconds } from '../base/checks.ts';
import { clipTrackId } from '../clips/clips.ts';
import { SOUND_SETTINGS } from '../clips/playback.ts';
import { trackById } from '../clips/project-index.ts';
import { groupAncestors } from '../document/group-model.ts';
import type { EffectSegment } from '../records/effects.ts';
import type { Layer, Project, Track } from '../records/project.ts';
import { frameWindow, isSound, type TimelineTarget } from './targets.ts';

/** From a media source to what identifies its bytes; a source without an entry stands for itself. */
export type Identities = ReadonlyMap<string, string>;

const UNSEEN = new Set([
  ...['name', 'nameCustom', 'autoName', 'nameKey', 'nameArgs', 'notes', 'poster', 'assetId'],
  ...['sceneId', 'sceneOverflow', 'audioMuted', 'groupOrigin'],
]);
const SOUND_ONLY = new Set<string>([...SOUND_SETTINGS, 'muted', 'silenced']);
/** A text is drawn from its record, anew wherever the project is opened. */
const DRAWN = new Set(['src', 'originalSrc', 'dimensions']);
const NONE: ReadonlySet<string> = new Set();

/** A record with its keys in order, its times counted from `origin` and its media by their identity. */
function canonical(value: unknown, origin: number, identities: Identities, omitted = NONE): unknown {
  if (Array.isArray(value)) return value.map((member) => canonical(member, origin, identities));
  if (!isRecord(value)) return value;
  const result: Record<string, unknown> = {};
  const unseen = isRecord(value.text) ? DRAWN : omitted;
  for (const key of Object.keys(value).sort()) {
    if (UNSEEN.has(key) || unseen.has(key)) continue;
    const member = value[key];
    if ((key === 'src' || key === 'originalSrc') && typeof member === 'string') {
      result[key] = identities.get(member) ?? member;
    } else if ((key === 'start' || key === 'end') && isFiniteNumber(member)) {
      result[key] = microseconds(member - origin);
    } else if (key === 'video') {
      // Its times are those of the source.
      result[key] = canonical(member, 0, identities, SOUND_ONLY);
    } else {
      result[key] = canonical(member, origin, identities);
    }
  }
  return result;
}

export function timelineTargetSignature({ layers, origin }: TimelineTarget, identities: Identities): string {
  return JSON.stringify(layers.map((layer) => canonical(layer, origin, identities)));
}

interface Seen {
  layer: Layer;
  track: Track | undefined;
  window: { start: number; end: number };
  /** The groups above it that belong to the target. */
  groups: Layer[];
  /** Its own effect ranges and those of its lanes that can have begun, with the frame in which they do. */
  ranges: readonly Started[];
}

interface Started {
  range: EffectSegment;
  from: number;
}

/**
 * Tells what a scene or group shows at a time from its origin. Between two effects that begin a clip's part stays the
 * same text, which is made once.
 */
export function sampleSigner(
  project: Project,
  target: TimelineTarget,
  identities: Identities,
): (time: number) => string {
  const { width, height, fps, tracks = [], fonts = [] } = project;
  const { origin, rect } = target;
  if (!rect) throw new Error('Only scenes and groups are drawn');
  const members = new Map(target.layers.map((layer) => [layer.id, layer]));
  const text = (value: unknown) => JSON.stringify(canonical(value, origin, identities));

  /** Enabled ranges, resolved to frames. They stay once they have ended, since an effect can hold its last state. */
  const started = (ranges: readonly EffectSegment[]): Started[] =>
    ranges
      .filter(({ enabled }) => enabled !== false)
      .map((range) => {
        const { start, end } = frameWindow(project, range);
        return { range: { ...range, start: start / fps, end: end / fps }, from: start };
      });

  const isShown = (layer: Layer) =>
    layer.visible !== false && trackById(tracks, clipTrackId(layer))?.visible !== false;
  const seen: Seen[] = target.layers
    .filter((layer) => !isSound(layer) && isShown(layer))
    .map((layer) => ({
      layer,
      track: trackById(tracks, clipTrackId(layer)),
      window: frameWindow(project, layer.timing),
      groups: groupAncestors({ layers: target.layers, tracks }, layer),
      ranges: started(layer.effects ?? []),
    }))
    .filter(({ groups }) => groups.every(isShown));
  const groupWindows = new Map(
    seen.flatMap(({ groups }) => groups.map((group) => [group, frameWindow(project, group.timing)] as const)),
  );
  const holds = ({ start, end }: { start: number; end: number }, frame: number) =>
    frame >= start && frame < end;

  const layerTexts = new Map<string, string>();
  function layerText({ layer, window, ranges }: Seen, frame: number): string {
    const begun = ranges.filter(({ from }) => from <= frame);
    const key = `${layer.id} ${begun.map(({ range }) => range.id).join(' ')}`;
    let known = layerTexts.get(key);
    if (known === undefined) {
      const isTop = !layer.groupId || !members.has(layer.groupId);
      const { placement } = layer;
      known = text({
        ...layer,
        timing: { start: window.start / fps, end: window.end / fps },
        ...(isTop && {
          placement: {
            ...placement,
            x: microseconds((placement.x ?? 0) + width / 2 - rect!.x),
            y: microseconds((placement.y ?? 0) + height / 2 - rect!.y),
          },
        }),
        ...(layer.effects && { effects: begun.map(({ range }) => range) }),
      });
      layerTexts.set(key, known);
    }
    return known;
  }

  const lanes = new Map(
    tracks.map(({ id, effectTracks = [] }) => [
      id,
      started(effectTracks.flatMap((lane) => (lane.visible === false ? [] : lane.effects))),
    ]),
  );
  const trackTexts = new Map<string, string>();
  function trackText({ id }: Track, active: ReadonlySet<string | undefined>, frame: number): string {
    const begun = lanes.get(id)!.filter(({ range, from }) => from <= frame && active.has(range.clipId));
    const key = `${id} ${begun.map(({ range }) => range.id).join(' ')}`;
    const known =
      trackTexts.get(key) ?? text({ id, visible: true, effects: begun.map(({ range }) => range) });
    trackTexts.set(key, known);
    return known;
  }

  return (time) => {
    const frame = Math.round((origin + time) * fps);
    const active = seen.filter(
      ({ window, groups }) =>
        holds(window, frame) && groups.every((group) => holds(groupWindows.get(group)!, frame)),
    );
    const ids = new Set<string | undefined>(active.map(({ layer }) => layer.id));
    const shown = new Set(active.map(({ track }) => track));
    const families = new Set(
      active.flatMap(({ layer: { text: record } }) => [
        record?.fontFamily,
        ...(record?.runs ?? []).map((run) => run.fontFamily),
      ]),
    );
    const head = JSON.stringify({
      ...{ v: 2, width, height, fps, time: microseconds(time) },
      rect: { width: rect.width, height: rect.height },
    });
    const usedFonts = fonts
      .filter(({ id }) => families.has(id))
      .map(({ id, src }) => ({ id, src: identities.get(src) ?? src }));
    return [
      `${head.slice(0, -1)},"layers":[${active.map((each) => layerText(each, frame)).join()}]`,
      `"tracks":[${tracks
        .filter((track) => shown.has(track))
        .map((track) => trackText(track, ids, frame))
        .join()}]`,
      `"fonts":${JSON.stringify(usedFonts)}}`,
    ].join();
  };
}
