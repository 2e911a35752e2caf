/** Makes sure that what the tests need is on this machine: a browser and a screen for it, FFmpeg and Korean fonts. */
import { spawnSync } from 'node:child_process';
import { findChromium, findProgram } from './chromium.mjs';

/**
 * Each name is printed when something is missing and also handed to apt-get, so it must be a
 * package name there. A package that brings two programs counts as present only when both are
 * found.
 */
const needs = [
  { name: 'chromium', there: () => Boolean(findChromium()) },
  { name: 'xvfb', there: () => process.platform !== 'linux' || Boolean(findProgram('Xvfb')) },
  { name: 'ffmpeg', there: () => Boolean(findProgram('ffmpeg') && findProgram('ffprobe')) },
  { name: 'fonts-noto-cjk', there: hasKoreanFont },
  { name: 'zip', there: () => Boolean(findProgram('zip')) },
  { name: 'unzip', there: () => Boolean(findProgram('unzip') && findProgram('zipinfo')) },
];

function hasKoreanFont() {
  if (process.platform !== 'linux') return true;
  const fonts = spawnSync('fc-list', [':lang=ko', 'family'], { encoding: 'utf8' });
  // Without `fc-list` the status is null, which counts as no font. The output is checked too,
  // because a search that matches nothing can still end with 0.
  return fonts.status === 0 && fonts.stdout.trim() !== '';
}

const missing = needs.filter((need) => !need.there()).map((need) => need.name);
if (missing.length) {
  // `getuid` doesn't exist on Windows, where the optional call gives undefined and the message
  // below is printed instead.
  const canInstall = process.getuid?.() === 0 && findProgram('apt-get');
  if (!canInstall) {
    console.error(`The tests need these to be installed first: ${missing.join(', ')}`);
    process.exit(1);
  }
  console.log(`Installing ${missing.join(', ')}…`);
  const options = {
    stdio: /** @type {const} */ (['ignore', 'ignore', 'inherit']),
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  };
  spawnSync('apt-get', ['update', '-q'], options);
  // `fontconfig` goes along because `hasKoreanFont` asks its `fc-list`.
  const install = spawnSync(
    'apt-get',
    ['install', '-q', '-y', '--no-install-recommends', 'fontconfig', ...missing],
    options,
  );
  if (install.status !== 0) process.exit(1);
}
