/** Where the application keeps its own files, and where those that it ships lie. */
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

export interface Folders {
  userData: string;
  logs: string;
  traces: string;
  /** Installed AI components. */
  ai: string;
  /** The shipped code that runs them. */
  aiRuntime: string;
  /** Licence texts that go beside them. */
  aiLicenses: string;
  thumbnails: string;
  /** The browser's profile. */
  browser: string;
  /** What the website serves too: the editor. */
  site: string;
  /** The application's own small pages. */
  windows: string;
  /** The script of the command-line tool. */
  tool: string;
  /** The person's own folder, below which the tool is installed. */
  home: string;
  /** The person's documents folder. */
  documents: string;
}

const configFolder = () => process.env.XDG_CONFIG_HOME || join(homedir(), '.config');

/** Desktops on Linux call it in the person's language, and note where it is. */
function documentsFolder(): string {
  const usual = join(homedir(), 'Documents');
  if (process.platform !== 'linux') return usual;
  try {
    const noted = readFileSync(join(configFolder(), 'user-dirs.dirs'), 'utf8');
    const [, folder] = /^\s*XDG_DOCUMENTS_DIR="(.+)"/m.exec(noted) ?? [];
    return folder ? resolve(folder.replace(/^\$HOME(?=\/|$)/, () => homedir())) : usual;
  } catch {
    return usual;
  }
}

/** The command-line tool looks for the control socket in the same place. */
function userDataFolder(): string {
  const { VIMBREL_USER_DATA, APPDATA } = process.env;
  if (VIMBREL_USER_DATA) return resolve(VIMBREL_USER_DATA);
  const settings =
    process.platform === 'win32'
      ? APPDATA || join(homedir(), 'AppData', 'Roaming')
      : process.platform === 'darwin'
        ? join(homedir(), 'Library', 'Application Support')
        : configFolder();
  return join(settings, 'VIMBREL');
}

/** `built` is the folder that the build wrote: by default the one that this program runs from. */
export function applicationFolders({
  userData = userDataFolder(),
  built = resolve(dirname(fileURLToPath(import.meta.url)), '..'),
}: {
  userData?: string;
  built?: string;
} = {}): Folders {
  return {
    userData,
    logs: join(userData, 'logs'),
    traces: join(userData, 'logs', 'performance'),
    ai: join(userData, 'ai'),
    aiRuntime: join(built, 'desktop', 'ai-runtime'),
    aiLicenses: join(built, 'desktop', 'ai-licenses'),
    thumbnails: join(userData, 'thumbnails'),
    browser: join(userData, 'browser'),
    site: join(built, 'site'),
    windows: join(built, 'desktop', 'windows'),
    tool: join(built, 'desktop', 'vimbrel.js'),
    home: homedir(),
    documents: documentsFolder(),
  };
}
