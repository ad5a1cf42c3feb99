import type { BotUpdate } from '../../bots/updates';
import type { LogLine, Site, ToScript } from '../engine/talk';
import { atob, btoa } from './base64';
import { Bot } from './bot';
import { answered, parse, post, wordsOf } from './door';
import { inspect } from './inspect';
import { runFirst } from './modules';
import { speakRussian } from './russian';
import { attempt, clearTimer, setRepeating, setTimer, sleep, timeIsUp } from './timers';
import { watched } from './watched';
import { fetch } from './web';

/** Everything that a bot's script finds around it. This runs in the same engine, before the script. */

const bot = new Bot();
const env: Record<string, string> = {};

/** The longest line in the log. */
const LONGEST = 4000;

const writer =
  (level: LogLine['level']) =>
  (...values: unknown[]) =>
    void post({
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
  receive,
  btoa,
  atob,
  crypto: { randomUUID: () => post({ t: 'uuid' }) },
});
speakRussian();

async function deal(id: number, run: () => unknown, describe = wordsOf): Promise<void> {
  try {
    post({ t: 'answer', id, result: await run() });
  } catch (error) {
    post({ t: 'answer', id, error: describe(error) });
  }
}

/** Answers a request to the bot's site. Details of an error only go to the log. */
function serve(id: number, request: Site): Promise<void> {
  const refusal = (error: unknown): string => {
    post({ t: 'log', level: 'error', text: `${request.method} api/${request.path}: ${wordsOf(error)}` });
    return 'Бот не справился с этим запросом';
  };
  return deal(id, () => bot.http.serve(request), refusal);
}

/** Runs code from the terminal. */
async function evaluate(code: string): Promise<string> {
  // biome-ignore lint/security/noGlobalEval: the code is the owner's, as the script is
  const run = globalThis.eval;
  let value: unknown;
  try {
    // As an expression, the code can use `await`.
    value = run(`(async () => (${code}\n))`)();
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    value = run(code);
  }
  return inspect(await value);
}

/** Updates without a handler that came before the first file had finished. */
const early = new Map<number, BotUpdate>();

/** Runs the handlers of an update. It is finished when all of them are. */
const handle = (id: number, update: BotUpdate): Promise<void> =>
  attempt(async () => {
    let heard = true;
    try {
      heard = await bot.receive(update);
    } finally {
      if (!heard && post({ t: 'later', id })) early.set(id, update);
      else post({ t: 'done', id });
    }
  });

function tellAgain(id: number): void {
  const update = early.get(id);
  early.delete(id);
  if (update) void handle(id, update);
}

function receive(text: string): void {
  const message = parse(text) as ToScript;
  bot.storage.look(message.past);
  if (message.t === 'answer') answered(message);
  else if (message.t === 'timer') timeIsUp(message.id);
  else if (message.t === 'again') tellAgain(message.id);
  else if (message.t === 'start') begin(message);
  else if (message.kind === 'update') void handle(message.id, message.data as BotUpdate);
  else if (message.kind === 'http') void serve(message.id, message.data as Site);
  else void deal(message.id, () => evaluate(String(message.data)));
}

function begin({ entry, env: given, siteUrl, storage }: Extract<ToScript, { t: 'start' }>): void {
  Object.assign(env, given);
  bot.siteUrl = siteUrl;
  bot.storage.fill(storage);
  runFirst(entry).then(
    () => post({ t: 'loaded' }),
    (error) => post({ t: 'broken', error: wordsOf(error) }),
  );
  bot.ready();
}
