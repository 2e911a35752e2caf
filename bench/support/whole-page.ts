/** The editor's page with its markup and styles, for benchmarks that install some of its panels themselves. */
import { normalizeProject } from '#core/document/project.ts';
import { themeStyles } from '#page/kit/theme-colors.ts';
import { apply } from '#page/session/history/apply.ts';
import { commit, resetHistory } from '#page/session/history/history.ts';
import { session } from '#page/session/session.ts';
import { rememberExpandedTrack } from '#page/timeline/rows/open-lanes.ts';

const styles = import.meta.glob<string>('../../src/page/**/*.css', {
  query: '?inline',
  import: 'default',
  eager: true,
});

export async function buildPage(): Promise<void> {
  const sheet = document.createElement('style');
  sheet.textContent = [
    '@layer tokens, base, controls, panels, hidden;',
    themeStyles(),
    ...Object.values(styles),
  ].join('\n');
  document.head.append(sheet);
  // The benchmark's server joins it as the build does.
  const markup = await (await fetch('page.html')).text();
  document.body.innerHTML = markup.split(/<body>|<\/body>/)[1]!;
}

export const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAASUVORK5CYII=';
const PER_TRACK = 30;

/** Clips of 2 s, thirty on a track, each with an effect on the track's open lane, and clips of your own. */
export function openClips(count: number, more: readonly object[] = []): void {
  const layers = Array.from({ length: count }, (_, index) => {
    const start = (index % PER_TRACK) * 3;
    const trackId = `track-${Math.floor(index / PER_TRACK)}`;
    rememberExpandedTrack(trackId);
    const times = { start, end: start + 2 };
    const effects = [{ id: `effect-${index}`, ...times, effect: { preset: 'float' } }];
    return { id: `clip-${index}`, trackId, src: PIXEL, timing: times, effects };
  });
  resetHistory();
  apply(normalizeProject({ durationInFrames: 3000, layers: [...layers, ...more] }));
  commit();
  session.selectedId = 'clip-5';
  session.frame = 30;
}
