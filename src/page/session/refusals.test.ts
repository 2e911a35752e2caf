/*
 * Checks the text that a person reads for errors thrown by the browser and by the document code.
 * Browser errors are built by hand, while refusals come from running the real edit or reader
 * through `refusalOf`, so a changed wording in the core that no longer matches its pattern fails
 * here.
 */
import { expect, test } from 'vitest';
import { testClip, testProject } from '#core/document/testing.ts';
import { registerSceneArea } from '#core/edits/scenes/scene-area.ts';
import { editScene } from '#core/edits/scenes/scene-edit.ts';
import { readZipDirectorySync } from '#core/formats/zip-reader.ts';
import { joined } from '../files/scene-package.ts';
import { messageForPeople } from './refusals.ts';

/**
 * An edit that unexpectedly succeeds gives back its result instead of an error, which then fails
 * the comparison of texts.
 */
function refusalOf(edit: () => unknown): unknown {
  try {
    return edit();
  } catch (error) {
    return error;
  }
}

/**
 * The title runs from 0 to 4 but belongs to scene one, which ends at 2. Registering the area of
 * scene two (2 to 4) therefore meets a clip of another scene.
 */
const betweenScenes = testProject(
  [testClip('title', { name: 'Title', timing: { start: 0, end: 4 }, sceneId: 'one', sceneOverflow: true })],
  {
    scenes: [
      { id: 'one', name: 'One', start: 0, end: 2 },
      { id: 'two', name: 'Two', start: 2, end: 4 },
    ],
  },
);

test.each([
  [new DOMException('The user agent denied it', 'NotAllowedError'), '브라우저가 허용하지 않았습니다.'],
  [
    new DOMException('The source image could not be decoded.', 'InvalidStateError'),
    '손상된 파일이라 읽을 수 없습니다.',
  ],
  [new TypeError('Failed to fetch'), '연결하지 못했습니다. 다시 시도하세요.'],
  [
    new DOMException("Failed to execute 'getImageData' on 'CanvasRenderingContext2D': …", 'IndexSizeError'),
    '브라우저가 처리하지 못했습니다.',
  ],
  [refusalOf(() => readZipDirectorySync(new Uint8Array(50))), '파일의 뒷부분이 없습니다.'],
  [refusalOf(() => editScene(testProject([]), 'gone', { name: 'Intro' })), '그사이 삭제되었을 수 있습니다.'],
  [refusalOf(() => registerSceneArea(betweenScenes, 'two')), '“Title” 클립은 다른 씬에 속해 있습니다.'],
  [refusalOf(() => joined([], '1080p')), '1920x1080/30처럼'],
  [new Error('이름을 입력하세요.'), '이름을 입력하세요.'],
])('a person never reads the words of a browser or a package: %s', (error, text) => {
  expect(messageForPeople(error)).toContain(text);
});
