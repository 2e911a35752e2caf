import type { OpenProject } from './open-projects.ts';
import type { Options } from './options.ts';
import type { Surroundings } from './surroundings.ts';

/** What each operation of the assets command has at hand. */
export interface AssetRequest {
  options: Options;
  project: OpenProject;
  around: Surroundings;
}
