/** Templates that begin with photos. Each function gives a project's content without its name. */
import {
  ASSETS,
  BLANK,
  enter,
  fadeIn,
  fadeOut,
  glow,
  LANDSCAPE,
  light,
  move,
  PORTRAIT,
  photo,
  range,
  rotate,
  shape,
  softShadow,
  specks,
  sway,
  type TemplateClip,
  type TemplateProject,
  text,
  zoom,
} from './clips.ts';

/**
 * The functions below return this, so a result is no complete TemplateProject until a name is
 * joined to it.
 */
type Content = Omit<TemplateProject, 'name'>;
/**
 * Goes in as the last argument of enter, which spreads it after its own values. The const
 * assertion keeps the type at the literal 'easeOut'; otherwise it would widen to string.
 */
const easeOut = { curve: 'easeOut' } as const;
/**
 * For a clip that leaves: the cat in the ending fades slowly at first, then faster.
 */
const easeIn = { curve: 'easeIn' } as const;

/** A dawn over dunes; a hidden sun throws its beams over the photo. */
export function firstLight(): Content {
  // Both the duration and the end of each clip come from this number, while the fades have fixed
  // seconds. The last fade is over at 2.5, so a shorter end must stay beyond that.
  const end = 7;
  // The photo's zoom and move share one span and one curve, so they advance in step. At zoom 1 the
  // photo overhangs the canvas by only 6.4 pixels a side; growing around the middle to 1.08 makes
  // that about 58, more than the 46 of the move. The sun lies at y −430, past the canvas edge at
  // −360, and its move at angle 0 goes sideways only, so it stays out there.
  return {
    duration: end,
    layers: [
      photo('bg', 'desert-dunes', [0, end], [zoom(1, 1.08, 0, end), move(0, 46, 0, end)]),
      glow('haze', '#ff9b5c', [-320, 150], 3.1, 0.32, end),
      {
        id: 'sun',
        name: 'Sun',
        lamp: {
          ...{ kind: 'rays', color: '#ffd9a0', intensity: 1.4 },
          ...{ rays: 14, rayLength: 0.9, rayWidth: 0.3, spin: 6, beams: 1.1, beamLength: 0.9, show: false },
        },
        placement: { x: -430, y: -430, scale: 0.9 },
        timing: { start: 0, end },
        effects: [move(0, 170, 0, end)],
      },
      text(
        'title',
        'FIRST LIGHT',
        { fontFamily: 'nanum-myeongjo', bold: true, fontSize: 118, color: '#fff5e6', maxWidth: 0.86 },
        [-80, 110],
        [0.5, end],
        [fadeIn(0.5, 1.5)],
        softShadow(0.55, 22, 2),
      ),
      text(
        'sub',
        'a quiet beginning',
        { fontFamily: 'gowun-dodum', fontSize: 36, color: '#f2dcc2' },
        [-80, 220],
        [1.3, end],
        [fadeIn(1.3, 2.1)],
        softShadow(0.6, 12, 1),
      ),
      text(
        'meta',
        'SAHARA · 06:12',
        { fontFamily: 'gowun-dodum', fontSize: 22, color: '#e8c9a8' },
        [-367, 306],
        [1.8, end],
        [fadeIn(1.8, 2.5)],
        softShadow(0.5, 8, 2),
      ),
      shape(
        'rule',
        'Rule',
        { type: 'rectangle', width: 360, height: 2, fill: '#f2dcc2' },
        [-80, 172],
        0.9,
        [1.1, end],
        [fadeIn(1.1, 1.8)],
      ),
    ],
  };
}

/** A neon street for vertical videos: a hook on top and a caption that comes word by word. */
export function nightMarket(): Content {
  // Spots on this canvas run from −360 to 360 across and from −640 to 640 down, the reverse of the
  // landscape templates, so positions can't be carried over from those.
  const end = 7;
  // The frame must be given PORTRAIT, because its scale is worked out from the canvas: 0.8 ×
  // min(720 / 660, 1280 / 1200) ≈ 0.853, and 0.96 / 0.853 = 1.125. With the default landscape
  // canvas it would be 0.96 / 0.48 = 2, far too large. The photo gets 1.2625 with either canvas,
  // since its shape is taken to be the canvas's own.
  return {
    ...PORTRAIT,
    duration: end,
    layers: [
      photo(
        'bg',
        'night-market',
        [0, end],
        [
          zoom(1, 1.16, 0, end),
          move(90, 42, 0, end),
          light('flicker', { color: '#ff3d9a', intensity: 0.3, rim: 1.4, rimWidth: 8 }, 0, end),
        ],
        PORTRAIT,
      ),
      glow('neon-pink', '#ff2f8f', [-300, -470], 2.8, 0.4, end),
      glow('neon-cyan', '#22d3ff', [300, 470], 2.8, 0.35, end),
      shape(
        'frame',
        'Neon frame',
        {
          ...{ type: 'rectangle', width: 660, height: 1200, fillEnabled: false },
          ...{ strokeEnabled: true, stroke: '#22d3ff', strokeOpacity: 0.5, strokeWidth: 3 },
          ...{ outerRadius: 26, innerRadius: 22 },
        },
        [0, 0],
        0.96,
        [0.2, end],
        [fadeIn(0.2, 0.8)],
        PORTRAIT,
      ),
      text(
        'hook',
        'AFTER\nDARK',
        {
          ...{
            fontFamily: 'black-han-sans',
            fontSize: 72,
            color: '#ffffff',
            align: 'center',
            maxWidth: 0.78,
          },
          ...{ background: '#ff2f8f', backgroundOpacity: 0.92 },
        },
        [0, -410],
        [0.2, end],
        [enter('pop', 0.2, 0.65, easeOut)],
      ),
      text(
        'caption',
        'FOLLOW THE LIGHTS\nFIND THE GOOD STUFF',
        {
          ...{ fontFamily: 'noto-sans-kr', bold: true, fontSize: 46, color: '#ffffff' },
          ...{ outlineColor: '#000000', outlineWidth: 4, align: 'center', maxWidth: 0.9, reveal: 'words' },
        },
        [0, 404],
        [1.1, end],
        [fadeIn(1.1, 1.6)],
      ),
      text(
        'meta',
        'NIGHT MARKET · 23:48',
        { fontFamily: 'gowun-dodum', fontSize: 24, color: '#d8f6ff' },
        [0, -534],
        [0.7, end],
        [fadeIn(0.7, 1.2)],
        softShadow(0.6, 8, 2),
      ),
    ],
  };
}

/** Concrete curves at night; a wire circle turns and changes its colour. */
export function formAndSpace(): Content {
  // The ring's rotation and colour change span the whole clip, so a new length also changes how
  // fast they run. The texts and the rule have all arrived by 2.1.
  const end = 5.5;
  // The ring is drawn 880 × 0.94 ≈ 827 pixels wide and high, more than the canvas height of 720,
  // so its top and bottom are cut off. It turns with a linear curve because the default, smooth,
  // would speed up and slow down. The rule is 300 × 0.8 = 240 pixels wide around −440, which puts
  // its left edge at −560, 80 pixels inside the canvas.
  return {
    duration: end,
    layers: [
      photo('bg', 'concrete-curve', [0, end], [zoom(1.03, 1.15, 0, end)]),
      shape(
        'ring',
        'Ring',
        {
          ...{ type: 'ellipse', width: 880, height: 880, regular: true, fillEnabled: false },
          ...{ strokeEnabled: true, stroke: '#ffffff', strokeOpacity: 0.55, strokeWidth: 2 },
        },
        [30, 20],
        0.94,
        [0, end],
        [
          rotate(0, 40, 0, end, 'linear'),
          range(0, end, {
            ...{ preset: 'shapeStyle', shapeStrokeFrom: '#ffffff', shapeStrokeTo: '#35bbb0' },
            curve: 'smooth',
          }),
        ],
      ),
      shape(
        'dot',
        'Dot',
        { type: 'ellipse', width: 240, height: 240, regular: true, fill: '#ff6b3d' },
        [360, -230],
        0.7,
        [0.5, end],
        [enter('pop', 0.5, 1), sway('float', 0.8, 0.7, 0.5, end)],
      ),
      text(
        'title',
        'FORM\n& SPACE',
        { fontFamily: 'black-han-sans', fontSize: 100, color: '#ffffff', align: 'left', maxWidth: 0.72 },
        [-342, -150],
        [0.3, end],
        [enter('slide-left', 0.3, 0.75, easeOut)],
      ),
      text(
        'sub',
        'structure is a kind of silence',
        { fontFamily: 'gowun-dodum', fontSize: 30, color: '#b7e7e0', align: 'left', maxWidth: 0.7 },
        [-381, 18],
        [1, end],
        [fadeIn(1, 1.6)],
        softShadow(0.5, 10, 2),
      ),
      shape(
        'rule',
        'Rule',
        { type: 'rectangle', width: 300, height: 2, fill: '#35bbb0' },
        [-440, 72],
        0.8,
        [1.2, end],
        [fadeIn(1.2, 1.8)],
      ),
      text(
        'meta',
        'CONCRETE · 02:10',
        { fontFamily: 'gowun-dodum', fontSize: 22, color: '#9fc8c1' },
        [-466, 306],
        [1.5, end],
        [fadeIn(1.5, 2.1)],
        softShadow(0.5, 8, 2),
      ),
    ],
  };
}

/** Darkens the whole picture, so that type can be read on it. */
function shade(fill: string, fillOpacity: number, end: number, shown: number): TemplateClip {
  // Taking the canvas size as the shape's own gives the shade the proportions of the picture;
  // shape also needs a width and a height to work out the scale.
  const style = { type: 'rectangle', ...LANDSCAPE, fill, fillOpacity } as const;
  // A size of 1.01 becomes a scale of 1.01 / 0.8 = 1.2625, the same as the photo's, so both
  // overhang the canvas alike. The shade is there from 0 and reaches its full opacity at the
  // second given as shown.
  return shape('shade', 'Shade', style, [0, 0], 1.01, [0, end], [fadeIn(0, shown)]);
}

/** A dimmed coffee table and a quiet line of type. */
export function slowMorning(): Content {
  // The last fade, that of the author line, is over at 2.6; a shorter end must leave room for it.
  const end = 6.5;
  // The shade is listed after the photo and before the type, so it dims the one and not the other.
  // The rule is 300 × 0.85 = 255 pixels wide around −433, so its left edge lies at about −560. A
  // change of its width or size needs a new x to keep that edge.
  return {
    duration: end,
    layers: [
      photo(
        'bg',
        'coffee-table',
        [0, end],
        [
          zoom(1, 1.1, 0, end),
          light('sun', { intensity: 0.28, color: '#ffb273', angle: 35, blend: 'soft' }, 0, end),
        ],
      ),
      shade('#1b120a', 0.5, end, 0.8),
      text(
        'label',
        'MORNING NOTES',
        { fontFamily: 'gowun-dodum', bold: true, fontSize: 26, color: '#ffcf8a' },
        [-456, -300],
        [0.4, end],
        [fadeIn(0.4, 1)],
      ),
      text(
        'quote',
        'SLOW DOWN.\nTHE DAY CAN WAIT',
        {
          ...{ fontFamily: 'nanum-myeongjo', bold: true, fontSize: 60, color: '#ffffff' },
          ...{ align: 'left', maxWidth: 0.55 },
        },
        [-256, -30],
        [0.8, end],
        [fadeIn(0.8, 1.6)],
        softShadow(0.45, 18, 2),
      ),
      shape(
        'rule',
        'Rule',
        { type: 'rectangle', width: 300, height: 2, fill: '#ffcf8a' },
        [-433, 96],
        0.85,
        [1.2, end],
        [fadeIn(1.2, 1.8)],
      ),
      text(
        'author',
        '— A NOTE TO SELF',
        { fontFamily: 'gowun-dodum', bold: true, fontSize: 28, color: '#ffcf8a', align: 'left' },
        [-436, 140],
        [1.8, end],
        [fadeIn(1.8, 2.6)],
      ),
    ],
  };
}

/** Three photos in one group, over which a slow camera moves while the names of the places take turns. */
export function lakeTrailPeak(): Content {
  // Ends the last photo, the camera, the last day label and the outro. The changes between photos
  // have fixed seconds of their own and don't move with it.
  const end = 7.5;
  // Returns a copy of the clip with the group's id, which must equal the id of the camera layer
  // below. Title, labels and outro don't go through here, so the camera's zoom leaves them alone.
  const inGroup = (clip: TemplateClip): TemplateClip => ({ ...clip, groupId: 'camera' });
  // The x differs from label to label because a spot is the middle of a text: for a left edge at
  // −560, −485 means a half width of 75. New wording needs a new x. A label must last longer than
  // the 0.45 seconds of its slide, and the three times don't overlap.
  const day = (id: string, content: string, x: number, start: number, last: number) =>
    text(
      id,
      content,
      {
        ...{ fontFamily: 'gowun-dodum', bold: true, fontSize: 30, color: '#ffffff', align: 'left' },
        ...{ background: '#000000', backgroundOpacity: 0.45 },
      },
      [x, 294],
      [start, last],
      [enter('slide-left', start, start + 0.45, easeOut)],
    );
  // Neighbouring photos overlap by half a second: the trail fades in from 2.4 to 2.9, and the lake
  // ends at 2.9, so the lake is still there until the trail covers it. The same holds for 4.8 to
  // 5.3. Whoever moves one of these seconds must move its partner and the effect ranges too. The
  // tracks of the photos bear the same group id as their clips. The camera draws nothing itself;
  // it spans the whole time and zooms around the centre.
  return {
    duration: end,
    tracks: [
      ...['lake', 'trail', 'peak'].map((id) => ({ id, groupId: 'camera' })),
      ...['camera', 'title', 'days', 'outro'].map((id) => ({ id })),
    ],
    layers: [
      inGroup(photo('lake', 'mountain-lake', [0, 2.9], [zoom(1, 1.08, 0, 2.9)])),
      inGroup(photo('trail', 'misty-road', [2.4, 5.3], [fadeIn(2.4, 2.9), move(180, 60, 2.4, 5.3)])),
      inGroup(photo('peak', 'bay-beach', [4.8, end], [fadeIn(4.8, 5.3), zoom(1.08, 1, 4.8, end)])),
      {
        id: 'camera',
        name: 'Camera',
        group: true,
        groupOrigin: 0,
        src: BLANK,
        dimensions: { ...LANDSCAPE },
        placement: { x: 0, y: 0, scale: 1 },
        timing: { start: 0, end },
        effects: [zoom(1, 1.16, 0, end, { zoomAnchor: 'center' })],
      },
      text(
        'title',
        'LAKE / TRAIL / PEAK',
        { fontFamily: 'black-han-sans', fontSize: 86, color: '#ffffff', maxWidth: 0.9 },
        [0, -2],
        [0.2, 2.5],
        [enter('pop', 0.2, 0.7, easeOut), fadeOut(2, 2.5)],
        softShadow(0.5, 18, 2),
      ),
      day('d1', '01 · LAKE', -485, 0.7, 2.9),
      day('d2', '02 · TRAIL', -479, 3, 5.2),
      day('d3', '03 · PEAK', -483, 5.4, end),
      text(
        'outro',
        'see you out there',
        { fontFamily: 'nanum-myeongjo', bold: true, fontSize: 62, color: '#ffffff', maxWidth: 0.9 },
        [0, -260],
        [5.9, end],
        [fadeIn(5.9, 6.8)],
      ),
    ],
  };
}

/** A forest with warm shafts of light from a hidden sun. */
export function forestShafts(): Content {
  // Title, subtitle and the small line start at 0.8, 1.5 and 1.9, and the last fade is over at
  // 2.5.
  const end = 6;
  // Light comes from two places: the light effect on the photo, which takes the 'sun' look and
  // replaces just the four values given, and the lamp at y −430, 70 pixels past the edge. The lamp
  // moves 90 pixels sideways, so it never comes into the picture.
  return {
    duration: end,
    layers: [
      photo(
        'bg',
        'forest-rays',
        [0, end],
        [
          zoom(1, 1.12, 0, end),
          light('sun', { intensity: 0.2, color: '#ffd2a1', angle: 155, spread: 0.5 }, 0, end),
        ],
      ),
      glow('warm', '#ffb066', [-260, -200], 2.5, 0.2, end),
      {
        id: 'sun',
        name: 'Sun',
        lamp: {
          ...{ kind: 'rays', color: '#ffe0b0', intensity: 1.2 },
          ...{ rays: 10, rayLength: 0.95, rayWidth: 0.3, spin: 3, beams: 1.1, beamLength: 0.9, show: false },
        },
        placement: { x: -250, y: -430, scale: 0.85 },
        timing: { start: 0, end },
        effects: [move(0, 90, 0, end)],
      },
      text(
        'title',
        'INTO THE WOODS',
        { fontFamily: 'nanum-myeongjo', bold: true, fontSize: 94, color: '#ffffff', maxWidth: 0.9 },
        [0, 176],
        [0.8, end],
        [fadeIn(0.8, 1.7)],
        softShadow(0.4, 22, 0),
      ),
      text(
        'sub',
        'a quiet walk in the morning mist',
        {
          ...{ fontFamily: 'gowun-dodum', fontSize: 30, color: '#f1e5d5' },
          ...{ background: '#000000', backgroundOpacity: 0.32 },
        },
        [0, 252],
        [1.5, end],
        [fadeIn(1.5, 2.3)],
        softShadow(0.55, 14, 0),
      ),
      text(
        'meta',
        '06:40 · −2°C',
        {
          ...{ fontFamily: 'gowun-dodum', fontSize: 22, color: '#d9cbb8' },
          ...{ background: '#000000', backgroundOpacity: 0.3 },
        },
        [-491, 300],
        [1.9, end],
        [fadeIn(1.9, 2.5)],
        softShadow(0.5, 8, 1),
      ),
    ],
  };
}

/** Rain on glass, dimmed and cooled. */
export function rainWindow(): Content {
  // Also handed to the drops, whose own default end is 6; without it they would vanish half a
  // second before the rest.
  const end = 6.5;
  // The shade follows the photo and the warm glow in the list, so it dims both, while texts and
  // drops come after it. The five drops start 0.04 seconds apart, from 0.15 to 0.31. Even the
  // largest reaches only 0.035 × 1.172 ≈ 0.041, so the lower bound of 0.05 sets the scale of them
  // all.
  return {
    duration: end,
    layers: [
      photo(
        'bg',
        'rain-window',
        [0, end],
        [zoom(1, 1.09, 0, end), light('neon', { color: '#6ab8ff', intensity: 0.24, shade: 0.3 }, 0, end)],
      ),
      glow('warm', '#ffb266', [480, 180], 2.2, 0.25, end),
      shade('#08111f', 0.58, end, 0.9),
      text(
        'label',
        'WINDOW · 14:20',
        {
          ...{ fontFamily: 'gowun-dodum', fontSize: 24, color: '#e6f4ff' },
          ...{ background: '#000000', backgroundOpacity: 0.3 },
        },
        [-462, -292],
        [0.4, end],
        [fadeIn(0.4, 1)],
        softShadow(0.5, 8, 1),
      ),
      text(
        'quote',
        'LET IT RAIN',
        {
          ...{ fontFamily: 'nanum-myeongjo', bold: true, fontSize: 96, color: '#ffffff' },
          ...{ align: 'left', maxWidth: 0.82 },
        },
        [-275, -70],
        [0.6, end],
        [fadeIn(0.6, 1.5)],
        softShadow(0.68, 18, 2),
      ),
      text(
        'sub',
        'some days are for staying in',
        {
          ...{ fontFamily: 'gowun-dodum', fontSize: 34, color: '#e6f4ff', align: 'left', maxWidth: 0.82 },
          ...{ background: '#000000', backgroundOpacity: 0.32 },
        },
        [-348, 24],
        [1.4, end],
        [fadeIn(1.4, 2.2)],
        softShadow(0.55, 12, 1),
      ),
      ...specks('drop', 5, {
        ...{ color: '#cfeaff', scale: 0.035, intensity: 0.9, end },
        ...{ spread: [520, 270], strength: 0.4, speed: 0.5 },
      }),
    ],
  };
}

/** An end screen: the cat pops up over stars and shakes, then all fades. */
export function ending(): Content {
  // The fades out run from 3 to this second, so it must stay above 3, and a later end makes them
  // slower.
  const end = 4.5;
  // The cat's effects follow on one another without a gap: pop until 0.6, shake until 3, then the
  // fade. The thanks, the button and its label fade over the same span, while the photo and the
  // halo have no fade of their own. Button and label are two clips on one spot, so they must be
  // moved together; the label starts 0.1 seconds later, and both have popped up by 1.8. The radius
  // of 32 is half the button's height of 64, which makes its ends round.
  return {
    duration: end,
    layers: [
      photo('bg', 'desert-stars', [0, end], [zoom(1, 1.08, 0, end)]),
      glow('halo', '#b78bff', [0, -70], 2.6, 0.3, end),
      {
        id: 'cat',
        src: `${ASSETS}cat.png`,
        placement: { x: 0, y: -80, scale: 0.56 },
        shadow: softShadow(0.38, 30, 18),
        timing: { start: 0, end },
        effects: [enter('pop', 0, 0.6, easeOut), sway('shake', 1.1, 1, 0.6, 3), fadeOut(3, end, easeIn)],
      },
      text(
        'thanks',
        'THANKS FOR WATCHING',
        { fontFamily: 'black-han-sans', fontSize: 62, color: '#ffffff', maxWidth: 0.9 },
        [0, 180],
        [0.8, end],
        [enter('slide', 0.8, 1.4), fadeOut(3, end)],
        softShadow(0.5, 14, 2),
      ),
      shape(
        'button',
        'Subscribe button',
        { type: 'rectangle', width: 220, height: 64, fill: '#ff3b4f', outerRadius: 32, innerRadius: 32 },
        [0, 280],
        0.95,
        [1.3, end],
        [enter('pop', 1.3, 1.8), fadeOut(3, end)],
      ),
      text(
        'subscribe',
        'SUBSCRIBE',
        { fontFamily: 'black-han-sans', fontSize: 30, color: '#ffffff' },
        [0, 280],
        [1.4, end],
        [enter('pop', 1.4, 1.8), fadeOut(3, end)],
      ),
    ],
  };
}
