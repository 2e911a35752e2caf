/** The name of a record, and where a generated one came from. */
/** Where a generated name came from, so that it follows the language. */
export interface NameOrigin {
  key: string;
  args: (string | number | NameOrigin)[];
  /** The text the origin was last rendered to. */
  rendered?: string;
}

export interface NameFields {
  name: string;
  /** The name is a person's and stays as it is in every language. */
  nameCustom?: true;
  autoName?: NameOrigin;
}
