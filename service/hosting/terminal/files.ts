import { fsize, plural } from '../../../www/app/core/format';
import { refuse } from '../../base/refusal';
import type { Entry } from '../disk';
import { moveFile } from '../owner';
import { dirOf } from '../paths';
import { type Command, type Line, nameOf, one, optionsOf } from './line';

/** What the terminal does with the files of the project. */

/** A folder of the project that somebody has typed; without a name, the present one. */
function folderFrom({ project, cwd }: Line, typed = '.'): string {
  const path = project.path(typed, cwd);
  if (!project.has(path)) refuse(404, `Папки ${typed} нет`);
  return project.isFolder(path) ? path : refuse(400, `${typed} — это файл`);
}

const shown = ({ path, dir }: Entry): string => nameOf(path) + (dir ? '/' : '');

function list(line: Line): string {
  const { flags, names } = optionsOf(line.args);
  const folder = folderFrom(line, names[0]);
  const inside = line.project.entries(folder).filter(({ path }) => dirOf(path) === folder);
  if (!flags.includes('l')) return inside.map(shown).join('\n') || 'Здесь пусто';
  return inside.map((entry) => `${(entry.dir ? '—' : fsize(entry.size)).padStart(9)}  ${shown(entry)}`).join('\n');
}

function tree(line: Line): string {
  const folder = folderFrom(line, line.args[0]);
  const start = folder ? folder.split('/').length : 0;
  const entries = line.project.entries(folder);
  const files = entries.filter(({ dir }) => !dir).length;
  const rows = entries.map((entry) => '  '.repeat(entry.path.split('/').length - start - 1) + shown(entry));
  return [...rows, plural(files, 'файл', 'файла', 'файлов')].join('\n');
}

const linesOf = ({ project, cwd, args }: Line): { lines: string[]; count: number } => {
  const at = args.findIndex((arg) => /^-n?\d*$/.test(arg));
  const count = at < 0 ? 10 : Number(args[at].replace(/\D/g, '') || args[at + 1]);
  const names = args.filter((_, place) => at < 0 || (place !== at && !(args[at] === '-n' && place === at + 1)));
  const text = project.text(one(names), cwd);
  return { lines: text.replace(/\n$/, '').split('\n'), count: count || 10 };
};

/** "echo words > file" writes them, ">>" adds them to what is there. */
function echo({ project, cwd, rest }: Line): string {
  const [, text, more, path] = /^([\s\S]*?)\s*(>>?)\s*(\S+|"[^"]+")\s*$/.exec(rest) ?? [];
  const words = (text ?? rest).trim().replace(/^(["'])([\s\S]*)\1$/, '$2');
  if (!path) return words;
  const name = path.replaceAll('"', '');
  const before = more === '>>' && project.has(project.path(name, cwd)) ? project.text(name, cwd) : '';
  project.write(name, `${before}${words}\n`, cwd);
  return '';
}

/** The text files under a path. */
function* textsUnder({ project, cwd }: Line, typed = '.'): Generator<[path: string, text: string]> {
  const path = project.path(typed, cwd);
  const files = project.isFolder(path) ? project.entries(path).filter(({ dir }) => !dir) : [{ path: project.file(path) }];
  for (const file of files) {
    const { text } = project.read(file.path);
    if (text !== undefined) yield [file.path, text];
  }
}

function grep(line: Line): string {
  const { flags, names } = optionsOf(line.args);
  const word = one(names, 'что искать');
  const look = (text: string) => (flags.includes('i') ? text.toLowerCase() : text);
  const found: string[] = [];
  for (const [path, text] of textsUnder(line, names[1]))
    text.split('\n').forEach((row, at) => {
      if (look(row).includes(look(word))) found.push(`${path}:${at + 1}: ${row.trim().slice(0, 300)}`);
    });
  return found.join('\n') || 'Ничего не найдено';
}

function count(line: Line): string {
  const text = line.project.text(one(line.args), line.cwd);
  const lines = text.split('\n').length - (text.endsWith('\n') ? 1 : 0);
  return `строк ${lines}, слов ${text.split(/\s+/).filter(Boolean).length}, символов ${text.length}`;
}

export const fileCommands: Record<string, Command> = {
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
