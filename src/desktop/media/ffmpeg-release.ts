/** The FFmpeg builds that the application downloads where no suitable FFmpeg is installed. */

export const FFMPEG_RELEASE = 'b6.1.1';

/** Expected SHA-256 of the files as they are served, in hex. */
export interface FfmpegDigests {
  /** The program, which is compressed. */
  sha256: string;
  license: string;
  /** The build notes. */
  readme: string;
}

export interface FfmpegDownloads {
  /** Holds one folder for each release. */
  address: string;
  /** By operating system and processor, such as `darwin-arm64`. */
  platforms: Readonly<Record<string, FfmpegDigests>>;
}

export const FFMPEG_DOWNLOADS: FfmpegDownloads = {
  address: 'https://github.com/eugeneware/ffmpeg-static/releases/download',
  platforms: {
    'darwin-arm64': {
      sha256: '8923876afa8db5585022d7860ec7e589af192f441c56793971276d450ed3bbfa',
      license: 'cb48bf09a11f5fb576cddb0431c8f5ed0a60157a9ec942adffc13907cbe083f2',
      readme: '05ba4b92c96605434b1aaae3eedf5a2c280c9607bf78ffca9a5b536d9af2dc6a',
    },
    'darwin-x64': {
      sha256: '929b375c1182d956c51f7ac25e0b2b0411fb01f6f407aa15c9758efeb4242106',
      license: '2e1d16c72fd74e12063776371da757322f8b77589386532f4fd8634bde7de1af',
      readme: 'e88a0325f8e5b75210355e37341824f074d3cd82def2125be54c914b62848a36',
    },
    'win32-x64': {
      sha256: '8883a3dffbd0a16cf4ef95206ea05283f78908dbfb118f73c83f4951dcc06d77',
      license: '8ceb4b9ee5adedde47b31e975c1d90c73ad27b6b165a1dcd80c7c545eb65b903',
      readme: 'a636a7183c58006351acbaf35303c0ed85c6e1320fd4e80de453ba6157de6311',
    },
  },
};
