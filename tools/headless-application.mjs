/** The built application over a browser without a screen, whose pages Playwright can look into. */
import { cpSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { defaultOutput, projectRoot } from './build.mjs';
import { browserArguments, findChromium } from './chromium.mjs';

/** Without a screen a second call of the browser can't hand over a window's address, so its debugging port takes it. */
const browserScript = (/** @type {string} */ portFile, /** @type {string} */ size) => `#!/bin/sh
for last; do :; done
case "$last" in --app=*)
  exec '${process.execPath}' -e 'fetch(process.argv[1] + encodeURIComponent(process.argv[2]), { method: "PUT" })' \\
    "http://127.0.0.1:$(head -1 '${portFile}')/json/new?" "\${last#--app=}"
esac
exec '${findChromium()}' --headless --window-size=${size} --remote-debugging-port=0 ${browserArguments.join(' ')} "$@"
`;

/**
 * Puts a copy of the build into a folder, since somebody may build again meanwhile. `main` and `tool` run in Node with
 * `env`, which keeps everything that they store in that folder too. The browser writes its port into `portFile`.
 * @param {string} folder
 */
export function installHeadless(folder, size = '1440,1000') {
  const portFile = join(folder, 'user/browser/DevToolsActivePort');
  const env = {
    ...process.env,
    ...{ HOME: folder, CHROMIUM: join(folder, 'browser.sh'), VIMBREL_USER_DATA: join(folder, 'user') },
    ...{ VIMBREL_CACHE: join(folder, 'cache'), VIMBREL_SOCKET: join(folder, 'control.sock') },
  };
  cpSync(defaultOutput, join(folder, 'built'), { recursive: true });
  cpSync(join(projectRoot, 'package.json'), join(folder, 'package.json'));
  writeFileSync(env.CHROMIUM, browserScript(portFile, size), { mode: 0o755 });
  const desktop = join(folder, 'built/desktop');
  return { env, portFile, main: join(desktop, 'main.js'), tool: join(desktop, 'vimbrel.js') };
}
