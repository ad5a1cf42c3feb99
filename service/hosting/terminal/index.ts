/*
 * Turns one typed line into an answer by looking up its first word in a single table of commands.
 * The line is split into a name and the rest, checked for shell signs, then passed to the command
 * with the project and folder. Refusals come back in the same form as results, marked as errors.
 * The current folder arrives with each call and leaves in the answer.
 */
import type { TermAnswer } from '#common/records/studio';
import { Refusal, refuse } from '../../base/refusal';
import type { Service } from '../../base/service';
import type { Hosted } from '../hosted';
import { botCommands } from './bot';
import { fileCommands } from './files';
import { type Command, wordsIn, wordsOf } from './line';
import { LONGEST_OUT } from './reading';

/** The terminal of the studio. It only reaches the project, never the machine. */

/** Refuses signs with which a real shell would join commands. In quotes they are text. */
function needSingle(name: string, rest: string): void {
  // The name is searched throughout, so `ls;` is caught, but a later bare word counts only if it
  // starts with a sign or ends in `;`. As arguments, `a|b` passes while `a | b` gives `|`.
  const [sign] = /[|&;<>]/.exec(name) ?? wordsIn(rest).flatMap(({ text, bare }) => (bare && /^(?:[|;<>]|&&)|;$/.exec(text)) || []);
  if (sign === '>') refuse(400, 'В файл пишет только echo: echo текст > файл');
  if (sign) refuse(400, 'Здесь выполняется одна команда за раз: |, && и ; терминал не понимает');
}

/**
 * `help` lists the commands in this order.
 */
const COMMANDS: Record<string, Command> = {
  help: { usage: 'help', about: 'все команды', run: () => help() },
  ...fileCommands,
  ...botCommands,
  clear: { usage: 'clear', about: 'очистить экран', run: () => ({ clear: true }) },
  history: { usage: 'history', about: 'что вы вводили', run: () => '' },
  whoami: { usage: 'whoami', about: 'что это за бот', run: ({ hosted }) => `@${hosted.bot.username} · ${hosted.bot.name}` },
  date: { usage: 'date', about: 'время в Москве', run: () => new Date().toLocaleString('ru', { timeZone: 'Europe/Moscow' }) },
  version: { usage: 'version', about: 'на чём работают боты', run: () => 'Vantiro Bot Terminal 1 · JavaScript (QuickJS)' },
};

function help(): string {
  const commands = Object.values(COMMANDS);
  const width = Math.max(...commands.map(({ usage }) => usage.length));
  return commands.map(({ usage, about }) => `${usage.padEnd(width)}  ${about}`).join('\n');
}

/** Runs a command. Errors are returned as its output. */
export async function runLine(service: Service, hosted: Hosted, text: string, from: unknown): Promise<TermAnswer> {
  const { project } = hosted;
  // The current folder may have been deleted.
  const asked = project.path(from ?? '');
  const cwd = project.isFolder(asked) ? asked : '';
  const [, name = '', rest = ''] = /^(\S*)\s*([\s\S]*)$/.exec(text.trim()) ?? [];
  try {
    // Own keys only, or `constructor` would be found on the prototype and taken for a command.
    const known = Object.hasOwn(COMMANDS, name) ? COMMANDS[name] : undefined;
    // Comes before the refusal of unknown names, so `ls;` gets the message about joined commands.
    if (!known?.raw) needSingle(name, rest);
    const command = known ?? refuse(404, `Нет команды ${name}. Все команды: help`);
    const given = await command.run({ service, hosted, project, cwd, args: wordsOf(rest), rest });
    // A `cwd` in the command's own answer replaces the current one.
    if (typeof given !== 'string') return { cwd, ...given };
    return { out: given.length > LONGEST_OUT ? `${given.slice(0, LONGEST_OUT)}\n…` : given, cwd };
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    // A Refusal is an ordinary answer; other errors also leave their stack in the log.
    if (!(error instanceof Refusal)) service.print(`Terminal: ${error.stack}`);
    return { out: error.message, error: true, cwd };
  }
}
