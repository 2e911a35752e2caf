/** Keeps the live project in the language of the interface: the names that the editor gave follow it. */
import { automaticName, localizeProjectNames } from '#core/clips/names.ts';
import { onLocaleChange, setLocale } from '#core/language/i18n.ts';
import { desktop } from '../kit/desktop.ts';
import { isLazy } from './history/history-list.ts';
import { panels } from './panels.ts';
import { draw, refreshNames } from './refresh.ts';
import { session } from './session.ts';

/** Only a desktop window changes its language in place. A browser opens the page of the other language. */
export function followLanguage(): void {
  if (!desktop) return;
  onLocaleChange(() => {
    renameProject();
    panels.transport?.showPlaying(session.playing);
    refreshNames();
    panels.presentation?.syncBar();
    draw();
  });
  desktop.on?.('settings', (settings) => setLocale((settings as { lang?: unknown }).lang));
}

/** Also in the undo steps, so that the next edit isn't taken for one that renames everything. */
function renameProject(): void {
  if (session.projectNameIsDefault) session.projectName = automaticName('project').name;
  session.state = localizeProjectNames(session.state);
  session.history = session.history.map((entry) => {
    if (isLazy(entry)) return entry;
    const renamed = localizeProjectNames(entry);
    if (session.savedEntry === entry) session.savedEntry = renamed;
    return renamed;
  });
}
