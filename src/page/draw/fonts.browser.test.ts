/*
 * Runs the font loader in a real browser and looks at the faces in document.fonts, at measured
 * widths and at the version that the loader reports. The tests share document.fonts, so they
 * install fonts under ids of their own. Where the order or failure of downloads matters, fetch is
 * replaced and the test decides what is answered and when.
 */
import fontAddress from '@fontsource/do-hyeon/files/do-hyeon-latin-400-normal.woff2?url';
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest';
import { TEXT_FONTS } from '#core/graphics/text/text-fonts.ts';
import { setLocale } from '#core/language/i18n.ts';
import './fonts.css';
import {
  loadTextFonts,
  readFontFile,
  registerFonts,
  registerTemporaryFonts,
  textFontsReady,
  textFontVersion,
} from './fonts.ts';

setLocale('ko');

/** Its only letter, an A, is half as wide as high, and nearly twice as wide when it is bold. */
const VARIABLE_FONT =
  'AAEAAAAMAIAAAwBAT1MvMkE4QXkAAAFIAAAAYGNtYXAADACUAAABsAAAADRmdmFyfVVpkgAAAowAAAAkZ2x5ZvLMPd4AAAHsAAAAGGd2YXLXnyJDAAACsAAAADJoZWFkLpeQLAAAAMwAAAA2aGhlYQPqAloAAAEEAAAAJGhtdHgB9AAAAAABqAAAAAZsb2NhAAwAAAAAAeQAAAAGbWF4cAAEAAYAAAEoAAAAIG5hbWXD48t6AAACBAAAAGZwb3N0AAMAAAAAAmwAAAAgAAEAAAABAADUxv95Xw889QADA+gAAAAA51ymSAAAAADnXKZIAAAAAADIArwAAAADAAIAAAAAAAAAAQAAAyD/OAAAAfQAAAEsAMgAAQAAAAAAAAAAAAAAAAAAAAEAAQAAAAIABAABAAAAAAACAAAAAAAAAAAAAAAAAAAAAAADAfQBkAAFAAQAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAEAAAAAAAAAAAAAAAA/Pz8/AAAAQQBBAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAACAAAAH0AAAAAAAAAAAAAgAAAAMAAAAUAAMAAQAAABQABAAgAAAABAAEAAEAAABB//8AAABB////wAABAAAAAAAAAAAADAAAAAEAAAAAAMgCvAADAAAxETMRyAK8/UQAAAAABgBOAAEAAAAAAAEAAQAAAAEAAAAAAAIAAQABAAEAAAAAAQAABgACAAMAAQQJAAEAAgAIAAMAAQQJAAIAAgAKAAMAAQQJAQAADAAMVFJXZWlnaHQAVABSAFcAZQBpAGcAaAB0AAAAAwAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAABAAAAEAACAAEAFAAAAAh3Z2h0AZAAAAGQAAACvAAAAAABAAABAAAAAQAAAAAAGgACAAAAAAAaAAAAAAAMgAEACgAMgABAAACBQQGQAZCAQAGQgYcAAAA=';

/**
 * Browsers may report a family name with its quotes, so these are removed before comparing.
 */
const family = (id: string) =>
  Array.from(document.fonts).filter((face) => face.family.replaceAll('"', '') === id);
let bytes: ArrayBuffer;
// Fetched before any test replaces fetch. Files and responses copy the buffer, so one serves them
// all.
beforeAll(async () => {
  bytes = await (await fetch(fontAddress)).arrayBuffer();
});
afterEach(() => vi.restoreAllMocks());

describe('the built-in fonts', () => {
  it('come with the page, in Korean too', async () => {
    const texts = TEXT_FONTS.map(({ id }) => ({ content: '뷁 A', fontFamily: id, runs: [] }));
    expect(textFontsReady(texts[0]!)).toBe(true);
    expect(textFontsReady(texts[3]!)).toBe(false);
    await loadTextFonts(texts);
    // Asking again for loaded fonts must not make them count as unready, so readiness is checked
    // before this second call is awaited.
    const more = loadTextFonts(texts);
    expect(texts.every(textFontsReady)).toBe(true);
    await more;
    const context = document.createElement('canvas').getContext('2d')!;
    const widthOf = (css: string) => {
      context.font = `100px ${css}`;
      return context.measureText('뷁').width;
    };
    // The same width as plain sans-serif would suggest that the syllable came from the fallback
    // and not from the font itself.
    for (const { id, css } of TEXT_FONTS.slice(3)) {
      if (id !== 'noto-sans-kr') expect(widthOf(css), id).not.toBe(widthOf('sans-serif'));
    }
  });
});

describe('fonts of a project', () => {
  // The font is named by the run alone, so readiness and loading have to look at the runs.
  const text = (id: string) => ({ content: 'A', runs: [{ start: 0, end: 1, fontFamily: id }] });

  it('have the weights that their files have', async () => {
    const file = await (await fetch(`data:font/ttf;base64,${VARIABLE_FONT}`)).blob();
    const { id } = await readFontFile(new File([file], 'Variable.ttf'));
    const context = document.createElement('canvas').getContext('2d')!;
    // At 100 pixels the A is 50 wide at weight 400 and 90 at 700. A single weight that the browser
    // merely thickens would not grow that much, so the bold comes from the file.
    const widths = ['400', '700'].map((weight) => {
      context.font = `${weight} 100px "${id}"`;
      return Math.round(context.measureText('A').width);
    });
    expect(widths).toEqual([50, 90]);
  });

  it('are installed once, and wanted by a run too', async () => {
    const font = { id: 'userfont-one', name: '하나', src: fontAddress };
    const loading = registerFonts([font]);
    expect(textFontsReady(text(font.id))).toBe(false);
    expect(await loading).toEqual([true]);
    expect(textFontsReady(text(font.id))).toBe(true);
    await loadTextFonts(text(font.id));
    // Registering the same id and source again keeps the face: the text is ready before anything
    // is awaited, the version stays and no second face appears.
    const version = textFontVersion();
    // Who draws the text meanwhile notices nothing.
    const again = Promise.all([registerFonts([font]), loadTextFonts(text(font.id))]);
    expect(textFontsReady(text(font.id))).toBe(true);
    await again;
    expect(textFontVersion()).toBe(version);
    expect(family(font.id)).toHaveLength(1);
  });

  it('that cannot be read are named, and tried again', async () => {
    const font = { id: 'userfont-bad', name: '나쁜 글꼴', src: 'data:font/ttf;base64,AAAA' };
    // A font that fails gives false at its own place and does not keep the next one from being
    // installed.
    expect(await registerFonts([font, { ...font, id: 'userfont-good', src: fontAddress }])).toEqual([
      false,
      true,
    ]);
    expect(textFontsReady(text(font.id))).toBe(false);
    const late = text('userfont-late');
    void registerFonts([{ id: 'userfont-late', name: '늦은 글꼴', src: fontAddress }]);
    // The rejection has to wait for the other font too: late is ready by then, although its
    // registration was not awaited.
    const loading = loadTextFonts([text(font.id), late]);
    await expect(loading).rejects.toThrow('글꼴 “나쁜 글꼴”을 불러오지 못했습니다.');
    expect(textFontsReady(late)).toBe(true);
    expect(await registerFonts([{ ...font, src: fontAddress }])).toEqual([true]);
    await loadTextFonts(text(font.id));
    expect(textFontsReady(text(font.id))).toBe(true);
  });

  it('registered anew win over an older download that ends later', async () => {
    const answers: ((answer: Response) => void)[] = [];
    // Each call of fetch leaves its resolver here in order, so the first belongs to the old
    // download and the second to the new, and the test can end the new one first.
    vi.spyOn(globalThis, 'fetch').mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
    const font = { id: 'userfont-race', name: 'a', src: 'old' };
    const old = registerFonts([font]);
    const wanted = loadTextFonts(text(font.id));
    const fresh = registerFonts([{ ...font, src: 'new' }]);
    answers[1]!(new Response(bytes));
    await fresh;
    const [face] = family(font.id);
    // The old answer comes last and must not add a second face, while the registration and the
    // load begun before the change still have to end.
    answers[0]!(new Response(bytes));
    await old;
    await wanted;
    expect(family(font.id)).toEqual([face]);
  });

  it('of another document are taken away again', async () => {
    const version = textFontVersion();
    const fonts = ['userfont-x', 'userfont-y'].map((id) => ({ id, name: id, src: fontAddress }));
    // Ids in the set are left out, so only userfont-x is installed. The version then rises once
    // for installing and once for removing.
    const remove = await registerTemporaryFonts(fonts, new Set(['userfont-y']));
    expect([family('userfont-x').length, family('userfont-y').length]).toEqual([1, 0]);
    remove();
    expect(family('userfont-x')).toEqual([]);
    expect(textFontVersion()).toBe(version + 2);
    // One failed download undoes the whole group: userfont-x can be loaded, yet its face must be
    // gone after the rejection.
    const broken = [fonts[0]!, { ...fonts[1]!, src: '/absent.woff2' }];
    vi.spyOn(globalThis, 'fetch').mockImplementation(async (src) =>
      src === fontAddress ? new Response(bytes) : new Response(null, { status: 404 }),
    );
    await expect(registerTemporaryFonts(broken)).rejects.toThrow('Cannot load comparison font');
    expect(family('userfont-x')).toEqual([]);
  });
});

describe('font files', () => {
  it('are checked, named and installed', async () => {
    // The name is trimmed and loses only its last ending, whatever its case. When nothing is left,
    // as with the second file, the id serves as the name.
    const font = await readFontFile(new File([bytes], ' 도현.bold.WOFF2'));
    expect(font).toMatchObject({ name: '도현.bold', id: expect.stringMatching(/^userfont-[\da-f-]{36}$/) });
    expect([font.blob.type, font.blob.size]).toEqual(['font/woff2', bytes.byteLength]);
    expect(family(font.id)).toHaveLength(1);
    const unnamed = await readFontFile(new File([bytes], ' .woff2'));
    expect(unnamed.name).toBe(unnamed.id);
  });

  it('of other kinds are refused', async () => {
    const file = (name: string, content: BlobPart) => readFontFile(new File([content], name));
    // The ending is checked apart from the content: good bytes under .ttc are refused, and ttf
    // without a dot is no ending. Content that is no font gets a different message once its ending
    // is accepted.
    await expect(file('a.ttc', bytes)).rejects.toThrow('TTF · OTF · WOFF · WOFF2 글꼴 파일을 선택하세요.');
    await expect(file('ttf', bytes)).rejects.toThrow('TTF · OTF · WOFF · WOFF2 글꼴 파일을 선택하세요.');
    await expect(file('a.ttf', 'picture')).rejects.toThrow(
      '글꼴 파일을 읽지 못했습니다. 다른 파일을 선택하세요.',
    );
  });
});
