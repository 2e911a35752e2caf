/** The marks on the ruler and on the clocks of open groups, made for what is in view and one view around it. */
import { locale } from '#core/language/i18n.ts';
import { control } from '../kit/elements.ts';
import { showIn, type View, view } from '../kit/view.ts';
import { clipById } from '../session/selection-sets.ts';
import { session } from '../session/session.ts';
import { formatTime } from '../session/time-format.ts';
import { percent } from './bars/range-bar.ts';
import { measureTimeline, space, timelineScale, timelineSeconds } from './space.ts';
import { type GroupTick, groupTimeTicks, type Tick, type TickWindow, timeTicks } from './time-ruler.ts';

/** A group's last label stands before its end. So near to that, in pixels, no other one has room. */
const END_LABEL = 66;
/** What a label takes, in pixels. */
const LABEL = { inset: 12, letter: 7.5 };

/** What the ruler's marks were made for. */
let made: TickWindow & { key: string } = { key: '', from: 0, to: 0 };
/** The same for the clock of each group. */
const clocks = new WeakMap<Element, string>();

export function renderTimelineTicks(): void {
  const box = measureTimeline();
  if (!box?.width || !space.basis) return;
  const seconds = timelineSeconds();
  const scale = timelineScale();
  const perSecond = box.width / seconds;
  const from = Math.max(0, (box.viewLeft - box.left) / perSecond);
  const to = Math.min(seconds, (box.viewRight - box.left) / perSecond);
  const key = `${scale} ${seconds} ${session.state.fps} ${Math.round(box.viewRight - box.viewLeft)} ${locale}`;
  const root = control('effectTimeline');
  const holder = root.querySelector('.ruler-ticks');
  const isKept = key === made.key && from >= made.from && to <= made.to && holder?.firstElementChild;
  if (!isKept) {
    made = { key, from: Math.max(0, from - (to - from)), to: Math.min(seconds, to + (to - from)) };
    const ticks = withRoom(timeTicks(seconds, scale, session.state.fps, made), perSecond);
    if (holder)
      showIn(
        holder,
        ticks.map((tick) => rulerTick(tick, tick.t / seconds)),
      );
  }
  for (const clock of root.querySelectorAll<HTMLElement>('.group-members:not([hidden]) [data-group-clock]')) {
    const group = !clock.closest('[hidden]') && clipById(clock.dataset.groupClock);
    if (!group) continue;
    const groupKey = JSON.stringify([made, group.timing, group.groupSpeed]);
    if (clocks.get(clock) === groupKey) continue;
    clocks.set(clock, groupKey);
    const ticks = withRoom(
      groupTimeTicks(group, seconds, scale, session.state.fps, made),
      perSecond / (group.groupSpeed ?? 1),
    );
    const end = ticks.find((tick) => tick.end && tick.major)?.time ?? Number.POSITIVE_INFINITY;
    const hasRoom = ({ time }: GroupTick) => time === end || (end - time) * perSecond >= END_LABEL;
    showIn(
      clock,
      ticks.map((tick) => groupTick(tick, hasRoom(tick))),
    );
  }
}

/** In a narrow view only every second label has room, or fewer: the other marks are finer ones. `perSecond` is in pixels. */
function withRoom<Mark extends Tick & { end?: true }>(
  ticks: readonly Mark[],
  perSecond: number,
): readonly Mark[] {
  const labelled = ticks.filter(({ major, end }) => major && !end);
  const [first, second] = labelled;
  if (!first || !second) return ticks;
  const step = second.t - first.t;
  const letters = Math.max(...labelled.map((tick) => tickLabel(tick).length));
  const room = LABEL.inset + LABEL.letter * letters;
  const count = [1, 2, 5].find((some) => some * step * perSecond >= room) ?? 10;
  if (count === 1) return ticks;
  const isApart = ({ t }: Mark) => Math.round(t / step) % count === 0;
  return ticks.map((tick) => ({ ...tick, major: tick.major && (tick.end || isApart(tick)) }));
}

function rulerTick(tick: Tick, share: number): View {
  return tickView(tick.major ? 'tick' : 'tick minor', share, tick.major && tickLabel(tick));
}

function groupTick(tick: GroupTick, hasRoom: boolean): View {
  const className = `group-local-tick ${tick.major ? 'major' : 'minor'}${tick.end ? ' end' : ''}`;
  return tickView(className, tick.position, tick.major && hasRoom && tickLabel(tick));
}

function tickView(className: string, share: number, label: string | false): View {
  return view('span', { class: className, style: { left: percent(share) } }, label);
}

function tickLabel({ t, byFrame }: Tick): string {
  const { fps } = session.state;
  const frame = Math.round(t * fps);
  return byFrame && frame % fps !== 0 ? `${frame}f` : formatTime(t);
}
