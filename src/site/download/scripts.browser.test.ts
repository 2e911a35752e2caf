/*
 * Checks `offerInstaller` on a small copy of the download box. `build` writes the elements, a
 * mocked fetch or user agent sets the case, and `show` reads the links back. The elements must
 * stand before the script is called, as it looks them up at once.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { offerInstaller } from './scripts.ts';

const folder = 'https://downloads.example/desktop/';

afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

/**
 * Maps each `data-os` to its address without the folder; an address outside the folder would stay
 * whole and so show up in the comparison.
 */
function show(): Record<string, string> {
  return Object.fromEntries(
    Array.from(document.querySelectorAll('a'), (link) => [link.dataset.os, link.href.replace(folder, '')]),
  );
}

function build(): void {
  const links = ['win', 'mac-arm64', 'mac-x64'].map(
    (os) => `<a data-os="${os}" href="${folder}latest/${os}"></a>`,
  );
  document.body.innerHTML = `<p id="downloadRow" data-latest="${folder}latest.json">${links.join('')}</p>
    <p id="downloadVersion" data-template="Version {v} · {d}">Test build</p><p id="downloadMobile" hidden></p>`;
}

test('installers are those of the newest version, and come from the download network only', async () => {
  build();
  const files = {
    'win-x64': { url: `${folder}2.0/win.exe` },
    'mac-arm64': { url: 'https://elsewhere.example/desktop/mac.dmg' },
    'mac-x64': { url: 7 },
  };
  const latest = { version: '2.0', date: '2026-05-04T10:00:00Z', files };
  vi.spyOn(window, 'fetch').mockResolvedValue(Response.json(latest));
  offerInstaller();
  const version = document.getElementById('downloadVersion')!;
  // The text changes only after the answer and its JSON have resolved, hence the polling. The
  // links are set in the same synchronous call, so they need no wait of their own.
  await expect.poll(() => version.textContent).toBe('Version 2.0 · 2026-05-04');
  // Only `win` moves. The address for `mac-arm64` lies outside the folder and the one for
  // `mac-x64` is a number, so both keep the link they were built with.
  expect(show()).toEqual({
    win: '2.0/win.exe',
    'mac-arm64': 'latest/mac-arm64',
    'mac-x64': 'latest/mac-x64',
  });
});

test('a phone is told to come back with a computer, and asks for nothing', () => {
  build();
  const asked = vi.spyOn(window, 'fetch');
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(
    'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)',
  );
  offerInstaller();
  expect(document.getElementById('downloadRow')!.hidden).toBe(true);
  expect(document.getElementById('downloadMobile')!.hidden).toBe(false);
  expect(asked).not.toHaveBeenCalled();
});
