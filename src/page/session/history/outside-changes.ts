/**
 * What others change while somebody types a value. Who gives that up takes back what they have done themselves, and nothing
 * else.
 */
import { roundTo } from '#core/base/checks.ts';
import { joinProject, mergeProject } from '#core/document/project-merge.ts';
import type { Layer } from '#core/records/project.ts';
import { nextTask } from '../../kit/next-frame.ts';
import { currentEntry } from './history-list.ts';
import type { Snapshot } from './history-types.ts';
import { same, snapshot } from './snapshot.ts';

interface Change {
  before: Snapshot;
  after: Snapshot;
}

/** Each leads to the next one only, so that those that nobody asks for any more are let go. */
interface Link {
  later: { change: Change; link: Link } | null;
}

let last: Link = { later: null };

export function noteOutsideChange(change: Change): void {
  const link = { later: null };
  last.later = { change, link };
  last = link;
}

/** What it returns lists those that have come since. */
export function followOutsideChanges(): () => Change[] {
  const start = last;
  return () => {
    const changes: Change[] = [];
    for (let { later } = start; later; later = later.link.later) changes.push(later.change);
    return changes;
  };
}

/** A part of the document that was kept from before the changes, with what they have made of it, also of the typed value. */
export function withChanges<Part>(
  kept: Part,
  changes: readonly Change[],
  partOf: (document: Snapshot) => Part | undefined,
): Part {
  return changes.reduce(
    (part, { before, after }) => mergeProject(partOf(before), partOf(after), part).project ?? part,
    kept,
  );
}

/**
 * The undo steps without the value that was being typed when changes came, and became a step by that: the one ahead of it, and one for
 * each change.
 */
let given: { steps: readonly Snapshot[]; changesSince: () => Change[] } | null = null;

export function holdGiven(steps: readonly Snapshot[]): void {
  given = { steps, changesSince: followOutsideChanges() };
}

export function letGoGiven(): void {
  given = null;
}

/** The last undo step, or those that there would be if nobody had begun to type what is no step yet. */
export function givenSteps(): readonly Snapshot[] {
  const current = currentEntry();
  if (!given) return current ? [current] : [];
  const steps = [...given.steps];
  for (const change of given.changesSince())
    steps.push(withChanges(steps.at(-1)!, [change], (document) => document));
  return steps;
}

/** Whether a document has nothing of the typed value any more: it was given up. */
export const isTypedGivenUp = (document: Snapshot) =>
  given !== null && same(undrawn(document), undrawn(lastGiven()!));

/** Texts, shapes and lamps that were drawn again have other pictures, and may stand a hair beside their place. */
function undrawn(document: Snapshot): Snapshot {
  const round = (value: number) => roundTo(value, 1e6);
  const layers = document.layers.map((clip): Layer => {
    if (!clip.text && !clip.shape && !clip.lamp) return clip;
    const { placement } = clip;
    const [x, y, scale] = [round(placement.x), round(placement.y), round(placement.scale)];
    const place = { ...placement, x, y, scale, keepAspect: false };
    return { ...clip, src: '', dimensions: { width: 0, height: 0 }, placement: place };
  });
  return { ...document, layers };
}

/** The document without what somebody is still typing: once they give it, that is what they have changed. */
export const lastGiven = (): Snapshot | undefined => givenSteps().at(-1);

/** The live document with the value that is being typed, ahead of an edit that has nothing to do with it. */
let typed: Snapshot | null = null;

/** The undo steps of the page's present task are without that value. */
export function holdTyped(): void {
  typed = snapshot(currentEntry());
  void nextTask().then(() => {
    typed = null;
  });
}

/** What an edit has made of the document `before`, without what is held; else `live` itself. */
export function withoutTyped(before: Snapshot, live: Snapshot): Snapshot {
  if (!typed) return live;
  const { project } = joinProject(typed, live, before);
  typed = live;
  return project;
}
