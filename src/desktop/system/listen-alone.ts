/** Listens on a socket file, or a named pipe, that only this user can reach. */
import { lstat, rm } from 'node:fs/promises';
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
  const info = await lstat(path).catch(() => null);
  if (!info?.isSocket()) return;
  const refusal = await new Promise<string | undefined>((resolve) => {
    const probe = connect(path);
    probe.on('error', (error) => resolve(errorCode(error)));
    probe.on('connect', () => {
      probe.destroy();
      resolve(undefined);
    });
  });
  // Another start may have taken its place meanwhile.
  const isSame = (await lstat(path).catch(() => null))?.ino === info.ino;
  if (refusal === 'ECONNREFUSED' && isSame) await rm(path, { force: true });
}
