import { spawnSync } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { Service } from './service';

/** A command that can be typed at the service's console. */
export interface Command {
  /** An example: `add anya 500`. */
  usage: string;
  about: string;
  /** Gets the words after the name, returns the answer, and runs in one transaction. */
  run: (service: Service, ...words: string[]) => string;
}

declare module './service' {
  interface Area {
    /** By name. */
    commands?: Record<string, Command>;
  }
}

const commandsOf = ({ areas }: Service): Record<string, Command> => Object.assign({}, ...areas.map(({ commands }) => commands));

/** Runs a typed line and returns the answer. */
export function runCommand(service: Service, line: string): string {
  const [name, ...words] = line.trim().split(/\s+/);
  const commands = commandsOf(service);
  if (!Object.hasOwn(commands, name)) return helpOf(service);
  const { run, usage, about } = commands[name];
  if (words.length < run.length - 1) return `${usage}: ${about}`;
  try {
    return service.db.transaction(() => run(service, ...words));
  } catch (error) {
    return error instanceof Error ? error.message : String(error);
  }
}

/** The list of all commands. */
export const helpOf = (service: Service): string =>
  ['Write here:', ...Object.values(commandsOf(service)).map(({ usage, about }) => `  ${usage.padEnd(17)} ${about}`)].join('\n');

/** Whether another program has the terminal: the system would stop the service for reading from it. */
function inBackground(): boolean {
  if (!process.stdin.isTTY || process.platform === 'win32') return false;
  const { stdout } = spawnSync('ps', ['-o', 'pgid=', '-o', 'tpgid=', '-p', String(process.pid)], { encoding: 'utf8' });
  const [own, front] = (stdout ?? '').trim().split(/\s+/);
  return !!front && own !== front;
}

/** Reads commands from the console until the service ends. */
export function takeCommands(service: Service): void {
  const lines = createInterface({ input: process.stdin, signal: service.signal });
  lines.on('line', (line) => {
    if (line.trim()) service.print(runCommand(service, line));
  });
  const listen = () => (inBackground() ? lines.pause() : lines.resume());
  process.on('SIGCONT', listen);
  lines.once('close', () => process.off('SIGCONT', listen));
  listen();
}
