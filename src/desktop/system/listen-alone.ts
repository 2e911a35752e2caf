/** Listens on a socket file, or a named pipe, that only this user can reach. */
import { lstatSync, rmSync } from 'node:fs';
import { connect, type Server } from 'node:net';
import { dirname } from 'node:path';
import { errorCode } from './request-error.ts';
import { ensureOwnFolder } from './secrets.ts';

/** Fails with `EADDRINUSE` while another program listens there. What a crashed one has left is taken over. */
export async function listenAlone(server: Server, address: string): Promise<void> {
  if (process.platform !== 'win32') {
    await ensureOwnFolder(dirname(address));
    await removeDeadSocket(address);
  }
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    // The file is made at once, so no other one gets these permissions.
    const usual = process.umask(0o177);
    server.listen(address, () => {
      server.off('error', reject);
      resolve();
    });
    process.umask(usual);
  });
}

async function removeDeadSocket(path: string): Promise<void> {
  const look = () => lstatSync(path, { throwIfNoEntry: false });
  const info = look();
  if (!info?.isSocket()) return;
  // One that is just being made refuses, too, for a moment.
  if (!(await isRefused(path)) || !(await isRefused(path))) return;
  // Another start may have taken its place meanwhile, and its number on the disk. Nothing may come between look and removal.
  const now = look();
  if (now?.ino === info.ino && now.mtimeMs === info.mtimeMs) rmSync(path);
}

function isRefused(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const probe = connect(path);
    probe.on('error', (error) => resolve(errorCode(error) === 'ECONNREFUSED'));
    probe.on('connect', () => {
      probe.destroy();
      resolve(false);
    });
  });
}
