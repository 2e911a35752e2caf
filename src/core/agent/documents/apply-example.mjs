/*
 * Changes a vimbrel project through a proposal file. It takes the revision on disk from the
 * editor's state, proves that the file read still has that revision, writes an edited copy, then
 * validates, applies and waits for it. The order matters: diskRevision guards both the read and
 * the apply, and only the apply yields the waitRevision to wait for. A failed check throws, so no
 * later step runs.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const folder = process.argv[2];
/**
 * Blocks until the command ends; a non-zero exit or output that isn't JSON throws here, before any
 * check.
 */
const vimbrel = (...args) => JSON.parse(execFileSync('vimbrel', args, { encoding: 'utf8' }));
const check = (ok, problem) => {
  if (!ok) throw new Error(problem);
};

const state = vimbrel('state', '--folder', folder);
const { projectId, diskRevision } = state;
check(state.ready && state.editor.connected, 'The editor is not ready: read recovery.steps in vimbrel state');
check(state.loadedProjectId === projectId, 'The editor shows another project');
check(!state.pendingChanges && !state.unsaved, 'Changes are pending: run vimbrel save');

/**
 * Read without an encoding, so that the hash covers the file's exact bytes; the same buffer is
 * parsed below, so what gets edited is what was hashed.
 */
const text = readFileSync(join(folder, state.projectFile));
const hash = createHash('sha256').update(text).digest('hex');
check(hash === diskRevision, 'The project changed meanwhile: start again');

const proposal = join(folder, 'proposal.json');
const project = JSON.parse(text);
project.layers[0].name = 'New name'; // Your edit.
writeFileSync(proposal, JSON.stringify(project, null, 2), { flag: 'wx' }); // Fails when the file exists.

const target = ['--project-id', projectId, '--folder', folder];
check(vimbrel('validate', proposal).ok, 'The proposal is not valid');
const applied = vimbrel('apply', proposal, '--revision', diskRevision, '--no-compare', ...target);
const waited = vimbrel('wait', '--revision', applied.waitRevision, ...target);
check(waited.ready && !waited.pendingChanges, 'The editor did not load the change');
console.log(JSON.stringify({ applied: applied.diskRevision }));
