/** What the page's media limits know of the machine: the desktop's figures, or what the browser tells. */
import { configureMediaResources, type MediaResources } from '#core/media/adaptive-media.ts';
import { desktop } from '../kit/desktop.ts';

const PROBE_MS = 2000;
const MIB_PER_GIB = 1024;

let known: MediaResources | null = null;
let probe: Promise<void> | null = null;
let lastProbe = Number.NEGATIVE_INFINITY;

function startProbe(): void {
  if (!desktop?.mediaResources || probe || performance.now() - lastProbe < PROBE_MS) return;
  lastProbe = performance.now();
  probe = desktop
    .mediaResources()
    .then(
      (answer) => {
        known = answer;
      },
      () => {},
    )
    .finally(() => {
      probe = null;
    });
}

/** Never waits: the answer of a probe that it starts serves later reads. */
export function browserMediaResources(): MediaResources {
  startProbe();
  if (known) return known;
  const { hardwareConcurrency, deviceMemory } = navigator as Navigator & { deviceMemory?: number };
  return {
    cpus: hardwareConcurrency || 4,
    totalMemoryBytes: deviceMemory ? deviceMemory * MIB_PER_GIB * 2 ** 20 : null,
  };
}

/** Lets the limits see the desktop's real figures before heavy work starts. */
export async function prepareMediaResources(): Promise<void> {
  startProbe();
  await probe;
}

export function installMediaResources(): void {
  configureMediaResources(browserMediaResources);
  void prepareMediaResources();
}
