/** The texts of one area: each Korean wording with its English and its Japanese. */
export type Texts = Readonly<Record<string, readonly [en: string, ja: string]>>;
