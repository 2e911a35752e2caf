/**
 * Settings of the build, which come from the environment. Each is an address; what isn't set leaves out the links that
 * would need it.
 *
 * - `VIMBREL_ORIGIN`: where the website will be published, such as https://example.org. Search engines need it.
 * - `VIMBREL_MAKER`: the maker's own site.
 * - `VIMBREL_FEEDBACK`: where people suggest and report things.
 * - `VIMBREL_DOWNLOADS`: the download network, which holds the installers under `desktop/`.
 */

/** @param {string} name */
function address(name) {
  const value = process.env[name];
  if (!value) return '';
  if (!URL.canParse(value)) throw new Error(`${name} is no address: ${value}`);
  return new URL(value).href;
}

const origin = address('VIMBREL_ORIGIN');
export const feedback = address('VIMBREL_FEEDBACK');
export const maker = address('VIMBREL_MAKER');
const downloads = address('VIMBREL_DOWNLOADS').replace(/[^/]$/, '$&/');

/** Names in the sources that the build replaces by what is set. */
export const settingsInSources = {
  SITE_ORIGIN: JSON.stringify(origin && new URL(origin).origin),
  SITE_SETTINGS: JSON.stringify({
    maker,
    feedback,
    downloads,
  }),
};
