/**
 * What the browser itself does after a small change, among few clips and among many: the styles that it works out anew when
 * one control is disabled, snap lines come and go, a panel gets wider or the stage is panned, and the layers that it puts
 * together when a zoomed timeline scrolls, or the playhead moves over the whole film.
 */
import { framePainted } from '#page/kit/next-frame.ts';
import { renderTimeline } from '#page/session/refresh.ts';
import { session } from '#page/session/session.ts';
import { installStage } from '#page/stage/install.ts';
import { panTo } from '#page/stage/view.ts';
import { installTimeline } from '#page/timeline/install.ts';
import { updateTimelinePlayhead } from '#page/timeline/playhead.ts';
import { setTimelineZoom, stopTimelineZoom } from '#page/timeline/zoom.ts';
import { measureByTurns, ratio } from './measure.ts';
import { buildPage, openClips } from './support/whole-page.ts';

await buildPage();
installStage();
installTimeline();
const root = document.getElementById('effectTimeline')!;
const control = document.querySelector<HTMLInputElement>('#snap')!;
const canvas = document.getElementById('canvas')!;
const workspace = document.querySelector<HTMLElement>('.workspace')!;

/** Every row has its bars, as after a scroll through all of them. */
async function open(clips: number): Promise<void> {
  openClips(clips);
  renderTimeline();
  for (let top = 0; top < root.scrollHeight; top += root.clientHeight) {
    root.scrollTop = top;
    await framePainted();
  }
  root.scrollTop = 0;
  await zoomTo(3);
}

async function zoomTo(zoom: number): Promise<void> {
  setTimelineZoom(zoom);
  stopTimelineZoom();
  renderTimeline();
  await framePainted();
}

const times = 20;
async function measurePage(clips: number) {
  await open(clips);
  const zoomed = await measureByTurns(
    {
      [`${clips} clips: a control is disabled`]: async () => {
        control.disabled = !control.disabled;
        document.body.getBoundingClientRect();
      },
      [`${clips} clips: snap lines come and go`]: async () => {
        const lines = [document.createElement('i'), document.createElement('i')];
        canvas.append(...lines);
        document.body.getBoundingClientRect();
        for (const line of lines) line.remove();
        document.body.getBoundingClientRect();
      },
      [`${clips} clips: a panel gets wider`]: async () => {
        workspace.style.setProperty('--asset-width', `${280 + (Date.now() % 9)}px`);
        document.body.getBoundingClientRect();
      },
      [`${clips} clips: the stage is panned`]: async () => {
        panTo(Date.now() % 9, 0);
        document.body.getBoundingClientRect();
      },
      [`${clips} clips: a frame of a scroll`]: async () => {
        root.scrollLeft = root.scrollLeft > 200 ? 0 : root.scrollLeft + 20;
        await framePainted();
      },
    },
    times,
  );
  await zoomTo(1);
  const whole = await measureByTurns(
    {
      [`${clips} clips: the playhead moves`]: async () => {
        session.frame = (session.frame + 9) % 900;
        updateTimelinePlayhead();
        await framePainted();
      },
    },
    times,
  );
  return { ...zoomed, ...whole };
}

const few = Object.values(await measurePage(30));
const many = Object.values(await measurePage(900));
for (const [index, name] of [
  'a control',
  'snap lines',
  'a panel',
  'a pan',
  'a scroll',
  'the playhead',
].entries()) {
  ratio(`thirty times the clips: ${name}`, many[index]!, few[index]!);
}
