/**
 * Gives types to the exports of two JavaScript modules, matched by path ending.
 */
declare module '*/build.mjs' {
  export const defaultOutput: string;
  export function buildIfChanged(): Promise<void>;
}

declare module '*/chromium.mjs' {
  export const browserArguments: string[];
  export function findChromium(): string | undefined;
}
