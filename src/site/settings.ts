/** Addresses outside of the site that its pages link to. Each is a setting of the build; what isn't set is "". */

export interface SiteSettings {
  /** The maker's own site. */
  readonly maker: string;
  /** Where people suggest and report things. */
  readonly feedback: string;
  /** The folder of the download network that holds `latest.json` and the installers, with a slash at its end. */
  readonly downloads: string;
}

/** The build writes them in this place. Tests have none. */
declare const SITE_SETTINGS: SiteSettings | undefined;

export const settings: SiteSettings =
  typeof SITE_SETTINGS === 'object' ? SITE_SETTINGS : { maker: '', feedback: '', downloads: '' };
