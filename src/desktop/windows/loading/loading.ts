/** The loading window: how far the opening of its project is, or why it failed. */
import '../windows.css';
import './loading.css';
import type { LoadingProgress } from '#core/desktop/bridge.ts';
import { desktop, element, markPage, textsOf } from '../desktop.ts';
import { clockText, progressView } from './progress-view.ts';
import { loadingTexts } from './texts.ts';

const start = performance.now();
const language = desktop.language();
const texts = textsOf(loadingTexts, language);
const bar = element<HTMLProgressElement>('bar');
let lastSequence = -1;
let hasFailed = false;

function show(progress: LoadingProgress | null): void {
  // The answer to the first question may come behind newer announcements.
  if (!progress || progress.sequence < lastSequence) return;
  lastSequence = progress.sequence;
  hasFailed = progress.error !== undefined;
  document.body.classList.toggle('failed', hasFailed);
  element('title').textContent = hasFailed ? texts.failed : texts.opening;
  element('close').textContent = hasFailed ? texts.close : texts.cancel;
  if (progress.error !== undefined) {
    element('status').textContent = progress.error;
    element('close').focus();
    return;
  }
  const view = progressView(progress, texts);
  element('status').textContent = view.status;
  element('detail').textContent = view.detail;
  element('detail').title = progress.file ?? '';
  if (view.bar === null) bar.removeAttribute('value');
  else bar.value = view.bar;
}

function showElapsed(): void {
  if (!hasFailed) element('elapsed').textContent = texts.elapsed + clockText(performance.now() - start);
}

markPage(language);
element('name').textContent = new URLSearchParams(location.search).get('name') ?? '';
bar.ariaLabel = texts.progress;
// The main process takes the closing of an opening project's window as its cancelling.
element('close').addEventListener('click', () => close());
addEventListener('keydown', ({ key }) => {
  if (key === 'Escape' && hasFailed) close();
});
show({ sequence: -1 });
desktop.on('project-loading', show);
void desktop.loadingState().then(show);
showElapsed();
setInterval(showElapsed, 250);
