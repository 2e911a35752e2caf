/** Subtitles and cuts by what is said in a clip. Only the desktop application can install the models for it. */
import { desktop } from '../kit/desktop.ts';
import { control } from '../kit/elements.ts';
import { spokenClip } from '../session/commands/clip-parts.ts';
import { panels } from '../session/panels.ts';
import { active } from '../session/session.ts';
import { installAutoSubtitles } from './auto-subtitles.ts';
import { installScriptEditor } from './script-editor.ts';

export function installSpeech(): void {
  if (!desktop?.aiModel) return;
  panels.autoSubtitles = installAutoSubtitles();
  panels.scriptEditor = installScriptEditor();
  control('autoSubtitle').onclick = () => panels.autoSubtitles?.open(spokenClip(active()));
  control('scriptEdit').onclick = () => panels.scriptEditor?.open(spokenClip(active()));
}
