/*
 * Runs a real service on a fresh project folder for each test and drives it over HTTP, with
 * `service.save` for the person in the editor and `service.apply` for an agent. Both send a whole
 * document with the revision that it was based on, so two writers collide when they use the same
 * older revision. What became of it is read from the status, from the file on disk and from the
 * `conflicts` route. A test that goes on after a save often takes its next base from
 * `x-vimbrel-wait-revision`.
 */
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { afterAll, beforeEach, describe, expect, test } from 'vitest';
import { MAX_MARKERS } from '#core/document/markers.ts';
import { cutClip } from '#core/edits/clip-cuts.ts';
import type { Layer } from '#core/records/project.ts';
import { createWorkshop, picture, type Served } from '../testing/served-project.ts';

const workshop = createWorkshop();
afterAll(workshop.close);

/**
 * `more` comes last and replaces whole fields: a `placement` given there drops x and y unless it
 * names them again.
 */
const clip = (id: string, more = {}) => ({
  id,
  src: 'media/a.png',
  placement: { x: 0, y: 0, scale: 1 },
  ...more,
});
/**
 * Shared by the tests, which derive copies and leave this one unchanged. Both clips and the asset
 * name the one picture that `beforeEach` writes.
 */
const document = {
  layers: [clip('one'), clip('two')],
  assets: [{ id: 'asset-a', name: 'a.png', src: 'media/a.png' }],
};
/**
 * Changes a single property and keeps the rest equal, so that a merge has exactly one difference
 * to find for each call.
 */
const moved = (project: typeof document, id: string, x: number) => ({
  ...project,
  layers: project.layers.map((layer) =>
    layer.id === id ? { ...layer, placement: { ...layer.placement, x } } : layer,
  ),
});

let service: Served;
/**
 * Gives each test a folder of its own, since some of them rename theirs or put another project in
 * its place.
 */
let count = 0;
beforeEach(async () => {
  const files = { 'project.vimbrel': document, 'media/a.png': picture('a') };
  service = await workshop.serve(workshop.write(files, `project-${++count}`));
});

/**
 * Reads past the service, so that a test sees the bytes that were really written and not what the
 * service remembers.
 */
const onDisk = () => readFileSync(service.projectPath, 'utf8');

describe('a save of the editor', () => {
  test('is written as it was sent, and nobody else is told', async () => {
    const { revision } = await service.read();
    // Compact text with a field of its own would show whether the save was parsed and written
    // anew: the file must match it byte for byte.
    const text = JSON.stringify({ layers: [], note: 'as sent' });
    const saved = await service.save(text, revision);
    expect([saved.status, onDisk()]).toEqual([204, text]);
    expect(saved.headers.get('etag')).toBe(`"${(await service.read()).revision}"`);
  });

  // The folder is renamed behind the service's back, so the save has a valid revision but no file
  // to write to.
  test('says that the project is gone where its folder has moved', async () => {
    const { project, revision } = await service.read();
    renameSync(service.root, `${service.root}-away`);
    const { text } = await service.save(moved(project, 'one', 1), revision);
    expect(text).toContain('The .vimbrel file changed outside the app');
  });

  test('brings its undo history, and takes it away', async () => {
    const { project, revision } = await service.read();
    const history = { index: 0, meta: [{ label: '', time: '' }], entries: [document] };
    const envelope = { format: 'vimbrel-save', project, history };
    const { headers } = await service.save(envelope, revision);
    // Unlike a bare document, one in an envelope is written anew, indented by one space and closed
    // by a line break. The history stays out of the file and has its own route.
    expect(onDisk()).toBe(`${JSON.stringify(project, null, 1)}\n`);
    expect((await service.call('GET', 'history')).json).toEqual(history);
    // A null history deletes the stored one. This save is based on the revision that the first one
    // answered with, as the original one is out of date by now.
    await service.save({ ...envelope, history: null }, headers.get('x-vimbrel-wait-revision')!);
    expect((await service.call('GET', 'history')).status).toBe(404);
  });

  // The first four are valid JSON of a wrong shape and give 422; the last can't be parsed at all
  // and gives 500. In either case the file keeps its document.
  test.each([
    ['[]', 422],
    ['5', 422],
    ['{"format":"vimbrel-save"}', 422],
    ['{"format":"vimbrel-save","project":{"layers":[]},"history":7}', 422],
    ['{', 500],
  ])('%s is refused', async (body, status) => {
    const { revision } = await service.read();
    expect((await service.save(body, revision)).status).toBe(status);
    expect(JSON.parse(onDisk())).toEqual(document);
  });
});

describe('two writers from the same revision', () => {
  test('a save whose answer was lost is written once, whatever others have done before and since', async () => {
    const { project, revision } = await service.read();
    // Always sends the original revision, as a client does that repeats a request without having
    // seen its answer. Only the name in `save` tells a repetition from a new save.
    const save = (more: object, name: string) =>
      service.call('PUT', `project?save=${name}`, {
        ...{ editor: true, body: { ...project, ...more } },
        headers: { 'If-Match': `"${revision}"` },
      });
    // Makes the base of the first save outdated, so that the answer to be repeated is that of a
    // merge.
    await service.apply(moved(project, 'one', 10), revision);
    const mine = { layers: [clip('one')] };
    const first = await save(mine, 'a');
    const changed = await service.read();
    // Brings back the clip that the save had deleted. If the repetition were carried out again, it
    // would delete it once more and the text on disk would change.
    await service.apply({ ...changed.project, layers: [clip('one'), clip('two')] }, changed.revision);
    const text = onDisk();
    const again = await save(mine, 'a');
    for (const name of ['etag', 'x-vimbrel-merged'])
      expect(again.headers.get(name)).toBe(first.headers.get(name));
    expect([again.status, onDisk()]).toEqual([204, text]);
    // The same body under another name is a new save, so this time the deletion does reach the
    // disk.
    await save(mine, 'b');
    expect(onDisk()).not.toBe(text);
  });

  test('both keep what only they changed; on the same property the person wins and the rest is kept', async () => {
    const { project, revision } = await service.read();
    const first = await service.apply(moved(project, 'one', 10), revision);
    expect(first.status).toBe(204);
    // Both start from x = 0. The agent moved `one` to 10; the person moves `one` to 30 and `two`
    // to 20. Only `one` is in dispute, so the result is 30 and 20 with one conflict.
    const second = await service.save(moved(moved(project, 'two', 20), 'one', 30), revision);
    expect([second.status, second.headers.get('x-vimbrel-merged')]).toEqual([200, '1']);
    const [conflict] = second.json.conflicts;
    // A path names a layer by its id and not by its position, so it still fits when layers are
    // reordered.
    expect(conflict.path).toEqual(['layers', 'one', 'placement', 'x']);

    const merged = (await service.read()).project;
    expect(merged.layers.map((layer: { placement: { x: number } }) => layer.placement.x)).toEqual([30, 20]);
    const [stored] = (await service.call('GET', 'conflicts')).json.conflicts;
    expect(stored).toMatchObject({ mine: 30, theirs: 10, base: 0, source: 'external' });

    // Choosing the other side writes its 10 over the person's 30 and removes the conflict, so a
    // second choice with the same key finds nothing and gives 404.
    const chosen = await service.call('POST', 'conflicts', { body: { key: conflict.key, choice: 'theirs' } });
    expect(chosen.json).toMatchObject({ conflicts: [], resolved: [{ choice: 'theirs', theirs: 10 }] });
    expect((await service.read()).project.layers[0].placement.x).toBe(10);
    const again = await service.call('POST', 'conflicts', { body: { key: conflict.key, choice: 'mine' } });
    expect(again.status).toBe(404);
  });

  test('an agent loses to what is on disk; its conflict ends when its value arrives after all, and goes and comes with the clip', async () => {
    const { project, revision } = await service.read();
    await service.save(moved(project, 'one', 1), revision);
    // The agent still builds on x = 0, while the disk has the person's 1. The 1 stays, and the 2
    // is kept only as the other side of a conflict.
    await service.apply(moved(project, 'one', 2), revision);
    const { project: now, revision: current } = await service.read();
    expect(now.layers[0].placement.x).toBe(1);
    const conflicts = async () => (await service.call('GET', 'conflicts')).json.conflicts;
    expect(await conflicts()).toMatchObject([{ theirs: 2, source: 'agent' }]);
    // The conflict follows the person's value: `mine` goes from 1 to 7, while `theirs` stays 2.
    const further = (await service.save(moved(now, 'one', 7), current)).headers;
    expect(await conflicts()).toMatchObject([{ mine: 7, theirs: 2 }]);
    // The person arrives at the agent's own value. With 2 on both sides there is nothing left to
    // choose.
    await service.save(moved(now, 'one', 2), further.get('x-vimbrel-wait-revision')!);
    expect(await conflicts()).toEqual([]);

    await service.apply(moved(project, 'one', 3), revision);
    expect(await conflicts()).toHaveLength(1);
    const { project: last, revision: latest } = await service.read();
    // Deleting the clip hides its conflict without forgetting it: once the next save restores the
    // clip, the same choice between 2 and 3 is back.
    const { headers } = await service.save({ ...last, layers: last.layers.slice(1) }, latest);
    expect(await conflicts()).toEqual([]);
    await service.save(last, headers.get('x-vimbrel-wait-revision')!);
    expect(await conflicts()).toMatchObject([{ mine: 2, theirs: 3 }]);
  });

  test('a clip that the person has deleted is told as it is once that is undone', async () => {
    const { project, revision } = await service.read();
    const { headers } = await service.save({ ...project, layers: project.layers.slice(1) }, revision);
    await service.apply(moved(project, 'one', 3), revision);
    const mine = async () => (await service.call('GET', 'conflicts')).json.conflicts[0].mine;
    // While the clip is deleted, the person's side has no value, and JSON leaves such a field out.
    // After the undo it is the whole layer, not only its x.
    expect(await mine()).toBeUndefined();
    await service.save(project, headers.get('x-vimbrel-wait-revision')!);
    expect(await mine()).toEqual(project.layers[0]);
  });

  test('a clip can’t be chosen into a group that is gone since', async () => {
    const groups = ['mine', 'theirs'].map((id) => clip(id, { group: true }));
    // Without an argument the clip belongs to no group, as JSON drops an undefined `groupId`. That
    // is the common base from which the two sides choose different groups.
    const within = (groupId?: string) => ({ ...document, layers: [clip('one', { groupId }), ...groups] });
    await service.save(within(), (await service.read()).revision);
    const { revision } = await service.read();
    await service.save(within('mine'), revision);
    expect((await service.apply(within('theirs'), revision)).json.conflicts).toHaveLength(1);
    const { project, revision: current } = await service.read();
    // Keeps the clip and the group `mine` and drops the group `theirs`. The agent's choice would
    // now point at nothing, so its conflict must go.
    await service.save({ ...project, layers: project.layers.slice(0, 2) }, current);
    expect((await service.call('GET', 'conflicts')).json.conflicts).toEqual([]);
  });

  test('a clip whose deletion is chosen takes what else was in dispute along', async () => {
    const { project, revision } = await service.read();
    await service.save(moved(project, 'one', 1), revision);
    await service.apply(moved(project, 'one', 2), revision);
    // The second apply deletes the clip that the first one moved, from the same base. That leaves
    // two conflicts, one about x and one about the clip as a whole.
    await service.apply({ ...project, layers: project.layers.slice(1) }, revision);
    const { conflicts } = (await service.call('GET', 'conflicts')).json;
    expect(conflicts).toHaveLength(2);
    // A key is the path written as JSON. This one names the whole clip, so choosing its deletion
    // also ends the conflict about its x, though only one entry is reported as resolved.
    const body = { key: '["layers","one"]', choice: 'theirs' };
    const chosen = await service.call('POST', 'conflicts', { body, editor: true });
    expect(chosen.json).toMatchObject({ conflicts: [], resolved: [{ choice: 'theirs' }] });
  });

  test('nobody has to choose a value with which no project would open', async () => {
    const { project, revision } = await service.read();
    const mine = moved(project, 'one', 1);
    // A list of layers with one impossible placement. The other two contents in the loop don't
    // even have a list of layers.
    const broken = { ...project, layers: [{ ...project.layers[0], placement: 'left' }, project.layers[1]] };
    let latest = revision;
    for (const written of [broken, { ...project, layers: {} }, null]) {
      writeFileSync(service.projectPath, JSON.stringify(written));
      const saved = await service.save(mine, latest);
      // The first content is merged with the save, hence 200; the other two give a plain 204. Each
      // time the person's document is what remains.
      expect([saved.status, (await service.read()).project]).toEqual([written === broken ? 200 : 204, mine]);
      latest = saved.headers.get('x-vimbrel-wait-revision')!;
    }
    // The same broken document sent by an agent is refused outright, and none of these rounds may
    // leave a conflict behind.
    expect(await service.apply(broken, revision)).toMatchObject({ status: 422, json: { errors: [{}] } });
    expect((await service.call('GET', 'conflicts')).json.conflicts).toEqual([]);
  });

  test('are merged from the sides that the editor gives, only for the revision that they were made for', async () => {
    const { project, revision } = await service.read();
    const patched = { ...project, fps: 25 };
    await service.apply(patched, revision);
    const { revision: current } = await service.read();
    // The editor has filled in the frame rate, which its person never touched.
    const base = { ...project, fps: 30 };
    const envelope = { format: 'vimbrel-save', project: moved(base, 'one', 7) };
    // With `sides` the editor says itself what it started from and what it saw on disk, in place
    // of what the service remembers of the revision.
    const sides = { base, theirs: patched };
    // A plain save from an outdated revision is merged, but one that carries `sides` gets 412,
    // even if they are null: they describe one state of the disk and fit no other.
    for (const given of [null, sides]) {
      expect((await service.save({ ...envelope, sides: given }, revision)).status).toBe(412);
    }
    // Measured against the given base, the person changed only x to 7. The rate is 30 in both, so
    // the agent's 25 survives; against the original project, 30 would have looked like a change.
    const saved = await service.save({ ...envelope, sides }, current);
    expect(saved.json).toMatchObject({ merged: true, conflicts: [] });
    expect((await service.read()).project).toEqual(moved(patched, 'one', 7));
  });

  test('never make a project together that neither could open', async () => {
    const { project, revision } = await service.read();
    const effect = {
      id: 'shake',
      clipId: 'one',
      start: 0,
      end: 1,
      effect: { preset: 'shake' },
      enabled: true,
    };
    const lane = { id: 'lane', effects: [effect] };
    const track = { id: 'one', effectTracks: [lane] };
    // Three changes at once: a move of `two`, a marker, and an effect on `one`. Only the last
    // depends on the clip that the person is about to delete.
    const agent = { ...moved(project, 'two', 5), tracks: [track], markers: [{ id: 'm', time: 1 }] };
    expect((await service.apply(agent, revision)).status).toBe(204);
    // The person deleted the clip that the agent gave an effect.
    const saved = await service.save({ ...project, layers: project.layers.slice(1) }, revision);
    expect(saved.json.conflicts).toEqual([{ key: '["layers","one"]', path: ['layers', 'one'] }]);
    const { project: merged } = await service.read();
    // The move and the marker are kept, but the effect goes with its clip, since an effect that
    // points to a missing clip would make the project invalid.
    expect(merged).toMatchObject({ layers: [{ id: 'two', placement: { x: 5 } }], markers: [{ id: 'm' }] });
    expect(JSON.stringify(merged)).not.toContain('shake');
    const body = { key: '["layers","one"]', choice: 'theirs' };
    expect((await service.call('POST', 'conflicts', { body, editor: true })).status).toBe(200);
    const { project: chosen } = await service.read();
    // Choosing the agent's side brings the clip back together with its effect. The ids are sorted
    // because the order of the layers isn't what is tested.
    expect(chosen.layers.map(({ id }: { id: string }) => id).sort()).toEqual(['one', 'two']);
    expect(JSON.stringify(chosen)).toContain('shake');
  });

  test.each(['on a lane', 'in its clip'])(
    'an effect %s can still be chosen once it lies on another lane, until it is gone',
    async (place) => {
      // The clip's `trackId` and the id of the track change together, so going from `low` to
      // `high` moves the clip along with the lane that holds its effect.
      const onLane = (strength: number, track: string) => {
        const effect = { preset: 'shake', strength };
        const range = { id: 'shake', clipId: 'one', start: 0, end: 1, effect, enabled: true };
        const layers = [clip('one', { trackId: track }), clip('two')];
        return {
          ...document,
          layers,
          tracks: [{ id: track, effectTracks: [{ id: 'lane', effects: [range] }] }],
        };
      };
      // The starting point depends on the case: the effect lies on a lane of the track `low`, or
      // within the clip itself. The later steps are the same for both.
      const written = (strength: number) => {
        if (place === 'on a lane') return onLane(strength, 'low');
        const range = { id: 'shake', at: 0, duration: 1, effect: { preset: 'shake', strength } };
        return { ...document, layers: [clip('one', { effects: [range] }), clip('two')] };
      };
      // Asks for the current revision each time, so these saves never collide with anything; the
      // only conflict comes from the apply below.
      const send = async (project: object) => service.save(project, (await service.read()).revision);
      // In each round the strength starts at 0.1, the person sets 0.2 and the agent 0.3. The round
      // that removes the effect comes first, so the second also shows that nothing of it lingers.
      for (const isGone of [true, false]) {
        await send(written(0.1));
        const { revision } = await service.read();
        await service.save(written(0.2), revision);
        expect((await service.apply(written(0.3), revision)).json.conflicts).toHaveLength(1);
        await send(onLane(0.2, 'high'));
        if (isGone) await send(document);
        const [conflict, ...others] = (await service.call('GET', 'conflicts')).json.conflicts;
        expect(others).toEqual([]);
        if (isGone) {
          expect(conflict).toBeUndefined();
          continue;
        }
        // The conflict has moved with the effect: its path now leads to the track `high`, and
        // choosing 0.3 there must leave the effect on that track.
        expect(conflict.path.slice(0, 2)).toEqual(['tracks', 'high']);
        const body = { key: conflict.key, choice: 'theirs' };
        await service.call('POST', 'conflicts', { body, editor: true });
        expect((await service.read()).project).toMatchObject(onLane(0.3, 'high'));
      }
    },
  );

  // The person has `one` at 1–5 and cuts it at 3, two seconds in. The agent's move to 4–8 is then
  // cut at the same inner point, into 4–6 and 6–8. A deletion takes both pieces.
  test.each([
    ['a move', { timing: { start: 4, end: 8 } }, ['one 4–6', 'part 6–8', 'two 0–9']],
    ['its deletion', null, ['two 0–9']],
  ])('%s of a clip can still be chosen once that is cut', async (_, theirs, wanted) => {
    const film = (...clips: object[]) => ({
      ...document,
      layers: [...clips, clip('two', { timing: { start: 0, end: 9 } })],
    });
    const one = clip('one', { timing: { start: 0, end: 4 } });
    await service.save(film(one), (await service.read()).revision);
    const { revision } = await service.read();
    const mine = { ...one, timing: { start: 1, end: 5 } };
    await service.save(film(mine), revision);
    // Null stands for the deletion: the agent then sends a film without the clip.
    const clips = theirs ? [{ ...one, ...theirs }] : [];
    const { conflicts } = (await service.apply(film(...clips), revision)).json;
    expect(conflicts).toHaveLength(1);
    // The first piece keeps the id `one` and the second gets `part`, so the choice has to reach a
    // clip that didn't exist when the conflict arose.
    const parts = cutClip({ ...mine, trackId: 'one' } as unknown as Layer, 3, 'part');
    await service.save(film(...parts), (await service.read()).revision);
    const body = { key: conflicts[0].key, choice: 'theirs' };
    expect((await service.call('POST', 'conflicts', { body, editor: true })).status).toBe(200);
    const { layers } = (await service.read()).project;
    const spans = layers.map(({ id, timing }: Layer) => `${id} ${timing!.start}–${timing!.end}`);
    expect(spans.sort()).toEqual(wanted);
  });

  test('are two agents also where the editor has put the first one’s effect onto a lane since', async () => {
    const range = (strength: number) => ({
      ...{ id: 'shake', clipId: 'one', start: 0, end: 1, enabled: true },
      effect: { preset: 'shake', strength },
    });
    const onLane = (strength: number, x = 0) => ({
      ...moved(document, 'two', x),
      tracks: [{ id: 'one', effectTracks: [{ id: 'lane', effects: [range(strength)] }] }],
    });
    const first = (await service.save(onLane(0.1), (await service.read()).revision)).headers;
    const revision = first.get('x-vimbrel-wait-revision')!;
    const inClip = { ...document, layers: [clip('one', { effects: [range(0.2)] }), clip('two')] };
    // The first agent sets 0.2 within the clip. The person's next save carries that same 0.2 on a
    // lane and changes only the position of `two`.
    await service.apply(inClip, revision);
    await service.save(onLane(0.2, 5), (await service.read()).revision);
    const late = await service.apply(onLane(0.3), revision);
    // The value in dispute was written to the lane by the editor but came from an agent, and
    // `mineByAgent` says so.
    expect(late.json.conflicts).toMatchObject([{ mineByAgent: true }]);
  });

  test('are named also after a program was seen to write the document in parts', async () => {
    const { project, revision } = await service.read();
    const theirs = JSON.stringify(moved(project, 'one', 1));
    // The first write stops in the middle of the JSON, and the request makes the service look at
    // it there. The full text follows, and its x = 1 must still count as a change that the agent's
    // 2 collides with.
    for (const length of [theirs.length / 2, theirs.length]) {
      writeFileSync(service.projectPath, theirs.slice(0, length));
      await fetch(`${service.base}project`);
    }
    expect((await service.apply(moved(project, 'one', 2), revision)).json.conflicts).toHaveLength(1);
  });

  test.each([
    ['is made again by who can do that', { 'X-Vimbrel-Repeatable': 'always' }, 412],
    ['is refused with what is wrong', {}, 422],
  ])('a change that breaks a rule beside what the person did meanwhile %s', async (_, headers, status) => {
    const { revision } = await service.read();
    // Each of them has as many as a project can hold.
    const marked = (from: number) => ({
      ...document,
      markers: Array.from({ length: MAX_MARKERS }, (_, index) => ({ id: `m${from + index}`, time: index })),
    });
    // The two sets of ids don't overlap, so a merge would keep both and hold twice the allowed
    // number. Each document alone is valid.
    const [mine, proposal] = [marked(0), marked(MAX_MARKERS)];
    await service.save(mine, revision);
    // `always` says that the caller can work out its change anew, so it gets 412 and may start
    // over from the new state; without it the answer is 422 with the errors.
    expect((await service.apply(proposal, revision, { headers })).status).toBe(status);
    expect(JSON.parse(onDisk())).toEqual(mine);
  });

  test.each([
    ['clip', (id: string) => [...document.layers, clip('new', { name: id })]],
    [
      'group',
      (id: string) => [
        { id: 'new', group: true },
        ...document.layers.map((one) => (one.id === id ? { ...one, groupId: 'new' } : one)),
      ],
    ],
  ])(
    'whoever adds a %s under a name that is taken meanwhile can add it under another one',
    async (_, add) => {
      // Both applies use this revision and add something different under the id `new`, so the
      // second can't be merged without mixing two things up.
      const { revision } = await service.read();
      await service.apply({ ...document, layers: add('one') }, revision);
      // `ids` offers less than `always`: the caller can repeat its change with other names. The
      // code `ID_TAKEN` tells it that this is what is needed.
      const headers = { 'X-Vimbrel-Repeatable': 'ids' };
      const { status, json } = await service.apply({ ...document, layers: add('two') }, revision, {
        headers,
      });
      expect([status, json.code]).toEqual([412, 'ID_TAKEN']);
    },
  );

  test('never reach another project that lies in the place of the edited one', async () => {
    const { project, revision } = await service.read();
    const other = { ...document, layers: [clip('other')] };
    renameSync(service.root, `${service.root}-away`);
    const files = { 'project.vimbrel': other, 'media/a.png': picture('a') };
    // The other project now lies at the path that the service has open, so the path alone can't
    // tell them apart. The save gives 409 and the apply 412, and neither may write.
    renameSync(workshop.write(files, 'another'), service.root);
    const edited = moved(project, 'one', 1);
    const answers = [await service.save(edited, revision), await service.apply(edited, revision)];
    expect(answers.map(({ status }) => status)).toEqual([409, 412]);
    expect(JSON.parse(onDisk())).toEqual(other);
  });

  test('a base that nobody remembers is refused', async () => {
    const { project, revision } = await service.read();
    let latest = revision;
    // Enough saves to push the first revision out of what the service remembers. The late save
    // touches only `two`, which none of them changed, so it is refused for its lost base and not
    // for a collision.
    for (let x = 1; x <= 48; x++) {
      latest = (await service.save(moved(project, 'one', x), latest)).headers.get('x-vimbrel-wait-revision')!;
    }
    const late = await service.save(moved(project, 'two', 1), revision);
    expect([late.status, late.text]).toEqual([412, 'The project changed on disk']);
  });
});

describe('an apply', () => {
  test.each([
    ['without its project', { 'X-Vimbrel-Project': '' }, 409, 'PROJECT_MISMATCH'],
    ['bound to a forgotten comparison', { 'X-Vimbrel-Comparison': 'a' }, 412, 'COMPARISON_STALE'],
  ])('%s is refused', async (_, headers, status, code) => {
    const { project, revision } = await service.read();
    const refused = await service.apply(project, revision, { headers });
    expect(refused).toMatchObject({ status, json: { code } });
  });

  test('needs a base revision and its project’s id', async () => {
    const headers = { 'X-Vimbrel-Project': service.projectId };
    // The project's id alone isn't enough: without a base revision the answer is 428. The next
    // call lacks both, and its answer names the id and the folder that the caller needs.
    expect((await service.call('POST', 'apply', { body: document, headers })).status).toBe(428);
    const unknown = await service.call('POST', 'apply', { body: document });
    expect(unknown).toMatchObject({
      status: 428,
      json: { projectId: service.projectId, workdir: service.root },
    });
  });

  test('is checked with its media; every fault names who has it', async () => {
    const { project, revision } = await service.read();
    // A web address, an absolute path, a path that leads out of the project and a file that
    // doesn't exist. Each gets an error of its own that names the source and the clip.
    const sources = ['https://example.org/a.png', '/etc/passwd', '../outside.png', 'media/lost.png'];
    const layers = [...project.layers, ...sources.map((src, index) => clip(`bad-${index}`, { src }))];
    const refused = await service.apply({ ...project, layers }, revision);
    expect(refused.status).toBe(422);
    expect(refused.json.errors).toMatchObject(
      sources.map((source, index) => ({ code: 'MEDIA_INVALID', source, layerIds: [`bad-${index}`] })),
    );
    const impossible = { ...project, layers: [clip('one', { placement: { scale: -1 } })] };
    expect((await service.apply(impossible, revision)).json).toMatchObject({ ok: false, errors: [{}] });
    expect(JSON.parse(onDisk())).toEqual(document);
  });

  test('with an effect beside its clip is refused, also when the person has saved meanwhile', async () => {
    const { project, revision } = await service.read();
    // The clip lasts two seconds and the effect starts at 90, so they never meet.
    const shake = { id: 'shake', at: 90, duration: 1, effect: { preset: 'shake' } };
    const late = { ...project, layers: [clip('one', { timing: { start: 0, end: 2 }, effects: [shake] })] };
    expect((await service.apply(late, revision)).status).toBe(422);
    // Makes the agent's base outdated, so the second attempt goes through a merge. The error must
    // name the effect there too.
    await service.save(moved(project, 'two', 5), revision);
    expect((await service.apply(late, revision)).json.errors).toMatchObject([{ effectId: 'shake' }]);
  });

  test.each([null, { layers: {} }, {}, { layers: [], assets: {} }])(
    'of %j is no document, and asks the person nothing',
    async (broken) => {
      const refused = await service.apply(JSON.stringify(broken), (await service.read()).revision);
      expect(refused).toMatchObject({ status: 422, json: { ok: false, errors: [{}] } });
    },
  );

  test('cannot take an asset away without the person', async () => {
    const { project, revision } = await service.read();
    const without = { ...project, layers: [], assets: [] };
    const refused = await service.apply(without, revision);
    expect(refused).toMatchObject({
      status: 409,
      json: {
        code: 'ASSET_DELETION_APPROVAL_REQUIRED',
        requests: [{ assetId: 'asset-a', status: 'pending' }],
      },
    });
    // The same deletion by a save that doesn't come from the editor is refused as well. Only the
    // person's own save goes through, still with the first revision, as nothing was written
    // before.
    expect((await service.call('PUT', 'project', { body: without })).status).toBe(409);
    expect((await service.save(without, revision)).status).toBe(204);
  });

  test('may list a file that the editor has listed meanwhile', async () => {
    // Starts from a project without an asset list, and reads the revision only after that save is
    // done.
    const { revision } = await service
      .save({ layers: document.layers }, (await service.read()).revision)
      .then(service.read);
    await service.save(document, revision);
    const assets = [{ id: 'own', name: 'Own', src: 'media/a.png' }];
    const applied = await service.apply({ layers: document.layers, assets }, revision);
    expect([applied.status, applied.json.conflicts]).toEqual([200, []]);
    // The editor listed the file as `asset-a` and the agent lists it as `own`. Both mean the same
    // `src`, so one entry remains, the agent's, and nobody is asked.
    expect(JSON.parse(onDisk()).assets).toMatchObject(assets);
  });

  test('cannot reach the prototype of anything', async () => {
    const { project, revision } = await service.read();
    await service.save(moved(project, 'one', 5), revision);
    // The key has to be put in as text: in an object literal `__proto__` would set the prototype,
    // and `JSON.stringify` would then leave it out. `JSON.parse` makes it an ordinary field, which
    // a careless merge could assign.
    const text = JSON.stringify(project).replace('{', '{"__proto__":{"polluted":1},"constructor":{"a":1},');
    await service.apply(text, revision);
    expect({}).not.toHaveProperty('polluted');
  });
});

test('a change by another program is announced', async () => {
  const events = new EventReader(await fetch(`${service.base}events`));
  // An open event stream is what counts as an editor here; closing it at the end must make this
  // false again, which takes a moment and is therefore polled.
  expect(service.hasEditor()).toBe(true);
  writeFileSync(service.projectPath, '{"layers":[],"by":"hand"}');
  const { revision } = await service.read();
  expect(await events.next('change')).toEqual({ diskRevision: revision });
  await service.save({ layers: [] }, revision);
  await service.apply({ layers: [], name: 'agent' }, (await service.read()).revision);
  // The save in between must not be announced: its event would come first, with a revision other
  // than that of the apply.
  expect(await events.next('change')).toEqual({ diskRevision: (await service.read()).revision });
  await events.close();
  await expect.poll(() => service.hasEditor()).toBe(false);
});

/** Reads server-sent events by name. */
class EventReader {
  private readonly reader;
  /**
   * Keeps what has arrived but wasn't asked for yet, as one chunk may hold several events or only
   * a part of one.
   */
  private text = '';
  constructor(response: Response) {
    this.reader = response.body!.getReader();
  }
  async next(name: string): Promise<unknown> {
    for (;;) {
      const found = new RegExp(`event: ${name}\ndata: (.*)\n\n`).exec(this.text);
      if (found) {
        // Cuts off everything up to the end of the event found, so events of other names that came
        // before it are gone for later calls.
        this.text = this.text.slice(found.index + found[0].length);
        return JSON.parse(found[1]!);
      }
      const { value } = await this.reader.read();
      this.text += new TextDecoder().decode(value);
    }
  }
  close = () => this.reader.cancel();
}
