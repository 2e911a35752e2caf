/** What the timeline search has found, as its dialog shows it. */
import type { TimelineHit, TimelineMatches } from './timeline-search.ts';

export interface ShownHit extends TimelineHit {
  evidenceTypes: ('asset' | 'composite')[];
  /** The still of a clip that was found in the same place. Its score is no part of the scene's. */
  elementMatch?: TimelineHit;
}

/** A scene that was found both as a whole and by something in it is shown once. */
export function timelineSearchSections({
  elementMatches,
  sceneMatches,
}: Pick<TimelineMatches, 'elementMatches' | 'sceneMatches'>): Record<'elements' | 'scenes', ShownHit[]> {
  const scenes = sceneMatches.map((hit): ShownHit => ({ ...hit, evidenceTypes: ['composite'] }));
  const elements: ShownHit[] = [];
  for (const hit of elementMatches) {
    const { kind, id, range } = hit;
    const scene = scenes.find(
      (other) =>
        other.kind === kind &&
        other.id === id &&
        other.range.start < range.end &&
        range.start < other.range.end,
    );
    if (scene) Object.assign(scene, { evidenceTypes: ['asset', 'composite'], elementMatch: hit });
    else elements.push({ ...hit, evidenceTypes: ['asset'] });
  }
  return { elements, scenes };
}
