/** What the browser's processes use: processor time from the browser, memory from the system. */
import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { promisify } from 'node:util';
import type { Protocol } from 'devtools-protocol';
import type { DevTools, DevToolsSession } from './devtools.ts';
import type { ProcessUsage } from './host.ts';

const run = promisify(execFile);

/** Its `cpuTime` is in seconds since it began. */
type BrowserProcess = Protocol.SystemInfo.ProcessInfo;

export interface ProcessMeter {
  pageUsage(page: DevToolsSession): Promise<ProcessUsage | null>;
  gpuUsage(): Promise<ProcessUsage | null>;
}

export function createProcessMeter(devTools: () => Promise<DevTools>): ProcessMeter {
  /** By process id. */
  const lastSamples = new Map<number, { at: number; cpuTime: number }>();

  async function processes(): Promise<BrowserProcess[]> {
    const tools = await devTools();
    return (await tools.send('SystemInfo.getProcessInfo')).processInfo;
  }

  async function measure({ id, type, cpuTime }: BrowserProcess): Promise<ProcessUsage> {
    const at = performance.now();
    const last = lastSamples.get(id);
    lastSamples.set(id, { at, cpuTime });
    const percentCPUUsage = last && at > last.at ? ((cpuTime - last.cpuTime) * 1e5) / (at - last.at) : 0;
    return {
      pid: id,
      type,
      cpu: { percentCPUUsage, cumulativeCPUUsage: cpuTime },
      memory: { workingSetSize: await residentMemory(id) },
    };
  }

  return {
    async pageUsage(page) {
      // No command names a page's process. But both sides count its time, and no two processes have used the same.
      await page.send('Performance.enable');
      const { metrics } = await page.send('Performance.getMetrics');
      const used = metrics.find(({ name }) => name === 'ProcessTime')?.value ?? 0;
      const renderers = (await processes()).filter(({ type }) => type === 'renderer');
      const distance = ({ cpuTime }: BrowserProcess) => Math.abs(cpuTime - used);
      const own = renderers.sort((a, b) => distance(a) - distance(b))[0];
      return own ? measure(own) : null;
    },
    async gpuUsage() {
      const gpu = (await processes()).find(({ type }) => type === 'GPU');
      return gpu ? measure(gpu) : null;
    },
  };
}

/** KiB; 0 where it can't be read. */
async function residentMemory(pid: number): Promise<number> {
  try {
    if (process.platform === 'linux') {
      return Number(/^VmRSS:\s*(\d+)/m.exec(await readFile(`/proc/${pid}/status`, 'utf8'))?.[1] ?? 0);
    }
    if (process.platform === 'win32') return 0;
    return Number((await run('ps', ['-o', 'rss=', '-p', String(pid)])).stdout);
  } catch {
    return 0;
  }
}
