/** For tests: clips of every kind, with every look and effect, thrown together on canvases of several sizes. */
import type { RandomSource } from '#core/document/testing.ts';
import { KINDS as EFFECTS, randomEffect } from '#core/edits/testing-motions.ts';
import { DEFAULT_LAMP, LAMP_KINDS } from '#core/effects/looks/lamp.ts';
import { TRANSITIONS } from '#core/effects/transition.ts';
import { BLEND_MODES } from '#core/graphics/blend-mode.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import type { ImportedFile } from '#core/library/asset-records.ts';
import type { EffectSegment, PresetId } from '#core/records/effects.ts';
import type { Layer, Project, Size } from '#core/records/project.ts';
import { clip } from '../session/testing.ts';

/**
 * The size of every clip but a group, and the space the shapes are drawn in.
 */
const SIZE = { width: 200, height: 150 };
/**
 * The length of the film; no clip or effect ends later.
 */
const SECONDS = 2;
/** They fit into the stage of tests, and lie on its pixels. */
const CANVASES = [
  { width: 400, height: 226 },
  { width: 202, height: 358 },
  { width: 322, height: 318 },
];
const COLORS = ['#ff2200', '#00cc66', '#2244ff', '#ffee88'];
const FONTS = ['jua', 'pretendard', 'black-han-sans'];

/**
 * Handed in by the caller, so that chance decides only how the media are used.
 */
interface Media {
  /** The address of a picture. */
  picture: string;
  /**
   * Must have a video record, which is spread into that of the clip without a check.
   */
  film: ImportedFile;
}

/**
 * Colours and texture shared by texts and shapes. A chance that fails yields false, and spreading
 * that adds no field.
 */
const paint = (random: RandomSource) => ({
  colorTo: random.pick([null, ...COLORS]),
  gradientType: random.pick(['linear', 'radial', 'angular']),
  gradientAngle: random.integer(360),
  texture: random.pick(['none', 'halftone', 'stripes', 'grain', 'crosshatch', 'gloss', 'chrome', 'grid']),
  textureOpacity: 0.6,
  ...(random.chance(0.3) && {
    fills: [{ type: 'radial', color: '#ff2200', colorTo: '#2244ff', opacity: 0.7, blendMode: 'screen' }],
  }),
});

/**
 * One of these is laid over a text after its paint and wins where both name a field. The run from
 * 0 to 3 fits even the shortest content.
 */
const TEXT_LOOKS: readonly object[] = [
  { outlineColor: '#000000', outlineWidth: 4, outerOutlineColor: '#ffffff', outerOutlineWidth: 5 },
  { extrudeColor: '#880000', extrudeDepth: 9, extrudeAngle: 300 },
  { glowColor: '#ffff00', glowRadius: 12 },
  { shadowColor: '#000000', shadowBlur: 5, shadowOffsetX: 5, shadowOffsetY: 5 },
  { shadows: [{ color: '#ff0000', blur: 2, offsetX: -6, offsetY: 4, opacity: 0.6 }], fillOpacity: 0.4 },
  { background: '#224466', backgroundOpacity: 0.7, label: { paddingX: 12, paddingY: 6, radius: 8 } },
  {
    bevelSize: 4,
    bevelStrength: 0.8,
    innerShadow: { color: '#000000', blur: 4, offsetX: 3, offsetY: 3, opacity: 0.8 },
  },
  { warp: 'arc', warpBend: 0.5 },
  { warp: 'circle', warpBend: 0.5 },
  { warp: 'jitter', warpBend: 0.5 },
  { runs: [{ start: 0, end: 3, fontSize: 80, color: '#ff00ff', italic: true }] },
  { box: { width: 150, height: 90, padding: 8, verticalAlign: 'bottom' }, align: 'left' },
  { outlines: [{ color: '#ffffff', width: 3, gap: 2, opacity: 0.8 }], letterSpacing: 6, lineHeight: 1 },
];
/**
 * The empty one leaves a shape with its fill alone.
 */
const SHAPE_LOOKS: readonly object[] = [
  {},
  { strokeEnabled: true, stroke: '#ffffff', strokeWidth: 8, strokeStyle: 'dash' },
  {
    strokeEnabled: true,
    scaleStroke: true,
    outlines: [{ color: '#00ffff', width: 4, gap: 3, opacity: 0.9 }],
  },
  { outerRadius: 20, surface: { bevelSize: 5, bevelStrength: 0.7, bevelAngle: 120, bevelMode: 'emboss' } },
];

/**
 * What makes a clip one of its kind. The result is spread over the common fields in anyClip, and a
 * kind added here takes part in the draw by itself.
 */
const KINDS: Record<string, (random: RandomSource, media: Media) => Partial<Layer>> = {
  picture: (_, { picture }) => ({ src: picture }),
  film: (random, { film }) => {
    // The uneven speed puts film frames between those of the project, where rounding shows.
    const played = { speed: random.pick([0.5, 1, 1.37, 2]), loop: random.chance(0.5) };
    const video = { ...film.video!, ...played, ...(random.chance(0.3) && { reverse: true as const }) };
    return { src: film.src, video: video as Layer['video'] & object };
  },
  // Listing 'all' twice makes a text that appears whole more likely than one revealed by words or
  // letters. The look comes last, over the size, colour and paint chosen before it.
  text: (random) => ({
    text: normalizeText({
      content: random.pick(['Sea 海', 'Two\nlines 12', 'Sold 1,200']),
      fontSize: 30 + random.integer(40),
      fontFamily: random.pick(FONTS),
      color: random.pick(COLORS),
      reveal: random.pick(['all', 'all', 'words', 'chars']),
      ...(random.chance(0.3) && { count: { to: 1200 } }),
      ...paint(random),
      ...random.pick(TEXT_LOOKS),
    }),
  }),
  shape: (random) => ({
    shape: normalizeShape({
      ...SIZE,
      type: random.pick([
        'rectangle',
        'ellipse',
        'star',
        'polygon',
        'speechBubble',
        'doubleArrow',
        'chevron',
      ]),
      fill: random.pick(COLORS),
      ...(random.chance(0.5) && { paint: paint(random) }),
      ...random.pick(SHAPE_LOOKS),
    }),
  }),
  arrow: () => {
    const stroke = { stroke: '#ffffff', strokeEnabled: true, strokeWidth: 6, endArrow: 'arrow' };
    // An open line of three points, all inside the 200 by 150 of the shape.
    const paths = [[[5, 5], [90, 140], [190, 40]]]; // biome-ignore format: one line
    return { shape: normalizeShape({ ...SIZE, ...stroke, type: 'path', closed: false, paths }) };
  },
  // Takes the picture for two frames side by side. At 5 a second each lasts 0.2 s, so both come up
  // well within the film.
  sprite: (_, { picture }) => ({
    ...{ src: picture, sprite: { columns: 2, rows: 1, count: 2, fps: 5, actions: [] } },
  }),
  lamp: (random, { picture }) => ({
    src: picture,
    lamp: { ...DEFAULT_LAMP, kind: random.pick(LAMP_KINDS), intensity: 0.5, spin: 30 },
  }),
  focus: () => ({ focus: { focusX: 0.5, focusRadius: 100, blurFrom: 4 } as Layer['focus'] & object }),
};

/**
 * Functions, so that their numbers are drawn anew for every clip. The first adds nothing and
 * leaves some clips plain.
 */
const LOOKS: ((random: RandomSource) => object)[] = [
  () => ({}),
  (random) => ({ shadow: { blur: random.integer(20), distance: random.integer(12), size: 1.1 } }),
  (random) => ({ light: { rim: 1, relief: random.integer(2), angle: random.integer(360) } }),
  (random) => ({ blend: random.pick(BLEND_MODES) }),
  () => ({ mask: { shape: 'ellipse', x: 0.1, y: 0.1, width: 0.8, height: 0.7, feather: 0.1 } }),
  () => ({ brushMask: { base: 'full', strokes: [{ mode: 'erase', size: 0.4, points: [[0.3, 0.3], [0.6, 0.5]] }] } }), // biome-ignore format: one line
  () => ({ corners: { tl: [0.1, 0], tr: [0, 0.1], br: [-0.1, 0], bl: [0, 0] } }),
];

function effectOn(kind: string, random: RandomSource, id: string, from: number): EffectSegment {
  // A pin is given to pictures only; the other kinds, and groups, choose among the remaining
  // presets.
  const presets = EFFECTS.filter((preset: PresetId) => preset !== 'pin' || kind === 'picture');
  // Steps of 0.04 s after the start of the clip, which fall between the frames of most rates used
  // here.
  const start = from + random.integer(20) / 25;
  // Lasts at least 0.2 s unless the film ends first: a start at 0.9 with 0.95 drawn would give
  // 2.05 and is cut to 2.
  const end = Math.min(SECONDS, start + 0.2 + random.next());
  return { id, start, end, enabled: true, effect: randomEffect(random.pick(presets), random) };
}

/**
 * The order of the fields matters: those of the kind and then of the look are spread last and
 * replace common ones of the same name. All chance comes from the given source, so adding or
 * moving a draw changes every film made from the same numbers.
 */
function anyClip(id: string, random: RandomSource, canvas: Size, media: Media): Layer {
  const kind = random.pick(Object.keys(KINDS));
  const start = random.pick([0, 0, 0.5]);
  // A focus clip gets no effects, and further down no look either.
  const count = kind === 'focus' ? 0 : random.integer(3);
  // The position is counted from the middle of the canvas: on one 400 wide, a draw of 50 gives
  // -150.
  return clip(id, start, random.pick([SECONDS, SECONDS, 1.5]), {
    dimensions: SIZE,
    placement: {
      x: random.integer(canvas.width) - canvas.width / 2,
      y: random.integer(canvas.height) - canvas.height / 2,
      scale: 0.3 + random.next() * 0.5,
      rotation: random.pick([0, 0, 30, 90, -45]),
      ...random.pick([{}, {}, { flipX: true }, { scaleX: 1.4, scaleY: 0.7 }]),
    },
    effects: Array.from({ length: count }, (_, index) => effectOn(kind, random, `${id}-${index}`, start)),
    ...KINDS[kind]!(random, media),
    ...(kind !== 'focus' && random.pick(LOOKS)(random)),
  });
}

/** A film of 2 s. Half of them have a group, and clips that begin later take over from those before them. */
export function anyFilm(
  random: RandomSource,
  media: Media,
): { layers: Layer[]; more: Size & Pick<Project, 'fps' | 'durationInFrames'> } {
  const fps = random.pick([24, 25, 30, 50, 60]);
  const canvas = random.pick(CANVASES);
  const count = 4 + random.integer(3);
  const layers = Array.from({ length: count }, (_, at) => anyClip(`clip-${at}`, random, canvas, media));
  for (const [at, later] of layers.entries()) {
    // Undefined for the first clip, which therefore has nothing to take over from.
    const from = layers[at - 1];
    // Both start and end must be later. With the times drawn above, that is a clip from 0 to 1.5 s
    // followed by one from 0.5 to 2 s, which share the second in which the transition can run.
    const isLater =
      from && from.timing!.start < later.timing!.start && from.timing!.end! < later.timing!.end!;
    if (isLater && !from.focus && !later.focus) {
      later.transitionIn = { from: from.id, type: random.pick(TRANSITIONS) };
    }
  }
  if (random.chance(0.5)) {
    // The first two clips become members, and the group is put in right after them.
    for (const member of layers.slice(0, 2)) member.groupId = 'group';
    const group = clip('group', 0, SECONDS, {
      ...{ group: true, placement: { x: 10, y: 5, scale: 0.9, rotation: 12 }, dimensions: canvas },
      ...(random.chance(0.5) && { frame: { x: 30, y: 20, width: 160, height: 150 } }),
      effects: random.chance(0.5) ? [effectOn('group', random, 'of-group', 0)] : [],
    });
    // Done after the transitions are set, so the loop above compares clips only and never takes a
    // group for a neighbour.
    layers.splice(2, 0, group);
  }
  // Whole frames at every rate: 48 at 24 a second, 120 at 60.
  return { layers, more: { ...canvas, fps, durationInFrames: SECONDS * fps } };
}
