/** Whatever is selected, the stage shows clips as the film does. */
import { beforeAll, expect, test } from 'vitest';
import { cachedContour } from '#core/clips/alpha-geometry.ts';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { registerMedia } from '#core/media/media-store.ts';
import type { Effect } from '#core/records/effects.ts';
import type { Layer } from '#core/records/project.ts';
import { CANVAS, exportedPixels, painted } from '../editors/testing.ts';
import { giveFile } from '../media/kept-files.ts';
import { type Panels, panels } from '../session/panels.ts';
import { draw, rebuild } from '../session/refresh.ts';
import { session } from '../session/session.ts';
import { clip, openProject } from '../session/testing.ts';
import { differentPixels, putStageIntoPage, shownPixels } from './testing.ts';

const SIZE = { width: 400, height: 300 };
const FRAME = 30;
let installed: Panels;
let made = 0;

// The panels are copied once the stage is in the page, and every project below is opened with that
// copy.
beforeAll(() => {
  putStageIntoPage();
  installed = { ...panels };
});

/** A picture that the page has never seen, with a small part of it visible. */
const cutOut = (color: string) =>
  painted(SIZE, (context) => {
    // The two rectangles overlap and together reach from 20 to 150 across and from 20 to 160 down.
    // Their middle is at 85, 90, far from the picture's own at 200, 150, so a turn about the wrong
    // middle shows in the pixels.
    context.fillStyle = color;
    context.fillRect(20, 20, 80, 60);
    context.fillRect(90, 70, 60, 90);
  });

const look = { dimensions: SIZE, placement: { x: 0, y: 0, scale: 1 } };
/**
 * What a case passes in goes over the preset's defaults, and the effect lasts as long as the
 * clips, from 0 to 4.
 */
const withEffect = (effect: Partial<Effect> & Pick<Effect, 'preset'>): Partial<Layer> => ({
  effects: [
    { id: 'e', start: 0, end: 4, enabled: true, effect: { ...presetEffect(effect.preset), ...effect } },
  ],
});
const pull = { id: 'p', u: 0.15, v: 0.15, dx: 0.3, dy: 0.2, locked: false };

// Each case is a function of the picture's address, because the same clips are built twice, from
// two pictures.
test.each<[string, (src: string) => Layer[]]>([
  [
    'turns about its visible part',
    (src) => [
      clip('a', 0, 4, {
        ...{ src, ...look, alphaSelection: { mode: 'image', threshold: 8, padding: 0 } },
        ...withEffect({ preset: 'rotate', rotateFrom: 90, rotateTo: 90 }),
      }),
    ],
  ],
  [
    'is bent by pins',
    (src) => [
      clip('a', 0, 4, { src, ...look, ...withEffect({ preset: 'pin', pinMode: 'hold', pins: [pull] }) }),
    ],
  ],
  [
    'takes over the outline of a picture',
    (src) => [
      clip('a', 0, 4, { src, ...look }),
      clip('b', 0, 4, {
        ...{ src, ...look, followContour: { sourceId: 'a', threshold: 8, tolerance: 1 } },
        shape: normalizeShape({
          type: 'path',
          ...SIZE,
          fill: '#00ff00',
          paths: [
            [
              [0, 0],
              [9, 0],
              [9, 9],
              [0, 9],
            ],
          ],
        }),
      }),
    ],
  ],
])('a clip that %s does so on the stage while another one is selected', async (_, make) => {
  // Gives every case colours that no earlier one used, so an outline worked out before can't help:
  // the first case has 255 1 0 for the film and 255 1 1 for the stage.
  made += 1;
  const layers = (picture: string) => [clip('other', 0, 4, { visible: false }), ...make(picture)];
  // The film has a picture of its own, of nearly the same colour: its outline tells the stage nothing.
  openProject(layers(cutOut(`rgb(255 ${made} 0)`)), CANVAS, installed);
  const film = await exportedPixels(FRAME);
  openProject(layers(cutOut(`rgb(255 ${made} 1)`)), CANVAS, installed);
  // The selected clip is invisible, so it adds nothing to the picture. The clip under test is left
  // unselected.
  Object.assign(session, { selectedId: 'other', frame: FRAME });
  draw();
  await expect.poll(() => differentPixels(shownPixels(), film)).toBe(0);
});

test('a shape takes over the outline of a lost picture once that is found', async () => {
  const blobOf = async (address: string) => (await fetch(address)).blob();
  // Filled to its edges, so its outline is the whole rectangle and can't be taken for that of the
  // cut-out.
  const standIn = painted(SIZE, (context) => context.fillRect(0, 0, SIZE.width, SIZE.height));
  const lost = registerMedia(await blobOf(standIn));
  const shape = normalizeShape({ type: 'path', ...SIZE, fill: '#00ff00', paths: [[[0, 0], [9, 0], [9, 9]]] }); // biome-ignore format: one line
  const layers = (src: string) => [
    clip('a', 0, 4, { src, ...look }),
    clip('b', 0, 4, { src, ...look, shape, followContour: { sourceId: 'a', threshold: 8, tolerance: 1 } }),
  ];
  const found = cutOut('rgb(0 0 255)');
  openProject(layers(found), CANVAS, installed);
  const film = await exportedPixels(FRAME);
  openProject(layers(lost), CANVAS, installed);
  session.frame = FRAME;
  draw();
  await expect.poll(() => cachedContour(lost, 8, 1)).toBeDefined();
  // The address stays the same while the picture behind it changes, so the outline kept for it has
  // to give way to a new one.
  giveFile(lost, await blobOf(found));
  rebuild();
  draw();
  // Polls, because the new outline need not be ready at the first draw. Not one pixel may differ
  // in the end.
  await expect.poll(() => differentPixels(shownPixels(), film)).toBe(0);
});
