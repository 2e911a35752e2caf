/** Lets parts of a page rise into place when they are first reached; the styles show how. It runs in the page. */

export interface Revealed {
  /** Gets the class `is-revealing`. */
  group: string;
  /** Get the class `is-in`, and their place in the group as `--i`, up to 3. */
  items: string;
  /** How far above the window's lower edge counts as reached. */
  above: string;
}

export function revealOnScroll({ group, items, above }: Revealed): void {
  const container = document.querySelector(group);
  if (!container || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
  if (!('IntersectionObserver' in window)) return;
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        if (!isIntersecting) continue;
        target.classList.add('is-in');
        observer.unobserve(target);
      }
    },
    { rootMargin: `0px 0px -${above} 0px` },
  );
  for (const [index, item] of container.querySelectorAll<HTMLElement>(items).entries()) {
    item.style.setProperty('--i', String(Math.min(index, 3)));
    observer.observe(item);
  }
  container.classList.add('is-revealing');
}
