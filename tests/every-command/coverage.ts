import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import type { RandomSource } from '#core/document/testing.ts';
import { kindOf, type Step } from './command.ts';

/** How often each kind of command was used. Those that were used least come first. */
export function createCoverage(random: RandomSource) {
  const found = new Set<string>();
  const uses = new Map<string, number>();
  /** What menus and dialogs have offered, and clips and tabs as settings, by the step that opened them. */
  const offered = new Map<string, Set<string>>();
  const outOfReach = new Set<string>();

  const usesOfOne = (kind: string) => uses.get(kind) ?? 0;
  /** A menu counts as used as little as the least used of its entries, unless it was opened more often than it has any. */
  const usesOf = (kind: string) => {
    const entries = offered.get(kind) ?? new Set([kind]);
    return Math.max(Math.min(...Array.from(entries, usesOfOne)), Math.floor(usesOfOne(kind) / entries.size));
  };

  const isTried = (kind: string) => !!uses.get(kind) && !outOfReach.has(kind);

  return {
    /** One of the least used: of all, or first of all kinds of things, so that the many controls hide nothing. `doors` opened this list. */
    pick(steps: readonly Step[], ...doors: readonly Step[]): Step | undefined {
      for (const step of steps) found.add(kindOf(step));
      for (const door of doors) {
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
    /** Learns what other runs have noted in a file, and notes its own there: so each tries what the others have not. */
    exchange(file: string): void {
      const noted: Record<string, number> = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
      for (const [kind, count] of Object.entries(noted)) {
        found.add(kind);
        uses.set(kind, Math.max(count, uses.get(kind) ?? 0));
      }
      const counts = Array.from(found, (kind) => [kind, outOfReach.has(kind) ? 0 : (uses.get(kind) ?? 0)]);
      // Other runs may read it at any moment.
      const draft = `${file}.${process.pid}`;
      writeFileSync(draft, JSON.stringify(Object.fromEntries(counts)));
      renameSync(draft, file);
    },
    get found() {
      return found.size;
    },
    get tried() {
      return [...found].filter(isTried).length;
    },
    untried: () => [...found].filter((kind) => !isTried(kind)).sort(),
  };
}

export type Coverage = ReturnType<typeof createCoverage>;
