/** The hidden buttons of the track commands, which menus and rows press. */
import { control } from '../../kit/elements.ts';
import { addMediaTrack, deleteMediaTrack } from '../../session/commands/tracks.ts';
import { addEffectLane } from '../../session/live-clips.ts';
import { session } from '../../session/session.ts';

/**
 * Meant to run once: a second call would add new listeners, and one click would then add two
 * lanes.
 */
export function installTrackButtons(): void {
  control('addTrack').addEventListener('click', addMediaTrack);
  control('deleteTrack').addEventListener('click', () => {
    // The selected track is read at the click, not at installation; with none selected nothing
    // happens.
    if (session.selectedTrackId) deleteMediaTrack(session.selectedTrackId);
  });
  control('addEffect').addEventListener('click', () => {
    if (session.selectedTrackId) addEffectLane(session.selectedTrackId);
  });
}
