/** The hits of a timeline search, as people and agents get them. */
import { microseconds, roundTo } from '../base/checks.ts';
import type { Span } from '../clips/time-span.ts';
import { groupAncestors } from '../document/group-model.ts';
import { sceneOwner } from '../document/scene-model.ts';
import type { Project } from '../records/project.ts';
import type { TargetKind, TimelineTarget } from './targets.ts';

export type Evidence = 'asset' | 'composite' | 'audio' | 'seek';

export interface TimelineResult {
  kind: TargetKind;
  id: string;
  name: string;
  /** What it lies in, the outermost first. */
  membershipPath: { kind?: 'scene'; id: string; name: string }[];
  sceneId: string | null;
  /** Seconds from the target's own start. */
  localTime: number;
  /** Seconds on the main timeline. */
  time: number;
  frame: number;
  range: Span;
  score: number | null;
  evidence: Evidence;
}

/** How much worse than a target's best hit another one may be. */
const NEAR_BEST = 0.015;

/** A target as a hit at a time of the main timeline, by default one frame long. */
export function timelineResult(
  project: Project,
  target: TimelineTarget,
  time: number,
  score: number | null,
  evidence: Evidence,
  range?: Span,
): TimelineResult {
  const { fps, layers, scenes } = project;
  const { kind, id, name, start, end, localOrigin } = target;
  const frame = Math.max(
    Math.round(start * fps),
    Math.min(Math.round(end * fps) - 1, Math.round(time * fps)),
  );
  const at = frame / fps;
  const layer = kind === 'scene' ? undefined : layers.find((other) => other.id === id);
  const sceneId = kind === 'scene' ? id : (sceneOwner(project, layer)?.sceneId ?? null);
  const scene = kind === 'scene' ? undefined : scenes.find((other) => other.id === sceneId);
  const groups = layer ? groupAncestors(project, layer).reverse() : [];
  return {
    ...{ kind, id, name },
    membershipPath: [
      ...(scene ? [{ kind: 'scene' as const, id: scene.id, name: scene.name }] : []),
      ...groups.map((group) => ({ id: group.id, name: group.name })),
    ],
    sceneId,
    localTime: microseconds(at - localOrigin),
    time: microseconds(at),
    frame,
    range: range ?? { start: microseconds(at), end: microseconds(Math.min(end, at + 1 / fps)) },
    score: score !== null && Number.isFinite(score) ? roundTo(score, 1e4) : null,
    evidence,
  };
}

type Hit = Pick<TimelineResult, 'kind' | 'id' | 'time' | 'range' | 'score'>;

function byTarget<H extends Hit>(hits: readonly H[]): H[][] {
  const targets = new Map<string, H[]>();
  for (const hit of hits) {
    const key = `${hit.kind} ${hit.id}`;
    const known = targets.get(key);
    if (known) known.push(hit);
    else targets.set(key, [hit]);
  }
  return [...targets.values()];
}

const scoreOf = ({ score }: Hit): number => score ?? Number.NEGATIVE_INFINITY;

/** Leaves each target the hits that are about as good as its best. */
export function nearBest<H extends Hit>(hits: readonly H[]): H[] {
  return byTarget(hits).flatMap((own) => {
    const best = own.reduce((score, hit) => Math.max(score, scoreOf(hit)), Number.NEGATIVE_INFINITY);
    return own.filter((hit) => scoreOf(hit) >= best - NEAR_BEST);
  });
}

/** Joins hits of a target that lie no further apart than two samples, and ranks what results. */
export function mergeTimelineMatches<H extends Hit>(
  hits: readonly H[],
  limit: number,
  samplesPerSecond = 1,
): H[] {
  const gap = 1 / samplesPerSecond + 1e-6;
  const merged = byTarget(hits).flatMap((own) => {
    const runs: H[] = [];
    for (const hit of [...own].sort((a, b) => a.time - b.time)) {
      const run = runs.at(-1);
      if (!run || hit.time - run.range.end > gap) {
        runs.push({ ...hit, range: { ...hit.range } });
        continue;
      }
      const range = { start: run.range.start, end: Math.max(run.range.end, hit.range.end) };
      runs[runs.length - 1] = { ...(scoreOf(hit) > scoreOf(run) ? hit : run), range };
    }
    return runs;
  });
  return merged.sort((a, b) => scoreOf(b) - scoreOf(a) || a.time - b.time).slice(0, limit);
}
