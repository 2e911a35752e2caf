import { afterAll, expect, test, vi } from 'vitest';
import { setLocale } from '#core/language/i18n.ts';
import { addMediaTrack } from './commands/tracks.ts';
import { followLanguage } from './follow-language.ts';
import { commit, dirty, markSaved } from './history/history.ts';
import { session } from './session.ts';
import { openProject } from './testing.ts';

/** The bridge is there before the page's modules run. */
const bridge = vi.hoisted(() => {
  const listeners: ((value: unknown) => void)[] = [];
  const on = (_event: string, listener: (value: unknown) => void) => listeners.push(listener);
  Object.assign(globalThis, { vimbrelDesktop: { on } });
  return {
    send(settings: object) {
      for (const listener of listeners) listener(settings);
    },
  };
});

afterAll(() => {
  setLocale('ko');
});

test('given names follow the language, typed ones stay, and no edit comes of it', () => {
  openProject([]);
  addMediaTrack();
  addMediaTrack();
  // `nameCustom` without an `autoName` marks this name as typed, so only the first track may
  // change.
  Object.assign(session.state.tracks![1]!, { name: '내 트랙', nameCustom: true, autoName: undefined });
  commit();
  markSaved();
  followLanguage();
  bridge.send({ lang: 'en' });
  expect(session.state.tracks!.map(({ name }) => name)).toEqual(['Track 1', '내 트랙']);
  const steps = session.history.length;
  // Passes only because the undo entries and the saved entry were renamed along with the state.
  commit();
  expect([session.history.length, dirty()]).toEqual([steps, false]);
});
