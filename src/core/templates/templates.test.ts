/*
 * Each template is built, expanded with made-up media facts and text sizes, normalized, and then
 * compared with what it said before. Further tests pin the names, the independence of repeated
 * calls and a few computed placements. The two registered blobs are shared by the cases, while
 * projects are built anew for each.
 */
import { expect, test } from 'vitest';
import { expandAgentProject } from '../agent/agent-project.ts';
import { normalizeProject } from '../document/project.ts';
import { registerMedia } from '../media/media-store.ts';
import { isTemplate, type TemplateKey, templateProject, templates } from './templates.ts';

const still = registerMedia(new Blob(['png'], { type: 'image/png' }));
const film = registerMedia(new Blob(['mp4'], { type: 'video/mp4' }));
const keys = Object.keys(templates) as TemplateKey[];
const clip = (key: TemplateKey, id: string) => {
  const found = templateProject(key).layers.find((layer) => layer.id === id);
  expect(found).toBeDefined();
  return found!;
};

test.each(keys)('%s opens as a project without a fault', (key) => {
  const project = templateProject(key, 'en');
  const media = new Map(
    project.layers.flatMap(({ src, video }) => {
      const facts = video && { duration: 7, fps: 30, hasAudio: false };
      const dimensions = video ? { width: 960, height: 540 } : { width: 1920, height: 1080 };
      // A layer without a source yields an empty list, which flatMap drops. For a still, facts is
      // undefined and spreading it adds no video key.
      return src
        ? [[src, { src: video ? film : still, dimensions, ...(facts && { video: facts }) }] as const]
        : [];
    }),
  );
  const texts = new Map(
    project.layers
      .filter(({ text }) => text)
      .map(({ id }) => [id!, { src: still, dimensions: { width: 300, height: 80 } }]),
  );
  const opened = normalizeProject(expandAgentProject(project, { media, texts }));
  const isVertical = key === 'shorts-night-market';
  expect(opened).toMatchObject(isVertical ? { width: 720, height: 1280 } : { width: 1280, height: 720 });
  expect(opened.layers).toHaveLength(project.layers.length);
  // Whatever a template says of an effect has a meaning for the editor.
  const said = project.layers.flatMap(({ effects = [] }) => effects.map(({ effect }) => effect));
  const kept = opened.tracks!.flatMap(({ effectTracks = [] }) =>
    effectTracks.flatMap(({ effects }) => effects.map(({ effect }) => effect)),
  );
  // Normalizing may add fields to an effect, so only the fields that the template wrote have to
  // match.
  for (const effect of said) expect(kept).toContainEqual(expect.objectContaining(effect));
});

test('a template is named in the language, and each call gives a record of its own', () => {
  expect(templateProject('first-light').name).toBe('첫 빛');
  expect(templateProject('first-light', 'ja').name).toBe('ファーストライト');
  const project = templateProject('first-light', 'en');
  // Emptying this copy would also empty the next one if calls shared their layers.
  project.layers.length = 0;
  expect(templateProject('first-light', 'en').layers).toHaveLength(7);
  // The name is inherited by plain objects, so an `in` check would wrongly accept it.
  expect(isTemplate('toString')).toBe(false);
});

test('pictures cover their canvas, and shapes get the size that was meant for them', () => {
  for (const key of keys)
    expect(templateProject(key).layers[0]).toMatchObject({ placement: { scale: 1.2625 } });
  expect(clip('first-light', 'rule').placement?.scale).toBe(0.3164);
  expect(clip('shorts-night-market', 'frame').placement?.scale).toBe(1.125);
  // With a spread of 600 by 310, the first of eight specks lands at x 210.
  expect(clip('northern-signals', 'star1')).toMatchObject({
    placement: { x: 210, y: 0, scale: 0.05 },
    timing: { start: 0.15 },
  });
  expect(clip('northern-signals', 'star8').timing?.start).toBe(0.43);
});
