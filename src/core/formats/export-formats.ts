/** What a project can be exported as, each with the extension of its file. */
export const EXPORT_EXTENSIONS = {
  mp4: 'mp4',
  'prores-mov': 'mov',
  'png-zip': 'zip',
  wav: 'wav',
  mp3: 'mp3',
} as const;

export type ExportFormat = keyof typeof EXPORT_EXTENSIONS;

export function isExportFormat(value: unknown): value is ExportFormat {
  return typeof value === 'string' && Object.hasOwn(EXPORT_EXTENSIONS, value);
}
