/** Addresses outside of the site that its pages link to. Each is a setting of the build; what isn't set is "". */

export interface SiteSettings {
  /** The maker's own site. */
  readonly maker: string;
  /** Where people suggest and report things. */
  readonly feedback: string;
  /** The download network, with a slash at its end. It holds `desktop/latest.json` and the installers. */
  readonly downloads: string;
}

/** The build writes them in this place. Tests have none. */
declare const SITE_SETTINGS: SiteSettings | undefined;

export const settings: SiteSettings =
  typeof SITE_SETTINGS === 'object' ? SITE_SETTINGS : { maker: '', feedback: '', downloads: '' };
