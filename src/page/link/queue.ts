/**
 * The order of everything that changes the project. Jobs run one after another. Saves run between them, and while one of
 * them waits for something long: the person goes on editing while a film is converted.
 */

import { createSerialQueue } from '#core/base/serial-queue.ts';

const jobs = createSerialQueue();
/** Jobs that wait or run. */
export let bridgeJobs = 0;

let lastTurn = Promise.resolve();
/** Ends the turn of the job or save that runs. */
let endTurn = () => {};

async function takeTurn(): Promise<void> {
  const before = lastTurn;
  let end = () => {};
  lastTurn = new Promise((resolve) => {
    end = resolve;
  });
  await before;
  endTurn = end;
}

async function inTurn<T>(work: () => Promise<T>): Promise<T> {
  await takeTurn();
  try {
    return await work();
  } finally {
    endTurn();
  }
}

/**
 * Runs a job after those before it, whatever became of them. Reloads and every change of the project's files go this way.
 * A job that waits for another one of its own making would wait for ever.
 */
export function enqueueBridge<T>(job: () => Promise<T>): Promise<T> {
  bridgeJobs++;
  return jobs
    .run(() => inTurn(job))
    .finally(() => {
      bridgeJobs--;
    });
}

/** Resolves when the jobs that are there now have ended. */
export const bridgeIdle = jobs.idle;

/** Runs ahead of the jobs that wait, and maybe in the middle of one. So it only saves, and brings nothing in. */
export const enqueueSave = (save: () => Promise<void>): Promise<void> => inTurn(save);

/** For the job that runs, one wait at a time. Afterwards the disk, and what the link knows of it, may have changed. */
export async function lettingSavesPass<T>(wait: Promise<T>): Promise<T> {
  endTurn();
  try {
    return await wait;
  } finally {
    await takeTurn();
  }
}
