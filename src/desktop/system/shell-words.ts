/** Paths in the commands that agents and shells are given to run. No file's name may change what those do. */

/** One word of a Unix shell, whatever the text holds. */
export const shellQuoted = (text: string) => `'${text.replaceAll("'", `'\\''`)}'`;

/** The command that opens a project. Within double quotes a Unix shell would still act on some signs. */
export function openLine(path: string): string {
  const isActedOn = process.platform !== 'win32' && /[$`!\0-\x1f]/.test(path);
  return `vimbrel open ${isActedOn ? shellQuoted(path) : JSON.stringify(path)}`;
}
