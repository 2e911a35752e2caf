/** The help dialog. */
import { ORIGIN } from '#core/base/origin.ts';
import { onLocaleChange } from '#core/language/i18n.ts';
import { desktop } from '../kit/desktop.ts';
import { control } from '../kit/elements.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';

export function installAboutDialog(): void {
  const dialog = control<HTMLDialogElement>('aboutDialog');
  // The desktop shows nothing but editors: there the website is somewhere else, if it is published at all.
  const link = () => linkToWebsite(dialog, desktop ? ORIGIN : location.origin);
  control('openAbout').addEventListener('click', () => {
    link();
    showDialog(dialog);
  });
  // Another language brings its own links.
  onLocaleChange(link);
  control('closeAbout').addEventListener('click', () => dialog.close());
}

/** A link that says its own address says the whole of it, since people hand it on. Without a website none is left. */
export function linkToWebsite(dialog: HTMLElement, site: string): void {
  for (const link of dialog.querySelectorAll<HTMLAnchorElement>('a[href^="/"]')) {
    const path = link.getAttribute('href')!;
    const isSpelledOut = link.textContent === path;
    if (site) {
      link.href = site + path;
      if (isSpelledOut) link.textContent = link.href;
    } else if (isSpelledOut) link.replaceWith(path);
    else link.hidden = true;
  }
}
