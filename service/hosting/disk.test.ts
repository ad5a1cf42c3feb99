/*
 * Checks that the limit on the number of files stops new files but not the saving of existing
 * ones.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { fullFor, MOST_FILES } from './disk';

test('a project with as many files as it may have still saves those', () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantiro-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (let at = 0; at < MOST_FILES; at++) writeFileSync(join(folder, `${at}.js`), '');
  // The files are empty and the quota is ample, so just their number can refuse.
  expect(fullFor(folder, 1, 1000, '7.js')).toBeUndefined();
  expect(fullFor(folder, 1, 1000, 'new.js')).toContain('файлов');
});
