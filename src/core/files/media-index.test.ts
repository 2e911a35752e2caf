/*
 * Runs one made-up project through the listing and a smaller one through both index builders. The
 * first test compares the merged, sorted entries, and the second the written JSON with a `stat`
 * that answers, denies or throws. Nothing here touches a disk, since `stat` is a plain function.
 */
import { expect, test } from 'vitest';
import {
  buildMediaIndex,
  buildMediaIndexAsync,
  mediaIndexSources,
  mediaKindOf,
  mediaTypeOf,
} from './media-index.ts';
import type { MediaProject } from './media-items.ts';

/**
 * `a.mp4` is named twice, once as a sound and once with a backslash, so its two items have to end
 * up in one entry. None of the seven bare sources in the spread list may appear in the result, nor
 * may `data:,`.
 */
const project = {
  layers: [
    { src: 'media/B.png', dimensions: { width: 4, height: 3 } },
    { src: 'media/a.mp4#audio', video: { duration: 2, hasAudio: true } },
    { src: 'media\\a.mp4', dimensions: { width: 64, height: 36 }, video: { duration: 9, fps: 25 } },
    { src: 'media/title.png', text: { fills: [{ type: 'image', src: 'media/wood.jpg' }] } },
    ...[
      'data:image/png,x',
      'blob:1',
      'HTTPS://example.org/a.png',
      '/etc/a.png',
      'a/../b.png',
      'media.index.json',
      '',
    ].map((src) => ({ src })),
  ],
  assets: [{ src: 'data:,', scene: { layers: [{ src: 'blobs/inner.ogg' }] } }],
  fonts: [{ src: 'media/brand.woff2' }],
} as unknown as MediaProject;

test('each file is listed once with what the project knows, in reading order', () => {
  // The duration stays 2 because the first item that knows a value wins over the later 9, while
  // size and fps come from the second item. `take #1.avi` is named by the history alone and keeps
  // its `#`.
  expect(
    mediaIndexSources(project, { entries: [{ layers: [{ src: 'media/take #1.avi' }] } as never] }),
  ).toEqual([
    { path: 'blobs/inner.ogg', kind: 'audio', type: 'audio/ogg' },
    {
      path: 'media/a.mp4',
      kind: 'video',
      type: 'video/mp4',
      duration: 2,
      hasAudio: true,
      width: 64,
      height: 36,
      fps: 25,
    },
    { path: 'media/B.png', kind: 'image', type: 'image/png', width: 4, height: 3 },
    { path: 'media/brand.woff2', kind: 'font', type: 'font/woff2' },
    { path: 'media/take #1.avi', kind: 'video', type: 'application/octet-stream' },
    { path: 'media/title.png', kind: 'text', type: 'image/png' },
    { path: 'media/wood.jpg', kind: 'image', type: 'image/jpeg' },
  ]);
  // A bare `png` has no dot and therefore no extension, so it gets the fallbacks.
  expect([mediaKindOf('png'), mediaTypeOf('png'), mediaKindOf('a/b.PNG')]).toEqual([
    'file',
    'application/octet-stream',
    'image',
  ]);
});

test('the writer adds what it knows of the stored files, last of all whether they are missing', async () => {
  const small = { layers: [{ src: 'a.mp4' }, { src: 'b.png' }, { src: 'c.gif' }] } as unknown as MediaProject;
  // Three answers for three files: facts, null for an absent one, and a throw.
  const stat = (path: string) => {
    if (path === 'c.gif') throw new Error('unreadable');
    return path === 'a.mp4' ? { size: 7, modified: 5, type: 'video/webm' } : null;
  };
  const index = buildMediaIndex(small, { stat, projectName: 'Film' });
  // Comparing text instead of objects also pins the order of the keys. Overriding `generatedAt` in
  // the spread keeps its place and takes the clock out of the comparison.
  expect(JSON.stringify({ ...index, generatedAt: 'now' })).toBe(
    '{"format":"vimbrel-media-index","formatVersion":1,"generatedAt":"now","project":"Film","assets":[' +
      '{"path":"a.mp4","kind":"video","type":"video/webm","size":7,"modified":5,"missing":false},' +
      '{"path":"b.png","kind":"image","type":"image/png","missing":true},' +
      '{"path":"c.gif","kind":"image","type":"image/gif","missing":true}]}',
  );
  const later = await buildMediaIndexAsync(small, { stat: async (path) => stat(path), projectName: 'Film' });
  expect(later.assets).toEqual(index.assets);
  // Without `stat` nobody has looked, so nothing is reported as missing.
  const unchecked = buildMediaIndex(small);
  expect(unchecked.assets.map(({ missing }) => missing)).toEqual([false, false, false]);
  expect('project' in unchecked).toBe(false);
});
