/*
 * Holds the merge to its rules, first with small documents whose results are written out, then
 * with random ones. Orders of lists are compared with a slow reference that counts the votes of
 * pairs directly, so the shortcuts of the real code must agree with it. Random edits of nested
 * records must each reach the result or lie under a conflict that names them. Reading and writing
 * by path is tested on its own too, since other tests here build their sides and look up their
 * results with it.
 */
import { describe, expect, it } from 'vitest';
import { mergeProject, projectEqual, valueAt, withValueAt } from './project-merge.ts';
import { randomSource } from './testing.ts';

const list = (...ids: string[]) => ids.map((id) => ({ id }));
const ids = (entries: { id: string }[]) => entries.map((entry) => entry.id).join('');

describe('merging', () => {
  const base = { width: 1280, layers: [{ id: 'a', placement: { x: 0, y: 0 }, keys: [1, 2] }, { id: 'b' }] };

  it('joins changes to different places', () => {
    const local = withValueAt(base, ['layers', 'a', 'placement', 'x'], 5);
    const remote = withValueAt(
      withValueAt(base, ['layers', 'a', 'placement', 'y'], 7),
      ['layers', 'b'],
      undefined,
    );
    expect(mergeProject(base, local, remote)).toEqual({
      project: { width: 1280, layers: [{ id: 'a', placement: { x: 5, y: 7 }, keys: [1, 2] }] },
      conflicts: [],
    });
  });

  // In each row both sides differ from the base at one path only, so one conflict is expected
  // there, and choosing remote for its key must give the whole remote document. `master` is
  // missing in the base, so the two new records are not joined member by member but compete as one
  // value.
  it.each([
    ['a clip that one side deleted and the other changed', ['layers', 'a'], undefined, { id: 'a', x: 1 }],
    ['a list without ids', ['layers', 'a', 'keys'], [1], [1, 2, 3]],
    ['records that both sides added', ['master'], { gain: 1 }, { gain: 2 }],
  ])('names %s and keeps the local side unless told otherwise', (_, path, mine, theirs) => {
    const local = withValueAt(base, path, mine);
    const remote = withValueAt(base, path, theirs);
    const { project, conflicts } = mergeProject(base, local, remote);
    expect(project).toEqual(local);
    const key = JSON.stringify(path);
    expect(conflicts).toEqual([{ key, path, base: valueAt(base, path), local: mine, remote: theirs }]);
    expect(mergeProject(base, local, remote, { choices: { [key]: 'remote' } }).project).toEqual(remote);
  });

  it('takes keys that objects inherit for ordinary ones', () => {
    // `JSON.parse` makes `__proto__` an own member, whereas an object literal would set the
    // prototype. A merge that assigned this key plainly would lose it in the same way.
    const hostile = JSON.parse('{"__proto__": {"polluted": 1}, "layers": [{"id": "__proto__"}]}');
    const { project } = mergeProject<object>({ layers: [] }, { layers: [], constructor: 1 }, hostile);
    expect(JSON.stringify(project)).toBe(
      '{"layers":[{"id":"__proto__"}],"constructor":1,"__proto__":{"polluted":1}}',
    );
    expect(project).not.toHaveProperty('polluted');
  });
});

describe('the order of merged lists', () => {
  // In the first row nothing relates X to Y, so what local added comes first. The last two rows
  // are circles: with ABC, CAB and ABXC, local wants C before A, while remote wants A before X and
  // X before C. The result is then local's order with the leftover X at its end, CABX.
  it.each([
    ['AB', 'AXB', 'AYB', 'AXYB'],
    ['', 'A', 'B', 'AB'],
    ['ABC', 'CAB', 'ABXC', 'CABX'],
    ['ABCD', 'ACBD', 'ABDC', 'ACBD'],
  ])('%s, %s and %s give %s', (base, local, remote, merged) => {
    const { project } = mergeProject(list(...base), list(...local), list(...remote));
    expect(ids(project)).toBe(merged);
  });

  // Local puts B before A, remote puts C before B, and both keep A before C, so no order satisfies
  // all three pairs. Local's order stands and the conflict carries the full orders.
  it('names sides that contradict each other', () => {
    const sides = ['ABC', 'BAC', 'ACB'].map((order) => ({ layers: list(...order) }));
    const { project, conflicts } = mergeProject(sides[0], sides[1], sides[2]);
    expect(ids(project!.layers)).toBe('BAC');
    expect(conflicts).toEqual([
      {
        key: '["layers","$order"]',
        path: ['layers', '$order'],
        base: ['A', 'B', 'C'],
        local: ['B', 'A', 'C'],
        remote: ['A', 'C', 'B'],
      },
    ]);
  });
});

/** The votes of every pair and the order they give, in the plainest form. */
function votedOrder(base: string, local: string, remote: string): string | null {
  // An id of the base survives only if both sides still have it, since these records hold nothing
  // but an id that could have been edited. The set keeps the sequence base, local, remote, which
  // decides between ids that no vote separates.
  const rest = new Set(
    [...base, ...local, ...remote].filter(
      (id) => (local.includes(id) && remote.includes(id)) || !base.includes(id),
    ),
  );
  const relation = (side: string, a: string, z: string) =>
    side.includes(a) && side.includes(z) ? Math.sign(side.indexOf(a) - side.indexOf(z)) : 0;
  // A side that agrees with the base leaves the pair to the other one. If both differ from the
  // base and from each other, local decides, as when both add x on opposite sides of a.
  const vote = (a: string, z: string) => {
    const [b, l, r] = [base, local, remote].map((side) => relation(side, a, z));
    if (l === r) return l;
    if (l === b) return r;
    return r === b ? l : l || r;
  };
  let order = '';
  while (rest.size) {
    // Takes the first remaining id that no other must precede. If each one still waits for
    // another, the votes form a circle and there is no order.
    const next = [...rest].find((id) => ![...rest].some((other) => other !== id && vote(other, id) === -1));
    if (!next) return null;
    order += next;
    rest.delete(next);
  }
  return order;
}

it('orders lists as the votes of all pairs say', () => {
  const random = randomSource(3);
  const shuffled = (ids: string, moves: number) => {
    const order = [...ids];
    for (; moves > 0; moves--)
      order.splice(random.integer(order.length), 0, ...order.splice(random.integer(order.length), 1));
    return order;
  };
  const edited = (ids: string, added: string) => {
    // Two of the three entries move nothing, so many rounds have a side that kept the base's
    // order, which is what the shortcut through `weave` needs.
    const order = shuffled(ids, random.pick([0, 0, 1]));
    for (const id of added) if (random.chance(0.5)) order.splice(random.integer(order.length + 1), 0, id);
    return order.filter(() => random.chance(0.95)).join('');
  };
  for (let round = 0; round < 2000; round++) {
    const base = shuffled('abcdef', 3).join('');
    // x can be added by both sides, at different places, while the other new letters belong to one
    // side each.
    const [local, remote] = [edited(base, 'uvx'), edited(base, 'xyz')];
    const { project, conflicts } = mergeProject(list(...base), list(...local), list(...remote));
    const expected = votedOrder(base, local, remote);
    // The records have no members besides their ids, so a circle in the order is the only thing
    // that can conflict.
    if (expected === null) expect(conflicts).toHaveLength(1);
    else expect([ids(project), conflicts]).toEqual([expected, []]);
  }
});

it('compares numbers, lists and missing members', () => {
  expect(projectEqual({ a: Number.NaN, b: undefined }, { a: Number.NaN })).toBe(true);
  expect(projectEqual(0, -0)).toBe(false);
  expect(projectEqual([], {})).toBe(false);
  // The undefined member is skipped, so the count of members starts at 0 and ends at -1 for b,
  // which makes the two unequal.
  expect(projectEqual({ a: undefined }, { b: 1 })).toBe(false);
});

describe('a single value', () => {
  const document = { layers: [{ id: 'a', x: 1 }, { id: 'b' }, { id: 'c' }] };

  it('is read by ids and keys', () => {
    expect(valueAt(document, ['layers', 'a', 'x'])).toBe(1);
    expect(valueAt(document, ['layers', '$order'])).toEqual(['a', 'b', 'c']);
    // A missing record on the way ends in undefined when reading, while writing through one
    // throws.
    expect(valueAt(document, ['layers', 'none', 'x'])).toBeUndefined();
    expect(valueAt(document, ['constructor'])).toBeUndefined();
  });

  it('is written into a copy', () => {
    // Ids that the list lacks are skipped, and records that the order does not name follow at the
    // end: c, a, then b.
    expect(ids(withValueAt(document, ['layers', '$order'], ['c', 'gone', 'a']).layers)).toBe('cab');
    expect(ids(withValueAt(document, ['layers', 'b'], undefined).layers)).toBe('ac');
    expect(ids(withValueAt(document, ['layers', 'd'], { id: 'd' }).layers)).toBe('abcd');
    // Missing objects on the way are created, but a missing record of a list is not, as the next
    // check shows.
    expect(withValueAt(document, ['master', 'gain'], 2)).toEqual({ ...document, master: { gain: 2 } });
    expect(() => withValueAt(document, ['layers', 'd', 'x'], 1)).toThrow(
      'Conflict target no longer exists: layers / d / x',
    );
    expect(document.layers).toHaveLength(3);
  });
});

describe('two sides that edit at random', () => {
  type Node = { id: string; x: number; size?: { w: number; h: number }; keys: number[]; effects: Node[] };

  /** Every value that differs from the base, by its path; whole records where they came or went. */
  function changes(base: unknown, side: unknown, path: string[] = []): { path: string[]; value: unknown }[] {
    if (projectEqual(base, side)) return [];
    // Lists whose entries all have ids are compared by record, so `keys` counts as one value. A
    // record that merely moved yields no entry here, because its value is the same under its id.
    const records =
      Array.isArray(base) && Array.isArray(side) && [...base, ...side].every((entry) => entry?.id);
    const objects = [base, side].every(
      (value) => typeof value === 'object' && value && !Array.isArray(value),
    );
    if (!records && !objects) return [{ path, value: side }];
    const steps = records
      ? [...base, ...side].map((entry) => entry.id)
      : Object.keys({ ...(base as object), ...(side as object) });
    return [...new Set<string>(steps)].flatMap((step) =>
      changes(valueAt(base, [step]), valueAt(side, [step]), [...path, step]),
    );
  }

  it('loses no edit without a conflict that names it', () => {
    const random = randomSource(7);
    const node = (depth: number): Node => ({
      id: random.id('n'),
      x: random.integer(9),
      ...(random.chance(0.5) && { size: { w: 1, h: 1 } }),
      keys: [1],
      effects: depth ? Array.from({ length: random.integer(4) }, () => node(depth - 1)) : [],
    });
    const edit = (nodes: Node[]) => {
      for (let turn = random.integer(6); turn > 0; turn--) {
        const at = random.integer(nodes.length);
        const target = nodes[at];
        const kind = random.integer(7);
        // An empty list has no target, so it gets a new node whatever the kind, and the branches
        // below can rely on one.
        if (kind === 0 || !target) nodes.splice(at, 0, node(1));
        else if (kind === 1) nodes.splice(at, 1);
        else if (kind === 2) nodes.splice(random.integer(nodes.length), 0, ...nodes.splice(at, 1));
        else if (kind === 3) target.x = random.integer(99);
        else if (kind === 4) target.size = { w: random.integer(9), h: target.size?.h ?? 1 };
        else if (kind === 5) target.keys.push(random.integer(9));
        else edit(target.effects);
      }
    };

    for (let round = 0; round < 400; round++) {
      const base = { layers: Array.from({ length: random.integer(8) }, () => node(1)) };
      const [local, remote] = [structuredClone(base), structuredClone(base)];
      edit(local.layers);
      edit(remote.layers);
      const { project, conflicts } = mergeProject(base, local, remote);
      for (const side of [local, remote]) {
        for (const { path, value } of changes(base, side)) {
          // A conflict covers its own path and everything beneath it, so a conflict at a record
          // excuses each edit inside that record.
          const named = conflicts.some((conflict) =>
            conflict.path.every((step, index) => step === path[index]),
          );
          // For a deleted value this expects undefined, which is also what `valueAt` gives for a
          // place that is gone.
          if (!named) expect(valueAt(project, path)).toEqual(value);
        }
      }
      // Merging the result once more must change nothing, as it stands on the local side, which
      // wins. With remote as the base only one side has changes, so no conflict may remain.
      expect(mergeProject(base, project, remote).project).toEqual(project);
      expect(mergeProject(remote, project, remote)).toEqual({ project, conflicts: [] });
    }
  });
});
