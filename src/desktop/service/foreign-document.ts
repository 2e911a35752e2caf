/** Another program may write the document in a single-file project's work copy. People see that as saved, so their file has to get it. */
import { errorMessage } from '../system/request-error.ts';
import { parseDocument, type Service } from './service.ts';
import { validateProjectFile } from './validate-project.ts';

/** Packs it once it opens: until then the file keeps what opened last. */
export async function packForeignDocument({ store, root, media, mutate, log }: Service): Promise<void> {
  const pack = async () => {
    const written = await store.unpackedDocument();
    if (!written) return;
    const present = written.packed && parseDocument(written.packed);
    const document = parseDocument(written.document);
    const { ok, errors } = await validateProjectFile(document, root, { mediaService: media, present });
    if (!ok) throw new Error(errors[0]?.message);
    await store.packArchive();
  };
  await mutate(pack).catch((error) =>
    log(`not packed as another program has written it: ${errorMessage(error)}`),
  );
}
