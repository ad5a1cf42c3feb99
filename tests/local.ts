import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, type BrowserContextOptions, test as base, expect, type Locator, type Page } from '@playwright/test';
import { Line } from './line';

/** A service for one test. Its first data are made anew, or copied from another one. */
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

  /** For requests of the test itself: looking up `localhost` can take seconds on some machines. */
  get host(): string {
    return `127.0.0.1:${this.port}`;
  }

  /** Waits until the service has printed something, and returns the pattern's group: an address, a password or a mailed code. */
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

  /** Signs somebody in and returns the token. */
  async tokenOf(login: string): Promise<string> {
    const body = JSON.stringify({ username: login, password: await this.passwordOf(login), device: 'Веб · Chrome, Linux' });
    const headers = { 'Content-Type': 'application/json' };
    const answer = await fetch(`http://${this.host}/api/auth/login`, { method: 'POST', headers, body });
    return (await answer.json()).token;
  }

  /** Starts, or starts again at the same address with the same data, and with such settings. `within` is a command that runs it, such as `ip netns exec name`: in a network of its own. */
  async start(settings: Record<string, string> = {}, within: readonly string[] = []): Promise<void> {
    // Passwords are printed only when the first data are made.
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

  /** Ends the service, by default as suddenly as a power cut. */
  async stop(signal: NodeJS.Signals = 'SIGKILL'): Promise<void> {
    if (!this.process || this.process.exitCode !== null || this.process.signalCode) return;
    this.process.kill(signal);
    await once(this.process, 'exit');
  }

  /** Kills the processes of bots, as the system does when it runs out of memory. */
  killBots(): void {
    const { stdout } = spawnSync('pgrep', ['-f', 'liftoff-only', '-P', String(this.process?.pid)]);
    for (const pid of String(stdout).trim().split('\n').filter(Boolean)) process.kill(Number(pid), 'SIGKILL');
  }

  /** Whether these bytes are anywhere in the data folder. */
  holds(words: string | Buffer): boolean {
    const files = readdirSync(this.folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
    return files.some(({ parentPath, name }) => readFileSync(join(parentPath, name)).includes(words));
  }

  async remove(): Promise<void> {
    await this.stop();
    rmSync(this.folder, { recursive: true });
  }
}

export interface Fixtures {
  service: LocalService;
  /** Opens the application in a new browser profile. With a token, somebody is signed in there already. */
  visit: (options?: BrowserContextOptions & { url?: string; token?: string }) => Promise<Page>;
  /** Signs one of the first people in, in a new browser profile. */
  signIn: (login: string, options?: BrowserContextOptions & { url?: string }) => Promise<Page>;
  /** A breakable connection to the service: pass its `url` to `signIn`. */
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
    // Open pages would slow down the next tests.
    await Promise.all(profiles.map((profile) => profile.close()));
  },
  signIn: async ({ visit, service }, use) => {
    await use(async (login, { url = service.url, ...options } = {}) => {
      // The feed opens first, unless the address names a chat.
      const page = await visit({ ...options, url: url.includes('#') ? url : `${url}#tab=chats`, token: await service.tokenOf(login) });
      if (!url.includes('#')) await showChats(page);
      return page;
    });
  },
});

/** Answers a dialog that has opened by itself. It ignores clicks for a moment. */
export const answerUnasked = (page: Page, name: string, button: string): Promise<void> =>
  expect(async () => {
    const dialog = page.getByRole('dialog', { name });
    await dialog.getByRole('button', { name: button }).click({ timeout: 2000 });
    await expect(dialog).toBeHidden({ timeout: 1000 });
  }).toPass();

/** Waits until what is in front takes keys: a question doesn't the moment it comes. */
export const awake = (page: Page): Promise<void> => expect(page.locator('[data-rests]')).toHaveCount(0);

/** Answers the question that all new users get. */
export const earnNothing = (page: Page): Promise<void> => answerUnasked(page, 'Хотите зарабатывать?', 'Нет, спасибо');

/** Opens the settings, and one page after another by these names. */
export async function openSettings(page: Page, ...rows: string[]): Promise<void> {
  await page.getByRole('navigation').getByRole('button', { name: 'Настройки' }).click();
  for (const row of rows) await page.getByRole('button', { name: row }).last().click();
}

export async function signOut(page: Page): Promise<void> {
  await openSettings(page, 'Выйти');
  await page.getByRole('dialog').getByRole('button', { name: 'Выйти' }).click();
}

/** The open conversation of a chat. */
export const talk = (page: Page, title: string): Locator => page.getByRole('region', { name: title, exact: true });

/** Goes from the feed to the chats. `title` is a chat that must be in the list, as after changing the account. */
export const showChats = (page: Page, title = ''): Promise<void> =>
  expect(async () => {
    await page.getByRole('button', { name: /^Чаты/ }).click({ timeout: 2000 });
    await expect(page.locator('.chat-item', { hasText: title }).first()).toBeVisible({ timeout: 2000 });
  }).toPass();

/** Hides the page, as by changing tabs, or shows it again. */
export const turnAway = (page: Page, hidden: boolean): Promise<void> =>
  page.evaluate((hidden) => {
    Object.defineProperty(document, 'hidden', { configurable: true, get: () => hidden });
    document.dispatchEvent(new Event('visibilitychange'));
  }, hidden);

/** Opens a chat from the list. The feed may still be visible and have buttons with the same name. */
export async function openTalk(page: Page, title: string): Promise<Locator> {
  await page.locator('#tab-chats').getByRole('button', { name: title }).first().click();
  return talk(page, title);
}

export async function write(chat: Locator, text: string): Promise<void> {
  await chat.getByRole('textbox').fill(text);
  await chat.getByRole('button', { name: 'Отправить' }).click();
}

/** Chooses an action from a message's menu. */
export async function choose(chat: Locator, message: string, action: string): Promise<void> {
  await chat.getByText(message).first().click({ button: 'right' });
  await chat
    .page()
    .getByRole('dialog', { name: 'Действия с сообщением' })
    .last()
    .getByRole('button', { name: action, exact: true })
    .click();
}

/** Moves the focus by Tab to an element, and presses a key there. */
export async function press(page: Page, name: string, key = 'Enter'): Promise<void> {
  await expect(page.getByText(name).last()).toBeAttached();
  for (let steps = 0; steps < 80; steps++) {
    await page.keyboard.press('Tab');
    const here = await page.evaluate(() => {
      const at = document.activeElement;
      // Scrolling lists take the focus, too.
      if (!at?.matches('button, input')) return [];
      // Long words contain soft hyphens.
      const words = (at.textContent || at.closest('label')?.textContent || '').replaceAll('\u00AD', '');
      return [at.ariaLabel, ...words.split('\n')].map((line) => line?.trim());
    });
    if (here.some((words) => words?.startsWith(name))) return page.keyboard.press(key);
  }
  throw new Error(`The Tab key doesn't lead to "${name}"`);
}

export { expect };
