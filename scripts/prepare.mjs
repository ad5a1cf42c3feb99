// Runs before packages are installed, so it imports only Node.js modules.
import './node.mjs';
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

process.chdir(join(import.meta.dirname, '..'));

const readJson = (file) => (existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : null);

/** Runs a command and shows its output. True when it succeeds. */
export function run(command, args, env = {}) {
  // On Windows, npm is a script and needs a shell.
  const shell = command === 'npm' && process.platform === 'win32';
  const { status } = spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, ...env }, shell });
  return status === 0;
}

/** Installs missing or outdated packages of the lock file. */
export function install() {
  const wanted = readJson('package-lock.json').packages;
  const there = readJson('node_modules/.package-lock.json')?.packages;
  // Optional packages may be for other systems.
  const complete =
    there &&
    Object.entries(wanted).every(
      ([name, { version, optional }]) => !name || optional || (there[name]?.version === version && existsSync(name)),
    );
  if (complete) return;
  console.log('Installing packages …');
  if (!run('npm', [there ? 'install' : 'ci', '--no-audit', '--no-fund'])) process.exit(1);
}

const files = (path) =>
  statSync(path).isFile()
    ? [path]
    : readdirSync(path, { recursive: true, encoding: 'utf8' })
        .map((name) => join(path, name))
        .filter((name) => statSync(name).isFile() && !name.endsWith('.test.ts'));

const SHARED = [
  'package-lock.json',
  'vite.config.ts',
  'scripts/app-shell.ts',
  'scripts/late-styles.ts',
  'scripts/lean-start.ts',
  'scripts/pdf-files.ts',
  'scripts/programs.ts',
  'common',
];
const PARTS = {
  web: { title: 'the client', sources: ['www', ...SHARED], options: [] },
  service: {
    title: 'the service',
    sources: ['service', 'scripts/floors.mjs', 'www/web-app.ts', ...SHARED],
    options: ['--ssr', '../service/main.ts', '--outDir', '../dist/service'],
  },
};

/** Builds the parts whose sources have changed. False if a build fails. */
export function build() {
  return Object.entries(PARTS).every(([name, { title, sources, options }]) => {
    const hash = createHash('sha256');
    for (const file of sources.flatMap(files).sort()) hash.update(file).update(readFileSync(file));
    const state = hash.digest('hex');
    // A build empties its folder first, so a failed one leaves no stamp.
    const stamp = `dist/${name}/.stamp`;
    if (existsSync(stamp) && readFileSync(stamp, 'utf8') === state) return true;
    console.log(`Building ${title} …`);
    if (!run(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn', ...options])) return false;
    writeFileSync(stamp, state);
    return true;
  });
}
