/** Asks the person for the files that an agent's project names. */
import type { MediaRequest } from '#core/agent/agent-form.ts';
import type { ImportedSource } from '#core/agent/clip-media.ts';
import { packedMediaType } from '#core/files/package.ts';
import { t } from '#core/language/i18n.ts';
import { searchable } from '#core/library/asset-browsing.ts';
import { mediaExtension } from '#core/library/asset-names.ts';
import { registerMedia } from '#core/media/media-store.ts';
import { control } from '../kit/elements.ts';
import { showDialog } from '../kit/windows/show-dialog.ts';
import { importMedia } from '../media/import-media.ts';
import { session } from '../session/session.ts';

/** What there is for each request, by the source that the project names. */
export type LoadedMedia = Map<string, ImportedSource>;

interface Question {
  take(files: readonly File[]): Promise<void>;
  end(isComplete: boolean): void;
}

/** While the dialog asks. */
let question: Question | null = null;

/** Takes what is dropped anywhere on the editor, if the dialog asks for files. */
export function takeAgentFiles(files: readonly File[]): boolean {
  void question?.take(files);
  return question !== null;
}

const namesUpwards = (path: string) => searchable(path).split('/').reverse();

/** More than 0 when the name is the same, and the more the further the folders around it are too. */
function likeness({ name, src }: MediaRequest, file: File): number {
  const [written, ...folders] = namesUpwards(src);
  const [own, ...around] = namesUpwards(file.webkitRelativePath || file.name);
  if (own !== searchable(name) && own !== written) return 0;
  const other = folders.findIndex((folder, index) => folder !== around[index]);
  return 1 + (other < 0 ? folders.length : other);
}

/**
 * Cameras call the files in each of their folders the same. Those of a dropped folder know where they lay, and wait for the
 * one of all `requests` that names their folder.
 */
export function fileFor(
  request: MediaRequest,
  files: readonly File[],
  requests: readonly MediaRequest[],
): File | undefined {
  let best: File | undefined;
  let most = 0;
  for (const file of files) {
    const like = likeness(request, file);
    if (like <= most || requests.some((other) => likeness(other, file) > like)) continue;
    best = file;
    most = like;
  }
  return best;
}

export async function takeFile(request: MediaRequest, file: File, media: LoadedMedia): Promise<void> {
  const { src, font } = request;
  if (font) {
    // Packages go by the type, and some systems take fonts for documents.
    const type = packedMediaType(file.name) ?? file.type;
    media.set(src, { src: registerMedia(file.slice(0, file.size, type)) });
    return;
  }
  // Browsers go by the ending, which a file from elsewhere may lack.
  const ending = mediaExtension(file.name, file.type);
  const hasEnding = ending === '' || file.name.toLowerCase().endsWith(`.${ending}`);
  const named = hasEnding ? file : new File([file], `${file.name}.${ending}`, { type: file.type });
  media.set(src, await importMedia(named, { fps: session.state.fps }));
}

/** Fills `media` as files arrive. Resolves to false when the person gives up; never rejects. */
export function askAgentMedia(requests: readonly MediaRequest[], media: LoadedMedia): Promise<boolean> {
  const dialog = control<HTMLDialogElement>('agentMediaDialog');
  const chooser = control<HTMLInputElement>('agentMediaFiles');
  const pick = control<HTMLButtonElement>('agentMediaPick');
  const missing = () => requests.filter(({ src }) => !media.has(src));
  question?.end(false);

  return new Promise((resolve) => {
    let isAsking = true;

    function end(isComplete: boolean): void {
      if (!isAsking) return;
      isAsking = false;
      question = null;
      dialog.close();
      resolve(isComplete);
    }

    async function take(files: readonly File[]): Promise<void> {
      if (pick.disabled) return;
      pick.disabled = true;
      say('');
      const outcome = await connect(files).then(
        (left) => (left.length ? t('이름이 맞지 않는 파일: ') + left.map(({ name }) => name).join(', ') : ''),
        (error: Error) => error.message,
      );
      // The dialog may be asking for another project by now.
      if (!isAsking) return;
      say(outcome);
      pick.disabled = false;
      showRequests(requests, media);
      if (!missing().length) end(true);
    }

    /** Gives the files that nothing asks for. */
    async function connect(files: readonly File[]): Promise<File[]> {
      const left = new Set(files);
      const use = async (request: MediaRequest, file: File) => {
        if (!isAsking) return;
        left.delete(file);
        say(t('{0} 읽는 중…', file.name));
        await takeFile(request, file, media);
        if (isAsking) showRequests(requests, media);
      };
      for (const request of missing()) {
        const file = fileFor(request, [...left], requests);
        if (file) await use(request, file);
      }
      const [last, ...others] = missing();
      const [only, ...more] = left;
      // The one file that the person picked for the one that is missing, whatever its name.
      if (last && only && !others.length && !more.length) await use(last, only);
      return [...left];
    }

    question = { take, end };
    pick.disabled = false;
    pick.onclick = () => {
      chooser.value = '';
      chooser.click();
    };
    chooser.onchange = () => void take([...(chooser.files ?? [])]);
    control('agentMediaCancel').onclick = () => end(false);
    dialog.oncancel = (event) => {
      // A file chooser that is closed without a choice says so too, and only that it has no files.
      if (event.target !== dialog) return;
      event.preventDefault();
      end(false);
    };
    // Another project that opens closes it. The browser tells late that the question before was closed.
    dialog.onclose = () => dialog.open || end(false);
    const isOffline = !navigator.onLine && missing().some(({ kind }) => kind !== 'file');
    say(
      isOffline
        ? t('인터넷에 연결되어 있지 않습니다. 연결한 뒤 프로젝트를 다시 열면 저절로 들어옵니다.')
        : '',
    );
    showRequests(requests, media);
    showDialog(dialog);
  });
}

function say(text: string): void {
  control('agentMediaError').textContent = text;
}

function showRequests(requests: readonly MediaRequest[], media: LoadedMedia): void {
  const lines = requests.map(({ src, name, kind }) => {
    const line = document.createElement('li');
    const isReady = media.has(src);
    line.dataset.state = isReady ? 'ready' : 'missing';
    const title = document.createElement('strong');
    title.textContent = name;
    const state = document.createElement('span');
    state.className = 'agent-media-state';
    const wanted = kind === 'file' ? t('파일 필요') : t('불러오지 못함 · 파일 필요');
    state.textContent = isReady ? t('연결됨') : wanted;
    line.append(title, state);
    return line;
  });
  control('agentMediaList').replaceChildren(...lines);
}
