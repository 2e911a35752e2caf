import { statfs } from 'node:fs/promises';
import { dirname } from 'node:path';

/** Whether new files fit beside the target, as far as its disk tells. Some know nothing of their room. */
export async function hasRoomFor(entries: readonly { size: number }[], target: string): Promise<boolean> {
  const disk = await statfs(dirname(target)).catch(() => null);
  if (!disk?.blocks) return true;
  return entries.reduce((sum, { size }) => sum + size, 0) < disk.bavail * disk.bsize;
}

/** As the system says it. */
export const diskFull = () =>
  Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' });
