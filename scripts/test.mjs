import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join, relative } from 'node:path';
import { stripVTControlCharacters } from 'node:util';
import { strangeAnswers } from './answers.mjs';
import { build, install, run } from './prepare.mjs';

install();
await (await import('./chromium.mjs')).needChromium();

const VITEST = 'dist/vitest.json';
const PLAYWRIGHT = 'dist/playwright.json';
let passed = 0;
let failed = 0;
/** Tests that passed, but not at once. */
const second = [];

/** A step that breaks off without a failed test is a failure of its own. */
const count = (ok, good = 0, bad = 0) => {
  passed += good;
  failed += ok ? bad : Math.max(bad, 1);
};
const node = (...args) => run(process.execPath, args);
const report = (file) => (existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : null);

for (const file of [VITEST, PLAYWRIGHT]) rmSync(file, { force: true });

count(node('node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings'));
for (const project of ['tsconfig.json', 'tsconfig.worker.json', 'service']) count(node('node_modules/typescript/bin/tsc', '-p', project));
const built = build();
count(built);

const modules = node('node_modules/vitest/vitest.mjs', 'run', '--reporter=default', '--reporter=json', `--outputFile.json=${VITEST}`);
const { numPassedTests, numFailedTests, testResults = [] } = report(VITEST) ?? {};
count(modules, numPassedTests, numFailedTests);
for (const { name, assertionResults } of testResults) {
  for (const { status, title, failureMessages } of assertionResults) {
    // What failed before it passed keeps its errors.
    if (status === 'passed' && failureMessages.length) second.push([relative('.', name), title, failureMessages[0]]);
  }
}

if (built) {
  const journeys = run(process.execPath, ['node_modules/@playwright/test/cli.js', 'test', '--reporter=list,json'], {
    PLAYWRIGHT_JSON_OUTPUT_NAME: PLAYWRIGHT,
  });
  const { stats: { expected, flaky = 0, unexpected } = {}, suites = [] } = report(PLAYWRIGHT) ?? {};
  count(journeys, expected + flaky, unexpected);
  for (const { file, title, tests } of suites.flatMap(({ specs }) => specs)) {
    const [one] = tests.filter(({ status }) => status === 'flaky');
    if (one) second.push([join('tests', file), title, one.results[0].error?.message]);
  }
}

const strange = strangeAnswers(testResults);
if (strange.length) console.log(`\nClient tests answer what the service never does:\n${strange.map((line) => `  ${line}`).join('\n')}`);
if (second.length) console.log('\nPassed only at the second try:');
for (const [file, title, why = ''] of second) console.log(`  ${file}: ${title}\n    ${stripVTControlCharacters(why).split('\n')[0]}`);
console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);
