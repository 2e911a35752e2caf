/** Hosts one FFmpeg core and serves one request at a time. Built as a classic script: the core needs one. */
import { createSerialQueue } from '#core/base/serial-queue.ts';
import { DISK_MOUNT, openDiskOutputs } from './disk-outputs.ts';
import type {
  EngineMessage,
  EngineOperation,
  EngineReplies,
  EngineRequests,
  EngineTexts,
  ProresInput,
} from './engine-protocol.ts';
import { memoryFault } from './engine-protocol.ts';
import type { FfmpegCore } from './ffmpeg-core.ts';
import { splitProresFrames, straightenFrames } from './prores-frames.ts';

declare function importScripts(address: string): void;
declare const createFFmpegCore: (options: { mainScriptUrlOrBlob: string }) => Promise<FfmpegCore>;

/**
 * The oldest line goes when one more arrives, so a long run can't fill the memory with its log.
 */
const LOG_LINES = 200;
const INPUTS = '/inputs';
/** The encoder takes a frame's colour tags from the picture, not from its own options. */
const TAGGED = 'setparams=color_primaries=bt709:color_trc=bt709:colorspace=bt709';

let core: FfmpegCore;
let stack: ReturnType<typeof stackOf>;
let log: string[] = [];
/**
 * Requests share the core, its file system and the log, and some wait for the disk midway. In a
 * queue, none begins before the one ahead is done.
 */
const pending = createSerialQueue();
let texts: EngineTexts = {
  parse: 'Could not parse ProRes frames',
  disk: 'This browser does not support conversion to disk. Use a recent version of Chrome or Edge.',
  full: 'Not enough browser storage.',
  encode: 'ProRes encoding failed: ',
  unknown: 'Unknown operation: ',
};

self.onmessage = ({ data }: MessageEvent<EngineMessage>) => {
  void pending.run(() => serve(data));
};

async function serve(message: EngineMessage): Promise<void> {
  const { id } = message;
  // Texts sent once stay in use for later messages that bring none.
  texts = message.texts ?? texts;
  try {
    // The transfer list is taken out of the reply: its buffers are moved to the page, not copied.
    const { transfer = [], ...reply } = await answer(message);
    self.postMessage({ id, ok: true, ...reply }, { transfer });
  } catch (error) {
    // What is thrown need not be an Error: a bare number 7 becomes an Error with the message "7".
    const { name, message, stack } = error instanceof Error ? error : new Error(String(error));
    const text = name === 'QuotaExceededError' ? texts.full : message;
    // The code is derived from the text. The encoder pool decides by it whether to try a batch
    // again.
    self.postMessage({ id, ok: false, error: text, stack, code: memoryFault(text), log });
  }
}

type Answer<T> = Promise<T & { transfer?: Transferable[] }>;

async function answer(message: EngineMessage): Answer<EngineReplies[EngineOperation]> {
  switch (message.type) {
    case 'load':
      return load(message);
    case 'exec':
      // `log` must be read after the run, since execute() puts a new array in its place.
      return { code: execute(message.args), log };
    case 'encode':
      return encode(message);
    case 'run':
      return run(message, (progress) => self.postMessage({ id: message.id, progress }));
    default:
      throw new Error(texts.unknown + (message as { type: string }).type);
  }
}

async function load({ coreURL, wasmURL }: EngineRequests['load']): Answer<EngineReplies['load']> {
  importScripts(coreURL);
  // The loader gets the address of the WASM file as base64 JSON behind the "#", which is not part
  // of what is requested from the server.
  core = await createFFmpegCore({ mainScriptUrlOrBlob: `${coreURL}#${btoa(JSON.stringify({ wasmURL }))}` });
  // The loader's text is fetched as well, because only there the short names of the stack
  // functions can be found.
  stack = stackOf(core, await (await fetch(coreURL)).text());
  core.setLogger(({ message }) => {
    // The core says this after every run, also a good one.
    if (message === 'Aborted()') return;
    log.push(message);
    if (log.length > LOG_LINES) log.shift();
  });
  return {};
}

/**
 * FFmpeg ends every run by jumping out of its program, which leaves a piece of the small stack behind: after some
 * hundred runs none would be left, and memory be overwritten. The loader names the functions that put it back.
 */
function stackOf({ asm }: FfmpegCore, loader: string): { save(): number; restore(pointer: number): void } {
  const named = (name: string) => {
    // From `(stackSave=Module["asm"]["ab"])` this takes "ab", the name under which the core
    // exports the function.
    const short = new RegExp(`\\(${name}=Module\\["asm"\\]\\["(\\w+)"\\]\\)`).exec(loader)?.[1];
    const found = short && asm[short];
    // Fails while loading rather than after many runs.
    if (!found) throw new Error(`FFmpeg has no ${name}`);
    return found;
  };
  const [save, restore] = [named('stackSave'), named('stackRestore')];
  return { save: () => save(), restore: (pointer) => void restore(pointer) };
}

/** Runs FFmpeg to its end and gives its exit status. */
function execute(args: readonly string[]): number {
  // A new array, so that a reply carries the lines of its own run alone.
  log = [];
  let code: number;
  const pointer = stack.save();
  try {
    // A reset keeps the log level of the last run, which may have hidden what a probe reads.
    core.exec('-loglevel', 'info', ...args);
    code = core.ret;
  } catch (error) {
    // A broken core may fail to reset too. The first error is the one to report.
    attempt(() => core.reset());
    throw error;
  } finally {
    // Runs after good and failed runs alike, as both leave the stack pointer moved.
    stack.restore(pointer);
  }
  core.reset();
  return code;
}

function attempt(step: () => void): void {
  try {
    step();
  } catch {
    // Only tidies up.
  }
}

async function encode({ width, height, fps, rgba }: ProresInput): Answer<EngineReplies['encode']> {
  const { FS } = core;
  try {
    const frames = new Uint8Array(rgba);
    // Works in place on the worker's own buffer, before the encoder sees it.
    straightenFrames(frames, width, height);
    FS.writeFile('in.raw', frames);
    const code = execute([
      ...['-hide_banner', '-loglevel', 'error'],
      ...[
        '-f',
        'rawvideo',
        '-pix_fmt',
        'rgba',
        '-s',
        `${width}x${height}`,
        '-r',
        String(fps),
        '-i',
        'in.raw',
      ],
      ...['-vf', `scale=out_color_matrix=bt709:out_range=tv,format=yuva444p10le,${TAGGED}`],
      ...['-c:v', 'prores_ks', '-profile:v', '4444', '-alpha_bits', '16', '-vendor', 'apl0'],
      ...['-color_primaries', 'bt709', '-color_trc', 'bt709', '-colorspace', 'bt709'],
      ...['-f', 'rawvideo', 'out.bin'],
    ]);
    // Frees the raw frames before the output is read into memory too. The second unlink below then
    // fails, which attempt() swallows.
    FS.unlink('in.raw');
    if (code !== 0) throw new Error(texts.encode + log.slice(-3).join(' '));
    const encoded = splitProresFrames(FS.readFile('out.bin'), texts.parse);
    // Each frame was sliced into a buffer of its own, so each can be moved.
    return { frames: encoded, transfer: encoded };
  } finally {
    for (const name of ['in.raw', 'out.bin']) attempt(() => FS.unlink(name));
  }
}

/**
 * Blobs are mounted and other inputs written to memory, then FFmpeg runs with their names replaced
 * by paths. Outputs go to the disk if asked and possible, else to memory. A failed run is no error
 * here: the caller gets its exit status and log.
 */
async function run(
  request: EngineRequests['run'] & { folder?: string },
  report: (progress: number) => void,
): Answer<EngineReplies['run']> {
  const { files = [], args, outputs = [], folder = crypto.randomUUID() } = request;
  const { FS } = core;
  const blobs = files.flatMap(({ name, data }) => (data instanceof Blob ? [{ name, data }] : []));
  const buffers = files.flatMap(({ name, data }) => (data instanceof Blob ? [] : [{ name, data }]));
  const paths = new Map(blobs.map(({ name }) => [name, `${INPUTS}/${name}`]));
  let disk: Awaited<ReturnType<typeof openDiskOutputs>> | null = null;
  try {
    if (blobs.length) {
      FS.mkdir(INPUTS);
      // WORKERFS reads a blob piece by piece as FFmpeg asks for it, so a large film need not fit
      // into memory.
      FS.mount(FS.filesystems.WORKERFS, { blobs }, INPUTS);
    }
    for (const { name, data } of buffers) FS.writeFile(name, bytesOf(data));
    if (request.disk && outputs.length) {
      // Null where site data are blocked; the outputs then stay in memory under their plain names.
      disk = await openDiskOutputs(core, outputs, folder, texts.disk).catch(unlessBlocked);
      if (disk) for (const name of outputs) paths.set(name, `${DISK_MOUNT}/${name}`);
    }
    core.setProgress(({ progress }) => {
      // Values outside 0 to 1, NaN among them, are not passed on.
      if (progress >= 0 && progress <= 1) report(progress);
    });
    // Only an argument that is exactly a file's name is replaced: `a.mov` is, `concat:a.mov` is
    // not.
    const code = execute(args.map((argument) => paths.get(argument) ?? argument));
    if (disk) {
      // Checked before the exit status, so that a full disk is reported as such. The disk is still
      // set, so the cleanup aborts it.
      if (disk.refused()) throw new Error(texts.full);
      const written = code === 0 ? await disk.finish() : await disk.abort();
      // Tells the cleanup that nothing is left to abort. If finish() throws, this is skipped and
      // the abort still runs.
      disk = null;
      return { code, log, outputs: written ?? {} };
    }
    // A run may have made only some of its outputs; the others are left out of the reply.
    const written = outputs.filter((name) => FS.analyzePath(name).exists);
    const made = written.map((name) => [name, FS.readFile(name).buffer] as const);
    return { code, log, outputs: Object.fromEntries(made), transfer: made.map(([, data]) => data) };
  } finally {
    // Later runs on this core must not report progress under this request's id.
    core.setProgress(() => {});
    await disk?.abort().catch(() => {});
    if (blobs.length) {
      // The folder can be removed only once nothing is mounted on it.
      attempt(() => FS.unmount(INPUTS));
      attempt(() => FS.rmdir(INPUTS));
    }
    // The core lives on, so files left in memory would take room from the next runs. Names that
    // don't exist are passed over.
    for (const name of [...buffers.map((file) => file.name), ...outputs]) attempt(() => FS.unlink(name));
  }
}

/** Whoever blocks site data has no private disk. Memory has room for all but long films. */
function unlessBlocked(error: Error): null {
  // Other errors go on to the caller instead of turning a disk job into one in memory.
  if (error.name !== 'SecurityError') throw error;
  return null;
}

function bytesOf(data: ArrayBuffer | ArrayBufferView): Uint8Array {
  // A view may cover only part of its buffer, so its offset and length are kept.
  return ArrayBuffer.isView(data)
    ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
    : new Uint8Array(data);
}
