/*
 * Runs the group thumbnailer in a real browser, since it draws on canvases and the results are
 * read back as pixels. Every test starts from the same small project, a group of two coloured
 * clips with a third clip outside it, then edits the records in place and asks again. Two things
 * are compared: the colours in the decoded picture, and the identity of the returned promise,
 * which shows whether the cached drawing was reused. The last test needs no drawing and checks
 * only which frame is chosen.
 */
import { expect, test } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { createGroup } from '#core/edits/groups/group-edit.ts';
import { shiftClip } from '#core/edits/ripple.ts';
import { normalizeShape } from '#core/graphics/shape/shapes.ts';
import { registerMedia } from '#core/media/media-store.ts';
import type { Project } from '#core/records/project.ts';
import { giveFile } from '../../media/kept-files.ts';
import { mediaUrl } from '../../media/media-url.ts';
import { createGroupThumbnailer, groupThumbnailFrame, groupThumbnailProject } from './group-thumbnails.ts';

function picture(color: string, scale = 1): string {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: 16 * scale, height: 9 * scale });
  const context = canvas.getContext('2d')!;
  context.fillStyle = color;
  context.fillRect(0, 0, canvas.width, canvas.height);
  return canvas.toDataURL();
}

/** A red and a blue picture in a group, a green one beside it. */
function grouped(): Project {
  const dimensions = { width: 16, height: 9 };
  const clip = (id: string, color: string, x: number) =>
    testClip(id, {
      src: picture(color),
      dimensions,
      placement: { x, y: 0, scale: 0.5 },
      timing: { start: 2, end: 6 },
    });
  const project = testProject([
    clip('red', '#ff0000', -320),
    clip('blue', '#0000ff', 320),
    clip('green', '#00ff00', 0),
  ]);
  createGroup(project, ['red', 'blue'], { id: 'group' });
  return project;
}

/** The colours left, in the middle and right of a picture. */
async function colors(url: string | null): Promise<{ size: number[]; colors: string[] }> {
  // Each sample becomes four bits, red, green, blue and alpha, set where the channel is above 127.
  // Opaque red reads 1001, opaque blue 0011 and a transparent spot 0000.
  const image = new Image();
  image.src = url!;
  await image.decode();
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: image.width, height: image.height });
  const context = canvas.getContext('2d')!;
  context.drawImage(image, 0, 0);
  const at = (share: number) =>
    Array.from(context.getImageData(Math.round(image.width * share), image.height / 2, 1, 1).data, (value) =>
      value > 127 ? 1 : 0,
    ).join('');
  return { size: [image.width, image.height], colors: [0.25, 0.5, 0.75].map(at) };
}

test('it shows the group alone, and is drawn anew only when that changes', async () => {
  const project = grouped();
  const thumbnails = createGroupThumbnailer();
  const first = thumbnails.get(project, 'group');
  // The middle stays transparent because the green clip lies there but is not in the group.
  expect(await colors(await first)).toEqual({ size: [128, 72], colors: ['1001', '0000', '0011'] });
  project.layers.find(({ id }) => id === 'green')!.placement.x = 100;
  expect(thumbnails.get(project, 'group')).toBe(first);
  // A cut before it moves it, and makes the timeline shorter.
  shiftClip(project, project.layers.find(({ id }) => id === 'group')!, -1.1);
  // At 30 frames a second, 33 frames are the 1.1 seconds of the shift. The length counts in the
  // key only when a clip has no finite end.
  project.durationInFrames -= 33;
  expect(thumbnails.get(project, 'group')).toBe(first);
  project.layers.find(({ id }) => id === 'red')!.visible = false;
  // Not awaited yet: the next request must replace this one in the cache before its turn to draw
  // comes.
  const second = thumbnails.get(project, 'group');
  project.layers.find(({ id }) => id === 'blue')!.visible = false;
  const third = thumbnails.get(project, 'group');
  expect(await second, 'nobody waits for it any more').toBeNull();
  // With both clips hidden there is still a picture, only an empty one; null is for a clip that is
  // no group.
  expect((await colors(await third)).colors).toEqual(['0000', '0000', '0000']);
  expect(await thumbnails.get(project, 'red')).toBeNull();
});

test('it shows photos as they are, also one that was lost and comes back', async () => {
  const project = grouped();
  const photo = async (color: string) => (await fetch(picture(color, 100))).blob();
  const red = project.layers.find(({ id }) => id === 'red')!;
  const src = registerMedia(await photo('#00ff00'));
  Object.assign(red, { src, dimensions: { width: 1600, height: 900 } });
  const thumbnails = createGroupThumbnailer({ mediaUrl });
  expect((await colors(await thumbnails.get(project, 'group'))).colors).toEqual(['0101', '0000', '0011']);
  // The clip's source text stays the same here, so a new picture depends on that source getting a
  // new number in the key.
  giveFile(src, await photo('#ffffff'));
  expect((await colors(await thumbnails.get(project, 'group'))).colors).toEqual(['1111', '0000', '0011']);
});

test('each of a hundred groups has its picture, and keeps it, while the page goes on answering', async () => {
  const project = grouped();
  const ids = Array.from({ length: 100 }, (_, index) => `group-${index}`);
  // These groups are empty, and there are more of them than the usual cache limit of 64. Only
  // entries whose clip has left the project may be dropped.
  for (const id of ids) createGroup(project, [], { id });
  const thumbnails = createGroupThumbnailer();
  const pictures = ids.map((id) => thumbnails.get(project, id));
  await pictures[0];
  let answers = 0;
  // The timer can count only if the page gets turns between drawings.
  const asking = setInterval(() => answers++);
  expect(await Promise.all(pictures)).not.toContain(null);
  clearInterval(asking);
  expect(answers).toBeGreaterThan(0);
  expect(ids.filter((id, index) => thumbnails.get(project, id) !== pictures[index])).toEqual([]);
});

test('a group whose shape is filled with a picture is drawn once', async () => {
  const project = grouped();
  const red = project.layers.find(({ id }) => id === 'red')!;
  const fills = [{ type: 'image', src: picture('#ffffff') }];
  red.shape = normalizeShape({ width: 16, height: 9, paint: { fills } });
  const thumbnails = createGroupThumbnailer();
  const first = thumbnails.get(project, 'group');
  expect(await first).toMatch(/^data:image/);
  // A drawing that fails removes its entry, so the same promise after awaiting also shows that
  // none failed.
  expect(thumbnails.get(project, 'group')).toBe(first);
});

// The frame lies half a second in, or at the middle of a group shorter than a second: (2 + 0.5) *
// 30 = 75 and (2 + 0.2) * 30 = 66.
test.each([
  [2, 6, 75],
  [2, 2.4, 66],
])('the group from %d s to %d s shows frame %d', (start, end, frame) => {
  const project = grouped();
  project.layers.find(({ id }) => id === 'group')!.timing = { start, end };
  expect(groupThumbnailFrame(groupThumbnailProject(project, 'group')!, 'group')).toBe(frame);
});
