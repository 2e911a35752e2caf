/** What brings the home page to life. Each function travels into the page as text, and fails without a trace. */

/** Agents' links to projects also work when they name the home page: the editor of its language opens them. */
export function forwardProjects(editor: string): void {
  const forward = () => {
    if (/^#(?:p|json)=/.test(location.hash)) location.replace(editor + location.search + location.hash);
  };
  forward();
  addEventListener('hashchange', forward);
}

export function copyPrompt(says: { copied: string; failed: string }): void {
  const button = document.getElementById('copyPrompt');
  const status = document.getElementById('copyStatus');
  if (!button || !status) return;
  // In a chat an address without a host leads nowhere.
  const withHost = (text: string) => text.replace(/(?<=[\s("])\/(?=[a-z)])/g, `${location.origin}/`);
  // Asked for now, since a browser allows copying only right after the click.
  const prompt = fetch('/agent/prompt.txt').then(
    (answer) => (answer.ok ? answer.text().then(withHost) : ''),
    () => '',
  );
  button.addEventListener('click', async () => {
    try {
      const text = await prompt;
      if (!text) throw new Error('No prompt');
      await navigator.clipboard.writeText(text);
      status.textContent = says.copied;
    } catch {
      status.textContent = says.failed;
    }
  });
}

/** The playhead runs over the screenshot's timeline while the video plays on its canvas. */
export function playHero(): void {
  const video = document.getElementById('heroVideo') as HTMLVideoElement | null;
  const playhead = document.getElementById('heroPlayhead');
  if (!video || !playhead) return;
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
    video.removeAttribute('autoplay');
    video.pause();
  }
  const [start, end] = [13.264, 62.888];
  const follow = () => {
    const { currentTime, duration } = video;
    if (duration > 0) playhead.style.left = `${start + ((end - start) * currentTime) / duration}%`;
    requestAnimationFrame(follow);
  };
  follow();
}

/** Under the pointer or with the focus inside; on touch screens while the card can be seen. */
export function playPreviews(): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;
  const cards = Array.from(document.querySelectorAll<HTMLElement>('.template'));
  const play = (card: Element) =>
    void card
      .querySelector('video')
      ?.play()
      .catch(() => {});
  const stop = (card: Element) => {
    const video = card.querySelector('video');
    if (!video) return;
    video.pause();
    // Seeking would load a video that has never played.
    if (video.currentTime) video.currentTime = 0;
  };
  if (matchMedia('(hover: hover)').matches) {
    for (const card of cards) {
      card.addEventListener('pointerenter', () => play(card));
      card.addEventListener('pointerleave', () => stop(card));
      card.addEventListener('focusin', () => play(card));
      card.addEventListener('focusout', (event) => {
        if (!card.contains(event.relatedTarget as Node | null)) stop(card);
      });
    }
    return;
  }
  if (!('IntersectionObserver' in window)) return;
  const threshold = 0.7;
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, intersectionRatio } of entries) {
        if (intersectionRatio >= threshold) play(target.closest('.template')!);
        else stop(target.closest('.template')!);
      }
    },
    { threshold },
  );
  for (const card of cards) {
    const video = card.querySelector('video');
    if (video) observer.observe(video);
  }
}

export function filterTemplates(): void {
  const chips = Array.from(document.querySelectorAll<HTMLElement>('[data-filter]'));
  const cards = Array.from(document.querySelectorAll<HTMLElement>('.template'));
  for (const chip of chips) {
    chip.addEventListener('click', () => {
      const tag = chip.dataset.filter ?? '';
      for (const other of chips) other.ariaPressed = String(other === chip);
      for (const card of cards) card.hidden = tag !== '' && !card.dataset.tags?.split(' ').includes(tag);
    });
  }
}

/** Offers to go on with the work that the editor has kept in this browser. Each of its tabs has a record there. */
export async function offerResume(says: { saved: string; unsaved: string }): Promise<void> {
  interface Backup {
    project?: { layers?: { id: string }[]; assets?: { id: string }[] };
    savedAt: number;
    fileName?: string;
    dirty?: boolean;
  }
  const strip = document.getElementById('resume');
  const info = document.getElementById('resumeInfo');
  const link = strip?.querySelector('a');
  let newest = -1;
  const show = (key: string, { project, savedAt, fileName, dirty }: Backup) => {
    // The samples that the editor begins with are nobody's work, as long as nobody has changed them.
    const items = [...(project?.layers ?? []), ...(project?.assets ?? [])];
    if (!strip || !info || !link || savedAt < newest) return;
    if (!(dirty || items.some(({ id }) => !/^(?:asset-)?demo-/.test(id)))) return;
    newest = savedAt;
    const time = new Date(savedAt).toLocaleString(document.documentElement.lang, {
      month: 'short',
      day: 'numeric',
      hour: '2-digit',
      minute: '2-digit',
    });
    info.textContent = `${fileName ?? ''} · ${says.saved} ${time}${dirty ? ` · ${says.unsaved}` : ''}`;
    link.search = `?resume=${key}`;
    strip.hidden = false;
  };
  const done = <T>(request: IDBRequest<T>) =>
    new Promise<T>((resolve, reject) => {
      request.onsuccess = () => resolve(request.result);
      request.onerror = () => reject(request.error);
    });
  try {
    const opening = indexedDB.open('vimbrel-editor', 2);
    // This may be the visitor's first page: the editor finds the stores that it would have made.
    opening.onupgradeneeded = () => {
      for (const name of ['backup', 'media']) {
        if (!opening.result.objectStoreNames.contains(name)) opening.result.createObjectStore(name);
      }
    };
    const database = await done(opening);
    // A later version of the editor must not wait for this page.
    database.onversionchange = () => database.close();
    const records = () => database.transaction('backup').objectStore('backup');
    const offer = async (key: string) => {
      // An editor that is open holds this lock, and goes on with the work itself.
      await navigator.locks?.request(`vimbrel-editor/${key}`, { mode: 'shared' }, () => {});
      const backup: Backup | undefined = await done(records().get(key));
      if (backup) show(key, backup);
    };
    const keys = (await done(records().getAllKeys())).filter((key) => typeof key === 'string');
    // The first tab's may have no record yet.
    await Promise.allSettled([...new Set(['current', ...keys])].map(offer));
  } catch {}
}
