/*
 * Keeps what a script registers and picks from it the handlers that answer an update. The script
 * fills maps of commands, patterns and event handlers; `receive` splits an update into events,
 * gives each a `Context`, and runs what `handlersOf` chooses. Files and logs go through `post`,
 * which returns at once with a result or throws, while methods of the bot API go through `ask` and
 * give a promise.
 */
import type { BotUpdate } from '../../bots/updates';
import { Context, happeningsOf, type Options } from './context';
import { ask, post, wordsOf } from './door';
import { Storage } from './storage';
import { attempt, daily, setRepeating } from './timers';
import { Http } from './web';

type Handler = (ctx: Context) => unknown;

const EVENTS = ['ready', 'message', 'callback', 'join', 'leave', 'added', 'join_request', 'post', 'payment', 'web_app_data'];

/** The global `bot` of scripts. */
export class Bot {
  siteUrl = '';
  readonly storage = new Storage();
  readonly http = new Http();
  readonly fs = {
    write: (path: string, data: unknown): void => this.write(path, data, false),
    append: (path: string, data: unknown): void => this.write(path, data, true),
    read: (path: string): string => this.file(path),
    /** Reads a JSON file, or returns `otherwise` if it doesn't exist. */
    readJSON: (path: string, otherwise: unknown = null): unknown => {
      let text: string;
      try {
        text = this.file(path);
      } catch {
        return otherwise;
      }
      // Parsed outside the `try`, so a file with broken JSON throws instead of passing for a
      // missing one.
      return JSON.parse(text);
    },
  };

  private commands = new Map<string, Handler>();
  private patterns: { pattern: RegExp; run: Handler }[] = [];
  private handlers = new Map<string, Handler[]>();
  private isReady = false;

  private write(path: string, data: unknown, append: boolean): void {
    // Values other than strings are written as indented JSON. No line break is added when
    // appending.
    post({ t: 'write', path, text: typeof data === 'string' ? data : JSON.stringify(data, null, 2), append });
  }

  command(names: string | string[], run: Handler): void {
    // Stored without the slash and in lower case, as `answerTo` looks them up: "/Start" is kept as
    // "start". A repeated name replaces the earlier handler.
    for (const name of [names].flat()) this.commands.set(String(name).replace(/^\//, '').toLowerCase(), run);
  }

  hears(pattern: RegExp | string, run: Handler): void {
    // A string is escaped and found anywhere in the text, in any case: "1+1" means these three
    // characters, not a repeated 1.
    const found = typeof pattern === 'string' ? new RegExp(pattern.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), 'i') : pattern;
    this.patterns.push({ pattern: found, run });
  }

  on(event: string, run: Handler): void {
    if (!EVENTS.includes(event))
      post({ t: 'log', level: 'warn', text: wordsOf(new Error(`События ${event} нет. Есть ${EVENTS.join(', ')}`)) });
    // Makes a new list instead of pushing, so a `ready` handler added while `ready` goes through
    // the old list runs only once, by the line below.
    this.handlers.set(event, [...(this.handlers.get(event) ?? []), run]);
    // If the first file awaits something before it adds this handler, the event is over, so it runs at once.
    if (event === 'ready' && this.isReady) void attempt(() => run(undefined as never));
  }

  /** Runs the handlers of `ready`. */
  ready(): void {
    this.isReady = true;
    for (const run of this.handlers.get('ready') ?? []) void attempt(() => run(undefined as never));
  }

  /** Runs the handlers for an update and waits for them. False if there are none. */
  async receive(update: BotUpdate): Promise<boolean> {
    // All handlers are chosen before the first one runs. Handlers of one event share its `ctx`: if
    // three people join at once and there are two `join` handlers, six calls share three contexts.
    const deeds = happeningsOf(update).flatMap((happening) => {
      const ctx = new Context(happening, update);
      return this.handlersOf(ctx).map((run) => () => run(ctx));
    });
    await Promise.all(deeds.map(attempt));
    return deeds.length > 0;
  }

  /** The handlers for an event. For a message, only the first command or pattern that fits, or else those for all messages. */
  private handlersOf(ctx: Context): Handler[] {
    const found = ctx.event === 'message' ? this.answerTo(ctx) : undefined;
    return found ? [found] : (this.handlers.get(ctx.event) ?? []);
  }

  private answerTo(ctx: Context): Handler | undefined {
    // "/Start@shop_bot 42 red" gives the name "Start" and the rest "42 red", hence `args` of "42"
    // and "red". An unknown command goes on to the patterns, then to the `message` handlers.
    const [, name, rest = ''] = /^\/([\p{L}\p{N}_]+)(?:@\w+)?(?:\s+([\s\S]*))?$/u.exec(ctx.text) ?? [];
    const command = name && this.commands.get(name.toLowerCase());
    if (command) {
      ctx.payload = rest.trim();
      ctx.args = ctx.payload ? ctx.payload.split(/\s+/) : [];
      return command;
    }
    for (const { pattern, run } of this.patterns) {
      // Patterns are tried in the order they were added. With the `g` flag, `match` lists all the
      // matches but leaves out their groups.
      ctx.match = ctx.text.match(pattern);
      if (ctx.match) return run;
    }
    return undefined;
  }

  api = (method: string, params: object = {}): Promise<unknown> => ask('api', method, params);

  /**
   * `options` is spread first, so it can't override the chat or the text.
   */
  send = (chat_id: unknown, text: unknown, options?: Options) => this.api('sendMessage', { ...options, chat_id, text: String(text) });
  post = this.send;
  /**
   * Must stand above the fields that call it, since fields are set in order. `field` names the
   * parameter that carries the file: for `sendPhoto`, `path` is sent as `photo`.
   */
  private sending = (method: string, field: string) => (chat_id: unknown, path: string, caption?: string, options?: Options) =>
    this.api(method, { ...options, chat_id, [field]: path, caption });
  sendPhoto = this.sending('sendPhoto', 'photo');
  sendDocument = this.sending('sendDocument', 'document');
  sendAudio = this.sending('sendAudio', 'audio');
  sendVideo = this.sending('sendVideo', 'video');

  edit = (chat_id: unknown, message_id: number, text: unknown, options?: Options) =>
    this.api('editMessageText', { ...options, chat_id, message_id, text: String(text) });
  editButtons = (chat_id: unknown, message_id: number, options: Options) =>
    this.api('editMessageReplyMarkup', { ...options, chat_id, message_id });
  deleteMessage = (chat_id: unknown, message_id: number) => this.api('deleteMessage', { chat_id, message_id });
  kick = (chat_id: unknown, user_id: number) => this.api('kickChatMember', { chat_id, user_id });

  /** Adds a button beside the text field that opens a mini-app. */
  setMenu = (text: string, url: string) => this.api('setChatMenuButton', { menu_button: { text, web_app: { url } } });
  invoiceLink = (invoice: object) => this.api('createInvoiceLink', invoice);

  file = (path: string): string => String(post({ t: 'read', path }));
  /** Names a file of the project in methods that send files. */
  asset = (path: string): string => `asset:${path}`;

  /**
   * Waits at least a second between runs: 200 or a value that isn't a number becomes 1000, and
   * 5000 stays.
   */
  every = (ms: number, run: () => unknown): void => void setRepeating(run, Math.max(Number(ms) || 0, 1000));
  daily = daily;
}
