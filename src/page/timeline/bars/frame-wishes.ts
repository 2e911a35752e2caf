/**
 * The frames of films that bars wait for, fetched one after the other. A zoom or an edit changes what is wanted faster
 * than films can be read, so each wish counts only until its turn comes.
 */
import { windowOf } from '../../kit/elements.ts';
import { frameThumbnail } from '../../media/filmstrip.ts';
import { whenShown } from '../../session/first-show.ts';

interface Wish {
  url: string;
  time: number;
}

/** The newest wish of each picture. */
const wishes = new Map<HTMLImageElement, Wish>();
let isWorking = false;

/** Shows a frame of a film in a picture, as soon as it is there. Until then the picture keeps what it has. */
export function askForFrame(picture: HTMLImageElement, url: string, time: number): void {
  wishes.delete(picture);
  wishes.set(picture, { url, time });
  if (!isWorking) void work();
}

async function work(): Promise<void> {
  isWorking = true;
  await whenShown();
  for (let next = takeWish(); next; next = takeWish()) {
    const { picture, url, time } = next;
    // A file that can't be read leaves its tiles as they are.
    const frame = await frameThumbnail(url, time).catch(() => null);
    if (frame && picture.isConnected && !wishes.has(picture)) showPicture(picture, frame);
  }
  isWorking = false;
}

/** A tile that waits keeps its place and is not seen. */
export function showPicture(tile: HTMLImageElement, url: string): void {
  tile.src = url;
  delete tile.dataset.waiting;
}

/** What is in view comes first. */
function takeWish(): (Wish & { picture: HTMLImageElement }) | null {
  let first: HTMLImageElement | null = null;
  for (const picture of wishes.keys()) {
    if (!picture.isConnected) {
      wishes.delete(picture);
      continue;
    }
    first ??= picture;
    if (!isInView(picture)) continue;
    first = picture;
    break;
  }
  const wish = first && wishes.get(first);
  if (!first || !wish) return null;
  wishes.delete(first);
  return { ...wish, picture: first };
}

function isInView(picture: HTMLElement): boolean {
  const { left, right, top, bottom } = picture.getBoundingClientRect();
  const { innerWidth, innerHeight } = windowOf(picture);
  return right >= 0 && left <= innerWidth && bottom >= 0 && top <= innerHeight;
}
