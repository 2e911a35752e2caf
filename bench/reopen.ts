/** How long a project of 500 clips takes from its address to its first picture, in the built editor. */
import { createWorkshop, picture, type Served } from '#desktop/service/testing/served-project.ts';
import { openServed } from '../tests/support/served-editor.ts';
import { measureAsync, ratio } from './measure.ts';
import { startBuiltEditor } from './support/built-editor.ts';

const workshop = createWorkshop();
/**
 * Clips start a tenth of a second apart and last three seconds, so about thirty overlap at a time.
 * Odd ones are captions, and even ones share ten pictures.
 */
const clips = Array.from({ length: 500 }, (_, index) => ({
  id: `clip-${index}`,
  timing: { start: index / 10, end: index / 10 + 3 },
  ...(index % 2 ? { text: { content: `Caption ${index}` } } : { src: `media/${index % 20}.png` }),
}));
/**
 * Only even clips have a picture, so index % 20 gives just the even numbers from 0 to 18, the
 * names made here.
 */
const files = Object.fromEntries(
  Array.from({ length: 10 }, (_, index) => [`media/${index * 2}.png`, picture(index)]),
);

const editor = await startBuiltEditor();
try {
  const open = async (service: Served) => {
    const page = await openServed(editor, service);
    // The last entry tells how loading ended. A project that failed to load stops the benchmark
    // instead of passing for a fast one.
    const { phase, error } = await page.evaluate(() => window.loading.at(-1)!);
    if (phase !== 'ready') throw new Error(error);
    await page.context().close();
  };
  const serve = (name: string, layers: object[]) =>
    workshop.serve(workshop.write({ 'project.vimbrel': { layers }, ...files }, name), {
      origins: [editor.address],
    });

  // Both projects hold the same ten files and differ only in their clips.
  const [one, many] = [await serve('one', clips.slice(0, 1)), await serve('many', clips)];
  const empty = await measureAsync('one clip', () => open(one));
  // One run without a warm-up, because any opening after it would no longer be the first.
  await measureAsync('500 clips for the first time', () => open(many), { times: 1, warmUp: false });
  const again = await measureAsync('500 clips again', () => open(many));
  ratio('500 clips again, against one', again, empty);
} finally {
  await workshop.close();
  await editor.close();
}
