/** A chat assistant hands a person a project inside a link. */
import { readFileSync, writeFileSync } from 'node:fs';
import type { Page, Route } from 'playwright';
import { afterAll, expect, test } from 'vitest';
import { examples, link } from '#core/agent/documents/examples.ts';
import { encodeProjectHash } from '#core/agent/project-link.ts';
import { picture } from '#desktop/service/testing/served-project.ts';
import { templateAddress } from '#site/home/template-cards.ts';
import { dropFiles } from './support/drop-files.ts';
import { answer, says, serveEditor } from './support/editor.ts';
import { filmFolder, testPicture, testTone } from './support/films.ts';

const editor = serveEditor();
const films = filmFolder();
afterAll(films.dispose);

const opened = (page: Page) => says(page, '프로젝트를 열었습니다');
/**
 * The readable form of a link, for projects that needn't be packed. It also lets a test write what
 * isn't a project, which `encodeProjectHash` is typed or made for.
 */
const fragment = (project: object) => `#json=${encodeURIComponent(JSON.stringify(project))}`;

/** A colour of the stage's picture, by its place from 0 to 1. */
async function colorAt(page: Page, x: number, y: number): Promise<number[]> {
  // The screenshot is decoded in the page, which has a decoder for pictures at hand. The function
  // runs there and can't see variables of the test, so the picture goes in as base64 together with
  // the place.
  const shot = await page.locator('#stage').screenshot();
  return page.evaluate(
    async ([data, left, top]) => {
      const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
      const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
      context.drawImage(image, 0, 0);
      // Both places have to stay below 1, because 1 would read just outside the picture. The slice
      // drops the alpha value.
      return [...context.getImageData(image.width * left, image.height * top, 1, 1).data].slice(0, 3);
    },
    [shot.toString('base64'), x, y] as const,
  );
}

test('a project with all it needs opens from its link, once, and is still to be saved', async () => {
  // The picture is written into the project itself as a data address, so the link needs no file
  // from the person.
  const color = films.path('red.png');
  films.ffmpeg('-f', 'lavfi', '-i', 'color=c=red:s=64x36', '-frames:v', '1', color);
  const project = {
    name: '  링크  ',
    duration: 2,
    layers: [
      {
        id: 'red',
        src: `data:image/png;base64,${readFileSync(color, 'base64')}`,
        placement: { scale: 1.25 },
      },
      { id: 'title', text: { content: '안녕', fontSize: 90 } },
      { id: 'star', shape: { type: 'star', fill: '#00ff00' }, placement: { x: -400, y: 0, scale: 0.3 } },
    ],
  };
  const page = await editor.open({ address: await encodeProjectHash(project), started: opened });
  expect(await page.textContent('#projectName')).toContain('링크');
  // With the hash gone, loading the page again has no link to open a second time.
  expect(new URL(page.url()).hash).toBe('');
  expect(await page.locator('.placement').count()).toBe(3);
  // This place is above the middle and away from the star on the left, so the red picture shows.
  // The limits leave room for small shifts of colour.
  const [red, green] = await colorAt(page, 0.5, 0.2);
  expect([red! > 200, green! < 60]).toEqual([true, true]);

  // The same page takes another link, and asks first, since nothing was saved.
  await page.evaluate(
    (hash) => {
      location.hash = hash;
    },
    fragment({ layers: [{ text: { content: 'Other' } }] }),
  );
  // The count of three below shows that a refused link leaves the open project alone.
  await answer(page, '취소');
  await says(page, '프로젝트 열기를 취소했습니다.');
  expect(await page.locator('.placement').count()).toBe(3);
});

test('files that a project names are matched by name, or given by hand, and may be refused', async () => {
  const asks = (page: Page) => page.locator('#agentMediaDialog[open]').waitFor();
  // Only the hash is taken from the link, so the project opens on the server of this test whatever
  // host the link names.
  const address = new URL(link(examples['shake-and-vanish-ending']), editor.address).hash;
  const page = await editor.open({ address, started: asks });
  const before = await page.locator('.placement').count();
  const list = page.locator('#agentMediaList li');
  // The text of an entry is the name and the state without a space between: the file A.png is
  // still needed.
  expect(await list.allTextContents()).toEqual(['A.png파일 필요']);
  // Who closes the system's chooser without a choice can still choose.
  const browser = await page.context().newCDPSession(page);
  // The browser is told to cancel each chooser at once, since a test can't close a window of the
  // system.
  await browser.send('Page.setInterceptFileChooserDialog', { enabled: true, cancel: true });
  // The event leaves a mark on the input, because a cancelled choice changes nothing else that the
  // test could wait for.
  await page.locator('#agentMediaFiles').evaluate((input) => {
    input.addEventListener('cancel', () => input.setAttribute('data-left', ''));
  });
  await page.click('#agentMediaPick');
  // Waits for the element to be in the page, not to be visible, as a file input may well be
  // hidden.
  await page.locator('#agentMediaFiles[data-left]').waitFor({ state: 'attached' });
  await browser.send('Page.setInterceptFileChooserDialog', { enabled: false });
  expect(await page.locator('#agentMediaDialog[open]').count()).toBe(1);
  await page.keyboard.press('Escape');
  await says(page, '프로젝트 열기를 취소했습니다.');
  expect(await page.locator('.placement').count()).toBe(before);

  films.ffmpeg(...testPicture('30', 2), ...testTone(2), '-pix_fmt', 'yuv420p', '-shortest', 'film.mp4');
  // The first name has a folder and capitals in its ending. It is matched below by `사진 a.png`, so
  // neither the folder nor the case of the letters counts.
  const project = { layers: [{ src: 'media/사진 A.PNG' }, { id: 'v', src: 'film.mp4' }, { src: 'b.png' }] };
  await page.evaluate((hash) => {
    location.hash = hash;
  }, fragment(project));
  await asks(page);
  const file = (name: string, mark = name) => ({ name, mimeType: 'image/png', buffer: picture(mark) });
  // Three files are missing and neither name fits, so the dialog can't tell where they belong and
  // names them both.
  await page.setInputFiles('#agentMediaFiles', [file('x.png'), file('y.png')]);
  await page.locator('#agentMediaError', { hasText: '이름이 맞지 않는 파일: x.png, y.png' }).waitFor();
  // As a Mac spells it.
  await page.setInputFiles('#agentMediaFiles', [file('사진 a.png'.normalize('NFD'))]);
  await page.locator('#agentMediaList [data-state="ready"]').waitFor();
  await page.setInputFiles('#agentMediaFiles', films.path('film.mp4'));
  // The second ready entry has to be there before the next file is given, or more than one would
  // still be missing and `z.png` would be refused.
  await page.locator('#agentMediaList [data-state="ready"]').nth(1).waitFor();
  // The only one that is missing takes whatever the person picks.
  await page.setInputFiles('#agentMediaFiles', [file('z.png')]);
  await opened(page);
  // The film has brought its sound.
  expect(await page.locator('.placement').count()).toBe(4);
});

test('without a network a template says why it lacks its pictures', async () => {
  const page = await editor.open();
  // Only now, when the editor has loaded, so that the page works and just the pictures can't be
  // fetched.
  await page.context().setOffline(true);
  await page.evaluate(
    (hash) => location.assign(hash),
    new URL(templateAddress('first-light', 'ko'), editor.address).hash,
  );
  await page.locator('#agentMediaError', { hasText: '인터넷에 연결되어 있지 않습니다.' }).waitFor();
});

test('another project that opens meanwhile ends the question for files: later ones come into the film', async () => {
  const page = await editor.open();
  const go = (project: object) => page.evaluate((hash) => location.assign(hash), fragment(project));
  // The promise gives out the request as soon as the page makes it, and leaves it without an
  // answer. So the first project keeps waiting until the test decides otherwise.
  const slow = new Promise<Route>((asked) => page.route('**/slow.png', asked));
  await go({ layers: [{ src: `${editor.address}/slow.png` }] });
  // The second link may come only when the first project is really waiting for its picture.
  const request = await slow;
  await go({ layers: [{ src: 'a.png' }, { src: 'b.png' }] });
  await page.locator('#agentMediaDialog[open]').waitFor();
  // This project needs no files, so it opens at once and has to end the question of the one
  // before.
  await go({ layers: [{ text: { content: 'Other' } }] });
  await opened(page);
  // Nobody waits for the first one's picture any more.
  await Promise.all([page.waitForResponse('**/slow.png'), request.fulfill({ status: 404 })]);
  // A late answer should do nothing, which leaves nothing to wait for, so it gets a moment to show
  // an effect.
  await page.waitForTimeout(200);
  writeFileSync(films.path('sea.png'), picture('sea'));
  // If the old question were still open, the file could go to it; the message shows that it went
  // to the timeline.
  await dropFiles(page, { x: 700, y: 200 }, [films.path('sea.png')]);
  await says(page, 'sea.png 에셋을 타임라인에 추가했습니다.');
});

test('a link that takes long to open says so, and can be given up', async () => {
  const text = { content: 'Shadow', fontSize: 200, shadowColor: '#000000', shadowBlur: 40, shadowOffsetX: 9 };
  // 400 large texts with blurred shadows are enough work for the panel to appear and for the
  // button to be reached in time.
  const layers = Array.from({ length: 400 }, () => ({ text }));
  const address = await encodeProjectHash({ name: 'Heavy', layers });
  const panel = (page: Page) => page.locator('.work-panel', { hasText: 'Heavy 여는 중…' });
  // Counts as started when the panel shows, not when the project is open, so that the click comes
  // in the middle of the opening.
  const page = await editor.open({ address, started: (tab) => panel(tab).waitFor() });
  const before = await page.locator('.placement').count();
  await panel(page).getByRole('button', { name: '취소' }).click();
  await says(page, '프로젝트 열기를 취소했습니다.');
  // Giving up removes the panel and adds none of the 400 layers.
  expect([await panel(page).count(), await page.locator('.placement').count()]).toEqual([0, before]);
});

// Addresses are functions, since some are packed asynchronously and so are made when their test
// runs. The large name is 3 × 2^20 = 3,145,728 equal letters, which pack into a short link, so its
// size shows only after unpacking. The endless film would have 240 × 10^12 frames. The case with
// markup in its name ends at the question for files, because its source isn't taken as a picture.
test.each<[name: string, address: () => string | Promise<string>, message: string]>([
  [
    'cut',
    async () => (await encodeProjectHash(examples['zoom-and-pan'])).slice(0, -40),
    '링크의 프로젝트를 읽지 못했습니다',
  ],
  ['no project', () => fragment([1]), '링크의 프로젝트를 읽지 못했습니다'],
  [
    'larger than any project, once it is unpacked',
    () => encodeProjectHash({ layers: [], name: 'a'.repeat(3 * 2 ** 20) }),
    '링크의 프로젝트를 읽지 못했습니다',
  ],
  ['damaged inside', () => fragment({ layers: [{ text: { content: 'A' }, timing: 1 }] }), 'layers.0.timing'],
  [
    'hostile',
    () =>
      fragment({
        name: '<img src=x onerror=alert(1)>',
        layers: [{ src: 'data:text/html,<script>alert(1)</script>' }],
      }),
    '프로젝트에 쓸 파일을 연결하세요.',
  ],
  [
    'endless',
    () => fragment({ fps: 240, duration: 1e12, layers: [{ text: { content: 'A' } }] }),
    '프로젝트를 열지 못했습니다',
  ],
])('a link that is %s says so, and leaves an empty project', async (_, address, message) => {
  // The expected message is the sign that the page has started, so a link that opens without
  // complaint fails here.
  const page = await editor.open({ address: await address(), started: (tab) => says(tab, message) });
  await page.locator('#stageEmpty').waitFor();
  // The name with markup must not appear even as plain text, since that project was never opened.
  expect(await page.textContent('#projectName')).not.toContain('img');
});

test('a file with nothing but texts opens too', async () => {
  const page = await editor.open();
  // The project has no name of its own, so it takes the one of the file, `words`.
  const buffer = Buffer.from(JSON.stringify({ layers: [{ text: { content: 'Only words' } }] }));
  await page.setInputFiles('#load', { name: 'words.json', mimeType: 'application/json', buffer });
  await opened(page);
  expect(await page.textContent('#projectName')).toContain('words');
});
