/*
 * Prepares packages, a browser and the builds, then runs the module tests with Vitest and the
 * journeys with Playwright. Both leave a JSON report, from which the results go into two shared
 * counters and the list of second tries. The number of failures decides the exit code.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join, relative } from 'node:path';
import { stripVTControlCharacters } from 'node:util';
import { strangeAnswers } from './answers.mjs';
import { check } from './check.mjs';
import { build, install, run } from './prepare.mjs';

/** Parts of paths to run: `npm test service/auth tests/files.test.ts:89`. Without any, all tests run. */
const wanted = process.argv.slice(2);
/**
 * `tests/files.test.ts:89` goes to Playwright and `service/auth` to Vitest. If only one kind is
 * named, the other runner is skipped.
 */
const journeys = wanted.filter((path) => path.startsWith('tests'));
const modules = wanted.filter((path) => !path.startsWith('tests'));

install();
// This comes after `install`, since `needChromium` imports Playwright from the packages.
await (await import('./chromium.mjs')).needChromium();

const VITEST = 'dist/vitest.json';
const PLAYWRIGHT = 'dist/playwright.json';
let passed = 0;
let failed = 0;
/** Tests that passed on a second try. */
const second = [];

/** Counts the results. A run that ends without a failed test but with an error counts as one failure. */
const count = (ok, good = 0, bad = 0) => {
  passed += good;
  failed += ok ? bad : Math.max(bad, 1);
};
const node = (...args) => run(process.execPath, args);
const report = (file) => (existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : null);

// Without this, a runner that is skipped or crashes would have the results of an earlier run
// counted.
for (const file of [VITEST, PLAYWRIGHT]) rmSync(file, { force: true });

// A check that fails adds one failure; one that succeeds adds nothing to either number.
if (!wanted.length) for (const ok of check()) count(ok);
const built = build();
count(built);

if (modules.length || !wanted.length) {
  const reports = ['--reporter=default', '--reporter=json', `--outputFile.json=${VITEST}`];
  const ok = node('node_modules/vitest/vitest.mjs', 'run', ...modules, ...reports);
  const { numPassedTests, numFailedTests } = report(VITEST) ?? {};
  count(ok, numPassedTests, numFailedTests);
}
const { testResults = [] } = report(VITEST) ?? {};
for (const { name, assertionResults } of testResults) {
  for (const { status, title, failureMessages } of assertionResults) {
    // A test that failed before it passed keeps its errors.
    if (status === 'passed' && failureMessages.length) second.push([relative('.', name), title, failureMessages[0]]);
  }
}

// Journeys are left out after a failed build, which has already counted as a failure. The module
// tests run even then.
if (built && (journeys.length || !wanted.length)) {
  const ok = run(process.execPath, ['node_modules/@playwright/test/cli.js', 'test', ...journeys, '--reporter=list,json'], {
    PLAYWRIGHT_JSON_OUTPUT_NAME: PLAYWRIGHT,
  });
  const { stats: { expected, flaky = 0, unexpected } = {}, suites = [] } = report(PLAYWRIGHT) ?? {};
  count(ok, expected + flaky, unexpected);
  for (const { file, title, tests } of suites.flatMap(({ specs }) => specs)) {
    const [one] = tests.filter(({ status }) => status === 'flaky');
    // The first result is the failed try, so its error tells why another was needed.
    if (one) second.push([join('tests', file), title, one.results[0].error?.message]);
  }
}

/**
 * These answers and the second tries are only printed: they don't change the exit code.
 */
const strange = strangeAnswers(testResults);
if (strange.length) console.log(`\nClient tests answer what the service never does:\n${strange.map((line) => `  ${line}`).join('\n')}`);
if (second.length) console.log('\nPassed only at the second try:');
for (const [file, title, why = ''] of second) console.log(`  ${file}: ${title}\n    ${stripVTControlCharacters(why).split('\n')[0]}`);
console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);
