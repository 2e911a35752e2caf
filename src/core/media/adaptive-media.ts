/**
 * How many media jobs run at once: named limits that start low, climb while the throughput grows,
 * and halve when the event loop stalls or memory runs short.
 */

const MIB = 2 ** 20;
const WINDOW_MS = 2000;
const COOLDOWN_MS = 10_000;
const LAG_MS = 250;
/** The least gain in throughput that makes one more job at once worth it. */
const GAIN = 1.05;
const CHANGES_KEPT = 32;

const KINDS = {
  file: { slotBytes: 64 * MIB, most: 16, start: 4 },
  decoder: { slotBytes: 128 * MIB, most: 8, start: 4 },
  prores: { slotBytes: 512 * MIB, most: 8, start: 2 },
} as const;

export type MediaPolicyKind = keyof typeof KINDS;

/** What is known of the machine and of the process that does the work. */
export interface MediaResources {
  cpus?: number | null;
  totalMemoryBytes?: number | null;
  availableMemoryBytes?: number | null;
  usedMemoryBytes?: number | null;
}

export interface MediaPolicyOptions {
  name?: string;
  kind?: MediaPolicyKind;
  resources?: () => MediaResources | null | undefined;
}

export interface LimitChange {
  at: number;
  from: number;
  to: number;
  reason: string;
}

export interface MediaPolicyReport {
  name: string;
  kind: MediaPolicyKind;
  limit: number;
  max: number;
  budgetBytes: number;
  /** Units a second in the last closed measuring window. */
  throughput: number;
  changes: LimitChange[];
}

export interface MediaPolicy {
  /** Each read looks at the machine again, so it can lower the limit. */
  readonly limit: number;
  readonly max: number;
  readonly budgetBytes: number;
  /** A batch of work starts. */
  begin(): void;
  /** So many units are done; `backlog` tells that more wait. */
  observe(completed?: number, state?: { backlog?: boolean; lagMs?: number }): void;
  /** A batch of work ended. */
  idle(): void;
  /** Halves the limit now, for a reason that the caller met. */
  pressure(reason?: string): void;
  report(): MediaPolicyReport;
}

let defaultResources: () => MediaResources | null | undefined = () => null;
const policies = new Map<string, MediaPolicy>();

/** Sets what policies without resources of their own know of the machine. */
export function configureMediaResources(resources: () => MediaResources | null | undefined): void {
  defaultResources = resources;
}

export function createMediaPolicy(options: MediaPolicyOptions = {}): MediaPolicy {
  const { name = 'media', kind = 'file', resources = () => defaultResources() } = options;
  const { slotBytes, most, start } = KINDS[kind];
  let limit: number = start;
  let max: number = most;
  let budget = 0;
  let window: { start: number; units: number } | null = null;
  let probe: { before: number; baseline: number; weakWindows: number } | null = null;
  let settled = false;
  let cooldownEnd = 0;
  let baseMemory = 0;
  let rate = 0;
  let lastActivity = 0;
  const changes: LimitChange[] = [];

  function change(to: number, reason: string): void {
    if (to === limit) return;
    changes.push({ at: performance.now(), from: limit, to, reason });
    if (changes.length > CHANGES_KEPT) changes.shift();
    limit = to;
  }

  function refresh(): MediaResources {
    const now = resources() ?? {};
    const total = now.totalMemoryBytes ?? 0;
    budget = total > 0 ? Math.min(4096 * MIB, total / 4) : 512 * MIB;
    const processors = Math.max(1, (now.cpus || 4) - 1);
    max = Math.max(1, Math.min(most, processors, Math.floor(budget / slotBytes)));
    if (!baseMemory && now.usedMemoryBytes && now.usedMemoryBytes > 0) baseMemory = now.usedMemoryBytes;
    if (limit > max) change(max, 'resource-budget');
    return now;
  }

  /**
   * The system fills free memory with its file cache, so little of it counts
   * only together with growth of the process itself.
   */
  function memoryIsShort({ availableMemoryBytes, usedMemoryBytes }: MediaResources): boolean {
    if (availableMemoryBytes == null || availableMemoryBytes >= 256 * MIB || !baseMemory) return false;
    return (usedMemoryBytes ?? 0) - baseMemory > 0.8 * budget;
  }

  function halve(reason: string): void {
    change(Math.max(1, Math.floor(limit / 2)), reason);
    cooldownEnd = performance.now() + COOLDOWN_MS;
    window = null;
    probe = null;
    settled = false;
  }

  function seekLimit(): void {
    if (probe) {
      if (rate < GAIN * probe.baseline) {
        probe.weakWindows += 1;
        if (probe.weakWindows < 2) return;
        change(Math.min(probe.before, max), 'no-throughput-gain');
        probe = null;
        settled = true;
        return;
      }
      probe = null;
    }
    if (limit < max) {
      probe = { before: limit, baseline: rate, weakWindows: 0 };
      change(limit + 1, 'throughput-probe');
    }
  }

  refresh();
  return {
    get limit() {
      refresh();
      return limit;
    },
    get max() {
      refresh();
      return max;
    },
    get budgetBytes() {
      refresh();
      return budget;
    },
    begin() {
      refresh();
      const now = performance.now();
      if (!window || now - lastActivity > WINDOW_MS) window = { start: now, units: 0 };
      lastActivity = now;
    },
    observe(completed = 1, { backlog = true, lagMs = 0 } = {}) {
      const machine = refresh();
      const now = performance.now();
      lastActivity = now;
      window ??= { start: now, units: 0 };
      window.units += Math.max(0, completed);
      const length = now - window.start;
      if (length < WINDOW_MS) return;
      if (lagMs > LAG_MS) return halve('event-loop-pressure');
      if (memoryIsShort(machine)) return halve('memory-pressure');
      rate = (window.units * 1000) / length;
      window = { start: now, units: 0 };
      if (backlog && now >= cooldownEnd && !settled && rate > 0) seekLimit();
    },
    idle() {
      lastActivity = performance.now();
    },
    pressure(reason = 'memory-pressure') {
      refresh();
      halve(reason);
    },
    report() {
      refresh();
      return {
        name,
        kind,
        limit,
        max,
        budgetBytes: budget,
        throughput: rate,
        changes: changes.map((entry) => ({ ...entry })),
      };
    },
  };
}

/** The policy of that name. Whoever asks first fixes its kind and resources. */
export function mediaPolicy(name: string, options: Omit<MediaPolicyOptions, 'name'> = {}): MediaPolicy {
  let policy = policies.get(name);
  if (!policy) {
    policy = createMediaPolicy({ ...options, name });
    policies.set(name, policy);
  }
  return policy;
}

export function mediaPolicyReports(): MediaPolicyReport[] {
  return [...policies.values()].map((policy) => policy.report());
}

export interface AdaptiveMapOptions {
  policy?: MediaPolicy;
  /** A fixed limit, which wins over the policy's. */
  limit?: number;
  signal?: AbortSignal;
}

/**
 * Runs the job for each item, as many at once as the limit allows, and gives the results in the items' order.
 * It fails with the first error, and only after every running job has ended: nothing goes on behind the caller.
 */
export function adaptiveMap<T, R>(
  items: Iterable<T>,
  job: (item: T, index: number) => R | PromiseLike<R>,
  { policy, limit, signal }: AdaptiveMapOptions = {},
): Promise<R[]> {
  const list = [...items];
  if (!list.length) return Promise.resolve([]);
  policy?.begin();

  return new Promise((resolve, reject) => {
    const results = new Array<R>(list.length);
    let next = 0;
    let running = 0;
    let failure: { error: unknown } | null = null;
    let lagMs = 0;
    let lastTick = performance.now();
    let timer: unknown;

    const capacity = () => Math.max(1, Math.floor(limit ?? policy?.limit ?? 1));
    const backlog = () => next < list.length;

    async function run(index: number): Promise<void> {
      try {
        // A step later, so that a job that throws at once can't end the loop that starts it.
        results[index] = await Promise.resolve().then(() => job(list[index]!, index));
        policy?.observe(1, { backlog: backlog(), lagMs });
      } catch (error) {
        failure ??= { error };
      }
      running -= 1;
      pump();
    }

    function tick(): void {
      const now = performance.now();
      lagMs = Math.max(0, now - lastTick - WINDOW_MS);
      lastTick = now;
      policy?.observe(0, { backlog: backlog(), lagMs });
      timer = setTimeout(tick, WINDOW_MS);
      pump();
    }

    function pump(): void {
      if (signal?.aborted && !failure) {
        failure = { error: signal.reason ?? new DOMException('Media job canceled', 'AbortError') };
      }
      while (!failure && backlog() && running < capacity()) {
        running += 1;
        void run(next++);
      }
      if (running) return;
      clearTimeout(timer);
      policy?.idle();
      if (failure) reject(failure.error);
      else resolve(results);
    }

    timer = setTimeout(tick, WINDOW_MS);
    pump();
  });
}
