/*
 * Moves a panel into a window that really opens and back, and checks that lookups, listeners,
 * focus and playback follow it. Each test fills the body with a small page of its own. The map of
 * open windows is shared, so whatever a test leaves out is docked after it.
 */
import { afterEach, expect, test } from 'vitest';
import { activeElement, byId, isElement, listen, popups, qsa, windowOf } from '../elements.ts';
import { detach, dock } from './panel-windows.ts';

/** A second of silence as a WAV file. */
function silence(): string {
  const rate = 8000;
  // The header takes 44 bytes. In unsigned 8-bit sound the middle value 128 is silence, and 8000
  // samples of one byte make a second.
  const bytes = new Uint8Array(44 + rate).fill(128, 44);
  const view = new DataView(bytes.buffer);
  const text = (at: number, letters: string) => bytes.set(new TextEncoder().encode(letters), at);
  text(0, 'RIFF');
  // RIFF counts what follows its first 8 bytes: 8044 - 8 is 36 + 8000.
  view.setUint32(4, 36 + rate, true);
  text(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, 1, true);
  view.setUint32(24, rate, true);
  view.setUint32(28, rate, true);
  view.setUint16(32, 1, true);
  view.setUint16(34, 8, true);
  text(36, 'data');
  view.setUint32(40, rate, true);
  return URL.createObjectURL(new Blob([bytes], { type: 'audio/wav' }));
}

function addPanel(contents: string): HTMLElement {
  document.body.innerHTML = `<main><p>before</p><section id="panel">${contents}</section><p>after</p></main>`;
  return byId('panel')!;
}

afterEach(() => {
  // Copies the keys first, because dock() deletes from the map.
  for (const key of [...popups.keys()]) dock(key);
});

test('a panel in a window of its own is found, heard and focused as before', () => {
  const panel = addPanel('<button id="cut">Cut</button><input id="name">');
  let clicks = 0;
  const keys: string[] = [];
  byId('cut')!.addEventListener('click', () => clicks++);
  listen(document, 'keydown', (event) => keys.push(event.key));

  expect(detach('panel', panel, { title: () => 'Panel' })).toBe(true);
  const page = popups.get('panel')!.win.document;
  expect(page).not.toBe(document);
  expect(document.getElementById('cut')).toBeNull();
  const button = byId('cut')!;
  expect(windowOf(button)).toBe(popups.get('panel')!.win);
  button.click();
  expect(clicks).toBe(1);
  button.dispatchEvent(new KeyboardEvent('keydown', { key: 's', bubbles: true }));
  // A listener that comes later hears the window too.
  listen(document, 'keydown', (event) => keys.push(event.key.toUpperCase()));
  button.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', bubbles: true }));
  // The first listener hears both keys, the later one only the second, in capitals.
  expect(keys).toEqual(['s', 'z', 'Z']);
  byId('name')!.focus();
  expect(activeElement()).toBe(byId('name'));

  // Each window has its own HTMLElement class, so instanceof fails for an element made in the
  // other one.
  const made = page.createElement('i');
  expect(made).not.toBeInstanceOf(HTMLElement);
  expect(isElement(made)).toBe(true);
  panel.append(made);

  dock('panel');
  // The paragraphs have no id, so this shows the panel between them again.
  expect(Array.from(document.querySelector('main')!.children, ({ id }) => id)).toEqual(['', 'panel', '']);
  expect(qsa('#cut')).toHaveLength(1);
  byId('cut')!.click();
  expect(clicks).toBe(2);
});

test('sound goes on where it was when its panel moves', async () => {
  const panel = addPanel(`<audio src="${silence()}"></audio>`);
  const audio = panel.querySelector('audio')!;
  // The position and length mean something only once the metadata has loaded.
  await expect.poll(() => audio.readyState).toBeGreaterThan(0);
  audio.currentTime = 0.5;
  audio.playbackRate = 0.5;
  detach('panel', panel, { title: () => 'Panel' });
  // The move makes the sound load anew, so its time returns a little later.
  await expect.poll(() => audio.currentTime).toBe(0.5);
  expect(audio.playbackRate).toBe(0.5);
  expect(audio.paused).toBe(true);
  dock('panel');
  // The panel moves on before the sound has loaded again.
  detach('panel', panel, { title: () => 'Panel' });
  dock('panel');
  await expect.poll(() => audio.currentTime).toBe(0.5);
});
