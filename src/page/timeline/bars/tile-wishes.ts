/**
 * The pictures that tiles wait for, made one after the other. A zoom or an edit changes what is wanted faster than films and
 * photos can be read, so each wish counts only until its turn comes.
 */
import { windowOf } from '../../kit/elements.ts';
import { createBreaks } from '../../kit/next-frame.ts';
import { whenShown } from '../../session/first-show.ts';

/** Makes the picture, unless that can't be done. */
type Wish = () => Promise<string | null>;

export interface TileWishes {
  /** Shows a picture in a tile as soon as it is there. Until then the tile keeps what it has. */
  ask(tile: HTMLImageElement, wish: Wish): void;
}

/** Each panel has its own: what one shows doesn't wait for what the other does. */
export function createTileWishes(): TileWishes {
  /** The newest wish of each tile. */
  const wishes = new Map<HTMLImageElement, Wish>();
  let isWorking = false;
  const takeBreak = createBreaks();

  async function work(): Promise<void> {
    isWorking = true;
    await whenShown();
    for (let tile = nextTile(); tile; tile = nextTile()) {
      const wish = wishes.get(tile)!;
      wishes.delete(tile);
      // A file that can't be read leaves its tiles as they are.
      const picture = await wish().catch(() => null);
      if (picture && tile.isConnected && !wishes.has(tile)) showPicture(tile, picture);
      // Pictures that are known already come without a wait.
      await takeBreak();
    }
    isWorking = false;
  }

  /** What is in view comes first. */
  function nextTile(): HTMLImageElement | null {
    let first: HTMLImageElement | null = null;
    for (const tile of wishes.keys()) {
      if (!tile.isConnected) {
        wishes.delete(tile);
        continue;
      }
      if (isInView(tile)) return tile;
      first ??= tile;
    }
    return first;
  }

  return {
    ask(tile, wish) {
      wishes.delete(tile);
      wishes.set(tile, wish);
      if (!isWorking) void work();
    },
  };
}

/** A tile that waits keeps its place and is not seen. */
export function showPicture(tile: HTMLImageElement, url: string): void {
  tile.src = url;
  delete tile.dataset.waiting;
}

function isInView(tile: HTMLElement): boolean {
  const { left, right, top, bottom } = tile.getBoundingClientRect();
  const { innerWidth, innerHeight } = windowOf(tile);
  return right >= 0 && left <= innerWidth && bottom >= 0 && top <= innerHeight;
}
