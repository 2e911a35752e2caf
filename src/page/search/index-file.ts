/** An index as the project keeps it: read when it is first needed, then held in memory. */
export interface IndexFile<Index> {
  read(): Promise<Index | null>;
  write(index: Index): Promise<void>;
}

/** A damaged or foreign file is none. Other failures are tried again with the next read. */
export function indexFile<Index extends object>(
  load: () => Promise<object | null>,
  save: (index: Index) => Promise<unknown>,
  isUsable: (found: Partial<Index>) => boolean,
): IndexFile<Index> {
  let loaded: Promise<Index | null> | null = null;
  return {
    read() {
      loaded ??= load().then(
        (found) => (found && isUsable(found) ? (found as Index) : null),
        (error) => {
          if (error instanceof SyntaxError) return null;
          loaded = null;
          throw error;
        },
      );
      return loaded;
    },
    async write(index) {
      await save(index);
      loaded = Promise.resolve(index);
    },
  };
}
