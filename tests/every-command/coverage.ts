import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { RandomSource } from '#core/document/testing.ts';
import { type Command, kindOf, type Step } from './command.ts';

interface Known {
  step: Step;
  /** What led to where it was seen. */
  way: Command;
  uses: number;
  /** How often somebody went there for it. */
  sought: number;
  /** Used in a project that came back the same. */
  held: boolean;
}

/** How often each kind of command was used, and the way to it. Those that were used least come first. */
export function createCoverage(random: RandomSource) {
  const known = new Map<string, Known>();
  const usesOf = (step: Step) => known.get(kindOf(step))?.uses ?? 0;
  function least<Item>(
    items: readonly Item[],
    rank: (item: Item) => number,
    chance = random,
  ): Item | undefined {
    const ranks = items.map(rank);
    const lowest = Math.min(...ranks);
    return chance.pick(items.filter((_, index) => ranks[index] === lowest));
  }
  const untried = () => [...known].filter(([, { held }]) => !held).map(([kind]) => kind);

  return {
    /** Learns what is on offer after these steps. */
    see(steps: readonly Step[], way: Command): void {
      for (const step of steps) {
        const kind = kindOf(step);
        const former = known.get(kind);
        if (!former) known.set(kind, { step, way, uses: 0, sought: 0, held: false });
        else Object.assign(former, { step, way });
      }
    },
    /** One of the least used: of all, or first of all kinds of things, so that the many controls hide nothing. */
    pick(steps: readonly Step[], chance = random): Step | undefined {
      const on = chance.pick([...new Set(steps.map((step) => step.on))]);
      return least(chance.chance(0.5) ? steps : steps.filter((step) => step.on === on), usesOf, chance);
    },
    /** The way to one of the least used of all that were ever seen, with itself at the end. */
    goal(mostly?: string): Command {
      const all = [...known.values()].filter(({ step }) => step.way !== 'tell');
      const own = random.chance(0.8) ? all.filter(({ step }) => step.on === mostly) : [];
      // What can't be found again must not be sought for ever.
      const goal = least(
        own.length ? own : all,
        ({ uses, sought, held }) => (held ? 100 : 0) + uses + sought,
      );
      if (!goal) return [];
      goal.sought++;
      return [...goal.way, goal.step];
    },
    isNew: (step: Step) => !usesOf(step),
    used: (step: Step) => void known.get(kindOf(step))!.uses++,
    /** The project in which these were used has come back the same. */
    hold(commands: readonly Command[]): void {
      for (const one of commands.flat().map((step) => known.get(kindOf(step))!)) one.held = one.uses > 0;
    },
    /** What has failed is used seldom from now on, else it would hide other faults. */
    avoid(step: Step): void {
      known.get(kindOf(step))!.uses += 100;
    },
    /** Learns what other runs have noted in a file, and notes its own there: so each tries what the others have not. */
    exchange(file: string): void {
      const noted: Record<string, Known> = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
      for (const [kind, theirs] of Object.entries(noted)) {
        const own = known.get(kind) ?? theirs;
        const [uses, sought] = [Math.max(own.uses, theirs.uses), Math.max(own.sought, theirs.sought)];
        known.set(kind, { ...own, uses, sought, held: own.held || theirs.held });
      }
      mkdirSync(dirname(file), { recursive: true });
      // Other runs may read it at any moment.
      const draft = `${file}.${process.pid}`;
      writeFileSync(draft, JSON.stringify(Object.fromEntries(known)));
      renameSync(draft, file);
    },
    get found() {
      return known.size;
    },
    get tried() {
      return known.size - untried().length;
    },
    untried: () => untried().sort(),
  };
}

export type Coverage = ReturnType<typeof createCoverage>;
