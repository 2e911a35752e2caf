/** Projects that the guides show, the site publishes and links open. */
import { ORIGIN } from '../../base/origin.ts';

/**
 * Ends with a slash, and `link` puts `#json=` right behind it. The project travels in the
 * fragment, which browsers don't send to the server.
 */
export const EDIT = `${ORIGIN}/edit/`;
/**
 * Reaches the guides' texts as the fact `DOWNLOAD`; `link` doesn't use it.
 */
export const DOWNLOAD = `${ORIGIN}/download/`;

/** An address that opens a project in the editor, in the form that agents can write without packing it. */
export const link = (project: object) => `${EDIT}#json=${encodeURIComponent(JSON.stringify(project))}`;

/**
 * Each key becomes a file name, `examples/<key>.json`, and the order here is the order of
 * publishing. The guides pick `shake-and-vanish-ending` and `fade-float-zoom-out` by key, so
 * renaming one means changing them too; `satisfies` keeps the exact keys in the type, so that a
 * wrong one fails to compile. Effect times are seconds on the project's timeline, not from the
 * clip's start: `thanks` begins at 0.8, and its entrance runs from 0.8 to 1.4. Effects may
 * overlap, as zoom and exit do from 3 to 5.
 */
export const examples = {
  'shake-and-vanish-ending': {
    name: 'Ending',
    width: 1280,
    height: 720,
    fps: 30,
    duration: 4,
    layers: [
      {
        id: 'logo',
        src: 'A.png',
        placement: { x: 0, y: -40, scale: 0.7 },
        timing: { start: 0, end: 4 },
        effects: [
          { start: 0, end: 0.6, effect: { preset: 'enter', transitionMotion: 'pop', curve: 'easeOut' } },
          { start: 0.6, end: 3, effect: { preset: 'shake', strength: 1.2, speed: 1 } },
          { start: 3, end: 4, effect: { preset: 'exit', transitionMotion: 'fade', curve: 'easeIn' } },
        ],
      },
      {
        id: 'thanks',
        text: {
          content: 'Thanks for watching',
          fontFamily: 'black-han-sans',
          fontSize: 64,
          color: '#ffffff',
          outlineColor: '#000000',
          outlineWidth: 4,
        },
        placement: { x: 0, y: 250 },
        timing: { start: 0.8, end: 4 },
        effects: [
          { start: 0.8, end: 1.4, effect: { preset: 'enter', transitionMotion: 'slide' } },
          { start: 3, end: 4, effect: { preset: 'exit', transitionMotion: 'fade' } },
        ],
      },
    ],
  },
  'fade-float-zoom-out': {
    name: 'Fade, float, zoom out',
    duration: 5,
    layers: [
      {
        id: 'image',
        src: 'image.png',
        timing: { start: 0, end: 5 },
        effects: [
          { start: 0, end: 1, effect: { preset: 'enter', transitionMotion: 'fade' } },
          { start: 1, end: 3, effect: { preset: 'float', strength: 1, speed: 1 } },
          { start: 3, end: 5, effect: { preset: 'zoom', zoomTo: 1.6, curve: 'smooth' } },
          { start: 3, end: 5, effect: { preset: 'exit', transitionMotion: 'fade' } },
        ],
      },
    ],
  },
  'zoom-and-pan': {
    name: 'Slow zoom',
    duration: 5,
    layers: [
      {
        id: 'photo',
        src: 'photo.jpg',
        timing: { start: 0, end: 5 },
        effects: [
          {
            start: 0,
            end: 5,
            effect: { preset: 'zoom', zoomFrom: 1, zoomTo: 1.3, zoomAnchor: 'center', curve: 'smooth' },
          },
          {
            start: 0,
            end: 5,
            effect: { preset: 'move', moveAngle: 0, moveDistance: 80, curve: 'smooth' },
          },
        ],
      },
    ],
  },
} satisfies Record<string, unknown>;
