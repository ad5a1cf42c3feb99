/*
 * Builds two networks that have no route to each other and a hub between them, then checks that a
 * video call from one to the other plays at both ends. The service and a TURN relay run inside the
 * hub, and each browser is started inside its own network through a small shell script. The order
 * matters: the networks come first, then the relay and the service, then the browsers. The
 * `finally` block closes the processes before it deletes the networks they use.
 */
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from '@playwright/test';
import { findChromium } from '../scripts/chromium.mjs';
import { expect, LocalService, openTalk, showChats, test } from './local';

/** The network that both homes can reach, with the service and the relay. It is separate, so other programs aren't affected. */
const MIDDLE = '10.91.0.1';
const HUB = 'vantiro-hub';
const HOMES = ['vantiro-a', 'vantiro-b'];
/**
 * Put before a command, this runs it inside the hub's network; the relay and the service are both
 * started with it.
 */
const inHub = ['ip', 'netns', 'exec', HUB];
const ICE_SECRET = 'north';

const run = (command: string): boolean => {
  // The command is split at spaces and no shell is involved, so no argument may contain a space or
  // quotes. A program that isn't installed leaves the status null, which counts as failure too.
  const [program, ...rest] = command.split(' ');
  return spawnSync(program, rest, { stdio: 'ignore' }).status === 0;
};

function tearDown(): void {
  // Failures are ignored, since the networks may not exist. This lets `setUp` call it first to
  // clear what an interrupted run left behind.
  for (const place of [...HOMES, HUB]) run(`ip netns del ${place}`);
}

/** Makes two networks that can't reach each other. False if this machine doesn't allow it. */
function setUp(): boolean {
  tearDown();
  const steps = HOMES.flatMap((home, at) => {
    const [gate, inner] = [`10.91.${at + 1}.1`, `10.91.${at + 1}.2`];
    return [
      `ip netns add ${home}`,
      `ip -n ${HUB} link add ${home} type veth peer name eth0 netns ${home}`,
      `ip -n ${HUB} addr add ${gate}/24 dev ${home}`,
      `ip -n ${HUB} link set ${home} up`,
      `ip -n ${home} addr add ${inner}/24 dev eth0`,
      `ip -n ${home} link set eth0 up`,
      `ip -n ${home} link set lo up`,
      `ip -n ${home} route add ${MIDDLE} via ${gate}`,
    ];
  });
  // The hub has to exist before the homes are linked to it. `every` stops at the first command
  // that fails, which may leave a part of the networks for `tearDown` to remove.
  return [`ip netns add ${HUB}`, `ip -n ${HUB} link set lo up`, `ip -n ${HUB} addr add ${MIDDLE}/32 dev lo`, ...steps].every(run);
}

test('two people in networks that do not reach each other talk through a relay', async ({ firstData }) => {
  test.skip(process.getuid?.() !== 0 || !run('turnserver --version'), 'Needs root, iproute2 and coturn');
  test.slow();
  const folder = mkdtempSync(join(tmpdir(), 'vantiro-'));
  const service = new LocalService(firstData);
  const browsers: Browser[] = [];
  let relay: ChildProcess | undefined;
  try {
    // Skipping throws, so it has to happen inside the `try`: the `finally` block then removes
    // networks that were only half made.
    test.skip(!setUp(), 'This machine lets nobody make networks');
    const options = `-n --no-cli --no-tls --no-dtls --listening-ip=${MIDDLE} --relay-ip=${MIDDLE} --realm=vantiro --use-auth-secret`;
    const files = [`--static-auth-secret=${ICE_SECRET}`, `--pidfile=${folder}/pid`, '--log-file=stdout'];
    relay = spawn(inHub[0], [...inHub.slice(1), 'turnserver', ...options.split(' '), ...files], { stdio: 'ignore', cwd: folder });
    // The service and the relay must get the same secret, because coturn checks credentials that
    // are derived from it. The service listens on all addresses, since the browsers reach it
    // through `MIDDLE` and not through localhost.
    await service.start({ HOST: '0.0.0.0', ICE_URLS: `turn:${MIDDLE}`, ICE_SECRET }, inHub);
    const origin = `http://${MIDDLE}:${service.port}`;

    const signIn = async (home: string, login: string): Promise<Page> => {
      const { args = [] } = test.info().project.use.launchOptions ?? {};
      const program = join(folder, home);
      // Only the whole browser can be told to treat this address as secure, and calls need that.
      writeFileSync(program, `#!/bin/sh\nexec ip netns exec ${home} ${findChromium() ?? chromium.executablePath()} "$@"\n`, {
        mode: 0o755,
      });
      // Playwright starts the script in place of the browser, and "$@" passes its arguments on.
      // Thanks to `exec`, no shell stays between Playwright and the process that it has to end.
      const browser = await chromium.launch({
        executablePath: program,
        args: [...args, `--unsafely-treat-insecure-origin-as-secure=${origin}`],
      });
      // The browser is noted before anything else can fail, so that it gets closed in any case.
      browsers.push(browser);
      const page = await browser.newPage({ locale: 'ru-RU', serviceWorkers: 'block', reducedMotion: 'reduce' });
      // The service can only be reached from inside the network.
      await page.goto(`${origin}/docs`);
      // Local storage belongs to an origin, so a page of the service has to be open before the
      // token can be put there for the application.
      const account = { username: login, password: await service.passwordOf(login), device: 'Веб' };
      await page.evaluate(async (account) => {
        const headers = { 'Content-Type': 'application/json' };
        const answer = await fetch('/api/auth/login', { method: 'POST', headers, body: JSON.stringify(account) });
        localStorage.setItem('qx_token', JSON.stringify((await answer.json()).token));
      }, account);
      await page.goto(`${origin}/web/#tab=chats`);
      await showChats(page);
      return page;
    };
    const [hers, his] = [await signIn(HOMES[0], 'anya'), await signIn(HOMES[1], 'sonya')];
    await (await openTalk(his, 'Аня Ветрова')).getByRole('button', { name: 'Видеозвонок' }).click();
    await hers.getByRole('button', { name: 'Принять' }).click();
    for (const page of [hers, his]) {
      // The position is polled because the call first has to find its way through the relay, which
      // may take a while.
      const place = () => page.locator('.one-call > .call-film > video').evaluate((film: HTMLVideoElement) => film.currentTime);
      await expect.poll(place, { timeout: 60_000 }).toBeGreaterThan(1);
    }
  } finally {
    await Promise.all(browsers.map((browser) => browser.close()));
    // There is no relay yet if the networks couldn't be made.
    relay?.kill('SIGKILL');
    await service.remove();
    tearDown();
    rmSync(folder, { recursive: true });
  }
});
