/** Installs AI components file by file. A file counts once its bytes were checked and `installed.json` says so. */
import { mkdir, readFile, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isRecord } from '#core/base/checks.ts';
import type { AiComponentStatus } from '#core/desktop/ai-components.ts';
import { checkedDownload, type ExpectedFile } from '../system/checked-download.ts';
import { diskFull, hasRoomFor } from '../system/disk-space.ts';
import { errorMessage } from '../system/request-error.ts';
import { writeAtomic } from '../system/stored-file.ts';
import {
  AI_RUNTIME,
  type AiComponent,
  type ComponentFile,
  componentFiles,
  componentSize,
  type ModelSources,
} from './components.ts';
import { writeLicenses } from './notice.ts';

export interface InstallOptions {
  variant: string;
  /** The folder of licence texts that the application ships. */
  licenses: string;
  signal?: AbortSignal;
  /** Bytes of the files that were missing. They can also become fewer, when a source turns out to be bad. */
  onProgress?: (progress: { loaded: number; total: number; file: string }) => void;
  sources?: ModelSources | undefined;
}

/** Path → SHA-256 of the files that were checked. */
type Installed = Record<string, string>;

const recordFile = (folder: string) => join(folder, 'installed.json');

async function readInstalled(folder: string): Promise<Installed> {
  try {
    const { files } = JSON.parse(await readFile(recordFile(folder), 'utf8'));
    return isRecord(files) ? (files as Installed) : {};
  } catch {
    return {};
  }
}

/** The files are too big to be hashed again each time. */
async function isPresent(folder: string, files: Installed, file: ComponentFile): Promise<boolean> {
  if (!Object.hasOwn(files, file.path) || files[file.path] !== file.sha256) return false;
  const found = await stat(join(folder, file.path)).catch(() => null);
  return found?.isFile() === true && found.size === file.size;
}

async function missingFiles(folder: string, files: Installed, wanted: ComponentFile[]) {
  const present = await Promise.all(wanted.map((file) => isPresent(folder, files, file)));
  return wanted.filter((_, index) => !present[index]);
}

/** `root` holds the folders of all components. */
export async function componentStatus(root: string, component: AiComponent): Promise<AiComponentStatus> {
  const { key, name, model } = component;
  const dir = join(root, name);
  const files = await readInstalled(dir);
  const status: AiComponentStatus = {
    ...{ key, name, dir, installed: {}, sizes: {}, model },
    runtime: AI_RUNTIME,
  };
  for (const variant of Object.keys(component.weights)) {
    const missing = await missingFiles(dir, files, componentFiles(component, variant));
    status.installed[variant] = missing.length === 0;
    status.sizes[variant] = componentSize(component, variant);
  }
  return status;
}

/** Downloads what the variant lacks. */
export async function installComponent(
  root: string,
  component: AiComponent,
  { variant, licenses, signal, onProgress, sources }: InstallOptions,
): Promise<AiComponentStatus> {
  const folder = join(root, component.name);
  const wanted = componentFiles(component, variant, sources);
  const files = await readInstalled(folder);
  const missing = await missingFiles(folder, files, wanted);
  const total = missing.reduce((sum, { size }) => sum + size, 0);
  // Filled to the brim, the disk would take no save of a project either.
  if (total && !(await hasRoomFor(missing, folder))) throw diskFull();
  let loaded = 0;
  for (const file of missing) {
    const report = () => onProgress?.({ loaded, total, file: file.path });
    const before = loaded;
    await mkdir(dirname(join(folder, file.path)), { recursive: true });
    report();
    await download(file, join(folder, file.path), signal, (bytes) => {
      loaded = before + bytes;
      report();
    });
    files[file.path] = file.sha256;
    await writeAtomic(recordFile(folder), JSON.stringify({ files }, null, 1));
  }
  await writeLicenses(component, folder, licenses);
  return componentStatus(root, component);
}

function checkCancelled(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw Object.assign(new Error('Cancelled'), { code: 'CANCELLED' });
}

async function download(
  { path, size, sha256, sources }: ComponentFile,
  target: string,
  signal: AbortSignal | undefined,
  onBytes: (bytes: number) => void,
): Promise<void> {
  const part = `${target}.part`;
  const differs = (bytes: number, digest: string) =>
    `content does not match (${bytes} bytes, sha256 ${digest.slice(0, 12)}…)`;
  const expected: ExpectedFile = {
    ...{ sha256, limit: size, differs },
    refused: (status) => `HTTP ${status}`,
    tooLarge: () => `content does not match (more than ${size} bytes)`,
  };
  const failures: string[] = [];
  for (const address of sources) {
    checkCancelled(signal);
    try {
      // An application that was killed may have left one.
      await rm(part, { force: true });
      await checkedDownload(address, part, expected, { signal, onProgress: onBytes });
      await rename(part, target);
      return;
    } catch (error) {
      onBytes(0);
      checkCancelled(signal);
      failures.push(`${address}: ${failureText(error)}`);
    }
  }
  throw Object.assign(new Error([`Could not download ${path}`, ...failures].join('\n')), {
    code: 'DOWNLOAD_FAILED',
    sources: failures,
  });
}

/** The built-in client says only that it failed, and keeps the reason beside. */
function failureText(error: unknown): string {
  const cause = error instanceof Error ? error.cause : undefined;
  return cause ? `${errorMessage(error)} (${errorMessage(cause)})` : errorMessage(error);
}

export async function removeComponent(root: string, component: AiComponent): Promise<AiComponentStatus> {
  await rm(join(root, component.name), { recursive: true, force: true, maxRetries: 5 });
  return componentStatus(root, component);
}
