import { existsSync, readFileSync, rmSync } from 'node:fs';
import { build, install, run } from './prepare.mjs';

install();
await (await import('./chromium.mjs')).needChromium();

const VITEST = 'dist/vitest.json';
const PLAYWRIGHT = 'dist/playwright.json';
let passed = 0;
let failed = 0;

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
const { numPassedTests, numFailedTests } = report(VITEST) ?? {};
count(modules, numPassedTests, numFailedTests);

if (built) {
  const journeys = run(process.execPath, ['node_modules/@playwright/test/cli.js', 'test', '--reporter=list,json'], {
    PLAYWRIGHT_JSON_OUTPUT_NAME: PLAYWRIGHT,
  });
  const { expected, flaky = 0, unexpected } = report(PLAYWRIGHT)?.stats ?? {};
  count(journeys, expected + flaky, unexpected);
}

console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed ? 1 : 0);
