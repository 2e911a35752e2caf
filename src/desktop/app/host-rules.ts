/**
 * The rules that a static host reads beside the pages it serves: `_headers` (a path pattern, then indented headers) and
 * `_redirects` (a pattern, a target and a status a line).
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

export interface HostRules {
  /** The headers of every pattern that a path matches; a later one replaces an earlier one of its name. */
  headers(path: string): [name: string, value: string][];
  redirect(path: string): { target: string; status: number } | null;
}

/** A folder without such files has no rules. */
export async function readHostRules(root: string): Promise<HostRules> {
  const lines = async (name: string) => {
    const text = await readFile(join(root, name), 'utf8').catch(() => '');
    return text.split(/\r?\n/).filter((line) => line.trim() && !line.trim().startsWith('#'));
  };
  const headers: { pattern: RegExp; name: string; value: string }[] = [];
  let pattern = /$^/;
  for (const line of await lines('_headers')) {
    const [, name, value] = /^\s+([^:]+):\s*(.*)$/.exec(line) ?? [];
    if (name) headers.push({ pattern, name, value: value!.trim() });
    else pattern = pathPattern(line.trim());
  }
  const redirects = (await lines('_redirects')).map((line) => {
    const [from = '', target = '', status = '302'] = line.trim().split(/\s+/);
    return { pattern: pathPattern(from), target, status: Number(status) };
  });
  return {
    headers: (path) =>
      headers.filter((rule) => rule.pattern.test(path)).map(({ name, value }) => [name, value]),
    redirect(path) {
      const rule = redirects.find((candidate) => candidate.pattern.test(path));
      if (!rule) return null;
      const [, rest = ''] = rule.pattern.exec(path) ?? [];
      return { target: rule.target.replace(':splat', () => rest), status: rule.status };
    },
  };
}

/** `*` stands for whatever follows, which a redirect's target names ":splat". */
function pathPattern(pattern: string): RegExp {
  const escaped = pattern.replace(/[.+?^${}()|[\]\\]/g, '\\$&');
  return new RegExp(`^${escaped.replace('*', '(.*)')}$`);
}
