/** How long each stage of opening a project took. It knows stages and times only, no names and no paths. */
import type { LoadingReport } from '#core/desktop/bridge.ts';

export interface LoadingPerformance {
  update(phase: string): void;
  report(): LoadingReport;
}

export function createLoadingPerformance(now: () => number = () => performance.now()): LoadingPerformance {
  const start = now();
  const spent = new Map<string, number>();
  let phase = 'prepare';
  let phaseStart = start;
  let end: number | null = null;

  // Works on a copy, so a report in the middle of a phase doesn't add its time twice.
  const sinceStart = (moment: number) =>
    new Map(spent).set(phase, (spent.get(phase) ?? 0) + Math.max(0, moment - phaseStart));

  return {
    update(next) {
      // Naming the running phase again changes nothing, and "ready" ends the record for good. A
      // phase that returns adds up: "prepare" for 200 ms and later for 100 ms gives 300.
      if (end !== null || next === phase) return;
      const moment = now();
      for (const [name, time] of sinceStart(moment)) spent.set(name, time);
      phase = next;
      phaseStart = moment;
      // "ready" itself gets no entry among the phases.
      if (next === 'ready') end = moment;
    },
    report() {
      const moment = end ?? now();
      const phases = end === null ? sinceStart(moment) : spent;
      return {
        complete: end !== null,
        totalMs: Math.round(moment - start),
        phasesMs: Object.fromEntries([...phases].map(([name, time]) => [name, Math.round(time)])),
      };
    },
  };
}
