/*
 * Runs whole imports in a browser, with files that FFmpeg makes on the spot or that are put
 * together byte by byte. A file goes through importMedia, and the result is judged by its address,
 * dimensions, pixels or samples, or by the message it failed with. Where a right size alone would
 * prove little, the result is drawn on a canvas or decoded again. The media store and the page's
 * knowledge of a conversion server outlive a single test, so the order matters for the test that
 * replaces fetch.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { StoredProject } from '#core/files/package.ts';
import { u32 } from '#core/formats/iso-boxes.ts';
import { forgetMedia, mediaBlob, mediaType, registerMedia } from '#core/media/media-store.ts';
import { TWO_SIDES } from '#core/sound/sound-filters.ts';
import { packProject } from '../files/pack-project.ts';
import { decode } from './decode.ts';
import { lacksLinked } from './drawing-links.ts';
import { runWithFiles } from './engine.ts';
import { importMedia } from './import-media.ts';
import { installMediaResources } from './media-resources.ts';
import { isDamaged } from './video-lifecycle.ts';

beforeAll(installMediaResources);
afterAll(() => forgetMedia([]));

/** A small file of any kind, made by FFmpeg. */
async function make(name: string, type: string, ...args: string[]): Promise<File> {
  // The name comes last because FFmpeg takes it as the output, and its ending chooses the format.
  const { outputs, log } = await runWithFiles({ args: [...args, name], outputs: [name] });
  // When nothing was written, the last three lines of the log become the failure's message, which
  // tells more than a missing value.
  expect(outputs[name], log.slice(-3).join()).toBeDefined();
  return new File([outputs[name]!], name, { type });
}
const picture = ['-f', 'lavfi', '-i', 'color=red:s=32x20:d=1', '-frames:v', '1'];
const tone = ['-f', 'lavfi', '-i', 'sine=d=1'];

test('a photo stays as it is, other pictures are drawn anew, drawings large enough', async () => {
  const photo = await make('photo.jpg', 'image/jpeg', ...picture);
  const kept = await importMedia(photo);
  // Compares identity, not content: the store must hold the very file that was given.
  expect(mediaBlob(kept.src)).toBe(photo);
  expect(kept.dimensions).toEqual({ width: 32, height: 20 });
  // Cameras write previews of any length ahead of a photo's size.
  const preview = new Uint8Array(65_537).fill(0);
  // A JPEG segment begins with a marker of two bytes and a length that counts itself but not the
  // marker: 2 + 65,535 = 65,537, the size of the array. Two of them push the picture's size more
  // than 131,000 bytes into the file, so reading a short beginning would miss it.
  preview.set([0xff, 0xe2, 0xff, 0xff]);
  const parts = [photo.slice(0, 2), preview, preview, photo.slice(2)];
  const { dimensions: behind } = await importMedia(new File(parts, 'camera.jpg', { type: 'image/jpeg' }));
  expect(behind).toEqual(kept.dimensions);

  const old = await make('old.bmp', 'image/bmp', ...picture);
  const drawn = await importMedia(old);
  expect(drawn).toEqual({ src: expect.stringMatching(/^data:image\/png/), dimensions: kept.dimensions });
  // The type claims a JPEG while the bytes are a BMP, so the type alone must not be enough to keep
  // a file.
  expect(await importMedia(new File([old], 'misnamed.jpg', { type: 'image/jpeg' }))).toEqual(drawn);
  const { src, dimensions: size } = await importMedia(
    new File([photo], 'misnamed.gif', { type: 'image/gif' }),
  );
  expect([src.slice(0, 14), size]).toEqual(['data:image/png', kept.dimensions]);

  // A film of one picture would be over at once.
  const still = await importMedia(await make('still.gif', 'image/gif', ...picture));
  // Also shows that no film came of it: the result has nothing but an address and dimensions.
  expect(still).toEqual({ ...drawn, src: expect.stringMatching(/^data:image\/png/) });

  const markup =
    '<svg xmlns="http://www.w3.org/2000/svg" width="100" height="50"><rect width="9" height="9"/></svg>';
  const { dimensions } = await importMedia(new File([markup], 'logo.svg', { type: 'image/svg+xml' }));
  // The longer side grows to 2048: a scale of 20.48 turns 100 by 50 into 2048 by 1024.
  expect(dimensions).toEqual({ width: 2048, height: 1024 });
});

test.each(['jpg', 'png'])('the graphics card shows a %s picture as far as its file goes', async (ending) => {
  const type = ending === 'jpg' ? 'image/jpeg' : 'image/png';
  // Plain red would shrink to little more than a header. Noise spreads the data over the rows, so
  // half of the file holds roughly the upper half of the picture.
  const noise = ['-f', 'lavfi', '-i', 'color=red:s=64x64,noise=alls=20:allf=t', '-frames:v', '1'];
  const whole = await make(`photo.${ending}`, type, ...noise);
  const half = new File([whole.slice(0, whole.size / 2)], whole.name, { type });
  const { src, dimensions } = await importMedia(half);
  expect(dimensions).toEqual({ width: 64, height: 64 });
  const context = new OffscreenCanvas(64, 64).getContext('2d')!;
  context.drawImage(await createImageBitmap(await (await fetch(src)).blob()), 0, 0);
  // The pixel lies near the top, in the part that is left. Black, white or nothing at all would
  // give a difference of 0, and 150 leaves room for the noise.
  const [red, green] = context.getImageData(8, 4, 1, 1).data;
  expect(red! - green!).toBeGreaterThan(150);
});

const svg = (attributes: string, content: string) =>
  new File([`<svg xmlns="http://www.w3.org/2000/svg" ${attributes}>${content}</svg>`], 'logo.svg', {
    type: 'image/svg+xml',
  });

test.each(['', 'width="100%" height="100%"', 'height="40"'])(
  'a drawing that tells no size (%s) ends with what it draws',
  async (attributes) => {
    const { src, dimensions } = await importMedia(
      svg(attributes, '<rect x="300" y="200" width="400" height="100" fill="red"/>'),
    );
    // The size is that of the rectangle alone: 400 by 100 grows by 5.12 to 2048 by 512. Counted
    // from the origin it would be 700 by 300 and come out about 878 high. The height may be off by
    // less than 8 for rounding.
    expect([dimensions.width, Math.abs(dimensions.height - 512) < 8]).toEqual([2048, true]);
    // Red this close to the corner shows that the empty 300 to the left and 200 above were cut
    // away.
    const corner = await createImageBitmap(await (await fetch(src)).blob(), 20, 20, 1, 1);
    const context = new OffscreenCanvas(1, 1).getContext('2d')!;
    context.drawImage(corner, 0, 0);
    expect([...context.getImageData(0, 0, 1, 1).data]).toEqual([255, 0, 0, 255]);
  },
);

test.each(['width="90" height="60"', ''])(
  'a diagram whose texts are HTML comes in (%s)',
  async (attributes) => {
    const page = '<p xmlns="http://www.w3.org/1999/xhtml" style="margin:0;background:red;height:60px"/>';
    const diagram = svg(attributes, `<foreignObject width="90" height="60">${page}</foreignObject>`);
    const { src, dimensions } = await importMedia(diagram);
    // Both rows must come to 90 / 60 = 1.5, within 0.05, though the second tells its size only
    // through the foreignObject.
    expect(dimensions.width / dimensions.height).toBeCloseTo(1.5, 1);
    const context = new OffscreenCanvas(1, 1).getContext('2d')!;
    context.drawImage(await createImageBitmap(await (await fetch(src)).blob(), 50, 50, 1, 1), 0, 0);
    // Red can only come from the HTML paragraph; a drawing whose HTML was dropped would be empty
    // here.
    expect([...context.getImageData(0, 0, 1, 1).data]).toEqual([255, 0, 0, 255]);
  },
);

test.each([
  ['ISO-8859-1', (code: number) => [code]],
  ['UTF-16', (code: number) => [code & 0xff, code >> 8]],
])('a drawing of an older program comes in (%s)', async (encoding, bytesOf) => {
  // The mark tells a reader the byte order. As bytesOf writes the low byte first, it comes out as
  // FF FE.
  const mark = encoding === 'UTF-16' ? '\ufeff' : '';
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="20" height="10"><title>Größe</title></svg>`;
  const text = `${mark}<?xml version="1.0" encoding="${encoding}"?>${drawing}`;
  // The ö, code 0xF6, becomes the byte F6 in the first row and F6 00 in the second. Neither is
  // valid UTF-8, so the encoding has to be heeded.
  const bytes = Uint8Array.from([...text].flatMap((letter) => bytesOf(letter.charCodeAt(0))));
  const { dimensions } = await importMedia(new File([bytes], 'logo.svg', { type: 'image/svg+xml' }));
  expect(dimensions).toEqual({ width: 2048, height: 1024 });
});

test('a picture that a drawing has in another file is left out, and told', async () => {
  const picture = 'xmlns:xlink="http://www.w3.org/1999/xlink" xlink:href="https://example.org/a.png"';
  const linked = svg('width="90" height="60"', `<image ${picture} width="90" height="60"/>`);
  const { src } = await importMedia(linked);
  const context = new OffscreenCanvas(90, 60).getContext('2d')!;
  context.drawImage(await createImageBitmap(await (await fetch(src)).blob()), 0, 0, 90, 60);
  // The greatest of all channels, alpha included, is 0: the canvas stayed transparent and nothing
  // took the picture's place.
  expect(Math.max(...context.getImageData(0, 0, 90, 60).data)).toBe(0);
  // This drawing refers only to a part of itself, once with a space inside the brackets, and has
  // an ordinary link, which loads nothing. Neither counts as lacking.
  const whole = svg('', '<style>*{fill:url( #a)}</style><a href="https://example.org"><use href="#a"/></a>');
  expect(await Promise.all([linked, whole].map(lacksLinked))).toEqual([true, false]);
});

test('a sound whose decoder needs a while begins when it did', async () => {
  const late = ['-f', 'lavfi', '-i', 'sine=1000:d=1,adelay=500:all=1', '-c:a', 'wmav2'];
  const { src } = await importMedia(await make('old.wma', 'audio/x-ms-wma', ...late));
  // The context is there only to decode, so one sample of length will do. It resamples to 48,000 a
  // second.
  const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(
    await mediaBlob(src)!.arrayBuffer(),
  );
  // The threshold passes over faint noise of the codec ahead of the tone. The first louder sample,
  // divided by the rate, must fall within 5 milliseconds of the half second that adelay put in
  // front.
  const begins = sound.getChannelData(0).findIndex((value) => Math.abs(value) > 0.03) / sound.sampleRate;
  expect(begins).toBeCloseTo(0.5, 2);
});

// The last column says whether a conversion is expected. Without the Xing header an MP3 of
// variable rate holds no count of its frames, so its length can only be estimated; at a constant
// rate the estimate is right.
test.each([
  ['any AAC', 'sound.aac', [], true],
  ['an MP3 of several rates', 'sound.mp3', ['-q:a', '2', '-write_xing', '0'], true],
  ['an MP3 that tells them', 'sound.mp3', ['-q:a', '2'], false],
  ['an MP3 of one rate', 'sound.mp3', ['-b:a', '64k', '-write_xing', '0'], false],
  ['the same at a low frequency', 'sound.mp3', ['-q:a', '2', '-ar', '22050', '-write_xing', '0'], true],
])(
  'a sound lasts to its end, and is converted only where browsers cannot tell its times: %s',
  async (...row) => {
    const [, name, options, isConverted] = row;
    // Three seconds of noise take many bits and five of silence few. A length reckoned from the
    // rate at the beginning would fall well short of 8 seconds.
    const fading = ['-f', 'lavfi', '-i', "aevalsrc='if(lt(t,3),random(0),0)':d=8"];
    const type = name.endsWith('aac') ? 'audio/aac' : 'audio/mpeg';
    const file = await make(name, type, ...fading, ...options);
    // Where nothing was converted there is no originalSrc, and src stands in for it, so the last
    // check holds for both kinds of row.
    const { src, originalSrc = src, video } = await importMedia(file);
    expect(video!.duration).toBeCloseTo(8, 0);
    expect(mediaBlob(src) !== file).toBe(isConverted);
    expect(mediaBlob(originalSrc), 'what films are made from').toBe(file);
  },
);

test('a file of a film in which there is only sound counts as damaged', async () => {
  const film = await make('film.mp4', 'video/mp4', ...tone);
  // Goes to decode directly, since importMedia would turn a film without pictures into a sound.
  await expect(decode(registerMedia(film))).rejects.toSatisfy(isDamaged);
});

test('a sound gets a type that the browser plays; one that it does not play is converted', async () => {
  const wav = await make('voice.wav', 'audio/x-wav', ...tone);
  const plain = await importMedia(wav);
  expect(mediaType(plain.src)).toBe('audio/wav');
  expect(plain.video).toMatchObject({ duration: expect.closeTo(1, 1), hasAudio: true, muted: false });

  const texts: string[] = [];
  const adpcm = await make('old.wav', 'audio/wav', ...tone, '-c:a', 'adpcm_ms');
  const made = await importMedia(adpcm, { onStatus: (text) => texts.push(text) });
  expect(mediaType(made.src)).toBe('audio/flac');
  expect(made.video!.duration).toBeCloseTo(1, 1);
  // The code has its texts in Korean, so the messages expected in these tests are translations and
  // need the page to run in English.
  expect(texts).toContain('old.wav · Converting audio…');

  const memo = await importMedia(await make('memo.webm', 'video/webm', ...tone, '-c:a', 'libvorbis'));
  expect(mediaType(memo.src), 'a film without pictures').toBe('audio/mp4');
  expect(memo.video).toMatchObject({ duration: expect.closeTo(1, 1), hasAudio: true, muted: false });
});

// The options stand after the noise and before the codec, so they can add a filter or, for the
// AVI, a second input with pictures.
test.each([
  ['song.aiff', 'pcm_s16be', []],
  ['take.aif', 'pcm_s24be', []],
  ['louder than full scale.aif', 'pcm_f32be', ['-af', 'volume=4']],
  ['room.aif', 'pcm_s16be', ['-ac', '4', '-af', 'volume=4']],
  ['phone.m4a', 'alac', []],
  ['old.avi', 'pcm_s16le', ['-f', 'lavfi', '-i', 'color=s=32x20:d=1']],
])('sound that browsers do not play loses nothing: %s', async (name, codec, options) => {
  const type = name.endsWith('avi') ? 'video/x-msvideo' : 'audio/x-aiff';
  const noise = ['-f', 'lavfi', '-i', 'anoisesrc=r=44100:d=1:a=0.5,aformat=channel_layouts=stereo'];
  const file = await make(name, type, ...noise, ...options, '-c:a', codec);
  const samples = async (data: Blob) => {
    // Both sides are mixed down to two channels in the same way and written as 32-bit floats.
    // Those also hold values beyond full scale: noise of 0.5 at four times the volume reaches 2,
    // which whole numbers would cut off at 1.
    const args = ['-i', 'in', '-af', TWO_SIDES, '-ac', '2', '-f', 'f32le', '-c:a', 'pcm_f32le', 'out'];
    const { outputs } = await runWithFiles({ files: [{ name: 'in', data }], args, outputs: ['out'] });
    return new Float32Array(outputs.out as ArrayBuffer);
  };
  const copy = mediaBlob((await importMedia(file)).src)!;
  // Without this check a file that was merely kept would be compared with itself and pass.
  expect(copy).not.toBe(file);
  expect(await samples(copy)).toEqual(await samples(file));
});

test('a project with a sound of a type that packages do not know can be saved', async () => {
  const { src } = await importMedia(await make('memo.mka', 'audio/matroska', ...tone));
  const { media } = await packProject({ assets: [{ id: 'memo', name: 'memo', src }] } as StoredProject);
  expect(media).toHaveLength(1);
});

test('a film has a still picture', async () => {
  const args = ['-f', 'lavfi', '-i', 'testsrc=s=64x36:d=1', '-pix_fmt', 'yuv420p'];
  const { poster, dimensions } = await importMedia(await make('film.mp4', 'video/mp4', ...args));
  expect(poster).toMatch(/^data:image\/jpeg/);
  expect(dimensions).toEqual({ width: 64, height: 36 });
});

// A row without a fifth value gets the content "nothing", which fits none of these types. Only the
// empty film sets its own, of no bytes.
test.each([
  ['notes.txt', 'text/plain', 'notes.txt: This type of file is not supported.'],
  ['broken.png', 'image/png', 'broken.png: This browser cannot read the image.'],
  ['broken.mp3', 'audio/mpeg', 'broken.mp3: Could not read the audio file.'],
  ['empty.mp4', 'video/mp4', 'empty.mp4: The file is empty.', ''],
  ['talk.vtt', 'text/vtt', 'talk.vtt: Convert these subtitles to an SRT file'],
])('%s says what is wrong', async (name, type, message, content = 'nothing') => {
  await expect(importMedia(new File([content], name, { type }))).rejects.toThrow(message);
});

/** A film in which one track, the first or the second, claims a hundred million samples of a byte. */
async function boastingFilm(track: 0 | 1): Promise<Uint8Array<ArrayBuffer>> {
  // The tone is the first input, yet FFmpeg puts pictures ahead of sound when it picks the streams
  // itself. So 0 is the track of pictures and 1 that of sound.
  const film = await make('a.mp4', 'video/mp4', ...tone, '-f', 'lavfi', '-i', 'color=s=32x20:d=1');
  const bytes = new Uint8Array(await film.arrayBuffer());
  // This decoding gives one character for each byte, so an index in the text is also a place in
  // the file.
  const sizes = [...new TextDecoder('latin1').decode(bytes).matchAll(/stsz/g)][track]!.index;
  // After the four letters of the name come four bytes of version and flags, then the size shared
  // by all samples and their count. A shared size needs no table, so the file can claim
  // 100,000,000 samples without growing.
  bytes.set(u32(1, 1e8), sizes + 8);
  return bytes;
}
const DAMAGED = 'The file is damaged or was not copied to its end.';
/**
 * 16,000 by 16,000 are 256 million pixels, over the limit of 200 million, from less than a hundred
 * bytes.
 */
const vastDrawing = '<svg xmlns="http://www.w3.org/2000/svg" width="16000" height="16000"/>';

// The contents are functions, so that FFmpeg makes a file only when its row runs.
test.each([
  ['pictures.mp4', 'video/mp4', () => boastingFilm(0), DAMAGED],
  ['sound.mov', 'video/quicktime', () => boastingFilm(1), DAMAGED],
  ['sound.m4a', 'audio/mp4', () => boastingFilm(1), DAMAGED],
  ['half.mp4', 'video/mp4', async () => (await make('a.mp4', 'video/mp4', ...tone)).slice(0, -100), DAMAGED],
  ['itself.mp4', 'video/mp4', () => 'ffconcat version 1.0\nfile in.mp4\n', DAMAGED],
  ['vast.svg', 'image/svg+xml', () => vastDrawing, 'The image is too large'],
])('%s is refused before anything opens it', async (name, type, content, message) => {
  const file = new File([await content()], name, { type });
  await expect(importMedia(file)).rejects.toThrow(`${name}: ${message}`);
});

test('a conversion server is asked first, and the page helps itself where that fails', async () => {
  // Taken in this order: the ping, which counts as a yes for being JSON despite its 404, then a
  // picture, then a failure. The 5 by 4 differs from the real 32 by 20, so the dimensions tell who
  // converted.
  const answers = [
    Response.json({}, { status: 404 }),
    Response.json({ src: 'data:image/png;base64,AAAA', dimensions: { width: 5, height: 4 } }),
    Response.json({ error: 'No room' }, { status: 507 }),
  ];
  const asked: string[] = [];
  const request = window.fetch;
  vi.stubGlobal('fetch', (address: string, options?: RequestInit) => {
    // Everything else goes to the real fetch, so that only the server's answers are made up.
    if (!String(address).startsWith('/api/')) return request(address, options);
    asked.push(address);
    return Promise.resolve(answers.shift()!);
  });
  const scan = await make('scan.tif', 'image/tiff', ...picture);
  expect((await importMedia(scan)).dimensions).toEqual({ width: 5, height: 4 });
  const texts: string[] = [];
  const own = await importMedia(scan, { onStatus: (text) => texts.push(text) });
  // Done ahead of the remaining checks, so that one that fails doesn't leave the replaced fetch to
  // the next test.
  vi.unstubAllGlobals();
  expect(own.dimensions).toEqual({ width: 32, height: 20 });
  expect(texts).toContain('No room · Converting again in the browser…');
  // Two imports, but one ping: its answer is kept for the life of the page. A test further up that
  // asked for the server would use up the ping and break this list.
  expect(asked).toEqual(['/api/image-jobs/ping', '/api/image-convert?ext=tif', '/api/image-convert?ext=tif']);
});

test('a photo of a phone tells how it can be used, whatever it is called', async () => {
  // The first box is 0x18 = 24 bytes long: its length, "ftyp", the brand, a version and two more
  // brands, four bytes each. The brand says HEIC while name and type say JPEG.
  const photo = new File(['\0\0\0\x18ftypheic\0\0\0\0mif1heic'], 'phone.jpg', { type: 'image/jpeg' });
  await expect(importMedia(photo)).rejects.toThrow('(For HEIC, export as JPG');
});
