/** The colour theme of the site's pages: the editor's choice, which both share. They run in the page. */

/** First in the head, so that nothing is drawn in another theme before. */
export function restoreTheme(): void {
  try {
    const theme = localStorage.getItem('vimbrel.theme');
    if (theme === 'light' || theme === 'dark') document.documentElement.dataset.theme = theme;
  } catch {}
}

export function switchThemeOnClick(): void {
  const root = document.documentElement;
  document.getElementById('themeToggle')?.addEventListener('click', () => {
    const system = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light';
    const next = (root.dataset.theme ?? system) === 'dark' ? 'light' : 'dark';
    root.dataset.theme = next;
    try {
      localStorage.setItem('vimbrel.theme', next);
      // The editor's palettes are light or dark themselves, and its own button leaves them too.
      localStorage.removeItem('vimbrel.palette');
    } catch {}
  });
}
