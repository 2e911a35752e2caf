/** The tracks that show their effect lanes. The browser remembers them for all projects together. */
import { clipTrackId } from '#core/clips/clips.ts';
import { readPreference, storePreference } from '../../kit/preferences.ts';
import { renderTimeline, syncControls } from '../../session/refresh.ts';
import { leaveLanes } from '../../session/selection.ts';
import { clipById } from '../../session/selection-sets.ts';

const KEY = 'vimbrel.timeline-expanded-tracks';
const MOST_KEPT = 200;

/** The last one opened comes last. */
const expanded = storedTracks();

function storedTracks(): Set<string> {
  try {
    const stored: unknown = JSON.parse(readPreference(KEY) ?? '[]');
    return new Set(Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []);
  } catch {
    return new Set();
  }
}

export function expandedTracks(): ReadonlySet<string> {
  return expanded;
}

function store(): void {
  storePreference(KEY, JSON.stringify([...expanded].slice(-MOST_KEPT)));
}

export function rememberExpandedTrack(id: string): void {
  if (!id) return;
  expanded.delete(id);
  expanded.add(id);
  store();
}

export function setTrackOpen(id: string, open: boolean): void {
  if (open) {
    rememberExpandedTrack(id);
    renderTimeline();
  } else {
    expanded.delete(id);
    store();
    leaveLanes(id);
    syncControls();
  }
}

/** Opens or closes the lanes of the track that a clip lies on. */
export function toggleClipLanes(clipId: string): void {
  const clip = clipById(clipId);
  if (!clip) return;
  const trackId = clipTrackId(clip);
  setTrackOpen(trackId, !expanded.has(trackId));
}
