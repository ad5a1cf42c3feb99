import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

/** The browser that the tests drive: the setting CHROMIUM, else one on PATH. Without either, Playwright looks for its own. */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const folders = (process.env.PATH ?? '').split(delimiter);
  return NAMES.flatMap((name) => folders.map((folder) => join(folder, name))).find(existsSync);
}

/** Each with a font for emoji, which a bare server lacks. */
const PACKAGES = [
  ['apt-get', 'update'],
  ['apt-get', 'install', '-y', '--no-install-recommends', 'chromium', 'fonts-noto-color-emoji'],
  ['dnf', 'install', '-y', 'chromium', 'google-noto-color-emoji-fonts'],
  ['apk', 'add', 'chromium', 'font-noto-emoji'],
];

/** Installs a browser when there is none: from the system's packages where we may, else Playwright's own. */
export async function needChromium() {
  const { chromium } = await import('playwright');
  if (findChromium() || existsSync(chromium.executablePath())) return;
  console.log('Installing Chromium …');
  const run = (command, args) => spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } });
  const root = process.getuid?.() === 0;
  if (root) for (const [command, ...args] of PACKAGES) run(command, args);
  if (!findChromium()) run(process.execPath, ['node_modules/playwright/cli.js', 'install', ...(root ? ['--with-deps'] : []), 'chromium']);
}
