const BEGINNING = 'Missing medium: ';

/**
 * What a project gets in the place of a file that it names and that is not there. Nobody can show it, so the editor treats it as
 * a damaged medium. It names the file, so that two of them stay two.
 */
export const missingMedium = (source: string): string => `${BEGINNING}${source}\n`;

/** Whether a file only stands for one that is missing. */
export const isMissingMedium = (content: string): boolean => content.startsWith(BEGINNING);
