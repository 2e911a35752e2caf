/** Media that a document carries in its own text. */

const BASE64 = /^[^,]*;base64,[a-zA-Z0-9+/=]+$/;

/**
 * The data URLs that passed. Posters and drawn pictures are megabytes that every check would read again, but
 * the copies of a document share their texts, and a text that was seen before is found at once.
 */
const passed = new Set<string>();
let passedLength = 0;
const MOST_PASSED = 2 ** 25;

/** Whether a text that begins as `form` tells holds nothing but base64 characters after its comma. */
export function isBase64Url(text: string, form: RegExp): boolean {
  if (!form.test(text)) return false;
  if (passed.has(text)) return true;
  if (!BASE64.test(text)) return false;
  if (passedLength + text.length > MOST_PASSED) {
    passed.clear();
    passedLength = 0;
  }
  passed.add(text);
  passedLength += text.length;
  return true;
}
