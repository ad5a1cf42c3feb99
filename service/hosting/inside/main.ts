import type { BotUpdate } from '../../bots/updates';
import type { LogLine, Site, ToScript } from '../engine/talk';
import { atob, btoa } from './base64';
import { Bot } from './bot';
import { answered, parse, say, wordsOf } from './door';
import { inspect } from './inspect';
import { runFirst } from './modules';
import { speakRussian } from './russian';
import { attempt, clearTimer, setRepeating, setTimer, sleep, timeIsUp } from './timers';
import { watched } from './watched';
import { fetch } from './web';

/** Everything that a bot's script finds around it. It runs in the script's machine, before the script. */

const bot = new Bot();
const env: Record<string, string> = {};

/** The journal keeps no longer lines. */
const LONGEST = 4000;

const writer =
  (level: LogLine['level']) =>
  (...values: unknown[]) =>
    void say({
      t: 'log',
      level,
      text: values
        .map((value) => inspect(value))
        .join(' ')
        .slice(0, LONGEST),
    });

Object.assign(globalThis, {
  bot,
  sleep,
  fetch: (...given: Parameters<typeof fetch>) => watched(() => fetch(...given)),
  process: { env },
  console: { log: writer('info'), info: writer('info'), debug: writer('info'), warn: writer('warn'), error: writer('error') },
  setTimeout: setTimer,
  setInterval: setRepeating,
  clearTimeout: clearTimer,
  clearInterval: clearTimer,
  hear,
  btoa,
  atob,
  crypto: { randomUUID: () => say({ t: 'uuid' }) },
});
speakRussian();

async function deal(id: number, run: () => unknown, tell = wordsOf): Promise<void> {
  try {
    say({ t: 'answer', id, result: await run() });
  } catch (error) {
    say({ t: 'answer', id, error: tell(error) });
  }
}

/** Visitors of the site see that something broke, and whoever wrote the script, what. */
function serve(id: number, request: Site): Promise<void> {
  const tell = (error: unknown): string => {
    say({ t: 'log', level: 'error', text: `${request.method} api/${request.path}: ${wordsOf(error)}` });
    return 'Бот не справился с этим запросом';
  };
  return deal(id, () => bot.http.serve(request), tell);
}

/** What the terminal runs in the middle of the bot. */
async function evaluate(code: string): Promise<string> {
  // biome-ignore lint/security/noGlobalEval: the code is the owner's, as the script is
  const run = globalThis.eval;
  let value: unknown;
  try {
    // As an expression, it may wait for things.
    value = run(`(async () => (${code}\n))`)();
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    value = run(code);
  }
  return inspect(await value);
}

/** Updates that nobody listened to while the first file was running. */
const early = new Map<number, BotUpdate>();

/** Has the handlers of an update deal with it: the bot has heard it when they are through. */
const tell = (id: number, update: BotUpdate): Promise<void> =>
  attempt(async () => {
    let heard = true;
    try {
      heard = await bot.hear(update);
    } finally {
      if (!heard && say({ t: 'later', id })) early.set(id, update);
      else say({ t: 'done', id });
    }
  });

function tellAgain(id: number): void {
  const update = early.get(id);
  early.delete(id);
  if (update) void tell(id, update);
}

function hear(text: string): void {
  const message = parse(text) as ToScript;
  bot.storage.look(message.past);
  if (message.t === 'answer') answered(message);
  else if (message.t === 'timer') timeIsUp(message.id);
  else if (message.t === 'again') tellAgain(message.id);
  else if (message.t === 'start') begin(message);
  else if (message.kind === 'update') void tell(message.id, message.data as BotUpdate);
  else if (message.kind === 'http') void serve(message.id, message.data as Site);
  else void deal(message.id, () => evaluate(String(message.data)));
}

function begin({ entry, env: given, siteUrl, storage }: Extract<ToScript, { t: 'start' }>): void {
  Object.assign(env, given);
  bot.siteUrl = siteUrl;
  bot.storage.fill(storage);
  runFirst(entry).then(
    () => say({ t: 'loaded' }),
    (error) => say({ t: 'broken', error: wordsOf(error) }),
  );
  bot.ready();
}
