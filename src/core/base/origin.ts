/** The website's address. */

/** A setting of the build, which writes it in this place. Tests have none. */
declare const SITE_ORIGIN: string | undefined;

/**
 * Scheme and host, without a slash at its end. Empty where the build wasn't told one: then every address on the site
 * begins with "/" and holds on whatever host serves it.
 */
export const ORIGIN: string = typeof SITE_ORIGIN === 'string' ? SITE_ORIGIN : '';
