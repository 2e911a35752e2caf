/*
 * Checks the wording of failures, first with fixed messages in two languages, then with failures
 * provoked by serving damaged or misplaced projects from one shared workshop. The language is
 * shared by the whole module, so each test sets its own before it looks at a text.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { craftZip, text } from '#core/formats/testing/craft-zip.ts';
import { setLocale } from '#core/language/i18n.ts';
import { packFolder } from '../service/packages/packing.ts';
import { createWorkshop, PIXEL } from '../service/testing/served-project.ts';
import { failureForPeople } from './failure-texts.ts';

const workshop = createWorkshop();
afterAll(async () => {
  void setLocale('ko');
  await workshop.close();
});

test('a failure keeps its words in English, and the file it names in every language', () => {
  // The first has a second colon inside its path. Only the first one splits, so "Folder not found"
  // is translated and "/films/a: b" stays whole.
  const failures = ['Folder not found: /films/a: b', 'Unsupported project type', 'Anything: else'];
  setLocale('en');
  expect(failures.map(failureForPeople)).toEqual(failures);
  expect(failureForPeople('ENOSPC: no space left on device, write')).toBe('The disk is full.');
  expect(failureForPeople("ENOENT: no such file or directory, mkdir 'E:'")).toMatch(/^The file or folder/);
  setLocale('ja');
  expect(failures.map(failureForPeople)).toEqual([
    'フォルダーが見つかりません: /films/a: b',
    '対応していないプロジェクト形式です',
    'Anything: else',
  ]);
});

test('what people open by mistake, and what is damaged, is refused in their language', async () => {
  setLocale('ko');
  const film = join(workshop.folder, 'film.vbrv');
  const project = { name: 'Film', duration: 5, layers: [{ id: 'a', src: 'a.png' }] };
  await packFolder(workshop.write({ 'project.vimbrel': project, 'a.png': PIXEL }), film);
  const bytes = readFileSync(film);
  // Flipping the lowest bit turns the opening quote into "#". The length stays the same, but the
  // entry no longer fits its ZIP checksum.
  bytes[bytes.indexOf('"duration"')]! ^= 1;
  writeFileSync(film, bytes);
  const photos = workshop.write({ 'a.jpg': 'photo' }, 'photos');
  const half = join(workshop.folder, 'half.vbrv');
  // A ZIP's directory stands at its end, so this half has none.
  writeFileSync(half, bytes.subarray(0, bytes.length / 2));
  const outside = join(workshop.folder, 'outside.vbrv');
  const layers = [{ id: 'a', src: '../사진.PNG' }];
  writeFileSync(outside, craftZip([{ name: 'project.vimbrel', data: text(JSON.stringify({ layers })) }]));
  for (const target of [film, photos, half, outside]) {
    // A failure becomes the value, so a target that opens after all fails the next check.
    const failure = await workshop.serve(target, { stageLegacy: true }).catch((error: Error) => error);
    expect(failure).toBeInstanceOf(Error);
    // A message without a translation would come through in English and fail on its small letters.
    // Capitals are allowed, as in the name "사진.PNG".
    expect(failureForPeople((failure as Error).message)).toMatch(/^[가-힣][^a-z]+$/);
  }
});

test('who allows the deletion of an asset that a clip uses by now reads why it stays', async () => {
  setLocale('ko');
  const assets = [{ id: 'pic', name: 'Pic', src: 'a.png' }];
  const root = workshop.write({ 'project.vimbrel': { layers: [], assets }, 'a.png': PIXEL }, 'asked');
  const service = await workshop.serve(root);
  const { project, revision } = await service.read();
  const asked = await service.call('POST', 'assets/remove?id=pic', { headers: { 'If-Match': revision } });
  // Nothing used the asset when its deletion was requested. This save puts it on a clip before the
  // answer comes.
  await service.save({ ...project, layers: [{ id: 'clip', src: 'a.png' }] }, revision);
  const failure = await service
    .resolveAssetDeletion(asked.json.request.id, 'allow')
    .catch((error: Error) => error);
  expect(failureForPeople((failure as Error).message)).toContain('삭제하지 않았습니다.');
});
