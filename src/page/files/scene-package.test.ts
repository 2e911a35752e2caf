/*
 * Checks that `joined` lays scene assets end to end in a new project and takes the canvas from
 * typed text. The scenes are added to the live session, so a project has to be opened first.
 */
import { expect, test } from 'vitest';
import { savable } from '#core/document/testing.ts';
import { importSceneAsset } from '#core/edits/scenes/scene-library.ts';
import { isSceneAsset } from '#core/library/asset-facts.ts';
import { session } from '../session/session.ts';
import { clip, openProject } from '../session/testing.ts';
import { joined } from './scene-package.ts';

/** The library of the live project gets a scene of so many seconds. */
function addScene(name: string, seconds: number): void {
  const scene = { ...structuredClone(session.state), output: { start: 0, end: seconds } };
  importSceneAsset(session.state, scene, name);
}

test('connected scenes follow each other on a canvas of their own', () => {
  openProject([clip('one', 0, 2)]);
  addScene('Long', 3);
  addScene('Short', 2);
  const scenes = (session.state.assets ?? []).filter(isSceneAsset);
  // Outer spaces, spaces around the signs and "×" are all accepted.
  const project = savable(joined(scenes, ' 1920 × 1080 / 60 '));
  expect(project).toMatchObject({ width: 1920, height: 1080, fps: 60 });
  // Short starts where Long ends, at 3, and ends at 3 + 2 = 5.
  expect(project.scenes.map(({ name, start, end }) => [name, start, end])).toEqual([
    ['Long', 0, 3],
    ['Short', 3, 5],
  ]);
  for (const form of ['1920x1080', '1920x1080/29.97', '']) {
    expect(() => joined(scenes, form)).toThrow('Use width x height / FPS');
  }
  // This fits the pattern, so the refusal comes from a later step.
  expect(() => joined(scenes, '32x32/30')).toThrow();
});
