/** Several writers change one project at random. `WRITER_STEPS` asks for more changes from each of them. */
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { expandAgentProject } from '#core/agent/agent-project.ts';
import { normalizeProject } from '#core/document/project.ts';
import { projectEqual } from '#core/document/project-merge.ts';
import { randomSource } from '#core/document/testing.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { sha } from '../system/digest.ts';
import { packFolder } from './packages/packing.ts';
import { createProjectStore } from './project-store.ts';
import { createWorkshop, type Served } from './testing/served-project.ts';

/**
 * The same number goes into the random source, so another count also changes which edits are made.
 * The time limit grows with it: 15 steps allow 30,000 + 15 × 1,500 = 52,500 ms.
 */
const STEPS = Number(process.env.WRITER_STEPS ?? 15);
const PATIENCE_MS = 20_000;

interface Clip {
  id: string;
  src: string;
  trackId: string;
  placement: { x: number; y: number; scale: number };
  timing: { start: number; end: number };
  /** The part of the film that it plays. */
  video: { duration: number; start: number; end: number; speed: number; volume: number };
  effects?: object[];
}
interface Range {
  id: string;
  clipId: string;
  start: number;
  end: number;
}
interface Film {
  layers: Clip[];
  tracks: { id: string; name: string; effectTracks?: { id: string; effects: Range[] }[] }[];
  markers?: { id: string; time: number }[];
}

const workshop = createWorkshop();
afterAll(workshop.close);

type Random = ReturnType<typeof randomSource>;
const DURATION = 20;
/** One that is just like a clip which is deleted at the same time would be that clip under another id: each has a volume of its own. */
const newClip = (id: string, trackId: string, volume: number): Clip => ({
  ...{ id, trackId, src: 'media/a.mp4' },
  placement: { x: 0, y: 0, scale: 1 },
  timing: { start: 0, end: 5 },
  video: { duration: DURATION, start: 0, end: 5, speed: 1, volume },
});
const lengthOf = ({ start, end }: { start: number; end: number }) => end - start;

function film(): Buffer {
  const file = join(workshop.folder, 'film.mp4');
  const input = ['-f', 'lavfi', '-i', `color=red:s=32x32:r=5:d=${DURATION}`];
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...input, '-pix_fmt', 'yuv420p', file]);
  return readFileSync(file);
}

/**
 * Changes the film in place. Kind 1 with four clips or fewer matches no branch of its own and ends
 * in the last one, which moves the clip, as 7 and 8 do. So a deletion leaves at least four clips
 * in this copy.
 */
function edit(film: Film, random: Random): void {
  const clip = film.layers.length ? random.pick(film.layers) : undefined;
  const kind = random.integer(11);
  if (!clip || kind === 0) {
    const id = random.id('clip');
    film.layers.push(newClip(id, random.pick(film.tracks).id, Number(id.split('-')[1]) / 1000));
  } else if (kind === 1 && film.layers.length > 4) film.layers.splice(film.layers.indexOf(clip), 1);
  else if (kind === 2) film.layers.reverse();
  else if (kind === 3) film.tracks.push({ id: random.id('track'), name: 'new' });
  else if (kind === 4) film.tracks[0]!.name = random.id('name');
  else if (kind === 5) {
    // One length serves both: start 3, from 2 and length 7 give a timing of 3 to 10 and a video of
    // 2 to 9. checkClips relies on the two staying equally long.
    const [start, from, length] = [random.integer(5), random.integer(5), 5 + random.integer(5)];
    clip.timing = { start, end: start + length };
    clip.video = { ...clip.video, start: from, end: from + length };
  } else if (kind === 6)
    film.markers = [...(film.markers ?? []), { id: random.id('marker'), time: random.integer(9) }];
  else if (kind >= 9) {
    // Others may delete, trim or move the clip at the same moment.
    const track = film.tracks.find(({ id }) => id === clip.trackId);
    const { start, end } = clip.timing;
    // Spans the whole clip as it is now. A later trim in the same proposal can leave it outside,
    // which is why tidy runs after the edits.
    const range = {
      id: random.id('effect'),
      clipId: clip.id,
      start,
      end,
      effect: { preset: 'shake' },
      enabled: true,
    };
    // Each range gets a lane of its own. The newest nine lanes stay, so a tenth pushes out the
    // oldest with its effect.
    if (track)
      track.effectTracks = [...(track.effectTracks ?? []), { id: random.id('lane'), effects: [range] }].slice(
        -9,
      );
  } else clip.placement = { ...clip.placement, [random.pick(['x', 'y'])]: random.integer(1000) };
}

/** Each writer keeps their own copy sound: effects stay within their clips. */
function tidy(film: Film): void {
  const clips = new Map(film.layers.map((clip) => [clip.id, clip]));
  for (const track of film.tracks) {
    for (const lane of track.effectTracks ?? []) {
      // A range of 0 to 5 on a clip now timed 3 to 10 goes, as 0 lies before 3. A range whose clip
      // is deleted goes too: the lookup gives undefined, which equals no track id. The lane itself
      // stays, even when empty.
      lane.effects = lane.effects.filter(({ clipId, start, end }) => {
        const clip = clips.get(clipId);
        return clip?.trackId === track.id && start >= clip.timing.start && end <= clip.timing.end;
      });
    }
  }
}

const rangesOn = ({ tracks }: Film, clip: string): string[] =>
  tracks
    .flatMap(({ effectTracks = [] }) => effectTracks.flatMap((lane) => lane.effects))
    .flatMap(({ id, clipId }) => (clipId === clip ? [id] : []));

/** The values of all clips, by path. When a clip plays follows from what each side has cut off and how far it has moved it. */
function valuesOf(film: Film): Map<string, unknown> {
  // The keys have the form of conflict paths joined with slashes, so checkMerge can compare the
  // two. A deleted clip has no keys, and looking them up gives undefined.
  const values = new Map<string, unknown>();
  for (const { id, placement, video } of film.layers) {
    values.set(`layers/${id}/placement/x`, placement.x);
    values.set(`layers/${id}/placement/y`, placement.y);
    values.set(`layers/${id}/video/start`, video.start);
    values.set(`layers/${id}/video/end`, video.end);
  }
  return values;
}

test.each(['folder', 'archive'])(
  'what several writers change at once is there or named in a conflict: %s',
  async (storage) => {
    const random = randomSource(STEPS);
    const tracks = [{ id: 'back', name: 'back' }];
    const layers = ['a', 'b', 'c', 'd', 'e', 'f'].map((id, index) => newClip(id, 'back', 1 - index / 10));
    const first: Film = { layers, tracks };
    const root = workshop.write({ 'project.vimbrel': first, 'media/a.mp4': film() }, `${storage}/film`);
    const commits: { revision: string; film: Film }[] = [];
    // checkMerge finds the commit that an answer's revision names by this hash, so it is taken
    // from the text as it lies on the disk, not from the parsed film.
    const record = (path: string) => {
      const text = readFileSync(path, 'utf8');
      commits.push({ revision: sha(text), film: JSON.parse(text) as Film });
    };
    let service: Served;
    const log = (line: string) => {
      // The very moment of a commit: nobody else can write before this returns.
      if (/^(saved|merged)/.test(line)) record(service.projectPath);
    };
    let target = root;
    if (storage === 'archive') {
      target = `${root}.vbrv`;
      await packFolder(root, target);
    }
    service = await workshop.serve(target, { log });
    // The opened project is the first entry, before any writer starts. So an accepted write has a
    // predecessor in `commits`, and the final count is one more than the writes.
    record(service.projectPath);
    const medium = commits[0]!.film.layers[0]!.src;

    let written = 0;
    let refused = 0;
    /** `patience` is how likely it is that a writer goes on with an old copy. */
    async function writer(isEditor: boolean, patience = 0.2): Promise<void> {
      let { project, revision } = await service.read();
      for (let step = 0; step < STEPS; step++) {
        const before = project as Film;
        // The edits work in place, and checkMerge still needs the untouched base.
        const proposal = structuredClone(before);
        for (let edits = 1 + random.integer(3); edits; edits--) edit(proposal, random);
        for (const clip of proposal.layers) clip.src = medium;
        tidy(proposal);
        const sent = isEditor ? service.save(proposal, revision) : service.apply(proposal, revision);
        // The timer is never cleared. When it fires after an answer, the race is already settled
        // and the rejection has no effect.
        const answer = await Promise.race([
          sent,
          new Promise<never>((_, reject) =>
            setTimeout(() => reject(new Error('A request hangs')), PATIENCE_MS).unref(),
          ),
        ]);
        // Another status from 400 up fails the test. A refused writer reads anew below, whatever
        // its patience.
        if (answer.status >= 400) {
          expect([412, 422]).toContain(answer.status);
          refused++;
        } else {
          written++;
          const now = answer.headers.get('x-vimbrel-wait-revision')!;
          checkMerge(before, proposal, now, answer.json ? answer.json.conflicts : []);
        }
        // Some go on with what they have; the service merges that.
        if (answer.status === 204 && random.chance(0.3)) {
          // Project and revision change together, as the next request tells the service which
          // state its proposal started from.
          [project, revision] = [proposal, answer.headers.get('x-vimbrel-wait-revision')!];
        } else if (!random.chance(patience) || answer.status >= 400)
          ({ project, revision } = await service.read());
      }
    }

    function checkMerge(before: Film, sent: Film, revision: string, conflicts: { path: string[] }[]): void {
      // The last match counts, since equal texts share a revision. The commit just before it is
      // what this write met, and serves as the other side.
      const place = commits.findLastIndex((commit) => commit.revision === revision);
      const [base, mine] = [valuesOf(before), valuesOf(sent)];
      const [theirs, merged] = [valuesOf(commits[place - 1]!.film), valuesOf(commits[place]!.film)];
      const named = conflicts.map(({ path }) => path.join('/'));
      checkClips([before, sent, commits[place - 1]!.film], commits[place]!.film, named);
      for (const path of new Set([...base.keys(), ...mine.keys(), ...theirs.keys()])) {
        const [b, m, t, result] = [base, mine, theirs, merged].map((values) => values.get(path));
        // With base 0, mine 5 and theirs 0, only 5 counts and the result must be 5. With mine 5
        // and theirs 7 no result can equal both, so the path must be named. A deletion is a change
        // to undefined.
        const changed = [m, t].filter((value) => value !== b);
        // A conflict on `layers/a` covers every value below it. Start and end share one name:
        // `layers/a/video/start` becomes `layers/a/$times`, as `$t` means nothing special in a
        // replacement text.
        const isNamed = named.some(
          (conflict) =>
            path === conflict ||
            path.startsWith(`${conflict}/`) ||
            path.replace(/video\/\w+$/, '$times') === conflict,
        );
        const isThere = changed.every((value) => value === result);
        if (!isThere && !isNamed) {
          throw new Error(`Lost at ${path}: ${JSON.stringify({ b, m, t, result, named })}`);
        }
      }
    }

    /** A clip lasts as long as what it shows, and one that one side deleted keeps what the other has on it. */
    function checkClips(sides: readonly Film[], merged: Film, named: readonly string[]): void {
      for (const clip of merged.layers) {
        // Same order as `sides`: the base, what was sent, and the commit before. The index into
        // `sides` below depends on it.
        const versions = sides.map(({ layers }) => layers.find(({ id }) => id === clip.id));
        expect(lengthOf(clip.timing)).toBe(lengthOf(clip.video));
        const [before, mine, theirs] = versions;
        // Goes on only for a clip that was in the base and that exactly one side deleted, though
        // the merge kept it. Equal negations mean that both sides have it or both lack it.
        if (!before || !mine === !theirs) continue;
        const kept = rangesOn(merged, clip.id);
        const lost = rangesOn(sides[mine ? 1 : 2]!, clip.id).filter((id) => !kept.includes(id));
        expect(lost.filter((id) => !named.some((conflict) => conflict.includes(id)))).toEqual([]);
      }
    }

    await Promise.all([writer(true), writer(false), writer(false), writer(false, 0.9)]);
    expect(written).toBeGreaterThan(STEPS);
    expect(commits.length).toBe(written + 1);
    // With 15 steps there are 60 requests: 49 written and 11 refused pass, as 11 is less than
    // 12.25, while 48 and 12 fail.
    expect(refused).toBeLessThan(written / 4);

    // What is read afterwards is the last of all commits, and each of them can be opened.
    const { project } = await service.read();
    expect(projectEqual(project, commits.at(-1)!.film)).toBe(true);
    const src = registerMedia(new Blob(['mp4'], { type: 'video/mp4' }));
    const video = { ...newClip('', '', 1).video, end: DURATION };
    const media = new Map([[medium, { src, dimensions: { width: 32, height: 32 }, video }]]);
    // This needs no assertion: a commit that cannot be expanded or normalized throws, and that
    // fails the test.
    for (const { film } of commits) normalizeProject(expandAgentProject(film, { media }));
  },
  30_000 + STEPS * 1500,
);

test('a save that is under way gives way to what another program has written since it began', async () => {
  const root = workshop.write({ 'project.vimbrel': { layers: [] } }, 'overtaken');
  const projectPath = join(root, 'project.vimbrel');
  const store = await createProjectStore({ root, projectPath, archive: null, isCopy: false, log() {} });
  const project = { name: 'saved', layers: [] };
  // Not awaited, so the next statement overwrites the file before the save can get past its first
  // wait. `previous` was read before that.
  const saving = store.persist({
    ...{ project, bytes: Buffer.from(JSON.stringify(project)), previous: readFileSync(projectPath) },
    history: { index: 0, meta: [], entries: [project] },
  });
  writeFileSync(projectPath, 'theirs');
  await expect(saving).rejects.toMatchObject({ status: 412 });
  // The listing also shows that the failed save leaves no other file behind.
  expect([readFileSync(projectPath, 'utf8'), readdirSync(root)]).toEqual(['theirs', ['project.vimbrel']]);
});
