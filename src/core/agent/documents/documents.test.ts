/*
 * Checks the texts that agents are given, as finished strings. The documents are built once, when
 * the module loads, and kept by path in a map that the tests share; the guide for project folders
 * isn't among them and is called for itself. The tests look for traces of failed filling, for
 * sections that belong to some documents only, and for links that match the examples.
 */
import { expect, test } from 'vitest';
import { agentDocuments } from './documents.ts';
import { EDIT, examples, link } from './examples.ts';
import { projectAgentsMd } from './guides.ts';

const documents = new Map(agentDocuments().map(({ path, content }) => [path, content]));
const read = (path: string) => documents.get(path)!;

test('every document is whole', () => {
  for (const content of [...documents.values(), projectAgentsMd()]) {
    // An unfilled placeholder shows as `{{`, a missing value as `undefined`, an object put into a
    // string as `[object`.
    expect(content).not.toMatch(/\{\{|undefined|\[object/);
    expect(content.endsWith('\n') && !content.endsWith('\n\n')).toBe(true);
  }
});

test('the project format stands in all that teach it, and the tool only where it can be run', () => {
  const teaching = ['agents.md', 'agent/SKILL.md', 'agent/prompt.txt'].map(read);
  for (const text of [...teaching, projectAgentsMd()]) {
    expect(text).toContain('\n## Project format\n');
    expect(text).toContain('`slide-bottom-right`');
    // One match for each table row that starts with one of these presets, so a lost row gives 2.
    expect(text.match(/^\| `(?:enter|frameZoom|key)` \|/gm)).toHaveLength(3);
  }
  // In the order of `teaching`: the prompt, last, is built without the guide's body.
  expect(teaching.map((text) => text.includes('## A. Desktop app'))).toEqual([true, true, false]);
});

test('a skill says what it is for, and the prompt leaves the last word to the person', () => {
  const [, front] = /^---\n(.*?)\n---\n/s.exec(read('agent/SKILL.md'))!;
  expect(front!.split('\n').map((line) => line.split(': ')[0])).toEqual(['name', 'description']);
  expect(read('agent/prompt.txt')).toMatch(/\n\nMy request:\n$/);
});

test('examples are linked in their order, and their links can be pasted', () => {
  const files = Object.keys(examples).map((key) => `examples/${key}.json`);
  expect([...documents.keys()].filter((path) => path.startsWith('examples/'))).toEqual(files);
  const listed = read('llms.txt').matchAll(/^- .*(examples\/[\w-]+\.json)/gm);
  // Compares order too, so a new example needs its place in llms.txt.
  expect([...listed].map(([, file]) => file)).toEqual(files);
  const address = link(examples['fade-float-zoom-out']);
  expect(address.startsWith(`${EDIT}#json=%7B%22name%22%3A%22Fade%2C%20float%2C%20zoom%20out%22`)).toBe(true);
  expect(read('agents.md')).toContain(`\n${address}\n`);
});
