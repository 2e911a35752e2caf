/*
 * Drives the engine in a browser: where its worker lies, what it leaves on the private disk, how
 * colours survive, and how calls end when an engine stops or breaks. FFmpeg does the work, except
 * in the last test, which puts a fake worker in its place. The shared engine and the convert
 * folder outlive a single test. So some tests start an engine of their own, and those about
 * clean-up compare the folder's names with a list taken beforehand.
 */
import type {} from '@vitest/browser-playwright';
import { afterEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { parseProbe } from '#core/media/engine-probe.ts';
import { CONVERT_FOLDER } from './disk-outputs.ts';
import { encodeProres, loadProresEngine, runFfmpeg, runWithFiles, startDedicatedEngine } from './engine.ts';
import { isEngineCached, workerAddress } from './engine-files.ts';
import { removeAbandonedEntries } from './private-disk.ts';

/**
 * The film comes from FFmpeg's own test source, so no input file is needed. Options stand before
 * `out.mp4` because FFmpeg applies them to the next file named.
 */
const testFilm = (seconds: number, ...options: string[]) => [
  ...['-f', 'lavfi', '-i', `testsrc=size=320x180:rate=25:duration=${seconds}`, ...options, 'out.mp4'],
];

/**
 * Creating the parent lets the listing work before any run has written to disk.
 */
async function convertedFolders(): Promise<string[]> {
  const root = await navigator.storage.getDirectory();
  const parent = await root.getDirectoryHandle(CONVERT_FOLDER, { create: true });
  const names: string[] = [];
  for await (const name of parent.keys()) names.push(name);
  return names;
}

afterEach(() => void vi.unstubAllGlobals());

test('the worker of a built page lies above the build and carries its name', () => {
  const build = 'https://example.org/image-effects/v-0123456789abcdef';
  expect(workerAddress(`${build}/parts/engine.js`)).toBe(
    'https://example.org/image-effects/prores-worker.js?v=v-0123456789abcdef',
  );
  // No folder here matches `v-` and 16 hex digits, so the module's own folder is used and no query
  // is added.
  expect(workerAddress('http://localhost/src/media/engine.ts')).toBe(
    'http://localhost/src/media/prores-worker.js',
  );
});

test('a film goes to the private disk, and from there through a blob back into the engine', async () => {
  const before = await convertedFolders();
  const progress = vi.fn();
  // FFmpeg writes no `never.mp4`; asking for it must not fail the run.
  const made = await runWithFiles({
    args: testFilm(1, '-pix_fmt', 'yuv420p', '-movflags', '+faststart'),
    outputs: ['out.mp4', 'never.mp4'],
    disk: true,
    onProgress: progress,
  });
  const film = made.outputs['out.mp4'] as File;
  expect([made.code, film instanceof File]).toEqual([0, true]);
  expect(progress).toHaveBeenCalled();
  // Starting the engine has put the program into the cache before the run could begin.
  expect(await isEngineCached()).toBe(true);

  // Other pages come and go there meanwhile.
  const own = (await convertedFolders()).filter((name) => !before.includes(name));
  await removeAbandonedEntries();
  const left = await convertedFolders();
  expect(
    own.some((name) => left.includes(name)),
    'its page still uses the folder',
  ).toBe(true);

  // A quiet run must not silence the probe after it.
  await runFfmpeg(['-loglevel', 'error', '-i', 'absent.mp4']);
  // Without an output FFmpeg describes the input and ends with an error, so the log matters here
  // and not the code. The film is a blob, so it is read in place and not moved away.
  const probe = await runWithFiles({ files: [{ name: 'in.mp4', data: film }], args: ['-i', 'in.mp4'] });
  expect(probe.code).not.toBe(0);
  expect(parseProbe(probe.log)).toMatchObject({
    duration: 1,
    fps: 25,
    width: 320,
    height: 180,
    audio: null,
  });
});

test('the engine lasts for as many runs as a long export needs', async () => {
  const engine = await startDedicatedEngine();
  const args = ['-f', 'lavfi', '-i', 'sine=d=0.02', '-c:a', 'aac', '-f', 'null', '-'];
  // The runs follow one another on a single worker, so whatever one leaves behind in the engine
  // adds up over all 300.
  for (let run = 0; run < 300; run++) expect((await engine.call({ type: 'exec', args })).code).toBe(0);
  engine.terminate();
});

test('ProRes frames keep the colours of a canvas, and their alpha beside them', async () => {
  const [width, height] = [64, 36];
  const colours = [
    [255, 0, 0, 255],
    [30, 120, 240, 128],
    [250, 250, 250, 0],
  ];
  const picture = ([red, green, blue, alpha]: number[]) => {
    // Half-transparent 30, 120, 240 at alpha 128 becomes about 15, 60, 120, as a canvas would hold
    // it. At alpha 0 the colour is passed unmultiplied, since no division could bring it back.
    const multiplied = [red!, green!, blue!].map((value) => (alpha ? (value * alpha) / 255 : value));
    return Array.from({ length: width * height }, () => [...multiplied, alpha!]).flat();
  };
  // Three frames of 64 × 36 × 4 = 9216 bytes lie back to back. The request names no count, and the
  // buffer is moved away, so later checks use `colours`.
  const rgba = new Uint8Array(colours.flatMap(picture)).buffer;
  const frames = await encodeProres({ width, height, fps: 29.97, rgba });
  expect(frames.length).toBe(3);

  for (const [index, data] of frames.entries()) {
    const decoded = await runWithFiles({
      files: [{ name: 'in.bin', data }],
      args: [
        ...['-f', 'image2pipe', '-c:v', 'prores', '-i', 'in.bin', '-vf', 'scale=in_color_matrix=auto'],
        ...['-f', 'rawvideo', '-pix_fmt', 'rgba', 'out.raw'],
      ],
      outputs: ['out.raw'],
    });
    const pixels = new Uint8Array(decoded.outputs['out.raw'] as ArrayBuffer);
    // The offset is (18 × 64 + 32) × 4 = 4736. Each frame has one colour throughout, so the order
    // of rows makes no difference.
    const middle = (18 * width + 32) * 4;
    const off = colours[index]!.map((value, channel) => Math.abs(pixels[middle + channel]! - value));
    // ProRes is lossy and the conversions round, so a channel may be off by up to 3.
    expect(Math.max(...off), `frame ${index}`).toBeLessThan(4);
  }
});

test('a failed run and a full disk leave no file behind', async () => {
  const before = await convertedFolders();
  const failed = await runWithFiles({
    args: ['-i', 'absent.mp4', 'out.mp4'],
    outputs: ['out.mp4'],
    disk: true,
  });
  expect([failed.code !== 0, failed.outputs]).toEqual([true, {}]);

  // Raw video makes the film big enough: even at 1.5 bytes a pixel, 50 frames take 4.3 MB, more
  // than the 1 MB left by the first quota.
  const { usage = 0 } = await navigator.storage.estimate();
  const args = testFilm(2, '-c:v', 'rawvideo', '-f', 'nut');
  try {
    // One is full before the first byte.
    for (const quotaSize of [usage + 1_000_000, 1]) {
      await cdp().send('Storage.overrideQuotaForOrigin', { origin: location.origin, quotaSize });
      await expect(runWithFiles({ args, outputs: ['out.mp4'], disk: true })).rejects.toThrow(
        'Not enough browser storage.',
      );
    }
  } finally {
    // Leaving out the size lifts the override, which would otherwise starve the tests that follow.
    await cdp().send('Storage.overrideQuotaForOrigin', { origin: location.origin });
  }
  // A failed run rejects without waiting for its folder's removal, so the list is polled.
  await vi.waitFor(async () => expect(await convertedFolders()).toEqual(before), 20_000);
});

test('where the browser blocks site data a film is kept in memory', async () => {
  // The script below runs from a blob, whose address is no base for a relative one.
  const { href } = new URL(workerAddress(), location.href);
  const script = `
    navigator.storage.getDirectory = () => Promise.reject(new DOMException('', 'SecurityError'));
    importScripts(${JSON.stringify(href)});`;
  const blocked = URL.createObjectURL(new Blob([script]));
  // Taken before the stub, or `open` would construct itself without end.
  const { Worker } = window;
  // An arrow function can't be called with `new`; an object returned from this one becomes the
  // result.
  vi.stubGlobal('Worker', function open() {
    return new Worker(blocked);
  });
  const engine = await startDedicatedEngine();
  const { outputs } = await engine.call({
    type: 'run',
    args: testFilm(1),
    outputs: ['out.mp4'],
    disk: true,
  });
  // A `File` has no `byteLength`, so this also proves that the output came back as bytes.
  expect((outputs['out.mp4'] as ArrayBuffer).byteLength).toBeGreaterThan(1000);
  engine.terminate();
});

test('an engine stopped in the middle of a film fails its calls and leaves no file behind', async () => {
  const before = await convertedFolders();
  const engine = await startDedicatedEngine();
  let encoding = () => {};
  const started = new Promise<void>((resolve) => {
    encoding = resolve;
  });
  // The first progress report resolves `started`, so the engine is stopped while FFmpeg works on
  // 15,000 frames.
  const run = engine.call(
    { type: 'run', args: testFilm(600), outputs: ['out.mp4'], disk: true },
    [],
    encoding,
  );
  const queued = engine.call({ type: 'exec', args: ['-i', 'absent.mp4'] });
  await started;
  engine.terminate(new Error('enough'));
  // The first two calls were pending and are rejected by `terminate`; the third is refused at once
  // because the engine is dead.
  const calls = await Promise.allSettled([run, queued, engine.call({ type: 'exec', args: [] })]);
  const reasons = calls.map((call) => call.status === 'rejected' && call.reason.message);
  expect(reasons).toEqual(['enough', 'enough', 'enough']);
  await vi.waitFor(async () => expect(await convertedFolders()).toEqual(before), 8000);
});

test('a run that is given up ends its engine, which the next one does not wait for', async () => {
  const engine = await loadProresEngine();
  const giving = new AbortController();
  let encoding = () => {};
  const started = new Promise<void>((resolve) => {
    encoding = resolve;
  });
  const long = { args: testFilm(8), outputs: ['out.mp4'], onProgress: encoding, signal: giving.signal };
  const run = runWithFiles(long);
  // This call is still pending at the abort, which keeps the old engine alive until it is
  // answered.
  const queued = runFfmpeg(['-i', 'absent.mp4']);
  await started;
  giving.abort();
  await expect(run).rejects.toBe(giving.signal.reason);
  // Giving up clears the shared engine at once, before the old worker has ended.
  expect(await loadProresEngine()).not.toBe(engine);
  // Others still get what they asked it for.
  expect((await queued).log.join()).toContain('absent.mp4');
  // The answer to the last pending call ends the engine in the same message handler, so `dead` is
  // set by now.
  expect(engine.dead).toBe(giving.signal.reason);
});

test('a memory fault ends the shared engine with all its calls, and the next use starts another', async () => {
  const workers: { id: number; type: string }[][] = [];
  class FaultyWorker {
    onmessage = (_: { data: object }) => {};
    terminated = false;
    calls: { id: number; type: string }[] = [];
    constructor() {
      workers.push(this.calls);
    }
    postMessage(call: { id: number; type: string }) {
      this.calls.push(call);
      const fault = {
        ok: false,
        error: 'RuntimeError: memory access out of bounds',
        code: null,
        log: ['last line'],
      };
      // An `exec` gets no answer, so only the end of the engine can settle it.
      const answer = call.type === 'load' ? { ok: true } : call.type === 'run' ? fault : null;
      // The answer comes after `postMessage` has returned, as it does from a real worker.
      if (answer) queueMicrotask(() => this.onmessage({ data: { id: call.id, ...answer } }));
    }
    terminate() {}
  }
  // An engine left by earlier tests would be reused, and the stub never constructed.
  (await loadProresEngine()).terminate();
  vi.stubGlobal('Worker', FaultyWorker);
  const waiting = runFfmpeg([]);
  const broken = runWithFiles({ args: [] });
  // The worker sent no code; `workerError` derives it from the message.
  await expect(broken).rejects.toMatchObject({
    code: 'WASM_MEMORY_ACCESS',
    diagnostic: { workerOperation: 'run', ffmpegLog: ['last line'] },
  });
  await expect(waiting).rejects.toThrow('out of bounds');
  const next = await loadProresEngine();
  // Both calls shared the first worker, and the use after the fault made the second.
  expect([workers.length, next.dead]).toEqual([2, null]);
  next.terminate();
});
