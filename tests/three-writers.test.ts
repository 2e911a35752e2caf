/** A person, an agent and another program change one project at random. `WRITER_SECONDS` and `WRITER_SEED` ask for more. */
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright';
import { expect, test, vi } from 'vitest';
import { MAX_MARKERS } from '#core/document/markers.ts';
import { randomSource } from '#core/document/testing.ts';
import { onDisk, openServed } from './support/served-editor.ts';
import { boxOf, clipOnDisk, grab, place, placeOnDisk, serveTwoClips } from './support/two-clips.ts';

const SECONDS = Number(process.env.WRITER_SECONDS ?? 12);
/**
 * All three writers draw from this one source. A seed repeats the row of numbers, but which writer
 * gets which number still depends on timing.
 */
const random = randomSource(Number(process.env.WRITER_SEED ?? 1));

// The time for writing plus two minutes to open the project and let everything settle: 132 s by
// default.
vi.setConfig({ testTimeout: (SECONDS + 120) * 1000 });

const { editor, serve, patch } = serveTwoClips();

/**
 * Makes an edit and then presses undo and redo by turns, each after a pause, as long as no outside change has become the
 * last step. Tells whether the edit stands.
 */
function editAndUndo(page: Page, x: number, pauses: number[]): Promise<boolean> {
  // Runs inside the page, where nothing of this module exists, so the value and the pauses come in
  // as one array.
  const act = async ([value, ...milliseconds]: number[]) => {
    const field = document.querySelector<HTMLInputElement>('#x')!;
    const status = document.querySelector('#status')!;
    field.value = String(value);
    // A value set by script fires no events, so the page would not notice the edit without these.
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
    // Emptied so that a message from before this edit isn't taken for a new outside change.
    status.textContent = '';
    let stands = true;
    for (const pause of milliseconds) {
      await new Promise((resolve) => setTimeout(resolve, pause));
      // The words are Korean because `openServed` opens the page in that language by default. No
      // wait lies between this check and the click, so no outside change can come in between. One
      // pause ends after undo, with false; two end after redo, with true.
      if (status.textContent.includes('외부 변경')) break;
      document.getElementById(stands ? 'undo' : 'redo')!.click();
      stands = !stands;
    }
    return stands;
  };
  return page.evaluate(act, [x, ...pauses]);
}

test('every change of all three ends in the page and on the disk', async () => {
  const service = await serve();
  const page = await openServed(editor, service);
  await page.click('[data-group="basic"]');
  const end = Date.now() + SECONDS * 1000;
  const untilEnd = async (act: (round: number) => Promise<unknown>) => {
    // The first round runs even with no seconds given, and a round that has begun is finished
    // after the end, so `expected` is never left halfway.
    for (let round = 1; round === 1 || Date.now() < end; round++) await act(round);
  };
  const shownX = async () => Number(await page.inputValue('#x'));
  // What must stand at the end. The person alone changes `x`, the agent `y` and the program
  // `name`, so no writer's value may be lost to another's; only the markers are added to by two of
  // them.
  const expected = { x: 300, y: 0, name: 'B', markers: [] as string[] };

  async function person(round: number): Promise<void> {
    expect(await shownX()).toBeCloseTo(expected.x, 1);
    // Differs in each round, so a lost edit can't hide behind an equal older value.
    const x = 100 + round;
    const deed = random.integer(5);
    if (deed === 0) {
      const moveBy = await grab(page, 'b');
      const direction = expected.x > 200 ? -1 : 1;
      // Offsets count from where the clip was grabbed and don't add up: 14 steps go from 34 pixels
      // down to 21, and every drag ends at 21.
      for (let step = 3 + random.integer(12); step > 0; step--) {
        await moveBy(direction * (20 + step), 0);
        await wait(150);
      }
      await page.mouse.up();
      // The hand moves in screen pixels, so the resulting place in the project is read from the
      // field.
      expected.x = await shownX();
    } else if (deed === 1) {
      const pauses = Array.from({ length: 1 + random.integer(3) }, () => random.integer(900));
      if (await editAndUndo(page, x, pauses)) expected.x = x;
    } else if (deed === 2) {
      await page.click('#play');
    } else {
      await page.fill('#x', '');
      // Slow typing leaves time for outside changes to arrive while the field is half filled.
      await page.keyboard.type(String(x), { delay: random.integer(400) });
      await page.keyboard.press('Tab');
      expected.x = x;
    }
    await wait(random.integer(400));
  }

  /** The next marker of a writer, as long as there may be more. */
  function nextMarker(writer: string, round: number, time: number): { id: string; time: number }[] {
    // At the limit the writers go on with their other changes. Checking and adding happen without
    // a wait, so two writers can't both take the last place.
    if (expected.markers.length >= MAX_MARKERS) return [];
    const id = `${writer}-${round}`;
    expected.markers.push(id);
    return [{ id, time }];
  }

  async function agent(round: number): Promise<void> {
    const markers = nextMarker('agent', round, round / 10);
    const operations = [place('a', { y: -round }), ...markers.map((marker) => ({ op: 'add', marker }))];
    expect(await patch(service, operations, '--no-wait')).toMatchObject({ applied: true });
    expected.y = -round;
    await wait(random.integer(1000));
  }

  async function program(round: number): Promise<void> {
    // A file has no lock: a program that writes in the very instant of a save may lose, or win over it.
    await service.withProjectLock(async () => {
      const project = JSON.parse(readFileSync(service.projectPath, 'utf8'));
      project.markers = [...(project.markers ?? []), ...nextMarker('program', round, round / 10 + 0.05)];
      const name = `program-${round}`;
      project.layers.find((clip: { id: string }) => clip.id === 'b').name = name;
      // Written beside the project and then renamed over it, so a reader finds either the old
      // document or the new one, never half of one.
      writeFileSync(`${service.projectPath}.new`, JSON.stringify(project));
      renameSync(`${service.projectPath}.new`, service.projectPath);
      expected.name = name;
    });
    await wait(random.integer(2000));
  }

  const before = await boxOf(page, 'a');
  await Promise.all([person, agent, program].map(untilEnd));
  await page.locator('#save[data-autosave="saved"]').waitFor();
  // The page's own saving comes first, then the service has to report that nothing is pending or
  // unsaved. Only then does the file on the disk hold the last changes.
  await vi.waitFor(
    async () => {
      const { result } = await service.request('state');
      expect(result).toMatchObject({ pendingChanges: false, unsaved: false });
    },
    { timeout: 60_000, interval: 200 },
  );
  expect((await service.call('GET', 'conflicts')).json.conflicts).toEqual([]);
  // Compared as sets, because the order in which the two writers' markers land is not fixed.
  expect(new Set(onDisk(service).markers!.map(({ id }) => id))).toEqual(new Set(expected.markers));
  expect(placeOnDisk(service, 'b')!.x).toBeCloseTo(expected.x, 1);
  expect([placeOnDisk(service, 'a')!.y, clipOnDisk(service, 'b')!.name]).toEqual([expected.y, expected.name]);
  expect(await shownX()).toBeCloseTo(expected.x, 1);
  // The field shows the name of "b", which is selected from the start.
  expect(await page.inputValue('#layerName')).toBe(expected.name);
  // The agent's `y` only goes further below zero, so "a" must have moved up on the screen too.
  expect((await boxOf(page, 'a')).y).toBeLessThan(before.y);
});
