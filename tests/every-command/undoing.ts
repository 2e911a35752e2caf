/** Goes back in the undo history, and on again. */
import type { Page } from 'playwright';
import { demandSame } from './content.ts';

/** A machine with other work draws a project with many effects in minutes. */
const PATIENCE_MS = 120_000;
/** The editor keeps no more of them. */
const MOST_STEPS = 50;
/** Buttons that are off themselves until loudness has been measured. Without a selection the panel around them is off, too. */
const MEASURING = '#matchMix[disabled], #clipLoudness[disabled]';

// In the application the menu presses these buttons, which nobody sees.
export const press = (page: Page, id: string) =>
  page.$eval(`#${id}`, (button: HTMLButtonElement) => button.click());
const stepsOf = (page: Page) => page.locator('#historyList [data-step]');

/** Whether what is saved, or backed up, carries the history: people can turn that off. */
export const keepsHistory = (page: Page) =>
  page.evaluate(() => localStorage.getItem('vimbrel.saveHistory') !== 'off');

/** What an import brings is an edit, after which there is nothing to redo. */
export const hasImported = (page: Page) =>
  page.locator('#importAssets:enabled').waitFor({ state: 'attached', timeout: PATIENCE_MS });

/** Undoes or redoes all that there is. */
export async function goToEnd(page: Page, id: 'undo' | 'redo'): Promise<void> {
  await press(page, 'openHistory');
  const steps = stepsOf(page);
  await (id === 'undo' ? steps.first() : steps.last()).click();
  await page.locator(`#${id}:disabled`).waitFor({ state: 'attached', timeout: PATIENCE_MS });
  await press(page, 'closeHistory');
}

/** From here on there is nothing to undo. */
async function forgetSteps(page: Page): Promise<void> {
  if (await page.locator('#undo').isDisabled()) return;
  await press(page, 'openHistory');
  await press(page, 'clearHistory');
  await page.getByRole('button', { name: 'Clear edit history', exact: true }).last().click();
  await page.locator('#undo:disabled').waitFor({ state: 'attached' });
  await press(page, 'closeHistory');
}

interface Views {
  document(): Promise<object>;
  /** What is the same before the editor has written out what an agent has left short. */
  shown(): Promise<object>;
}

/** Gives what undoes and redoes all that was done since the last time: nothing may be left of it, and nothing lost. */
export async function followSteps(page: Page, { document, shown }: Views): Promise<() => Promise<void>> {
  await page.keyboard.press('m');
  let before = await document();
  await forgetSteps(page);
  return async () => {
    // A save takes what is still being typed, which is no step yet.
    await page.evaluate(() => (globalThis.document.activeElement as HTMLElement | null)?.blur());
    await hasImported(page);
    // The command may have undone some of it itself.
    if (await page.locator('#redo').isEnabled()) await goToEnd(page, 'redo');
    // Undoing gives up what is still being measured. Until then it may become an edit.
    const isMeasuring = (await page.locator(MEASURING).count()) > 0;
    const after = await shown();
    if (await page.locator('#undo').isDisabled()) {
      demandSame('no step to undo, but a change', before, await document());
      return;
    }
    await goToEnd(page, 'undo');
    const isWhole = (await stepsOf(page).count()) < MOST_STEPS;
    if (isWhole) demandSame('undone, something is left', before, await document());
    await goToEnd(page, 'redo');
    if (!isMeasuring) {
      demandSame('undone and redone, the editor holds something else', after, await shown());
    }
    before = await document();
    await forgetSteps(page);
  };
}
