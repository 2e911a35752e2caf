/*
 * Runs the conflict tray in a real browser, where focus, keys and double clicks behave as they do
 * for a person. In the first two tests the resolve callback plays the service: it notes the
 * decision, takes the conflict out of the list and hands the rest back through update, which
 * brings up the next conflict. The last test only reads the button texts. Each test closes its
 * tray, so that the next one finds its own badge and card.
 */
import { beforeAll, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { StoredConflict } from '#core/desktop/project-service.ts';
import { t } from '#core/language/i18n.ts';
import { installKeepFocus } from '../kit/keep-focus.ts';
import { ignoreSecondClicks } from '../kit/second-click.ts';
import { createConflictTray } from './conflict-tray.ts';

// Installed once for the whole page, before any tray exists. The tests below expect focus to
// survive a change of card and a second click to be swallowed.
beforeAll(() => {
  ignoreSecondClicks();
  installKeepFocus();
});

test.each(['mine', 'theirs'])(
  'who decides by keys has the same choice of the next conflict at hand: %s',
  async (choice) => {
    let left = ['red', 'green', 'blue'].map(
      (key) => ({ key, path: [key], mine: 1, theirs: 2 }) as StoredConflict,
    );
    const decided: string[] = [];
    const tray = createConflictTray({
      label: ({ key }) => key,
      values: () => ['1', '2'],
      // The pictures fail on purpose: a decision must be possible without them.
      preview: () => Promise.reject(new Error('No pictures')),
      async resolve({ key }, side) {
        // The service takes its time.
        await new Promise((answer) => setTimeout(answer, 50));
        decided.push(`${key} ${side}`);
        left = left.filter((conflict) => conflict.key !== key);
        tray.update(left);
      },
    });
    tray.update(left);
    document.querySelector<HTMLElement>('.conflict-badge')!.focus();
    // Enter opens the tray from its badge. One Tab then reaches the button for mine, two reach
    // theirs.
    await userEvent.keyboard(choice === 'mine' ? '{Enter}{Tab}' : '{Enter}{Tab}{Tab}');
    expect(document.activeElement!.closest('[role="group"]')!.ariaLabel).toBe('red');
    for (const count of [1, 2, 3]) {
      // No Tab in between: after each decision, focus must already be on the same side of the next
      // conflict.
      await userEvent.keyboard('{Enter}');
      // Waits out the delay of resolve, so that the next Enter doesn't come while a decision is
      // pending.
      await expect.poll(() => decided.length).toBe(count);
    }
    expect(decided).toEqual(['red', 'green', 'blue'].map((key) => `${key} ${choice}`));
    tray.close();
  },
);

test('a double click decides on one conflict, not on the next one, which has come under the pointer', async () => {
  let left = ['red', 'green'].map((key) => ({ key, path: [key], mine: 1, theirs: 2 }) as StoredConflict);
  const decided: string[] = [];
  const tray = createConflictTray({
    label: ({ key }) => key,
    values: () => ['1', '2'],
    preview: () => Promise.reject(new Error('No pictures')),
    // Without a delay the next conflict is there at once, so the second click of the pair would
    // land on its button.
    async resolve({ key }) {
      decided.push(key);
      left = left.filter((conflict) => conflict.key !== key);
      tray.update(left);
    },
  });
  tray.update(left);
  document.querySelector<HTMLElement>('.conflict-badge')!.click();
  await userEvent.dblClick(document.querySelector('.conflict-card button')!);
  expect(decided).toEqual(['red']);
  tray.close();
});

test('only an item is deleted: a clip that the other side has taken out of its group stays', () => {
  const tray = createConflictTray({
    label: ({ key }) => key,
    values: () => ['1', '2'],
    preview: () => Promise.reject(new Error('No pictures')),
    resolve: async () => {},
  });
  const path = ['layers', 'clip'];
  // The first two paths name a whole item that the other side no longer has; in the second, theirs
  // only describes the gap it left. The third path goes one step further, to a field, so a missing
  // value there removes the field and not the clip.
  tray.update([
    { key: 'clip', path, mine: { id: 'clip' }, source: 'agent' } as StoredConflict,
    { key: 'gap', path, mine: { id: 'clip' }, theirs: { drawn: ['next'], gap: 0 } } as StoredConflict,
    { key: 'group', path: [...path, 'groupId'], mine: 'box', source: 'agent' } as StoredConflict,
  ]);
  document.querySelector<HTMLElement>('.conflict-badge')!.click();
  // The last button of a card is the one that takes the other side.
  const choices = [...document.querySelectorAll('.conflict-card button:last-child')];
  expect(choices.map((button) => button.textContent)).toEqual([
    t('이 항목 삭제 적용'),
    t('이 항목 삭제 적용'),
    t('{0} 적용', t('AI 변경')),
  ]);
  tray.close();
});
