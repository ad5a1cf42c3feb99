import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
/** Chromium without windows. It is faster, but shows no notifications. */
const LIGHT = 'chromium-headless-shell';

function find(...names) {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(existsSync);
}

/** The whole browser: from CHROMIUM or PATH. If undefined, Playwright uses its own. */
export const findChromium = () => find(...NAMES);

/** The browser for tests: the light one if it is installed. */
export const findLightChromium = () => find(LIGHT, ...NAMES);

/** Packages of several systems, with an emoji font, which servers often lack. */
const PACKAGES = [
  ['apt-get', 'update'],
  ['apt-get', 'install', '-y', '--no-install-recommends', 'chromium', 'fonts-noto-color-emoji'],
  ['dnf', 'install', '-y', 'chromium', 'google-noto-color-emoji-fonts'],
  ['apk', 'add', 'chromium', 'font-noto-emoji'],
];

/** The light browser is a package of its own on Debian. Elsewhere, tests use the whole one. */
const LIGHT_ONE = [['update'], ['install', '-y', '--no-install-recommends', LIGHT]];

/** Installs a browser if there is none: from system packages, or else Playwright's own. */
export async function needChromium() {
  const run = (command, args) => spawnSync(command, args, { stdio: 'inherit', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } });
  const root = process.getuid?.() === 0;
  const { chromium } = await import('playwright');
  if (!findChromium() && !existsSync(chromium.executablePath())) {
    console.log('Installing Chromium …');
    if (root) for (const [command, ...args] of PACKAGES) run(command, args);
    if (!findChromium()) run(process.execPath, ['node_modules/playwright/cli.js', 'install', ...(root ? ['--with-deps'] : []), 'chromium']);
  }
  const whole = findChromium();
  if (root && whole && whole !== process.env.CHROMIUM && findLightChromium() === whole) for (const args of LIGHT_ONE) run('apt-get', args);
}
