import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, type BrowserContextOptions, test as base, expect, type Locator, type Page } from '@playwright/test';
import { Line } from './line';

/** A service of its own for one test, with what a first start begins with. That is made anew, or copied from another one. */
export class LocalService extends EventEmitter {
  private folder = mkdtempSync(join(tmpdir(), 'vantiro-'));
  private process?: ChildProcess;
  private output = '';
  port = 0;

  constructor(private readonly first?: LocalService) {
    super();
    if (first) cpSync(first.folder, this.folder, { recursive: true });
  }

  /** The address of the application. */
  get url(): string {
    return `http://localhost:${this.port}/web/`;
  }

  /** For what this process itself asks: looking up `localhost` may involve a name server, and take seconds. */
  get host(): string {
    return `127.0.0.1:${this.port}`;
  }

  /** The first thing that the service printed, now or later, in the pattern's group: an address, a password, a mailed code. */
  async printed(pattern: RegExp): Promise<string> {
    for (;;) {
      const found = pattern.exec(this.output);
      if (found) return found[1];
      await once(this, 'output');
    }
  }

  passwordOf(login: string): Promise<string> {
    return this.printed(new RegExp(`Sign in as ${login} with the password (\\S+)`));
  }

  /** Signs somebody in without a form. */
  async tokenOf(login: string): Promise<string> {
    const body = JSON.stringify({ username: login, password: await this.passwordOf(login), device: 'Веб · Chrome, Linux' });
    const headers = { 'Content-Type': 'application/json' };
    const answer = await fetch(`http://${this.host}/api/auth/login`, { method: 'POST', headers, body });
    return (await answer.json()).token;
  }

  /** Starts, or starts again at the same address with the same data, and with such settings. `within` is a command that runs it, such as `ip netns exec name`: in a network of its own. */
  async start(settings: Record<string, string> = {}, within: readonly string[] = []): Promise<void> {
    // Only who makes the first data is told the passwords.
    this.output = this.first?.output.match(/^Sign in as .*\n/gm)?.join('') ?? '';
    const [program, ...rest] = [...within, process.execPath, 'dist/service/main.js'];
    this.process = spawn(program, rest, {
      env: { ...process.env, ...settings, PORT: String(this.port), DATA: this.folder },
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    this.process.stdout?.setEncoding('utf8').on('data', (text) => {
      this.output += text;
      this.emit('output');
    });
    this.port = Number(await this.printed(/http:\/\/[^\s]+:(\d+)/));
  }

  /** Ends it, unless told otherwise without a warning, as a power cut would. */
  async stop(signal: NodeJS.Signals = 'SIGKILL'): Promise<void> {
    if (!this.process || this.process.exitCode !== null || this.process.signalCode) return;
    this.process.kill(signal);
    await once(this.process, 'exit');
  }

  /** Has the scripts of bots end in the middle of whatever they do, as the system does when it needs their memory. */
  killBots(): void {
    const { stdout } = spawnSync('pgrep', ['-f', 'liftoff-only', '-P', String(this.process?.pid)]);
    for (const pid of String(stdout).trim().split('\n').filter(Boolean)) process.kill(Number(pid), 'SIGKILL');
  }

  /** Whether these bytes lie anywhere in what the service keeps: its database, uploaded files. */
  holds(words: string | Buffer): boolean {
    const files = readdirSync(this.folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
    return files.some(({ parentPath, name }) => readFileSync(join(parentPath, name)).includes(words));
  }

  async remove(): Promise<void> {
    await this.stop();
    rmSync(this.folder, { recursive: true });
  }
}

interface Fixtures {
  service: LocalService;
  /** Opens the application in a browser profile of its own, with a token as whoever has signed in there before. */
  visit: (options?: BrowserContextOptions & { url?: string; token?: string }) => Promise<Page>;
  /** Signs one of the prepared people in, in a browser profile of their own. */
  signIn: (login: string, options?: BrowserContextOptions & { url?: string }) => Promise<Page>;
  /** A breakable way to the service: pass its address to `signIn`. */
  line: Line;
}

export const test = base.extend<Fixtures, { firstData: LocalService }>({
  firstData: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner asks for the braces
    async ({}, use) => {
      const service = new LocalService();
      await service.start();
      await service.stop('SIGTERM');
      await use(service);
      await service.remove();
    },
    { scope: 'worker' },
  ],
  service: async ({ firstData }, use) => {
    const service = new LocalService(firstData);
    await service.start();
    await use(service);
    await service.remove();
  },
  line: async ({ service }, use) => {
    const line = new Line(service.port);
    await line.open();
    await use(line);
    await line.cut();
  },
  visit: async ({ browser, service }, use) => {
    const profiles: BrowserContext[] = [];
    await use(async ({ url = service.url, token, ...options } = {}) => {
      const profile = await browser.newContext(options);
      profiles.push(profile);
      const page = await profile.newPage();
      const kept = token && (await page.addInitScript((token) => localStorage.setItem('qx_token', JSON.stringify(token)), token));
      await page.goto(url);
      if (kept) await kept.dispose();
      return page;
    });
    // Left open, they would go on working beside the journeys that follow.
    await Promise.all(profiles.map((profile) => profile.close()));
  },
  signIn: async ({ visit, service }, use) => {
    await use(async (login, { url = service.url, ...options } = {}) => {
      // An address that names a chat leads there instead.
      const page = await visit({ ...options, url: url.includes('#') ? url : `${url}#tab=chats`, token: await service.tokenOf(login) });
      if (!url.includes('#')) await showChats(page);
      return page;
    });
  },
});

/** Answers a dialog that came unasked: it takes no press before the user has seen it. */
export const answerUnasked = (page: Page, name: string, button: string): Promise<void> =>
  expect(async () => {
    const dialog = page.getByRole('dialog', { name });
    await dialog.getByRole('button', { name: button }).click({ timeout: 2000 });
    await expect(dialog).toBeHidden({ timeout: 1000 });
  }).toPass();

/** Answers what every newcomer is asked. */
export const earnNothing = (page: Page): Promise<void> => answerUnasked(page, 'Хотите зарабатывать?', 'Нет, спасибо');

/** Goes to the settings, and on along the rows of these names. */
export async function openSettings(page: Page, ...rows: string[]): Promise<void> {
  await page.getByRole('navigation').getByRole('button', { name: 'Настройки' }).click();
  for (const row of rows) await page.getByRole('button', { name: row }).last().click();
}

export async function signOut(page: Page): Promise<void> {
  await openSettings(page, 'Выйти');
  await page.getByRole('dialog').getByRole('button', { name: 'Выйти' }).click();
}

/** The open conversation with a person, group or channel. */
export const talk = (page: Page, title: string): Locator => page.getByRole('region', { name: title, exact: true });

/** Goes from the feed, with which every start begins, to the list of chats. A page that only now reloads must show this one there. */
export const showChats = (page: Page, title = ''): Promise<void> =>
  expect(async () => {
    await page.getByRole('button', { name: /^Чаты/ }).click({ timeout: 2000 });
    await expect(page.locator('.chat-item', { hasText: title }).first()).toBeVisible({ timeout: 2000 });
  }).toPass();

/** The application is out of sight, or in it again. */
export const turnAway = (page: Page, hidden: boolean): Promise<void> =>
  page.evaluate((hidden) => {
    Object.defineProperty(document, 'hidden', { configurable: true, get: () => hidden });
    document.dispatchEvent(new Event('visibilitychange'));
  }, hidden);

/** Opens a chat from the list. The feed, which may just be going, names people as well. */
export async function openTalk(page: Page, title: string): Promise<Locator> {
  await page.locator('#tab-chats').getByRole('button', { name: title }).first().click();
  return talk(page, title);
}

export async function write(chat: Locator, text: string): Promise<void> {
  await chat.getByRole('textbox').fill(text);
  await chat.getByRole('button', { name: 'Отправить' }).click();
}

/** Does something with a message from its menu. */
export async function choose(chat: Locator, message: string, action: string): Promise<void> {
  await chat.getByText(message).first().click({ button: 'right' });
  await chat
    .page()
    .getByRole('dialog', { name: 'Действия с сообщением' })
    .last()
    .getByRole('button', { name: action, exact: true })
    .click();
}

/** Goes on with the Tab key to what has this name, and presses it. */
export async function press(page: Page, name: string, key = 'Enter'): Promise<void> {
  await expect(page.getByText(name).last()).toBeAttached();
  for (let steps = 0; steps < 80; steps++) {
    await page.keyboard.press('Tab');
    const here = await page.evaluate(() => {
      const at = document.activeElement;
      // A list that scrolls is a stop too.
      if (!at?.matches('button, input')) return [];
      // Long words say where they may be divided.
      const words = (at.textContent || at.closest('label')?.textContent || '').replaceAll('\u00AD', '');
      return [at.ariaLabel, ...words.split('\n')].map((line) => line?.trim());
    });
    if (here.some((words) => words?.startsWith(name))) return page.keyboard.press(key);
  }
  throw new Error(`The Tab key doesn't lead to "${name}"`);
}

export { expect };
