/*
 * Makes a ProRes film and a tone with FFmpeg, takes them apart, and puts them together again with
 * the MOV muxer. The result is checked twice: by FFmpeg, for streams, pictures and sound, and by
 * its raw bytes, for details that FFmpeg lets pass. At the end come the two errors the muxer
 * throws.
 */
import { afterAll, expect, test } from 'vitest';
import { filmFolder, testPicture, testTone } from '../../../tests/support/films.ts';
import { createMovMuxer } from './mov.ts';

const films = filmFolder();
afterAll(films.dispose);

function proresFrames(file: Uint8Array<ArrayBuffer>): ArrayBuffer[] {
  const view = new DataView(file.buffer);
  const icpf = 0x69637066;
  const frames: ArrayBuffer[] = [];
  // `at` is the place of a frame's size, with the tag 4 bytes after it. The size includes both, so
  // the slice is the whole frame.
  for (let at = 0; at < file.length - 8; at++) {
    if (view.getUint32(at + 4) === icpf) frames.push(file.slice(at, at + view.getUint32(at)).buffer);
  }
  return frames;
}

test('makes a transparent QuickTime film with plain sound', () => {
  const encoding = ['-c:v', 'prores_ks', '-profile:v', '4444', '-alpha_bits', '16', '-vendor', 'apl0'];
  const colours = 'format=yuva444p10le,setparams=color_primaries=bt709:color_trc=bt709:colorspace=bt709';
  films.ffmpeg(...testPicture('25', 1, '64x36'), '-vf', colours, ...encoding, 'source.mov');
  films.ffmpeg(...testTone(1.5), '-f', 's16le', 'tone.pcm');
  const frames = proresFrames(films.read('source.mov'));
  const pcm = new Int16Array(films.read('tone.pcm').buffer);
  const form = { rate: 48000, channels: 2 };

  // Calls must follow the order of the file: header, sound, pictures, index.
  const muxer = createMovMuxer({ width: 64, height: 36, fps: 25 });
  films.write('film.mov', [
    ...muxer.header(),
    ...muxer.audio({ pcm: pcm.subarray(0, 96000), ...form }),
    ...muxer.audio({ pcm: pcm.subarray(96000), ...form }),
    ...[0, 8, 16].flatMap((at) => muxer.chunk(frames.slice(at, at === 16 ? 25 : at + 8))),
    ...muxer.finish(),
  ]);

  const { streams, format } = films.probe('film.mov');
  expect(streams).toMatchObject([
    {
      codec_name: 'prores',
      codec_tag_string: 'ap4h',
      nb_read_frames: '25',
      r_frame_rate: '25/1',
      color_space: 'bt709',
      field_order: 'progressive',
      sample_aspect_ratio: '1:1',
    },
    {
      codec_name: 'pcm_s16le',
      codec_tag_string: 'sowt',
      sample_rate: '48000',
      channels: 2,
      duration: '1.500000',
    },
  ]);
  // The sound outlasts the single second of pictures and sets the length.
  expect(Number(format.duration)).toBe(1.5);
  // FFmpeg is lenient where QuickTime players are not: brand, component types, and data references as aliases.
  const file = Buffer.from(films.read('film.mov')).toString('latin1');
  // The size is 20 bytes: a head of 8, the brand, a version and one compatible brand.
  expect(file.slice(0, 12)).toBe('\0\0\0\x14ftypqt  ');
  // The index comes after all media, so the last match is the real one. In latin1 each character
  // is one byte, so the patterns below can count bytes.
  const index = file.slice(file.lastIndexOf('moov'));
  const handlers = [...index.matchAll(/hdlr.{4}(.{8})/gs)].map(([, kind]) => kind);
  expect(handlers).toEqual(['mhlrvide', 'dhlralis', 'mhlrsoun', 'dhlralis']);
  // Twelve bytes lie between the names: version and flags, the number of entries, and the size of
  // the first.
  expect(index.match(/dref.{12}alis/gs)).toHaveLength(2);
  expect(index).toContain('colrnclc\0\x01\0\x01\0\x01');
  expect(films.pictures('film.mov')).toEqual(films.pictures('source.mov'));
  films.ffmpeg('-i', 'film.mov', '-f', 's16le', 'back.pcm');
  expect(films.read('back.pcm')).toEqual(films.read('tone.pcm'));

  expect(() => muxer.audio({ pcm, rate: 44100, channels: 2 })).toThrow('오디오 구간 형식이 다릅니다.');
  const empty = createMovMuxer({ width: 2, height: 2, fps: 30 });
  expect(() => empty.finish()).toThrow('MOV로 묶을 프레임이 없습니다.');
});
