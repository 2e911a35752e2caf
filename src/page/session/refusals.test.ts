import { expect, test } from 'vitest';
import { messageForPeople } from './refusals.ts';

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
  [new Error('이름을 입력하세요.'), '이름을 입력하세요.'],
])('a person never reads the words of a browser: %s', (error, text) => {
  expect(messageForPeople(error)).toBe(text);
});
