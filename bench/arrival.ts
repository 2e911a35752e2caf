/** How long the editor stands still when an agent's change of one clip comes in while 2,000 are open. */
import { writeFileSync } from 'node:fs';
import type { Page } from 'playwright';
import { createWorkshop, picture } from '#desktop/service/testing/served-project.ts';
import { openServed } from '../tests/support/served-editor.ts';
import { printMedian } from './measure.ts';
import { startBuiltEditor } from './support/built-editor.ts';

const ROUNDS = 5;
const CLIPS = 2000;

/** Ten tracks of pictures, every tenth clip a caption. */
const clips = Array.from({ length: CLIPS }, (_, index) => {
  // Ten neighbouring indexes share one start, so the ten tracks run side by side: clip 25 lies on
  // track-5 from second 4 to 6. The last clips, from 1990 on, end at second 400.
  const start = Math.floor(index / 10) * 2;
  return {
    id: `clip-${index}`,
    trackId: `track-${index % 10}`,
    timing: { start, end: start + 2 },
    ...(index % 10 ? { src: `media/${index % 20}.png` } : { text: { content: `Caption ${index}` } }),
  };
});
const files = Object.fromEntries(
  Array.from({ length: 20 }, (_, index) => [`media/${index}.png`, picture(index)]),
);

/** The longest stretch, in milliseconds, in which nothing else could run until `isDone`. */
const longestHalt = (page: Page, y: number) =>
  page.evaluate(async (wanted) => {
    const status = document.querySelector('#status')!;
    // Emptied before the change is sent, so that any text found here later means that the page has
    // reported something since.
    status.textContent = '';
    const halts: number[] = [];
    // A message comes back as a task of its own without the minimum delay that browsers put on
    // nested timers, so a gap between two of them is time in which the page was busy.
    const channel = new MessageChannel();
    let last = performance.now();
    const end = last + 60_000;
    let settled = Infinity;
    // Ends three seconds after the status first has a text, or after a minute if it never gets
    // one.
    while (last < Math.min(end, settled)) {
      await new Promise((next) => {
        channel.port1.onmessage = next;
        channel.port2.postMessage(null);
      });
      const now = performance.now();
      // Gaps of up to 30 ms are left out, as they are too short to be noticed.
      if (now - last > 30) halts.push(Math.round(now - last));
      last = now;
      // What is drawn afterwards counts, too.
      if (settled === Infinity && status.textContent) settled = now + 3000;
    }
    return { wanted, halts };
  }, y);

const workshop = createWorkshop();
const editor = await startBuiltEditor();
try {
  const root = workshop.write({ 'project.vimbrel': { layers: clips }, ...files });
  const service = await workshop.serve(root, { origins: [editor.address] });
  const page = await openServed(editor, service);
  await page.waitForTimeout(5000);
  const session = await page.context().newCDPSession(page);
  const longest: number[] = [];
  for (let round = 1; round <= ROUNDS; round++) {
    const { project, revision } = await service.read();
    // The value differs in each round, from -10 down to -50, so that no round sends what is there
    // already.
    project.layers[5].placement = { ...project.layers[5].placement, y: -10 * round };
    if (process.env.PROFILE && round === ROUNDS) {
      await session.send('Profiler.enable');
      await session.send('Profiler.setSamplingInterval', { interval: 500 });
      await session.send('Profiler.start');
    }
    // Not awaited here: the watch has to be under way while the change is applied, and its result
    // is collected after the answer.
    const halted = longestHalt(page, round);
    const answer = await service.apply(project, revision);
    if (answer.status >= 300) throw new Error(answer.text);
    const { halts } = await halted;
    console.log(halts.join(' '));
    longest.push(Math.max(...halts));
  }
  if (process.env.PROFILE) {
    const { profile } = await session.send('Profiler.stop');
    writeFileSync(process.env.PROFILE, JSON.stringify(profile));
  }
  printMedian(`${CLIPS} clips: the longest halt`, longest);
} finally {
  await workshop.close();
  await editor.close();
}
