/** Keeps selection and scroll positions while another document takes the place of the live one. */
import { control } from '../kit/elements.ts';
import { captureScroll } from '../kit/keep-scroll.ts';
import { panels } from '../session/panels.ts';
import { selectClip, selectRange } from '../session/selection.ts';
import { clipById, findSegment } from '../session/selection-sets.ts';
import { type Session, session } from '../session/session.ts';

const SELECTION = [
  ...(['selectedId', 'selectedTrackId', 'selectedEffectTrackId', 'selectedEffectId'] as const),
  ...(['rowSelTrackId', 'rowSelLayerId'] as const),
];
type Selection = Pick<Session, (typeof SELECTION)[number]>;

const selection = () => Object.fromEntries(SELECTION.map((key) => [key, session[key]])) as Selection;

export interface KeptPlace {
  /** Selects what was selected, as far as the live document still has it. Nothing is drawn. */
  choose(): void;
  /** Restores the rest once the document is shown. */
  restore(): void;
}

export function keepPlace(): KeptPlace {
  // Without clips there was no place yet: the first ones are seen as a whole, as those of a project that opens.
  if (!session.state.layers.length) panels.timeline?.reset(true);
  const before = selection();
  const restoreScroll = captureScroll();
  const timeline = control('effectTimeline');
  const { scrollLeft, scrollTop } = timeline;
  return {
    choose() {
      Object.assign(session, before, { rowSelLayerId: clipById(before.rowSelLayerId)?.id ?? null });
      // Of what is picked together the others stay selected.
      if (!clipById(before.selectedId)) {
        const other = [...session.multiSelection].map(clipById).findLast((clip) => clip !== undefined);
        if (other) selectClip(other);
        else session.selectedId = null;
      } else if (!findSegment(before.selectedEffectId)) {
        const other = [...session.multiEffects].map((key) => findSegment(key)).findLast((found) => found);
        if (other) selectRange(other.track.id, other.lane.id, other.seg);
      }
    },
    restore() {
      restoreScroll();
      timeline.scrollTo(scrollLeft, scrollTop);
    },
  };
}
