/**
 * Whether picture, sound and playhead stay together while the built editor plays. The film's pictures carry their number
 * and its sound beeps the time, so that what counts is what the stage shows and what reaches the speakers.
 * `PLAY=cuts,loop` runs only the cases with these words in their names.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { startBuiltEditor } from './support/built-editor.ts';
import { installProbe, type Probe, type Recording } from './support/playback-probe.ts';

/**
 * This exists in the page only. Callbacks given to page.evaluate may use it, but code that runs in
 * Node may not.
 */
declare const probe: Probe;

const FPS = 30;
const LENGTH = 70;
/**
 * One bar for each binary digit of a frame number. The 70 × 30 = 2,100 frames need twelve, as
 * eleven digits end at 2,047.
 */
const BARS = 12;
const TONE_HERTZ = 220;
/** A beep every half second, in a round of eight pitches. */
const BEEP = { every: 0.5, round: 8, lowest: 1000, step: 500 };

/** Seconds. The film is heard on the left, music on the right. */
interface Clip {
  kind: 'film' | 'silent film' | 'music';
  start: number;
  end: number;
  /** Where it begins in its file. */
  from?: number;
  /**
   * Seconds of the file that pass in one second of the film; 1 if left out.
   */
  speed?: number;
  /** It repeats so much of its file. */
  repeats?: number;
}

interface Case {
  clips: Clip[];
  seconds: number;
  /**
   * Seconds into the film at which playback starts; 0 if left out.
   */
  playFrom?: number;
  /** How many times slower the page's script runs. */
  slowed?: number;
  /** Seconds by which the speakers are later than this machine's own. */
  later?: number;
}

const whole = (kind: Clip['kind'], more: Partial<Clip> = {}): Clip => ({ kind, start: 0, end: 65, ...more });
/**
 * Six clips of two seconds, back to back, whose places in the file jump forwards and backwards.
 * They end at 12 s, so a case of 11.5 s stops before the film does.
 */
const cuts = [0, 31, 0, 12.5, 47, 5].map((from, index) =>
  whole('film', { start: index * 2, end: index * 2 + 2, from }),
);

/**
 * What a clip uses has to fit into the 70 s of its file: at twice the speed, 30 s already take 60.
 * Where the seconds played exceed the end of the film, as with 11 against 3, the playhead starts
 * over.
 */
const CASES: Record<string, Case> = {
  'a minute of a film': { clips: [whole('film')], seconds: 60 },
  'from the middle, with music': { clips: [whole('film'), whole('music')], playFrom: 21.3, seconds: 10 },
  'a silent film with music': { clips: [whole('silent film'), whole('music')], seconds: 10 },
  'cuts alone': { clips: cuts, seconds: 11.5 },
  'cuts over music': { clips: [...cuts, whole('music', { end: 12 })], seconds: 11.5 },
  'a loop of three seconds': { clips: [whole('film', { end: 3 }), whole('music', { end: 3 })], seconds: 11 },
  'a film that repeats': { clips: [whole('film', { from: 4, repeats: 3 }), whole('music')], seconds: 11 },
  'a sound that repeats beside its film': {
    clips: [whole('silent film', { from: 4, repeats: 3 }), whole('music', { from: 4, repeats: 3 })],
    seconds: 11,
  },
  'twice the speed': { clips: [whole('film', { end: 30, speed: 2 }), whole('music')], seconds: 10 },
  'half the speed': { clips: [whole('film', { speed: 0.5 }), whole('music')], seconds: 10 },
  'wireless headphones': { clips: [...cuts, whole('music', { end: 12 })], seconds: 11.5, later: 0.18 },
  'a slow page': { clips: [...cuts, whole('music', { end: 12 })], seconds: 11.5, slowed: 6 },
};

function makeMedia(folder: string): { film: string; music: string } {
  const beat = `floor(t/${BEEP.every})`;
  // At 1.7 s the beat is 3 and the pitch 1000 + 3 × 500 = 2500 Hz. At 4 s the beat is 8 and the
  // round starts again at 1000 Hz.
  const pitch = `(${BEEP.lowest}+${BEEP.step}*mod(${beat},${BEEP.round}))`;
  // A quiet steady tone runs throughout, and the first 40 ms of each beat carry the louder beep.
  const sound = `0.1*sin(2*PI*${TONE_HERTZ}*t)+0.5*lt(mod(t,${BEEP.every}),0.04)*sin(2*PI*${pitch}*t)`;
  const lavfi = (graph: string) => ['-f', 'lavfi', '-i', graph];
  // Bar X is light where binary digit X of frame number N is 1. Frame 5 has bars 0 and 2 light.
  // Scaling by nearest neighbour keeps the edges of the bars hard.
  const bars = `geq=lum='16+219*mod(floor(N/pow(2,X)),2)':cb=128:cr=128,scale=640:360:flags=neighbor`;
  const make = (name: string, type: string, args: string[]) => {
    // The generated sources have no end of their own; -t after the inputs cuts the output to
    // LENGTH.
    execFileSync('ffmpeg', ['-v', 'error', ...args, '-t', String(LENGTH), join(folder, name)]);
    return `data:${type};base64,${readFileSync(join(folder, name)).toString('base64')}`;
  };
  // In aevalsrc, "|" parts the channels. The film sounds on the left with silence on the right,
  // the music the other way round, so one recording can tell them apart.
  return {
    film: make('film.mp4', 'video/mp4', [
      ...lavfi(`nullsrc=s=${BARS}x2:r=${FPS},${bars}`),
      ...lavfi(`aevalsrc='${sound}|0':s=48000`),
      ...['-preset', 'veryfast', '-g', '60', '-pix_fmt', 'yuv420p'],
    ]),
    music: make('music.m4a', 'audio/mp4', lavfi(`aevalsrc='0|${sound}':s=48000`)),
  };
}

function projectOf(clips: readonly Clip[], media: { film: string; music: string }): object {
  // A clip that repeats ends in its file at from + repeats and has loop set; any other may run to
  // the end of the file.
  const layers = clips.map(({ kind, start, end, from = 0, speed = 1, repeats }, index) => ({
    id: `clip-${index}`,
    name: kind,
    src: kind === 'music' ? media.music : media.film,
    timing: { start, end },
    ...(kind !== 'music' && {
      dimensions: { width: 640, height: 360 },
      placement: { x: 0, y: 0, scale: 1.25 },
    }),
    effect: { preset: 'none' },
    video: {
      ...{ duration: LENGTH, fps: FPS, start: from, end: repeats ? from + repeats : LENGTH, speed },
      ...{ loop: Boolean(repeats), muted: kind === 'silent film', hasAudio: true },
    },
  }));
  const end = Math.max(...clips.map((clip) => clip.end));
  return {
    version: 2,
    width: 640,
    height: 360,
    fps: FPS,
    durationInFrames: end * FPS,
    output: { start: 0, end },
    layers,
  };
}

/** The clip of a side at a frame, and the frame of its file that is due there. */
function due(clips: readonly Clip[], side: number, playhead: number) {
  // Side 0 is the film and side 1 the music. The end is exclusive, so at a cut the later clip is
  // the one that is due.
  const clip = clips.find(
    ({ kind, start, end }) =>
      Number(kind === 'music') === side && playhead >= start * FPS && playhead < end * FPS,
  );
  if (!clip) return null;
  // A remainder by Infinity leaves the number as it is, so a clip without repeats never wraps.
  const { start, from = 0, speed = 1, repeats = Infinity } = clip;
  // For a clip from 4 s that repeats 3 s, playhead 100 gives 100 % 90 = 10 frames played, and
  // frame 120 + 10 = 130 of the file.
  const played = ((playhead - start * FPS) * speed) % (repeats * FPS);
  return { speed, frame: from * FPS + played, played, pass: (repeats === Infinity ? LENGTH : repeats) * FPS };
}

/** Prints by how many frames something is early (+) or late (−). */
function printOffsets(name: string, offsets: number[]): void {
  if (!offsets.length) return;
  const sorted = offsets.toSorted((a, b) => a - b);
  // With an even count, this median is the upper of the two middle values.
  const [median, least, most] = [sorted[sorted.length >> 1]!, sorted[0]!, sorted.at(-1)!].map((n) =>
    n.toFixed(1),
  );
  const within = Math.round(
    (100 * offsets.filter((offset) => Math.abs(offset) <= 1).length) / offsets.length,
  );
  console.log(
    `    ${name.padEnd(28)} ${median!.padStart(5)} frames (${least} to ${most}), ${within}% within one`,
  );
}

function report({ clips }: Case, { pictures: all, beeps, breaks, gaps, seeks }: Recording): void {
  // While playback waits for a film to start, one frame is drawn again and again.
  const pictures = all.filter(({ playhead }, index) => playhead !== all[index + 1]?.playhead);
  // The result is a list of one offset, or an empty one where no film is due, so that flatMap
  // drops such pictures.
  const filmOffset = ({ playhead, shown }: Recording['pictures'][number]) => {
    const film = due(clips, 0, playhead);
    if (!film) return [];
    const offset = shown - Math.floor(film.frame);
    // Around a repeat, the shorter way counts. With a pass of 90 frames, picture 208 shown where
    // 121 is due is 87 ahead, which becomes 87 − 90 = −3, three frames late. Above normal speed,
    // frames of the file are turned into frames of the film; at half speed the offset stays as it
    // is.
    return [(offset - Math.round(offset / film.pass) * film.pass) / Math.max(1, film.speed)];
  };
  printOffsets('picture against playhead', pictures.flatMap(filmOffset));

  printOffsets(
    'screen against drawing',
    pictures.map(({ at, drawnAt }) => ((drawnAt - at) / 1000) * FPS),
  );

  // The position in this list is the side that due() and the beeps go by: 0 is left, 1 is right.
  for (const [side, name] of ['its sound', 'music'].entries()) {
    const heard = beeps.flatMap(({ at, hertz, side: where }) => {
      // The picture nearest in time tells where the playhead was when the beep was heard. This
      // needs at least one picture, as reduce has no initial value.
      const picture = pictures.reduce((a, b) => (Math.abs(a.at - at) <= Math.abs(b.at - at) ? a : b));
      const sound = due(clips, side, picture.playhead);
      // At a cut, a beep may be that of the clip before.
      if (where !== side || !sound || sound.played < 3 || Math.abs(picture.at - at) > 300) return [];
      const round = BEEP.round * BEEP.every * FPS;
      // A pitch tells only the place within a round of 120 frames: 2500 Hz is step 3, so frame 45.
      const inRound = Math.round((hertz - BEEP.lowest) / BEEP.step) * BEEP.every * FPS;
      // Of all the frames with this pitch, the nearest to the due one is taken. With frame 170
      // due, 45 becomes 45 + 120 = 165. An error of more than half a round would thus look like a
      // smaller one.
      const frame = inRound + Math.round((sound.frame - inRound) / round) * round;
      // Here 165 − 170 makes the beep five frames late at normal speed. The second part makes up
      // for the time between picture and beep: a picture drawn 33 ms after the beep adds about one
      // frame.
      const offset = (frame - sound.frame) / sound.speed + ((picture.at - at) / 1000) * FPS;
      return [{ offset, againstPicture: filmOffset(picture).map((film) => offset - film) }];
    });
    printOffsets(
      `${name} against playhead`,
      heard.map(({ offset }) => offset),
    );
    printOffsets(
      `${name} against picture`,
      heard.flatMap(({ againstPicture }) => againstPicture),
    );
  }

  const loop = Math.max(...clips.map(({ end }) => end)) * FPS;
  // Because of slice(1), the same index in pictures is the picture before. Adding the loop keeps a
  // step over the end positive: from 88 to 1 in a loop of 90 is 3.
  const steps = pictures
    .slice(1)
    .map(({ playhead }, index) => (playhead - pictures[index]!.playhead + loop) % loop);
  const passed = steps.reduce((sum, step) => sum + step, 0);
  // Counted by the clock from the first picture to the last, independently of the playhead.
  const dueFrames = Math.round(((pictures.at(-1)!.at - pictures[0]!.at) / 1000) * FPS);
  const fresh = pictures.filter(
    ({ shown }, index) => index > 0 && shown !== pictures[index - 1]!.shown,
  ).length;
  // A beep itself disturbs the steady tone. Breaks on its side from 60 ms before its start to 120
  // ms after it are therefore left out.
  const clicks = breaks.filter(
    ({ at, side }) => !beeps.some((beep) => beep.side === side && Math.abs(at - beep.at - 30) < 90),
  );
  console.log(
    `    of ${dueFrames} frames due the playhead passed ${passed}; ${steps.length} drawn (${(steps.length / dueFrames).toFixed(2)} times), ${fresh} with a new picture`,
  );
  const longest = Math.max(0, ...gaps.map(({ seconds }) => seconds * 1000)).toFixed(0);
  console.log(
    `    ${seeks} seeks, ${clicks.length} breaks in the sound, ${gaps.length} gaps of up to ${longest} ms; load ${loadavg()[0]!.toFixed(1)}`,
  );
}

const folder = mkdtempSync(join(tmpdir(), 'bench-playback-'));
const editor = await startBuiltEditor();
try {
  const media = makeMedia(folder);
  // Without PLAY the only word is empty. Every name includes that, so all cases run.
  const words = process.env.PLAY?.split(',') ?? [''];
  for (const [name, played] of Object.entries(CASES)) {
    if (!words.some((word) => name.includes(word))) continue;
    const { clips, seconds, playFrom = 0, slowed = 1, later = 0 } = played;
    // The probe goes to the page as source text, called with its settings as JSON. It can't use
    // anything from its module's scope.
    const page = await editor.open({
      before: `(${installProbe})(${JSON.stringify({ bars: BARS, toneHertz: TONE_HERTZ, later })})`,
    });
    // Small enough for a machine without a GPU to draw a frame in time.
    await page.setViewportSize({ width: 1000, height: 600 });
    writeFileSync(join(folder, 'played.json'), JSON.stringify(projectOf(clips, media)));
    await page.setInputFiles('#load', join(folder, 'played.json'));
    await page.locator('#status', { hasText: 'played.json' }).waitFor();
    // So small a window hides the field.
    await page.locator('#frameNumber').evaluate(
      (field: HTMLInputElement, frame) => {
        field.value = String(frame);
        // Setting a value by script fires no event, so the change has to be announced by hand.
        field.dispatchEvent(new Event('change'));
      },
      Math.round(playFrom * FPS),
    );
    await page.waitForTimeout(1500);
    const client = await page.context().newCDPSession(page);
    // Set only after the project has loaded, so that a slowed case slows playback and not the
    // loading. A rate of 1 slows nothing.
    await client.send('Emulation.setCPUThrottlingRate', { rate: slowed });
    // Recording begins before the click, so that the start of playback is in it.
    await page.evaluate(() => probe.begin());
    await page.click('#play');
    await page.waitForTimeout(seconds * 1000);
    const recording = await page.evaluate(() => probe.end());
    await page.context().close();
    console.log(`  ${name}`);
    report(played, recording);
  }
} finally {
  await editor.close();
  rmSync(folder, { recursive: true });
}
