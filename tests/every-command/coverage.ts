import type { RandomSource } from '#core/document/testing.ts';
import { kindOf, type Step } from './command.ts';

/** How often each kind of command was used. Those that were used least come first. */
export function createCoverage(random: RandomSource) {
  const found = new Set<string>();
  const uses = new Map<string, number>();
  /** What menus and dialogs have offered, by the step that opened them. */
  const offered = new Map<string, Set<string>>();
  const outOfReach = new Set<string>();

  /** A menu counts as used as little as the least used of its entries. */
  const usesOf = (kind: string) =>
    Math.min(...Array.from(offered.get(kind) ?? [kind], (one) => uses.get(one) ?? 0));

  return {
    /** One of the least used: of all, or first of all kinds of things, so that the many controls hide nothing. `door` opened this list. */
    pick(steps: readonly Step[], door?: Step): Step | undefined {
      for (const step of steps) found.add(kindOf(step));
      if (door) {
        const known = offered.get(kindOf(door)) ?? [];
        offered.set(kindOf(door), new Set([...known, ...steps.map(kindOf)]));
      }
      const on = random.pick([...new Set(steps.map((step) => step.on))]);
      const own = random.chance(0.5) ? steps : steps.filter((step) => step.on === on);
      const fewest = Math.min(...own.map((step) => usesOf(kindOf(step))));
      const step = random.pick(own.filter((one) => usesOf(kindOf(one)) === fewest));
      if (step) uses.set(kindOf(step), (uses.get(kindOf(step)) ?? 0) + 1);
      return step;
    },
    missed: (step: Step) => void outOfReach.add(kindOf(step)),
    /** What has failed is used seldom from now on, else it would hide other faults. */
    avoid: (step: Step) => void uses.set(kindOf(step), 100),
    get found() {
      return found.size;
    },
    get tried() {
      return [...uses.keys()].filter((kind) => !outOfReach.has(kind)).length;
    },
    untried: () => [...found].filter((kind) => !uses.has(kind) || outOfReach.has(kind)).sort(),
  };
}

export type Coverage = ReturnType<typeof createCoverage>;
