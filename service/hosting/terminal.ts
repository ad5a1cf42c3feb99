/*
 * Interprets one typed line as a command on a bot's project and returns what the terminal should
 * print. `runLine` settles the current folder, splits off the command name, finds it in `COMMANDS`
 * and runs it with a `Line` holding the bot, its project and the arguments. No session is kept
 * here: the caller passes the folder in with each line and gets the resulting one back. Commands
 * report trouble through `refuse`, which `runLine` turns into an error answer.
 */
import { fsize, plural } from '../../www/app/core/format';
import type { TermAnswer } from '../../www/app/views/studio/types';
import { Refusal, refuse } from '../base/refusal';
import type { Service } from '../base/service';
import type { Entry } from './disk';
import type { Hosted } from './hosted';
import { limitsOf, MB } from './limits';
import { moveFile, settle } from './owner';
import { dirOf } from './paths';
import type { Project } from './project';
import { filesOf, TEMPLATES } from './templates';

/** The commands of the studio's terminal. They work on the project of one bot, and know nothing of the machine. */

interface Line {
  service: Service;
  hosted: Hosted;
  /**
   * The same object as `hosted.project`, put here because most file commands need nothing else of
   * the bot.
   */
  project: Project;
  /** The folder in which the line is run. */
  cwd: string;
  /** Its words, and all that follows the first one. */
  args: string[];
  /**
   * Text as typed, with quotes and spacing intact. Commands for which these matter, such as `js`
   * and `echo`, read this instead of `args`.
   */
  rest: string;
}

/**
 * `usage` and `about` are what `help` prints. A string from `run` is output; an object is merged
 * into the answer, which is how `cd` changes the folder and `clear` empties the screen.
 */
interface Command {
  usage: string;
  about: string;
  run: (line: Line) => string | TermAnswer | Promise<string>;
}

/** How long a script may take to answer. */
const PATIENCE = 20_000;
/**
 * In characters. `runLine` cuts longer output here and adds an ellipsis.
 */
const LONGEST_OUT = 200_000;

/** The words of a line. What stands in quotes is one. */
const wordsOf = (line: string): string[] =>
  [...line.matchAll(/"((?:[^"\\]|\\.)*)"|'([^']*)'|\S+/g)].map(
    ([found, double, single]) => double?.replace(/\\(.)/g, '$1') ?? single ?? found,
  );

/**
 * Without a slash `lastIndexOf` gives -1, so the slice starts at 0 and the whole path is the name.
 */
const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);
/**
 * Only a missing word is refused. An empty pair of quotes gives an empty string, which passes.
 */
const one = (args: string[], what = 'имя файла'): string => args[0] ?? refuse(400, `Напишите ${what}`);
/**
 * Splits flags from names wherever they stand: `-r old` gives flags `-r` and the name `old`. Flags
 * stay one joined string, so commands test for a letter with `includes`.
 */
const optionsOf = (args: string[]): { flags: string; names: string[] } => ({
  flags: args.filter((arg) => /^-[a-z]+$/i.test(arg)).join(''),
  names: args.filter((arg) => !/^-[a-z]+$/i.test(arg)),
});

/** A folder of the project that somebody has typed; without a name, the present one. */
function folderFrom({ project, cwd }: Line, typed = '.'): string {
  // A missing path and a path that is a file get different refusals, so the order of the two
  // checks matters.
  const path = project.path(typed, cwd);
  if (!project.has(path)) refuse(404, `Папки ${typed} нет`);
  return project.isFolder(path) ? path : refuse(400, `${typed} — это файл`);
}

const shown = ({ path, dir }: Entry): string => nameOf(path) + (dir ? '/' : '');

/**
 * Lists one level of a folder; with `-l`, sizes are padded to nine characters so that the names
 * line up.
 */
function list(line: Line): string {
  const { flags, names } = optionsOf(line.args);
  const folder = folderFrom(line, names[0]);
  // `entries` also reaches into subfolders, so only those whose direct parent is this folder are
  // kept.
  const inside = line.project.entries(folder).filter(({ path }) => dirOf(path) === folder);
  if (!flags.includes('l')) return inside.map(shown).join('\n') || 'Здесь пусто';
  return inside.map((entry) => `${(entry.dir ? '—' : fsize(entry.size)).padStart(9)}  ${shown(entry)}`).join('\n');
}

function tree(line: Line): string {
  const folder = folderFrom(line, line.args[0]);
  // The root is an empty string, and splitting that would still give one part, hence the explicit
  // 0.
  const start = folder ? folder.split('/').length : 0;
  const entries = line.project.entries(folder);
  const files = entries.filter(({ dir }) => !dir).length;
  // Indents by depth below the chosen folder. For `lib`, start is 1, and `lib/a/b.js` has three
  // parts, so it gets 3 - 1 - 1 = 1 step of two spaces.
  const rows = entries.map((entry) => '  '.repeat(entry.path.split('/').length - start - 1) + shown(entry));
  return [...rows, plural(files, 'файл', 'файла', 'файлов')].join('\n');
}

/**
 * Shared by `head` and `tail`: finds the file and how many lines are wanted.
 */
const linesOf = ({ project, cwd, args }: Line): { lines: string[]; count: number } => {
  // Accepts `-5`, `-n5` and `-n 5`. In the last form no digits are left in the option itself, so
  // the next word is the number.
  const at = args.findIndex((arg) => /^-n?\d*$/.test(arg));
  const count = at < 0 ? 10 : Number(args[at].replace(/\D/g, '') || args[at + 1]);
  // Drops the option, and the number after a lone `-n`, so that in `-n 5 a.txt` the file is not
  // taken to be `5`.
  const names = args.filter((_, place) => at < 0 || (place !== at && !(args[at] === '-n' && place === at + 1)));
  const text = project.text(one(names), cwd);
  // The final line break is removed first, or the last line would count as an empty one. A count
  // of 0 or no number becomes 10; `tail` relies on that, as `slice(-0)` would return everything.
  return { lines: text.replace(/\n$/, '').split('\n'), count: count || 10 };
};

/** "echo words > file" writes them, ">>" adds them to what is there. */
function echo({ project, cwd, rest }: Line): string {
  // For `hi there >> a.txt` this gives `hi there`, `>>` and `a.txt`. If nothing matches, the names
  // are undefined and the whole of `rest` is just printed.
  const [, text, more, path] = /^([\s\S]*?)\s*(>>?)\s*(\S+|"[^"]+")\s*$/.exec(rest) ?? [];
  // Takes off one pair of matching quotes around the entire text.
  const words = (text ?? rest).trim().replace(/^(["'])([\s\S]*)\1$/, '$2');
  if (!path) return words;
  const name = path.replaceAll('"', '');
  // Appending is done by reading the old text and writing it back with the new line. For a file
  // that doesn't exist yet, `>>` starts from nothing, like `>`.
  const before = more === '>>' && project.has(project.path(name, cwd)) ? project.text(name, cwd) : '';
  project.write(name, `${before}${words}\n`, cwd);
  return '';
}

/** The text files under a path. */
function* textsUnder({ project, cwd }: Line, typed = '.'): Generator<[path: string, text: string]> {
  const path = project.path(typed, cwd);
  // A folder gives the files at any depth under it; anything else is taken as a single file.
  const files = project.isFolder(path) ? project.entries(path).filter(({ dir }) => !dir) : [{ path: project.file(path) }];
  for (const file of files) {
    const { text } = project.read(file.path);
    // Files for which `read` gives no text are passed over. An empty file still counts as text.
    if (text !== undefined) yield [file.path, text];
  }
}

/**
 * Prints matches as path, line number and text. The word is sought literally, not as a pattern.
 */
function grep(line: Line): string {
  const { flags, names } = optionsOf(line.args);
  const word = one(names, 'что искать');
  // With `-i` both the row and the word are lowered before they are compared.
  const look = (text: string) => (flags.includes('i') ? text.toLowerCase() : text);
  const found: string[] = [];
  for (const [path, text] of textsUnder(line, names[1]))
    text.split('\n').forEach((row, at) => {
      // Numbers start at 1, and long rows are cut to 300 characters.
      if (look(row).includes(look(word))) found.push(`${path}:${at + 1}: ${row.trim().slice(0, 300)}`);
    });
  return found.join('\n') || 'Ничего не найдено';
}

function count(line: Line): string {
  const text = line.project.text(one(line.args), line.cwd);
  // A closing line break ends the last line and doesn't begin another: `a\nb\n` splits into three
  // parts but has two lines.
  const lines = text.split('\n').length - (text.endsWith('\n') ? 1 : 0);
  // Leading or trailing blanks leave empty pieces after the split, and these must not count as
  // words.
  return `строк ${lines}, слов ${text.split(/\s+/).filter(Boolean).length}, символов ${text.length}`;
}

function variables({ hosted, args, rest }: Line): string {
  // Lists names only, so the values, which may be passwords, don't appear on the screen.
  if (!rest) return Object.keys(hosted.env).sort().join('\n') || 'Переменных нет. Добавить: env ИМЯ=значение';
  const [, name, value] = /^(\w+)=([\s\S]*)$/.exec(rest) ?? [];
  // `env rm NAME` has no equals sign, so the pattern above fails and the name comes from the
  // second word.
  const removed = args[0] === 'rm' ? args[1] : undefined;
  if (!name && !removed) refuse(400, 'Добавить: env ИМЯ=значение. Удалить: env rm ИМЯ');
  // `TOKEN="a b"` is saved as `a b` without its quotes, while null stands for removal. A running
  // bot isn't restarted here, which is why the answer asks for it.
  settle(hosted, { env: { [name ?? removed]: name ? value.replace(/^(["'])([\s\S]*)\1$/, '$2') : null } });
  return `${name ?? removed} ${name ? 'сохранена' : 'удалена'}. Перезапустите бота: restart`;
}

/**
 * Reads the bot's storage without changing it. Plain `kv` means `kv ls`; there values are cut to
 * 200 characters, while `kv get` shows one in full.
 */
function stored({ hosted, args }: Line): string {
  const { storage } = hosted;
  if (args[0] === 'get') return storage[one(args.slice(1), 'ключ')] ?? refuse(404, `Ключа ${args[1]} нет`);
  if (args[0] && args[0] !== 'ls') refuse(400, 'kv ls — все ключи, kv get КЛЮЧ — значение');
  return (
    Object.entries(storage)
      .map(([key, value]) => `${key} = ${value.slice(0, 200)}`)
      .join('\n') || 'Хранилище пусто'
  );
}

/** Parameters as JSON, or as `name=value`. */
function paramsFrom(rest: string): Record<string, unknown> {
  // Drops the method name, which is the first word of `rest`.
  const text = rest.replace(/^\S+\s*/, '');
  // `chat_id=1 "text=Hi there"` becomes two string values, with `chat_id` as `1` in text form.
  // Only the first equals sign divides, so `a=b=c` gives `b=c` for `a`.
  if (!text.startsWith('{')) return Object.fromEntries(wordsOf(text).map((word) => word.split(/=([\s\S]*)/).slice(0, 2)));
  try {
    return JSON.parse(text);
  } catch {
    // A parse error is replaced by a sample of the right form, which helps more than the parser's
    // own message.
    return refuse(400, 'Параметры — это JSON: api sendMessage {"chat_id": 1, "text": "Привет"}');
  }
}

const STATUS = { running: 'работает', starting: 'запускается', stopped: 'остановлен', error: 'ошибка' };

/**
 * Adds uptime, memory and counters only when a process exists; the disk line is given for a
 * stopped bot as well.
 */
function status({ service, hosted }: Line): string {
  const { process, row, updates, requests } = hosted;
  const { mem_mb, quota_mb } = limitsOf(service);
  const lines = [`Бот ${STATUS[hosted.status]}${row.error ? `: ${row.error}` : ''}`, `Главный файл: ${row.entry}`];
  if (process) {
    // Milliseconds are rounded to whole minutes, so 90,000 ms is shown as 2.
    lines.push(`Работает ${plural(Math.round((Date.now() - process.began) / 60_000), 'минуту', 'минуты', 'минут')}`);
    lines.push(`Память: ${fsize(process.memory)} из ${fsize(mem_mb * MB)}`, `Обновлений: ${updates}, запросов к сайту: ${requests}`);
  }
  lines.push(`Место: ${fsize(hosted.project.usage())} из ${fsize(quota_mb * MB)}`);
  return lines.join('\n');
}

/**
 * Keyed by the word the user types, and `help` prints them in this order. Handlers declared
 * further down can be named here because function declarations are hoisted.
 */
const COMMANDS: Record<string, Command> = {
  help: { usage: 'help', about: 'все команды', run: () => help() },
  ls: { usage: 'ls [-l] [папка]', about: 'что лежит в папке', run: list },
  tree: { usage: 'tree [папка]', about: 'все файлы деревом', run: tree },
  cd: { usage: 'cd [папка]', about: 'перейти в папку', run: (line) => ({ cwd: folderFrom(line, line.args[0] ?? '/') }) },
  pwd: { usage: 'pwd', about: 'где вы сейчас', run: ({ cwd }) => `/${cwd}` },
  cat: { usage: 'cat файл', about: 'показать файл', run: ({ project, cwd, args }) => project.text(one(args), cwd) },
  head: { usage: 'head [-n 10] файл', about: 'начало файла', run: (line) => linesOf(line).lines.slice(0, linesOf(line).count).join('\n') },
  tail: { usage: 'tail [-n 10] файл', about: 'конец файла', run: (line) => linesOf(line).lines.slice(-linesOf(line).count).join('\n') },
  touch: {
    usage: 'touch файл',
    about: 'создать пустой файл',
    // An existing path is left alone, so `touch` doesn't wipe a file that has content.
    run: ({ project, cwd, args }) => {
      if (!project.has(project.path(one(args), cwd))) project.write(args[0], '', cwd);
      return '';
    },
  },
  mkdir: {
    usage: 'mkdir папка',
    about: 'создать папку',
    // Options are dropped first, so `mkdir -p lib` makes `lib` and not a folder called `-p`.
    run: ({ project, cwd, args }) => {
      project.makeFolder(one(optionsOf(args).names, 'имя папки'), cwd);
      return '';
    },
  },
  rm: {
    usage: 'rm [-r] файл',
    about: 'удалить файл, с -r и папку',
    run: ({ project, cwd, args }) => {
      const { flags, names } = optionsOf(args);
      // Called only for its refusal when no name was given; otherwise both loops would do nothing
      // and the command would seem to succeed.
      one(names);
      // All names are checked before the first removal, so a folder without `-r` stops the command
      // while nothing has been deleted.
      for (const name of names) {
        if (project.isFolder(project.path(name, cwd)) && !flags.includes('r'))
          refuse(400, `${name} — это папка. Удалить её: rm -r ${name}`);
      }
      for (const name of names) project.remove(name, cwd);
      return '';
    },
  },
  mv: {
    usage: 'mv откуда куда',
    about: 'переместить или переименовать',
    // The target is checked while the arguments are being worked out, so a missing one refuses
    // before anything moves.
    run: ({ hosted, cwd, args }) => {
      moveFile(hosted, one(args), args[1] ?? refuse(400, 'Напишите, куда'), cwd);
      return '';
    },
  },
  cp: {
    usage: 'cp откуда куда',
    about: 'скопировать',
    run: ({ project, cwd, args }) => {
      const { names } = optionsOf(args);
      project.copy(one(names), names[1] ?? refuse(400, 'Напишите, куда'), cwd);
      return '';
    },
  },
  echo: { usage: 'echo текст [> файл]', about: 'напечатать или записать в файл', run: echo },
  grep: { usage: 'grep [-i] слово [папка]', about: 'найти слово в файлах', run: grep },
  find: {
    usage: 'find имя',
    about: 'найти файлы по имени',
    // Searches the current folder and what lies below it, ignoring case. Without a word the empty
    // string matches everything. Full paths are printed, since bare names wouldn't tell where a
    // file is.
    run: ({ project, cwd, args }) => {
      const part = (args[0] ?? '').toLowerCase();
      const found = project.entries(cwd).filter(({ path }) => nameOf(path).toLowerCase().includes(part));
      return found.map(({ path, dir }) => path + (dir ? '/' : '')).join('\n') || 'Ничего не найдено';
    },
  },
  wc: { usage: 'wc файл', about: 'сколько в файле строк и слов', run: count },
  du: {
    usage: 'du [папка]',
    about: 'сколько места занято',
    // Without a name it measures the current folder, whereas `cd` without one goes to the root.
    run: (line) => fsize(line.project.entries(folderFrom(line, line.args[0])).reduce((sum, { size }) => sum + size, 0)),
  },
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
    // A missing, zero or unreadable number means 20 lines.
    run: ({ hosted, args }) =>
      hosted.logs
        .slice(-(Number(args[0]) || 20))
        .map(({ text }) => text)
        .join('\n') || 'Журнал пуст',
  },
  env: { usage: 'env [ИМЯ=значение]', about: 'переменные окружения', run: variables },
  entry: {
    usage: 'entry [файл]',
    about: 'главный файл',
    // The answer is read after the change, so it shows the entry now in force. Without a name the
    // command only shows it.
    run: ({ hosted, project, cwd, args }) => {
      if (args[0]) settle(hosted, { entry: project.path(args[0], cwd) });
      return hosted.row.entry;
    },
  },
  kv: { usage: 'kv ls · kv get ключ', about: 'хранилище бота', run: stored },
  api: {
    usage: 'api метод [параметры]',
    about: 'вызвать метод от имени бота',
    // The first word is the method, and `paramsFrom` reads the rest. The result is printed as
    // indented JSON.
    run: async ({ hosted, args, rest }) => JSON.stringify(await hosted.call(one(args, 'метод'), paramsFrom(rest)), null, 2),
  },
  js: {
    usage: 'js код',
    about: 'выполнить код в работающем боте',
    // Needs a running process, as the code is evaluated inside it. The result is made a string
    // because `runLine` treats other values as answer objects.
    run: async ({ hosted, rest }) => {
      const { process } = hosted;
      return process ? String(await process.call('js', rest, PATIENCE)) : refuse(400, 'Бот не запущен. Запустить: start');
    },
  },
  template: {
    usage: 'template [имя]',
    about: 'проект из шаблона',
    run: ({ hosted, project, args }) => {
      const all = Object.entries(TEMPLATES).map(([name, { desc }]) => `${name.padEnd(6)} ${desc}`);
      if (!args[0]) return all.join('\n');
      // An own-property check, so that a word such as `constructor` isn't taken for a template.
      if (!Object.hasOwn(TEMPLATES, args[0])) refuse(404, `Такого шаблона нет. Есть:\n${all.join('\n')}`);
      // The files go in first, so `main.js` is there by the time it becomes the entry.
      project.takeIn(filesOf(args[0]));
      settle(hosted, { entry: 'main.js' });
      return `Готово: ${TEMPLATES[args[0]].files.join(', ')}`;
    },
  },
  url: { usage: 'url', about: 'адрес сайта бота', run: ({ hosted }) => hosted.siteUrl },
  clear: { usage: 'clear', about: 'очистить экран', run: () => ({ clear: true }) },
  history: { usage: 'history', about: 'что вы вводили', run: () => '' },
  whoami: { usage: 'whoami', about: 'что это за бот', run: ({ hosted }) => `@${hosted.bot.username} · ${hosted.bot.name}` },
  date: { usage: 'date', about: 'время в Москве', run: () => new Date().toLocaleString('ru', { timeZone: 'Europe/Moscow' }) },
  version: { usage: 'version', about: 'на чём работают боты', run: () => 'Vantiro Bot Terminal 1 · JavaScript (QuickJS)' },
};

/**
 * Serves both `start` and `restart`. It answers at once, so how the start went has to be looked up
 * in the logs.
 */
function startBot({ hosted }: Line): string {
  hosted.start();
  return 'Запускаем. Что говорит бот: logs';
}

/**
 * Pads usages to the longest one, so that the descriptions form a column.
 */
function help(): string {
  const commands = Object.values(COMMANDS);
  const width = Math.max(...commands.map(({ usage }) => usage.length));
  return commands.map(({ usage, about }) => `${usage.padEnd(width)}  ${about}`).join('\n');
}

/** Runs a line, and tells what it gives. What goes wrong is an answer, too. */
export async function runLine(service: Service, hosted: Hosted, text: string, from: unknown): Promise<TermAnswer> {
  const { project } = hosted;
  // Somebody may have taken the folder away meanwhile.
  const asked = project.path(from ?? '');
  // If the folder is gone, the line runs in the root, which is the empty string.
  const cwd = project.isFolder(asked) ? asked : '';
  // The name ends at the first blank, and the remainder may span several lines: `echo hi > a.txt`
  // gives `echo` and `hi > a.txt`.
  const [, name = '', rest = ''] = /^(\S*)\s*([\s\S]*)$/.exec(text.trim()) ?? [];
  try {
    // Without the own-property check, typing `toString` would find an inherited function instead
    // of a command.
    const command = Object.hasOwn(COMMANDS, name) ? COMMANDS[name] : refuse(404, `Нет команды ${name}. Все команды: help`);
    const given = await command.run({ service, hosted, project, cwd, args: wordsOf(rest), rest });
    // The spread comes last, so the folder from `cd` replaces the old one, while `clear` leaves it
    // as it was.
    if (typeof given !== 'string') return { cwd, ...given };
    return { out: given.length > LONGEST_OUT ? `${given.slice(0, LONGEST_OUT)}\n…` : given, cwd };
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    // A refusal is an ordinary reply to the user. Other errors are also logged with their stack,
    // but the user still sees the message.
    if (!(error instanceof Refusal)) service.log(`Terminal: ${error.stack}`);
    return { out: error.message, error: true, cwd };
  }
}
