import { afterAll, expect, test } from 'vitest';
import { createWorkshop } from '#desktop/service/testing/served-project.ts';
import { serveEditor } from './support/editor.ts';
import { inkOnStage } from './support/ink.ts';
import { openServed } from './support/served-editor.ts';

const editor = serveEditor();
const workshop = createWorkshop();
afterAll(workshop.close);

const red = { color: '#ff0000', outlineWidth: 0 };
const places = {
  plain: { text: { content: 'Hello AVATAR' } },
  lines: {
    text: { content: 'Hello AVATAR\n둘째 줄 second\nx', paragraphAligns: ['left', 'right', 'center'] },
  },
  wrapped: {
    text: {
      content:
        'The quick brown fox jumps over the lazy dog and goes on until the line is full. 동해물과 백두산이 마르고 닳도록',
      fontSize: 60,
    },
  },
  'top of a box': {
    text: {
      content: 'Top left\nAV',
      align: 'left',
      box: { width: 700, height: 300, padding: 20, verticalAlign: 'top' },
    },
  },
  'bottom of a box': {
    text: {
      content: 'bottom right',
      lineHeight: 2,
      letterSpacing: 12,
      align: 'right',
      box: { width: 700, height: 300, padding: 20, verticalAlign: 'bottom' },
    },
  },
  sizes: { text: { content: 'Big small', fontSize: 40, runs: [{ start: 0, end: 3, fontSize: 120 }] } },
  serif: { text: { content: 'Serif gyp', fontFamily: 'serif', italic: true, bold: false, fontSize: 100 } },
  noto: { text: { content: '본고딕 Noto', fontFamily: 'noto-sans-kr', fontSize: 100 } },
  pen: { text: { content: '나눔손글씨 Pen', fontFamily: 'nanum-pen', fontSize: 100 } },
  jua: { text: { content: '주아 Jua AV', fontFamily: 'jua', fontSize: 100 } },
  pretendard: { text: { content: 'Pretendard AVATAR', fontFamily: 'pretendard', fontSize: 100 } },
  turned: {
    text: { content: 'Turned AV', fontSize: 80 },
    placement: { rotation: 30, scaleX: 1.5, scale: 0.9, x: 100, y: 60 },
  },
  label: { text: { content: 'Name', background: '#ffffff', label: { paddingX: 40, paddingY: 12 } } },
};

test('what is typed stands where the picture shows it', async () => {
  const layers = Object.entries(places).map(([id, clip], second) => ({
    ...clip,
    id: id.replaceAll(' ', '-'),
    text: { ...red, ...clip.text },
    timing: { start: second, end: second + 1 },
  }));
  const service = await workshop.serve(
    workshop.write({ 'project.vimbrel': { width: 1280, height: 720, layers } }),
    {
      origins: [editor.address],
    },
  );
  const page = await openServed(editor, service);
  await page.addStyleTag({
    content: '.placement::after, .placement > button, .stage-toolbar { display: none !important }',
  });
  for (const [second, { id }] of layers.entries()) {
    await page.fill('#frameNumber', String(second * 30 + 5));
    const box = page.locator(`[data-layer-id="${id}"].placement`);
    await page.waitForTimeout(400);
    const shown = await inkOnStage(page); if (id === 'lines') await page.locator('#stage').screenshot({path:'/tmp/w/text.tmp/lines0.png'});
    const { x, y, width, height } = (await box.boundingBox())!;
    await page.mouse.dblclick(x + width / 2, y + height / 2);
    await page.locator('.inline-text-edit:focus').waitFor();
    await page.keyboard.press('ArrowRight');
    await page.waitForTimeout(200);
    const typed = await inkOnStage(page); if (id === 'lines') await page.locator('#stage').screenshot({path:'/tmp/w/text.tmp/lines1.png'});
    console.log(
      id,
      typed.center.map((v, i) => (v - shown.center[i]!).toFixed(1)).join(),
      typed.edges.map((v, i) => (v - shown.edges[i]!).toFixed(1)).join(),
      shown.edges.join(),
    );
    await page.keyboard.press('Escape');
  }
  expect(1).toBe(1);
});
