/** What the commands are tried on: clips of every kind with effects, a transition, a sprite, a scene and a marker. */
import type { AgentClip, AgentProject } from '#core/agent/agent-form.ts';
import type { PresetId } from '#core/records/effects.ts';
import type { everyClip } from '../support/every-clip.ts';

/**
 * Builds the project from the one that `everyClip` gives: its clips get effects and a scene by
 * `withMore`, further clips are added, and `chapter` then repeats the whole list, shifted in time.
 * The effects have to come first, because they are looked up by the plain id of a clip, which
 * `chapter` changes. `firstProject` joins the results and sets scene, marker and output.
 */
const scene = { id: 'scene', name: 'The scene', start: 0, end: 2 };

/** Every kind of effect, on clips that can have it. */
const PRESETS: Record<string, readonly PresetId[]> = {
  film: ['frameZoom', 'color', 'key', 'blur'],
  clear: ['shake', 'wobble', 'float'],
  sound: ['eq', 'compressor', 'reverb', 'gate', 'duck'],
  picture: ['move', 'rotate', 'zoom', 'pin'],
  gif: ['trail', 'enter'],
  text: ['textStyle', 'light'],
  shape: ['shapeStyle', 'wobble-v2', 'exit'],
  light: ['float'],
  focus: ['zoom'],
  group: ['rotate', 'light'],
  sprite: ['sprite'],
  line: ['shapeStyle'],
};
/**
 * Effects of a clip follow each other without a gap: the four of "film" start at 0, 0.4, 0.8 and
 * 1.2 and end at 1.6 s.
 */
const EFFECT_SECONDS = 0.4;

/**
 * A pin without keys is locked, one with keys is free to move.
 */
const pin = (id: string, u: number, keys?: object[]) => ({
  id,
  u,
  v: 0.5,
  dx: 0.1,
  dy: 0,
  locked: !keys,
  keys,
});
/**
 * Two keys, 1 at the start and 1.3 at 0.3 s, both within the 0.4 s that the effect lasts.
 */
const zoom = [0, 0.3].map((time) => ({ time, value: 1 + time, curve: 'linear' }));

/** What can be dragged on the stage and on the effect's bar only once it is there. */
const SETTINGS: { [Preset in PresetId]?: object } = {
  pin: { pins: [pin('held', 0.2), pin('pulled', 0.8, [{ t: 0.5, dx: 0.2, dy: 0.1 }])], pinControl: 'keys' },
  zoom: { animation: { zoom }, animationDuration: EFFECT_SECONDS },
  frameZoom: { viewControl: 'keys', viewKeys: [0, 1].map((t) => ({ t, zoom: 1 + t, x: 0.5, y: 0.5 })) },
  move: {
    movePath: {
      type: 'bezier',
      controls: [
        { x: 0.2, y: 0.3 },
        { x: 0.4, y: 0.1 },
      ],
    },
  },
};

/** Dashes, ends and a gradient have settings of their own. */
const gradient = { colorTo: '#ffcc00', gradientFrom: { x: 0, y: 0 }, gradientTo: { x: 1, y: 1 } };
const innerShadow = { color: '#000000', blur: 4, offsetX: 1, offsetY: 1, opacity: 0.5 };
const title = { ...gradient, content: 'Title', texture: 'grain', innerShadow };
/**
 * An open path, so that it has two ends for the arrows. Its points reach from 0 to 100 and from 0
 * to 50, which is just the width and height given.
 */
const line = {
  ...{
    type: 'path',
    closed: false,
    width: 100,
    height: 50,
    strokeEnabled: true,
    strokeWidth: 4,
    strokeJoin: 'miter',
  },
  ...{
    paths: [
      [
        [0, 0],
        [100, 20],
        [20, 50],
      ],
    ],
    strokeStyle: 'custom',
    strokeDashArray: [6, 4],
  },
  ...{ startArrow: 'arrow', endArrow: 'triangle' },
  paint: gradient,
};

/**
 * Effects that the clip already had are replaced, and a clip that `PRESETS` doesn't list gets an
 * empty list. Members of a group get no scene of their own. An effect's id includes the clip's,
 * since "float", for one, is used on two clips.
 */
function withMore(clip: Partial<AgentClip>) {
  const presets = PRESETS[clip.id!] ?? [];
  return {
    ...clip,
    ...(!clip.groupId && { sceneId: scene.id }),
    effects: presets.map((preset, index) => ({
      ...{ id: `${preset}-${clip.id}`, at: index * EFFECT_SECONDS, duration: EFFECT_SECONDS },
      effect: { preset, ...SETTINGS[preset] },
    })),
  };
}

const CHAPTER_SECONDS = 3;

/** The same clips once more behind the others, on the same tracks. */
function chapter(clips: readonly Partial<AgentClip>[], index: number): Partial<AgentClip>[] {
  // The first chapter keeps its ids; in the third, "film" becomes "film-2".
  const ofChapter = (id: string) => (index ? `${id}-${index}` : id);
  const from = index * CHAPTER_SECONDS;
  return clips.map((clip) => {
    // A clip without a track gets its plain id as the track, not the changed one, so that "sprite"
    // and "sprite-1" lie on the same track.
    const { id, timing, groupId, trackId = id, transitionIn, effects } = clip;
    // Group and transition have to name the clip of the same chapter, so their ids change along.
    // Later chapters lose the scene, which ends at 2 s. The title at 2 to 3 s lies at 5 to 6 s in
    // the second chapter.
    return {
      ...clip,
      id: ofChapter(id!),
      timing: { start: timing!.start! + from, end: timing!.end! + from },
      ...(groupId ? { groupId: ofChapter(groupId) } : { trackId }),
      ...(transitionIn && { transitionIn: { ...transitionIn, from: ofChapter(transitionIn.from) } }),
      ...(effects && { effects: effects.map((range) => ({ ...range, id: ofChapter(range.id!) })) }),
      ...(index && { sceneId: undefined }),
    };
  });
}

/** A film with more chapters has so many times the clips. */
export function firstProject(files: ReturnType<typeof everyClip>, chapters = 1): AgentProject {
  const document = files['project.vimbrel'] as AgentProject;
  // Four columns by two rows give the 8 pictures counted below, which last one second at 8 a
  // second.
  const actions = [{ id: 'walk', name: 'Walk', from: 0, to: 3 }];
  const sprite = { columns: 4, rows: 2, count: 8, fps: 8, actions };
  const layers = [
    ...document.layers.map(withMore),
    withMore({ id: 'sprite', src: 'media/card.png', timing: { start: 0, end: 2 }, sprite }),
    {
      ...{ id: 'cut-out', src: 'media/card.png', timing: { start: 2, end: 3 } },
      alphaSelection: { mode: 'image', threshold: 10, padding: 2 },
    },
    { ...withMore({ id: 'line', name: 'The line', timing: { start: 0, end: 2 } }), shape: line },
    { id: 'slanted', shape: { type: 'parallelogram' }, timing: { start: 2, end: 3 } },
    // Two texts on one track can share their style.
    { id: 'title', text: title, trackId: 'text', timing: { start: 2, end: 3 } },
    {
      ...{ id: 'next', src: 'media/card.png', trackId: 'picture', timing: { start: 1.5, end: 3 } },
      transitionIn: { from: 'picture', type: 'dissolve' },
    },
  ];
  // What follows the spread replaces fields of the given project, which itself isn't changed. More
  // chapters add clips and frames, but the output still ends at 3 s, with the first chapter.
  return {
    ...document,
    ...{
      layers: Array.from({ length: chapters }, (_, index) =>
        chapter(layers as Partial<AgentClip>[], index),
      ).flat(),
    },
    ...{ scenes: [scene], durationInFrames: 150 * chapters, output: { start: 0, end: 3 } },
    markers: [{ id: 'marker', name: 'The marker', time: 1 }],
  };
}
