/**
 * The desktop application. Folders and packages on its command line open in windows of their own; while it runs already,
 * a second start hands them over and ends.
 */
import { spawn } from 'node:child_process';
import { inspect } from 'node:util';
import { startApplication } from './app/application.ts';
import { applicationFolders } from './app/folders.ts';
import { createMainLog, type Log } from './app/main-log.ts';
import { claimInstance } from './app/single-instance.ts';
import { createChromiumHost } from './host/chromium-host.ts';
import { findChromium } from './host/find-chromium.mjs';
import { ensurePrivateFolder } from './system/secrets.ts';

const start = { arguments: process.argv.slice(2), folder: process.cwd() };
const folders = applicationFolders();
const program = findChromium();
if (!program) {
  console.error('VIMBREL needs Chromium, Chrome or Edge. CHROMIUM can name the program.');
  process.exit(1);
}

await ensurePrivateFolder(folders.userData);
const instance = await claimInstance(folders.userData, start);
if (instance) {
  const host = await createChromiumHost({ program, folder: folders.browser });
  const application = await startApplication({ host, folders, start }).catch((error: Error) => {
    // No display, say.
    console.error(`VIMBREL could not start. ${error.message}`);
    process.exit(1);
  });
  logFaults(createMainLog(folders.logs));
  instance.onSecondStart(application.takeStart);
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, application.quit);
  const { relaunch } = await application.ended;
  await instance.release();
  if (relaunch) {
    spawn(process.execPath, [process.argv[1]!, ...relaunch], { detached: true, stdio: 'ignore' }).unref();
  }
  process.exit();
}

/** A fault that nothing has caught would end this process, and with it the windows of every open project. */
function logFaults(log: Log): void {
  const tell = (fault: unknown) => log(`fault: ${inspect(fault)}`);
  process.on('uncaughtException', tell);
  process.on('unhandledRejection', tell);
}
