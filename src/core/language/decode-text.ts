import { locale } from './i18n.ts';
import type { LanguageCode } from './locales.ts';

/**
 * What programs of before Unicode write. Such files say nothing of it, but what is read rightly is full of its language's
 * usual letters.
 */
const OLD_ENCODINGS: Readonly<Record<LanguageCode, { name: string; usual?: RegExp }>> = {
  ko: { name: 'euc-kr', usual: /[가고기는다도로리사서어에요은을의이지하한]/g },
  ja: { name: 'shift_jis', usual: /[ぁ-んァ-ヶ]/g },
  en: { name: 'windows-1252' },
};

/** The text of a file that a person has, however it is encoded. */
export function decodeAnyText(bytes: Uint8Array): string {
  const mark = bytes.length > 1 ? bytes[0]! * 256 + bytes[1]! : 0;
  if (mark === 0xfffe) return new TextDecoder('utf-16le').decode(bytes);
  if (mark === 0xfeff) return new TextDecoder('utf-16be').decode(bytes);
  return decode(bytes, 'utf-8') ?? decodeDamaged(bytes) ?? decodeOld(bytes);
}

function decode(bytes: Uint8Array, encoding: string): string | null {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    return null;
  }
}

const count = (text: string, letters: RegExp) => text.match(letters)?.length ?? 0;

/** A file of today's that was cut off or mixed still has most of its letters. */
function decodeDamaged(bytes: Uint8Array): string | null {
  const text = new TextDecoder().decode(bytes);
  return count(text, /[^\0-\x7f\ufffd]/g) > count(text, /\ufffd/g) ? text : null;
}

function decodeOld(bytes: Uint8Array): string {
  for (const { name, usual } of Object.values(OLD_ENCODINGS)) {
    const text = usual && decode(bytes, name);
    if (text && count(text, usual) > 0.1 * count(text, /[^\0-\x7f]/g)) return text;
  }
  return decode(bytes, OLD_ENCODINGS[locale].name) ?? new TextDecoder('windows-1252').decode(bytes);
}
