/*
 * Checks that two pieces of work waiting for the same silent step are independent: giving up the
 * first through its panel's button rejects it at once, while the second still receives the step's
 * result and no panel stays behind.
 */
import { expect, test } from 'vitest';
import { runWork, unlessGivenUp } from './work-panel.ts';

test('work is given up also while a step of it tells nothing', async () => {
  let end = (_: string) => {};
  const step = new Promise<string>((resolve) => {
    end = resolve;
  });
  const work = (name: string) => runWork(name, (onProgress) => unlessGivenUp(step, onProgress));
  const [one, other] = [work('one'), work('other')];
  const panel = () =>
    Array.from(document.querySelectorAll('.work-panel')).find((element) =>
      element.textContent?.includes('one'),
    );
  await expect.poll(panel).toBeDefined();
  panel()!.querySelector('button')!.click();
  await expect(one).rejects.toMatchObject({ name: 'AbortError' });
  end('done');
  expect(await other).toBe('done');
  expect(document.querySelector('.work-panel')).toBeNull();
});
