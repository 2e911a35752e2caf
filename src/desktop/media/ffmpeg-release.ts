/**
 * The FFmpeg builds that a shipped application may download, as settings of the build. Their address and digests
 * are filled in where installers are made; a platform without them uses an installed FFmpeg.
 */

export const FFMPEG_RELEASE = 'b6.1.1';

/** Expected SHA-256 of the compressed files, in hex. */
export interface FfmpegDigests {
  /** The program. */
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

export const FFMPEG_DOWNLOADS: FfmpegDownloads = { address: '', platforms: {} };
