/** The stage's part of the page, for tests in a browser. */
import './canvas.css';
import './stage.css';
import commands from '../timeline/clip-toolbar.html?raw';
import { installStage } from './install.ts';
import stage from './stage.html?raw';

/** Call it once in a file: the stage is installed for as long as the page lives. */
export function putStageIntoPage(): void {
  document.body.innerHTML = stage + commands;
  document.getElementById('stage')!.style.cssText =
    'position: absolute; inset: 0 auto auto 0; width: 640px; height: 360px';
  installStage();
}
