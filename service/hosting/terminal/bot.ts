/*
 * Holds the terminal commands that deal with the bot rather than its files: running it, its
 * settings and storage, calls in its name, and templates. Each entry of `botCommands` takes a
 * `TypedLine` and returns text, or a promise of it. Those marked `raw` work from `rest`, the text
 * as typed, because splitting it into words would spoil code, JSON and quoted values. Changes to
 * the environment and the entry file go through `settle`.
 */
import { fsize, plural } from '#common/format';
import { refuse } from '../../base/refusal';
import { limitsOf, MB } from '../limits';
import { settle } from '../owner';
import { filesOf, TEMPLATES } from '../templates';
import { type Command, one, type TypedLine, wordsOf } from './line';

/** Commands about the bot itself. */

/** How many ms a script can take to answer. */
const PATIENCE = 20_000;

/**
 * One command with three forms: nothing typed lists the names, `NAME=value` saves, and `rm NAME`
 * removes. Values are never printed.
 */
function variables({ hosted, args, rest }: TypedLine): string {
  if (!rest) return Object.keys(hosted.env).sort().join('\n') || 'Переменных нет. Добавить: env ИМЯ=значение';
  // The name is limited to Latin letters, digits and underscores. The value runs to the end and
  // may hold blanks, line breaks and more equals signs.
  const [, name, value] = /^(\w+)=([\s\S]*)$/.exec(rest) ?? [];
  const removed = args[0] === 'rm' ? args[1] : undefined;
  if (!name && !removed) refuse(400, 'Добавить: env ИМЯ=значение. Удалить: env rm ИМЯ');
  // Saving and removing share this call: a string sets the variable and null takes it away. One
  // pair of matching quotes around the value is dropped.
  settle(hosted, { env: { [name ?? removed]: name ? value.replace(/^(["'])([\s\S]*)\1$/, '$2') : null } });
  return `${name ?? removed} ${name ? 'сохранена' : 'удалена'}. Перезапустите бота: restart`;
}

function stored({ hosted, args }: TypedLine): string {
  const { storage } = hosted;
  // `slice(1)` skips the word `get`, so a missing key is refused with a hint. A stored empty
  // string is still returned, because only a missing value leads to the 404.
  if (args[0] === 'get') return storage[one(args.slice(1), 'ключ')] ?? refuse(404, `Ключа ${args[1]} нет`);
  if (args[0] && args[0] !== 'ls') refuse(400, 'kv ls — все ключи, kv get КЛЮЧ — значение');
  return (
    Object.entries(storage)
      .map(([key, value]) => `${key} = ${value.slice(0, 200)}`)
      .join('\n') || 'Хранилище пусто'
  );
}

/** Parses parameters, as JSON or as `name=value`. */
function paramsFrom(rest: string): Record<string, unknown> {
  const text = rest.replace(/^\S+\s*/, '');
  // Each word is divided at its first equals sign, so `url=a?b=c` keeps `a?b=c` as the value.
  // Numbers stay strings in this form; JSON is the way to send other types.
  if (!text.startsWith('{')) return Object.fromEntries(wordsOf(text).map((word) => word.split(/=([\s\S]*)/).slice(0, 2)));
  try {
    return JSON.parse(text);
  } catch {
    return refuse(400, 'Параметры — это JSON: api sendMessage {"chat_id": 1, "text": "Привет"}');
  }
}

/**
 * Keyed by the values of `hosted.status`; a new status needs a word here, or the terminal prints
 * `undefined`.
 */
const STATUS = { running: 'работает', starting: 'запускается', stopped: 'остановлен', error: 'ошибка' };

/**
 * The limits are read anew for each call and are in megabytes, so they are multiplied by `MB` to
 * match the byte counts they stand beside.
 */
function status({ service, hosted }: TypedLine): string {
  const { process, row, updates, requests } = hosted;
  const { mem_mb, quota_mb } = limitsOf(service);
  const lines = [`Бот ${STATUS[hosted.status]}${row.error ? `: ${row.error}` : ''}`, `Главный файл: ${row.entry}`];
  if (process) {
    lines.push(`Работает ${plural(Math.round((Date.now() - process.began) / 60_000), 'минуту', 'минуты', 'минут')}`);
    lines.push(`Память: ${fsize(process.memory)} из ${fsize(mem_mb * MB)}`, `Обновлений: ${updates}, запросов к сайту: ${requests}`);
  }
  lines.push(`Место: ${fsize(hosted.project.usage())} из ${fsize(quota_mb * MB)}`);
  return lines.join('\n');
}

/**
 * Doesn't wait for the bot to come up; the reply points to the logs for the outcome.
 */
function startBot({ hosted }: TypedLine): string {
  hosted.start();
  return 'Запускаем. Что говорит бот: logs';
}

export const botCommands: Record<string, Command> = {
  start: { usage: 'start', about: 'запустить бота', run: startBot },
  stop: {
    usage: 'stop',
    about: 'остановить бота',
    run: ({ hosted }) => {
      hosted.stop();
      return 'Бот остановлен';
    },
  },
  restart: { usage: 'restart', about: 'запустить заново', run: startBot },
  status: { usage: 'status', about: 'как дела у бота', run: status },
  logs: {
    usage: 'logs [20]',
    about: 'последние строки журнала',
    // A negative slice takes the newest lines from the end. `logs 0` also shows 20, since 0 falls
    // through to the default.
    run: ({ hosted, args }) =>
      hosted.logs
        .slice(-(Number(args[0]) || 20))
        .map(({ text }) => text)
        .join('\n') || 'Журнал пуст',
  },
  env: { usage: 'env [ИМЯ=значение]', about: 'переменные окружения', raw: true, run: variables },
  entry: {
    usage: 'entry [файл]',
    about: 'главный файл',
    // The typed path is resolved against the current folder, so inside `lib` the word `a.js` means
    // `lib/a.js`.
    run: ({ hosted, project, cwd, args }) => {
      if (args[0]) settle(hosted, { entry: project.path(args[0], cwd) });
      return hosted.row.entry;
    },
  },
  kv: { usage: 'kv ls · kv get ключ', about: 'хранилище бота', run: stored },
  api: {
    usage: 'api метод [параметры]',
    about: 'вызвать метод от имени бота',
    raw: true,
    run: async ({ hosted, args, rest }) => JSON.stringify(await hosted.call(one(args, 'метод'), paramsFrom(rest)), null, 2),
  },
  js: {
    usage: 'js код',
    about: 'выполнить код в работающем боте',
    raw: true,
    run: async ({ hosted, rest }) => {
      // Waits for `atWork` and uses the process it gives; with none, the user is told to start the
      // bot.
      const process = await hosted.atWork();
      return process ? String(await process.call('js', rest, PATIENCE)) : refuse(400, 'Бот не запущен. Запустить: start');
    },
  },
  template: {
    usage: 'template [имя]',
    about: 'проект из шаблона',
    // Without a name it only lists what there is. With one, the files are put into the project and
    // `main.js`, which each template has, becomes the entry.
    run: ({ hosted, project, args }) => {
      const all = Object.entries(TEMPLATES).map(([name, { desc }]) => `${name.padEnd(6)} ${desc}`);
      if (!args[0]) return all.join('\n');
      if (!Object.hasOwn(TEMPLATES, args[0])) refuse(404, `Такого шаблона нет. Есть:\n${all.join('\n')}`);
      project.takeIn(filesOf(args[0]));
      settle(hosted, { entry: 'main.js' });
      return `Готово: ${TEMPLATES[args[0]].files.join(', ')}`;
    },
  },
  url: { usage: 'url', about: 'адрес сайта бота', run: ({ hosted }) => hosted.siteUrl },
};
