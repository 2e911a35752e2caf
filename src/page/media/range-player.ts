/** Plays a stretch of a media file by itself, beside the timeline. */
import { mediaUrl } from './media-url.ts';

export interface RangePlayer {
  /** From and to are seconds of the source. */
  play(source: string, from: number, to: number): void;
  stop(): void;
}

export function createRangePlayer(onError: (error: unknown) => void): RangePlayer {
  const player = new Audio();
  let timer = 0;
  /** Counts the starts, since a slow one may be overtaken. */
  let turn = 0;

  function stop(): void {
    turn++;
    clearTimeout(timer);
    player.pause();
  }

  return {
    stop,
    play(source, from, to) {
      stop();
      const own = turn;
      const address = mediaUrl(source);
      if (player.src !== address) player.src = address;
      player.currentTime = from;
      player.play().then(
        () => {
          if (own === turn) timer = window.setTimeout(stop, (to - from) * 1000);
        },
        (error) => {
          if (own === turn) onError(error);
        },
      );
    },
  };
}
