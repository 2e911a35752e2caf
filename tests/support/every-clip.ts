/**
 * One project with a clip of every kind, for whatever keeps, moves or sends a whole project: what a single kind loses on
 * the way shows here.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { packFolder } from '#desktop/service/packages/packing.ts';
import { type createWorkshop, picture } from '#desktop/service/testing/served-project.ts';
import { filmFolder, testPicture, testTone } from './films.ts';

const FONT = '@fontsource/noto-sans-kr/files/noto-sans-kr-latin-400-normal.woff2';
const SECONDS = 2;

const imageFill = (src: string) => ({ fills: [{ id: 'fill', type: 'image', src }] });

/** As a program would write it: sizes, lengths, placeholders and the sound of the film are left to the editor. */
function document() {
  const timing = { start: 0, end: SECONDS };
  const named = (id: string, fields: object) => ({ id, name: `The ${id}`, timing, ...fields });
  const letters = { id: 'userfont-letters', name: 'Letters', src: 'fonts/letters.woff2' };
  const sceneFont = { id: 'userfont-scene', name: 'Scene letters', src: 'fonts/letters.woff2' };
  const lone = named('inside', { src: 'media/scene.png', dimensions: { width: 1, height: 1 } });
  const words = named('words', { text: { content: 'Sea' } });
  return {
    ...{ width: 320, height: 180, fps: 30 },
    layers: [
      named('film', { src: 'media/film.mp4' }),
      named('clear', { src: 'media/clear.webm', originalSrc: 'media/clear.mov' }),
      named('sound', { src: 'media/tone.wav' }),
      named('picture', { src: 'media/card.png' }),
      named('gif', { src: 'media/moving.gif' }),
      named('text', { text: { content: 'Sea', fontFamily: letters.id, ...imageFill('media/text.png') } }),
      named('shape', { shape: { type: 'star', paint: imageFill('media/shape.png') } }),
      named('light', { lamp: {} }),
      named('focus', { focus: {} }),
      named('group', { group: true }),
      named('member', { src: 'media/member.png', groupId: 'group' }),
    ],
    fonts: [letters],
    scenes: [{ id: 'opening', name: 'Opening', ...timing }],
    assets: [
      { id: 'asset-unused', name: 'unused.png', src: 'media/unused.png' },
      {
        ...{ id: 'asset-scene', name: 'Saved scene', kind: 'scene', scenePath: 'scene/Saved scene' },
        ...{ src: 'media/cover.png', dimensions: { width: 1, height: 1 } },
        scene: { version: 2, durationInFrames: 60, layers: [lone, words], fonts: [sceneFont] },
      },
    ],
  };
}

/** The files of the project's folder. */
export function everyClip(): Record<string, object | Uint8Array> {
  const films = filmFolder();
  try {
    const pictures = testPicture('10', SECONDS, '64x36');
    films.ffmpeg(...pictures, ...testTone(SECONDS), '-pix_fmt', 'yuv420p', 'film.mp4');
    films.ffmpeg(...pictures, '-vf', 'format=rgba,colorkey=red', '-c:v', 'qtrle', 'clear.mov');
    films.ffmpeg('-i', 'clear.mov', '-c:v', 'libvpx-vp9', '-pix_fmt', 'yuva420p', 'clear.webm');
    films.ffmpeg(...testTone(SECONDS), 'tone.wav');
    films.ffmpeg(...pictures, 'moving.gif');
    // No grid and no half of a size divides it into whole pixels.
    films.ffmpeg(...pictures, '-vf', 'scale=61:37', '-frames:v', '1', 'card.png');
    const made = ['film.mp4', 'clear.mov', 'clear.webm', 'tone.wav', 'moving.gif', 'card.png'];
    const drawn = ['text', 'shape', 'member', 'unused', 'cover', 'scene'];
    return {
      'project.vimbrel': document(),
      ...Object.fromEntries(made.map((name) => [`media/${name}`, films.read(name)])),
      ...Object.fromEntries(drawn.map((name) => [`media/${name}.png`, picture(name)])),
      'fonts/letters.woff2': readFileSync(createRequire(import.meta.url).resolve(FONT)),
    };
  } finally {
    films.dispose();
  }
}

/** The same as a package, whose path it gives. */
export async function everyClipPackage({
  folder,
  write,
}: ReturnType<typeof createWorkshop>): Promise<string> {
  const file = join(folder, 'Every clip.vbrv');
  await packFolder(write(everyClip(), 'every-clip'), file, { contentAddressed: true });
  return file;
}
