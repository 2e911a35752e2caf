/** Moving a clip between tracks, with its effects. */
import { moveClipToTrack } from '#core/edits/move-to-track.ts';
import { t } from '#core/language/i18n.ts';
import { session } from '../session.ts';
import { markerEdit } from './commands.ts';

/** To another track, or to a new one in the same group. */
export function moveToTrack(clipId: string, trackId: string | null): void {
  markerEdit(
    () => {
      session.selectedTrackId = moveClipToTrack(session.state, clipId, trackId);
    },
    trackId ? t('다른 트랙으로 옮겼습니다.') : t('새 트랙으로 옮겼습니다. 효과도 함께 옮겨졌습니다.'),
  );
}
