/** What the gallery shows: for each look a small project of two seconds. */

import { normalizeProject } from '#core/document/project.ts';
import { type EffectId, presetEffect } from '#core/effects/effect-defaults.ts';
import { AUDIO_PRESETS, presets, transitionDirections } from '#core/effects/effects.ts';
import { LAMP_PRESETS } from '#core/effects/looks/lamp.ts';
import { LIGHT_LOOKS } from '#core/effects/looks/light.ts';
import { SHADOW_PRESETS } from '#core/effects/looks/shadow.ts';
import { TRANSITIONS } from '#core/effects/transition.ts';
import { BLEND_MODES } from '#core/graphics/blend-mode.ts';
import { GRAPHIC_LOOKS, graphicLook } from '#core/graphics/graphic-looks.ts';
import { normalizeShape, SHAPE_PRESETS, shapePreset } from '#core/graphics/shape/shapes.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import { WORDART_PRESETS } from '#core/graphics/text/text-style.ts';
import type { Effect, PresetId } from '#core/records/effects.ts';
import type { ShapeRecord, TextRecord } from '#core/records/graphics.ts';
import type { Layer, Project, Size } from '#core/records/project.ts';

/**
 * The project, the scenery clip and the page's compositor all take this size. The page paints the
 * scenery with fixed coordinates for 640 by 360, so a new size needs new drawing there as well.
 */
export const STAGE: Size = { width: 640, height: 360 };
/**
 * Gives 60 frames at 30 fps and the end of each effect range. The transition cards write their
 * times out (1.9 and 2), so they have to change along with it.
 */
const SECONDS = 2;
/** Pictures that the page draws, by the address of the clips that show them. */
export const PICTURES = {
  figure: 'data:image/png;base64,AAAA',
  scenery: 'data:image/png;base64,AAAB',
  film: 'data:video/mp4;base64,AAAA',
};
export const FIGURE: Size = { width: 360, height: 360 };

export interface Card {
  name: string;
  project: Project;
}

/**
 * A layer in short form, where any field may be left out. `effects` is loosened to plain objects
 * because `range` builds entries whose effect is only partly filled in.
 */
type Clip = Partial<Omit<Layer, 'effects'>> & { effects?: object[] };

/**
 * Layers keep the order in which they are passed. The cast to `never` switches off type checking
 * for the short form, and `normalizeProject` turns it into the full project that the page reads.
 */
function card(name: string, ...layers: Clip[]): Card {
  const project = { ...STAGE, fps: 30, durationInFrames: SECONDS * 30, layers };
  return { name, project: normalizeProject(project as never) };
}

const scenery: Clip = {
  id: 'scenery',
  src: PICTURES.scenery,
  dimensions: STAGE,
  placement: { x: 0, y: 0, scale: 1.25 },
};
/**
 * The id stays 'figure' unless `fields` replaces it, and other clips rely on that: a follower
 * shape names it as its source.
 */
const figure = (fields: Clip = {}): Clip => ({
  id: 'figure',
  src: PICTURES.figure,
  dimensions: FIGURE,
  ...fields,
});

/**
 * Spans the whole project, from 0 to 2 seconds. A second effect on the same clip passes an id of
 * its own, as the 'move' beside 'trail' does, so that the two ranges don't share 'range'.
 */
const range = (effect: Partial<Effect>, id = 'range') => ({ id, start: 0, end: SECONDS, effect });

/** Settings for presets whose own start values change nothing yet. */
const VISIBLE: { [Preset in PresetId]?: Partial<Effect> } = {
  move: { moveDistance: 120 },
  rotate: { rotateTo: 90 },
  zoom: { zoomFrom: 0.6, zoomTo: 1.2 },
  frameZoom: { viewFromZoom: 1, viewToZoom: 2.5, viewToX: 0.5, viewToY: 0.3, viewInstant: false },
  color: { hue: 60, saturation: 1.5, contrast: 0.2 },
  key: { keyColor: '#3d7bd9', keySimilarity: 0.4 },
  shapeStyle: { shapeFillOpacityFrom: 1, shapeFillOpacityTo: 0.2 },
  pin: {
    pins: [
      { id: 'head', u: 0.5, v: 0.2, dx: 0.25, dy: 0.05, locked: false },
      { id: 'feet', u: 0.5, v: 0.95, dx: 0, dy: 0, locked: true },
    ],
    pinMode: 'hold',
  },
};

/** Shown by their own sections or together with another effect. */
const APART: readonly PresetId[] = ['light', 'sprite', 'textStyle', 'none', 'trail'];

function effectCards(): Card[] {
  // Starts from every preset and drops the audio ones, which have no picture to show, and those in
  // APART. A preset added to `presets` thus gets a card without any change here.
  const ids = (Object.keys(presets) as PresetId[]).filter(
    (id) => !(AUDIO_PRESETS as readonly PresetId[]).includes(id) && !APART.includes(id),
  );
  const one = (name: string, effect: Partial<Effect>, ...more: object[]) =>
    card(name, scenery, figure({ effects: [range(effect), ...more] }));
  // Later spreads win: 'move' starts from its preset, then VISIBLE sets `moveDistance` to 120. A
  // preset without an entry in VISIBLE spreads undefined, which adds nothing. The cards written
  // out by hand cover modes that the plain presets don't select, and 'trail' gets a movement of
  // 250 to go with it.
  return [
    ...ids.map((id) => one(`${id} ${presets[id]}`, { ...presetEffect(id), ...VISIBLE[id] })),
    one('trail', presetEffect('trail'), range({ ...presetEffect('move'), moveDistance: 250 }, 'move')),
    one('wobble-v2, symmetric', { ...presetEffect('wobble-v2'), surfaceMode: 'symmetric', strength: 3 }),
    one('blur, directional', { ...presetEffect('blur'), blurMode: 'directional', blurAngle: 30 }),
    one('blur, focus', { ...presetEffect('blur'), blurMode: 'focus', focusRadius: 60 }),
    one(
      'blur, from movement',
      { ...presetEffect('blur'), blurMode: 'motion', motionStrength: 4 },
      range({ ...presetEffect('move'), moveDistance: 400 }, 'move'),
    ),
    ...Object.keys(transitionDirections).map((transitionMotion) =>
      one(`enter, ${transitionMotion}`, {
        ...presetEffect('enter'),
        transitionMotion: transitionMotion as Effect['transitionMotion'],
      }),
    ),
  ];
}

function lookCards(): Card[] {
  const corners = { tl: [0.2, 0.1], tr: [-0.1, 0], br: [0.1, 0], bl: [0, -0.1] } as Layer['corners'];
  // The mask starts out full, and one erasing stroke runs diagonally from (0.2, 0.2) to (0.8,
  // 0.8).
  const heart = {
    base: 'full',
    strokes: [
      {
        mode: 'erase',
        size: 0.2,
        points: [
          [0.2, 0.2],
          [0.8, 0.8],
        ],
      },
    ],
  };
  // These settings sit on a clip of their own that has no `src`, so the page finds no picture for
  // it and passes no source to the compositor.
  const focus = { preset: 'blur', blurMode: 'focus', blurTo: 0, focusRadius: 80 } as Layer['focus'];
  return [
    ...Object.entries(SHADOW_PRESETS).map(([id, shadow]) =>
      card(`shadow ${id}`, scenery, figure({ shadow: shadow as Layer['shadow'] })),
    ),
    ...BLEND_MODES.map((blend) => card(`blend ${blend}`, scenery, figure({ blend }))),
    card('corner pin', scenery, figure({ corners })),
    card(
      'mask',
      scenery,
      figure({ mask: { shape: 'ellipse', x: 0.1, y: 0.1, width: 0.8, height: 0.8, feather: 0.1 } }),
    ),
    card('painted mask', scenery, figure({ brushMask: heart as Layer['brushMask'] })),
    card('focus clip', scenery, figure(), { id: 'focus', focus }),
  ];
}

function lightCards(): Card[] {
  // The effect id is put together from the key of the look, which TypeScript can't check against
  // `EffectId`; hence the cast.
  return Object.entries(LIGHT_LOOKS).map(([id, { label }]) =>
    card(`${id} ${label}`, scenery, figure({ effects: [range(presetEffect(`light:${id}` as EffectId))] })),
  );
}

function lampCards(): Card[] {
  // The clip that carries the lamp moves by 120 while the second figure has no effect, so the
  // three moments show the lamp at different places relative to it.
  return Object.entries(LAMP_PRESETS).map(([id, { label, lamp }]) =>
    card(
      `${id} ${label}`,
      scenery,
      {
        id: 'lamp',
        lamp: lamp as Layer['lamp'],
        src: PICTURES.figure,
        dimensions: FIGURE,
        placement: { x: -140, y: -60, scale: 0.8 },
        effects: [range({ ...presetEffect('move'), moveDistance: 120 })],
      },
      figure({ placement: { x: 80, y: 20, scale: 0.7 } }),
    ),
  );
}

function transitionCards(): Card[] {
  // Both clips are present from 0.1 to 1.9 seconds. The page draws frames 6, 30 and 53, which are
  // 0.2, 1.0 and 1.77 seconds, so all three fall inside this overlap of 1.8 seconds. `from` has to
  // match the id of the scenery clip.
  return TRANSITIONS.map((type) =>
    card(
      type,
      { ...scenery, timing: { start: 0, end: 1.9 } },
      figure({
        timing: { start: 0.1, end: 2 },
        transitionIn: { from: 'scenery', type },
        placement: { x: 0, y: 0, scale: 1.25 },
      }),
    ),
  );
}

/** Long enough to close a circle. */
const ROUND = '둥글게 둥글게 돌아가는 글자 ';

/**
 * `patch` is spread last, so its own content or size wins: the group's word is 40 high instead of
 * 80. The clip gets no dimensions here, since they depend on loaded fonts; the page measures them
 * just before it draws.
 */
const textClip = (patch: Partial<TextRecord>): Clip => {
  // Each line makes a circle of its own, so this one has to fit into one line.
  const words =
    patch.warp === 'circle' ? { content: ROUND, fontSize: 24 } : { content: '글자 Art', fontSize: 80 };
  return { id: 'text', src: PICTURES.figure, text: normalizeText({ ...words, ...patch }) };
};

const shapeClip = (shape: Partial<ShapeRecord>): Clip => {
  // The defaults come first, so a shape may bring its own size. The clip's dimensions are then
  // read from the normalized record, not from the input, which keeps clip and shape equally large.
  const record = normalizeShape({ width: 300, height: 220, strokeWidth: 8, ...shape });
  const { width, height } = record;
  return { id: 'shape', src: PICTURES.figure, shape: record, dimensions: { width, height } };
};

function arrowCards(): Card[] {
  // The points lie within the default box of 300 by 220 that `shapeClip` supplies, with room at
  // the edges for the thick stroke and the arrowheads.
  const paths: ShapeRecord['paths'] = [
    [
      [20, 200],
      [150, 40],
      [280, 120],
    ],
  ];
  const line = { type: 'path', closed: false, paths, stroke: '#ffb347', strokeWidth: 12 } as const;
  return [
    card('line with arrowheads', shapeClip({ ...line, startArrow: 'circle', endArrow: 'arrow' })),
    card('dashed line', shapeClip({ ...line, strokeStyle: 'dash' })),
  ];
}

/** A stage of its own with the figure and a word, larger than it was drawn. */
function groupCards(): Card[] {
  // `groupId` has to equal the id of the group clip below. The word gets its group and placement
  // by a spread because `textClip` accepts only text fields.
  const members = [
    figure({ groupId: 'group', placement: { x: -80, y: 0, scale: 0.6 } }),
    { ...textClip({ fontSize: 40 }), groupId: 'group', placement: { x: 120, y: 0, scale: 0.5 } },
  ];
  // The group is as large as the stage, so a scale of 2 makes it 1280 by 720 and a scale of 0.4
  // makes it 256 by 144.
  const group = (fields: Clip): Clip => ({
    id: 'group',
    group: true,
    src: PICTURES.figure,
    dimensions: STAGE,
    ...fields,
  });
  const shadow = { opacity: 0.6, blur: 10 } as Layer['shadow'];
  return [
    card('group, enlarged', scenery, ...members, group({ placement: { x: 0, y: 0, scale: 2 } })),
    card(
      'group, turned and made small',
      scenery,
      ...members,
      group({ placement: { x: 0, y: 0, scale: 0.4, rotation: 30 } }),
    ),
    card(
      'group with a frame and a shadow',
      scenery,
      ...members,
      group({ shadow, frame: { x: 150, y: 60, width: 300, height: 240 } }),
    ),
  ];
}

/** A shape that follows the outline of the figure, once as a picture and once as a film. */
function contourCards(): Card[] {
  // The box has the size of the figure. The triangle is the shape's own path, while
  // `followContour` names the clip whose outline it is to follow.
  const outline: Partial<ShapeRecord> = {
    type: 'path',
    width: 360,
    height: 360,
    paths: [
      [
        [0, 0],
        [360, 0],
        [0, 360],
      ],
    ],
    fillOpacity: 0.5,
    stroke: '#ffffff',
    strokeWidth: 6,
    outlines: [{ color: '#7866ed', width: 6, gap: 4, opacity: 1 }],
  };
  // Threshold 8 and tolerance 1 are also the values under which the page remembers the figure's
  // traced outline. Change them in both places, or that stored outline no longer fits the request.
  const follower = (shape: Partial<ShapeRecord>): Clip => ({
    ...shapeClip({ ...outline, ...shape }),
    followContour: { sourceId: 'figure', threshold: 8, tolerance: 1 },
  });
  // Keeps the id 'figure', so the same follower works for picture and film. The page draws the
  // same canvas for both addresses and marks this one as video.
  const film = figure({ src: PICTURES.film, video: { duration: 10 } as Layer['video'] });
  // `follower` spreads these after `outline`, so the fill opacity of 1 replaces 0.5.
  const painted = { paint: graphicLook(GRAPHIC_LOOKS[0]!).paint, fillOpacity: 1 };
  return [
    card('outline of a picture', scenery, figure(), follower({})),
    card('outline of a film', scenery, film, follower({})),
    card('outline of a film, painted', scenery, film, follower(painted)),
  ];
}

/**
 * The page shows the sections in this order and compares `?only=` with the exact name. `cards` is
 * a function so that a skipped section never builds its projects.
 */
export const sections: { name: string; cards: () => Card[] }[] = [
  { name: 'Effects', cards: effectCards },
  { name: 'Looks', cards: lookCards },
  { name: 'Lights', cards: lightCards },
  { name: 'Lamps', cards: lampCards },
  { name: 'Transitions', cards: transitionCards },
  { name: 'Groups', cards: groupCards },
  { name: 'Outlines', cards: contourCards },
  {
    name: 'Word art',
    // `reveal` comes after the patch and therefore holds for every preset, whatever the patch
    // says.
    cards: () =>
      WORDART_PRESETS.map(({ id, label, patch }) =>
        card(`${id} ${label}`, textClip({ ...patch, reveal: 'chars' })),
      ),
  },
  {
    name: 'Shapes',
    cards: () => [
      ...SHAPE_PRESETS.map(({ id, label }) => card(`${id} ${label}`, shapeClip(shapePreset(id)))),
      ...arrowCards(),
    ],
  },
  {
    name: 'Materials',
    cards: () => GRAPHIC_LOOKS.map((look) => card(`${look.id} ${look.label}`, shapeClip(graphicLook(look)))),
  },
];
