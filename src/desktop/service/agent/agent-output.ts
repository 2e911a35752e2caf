/** The file that an export of an agent is written to while the editor renders it, and its publication with a receipt. */
import { createHash, type Hash } from 'node:crypto';
import { type FileHandle, mkdir, open, realpath, rename, rm, writeFile } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import type { AgentOp, CommandArgs, OutputStart } from '#core/agent/types.ts';
import { EXPORT_EXTENSIONS } from '#core/formats/export-formats.ts';
import { pieces } from '../../system/request-body.ts';

const MAX_CHUNK_BYTES = 8 * 1024 * 1024;

/** What the output was rendered from, and by what. */
export type OutputFacts = Pick<OutputStart, 'settings' | 'rendererBuild'> & { editorRevision: string };

export interface AgentOutput extends OutputFacts {
  readonly bytes: number;
  /** Takes the next bytes of the file from a request's body. `check` throws once the command has ended. */
  append(request: IncomingMessage, check: () => void): Promise<void>;
  /** Puts everything on the disk; nothing can follow. */
  finish(): Promise<void>;
  /** Moves the file to its place, with its receipt beside it. */
  publish(receipt: OutputReceipt): Promise<Published>;
  /** Deletes the file unless it was published. */
  drop(): Promise<void>;
}

export interface OutputReceipt {
  projectId: string;
  /** What the editor inspected by its own account. */
  editorRevision: unknown;
  requestedRevision: unknown;
  /** What the agent looked at before. */
  inspectionRequests: readonly object[];
}

export interface Published {
  path: string;
  receipt: string;
  output: { path: string; bytes: number; sha256: string };
  settings: OutputFacts['settings'];
  renderer: string;
}

export const UNFINISHED = 'The editor did not finish its official output';
const OWN_EXPORTER = /^\/image-effects\/(?:v-[0-9a-f]+\/)?exporter\.js$/;
const RENDERER = 'vimbrel-editor/exportProject';

/** A picture that an agent had made to look at the project. */
export interface Inspection {
  op: AgentOp;
  /** The revision it showed. */
  editorRevision: string;
  path: string | undefined;
  at: string;
}

interface ExportTarget {
  projectId: string;
  /** On the disk now. */
  revision: string;
  inspections: readonly Inspection[];
}

/** Refuses an export of what the agent didn't ask for, hasn't seen, or that another renderer made. */
export function checkOutputStart(
  start: Partial<OutputStart>,
  args: CommandArgs,
  { projectId, revision, inspections }: ExportTarget,
): OutputFacts {
  const { settings, rendererBuild } = start;
  const isLoaded =
    start.projectId === projectId &&
    start.editorRevision === revision &&
    (args.revision === revision || args.revision === start.appliedRevision) &&
    !start.pendingChanges &&
    !start.unsaved;
  if (!isLoaded) throw new Error('The requested project must be saved and loaded before export');
  const hasSeen = (...ops: AgentOp[]) =>
    inspections.some((seen) => ops.includes(seen.op) && seen.editorRevision === revision);
  if (args.format !== 'wav' && args.format !== 'mp3' && !hasSeen('sheet', 'frame')) {
    throw new Error('Inspect this revision with sheet or frame before export');
  }
  if (settings?.hasAudio && !hasSeen('audio')) {
    throw new Error('Inspect this revision with audio before export');
  }
  const isOwn = typeof rendererBuild === 'string' && OWN_EXPORTER.test(rendererBuild);
  if (!settings || settings.format !== args.format || !isOwn) {
    throw new Error('Invalid editor output settings');
  }
  return { settings, rendererBuild, editorRevision: revision };
}

/** The folder for pictures and films, which must really lie in the project. */
export async function rendersFolder(root: string, message: string): Promise<string> {
  const folder = join(root, 'renders');
  await mkdir(folder, { recursive: true });
  if ((await realpath(folder)) !== folder) throw new Error(message);
  return folder;
}

export async function openOutput(root: string, id: string, facts: OutputFacts): Promise<AgentOutput> {
  const folder = await rendersFolder(root, 'Output folder must be inside this project');
  const temporary = join(folder, `.export-${id}.tmp`);
  const hash: Hash = createHash('sha256');
  let file: FileHandle | null = await open(temporary, 'wx', 0o600);
  let bytes = 0;

  function writable(): FileHandle {
    if (!file) throw new Error('Output is not writable');
    return file;
  }

  return {
    ...facts,
    get bytes() {
      return bytes;
    },

    async append(request, check) {
      const target = writable();
      let received = 0;
      for await (const piece of pieces(request)) {
        check();
        received += piece.length;
        if (received > MAX_CHUNK_BYTES) throw new Error('Output chunk too large');
        for (let written = 0; written < piece.length; ) {
          const { bytesWritten } = await target.write(piece, written);
          if (!bytesWritten) throw new Error('Incomplete output write');
          written += bytesWritten;
        }
        hash.update(piece);
        bytes += piece.length;
      }
    },

    async finish() {
      const target = writable();
      await target.sync();
      file = null;
      await target.close();
    },

    async publish({ projectId, editorRevision: replied, requestedRevision, inspectionRequests }) {
      if (file) throw new Error(UNFINISHED);
      if (replied !== facts.editorRevision) {
        throw new Error('Project changed during export; inspect and export the current revision again');
      }
      if (!bytes) throw new Error('The editor output is empty');
      const { settings, rendererBuild, editorRevision } = facts;
      const extension = EXPORT_EXTENSIONS[settings.format];
      const path = `renders/export-${id}.${extension}`;
      const output = { path, bytes, sha256: hash.digest('hex') };
      const receipt = {
        format: 'vimbrel-export-receipt',
        version: 1,
        renderer: RENDERER,
        rendererBuild,
        projectId,
        requestedRevision,
        editorRevision,
        diskRevision: editorRevision,
        createdAt: new Date().toISOString(),
        settings,
        output,
        inspectionRequests,
        review: { visual: 'not-attested', listening: 'not-attested' },
      };
      try {
        await writeReceipt(`${temporary}.json`, receipt);
        await rename(temporary, join(root, path));
        await rename(`${temporary}.json`, join(root, `${path}.json`));
      } catch (error) {
        await rm(join(root, path), { force: true });
        await rm(`${temporary}.json`, { force: true });
        throw error;
      }
      return { path, receipt: `${path}.json`, output, settings, renderer: RENDERER };
    },

    async drop() {
      const left = file;
      file = null;
      await left?.close().catch(() => {});
      await rm(temporary, { force: true });
    },
  };
}

/** Receipts are written once and never changed. */
export function writeReceipt(file: string, receipt: object): Promise<void> {
  return writeFile(file, `${JSON.stringify(receipt, null, 2)}\n`, { flag: 'wx' });
}
