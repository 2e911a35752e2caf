/** The grid that drags on the timeline click onto. The browser remembers its step. */
import { control } from '../kit/elements.ts';
import { readPreference, storePreference } from '../kit/preferences.ts';

const KEY = 'vimbrel.grid';

/** In seconds, 0 when the grid is off. */
export function gridStep(): number {
  return Number(control<HTMLSelectElement>('grid').value) || 0;
}

export function installGrid(): void {
  const list = control<HTMLSelectElement>('grid');
  const stored = readPreference(KEY);
  if (Array.from(list.options).some(({ value }) => value === stored)) list.value = stored!;
  list.addEventListener('change', () => storePreference(KEY, list.value));
}
