/** One build before all tests of the built editor, which run side by side. */
export { buildIfChanged as setup } from '../../tools/build.mjs';
