/** The application's version, from its package manifest. */
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

let known: string | undefined;

/**
 * Keeps the version once it is found, so later calls read no files.
 */
export function appVersion(): string {
  known ??= findVersion(dirname(fileURLToPath(import.meta.url)));
  return known;
}

function findVersion(folder: string): string {
  try {
    const { name, version } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
    // A manifest with another name is passed over, and the search goes on above it.
    if (name === 'vimbrel') return version;
  } catch {
    // The manifest lies further up.
  }
  const parent = dirname(folder);
  // The root is its own parent, which ends the recursion.
  if (parent === folder) throw new Error('The application has no package manifest');
  return findVersion(parent);
}
