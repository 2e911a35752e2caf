/** Takes addresses, secrets and whole contents out of what is about to be logged. */
import { isRecord } from '#core/base/checks.ts';

const DEEPEST = 10;
const LONGEST_TEXT = 4000;
const LONGEST_LIST = 50;
const MOST_FIELDS = 80;

const SECRET_NAME = /token|authorization|password|secret/i;
const LOOPBACK = new Set(['127.0.0.1', 'localhost', '[::1]']);

export function sanitizeDiagnostic(value: unknown, depth = 0): unknown {
  if (depth > DEEPEST) return '[depth limit]';
  if (typeof value === 'string') return sanitizeText(value);
  if (Array.isArray(value)) {
    return value.slice(0, LONGEST_LIST).map((entry) => sanitizeDiagnostic(entry, depth + 1));
  }
  if (!isRecord(value)) return value;
  const fields = Object.entries(value).slice(0, MOST_FIELDS);
  return Object.fromEntries(
    fields.map(([name, entry]) => [
      name,
      SECRET_NAME.test(name) ? '[redacted]' : sanitizeDiagnostic(entry, depth + 1),
    ]),
  );
}

function sanitizeText(text: string): string {
  return (
    text
      .replace(/https?:\/\/[^\s"'<>]*/gi, sanitizeAddress)
      // An editor's own address carries that of its project, encoded.
      .replace(/https?%3A%2F%2F[^\s"'<>&]*/gi, '[redacted URL]')
      .replace(/data:[^\s"'<>]*/gi, '[data URL]')
      .slice(0, LONGEST_TEXT)
  );
}

function sanitizeAddress(text: string): string {
  if (!URL.canParse(text)) return '[redacted URL]';
  const address = new URL(text);
  Object.assign(address, { username: '', password: '', search: '', hash: '' });
  // The first part of a project service's path is the key to the project.
  if (LOOPBACK.has(address.hostname) || address.hostname.endsWith('.localhost')) {
    address.pathname = address.pathname.replace(/^\/[^/]+(?=\/)/, '/[redacted]');
  }
  return address.href;
}
