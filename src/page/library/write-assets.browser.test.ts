/*
 * Cancels a ZIP export from its work panel while a write hangs, and checks what becomes of the
 * sink.
 */
import { expect, test, vi } from 'vitest';
import { setLocale } from '#core/language/i18n.ts';
import type { Asset } from '#core/records/project.ts';
import { writeAssets } from './write-assets.ts';

test('an export of large files can be given up, and leaves no file behind', async () => {
  setLocale('ko');
  const asset = { id: 'a', name: 'a.png', src: 'data:image/png;base64,AAAA' } as Asset;
  const abort = vi.fn(() => Promise.resolve());
  const sink = { write: () => new Promise<never>(() => {}), close: vi.fn(), abort };
  // Two entries make it a ZIP file, and the write that never settles keeps the export under way
  // until the click.
  const entries = [asset, asset].map((one) => ({ asset: one, folder: '' }));
  const written = writeAssets(entries, {
    zipName: 'all',
    openSink: async () => sink as never,
    onStatus() {},
  });
  // Waiting for the rejection begins before the click, so that it never counts as unhandled.
  const ended = expect(written).rejects.toMatchObject({ name: 'AbortError' });
  const cancel = await vi.waitFor(() => {
    const button = document.querySelector<HTMLElement>('.work-panel button');
    expect(button).not.toBeNull();
    return button!;
  }, 10_000);
  cancel.click();
  await ended;
  expect([abort.mock.calls.length, sink.close.mock.calls.length]).toEqual([1, 0]);
});
