/** The timeline's part of the page with its styles, for tests in a browser. */
import '../kit/tokens.css';
import '../kit/base.css';
import '../kit/controls.css';
import '../kit/windows.css';
import './timeline.css';
import './ruler.css';
import './bars/bars.css';
import './drags/drops.css';
import commands from './clip-toolbar.html?raw';
import { installTimeline } from './install.ts';
import timeline from './timeline.html?raw';

/** Call it once in a file: the timeline is installed for as long as the page lives. */
export function putTimelineIntoPage({ width = 1010, height = 436 } = {}): void {
  const size = `width: ${width}px; height: ${height}px`;
  document.body.innerHTML = `<main style="display: grid; grid-template: 'timeline' 100%; ${size}">${timeline}</main>
    ${commands}<button id="revealPlayhead"></button>`;
  installTimeline();
}
