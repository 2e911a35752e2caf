import { locale } from './i18n.ts';
import type { LanguageCode } from './locales.ts';

/** What programs of before Unicode write. Such files say nothing of it, so they are taken for the person's language. */
const OLD_ENCODINGS: Readonly<Record<LanguageCode, string>> = {
  ko: 'euc-kr',
  ja: 'shift_jis',
  en: 'windows-1252',
};

/** The text of a file that a person has, however it is encoded. */
export function decodeAnyText(bytes: Uint8Array): string {
  const mark = bytes.length > 1 ? bytes[0]! * 256 + bytes[1]! : 0;
  if (mark === 0xfffe) return new TextDecoder('utf-16le').decode(bytes);
  if (mark === 0xfeff) return new TextDecoder('utf-16be').decode(bytes);
  for (const encoding of ['utf-8', OLD_ENCODINGS[locale]]) {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes);
    } catch {}
  }
  const text = new TextDecoder().decode(bytes);
  // A damaged file still has some letters beyond ASCII. One without any comes from a Western program.
  return /[^\0-\x7f\ufffd]/.test(text) ? text : new TextDecoder('windows-1252').decode(bytes);
}
