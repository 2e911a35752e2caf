/** Templates over a moving background. Each function gives a project's content without its name. */
import {
  enter,
  fadeIn,
  fadeOut,
  glow,
  light,
  move,
  range,
  rotate,
  shape,
  softShadow,
  specks,
  sway,
  type TemplateProject,
  text,
  video,
  zoom,
} from './clips.ts';

/**
 * The name is missing because the template table adds it in the chosen language. The words inside
 * the layers are therefore the same for every language.
 */
type Content = Omit<TemplateProject, 'name'>;
/**
 * Shared by the sliding entrances, which start fast and settle gently. `as const` keeps the
 * literal 'easeOut'; without it the type would widen to string.
 */
const easeOut = { curve: 'easeOut' } as const;
/**
 * The opposite curve, slow at first, used for the fade that ends floatAndFade.
 */
const easeIn = { curve: 'easeIn' } as const;

/** An aurora whose light shifts from green to violet. */
export function northernSignals(): Content {
  // One number sets the length of the project and the end of its layers and long effects. The
  // entrances have fixed times, so it has to stay above 2.3, when the last text has faded in; at
  // 6.5 the full picture stands for 4.2 seconds.
  const end = 6.5;
  // Layers run from back to front, with the background video first. The zoom grows together with
  // the move, so the picture keeps covering the canvas: at 1.14 it has about 90 to spare on each
  // side of a 1280 wide frame, against a move of 30. The stars are spread into the list because
  // specks gives several layers. A test pins the place, size and start of the first star and the
  // start of the eighth, so changing their count or spread changes what it expects.
  return {
    duration: end,
    layers: [
      video(
        'bg',
        'aurora-timelapse',
        [0, end],
        [
          zoom(1, 1.14, 0, end),
          move(0, 30, 0, end),
          light('neon', { color: '#63f0b5', intensity: 0.22, shade: 0.25 }, 0, end, {
            ...{ lightColorMode: 'ramp', lightColorTo: '#a58bff', lightColorRate: 1 },
            ...{ lightLevelMode: 'ramp', lightLevelTo: 0.75, lightFade: 1 },
          }),
        ],
      ),
      ...specks('star', 8, {
        ...{ color: '#d8fff2', scale: 0.045, intensity: 1.2, end },
        ...{ spread: [600, 310], strength: 0.5, speed: 0.5 },
      }),
      glow('aurora', '#4bffbf', [-440, -260], 2.8, 0.22, end),
      text(
        'title',
        'NORTHERN\nSIGNALS',
        {
          ...{ fontFamily: 'nanum-myeongjo', bold: true, fontSize: 92, color: '#ffffff' },
          ...{ align: 'left', maxWidth: 0.8 },
        },
        [-284, -110],
        [0.4, end],
        [fadeIn(0.4, 1.5)],
        softShadow(0.48, 16, 2),
      ),
      text(
        'sub',
        'look up · stay a while',
        { fontFamily: 'gowun-dodum', fontSize: 32, color: '#d6fff1' },
        [-415, 72],
        [1.2, end],
        [enter('slide-top', 1.2, 2, easeOut)],
        softShadow(0.45, 18, 0),
      ),
      text(
        'meta',
        '68° N · 02:41',
        { fontFamily: 'gowun-dodum', fontSize: 22, color: '#a9e8d3' },
        [-497, 306],
        [1.6, end],
        [fadeIn(1.6, 2.3)],
        softShadow(0.5, 8, 2),
      ),
    ],
  };
}

/** An ocean from above; the camera drifts while a lens flare crosses the frame. */
export function slowDrift(): Content {
  // Background, light, flare and texts all stop here. The flare's travel is a fixed distance over
  // this time, so a longer end makes it cross more slowly, not further.
  const end = 6;
  // Positions are measured from the middle of the canvas, with y growing downwards. The flare
  // starts at x -620, just inside the left edge at -640, and travels 1320, which brings it to 700,
  // past the right edge at 640. A shorter travel would leave it standing in the picture at the
  // end. It is written out as a plain layer, so its timing and its move must be kept in step by
  // hand.
  return {
    duration: end,
    layers: [
      video(
        'bg',
        'ocean-waves',
        [0, end],
        [
          zoom(1.04, 1.24, 0, end, { zoomAnchor: 'center' }),
          move(180, 54, 0, end),
          light('sunPass', { intensity: 0.32, blend: 'soft' }, 0, end),
        ],
      ),
      {
        id: 'flare',
        name: 'Lens flare',
        lamp: { kind: 'flare', color: '#d8f4ff', intensity: 0.32, ghosts: true },
        placement: { x: -620, y: -150, scale: 0.42 },
        timing: { start: 0, end },
        effects: [move(0, 1320, 0, end)],
      },
      text(
        'title',
        'LET IT FLOW',
        { fontFamily: 'black-han-sans', fontSize: 112, color: '#ffffff', maxWidth: 0.9 },
        [0, -120],
        [0.3, end],
        [fadeIn(0.3, 0.9)],
        softShadow(0.45, 16, 6),
      ),
      text(
        'sub',
        'breathe in · breathe out',
        { fontFamily: 'gowun-dodum', bold: true, fontSize: 34, color: '#eaffff', maxWidth: 0.9 },
        [0, 10],
        [1, end],
        [fadeIn(1, 1.8)],
        softShadow(0.55, 12, 2),
      ),
      text(
        'meta',
        'PACIFIC · 04:32',
        { fontFamily: 'gowun-dodum', fontSize: 22, color: '#dcf7ff' },
        [-482, -306],
        [0.8, end],
        [fadeIn(0.8, 1.4)],
        softShadow(0.55, 8, 2),
      ),
    ],
  };
}

/** A slow drift through a galaxy with a few floating sparks. */
export function deepField(): Content {
  // The last entrance, that of the small line at the bottom, is over at 2, so the finished picture
  // stands for 4 seconds.
  const end = 6;
  // Times inside effects count from the start of the project, not of the layer: the title's layer
  // begins at 0.3 and so does its fade, which is done at 1.2. Moving a text in time means changing
  // both numbers. The two smaller texts lie on half-transparent black, as thin letters over a
  // starry picture are hard to read, while the large title does with a shadow.
  return {
    duration: end,
    layers: [
      video(
        'bg',
        'galaxy',
        [0, end],
        [
          zoom(1.06, 1.2, 0, end),
          move(0, 36, 0, end),
          light('neon', { color: '#7ad7ff', intensity: 0.18, shade: 0.15 }, 0, end),
        ],
      ),
      ...specks('spark', 7, {
        ...{ color: '#d9f4ff', scale: 0.05, intensity: 1.4, end },
        ...{ spread: [620, 330], strength: 0.5, speed: 0.4 },
      }),
      text(
        'title',
        'DEEP FIELD',
        { fontFamily: 'black-han-sans', fontSize: 112, color: '#ffffff', maxWidth: 0.9 },
        [0, -180],
        [0.3, end],
        [fadeIn(0.3, 1.2)],
        softShadow(0.5, 18, 0),
      ),
      text(
        'sub',
        'somewhere, something is looking back',
        {
          ...{ fontFamily: 'gowun-dodum', fontSize: 32, color: '#e6f4ff', maxWidth: 0.9 },
          ...{ background: '#000000', backgroundOpacity: 0.34 },
        },
        [0, -88],
        [1, end],
        [fadeIn(1, 1.8)],
        softShadow(0.5, 12, 1),
      ),
      text(
        'meta',
        'SPACE TELESCOPE · GROUP 27',
        {
          ...{ fontFamily: 'gowun-dodum', fontSize: 22, color: '#cfe7ff' },
          ...{ background: '#000000', backgroundOpacity: 0.3 },
        },
        [-394, 300],
        [1.4, end],
        [fadeIn(1.4, 2)],
        softShadow(0.5, 8, 1),
      ),
    ],
  };
}

/** Falling snow, lit in a cold blue that warms. */
export function winterWeekend(): Content {
  // The sunlight's colour change is tied to this end as well as the zoom, so both stretch or
  // shrink with the scene. The last text is fully in at 2.2.
  const end = 6.5;
  // A text's position is the middle of its box, and `align` only arranges the lines within it. To
  // start near the same left edge, narrower texts therefore need a smaller x: -340 for the title,
  // -413 for the line below and -478 for the small one. Changing the words or the font size shifts
  // that edge, and x has to be worked out again.
  return {
    duration: end,
    layers: [
      video(
        'bg',
        'snow-evergreens',
        [0, end],
        [
          zoom(1, 1.1, 0, end),
          light('sun', { color: '#9ec8ff', intensity: 0.3, angle: 150 }, 0, end, {
            ...{ lightColorMode: 'ramp', lightColorTo: '#ffb27a', lightColorRate: 0.5, lightFade: 1 },
          }),
        ],
      ),
      text(
        'title',
        'WINTER\nWEEKEND',
        {
          ...{ fontFamily: 'nanum-myeongjo', bold: true, fontSize: 86, color: '#ffffff' },
          ...{ align: 'left', maxWidth: 0.8 },
        },
        [-340, -170],
        [0.4, end],
        [fadeIn(0.4, 1.4)],
        softShadow(0.6, 22, 0),
      ),
      text(
        'sub',
        'snow, pines, silence.',
        {
          ...{ fontFamily: 'gowun-dodum', fontSize: 32, color: '#ffe6d1', align: 'left', maxWidth: 0.78 },
          ...{ background: '#000000', backgroundOpacity: 0.32 },
        },
        [-413, 10],
        [1.2, end],
        [fadeIn(1.2, 2)],
        softShadow(0.6, 12, 0),
      ),
      text(
        'meta',
        '44.6° N · −12°C',
        {
          ...{ fontFamily: 'gowun-dodum', fontSize: 22, color: '#e3d3c8' },
          ...{ background: '#000000', backgroundOpacity: 0.3 },
        },
        [-478, 300],
        [1.6, end],
        [fadeIn(1.6, 2.2)],
        softShadow(0.5, 8, 1),
      ),
    ],
  };
}

/** A road; a caption band enters from the side and an arrow crosses the sky. */
export function roadTrip(): Content {
  // The entrances follow closely, from the title at 0.2 to the coordinates at 1, and all are done
  // by 1.4. Only the zoom, the light and the arrow's move and turn run on to the end.
  const end = 5.5;
  // The band comes before 'ROAD TRIP' so that the words lie on top of it; both sit at y 220. The
  // band slides in from 0.5 to 0.9 and its words from 0.7 to 1.1, so they arrive on a band that is
  // nearly in place. The arrow combines three effects: a short pop, then a move and a turn from -8
  // to 8 that last as long as it is shown.
  return {
    duration: end,
    layers: [
      video(
        'bg',
        'desert-road',
        [0, end],
        [zoom(1.04, 1.26, 0, end), light('sunPass', { intensity: 0.28, blend: 'soft' }, 0, end)],
      ),
      shape(
        'arrow',
        'Arrow',
        { type: 'rightArrow', width: 260, height: 100, fill: '#ffd166' },
        [420, -220],
        0.85,
        [0.4, end],
        [enter('pop', 0.4, 0.9), move(180, 50, 0.4, end), rotate(-8, 8, 0.4, end)],
      ),
      text(
        'title',
        'GO\nFURTHER',
        {
          ...{ fontFamily: 'black-han-sans', fontSize: 108, color: '#ffd166' },
          ...{ outlineColor: '#0d1b2a', outlineWidth: 6, align: 'left', maxWidth: 0.7 },
        },
        [-313, -180],
        [0.2, end],
        [enter('slide-left', 0.2, 0.7, easeOut)],
        softShadow(0.45, 14, 4),
      ),
      shape(
        'band',
        'Band',
        { type: 'rectangle', width: 560, height: 86, fill: '#0d1b2a' },
        [-286, 220],
        0.98,
        [0.5, end],
        [enter('slide-left', 0.5, 0.9, easeOut)],
      ),
      text(
        'place',
        'ROAD TRIP',
        { fontFamily: 'black-han-sans', fontSize: 60, color: '#ffffff', align: 'left' },
        [-368, 220],
        [0.7, end],
        [enter('slide-left', 0.7, 1.1, easeOut)],
      ),
      text(
        'coords',
        '65° N · NO SIGNAL',
        { fontFamily: 'gowun-dodum', fontSize: 24, color: '#bfe8ff', align: 'left' },
        [-457, 154],
        [1, end],
        [fadeIn(1, 1.4)],
        softShadow(0.55, 8, 2),
      ),
    ],
  };
}

/** A sale: a turning badge, a solid band, and titles that come one after another. */
export function summerSale(): Content {
  // The badge turns until this moment, so a later end also slows its turn of 30 degrees. Its
  // entrance and those of the texts keep their own times and are over by 1.6.
  const end = 5.5;
  // The zoom runs backwards, from 1.12 to 1, and stops at 1 because a smaller picture would no
  // longer fill the canvas. Badge and '50% OFF' share the position [410, -160] but are separate
  // layers: the star turns while the words stay upright. They also pop one after the other, at 0.6
  // and 0.8. Whoever moves one has to move the other, and the same holds for the band and its
  // words at y 170.
  return {
    duration: end,
    layers: [
      video(
        'bg',
        'beach-sunset',
        [0, end],
        [zoom(1.12, 1, 0, end), light('sun', { intensity: 0.22, color: '#ffe0b0' }, 0, end)],
      ),
      shape(
        'badge',
        'Badge',
        {
          ...{ type: 'star', width: 320, height: 320, regular: true },
          ...{ sides: 14, starRatio: 0.8, fill: '#ff3b4f' },
        },
        [410, -160],
        0.95,
        [0.6, end],
        [enter('pop', 0.6, 1.1), rotate(-10, 20, 0.6, end)],
      ),
      text(
        'off',
        '50%\nOFF',
        { fontFamily: 'black-han-sans', fontSize: 62, color: '#ffffff', align: 'center' },
        [410, -160],
        [0.8, end],
        [enter('pop', 0.8, 1.2)],
      ),
      text(
        'title',
        'SUMMER\nSALE',
        {
          ...{ fontFamily: 'black-han-sans', fontSize: 150, color: '#ffe14d' },
          ...{ outlineColor: '#13324a', outlineWidth: 8, align: 'left', maxWidth: 0.75 },
        },
        [-219, -90],
        [0.2, end],
        [enter('slide-left', 0.2, 0.7, easeOut)],
      ),
      shape(
        'band',
        'Band',
        { type: 'rectangle', width: 560, height: 76, fill: '#13324a' },
        [-286, 170],
        0.98,
        [0.5, end],
        [enter('slide-left', 0.5, 0.9, easeOut)],
      ),
      text(
        'when',
        'THIS WEEKEND ONLY',
        { fontFamily: 'black-han-sans', fontSize: 38, color: '#ffffff', align: 'left' },
        [-330, 170],
        [0.7, end],
        [enter('slide-left', 0.7, 1.1, easeOut)],
      ),
      text(
        'meta',
        'SS26 · FREE SHIPPING',
        {
          ...{ fontFamily: 'gowun-dodum', fontSize: 22, color: '#ffffff' },
          ...{ background: '#13324a', backgroundOpacity: 0.85 },
        },
        [442, 300],
        [1.1, end],
        [fadeIn(1.1, 1.6)],
      ),
    ],
  };
}

/** Under water a ring and a word bob gently, then grow and fade away. */
export function floatAndFade(): Content {
  // Growing and fading out both finish exactly here, so the ring and the words are gone when the
  // project ends.
  const end = 6;
  // One effect for both the ring and the word, which keeps them growing in step. At 1.65 the ring
  // goes from 520 × 0.72 = 374 to about 618 across, still within the height of 720. It is made
  // inside the function, so that separate projects do not share it.
  const grow = range(3.2, end, { preset: 'zoom', zoomTo: 1.65, curve: 'smooth' });
  // Used by the ring, the word and the line below, which fades without growing. The slow start of
  // the curve keeps them visible while the growth begins.
  const leave = fadeOut(3.2, end, easeIn);
  // The ring and the word pass through three stages without a gap. They fade in, float from the
  // moment that fade is done (0.8 and 1.1), and stop floating at 3.2, when growing and fading out
  // begin. That 3.2 stands in both sways as well as in the two shared effects, and must be changed
  // in all four together. The video and the bubbles have no fade out and stay to the end.
  return {
    duration: end,
    layers: [
      video(
        'bg',
        'reef-fish',
        [0, end],
        [zoom(1, 1.08, 0, end), light('neon', { color: '#35e0ff', intensity: 0.22, shade: 0.2 }, 0, end)],
      ),
      ...specks('bubble', 9, {
        ...{ color: '#b8f3ff', scale: 0.06, intensity: 1, end },
        ...{ spread: [520, 300], strength: 1, speed: 0.5 },
      }),
      shape(
        'ring',
        'Ring',
        {
          ...{ type: 'ellipse', width: 520, height: 520, regular: true, fill: '#ffffff', fillOpacity: 0.1 },
          ...{ strokeEnabled: true, stroke: '#ffffff', strokeOpacity: 0.55, strokeWidth: 3 },
        },
        [0, 0],
        0.72,
        [0.2, end],
        [fadeIn(0.2, 0.8), sway('float', 0.9, 0.8, 0.8, 3.2), grow, leave],
      ),
      text(
        'word',
        'DRIFT',
        { fontFamily: 'black-han-sans', fontSize: 96, color: '#ffffff', align: 'center' },
        [0, -6],
        [0.5, end],
        [fadeIn(0.5, 1.1), sway('float', 0.8, 0.8, 1.1, 3.2), grow, leave],
        softShadow(0.45, 20, 0),
      ),
      text(
        'sub',
        'let the current carry you',
        { fontFamily: 'gowun-dodum', fontSize: 30, color: '#d6f7ff', align: 'center' },
        [0, 78],
        [1.2, end],
        [fadeIn(1.2, 1.8), leave],
      ),
    ],
  };
}

/** A news flash: red and blue light in turn, a shaking picture, a live tag and a caption band. */
export function breakingLive(): Content {
  // The picture's shaking and the police light last until this end, whereas the title shakes only
  // from 0.2 to 1.2 and then stands still to be read.
  const end = 5.5;
  // The zoom begins at 1.02 and not at 1, which leaves a small margin around the picture for the
  // shaking. The live tag and its text have the same position, timing and pop, so they appear as
  // one piece. The caption bar is 1280 wide at size 1.01, about 1293, so it reaches past both
  // sides of the frame. It starts at 0.4, before the headline at 0.6, and comes earlier in the
  // list so that the headline lies on top.
  return {
    duration: end,
    layers: [
      video(
        'bg',
        'city-night',
        [0, end],
        [
          zoom(1.02, 1.12, 0, end),
          sway('shake', 0.35, 1.2, 0, end),
          light('police', { intensity: 0.45, rim: 1.6, rimWidth: 9 }, 0, end),
        ],
      ),
      glow('red', '#ff1f3d', [-620, -100], 2.8, 0.55, end),
      glow('blue', '#2a5bff', [620, -100], 2.8, 0.55, end),
      shape(
        'live-tag',
        'Live tag',
        { type: 'rectangle', width: 170, height: 60, fill: '#ffffff', outerRadius: 12, innerRadius: 12 },
        [-475, -300],
        1,
        [0, end],
        [enter('pop', 0, 0.4)],
      ),
      text(
        'live',
        '● LIVE',
        { fontFamily: 'black-han-sans', fontSize: 34, color: '#d0182c' },
        [-475, -300],
        [0, end],
        [enter('pop', 0, 0.4)],
      ),
      shape(
        'bar',
        'Lower third',
        { type: 'rectangle', width: 1280, height: 96, fill: '#d0182c' },
        [0, 290],
        1.01,
        [0.4, end],
        [enter('slide-left', 0.4, 0.8, easeOut)],
      ),
      text(
        'headline',
        'CITY NEVER SLEEPS',
        { fontFamily: 'black-han-sans', fontSize: 52, color: '#ffffff', align: 'left', maxWidth: 0.9 },
        [-296, 290],
        [0.6, end],
        [enter('slide-left', 0.6, 1, easeOut)],
      ),
      text(
        'title',
        'BREAKING',
        { fontFamily: 'black-han-sans', fontSize: 120, color: '#ffffff', maxWidth: 0.9 },
        [0, -120],
        [0.2, end],
        [sway('shake', 0.5, 1.4, 0.2, 1.2)],
        softShadow(0.5, 18, 2),
      ),
      text(
        'meta',
        '23:40 · DOWNTOWN',
        { fontFamily: 'gowun-dodum', fontSize: 22, color: '#ffd7dd' },
        [456, -292],
        [0.7, end],
        [fadeIn(0.7, 1.2)],
        softShadow(0.6, 8, 2),
      ),
    ],
  };
}
