/** As `Promise.all`, but it fails only once the others have come too, so that whoever goes on without the failed one has them. */
export async function allEnded(promises: readonly Promise<unknown>[]): Promise<void> {
  await Promise.allSettled(promises);
  await Promise.all(promises);
}
