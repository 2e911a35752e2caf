/*
 * Checks the way of subtitles from SRT text to cues and back, their spread over lanes, and their
 * retiming inside a project. Parsing and export are tried apart and then in a round trip, where
 * exported text is parsed again. Retiming runs on small stub projects at 30 frames a second, so
 * expected times can be worked out by hand as time / speed + offset. Failures are told apart by
 * their Korean messages, which have to match those in the code.
 */
import { describe, expect, it } from 'vitest';
import type { Layer, Project } from '../../records/project.ts';
import { exportSrt, parseSrt, retimeSubtitles, subtitleLanes } from './subtitles.ts';

/**
 * The content falls back to the id. `more` is spread last, so a `text` in it replaces the subtitle
 * text as a whole, and `text: undefined` makes a clip that isn't a subtitle.
 */
const clip = (id: string, start: number, end: number | null, content = id, more: object = {}) =>
  ({ id, timing: { start, end }, text: { content, role: 'subtitle' }, ...more }) as Layer;

describe('SRT files', () => {
  it('are read with any line breaks, numbers or none, tags and entities', () => {
    // The later cue comes first to show the sorting, and its break line holds a blank. "&amp;lt;"
    // must end as "&lt;": the ampersand is decoded last, or it would turn into "<". The tag <x>
    // isn't a known one and stays. 100 hours and 2 seconds are 360002.
    const source =
      '\uFEFF2\r\n00:00:02.500 --> 00:00:03,000 X1:40\r\n{\\an8}<b>둘</b><br/>&amp;lt; <x>\r\n \r\n' +
      '00:00:01,000 --> 100:00:02,000\r<FONT color="a">하나</FONT>\r';
    expect(parseSrt(source)).toEqual([
      { start: 1, end: 360002, content: '하나' },
      { start: 2.5, end: 3, content: '둘\n&lt; <x>' },
    ]);
  });

  // Empty text still splits into one block, whose missing timing line is what fails. The next two
  // rows break the form of a stamp, with one digit for the hours and with minute 60. Then come a
  // cue of no length and one whose words vanish with their tags.
  it.each([
    ['', 'SRT 시간 형식을 확인하세요.'],
    ['1\n0:00:01,000 --> 00:00:02,000\na', 'SRT 시간 형식을 확인하세요.'],
    ['1\n00:60:01,000 --> 00:00:02,000\na', 'SRT 시간 형식을 확인하세요.'],
    ['00:00:01,000 --> 00:00:01,000\na', 'SRT 구간·문구를 확인하세요.'],
    ['00:00:01,000 --> 00:00:02,000\n<b></b>', 'SRT 구간·문구를 확인하세요.'],
    [null, 'SRT 파일 내용 오류'],
  ])('refuses %j', (source, message) => {
    // A plain string would match a part of the message; this asks for all of it.
    expect(() => parseSrt(source)).toThrow(expect.objectContaining({ message }));
  });

  it('may part their cues by several lines that only look empty', () => {
    const cue = '00:00:01,000 --> 00:00:02,000\na';
    // The whole run of blank lines has to count as one break, since an empty block between the
    // cues would throw.
    expect(parseSrt([cue, cue].join('\n \n\t\n \n'))).toHaveLength(2);
  });

  it('are read quickly, whatever their markup is', () => {
    const head = '00:00:01,000 --> 00:00:02,000';
    // Openings of tags that never close make a pattern try again at many places. The expected
    // message comes from normalizeText, which parseBlock calls after the tags are gone.
    for (const text of ['<b '.repeat(200_000), `<br${' '.repeat(200_000)}a`]) {
      expect(() => parseSrt(`${head}\n${text}`)).toThrow('텍스트 내용·설정을 확인하세요.');
    }
    // Text behind the stamps is skipped up to the line feed, even across U+2028, which a dot in a
    // pattern wouldn't match. Only "c" is content.
    expect(parseSrt(`${head}${' '.repeat(200_000)}a\u2028b\nc`)).toHaveLength(1);
  });

  it('are written so that they can be read again', () => {
    const layers = [
      clip('b', 3723.4567, null, 'x < y & z\r\n\n\n끝'),
      clip('a', 0, 1),
      clip('c', 0, 1, 'c', { text: { content: 'c', role: 'text' } }),
    ];
    // The clip without an end stops at 3724 seconds, 01:02:04. Its start of 3723.4567 rounds to
    // 457 milliseconds, and its empty lines are dropped because they would end the cue.
    const srt = exportSrt(layers, { seconds: 3724 });
    expect(srt).toBe(
      '1\n00:00:00,000 --> 00:00:01,000\na\n\n' + '2\n01:02:03,457 --> 01:02:04,000\nx &lt; y &amp; z\n끝\n',
    );
    expect(parseSrt(srt).map((cue) => cue.content)).toEqual(['a', 'x < y & z\n끝']);
    expect(exportSrt([])).toBe('');
    expect(exportSrt(layers, { subtitlesOnly: false })).toContain('\nc\n');
  });
});

it('spreads overlapping cues over lanes', () => {
  const cues = [
    { start: 0, end: 2 },
    { start: 1, end: 3 },
    { start: 2, end: 4 },
  ];
  // The third cue starts at 2, just as the first one ends, so lane 0 is free again.
  expect(subtitleLanes(cues).map((cue) => cue.lane)).toEqual([0, 1, 0]);
});

describe('retiming', () => {
  // 600 frames are 20 seconds. Track "u" has no effectTracks, to cover a missing list.
  const project = (layers: Layer[], effects: object[] = []) =>
    ({
      fps: 30,
      durationInFrames: 600,
      layers,
      tracks: [{ id: 't', effectTracks: [{ effects }] }, { id: 'u' }],
    }) as unknown as Project;

  it('moves subtitles with their effect ranges, and lengthens the project for them', () => {
    const layers = [clip('a', 10, 12), clip('b', 0, null, 'b', { text: { content: 'b', role: 'text' } })];
    const before = project(layers, [
      { clipId: 'a', start: 10, end: 12 },
      { clipId: 'a', start: 11, end: null },
      { clipId: 'b', start: 1, end: 2 },
    ]);
    // 10 / 2 + 1 = 6 and 12 / 2 + 1 = 7. The open end of the second effect stays null, and the
    // effect of "b" keeps its times because "b" isn't a subtitle.
    const faster = retimeSubtitles(before, { speed: 2, offset: 1 });
    expect(faster.layers[0]!.timing).toEqual({ start: 6, end: 7 });
    expect(faster.layers[1]).toBe(layers[1]);
    expect(faster.tracks![0]!.effectTracks![0]!.effects).toEqual([
      { clipId: 'a', start: 6, end: 7 },
      { clipId: 'a', start: 6.5, end: null },
      { clipId: 'b', start: 1, end: 2 },
    ]);
    expect(faster.tracks![1]!.effectTracks).toEqual([]);
    expect(faster.durationInFrames).toBe(600);
    // The end at 12 / 0.25 = 48 seconds needs 48 * 30 = 1440 frames. Above, 7 seconds fit into the
    // 600 there are.
    expect(retimeSubtitles(before, { speed: 0.25 }).durationInFrames).toBe(1440);
  });

  it('refuses what leaves the timeline, loses a frame or overlaps', () => {
    const range = '조절 후 자막 구간이 0초 이상이며 최소 한 프레임이어야 합니다.';
    expect(() => retimeSubtitles(project([clip('a', 0, 1)]), { offset: -1 })).toThrow(range);
    // One frame at speed 8 would be an eighth of a frame.
    expect(() => retimeSubtitles(project([clip('a', 0, 1 / 30)]), { speed: 8 })).toThrow(range);
    expect(() => retimeSubtitles(project([]), {})).toThrow('시간을 조절할 자막이 없습니다.');
    const still = clip('b', 2, 3, 'b', { trackId: 't', text: undefined });
    // Without a trackId the subtitle counts as alone on its own track, so the same move that
    // collides on "t" passes there.
    const crowded = (trackId?: string) => project([still, clip('a', 0, 1, 'a', { trackId })]);
    expect(() => retimeSubtitles(crowded('t'), { offset: 1.5 })).toThrow(
      '클립이 겹칩니다. 빈 구간에 놓으세요.',
    );
    // The subtitle ends at 2, where the other clip starts; touching isn't overlapping.
    expect(retimeSubtitles(crowded('t'), { offset: 1 }).layers[1]!.timing!.end).toBe(2);
    expect(retimeSubtitles(crowded(), { offset: 1.5 }).layers[1]!.timing!.end).toBe(2.5);
  });

  it('puts a subtitle right behind a clip that ends between two frames', () => {
    // The title ends at frame 42.4 and the subtitle moves to 2 - 0.6 = 1.4 seconds, frame 42.
    // Those 0.4 frames of overlap have to be tolerated, or no whole frame would lie directly
    // behind the title.
    const title = clip('b', 0, 42.4 / 30, 'b', { trackId: 't', text: undefined });
    const film = project([title, clip('a', 2, 3, 'a', { trackId: 't' })]);
    expect(retimeSubtitles(film, { offset: -18 / 30 }).layers[1]!.timing!.start).toBe(1.4);
  });
});
