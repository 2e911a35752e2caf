/*
 * Runs `playInstead` on small documents and reads back the fields it has changed in place. Within
 * a test the calls build on each other: a later one names as old what an earlier one has put in.
 * The cases cover the played part, the poster, the switch between picture and film, and sources
 * inside texts and library scenes.
 */
import { expect, test } from 'vitest';
import { normalizeVideo } from '#core/clips/playback.ts';
import { MP4, PNG, testClip } from '#core/document/testing.ts';
import { normalizeText } from '#core/graphics/text/text.ts';
import type { Project } from '#core/records/project.ts';
import { playInstead } from './played-instead.ts';

// The frozen clip stands still at 5, which is 1 second into its part from 4 to 6. In a film of 2
// seconds the part becomes 0 to 2 and the frozen moment 1.
test('a clip of the end of a film plays what a shorter one has, and its own part again once that is back', () => {
  const film = (id: string, video: object) => testClip(id, { video: { duration: 6, fps: 30, ...video } });
  const clips = [film('late', { start: 3, end: 6 }), film('frozen', { start: 4, end: 6, freeze: 5 })];
  const parts = () =>
    clips.map(({ video }) => {
      const { start, end, freeze, fps } = normalizeVideo(video);
      return [start, end, freeze, fps];
    });
  const before = parts();
  playInstead({ layers: clips }, [MP4], { src: MP4, video: { duration: 2, fps: 25 } });
  expect(parts()).toEqual([
    [0, 2, undefined, 25],
    [0, 2, expect.closeTo(1), 25],
  ]);
  playInstead({ layers: clips }, [MP4], { src: MP4, video: { duration: 6, fps: 30 } });
  // The clips now say 0 to 2, so their old parts can only return if the first call has kept them
  // in the settings.
  expect(parts()).toEqual(before);
});

test('the still picture of a film goes with its file', () => {
  const film = testClip('film', { video: { duration: 2, fps: 30 }, poster: 'old.jpg' });
  // This medium brings no poster, so the old one has to go rather than show the former film.
  playInstead({ layers: [film] }, [MP4], { src: 'new', video: { duration: 2 } });
  expect(film).not.toHaveProperty('poster');
  playInstead({ layers: [film] }, ['new'], { src: 'newer', video: { duration: 2 }, poster: 'newer.jpg' });
  expect(film.poster).toBe('newer.jpg');
});

test('an animation becomes a picture, and a picture an animation', () => {
  const moving = { duration: 2, fps: 10 };
  const clips = [testClip('picture'), testClip('moving', { video: moving, originalSrc: 'a.gif' })];
  playInstead({ layers: clips }, [PNG], { src: 'moving', video: moving });
  // The second clip is found by its `src`. As the new medium has no video, the clip loses both its
  // video settings and its `originalSrc`.
  playInstead({ layers: clips }, ['a.gif', MP4], { src: 'still' });
  expect(clips.map(({ src, originalSrc, video }) => [src, originalSrc, video?.duration])).toEqual([
    ['moving', undefined, 2],
    ['still', undefined, undefined],
  ]);
});

test('what fills a text and what plays in a scene of the library change too, but nothing is filled with a film', () => {
  const text = normalizeText({ content: 'a', fills: [{ type: 'image', src: PNG }], label: { icon: PNG } });
  const title = testClip('title', { text, src: 'drawn' });
  const scene = { layers: [testClip('picture')] };
  const project = { layers: [title], assets: [{ id: 'scene', src: 'empty', scene }] } as unknown as Project;
  const sources = () => [title.text!.fills.map((fill) => 'src' in fill && fill.src), title.text!.label!.icon];
  playInstead(project, [PNG], { src: 'new.png' });
  expect([...sources(), scene.layers[0]!.src]).toEqual([['new.png'], 'new.png', 'new.png']);
  // A film has no still source to offer here, so the fill and the icon keep "new.png", while the
  // clip in the scene takes the film.
  playInstead(project, ['new.png'], { src: 'film', video: { duration: 2 } });
  expect([...sources(), scene.layers[0]!.src]).toEqual([['new.png'], 'new.png', 'film']);
});
