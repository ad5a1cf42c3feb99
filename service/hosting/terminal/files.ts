/*
 * Holds the terminal commands for browsing, reading and changing a project's files. Typed names
 * are resolved against the current folder by the project, and `fileFrom` then gives the readers a
 * place on the disk. `cat`, `head`, `tail`, `grep` and `wc` take files in pieces from `textOf` or
 * `linesOf`, so they can stop early or keep only what they need. `LONGEST_OUT` is the shared
 * measure of when there is enough to show.
 */
import { fsize, plural } from '#common/format';
import { Refusal, refuse } from '../../base/refusal';
import type { ProjectEntry } from '../disk';
import { moveFile } from '../owner';
import { dirOf } from '../paths';
import { type Command, nameOf, one, optionsOf, type TypedLine, wordsIn } from './line';
import { LONGEST_OUT, linesOf, textOf } from './reading';

/** Commands about the project's files. */

/** A typed folder, or the current one. */
function folderFrom({ project, cwd }: TypedLine, typed = '.'): string {
  // Both refusals quote what the user typed, not the resolved path.
  const path = project.path(typed, cwd);
  if (!project.has(path)) refuse(404, `Папки ${typed} нет`);
  return project.isFolder(path) ? path : refuse(400, `${typed} — это файл`);
}

const shown = ({ path, dir }: ProjectEntry): string => nameOf(path) + (dir ? '/' : '');

function list(line: TypedLine): string {
  const { flags, names } = optionsOf(line.args);
  const folder = folderFrom(line, names[0]);
  // `entries` returns the whole subtree, so deeper items are filtered out by their parent.
  const inside = line.project.entries(folder).filter(({ path }) => dirOf(path) === folder);
  if (!flags.includes('l')) return inside.map(shown).join('\n') || 'Здесь пусто';
  return inside.map((entry) => `${(entry.dir ? '—' : fsize(entry.size)).padStart(9)}  ${shown(entry)}`).join('\n');
}

function tree(line: TypedLine): string {
  const folder = folderFrom(line, line.args[0]);
  // The number of path parts to leave out of the indent. The root is an empty string and counts as
  // 0, so `lib/a.js` is indented once from the root and not at all from `lib`.
  const start = folder ? folder.split('/').length : 0;
  const entries = line.project.entries(folder);
  const files = entries.filter(({ dir }) => !dir).length;
  const rows = entries.map((entry) => '  '.repeat(entry.path.split('/').length - start - 1) + shown(entry));
  return [...rows, plural(files, 'файл', 'файла', 'файлов')].join('\n');
}

/** A typed file: where it is on the disk, and its name in the project. */
function fileFrom({ project, cwd }: TypedLine, typed: string): [file: string, name: string] {
  // The pair is spread straight into `textOf` and `linesOf`, so its order must match their
  // parameters.
  const path = project.file(typed, cwd);
  return [project.at(path), path];
}

async function show(line: TypedLine): Promise<string> {
  let out = '';
  for await (const text of textOf(...fileFrom(line, one(line.args)))) {
    out += text;
    // Stops reading once there is more than can be shown. The result may be over the limit by part
    // of the last piece.
    if (out.length > LONGEST_OUT) break;
  }
  return out;
}

/** The first or last lines, as many as the terminal can show, but at least one. */
function linesFrom(end: 'head' | 'tail', lines: string[], count: number): string[] {
  // Counts from the chosen end: for `tail`, 0 is the last line and 1 the one before it.
  const from = (at: number) => lines[end === 'head' ? at : lines.length - 1 - at];
  let taken = 0;
  for (let length = 0; taken < Math.min(count, lines.length); taken++) {
    // The extra 1 is the line break that joins the lines.
    length += from(taken).length + 1;
    // `taken` is 0 for the first line, so that one is let through however long it is.
    if (taken && length > LONGEST_OUT) break;
  }
  // Lines stay in file order: `tail` with a count of 2 on a, b, c, d gives c, d. The start is
  // computed because `slice(-0)` would return all lines when none were taken.
  return end === 'head' ? lines.slice(0, taken) : lines.slice(lines.length - taken);
}

/** The commands `head` and `tail`. */
const linesAt =
  (end: 'head' | 'tail') =>
  async (line: TypedLine): Promise<string> => {
    const { args } = line;
    const at = args.findIndex((arg) => /^-n?\d*$/.test(arg));
    // `-n5` and `-5` hold the digits themselves, while a lone `-n` takes the next word. No option,
    // 0 or a word that isn't a number gives 10.
    const count = (at < 0 ? 0 : Number(args[at].replace(/\D/g, '') || args[at + 1])) || 10;
    const names = args.filter((_, place) => at < 0 || (place !== at && !(args[at] === '-n' && place === at + 1)));
    let lines: string[] = [];
    for await (const more of linesOf(...fileFrom(line, one(names)))) {
      const all = lines.concat(more);
      // Trimmed after each batch, so `tail` carries along only the lines that may still be shown,
      // not the whole file.
      lines = linesFrom(end, all, count);
      // Once `head` has dropped a line, nothing further on can belong to the result. `tail` has to
      // read to the end.
      if (end === 'head' && lines.length < all.length) break;
    }
    return lines.join('\n');
  };

/** "echo words > file" writes a file, ">>" adds to it. */
function echo({ project, cwd, rest }: TypedLine): string {
  const words = wordsIn(rest);
  // Only a bare `|` is refused, so the sign can still be part of the text.
  if (words.some(({ text, bare }) => bare && text === '|')) refuse(400, 'Здесь выполняется одна команда за раз: | терминал не понимает');
  const [sign, name] = words.slice(-2);
  // With fewer than two words `name` is undefined, and the line is printed instead of written.
  const writes = name && sign.bare && /^>>?$/.test(sign.text);
  // Cut from the typed text at the position of the sign, not joined from words, so the spacing
  // inside survives.
  const text = rest
    .slice(0, writes ? sign.at : undefined)
    .trim()
    .replace(/^(["'])([\s\S]*)\1$/, '$2');
  if (!writes) return text;
  // `>>` leaves the present content to `append`, while `>` replaces it. Both end the text with a
  // line break.
  if (sign.text === '>>') project.append(name.text, `${text}\n`, cwd);
  else project.write(name.text, `${text}\n`, cwd);
  return '';
}

async function grep(line: TypedLine): Promise<string> {
  const { project, cwd, args } = line;
  const { flags, names } = optionsOf(args);
  const look = (text: string) => (flags.includes('i') ? text.toLowerCase() : text);
  // Lowered once here, while each row is lowered as it is compared.
  const word = look(one(names, 'что искать'));
  const path = project.path(names[1] ?? '.', cwd);
  const files = project.isFolder(path) ? project.entries(path).filter(({ dir }) => !dir) : [{ path: project.file(path) }];
  const found: string[] = [];
  let length = 0;
  for (const file of files) {
    // Starts over for each file, and goes up before the match is tested, so rows without a match
    // count too.
    let number = 0;
    try {
      for await (const rows of linesOf(project.at(file.path), file.path)) {
        for (const row of rows) {
          number++;
          if (!look(row).includes(word)) continue;
          // `push` returns the new length, so the index less 1 is the row just added. Rows are cut
          // to 1000 characters before trimming, which spares work on huge lines, and then to 300.
          length += found[found.push(`${file.path}:${number}: ${row.slice(0, 1000).trim().slice(0, 300)}`) - 1].length;
          // Ends the whole search, not just this file, and returns what has been found so far.
          if (length > LONGEST_OUT) return found.join('\n');
        }
      }
    } catch (error) {
      // Binary files are skipped.
      if (!(error instanceof Refusal)) throw error;
    }
  }
  return found.join('\n') || 'Ничего не найдено';
}

async function count(line: TypedLine): Promise<string> {
  let [lines, words, signs] = [0, 0, 0];
  // Starting with a line break means the first piece continues no word, and an empty file has 0
  // lines.
  let last = '\n';
  for await (const text of textOf(...fileFrom(line, one(line.args)))) {
    // An empty piece would leave `last` without a character and hide a word that goes on in the
    // next piece.
    if (!text) continue;
    lines += text.split('\n').length - 1;
    // A word may continue from the piece before.
    words += (text.match(/\S+/g)?.length ?? 0) - Number(/\S$/.test(last) && /^\S/.test(text));
    signs += text.length;
    last = text.slice(-1);
  }
  // Text after the last line break is a line as well, so it adds one.
  return `строк ${lines + Number(last !== '\n')}, слов ${words}, символов ${signs}`;
}

export const fileCommands: Record<string, Command> = {
  ls: { usage: 'ls [-l] [папка]', about: 'что лежит в папке', run: list },
  tree: { usage: 'tree [папка]', about: 'все файлы деревом', run: tree },
  cd: { usage: 'cd [папка]', about: 'перейти в папку', run: (line) => ({ cwd: folderFrom(line, line.args[0] ?? '/') }) },
  pwd: { usage: 'pwd', about: 'где вы сейчас', run: ({ cwd }) => `/${cwd}` },
  cat: { usage: 'cat файл', about: 'показать файл', run: show },
  head: { usage: 'head [-n 10] файл', about: 'начало файла', run: linesAt('head') },
  tail: { usage: 'tail [-n 10] файл', about: 'конец файла', run: linesAt('tail') },
  touch: {
    usage: 'touch файл',
    about: 'создать пустой файл',
    // Writes only when nothing is at that path; what exists keeps its content.
    run: ({ project, cwd, args }) => {
      if (!project.has(project.path(one(args), cwd))) project.write(args[0], '', cwd);
      return '';
    },
  },
  mkdir: {
    usage: 'mkdir папка',
    about: 'создать папку',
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
      one(names);
      // A separate pass before any removal: if one of several names is a folder and `-r` is
      // missing, none of them is deleted.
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
    // Options aren't stripped here as they are in `cp`, so a name beginning with a dash can be
    // renamed.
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
  echo: { usage: 'echo текст [> файл]', about: 'напечатать или записать в файл', raw: true, run: echo },
  grep: { usage: 'grep [-i] слово [папка]', about: 'найти слово в файлах', run: grep },
  find: {
    usage: 'find имя',
    about: 'найти файлы по имени',
    // Matches part of the name alone, so a folder called `lib` doesn't bring in the files inside
    // it.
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
    run: (line) => fsize(line.project.entries(folderFrom(line, line.args[0])).reduce((sum, { size }) => sum + size, 0)),
  },
};
