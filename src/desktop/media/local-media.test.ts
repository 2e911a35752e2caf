/*
 * Runs the local media service with real ffmpeg and ffprobe on short films and sounds that FFmpeg
 * generates itself. The tests share one project folder and, unless they name another, one cache,
 * so a result can stem from an earlier test, and some read films that an earlier test made. The
 * service and the list of statuses are new for each test. Failures, full disks and slow runs come
 * from shell scripts that catch certain command lines and pass the rest on to the real program;
 * these tests take a cache of their own so that nothing is answered from earlier work.
 */
import { execFile, execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { hasLooseAlpha } from '#core/formats/webm-reader.ts';
import { resolveProjectPath } from '../service/project-paths.ts';
import { createLocalMedia, type LocalMedia, type LocalMediaOptions } from './local-media.ts';
import { createMediaJobs, type MediaStatus } from './media-jobs.ts';

let folder: string;
let root: string;
let media: LocalMedia;
let statuses: MediaStatus[];

const make = (name: string, ...args: string[]) =>
  promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...args, join(root, name)]);
const lavfi = (source: string) => ['-f', 'lavfi', '-i', source];

beforeAll(async () => {
  // The temporary folder may lie behind a symbolic link, as on macOS; resolving it first keeps
  // later paths comparable.
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'media-')));
  root = join(folder, 'project');
  mkdirSync(root);
  // Later tests count on these properties: odd.mkv has an odd width and height, tall.mp4 is far
  // larger than a scrub copy, tone.wav is mono and lasts 2 s, and alpha.mov is red at half
  // opacity.
  await Promise.all([
    make('odd.mkv', ...lavfi('testsrc=s=321x181:r=10:d=1'), ...lavfi('sine=d=1'), '-c:v', 'libx264'),
    make('plays.mov', ...lavfi('testsrc=s=320x180:r=10:d=1'), '-pix_fmt', 'yuv420p'),
    make('tall.mp4', ...lavfi('testsrc=s=1080x1920:r=5:d=0.4'), '-preset', 'ultrafast'),
    make('tone.wav', ...lavfi('sine=frequency=440:d=2'), '-ac', '1'),
    make('alpha.mov', ...lavfi('color=red@0.5:s=64x64:r=5:d=0.4,format=rgba'), '-c:v', 'qtrle'),
  ]);
});
afterAll(() => rmSync(folder, { recursive: true }));

beforeEach(() => {
  statuses = [];
  media = service();
});

const service = (options: Partial<LocalMediaOptions> = {}) =>
  createLocalMedia({
    root,
    inside: resolveProjectPath,
    cache: join(folder, 'cache'),
    // Looks the variable up at each call, so statuses go to the list of the test that is running,
    // also from a service with other options.
    onStatus: (status) => statuses.push(status),
    ...options,
  });

/** Films whose every frame shows its own number, one stripe a bit. */
describe('the frame that a time falls in', () => {
  // Column X of the 16 pixels is white where bit X of the frame number N is set, and each column
  // is then widened to 8 pixels. Frame 5, binary 101, has white at pixels 0 to 7 and 16 to 23.
  const stripes = "geq=lum='if(mod(floor(N/pow(2,X)),2),235,16)':cb=128:cr=128,scale=128:16:flags=neighbor";
  // Reads the red value in the middle of each stripe, where blurred edges do not reach, and adds
  // up the bits. `row` counts rows of pixels, so in a stream of pictures 16 rows high, row 16 is
  // the top of the second one.
  const number = (rgba: Buffer, row = 0) =>
    Array.from({ length: 16 }, (_, bit) =>
      rgba[(row * 128 + bit * 8 + 4) * 4]! > 128 ? 1 << bit : 0,
    ).reduce((sum, bit) => sum + bit);

  test.concurrent.each([
    ['30000/1001', 30_000 / 1001, [0, 1, 499, 517, 1499]],
    ['24000/1001', 24_000 / 1001, [0, 3357, 3399]],
    ['25', 25, [0, 7, 49]],
  ])('at %s', async (rate, fps, wanted) => {
    // The cases run at the same time, so each needs a file name of its own; their last frames
    // differ.
    const name = `numbers-${wanted.at(-1)}.mp4`;
    const count = String(wanted.at(-1)! + 1);
    await make(
      name,
      ...lavfi(`color=s=16x2:r=${rate},${stripes}`),
      // With a sound beside them FFmpeg fills a gap before the first picture.
      ...lavfi(`anullsrc=r=8000:cl=mono:d=${Number(count) / fps - 0.2}`),
      '-frames:v',
      count,
      '-preset',
      'ultrafast',
    );
    // A hundredth of a frame past its start: at 25 a second, frame 7 begins at 0.28 s and is asked
    // for at 0.2804 s. The time 9999 lies far past the end and must give the last frame.
    const times = [...wanted.map((frame) => (frame + 0.01) / fps), 9999];
    const files = await Promise.all(times.map((time) => media.frame(name, { time, raw: true })));
    expect(files.map((file) => number(readFileSync(file)))).toEqual([...wanted, wanted.at(-1)]);

    const start = wanted[1]!;
    // Here the start is the frame's own time without any margin, so a rounding error would show as
    // a neighbouring frame.
    const { stream } = await media.frames(name, { start: start / fps, width: 128, height: 16 });
    const bytes: Buffer[] = [];
    for await (const piece of stream) bytes.push(piece);
    const all = Buffer.concat(bytes);
    // Everything from `start` to the last frame, at 4 bytes a pixel: for 25 a second that is 43
    // frames of 8192 bytes, 352,256 in all.
    expect(all.length).toBe((wanted.at(-1)! + 1 - start) * 128 * 16 * 4);
    expect([number(all), number(all, 16)]).toEqual([start, start + 1]);
  });

  test('stays the last one while the sound goes on', async () => {
    const sources = [...lavfi(`color=s=16x2:r=10,${stripes}`), ...lavfi('sine=d=9')];
    // Twelve pictures end at 1.2 s while the sound lasts 9 s. At 8 s the film still goes on, and
    // its last picture is number 11, counted from 0.
    await make('short.mp4', ...sources, '-frames:v', '12', '-preset', 'ultrafast');
    expect(number(readFileSync(await media.frame('short.mp4', { time: 8, raw: true })))).toBe(11);
  });
});

describe('what the page can play', () => {
  test('is played as it is', async () => {
    const prepared = await media.prepare('plays.mov');
    expect(prepared).toMatchObject({ proxy: false, path: 'plays.mov', video: { width: 320 } });
    // No `convert` in between: the original is handed out without a copy being made.
    expect(statuses.map(({ phase }) => phase)).toEqual(['probe', 'ready']);
    expect(await media.prepare('tone.wav')).toMatchObject({ proxy: false, video: null });
  });

  test.each([
    ['sound.aac', []],
    ['sound.mp3', ['-q:a', '2', '-write_xing', '0']],
  ])('lasts as long as it does where it does not tell that: %s', async (name, options) => {
    // Three seconds of noise and five of silence make the bit rate uneven, so a length guessed
    // from the file's size and its first stretch would be far from 8 s.
    await make(name, ...lavfi("aevalsrc='if(lt(t,3),random(0),0)':d=8"), ...options);
    const { proxy, duration } = await media.prepare(name);
    expect([proxy, Math.round(duration)]).toEqual([true, 8]);
  });

  test('is made once for the rest, and copied into each project that asks', async () => {
    const prepared = await media.prepare('odd.mkv');
    const { key } = prepared;
    expect(prepared).toMatchObject({
      proxy: true,
      name: 'proxy.mp4',
      path: `media/${key}-proxy.mp4`,
      original: 'odd.mkv',
      video: { width: 320, height: 180 },
    });
    expect(await media.probe(prepared.path)).toMatchObject({ video: { codec: 'h264', width: 320 } });
    expect(statuses).toContainEqual({ phase: 'convert', path: 'odd.mkv', progress: 0 });
    // The exact list also shows that no temporary file stayed behind.
    expect(readdirSync(join(folder, 'cache', 'media', key!))).toEqual(['length.json', 'proxy.mp4']);

    const other = join(folder, 'other');
    mkdirSync(other);
    execFileSync('cp', [join(root, 'odd.mkv'), join(other, 'renamed.mkv')]);
    // This program does not exist, so any run of it would fail. The copy has to come from the
    // shared cache, found by the content although folder and name differ.
    const second = service({ root: other, ffmpeg: '/no/such/program' });
    expect(await second.prepare('renamed.mkv')).toMatchObject({ key, path: prepared.path });
    expect(existsSync(join(other, prepared.path))).toBe(true);
  });

  // Such a file starts with an index that lists no samples; they are described piece by piece in
  // the fragments that follow.
  const fragments = ['-pix_fmt', 'yuv420p', '-movflags', 'frag_keyframe+empty_moov', '-c:a', 'pcm_s16le'];
  const unnamed = ['-pix_fmt', 'yuv420p', '-c:v', 'libvpx-vp9', '-deadline', 'realtime', '-c:a', 'libopus'];
  test.each([
    ['lies in fragments, whatever its sound', 'fragments.mov', fragments, 'h264', 'aac'],
    ['leaves its colours open, with the sound that it has', 'unnamed.webm', unnamed, 'vp9', 'opus'],
  ])('is put in order where it %s', async (_, name, options, pictures, sound) => {
    await make(name, ...lavfi('testsrc=s=320x180:r=10:d=1'), ...lavfi('sine=d=1'), ...options);
    const { path, proxy } = await media.prepare(name);
    expect(proxy).toBe(true);
    // PCM sound comes out as AAC, whereas H.264, VP9 and Opus keep their codec.
    expect(await media.probe(path)).toMatchObject({ video: { codec: pictures }, audio: { codec: sound } });
  });

  test('keeps the pictures of a Matroska recording', async () => {
    const film = [...lavfi('testsrc=s=1280x720:r=5:d=1'), ...lavfi('sine=d=1'), '-pix_fmt', 'yuv420p'];
    await make('recording.mkv', ...film);
    const { path, proxy } = await media.prepare('recording.mkv');
    expect(proxy).toBe(true);
    // With `-c copy` the hash covers the encoded packets, not decoded pictures. Equal hashes
    // therefore mean that the pictures were not encoded a second time.
    const pictures = (name: string) =>
      execFileSync('ffmpeg', [
        ...['-v', 'error', '-i', join(root, name)],
        ...['-map', '0:v', '-c', 'copy', '-f', 'streamhash', '-'],
      ]).toString();
    expect(pictures(path)).toBe(pictures('recording.mkv'));
  });

  // Both kinds can be read up to the break. An ordinary MP4 has its index written at the end, and
  // would lose it with the cut.
  test.each([
    ['broken.mp4', ['-movflags', 'frag_keyframe+empty_moov']],
    ['broken.mkv', []],
  ])('ends where a recording broke off, without a part of a picture: %s', async (name, options) => {
    const film = [...lavfi('testsrc=s=320x180:r=10:d=4'), '-pix_fmt', 'yuv420p', '-g', '10'];
    await make(name, ...film, ...options);
    const file = join(root, name);
    // Cutting by size takes no heed of packets, so the last picture is most likely incomplete.
    truncateSync(file, Math.round(statSync(file).size * 0.7));
    const { path, duration } = await media.prepare(name);
    // The promised length must match the copy that was made, to within one and a half pictures at
    // 10 a second.
    expect(Math.abs(duration - (await media.probe(path)).duration)).toBeLessThan(0.15);
    const look = ['-v', 'error', '-i', join(root, path), '-f', 'null', '-'];
    // Decodes the whole copy and throws the pictures away; at this log level a damaged one would
    // leave a message on stderr.
    expect((await promisify(execFile)('ffmpeg', look)).stderr).toBe('');
  });

  test('shows its pictures where its alpha channel is empty', async () => {
    const clear = ['-vf', 'format=rgba,colorchannelmixer=aa=0', '-pix_fmt', 'yuva420p'];
    // libvpx cannot encode transparency together with alternate reference frames, hence
    // `-auto-alt-ref 0`.
    const encode = ['-c:v', 'libvpx', '-auto-alt-ref', '0', '-b:v', '2M'];
    await make('empty.webm', ...lavfi('color=red:s=64x64:r=5:d=1'), ...clear, ...encode);
    expect(await media.prepare('empty.webm')).toMatchObject({ alpha: false, name: 'proxy.mp4' });
    const [red, , , alpha] = readFileSync(await media.frame('empty.webm', { time: 0.5, raw: true }));
    // The first pixel must be red and fully opaque, although the file itself says that it is fully
    // transparent.
    expect([red! > 200, alpha]).toEqual([true, 255]);
  });

  test('is made anew where its alpha has key pictures of its own', async () => {
    // Its colours change at once after 2.2 s, its opacity never does.
    const turned = 'if(lt(T,2.2),p(X,Y),255-p(X,Y))';
    // The brightness turns over at frame 66, which is 2.2 s at 30 a second. That is a scene change
    // for the colours, while the constant opacity of 200 gives the alpha channel none.
    const film = `testsrc2=s=160x90:r=30:d=4,format=yuva420p,geq=lum='${turned}':cb='p(X,Y)':cr='p(X,Y)':a=200`;
    await make('loose.webm', ...lavfi(film), '-c:v', 'libvpx', '-auto-alt-ref', '0', '-b:v', '1M');
    const { proxy, path } = await media.prepare('loose.webm');
    // The second value checks the film itself: if the encoder had not made it loose, the last one
    // would prove nothing.
    expect([proxy, await isLoose('loose.webm'), await isLoose(path)]).toEqual([true, true, false]);
  });

  test('keeps its alpha', async () => {
    const { path } = await media.prepare('alpha.mov');
    expect(await media.probe(path)).toMatchObject({ alpha: true, video: { codec: 'vp8' } });
    const [red, , , alpha] = readFileSync(await media.frame(path, { time: 0, raw: true }));
    expect(red).toBeGreaterThan(240);
    // Half opacity is about 128 of 255; the margin on both sides allows for lossy encoding.
    expect(alpha).toBeGreaterThan(120);
    expect(alpha).toBeLessThan(136);
  });
});

function isLoose(path: string): Promise<boolean> {
  const bytes = new Uint8Array(readFileSync(join(root, path)));
  // Gives the reader ranges of the bytes in memory. A range that runs past the end comes back
  // shorter and does not throw.
  return hasLooseAlpha((at, length) => Promise.resolve(bytes.slice(at, at + length)), bytes.length);
}

test('scrub copies are small, and only made where they help', async () => {
  const copy = await media.scrub('tall.mp4');
  // 1080x1920 brought to a height of 360 would be 202.5 wide, which becomes the even number 202.
  expect(copy).toMatchObject({ ready: true, name: 'scrub.mp4', width: 202, height: 360 });
  const file = media.cacheFile((copy as { key: string }).key, 'scrub.mp4');
  // Asks the file itself, since the numbers above are merely what the service reports.
  const size = execFileSync('ffprobe', [
    '-v',
    'error',
    '-show_entries',
    'stream=width,height',
    '-of',
    'csv',
    file,
  ]);
  expect(size.toString().trim()).toBe('stream,202,360');
  expect(await media.scrub('plays.mov')).toEqual({ ready: false, reason: 'small' });
  // At 64x64 this film is smaller still than plays.mov, so the alpha channel is looked at before
  // the size.
  expect(await media.scrub('alpha.mov')).toEqual({ ready: false, reason: 'alpha' });
  await expect(media.scrub('tone.wav')).rejects.toThrow('Scrub proxies need a video stream');
});

describe('sound', () => {
  const samples = async (file: Promise<string>) => {
    const bytes = readFileSync(await file);
    // A Buffer may be a view into a larger block of memory, so its offset has to be passed on.
    // Left and right samples alternate.
    return new Int16Array(bytes.buffer, bytes.byteOffset, bytes.length / 2);
  };
  // Counts where a channel rises through zero. The sample before it in the same channel is two
  // places back, and halving the sum makes up for there being two channels. Over one second the
  // result is the frequency in hertz.
  const crossings = (pcm: Int16Array) =>
    pcm.reduce((count, value, at) => (at > 1 && value >= 0 && pcm[at - 2]! < 0 ? count + 1 : count), 0) / 2;

  test('comes as stereo samples with speed and pitch applied', async () => {
    const plain = await samples(media.audio('tone.wav', { start: 0.5, length: 1 }));
    // One second at 48,000 samples for each of two channels, although the source is mono.
    expect(plain.length).toBe(96_000);
    // A precision of -1 allows a difference below 5 Hz; the -2 for the raised tone allows one
    // below 50 Hz.
    expect(crossings(plain)).toBeCloseTo(440, -1);
    const raised = await samples(media.audio('tone.wav', { length: 1, pitch: 12 }));
    expect(crossings(raised)).toBeCloseTo(880, -2);
    const fast = await samples(media.audio('tone.wav', { length: 10, speed: 2 }));
    // More is asked for than there is: 2 s of tone at double speed leave 1 s.
    expect(fast.length / 2 / 48_000).toBeCloseTo(1, 1);
    // Starting right at the end gives an empty file and no error.
    expect((await samples(media.audio('tone.wav', { start: 2 }))).length).toBe(0);
  });

  test('begins as late as in the film', async () => {
    const sound = ['-itsoffset', '0.5', ...lavfi('sine=d=1')];
    await make('late.mp4', ...lavfi('testsrc=s=64x64:r=10:d=2'), ...sound, '-preset', 'ultrafast');
    for (const speed of [1, 2]) {
      const pcm = await samples(media.audio('late.mp4', { length: 0.75, speed }));
      const first = pcm.findIndex((value) => Math.abs(value) > 1000);
      // At double speed the sound is heard after 0.25 s, which times the speed is again 0.5 s in
      // the film.
      expect((first / 2 / 48_000) * speed).toBeCloseTo(0.5, 1);
    }
    const { values } = (await media.waveform('late.mp4', 20))!;
    // If 20 buckets span the film's 2 s, each is 0.1 s and the sound begins in bucket 5. One
    // bucket of slack is left for the encoder's blur.
    expect(values.findIndex((value) => value > 0.05)).toBeGreaterThanOrEqual(4);
  });

  test('is silent where a film goes on without it', async () => {
    const picture = lavfi('testsrc=s=64x64:r=10:d=3');
    await make('short.mp4', ...picture, ...lavfi('sine=d=1'), '-preset', 'ultrafast');
    // The sound ended at 1 s, so nothing is left to decode from 2 s on. The next request still
    // finds half a second, about 48,000 samples.
    expect((await samples(media.audio('short.mp4', { start: 2, length: 1 }))).length).toBe(0);
    expect((await samples(media.audio('short.mp4', { start: 0.5, length: 1 }))).length).toBeGreaterThan(
      40_000,
    );
    // An empty range must not be taken for a failed one, which would set off decoding the whole
    // sound.
    expect(statuses).not.toContainEqual(expect.objectContaining({ phase: 'audio-recovered' }));
  });

  test('is decoded whole where a range of it cannot be', async () => {
    const program = join(folder, 'ffmpeg-without-ranges');
    // The first pattern lets commands that mention source.wav through, even when they write raw
    // samples; all others that do so fail. What remains possible is to decode the sound into a WAV
    // file and cut the range from that.
    const refuse = 'case "$*" in *source.wav*) ;; *"-f s16le"*) exit 1 ;; esac';
    writeFileSync(program, `#!/bin/sh\n${refuse}\nexec ffmpeg "$@"\n`, { mode: 0o755 });
    const broken = service({ cache: join(folder, 'recovery'), ffmpeg: program });
    expect((await samples(broken.audio('tone.wav', { length: 0.5 }))).length).toBe(48_000);
    // Uses the film from the test of late sound: the detour must keep the delay of 0.5 s too.
    const late = await samples(broken.audio('late.mp4', { length: 0.75 }));
    expect(late.findIndex((value) => Math.abs(value) > 1000) / 2 / 48_000).toBeCloseTo(0.5, 1);
    expect(statuses).toContainEqual({ phase: 'audio-recovered', path: 'tone.wav', method: 'pcm-wav' });
  });

  test('has peaks', async () => {
    const waveform = await media.waveform('tone.wav', 16);
    expect(waveform).toMatchObject({ duration: 2 });
    expect(waveform!.values).toHaveLength(16);
    // FFmpeg's sine source has an amplitude of one eighth, 0.125, so 0.1 lies just below the peak
    // that each bucket should have.
    expect(Math.min(...waveform!.values)).toBeGreaterThan(0.1);
    expect(await media.waveform('tall.mp4', 16)).toBeNull();
  });

  test('is copied with another pitch', async () => {
    const facts = execFileSync('ffprobe', [
      '-v',
      'error',
      '-show_entries',
      'format=duration',
      '-of',
      'csv=p=0',
      await media.pitched('tone.wav', -12),
    ]);
    // An octave lower at the same length; simply playing it at half speed would take 4 s.
    expect(Number(facts)).toBeCloseTo(2, 0);
  });
});

test.each(['probe', 'audio'])('%s: a file is read while others are converted', async (op) => {
  const jobs = createMediaJobs({
    ...{ root, inside: resolveProjectPath, cache: join(folder, 'cache') },
    onStatus: () => {},
  });
  const endless = () => new Promise<never>(() => {});
  // The numbers make the requests differ, so they are 100 jobs and not one shared job. None ever
  // ends, and a reading job that had to queue behind them would hang.
  for (let number = 0; number < 100; number++) void jobs.task('tone.wav', { op: 'proxy', number }, endless);
  expect(await jobs.task('tone.wav', { op }, async () => 'read')).toBe('read');
});

test('equal requests share one job; one that was stopped is made again', async () => {
  const [first, second] = await Promise.all([media.probe('tall.mp4'), media.probe('tall.mp4')]);
  // The same object, not just an equal one: the two calls got the result of one job.
  expect(second).toBe(first);

  let stops = 0;
  const stopped = service({
    onStatus(status) {
      statuses.push(status);
      // The counter rises at `convert` statuses alone and is 0 just once, so the first attempt is
      // stopped and the second runs through.
      if (status.phase === 'convert' && !stops++) stopped.cancel();
    },
  });
  const proxy = () => stopped.prepare('tall.mp4', { forceProxy: true });
  await expect(proxy()).rejects.toMatchObject({ name: 'AbortError' });
  expect(statuses.at(-1)).toMatchObject({ phase: 'error', path: 'tall.mp4', retry: true });
  expect(await proxy()).toMatchObject({ proxy: true });
});

test('nothing is heard of a conversion after it was stopped', async () => {
  const ffmpeg = join(folder, 'talking-ffmpeg');
  const ended = join(folder, 'has-ended');
  // Stands in for conversions alone, which are known by `-progress`. When told to stop, it reports
  // progress once more, lingers briefly and leaves a file as a sign that it has ended.
  const script = `#!/bin/sh
case "$*" in *-progress*) ;; *) exec ffmpeg "$@" ;; esac
trap 'echo "out_time_us=900000 " >&2; sleep 0.1; touch "${ended}"; exit 255' TERM
while :; do echo "out_time_us=500000 " >&2; sleep 0.05; done
`;
  writeFileSync(ffmpeg, script, { mode: 0o755 });
  const phases: string[] = [];
  const stopped = service({
    ...{ ffmpeg, cache: join(folder, 'stopped-cache') },
    onStatus(status) {
      phases.push(status.phase);
      // A progress of 0 does not count, so the stop comes after the program itself has reported
      // something.
      if (status.phase === 'convert' && status.progress) stopped.cancel();
    },
  });
  await expect(stopped.prepare('odd.mkv')).rejects.toMatchObject({ name: 'AbortError' });
  // Waiting for the program's end gives its late report time to arrive; checked earlier, the last
  // phase would prove little.
  await vi.waitFor(() => expect(existsSync(ended)).toBe(true), { timeout: 30_000 });
  expect(phases.at(-1)).toBe('error');
});

test('a file that is of another kind than it is called is not read, nor what it names', async () => {
  // MPEG-TS data is accepted under the names that recorders use, and .mp4 is none of them. The
  // second file has such a name, but it holds a concat list, a format that no name allows.
  await make('tape.mp4', ...lavfi('testsrc=s=64x64:r=5:d=0.4'), '-f', 'mpegts');
  writeFileSync(join(root, 'list.mts'), 'ffconcat version 1.0\nfile plays.mov\n');
  for (const name of ['tape.mp4', 'list.mts']) {
    await expect(media.probe(name), name).rejects.toThrow('No usable video or audio stream');
  }
});

test('what FFmpeg says of a failed conversion is logged', async () => {
  const ffmpeg = join(folder, 'failing-ffmpeg');
  const script =
    '#!/bin/sh\ncase "$*" in *-progress*) echo "no room" >&2; exit 1 ;; esac\nexec ffmpeg "$@"\n';
  writeFileSync(ffmpeg, script, { mode: 0o755 });
  const lines: string[] = [];
  const failing = service({ ffmpeg, cache: join(folder, 'other-cache'), log: (line) => lines.push(line) });
  await expect(failing.prepare('odd.mkv')).rejects.toThrow('Media conversion failed');
  expect(lines).toEqual([expect.stringMatching(/^convert odd\.mkv: no room/)]);
});

test('what a full disk cuts short is no result, and is made once there is room', async () => {
  const ffmpeg = join(folder, 'crowded-ffmpeg');
  const full = join(folder, 'is-full');
  // The loop leaves the last argument, the output, in `output`. While the marker file exists, an
  // absolute output path becomes a link to /dev/full, where Linux fails each write with ENOSPC.
  const script = `#!/bin/sh
for output; do :; done
case "$output" in /*) [ -e '${full}' ] && ln -s /dev/full "$output" ;; esac
exec ffmpeg "$@"
`;
  writeFileSync(ffmpeg, script, { mode: 0o755 });
  const crowded = service({ ffmpeg, cache: join(folder, 'crowded-cache') });
  const requests = [
    () => crowded.frame('plays.mov', { time: 0, raw: true }),
    () => crowded.prepare('odd.mkv').then(({ path }) => join(root, path)),
    () => crowded.audio('tone.wav', { length: 0.1 }),
    () => crowded.pitched('tone.wav', 3),
  ];
  writeFileSync(full, '');
  for (const request of requests) await expect(request()).rejects.toMatchObject({ code: 'ENOSPC' });
  // Nothing larger is tried in their place.
  expect(statuses.filter(({ phase }) => phase === 'error')).toHaveLength(requests.length);
  rmSync(full);
  // The same requests succeed now, so no failure was remembered. The shortest sound, 0.1 s, has
  // 19,200 bytes, well above the limit here.
  for (const request of requests) expect(readFileSync(await request()).length).toBeGreaterThan(4096);
});

test('sound that was decoded earlier waits for no conversion', async () => {
  const [ffmpeg, busy] = [join(folder, 'busy-ffmpeg'), join(folder, 'busy')];
  const script = `#!/bin/sh
while [ -e '${busy}' ]; do sleep 0.1; done
exec ffmpeg "$@"
`;
  writeFileSync(ffmpeg, script, { mode: 0o755 });
  const slow = service({ ffmpeg, cache: join(folder, 'busy-cache') });
  const decode = (index: number) => slow.audio('tone.wav', { start: index / 100, length: 0.1 });
  const first = await decode(0);
  writeFileSync(busy, '');
  // Forty different ranges, all held up by the marker file. It is removed only after the next
  // line, so a repeated request that needed a turn among them would never return.
  const others = Array.from({ length: 40 }, (_, index) => decode(index + 1));
  expect(await decode(0)).toBe(first);
  rmSync(busy);
  await Promise.all(others);
});

test('on a full disk sound that was decoded earlier makes room, and is decoded again when it is asked for', async () => {
  const cache = join(folder, 'sound-cache');
  const [ffmpeg, full] = [join(folder, 'small-ffmpeg'), join(folder, 'oldest')];
  // The disk counts as full for as long as the file whose path is written in `full` exists.
  // Deleting that very file is what makes room.
  const script = `#!/bin/sh
for output; do :; done
case "$output" in /*) [ -e "$(cat '${full}')" ] && ln -s /dev/full "$output" ;; esac
exec ffmpeg "$@"
`;
  writeFileSync(ffmpeg, script, { mode: 0o755 });
  writeFileSync(full, '/none');
  const small = service({ ffmpeg, cache });
  const decode = (index: number) => small.audio('tone.wav', { start: index / 100, length: 0.1 });
  const oldest = await decode(0);
  // Makes it the oldest by far, whatever the resolution of the file system's times.
  utimesSync(oldest, 1, 1);
  // With these there are 17 decoded sounds. The newest 16 are kept when room is needed, which
  // leaves exactly the oldest to go.
  for (let index = 1; index <= 16; index++) await decode(index);
  const { length } = readFileSync(oldest);
  writeFileSync(full, oldest);
  expect(readFileSync(await decode(17))).toHaveLength(length);
  expect(existsSync(oldest)).toBe(false);
  expect(readFileSync(await decode(0))).toHaveLength(length);
});

// Several values lie just past ones that work elsewhere: 15 buckets against 16, a pitch of 13
// against 12. The two cache files fail for different reasons, one for capitals in its key and the
// other for its name.
test.each<[string, () => unknown]>([
  ['Invalid frame request', () => media.frame('tall.mp4', { time: -1 })],
  ['Invalid frame request', () => media.frame('tall.mp4', { time: 0, width: 8193 })],
  ['Invalid frames request', () => media.frames('tall.mp4', { start: 0, width: 0, height: 10 })],
  ['Invalid waveform buckets', () => media.waveform('tone.wav', 15)],
  ['Invalid audio range', () => media.audio('tone.wav', { length: 61 })],
  ['Invalid pitch', () => media.pitched('tone.wav', 13)],
  ['Outside the project folder', () => media.probe('../secret.mp4')],
  ['Invalid cache file', async () => media.cacheFile('A'.repeat(64), 'proxy.mp4')],
  ['Invalid cache file', async () => media.cacheFile('a'.repeat(64), 'frame.png')],
])('%s', async (message, request) => {
  // Calling the request inside `then` turns an error that is thrown at once into a rejection, so
  // both kinds are checked alike.
  await expect(Promise.resolve().then(request)).rejects.toThrow(message);
});

test('a picture whose name looks like a pattern stands for itself', async () => {
  await Promise.all([
    make('one1.png', ...lavfi('color=red:s=32x32'), '-frames:v', '1'),
    make('small.png', ...lavfi('color=blue:s=8x8'), '-frames:v', '1'),
  ]);
  // Renamed afterwards, because FFmpeg would take `%d` in an output name for a pattern as well.
  // Read as a pattern, the name would lead to one1.png, which is 32x32 and not 8x8.
  renameSync(join(root, 'small.png'), join(root, 'one%d.png'));
  expect((await media.probe('one%d.png')).video).toMatchObject({ width: 8, height: 8 });
});
