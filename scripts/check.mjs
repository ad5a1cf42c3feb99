import { install, run } from './prepare.mjs';

const PROJECTS = ['tsconfig.json', 'tsconfig.worker.json', 'service'];

/** Runs the linter and the type checks. True when they find nothing. */
export const check = () =>
  [
    ['node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings'],
    ...PROJECTS.map((one) => ['node_modules/typescript/bin/tsc', '-p', one]),
  ].map((args) => run(process.execPath, args));

if (import.meta.main ?? process.argv[1] === import.meta.filename) {
  install();
  process.exit(check().every(Boolean) ? 0 : 1);
}
