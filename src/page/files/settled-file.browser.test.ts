/*
 * Runs `readSettled` on real files in the browser's private storage, which the tests rewrite while
 * or after a `File` is taken from them.
 */
import { expect, test } from 'vitest';
import { readSettled } from './settled-file.ts';

async function place() {
  const root = await navigator.storage.getDirectory();
  const handle = await root.getFileHandle(crypto.randomUUID(), { create: true });
  // Each write replaces the whole content, which shows only once the stream is closed.
  const write = async (text: string) => {
    const stream = await handle.createWritable();
    await stream.write(text);
    await stream.close();
  };
  return { handle, write };
}

const parse = async (file: File) => JSON.parse(await file.text());

test('a file that another program writes is read once that is done', async () => {
  const { handle, write } = await place();
  await write('[1');
  const chosen = await handle.getFile();
  let reads = 0;
  const reading = readSettled(chosen, { handle }, async (file) => {
    // The parse error is held back so that the first, failing read can start the other writer; 100
    // ms falls before the first look at 250 ms.
    const content = await parse(file).catch((error) => error);
    // The program goes on while the page looks whether it does.
    if (reads++ === 0) setTimeout(() => void write('[1, 2').then(() => write('[1, 2, 3]')), 100);
    if (content instanceof Error) throw content;
    return content;
  });
  const { file, content } = await reading;
  // Nine bytes is the finished text, not the two of the chosen file.
  expect([content, file.size]).toEqual([[1, 2, 3], 9]);
});

test('one that is damaged says so, and one that has changed since the person chose it says what to do', async () => {
  const { handle, write } = await place();
  await write('[1');
  const file = await handle.getFile();
  await expect(readSettled(file, { handle }, parse)).rejects.toThrow(SyntaxError);
  await expect(readSettled(file, { handle: null }, parse)).rejects.toThrow(SyntaxError);
  // Makes the earlier `File` stale; without a handle no newer one can be fetched.
  await write('[1, 2]');
  await expect(readSettled(file, { handle: null }, parse)).rejects.toThrow(file.name);
});
