/** For tests: what a person and agents do to the same clips at once, case by case. */
import { expect, test } from 'vitest';
import { presetEffect } from '#core/effects/effect-defaults.ts';
import { normalizeEffect } from '#core/effects/effects.ts';
import { savedFilm } from './films.ts';
import type { Form } from './forms.ts';
import { play } from './orders.ts';
import { mergeFault } from './outcome.ts';
import type { Work } from './work-parts.ts';

export const person = (kind: string, args: object): Work => ({ kind, byAgent: false, side: 'local', args });
export const agent = (kind: string, args: object): Work => ({ kind, byAgent: true, side: 'remote', args });
export const otherAgent = (kind: string, args: object): Work => ({ ...agent(kind, args), side: 'local' });
export const otherPerson = (kind: string, args: object): Work => ({ ...person(kind, args), side: 'remote' });
export const marker = person('marker', { time: 1.2 });

export const box = { id: 'box', group: true, timing: { start: 1, end: 5 } };
export const inside = { groupId: 'box', src: 'a.png', timing: { start: 1, end: 5 } };
export const film = { id: 'film', src: 'a.mp4', trackId: 'main', video: { start: 5, end: 9 } };
export const held = [
  { ...box, timing: { start: 1, end: 6 } },
  { ...film, id: 'inner', groupId: 'box', trackId: 'inner', timing: { start: 1 } },
  { id: 'music', src: 'a.wav', groupId: 'box', timing: { start: 2, end: 6 }, video: { end: 4 } },
];
export const next = { id: 'next', src: 'a.png', trackId: 'main', timing: { start: 4, end: 7 } };
export const title = { id: 'title', src: 'a.png', timing: { start: 1, end: 5 } };
export const talk = { id: 'talk', src: 'talk.mp4', timing: { start: 2 }, video: { start: 1, end: 4 } };
export const zoom = normalizeEffect(presetEffect('zoom'));
export const lines = (id: string, times: readonly number[]) =>
  times.slice(1).map((end, index) => ({ id: `${id}-${index}`, content: id, start: times[index], end }));
export const subtitle = { id: 'line', content: 'Line', start: 0.8, end: 1.6 };

export interface Case {
  name: string;
  layers: object[];
  scenes?: object[];
  local: Work[];
  remote: Work[];
  /** The editor has saved what an agent wrote, unless another form is named. */
  form?: Form;
  /** Whether it hasn't yet when both begin. */
  isUnsaved?: true;
  /** How much of the local work was saved and merged before the rest. */
  saved?: number;
}

/** What both sides get is what they would have got one after the other. */
export function testMerges(cases: readonly Case[]): void {
  for (const { name, layers, scenes = [], local, remote, form = 'applied', isUnsaved, saved = 0 } of cases) {
    test(name, () => {
      const short = { layers, scenes } as never;
      const base = form === 'applied' && !isUnsaved ? savedFilm(short) : short;
      const before = saved ? { saved: local.slice(0, saved) } : {};
      for (const works of [local, remote]) expect(play(base, works).refused).toEqual([]);
      expect(mergeFault({ base, local, remote, form, ...before })).toBeUndefined();
    });
  }
}
