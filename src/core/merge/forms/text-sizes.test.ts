/*
 * Merges two edited copies of a one-title project and checks how large its letters come out. Each
 * copy is built from the same base, which no test changes, and goes to `mergeFilms` as the local
 * or the remote side. Sizes are compared through `visualScale`, as the stored scale alone means
 * nothing without the picture's dimensions.
 */
import { expect, test } from 'vitest';
import { clone } from '../../base/clone.ts';
import { testClip, testProject } from '../../document/testing.ts';
import { redrawnPlacement, visualScale } from '../../graphics/text/text-placement.ts';
import type { TextRecord } from '../../records/graphics.ts';
import type { Layer, Project, Size } from '../../records/project.ts';
import { withChoice } from '../choices.ts';
import { mergeFilms } from '../merge-documents.ts';

const base = testProject([
  testClip('title', {
    text: { content: 'Sea', fontSize: 70 } as TextRecord,
    dimensions: { width: 300, height: 95 },
    placement: { x: 0, y: 0, scale: 0.3 },
  }),
]);
const titleOf = ({ layers: [title] }: Project): Layer => title!;
const sizeOf = (project: Project) => visualScale(titleOf(project), project);

/** As the editor saves it: a text that is drawn in another size keeps its letters as large as they were. */
function edited(text: Partial<TextRecord>, dimensions: Size, larger = 1): Project {
  const project = clone(base);
  const title = titleOf(project);
  const placement = redrawnPlacement(title, dimensions, project)!;
  // With `larger` at 1 only the picture changes; at 2 the letters also become twice as large as in
  // the base.
  const scale = placement.scale * larger;
  Object.assign(title, { text: { ...title.text, ...text }, dimensions, placement: { ...placement, scale } });
  return project;
}
const worded = (larger?: number) => edited({ content: 'The sea' }, { width: 520, height: 95 }, larger);
const styled = (larger?: number) => edited({ fontSize: 96 }, { width: 410, height: 130 }, larger);

test.each([
  ['another font size', styled(), 1],
  ['larger letters', edited({}, { width: 300, height: 95 }, 2), 2],
  ['another font size and larger letters', styled(2), 2],
])('a text that one side has worded anew gets %s from the other one', (_, other, larger) => {
  const { project, conflicts } = mergeFilms(base, worded(), other);
  expect(conflicts).toEqual([]);
  // The merged text has the words of one side and the look of the other.
  expect(titleOf(project).text).toEqual({ ...titleOf(other).text, content: 'The sea' });
  expect(sizeOf(project)).toBeCloseTo(sizeOf(base) * larger);
});

test('a text that the other side has only moved stays as it was drawn', () => {
  const moved = clone(base);
  titleOf(moved).placement.x = 40;
  const wanted = clone(worded());
  titleOf(wanted).placement.x = 40;
  // The local picture fits the merged text, so its dimensions and scale must come back exactly,
  // with only `x` from the other side.
  expect(mergeFilms(base, worded(), moved)).toEqual({ project: wanted, conflicts: [] });
});

test('where both want the letters larger, either size can be chosen', () => {
  const { project, conflicts } = mergeFilms(base, worded(2), edited({}, { width: 300, height: 95 }, 3));
  expect(conflicts.map(({ path }) => path)).toEqual([['layers', 'title', 'placement', 'scale']]);
  // Until somebody chooses, the local factor of 2 holds.
  expect(sizeOf(project)).toBeCloseTo(sizeOf(base) * 2);
  // The scale in the conflict must count for the merged title's picture, or choosing it wouldn't
  // give 3 times the base size.
  const chosen = withChoice(project, conflicts[0]!.path, conflicts[0]!.remote);
  expect(sizeOf(chosen)).toBeCloseTo(sizeOf(base) * 3);
});
