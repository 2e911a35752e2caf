/**
 * Under which addresses the browser sees the application's pages: `app://vimbrel/edit/` is
 * `http://vimbrel.localhost:PORT/edit/`. Names below localhost are always this machine, and count as secure.
 */

export interface PageAddresses {
  originOf(name: string): string;
  toBrowser(address: string): string;
  /** Addresses of other servers stay as they are. */
  toApplication(address: string): string;
}

const DOMAIN = '.localhost';

export function pageAddresses(port: number): PageAddresses {
  const originOf = (name: string) => `http://${name}${DOMAIN}:${port}`;
  return {
    originOf,
    toBrowser: (address) => address.replace(/^app:\/\/([a-z]+)/, (_, name: string) => originOf(name)),
    toApplication(address) {
      const parts = /^http:\/\/([a-z]+)\.localhost:(\d+)(?=[/?#]|$)/.exec(address);
      return parts && Number(parts[2]) === port
        ? `app://${parts[1]}${address.slice(parts[0].length)}`
        : address;
    },
  };
}
