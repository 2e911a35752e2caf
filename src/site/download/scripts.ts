/** What brings the download page to life. Each function travels into the page as text, and fails without a trace. */

/** Marks the installer for this computer, and links to the newest version. */
export function offerInstaller(): void {
  interface Latest {
    version: string;
    date: string;
    files?: Record<string, { url?: unknown } | undefined>;
  }
  const row = document.getElementById('downloadRow');
  const agent = navigator.userAgent;
  if (/Android|iPhone|iPad|iPod/.test(agent)) {
    const notice = document.getElementById('downloadMobile');
    if (row) row.hidden = true;
    if (notice) notice.hidden = false;
    return;
  }
  const version = document.getElementById('downloadVersion');
  const address = row?.dataset.latest;
  if (!row || !version || !address) return;
  const installers = Array.from(row.querySelectorAll<HTMLAnchorElement>('a[data-os]'));
  // Macs don't tell their processor.
  const own = agent.includes('Windows') ? 'win' : agent.includes('Mac') ? 'mac-arm64' : '';
  for (const link of installers) link.classList.toggle('primary', link.dataset.os === own);

  const show = ({ version: number, date, files }: Latest) => {
    version.textContent = (version.dataset.template ?? '')
      .replace('{v}', () => number)
      .replace('{d}', () => date.slice(0, 10));
    const folder = address.slice(0, -'latest.json'.length);
    for (const link of installers) {
      const os = link.dataset.os ?? '';
      const url = files?.[os === 'win' ? 'win-x64' : os]?.url;
      // Installers come from the download network only, whatever the file says.
      if (typeof url === 'string' && url.startsWith(folder)) link.href = url;
    }
  };
  fetch(address, { cache: 'no-cache' })
    .then((answer) => (answer.ok ? answer.json().then(show) : undefined))
    .catch(() => {});
}
