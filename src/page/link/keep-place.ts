/** Keeps selection, scroll positions and playback while another document takes the place of the live one. */
import { control } from '../kit/elements.ts';
import { captureScroll } from '../kit/keep-scroll.ts';
import { setPlaying } from '../session/clock.ts';
import { draw, syncControls } from '../session/refresh.ts';
import { type Session, session } from '../session/session.ts';

const SELECTION = [
  ...(['selectedId', 'selectedTrackId', 'selectedEffectTrackId', 'selectedEffectId'] as const),
  ...(['rowSelTrackId', 'rowSelLayerId'] as const),
];
type Selection = Pick<Session, (typeof SELECTION)[number]>;

const selection = () => Object.fromEntries(SELECTION.map((key) => [key, session[key]])) as Selection;

/** The returned function restores them, as far as the new document still has what was selected. */
export function keepPlace(): () => void {
  const before = selection();
  const { playing } = session;
  const restoreScroll = captureScroll();
  const timeline = control('effectTimeline');
  const { scrollLeft, scrollTop } = timeline;
  return () => {
    const clips = new Set<string | null>(session.state.layers.map((clip) => clip.id));
    const kept = {
      ...before,
      selectedId: clips.has(before.selectedId) ? before.selectedId : null,
      rowSelLayerId: clips.has(before.rowSelLayerId) ? before.rowSelLayerId : null,
    };
    if (SELECTION.some((key) => session[key] !== kept[key])) {
      Object.assign(session, kept);
      syncControls();
      draw();
    }
    restoreScroll();
    timeline.scrollTo(scrollLeft, scrollTop);
    if (playing) setPlaying(true);
  };
}
