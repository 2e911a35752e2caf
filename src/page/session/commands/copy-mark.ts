/** The mark by which a paste tells the editor's own copy from what other programs have copied since. */
import { copyText } from '../../kit/copy-text.ts';

export const marks = {
  /** What the last editor copy wrote to the system's clipboard. */
  token: '',
  /** When that was. */
  copiedAt: 0,
  /** The files of the last paste that brought some. */
  files: '',
  filesAt: 0,
};

/** Every copy in the editor calls this. */
export function markInternalCopy(): void {
  marks.token = `vimbrel-clipboard:${crypto.randomUUID()}`;
  marks.copiedAt = Date.now();
  // Without permission the copy event below brings the mark, or the files tell.
  copyText(marks.token).catch(() => {});
}
