/**
 * Comparisons of the saved document with one that an agent proposes. Whoever applies a compared document gets exactly
 * what was shown: the same baseline, proposal, media and editor.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AgentCommand, ComparisonReply, MediaSource, PreparedComparison } from '#core/agent/types.ts';
import { isRecord } from '#core/base/checks.ts';
import type { StoredProject } from '#core/files/package.ts';
import { refusalText } from '#core/records/diagnostics.ts';
import { sha } from '../../system/digest.ts';
import { RequestError } from '../../system/request-error.ts';
import { parseDocument } from '../service.ts';
import { rendersFolder, writeReceipt } from './agent-output.ts';
import type { AgentHost, AgentSide } from './agent-side.ts';

/**
 * 8 × 1024 × 1024 are 8,388,608 bytes. The UTF-8 bytes are counted, not the characters, and
 * exactly this many still pass.
 */
const MAX_PROPOSAL_BYTES = 8 * 1024 * 1024;
const KEPT = 16;
/**
 * Counted from the moment the comparison is complete. Verifying it does not extend the time.
 */
const LIFETIME_MS = 30 * 60_000;

/**
 * The same object is written as the receipt and kept in memory for verify. The sources of the
 * baseline alone are left out, as `media` covers both documents.
 */
interface Comparison extends Omit<PreparedComparison, 'beforeSources'> {
  format: 'vimbrel-comparison';
  version: 1;
  comparisonId: string;
  projectId: string;
  baseRevision: string;
  editorStateHash: string;
  frames: unknown;
  settings: unknown;
  image: { path: string; sha256: string };
  createdAt: string;
  review: 'not-attested';
}

/** A command that failed is answered with 422, whatever the reason; a refused apply has the status of its condition. */
function stale(message: string, status: 412 | 422 = 422): never {
  // The declared `never` lets the compiler rely on a condition after a call, so that `revision`
  // counts as present further down in prepare.
  throw new RequestError(status, message, 'COMPARISON_STALE');
}

/**
 * The order of the list changes the hash. Every caller therefore asks for the sources of the
 * baseline first and the proposal second.
 */
const mediaHash = (media: readonly MediaSource[]) => sha(JSON.stringify(media));

export function createComparisons(host: AgentHost, requestEditor: AgentSide['request']) {
  const { root, projectId } = host;
  // A map keeps the order of insertion, so its first key is the oldest comparison.
  const kept = new Map<string, { comparison: Comparison; expires: number }>();

  const baseline = async () => parseDocument(await host.readProject());

  /** Checks a proposal, and finds the media that the editor needs to show it. */
  async function prepare(args: AgentCommand['args']): Promise<PreparedComparison> {
    const { revision, proposalText } = args;
    if (args.projectId !== projectId || !revision) {
      stale('compare requires the intended --project-id and --revision');
    }
    if (typeof proposalText !== 'string' || Buffer.byteLength(proposalText) > MAX_PROPOSAL_BYTES) {
      throw new Error('compare needs a proposal JSON file under 8 MiB');
    }
    const proposal: unknown = JSON.parse(proposalText);
    const bytes = await host.readProject();
    // Hashes the very bytes that are parsed below, so the compared baseline can't be another one
    // than the client named.
    if (sha(bytes) !== revision) stale('The baseline changed; read state and compare again');
    const result = await host.validate(proposal);
    if (!result.ok || !isRecord(proposal)) {
      const refusal = new RequestError(422, refusalText(result.errors), 'VALIDATION_FAILED');
      throw Object.assign(refusal, { diagnostic: result.errors[0] });
    }
    const before = parseDocument(bytes);
    const after: StoredProject = proposal;
    const fonts = new Map(before.fonts?.map((font) => [font.id, font.src]));
    // A font may keep its ID with the same source, or come with a new ID. The same ID with another
    // source is refused.
    if (after.fonts?.some(({ id, src }) => fonts.has(id) && fonts.get(id) !== src)) {
      throw new Error('Give a replacement font a new ID so comparison cannot change the live editor font');
    }
    const beforeSources = await host.sources([before]);
    const media = await host.sources([before, after]);
    // Validating and finding the media took time, so the baseline is checked once more before the
    // editor is asked.
    if ((await host.revision()) !== revision) stale('The baseline changed during comparison preparation');
    // The hash is of the text as it was sent. Applying the same document with other spacing would
    // fail in verify.
    return { proposalHash: sha(proposalText), mediaRevision: mediaHash(media), beforeSources, media };
  }

  /** Writes the receipt of a comparison that the editor has drawn, and remembers what it showed. */
  async function complete({ id, args }: AgentCommand, reply: ComparisonReply) {
    const { editorStateHash, editorRevision, frames, settings } = reply;
    const baseRevision = args.revision as string;
    const { proposalHash, mediaRevision, media } = args.comparison!;
    // The editor must have everything saved and stand on the baseline, which must still be the one
    // on disk. The pattern demands 64 lower-case hexadecimal digits, because verify later compares
    // this hash with a new one.
    const isCurrent =
      !reply.pendingChanges &&
      !reply.unsaved &&
      editorRevision === baseRevision &&
      (await host.revision()) === baseRevision &&
      /^[0-9a-f]{64}$/.test(editorStateHash);
    if (!isCurrent) stale('Editor changed while comparing; save and compare again');
    const now = await host.sources([await baseline(), JSON.parse(args.proposalText!)]);
    if (mediaHash(now) !== mediaRevision) stale('Media changed while comparing');
    // Follows from the command ID. The reply has to name exactly this path and can't choose which
    // file is read.
    const path = `renders/compare-${id}.png`;
    if (reply.path !== path) throw new Error('Invalid comparison image path');
    await rendersFolder(root, 'Comparison folder must be inside the project');
    const image = await readFile(join(root, path));
    if (!image.length) throw new Error('Comparison image is empty');
    const comparison: Comparison = {
      format: 'vimbrel-comparison',
      version: 1,
      comparisonId: id,
      projectId,
      baseRevision,
      proposalHash,
      mediaRevision,
      media,
      editorStateHash,
      frames,
      settings,
      image: { path, sha256: sha(image) },
      createdAt: new Date().toISOString(),
      review: 'not-attested',
    };
    const receipt = `${path}.json`;
    // Written before the comparison is remembered: if writing fails, there is nothing that could
    // be applied.
    await writeReceipt(join(root, receipt), comparison);
    // With 16 kept, the oldest goes before the new one comes, which leaves 16 again. Expired ones
    // also stay until they are pushed out.
    if (kept.size >= KEPT) kept.delete(kept.keys().next().value!);
    kept.set(id, { comparison, expires: Date.now() + LIFETIME_MS });
    return { ...reply, comparisonId: id, proposalHash, baseRevision, receipt, review: 'not-attested' };
  }

  const refuse = (message: string) => stale(message, 412);

  /** Runs while nothing else changes the project. */
  const verify: AgentSide['verify'] = async (id, { data, baseRevision }) => {
    const found = kept.get(id);
    if (!found || found.expires <= Date.now()) {
      // The `return` is needed for the compiler: refuse has no declared type, so a call alone
      // would not prove that `found` exists.
      return refuse('Comparison expired or the project was reopened; compare again');
    }
    const { proposalHash, mediaRevision, editorStateHash, ...compared } = found.comparison;
    const isSame = async () => (await host.revision()) === baseRevision;
    // Three things must agree: the baseline of the comparison with that of the apply, the disk
    // with both, and the bytes to apply with the text compared.
    if (compared.baseRevision !== baseRevision || !(await isSame()) || sha(data) !== proposalHash) {
      refuse('Baseline or proposal differs from the comparison; compare again');
    }
    const proposal = parseDocument(data);
    const hasSameMedia = async () =>
      mediaHash(await host.sources([await baseline(), proposal])) === mediaRevision;
    if (!(await hasSameMedia())) refuse('Media differs from the comparison; compare again');
    // Goes through relay without a client, so no hang-up can end it. As a revision is given, relay
    // marks it as exact.
    const { status, result } = await requestEditor('state', {
      projectId,
      revision: baseRevision,
      comparisonId: id,
      editorStateHash,
    });
    // A missing `ready` counts as no. The equal hash shows that the editor's state is the one from
    // the time of the comparison.
    const isUnchanged =
      status === 200 &&
      result.ready === true &&
      !result.unsaved &&
      !result.pendingChanges &&
      result.editorRevision === baseRevision &&
      result.editorStateHash === editorStateHash;
    if (!isUnchanged) refuse('The editor changed or disconnected after comparison; save and compare again');
    // The editor may take up to three minutes to answer, and files can change in that time. Both
    // checks are therefore repeated after its reply.
    if (!(await isSame()) || !(await hasSameMedia())) {
      refuse('Baseline/media changed during the editor check; compare again');
    }
  };

  return { prepare, complete, verify };
}
