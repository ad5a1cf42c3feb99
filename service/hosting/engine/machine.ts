import variant from '@jitl/quickjs-ng-wasmfile-release-sync';
import {
  newQuickJSWASMModuleFromVariant,
  newVariant,
  type QuickJSContext,
  type QuickJSHandle,
  type QuickJSSyncVariant,
} from 'quickjs-emscripten-core';
import { clip } from './said';

const PAGE = 65_536;
/** What the engine takes for itself at its start. */
const FIRST = 16 * 1024 * 1024;

/** So deep goes a recursion before the engine notices, and not the process around it, whose own stack is larger. */
const STACK = 256 * 1024;

/** How much a script may say at once. */
const LONGEST = 8 * 1024 * 1024;

/** Processor time and not time that passes: on a busy machine a good script would otherwise be stopped. */
export const worked = (): number => {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
};

export interface Machine {
  /** Lets a script hear something, and goes on with whatever it then has to do. Gives what went wrong. */
  tell: (text: string) => string | undefined;
  /** Runs code by itself, in the middle of whatever the script is doing. */
  run: (code: string, file: string) => string | undefined;
  memory: () => number;
}

const INTERRUPTED = 'interrupted';
const NO_MEMORY = 'Скрипту не хватило памяти';

/** Where no memory is left for what the script is told, the library would write all over the engine. */
function careful(variant: QuickJSSyncVariant): QuickJSSyncVariant {
  return {
    ...variant,
    async importModuleLoader() {
      let load = await variant.importModuleLoader();
      while (typeof load !== 'function') load = load.default;
      const begin = load;
      return async (options) => {
        const engine = await begin(options);
        const take = engine._malloc;
        engine._malloc = (size) => take(size) || fail(NO_MEMORY);
        return engine;
      };
    },
  };
}

function fail(words: string): never {
  throw new Error(words);
}

interface Brakes {
  /** The most memory, in bytes. */
  memory: number;
  /** For how many milliseconds a script may compute before it has to wait for something. */
  turn: number;
}

/**
 * A JavaScript engine of its own for one script, compiled to WebAssembly: of everything around it, the script can reach
 * one function, which takes JSON text and gives it. `surroundings` runs first and puts what hears into `hear`.
 */
export async function startMachine(surroundings: string, door: (text: string) => string, { memory: most, turn }: Brakes): Promise<Machine> {
  // The engine has a limit of its own, which some things that scripts make get past. The end of its memory holds for all.
  const memory = new WebAssembly.Memory({ initial: FIRST / PAGE, maximum: most / PAGE });
  const engine = await newQuickJSWASMModuleFromVariant(careful(newVariant(variant, { wasmMemory: memory })));
  const vm = engine.newContext();
  const { runtime } = vm;
  runtime.setMaxStackSize(STACK);
  let until = 0;
  let stopped = false;
  runtime.setInterruptHandler(() => {
    stopped = worked() > until;
    return stopped;
  });

  const fault = (error: QuickJSHandle): string => {
    const found = vm.dump(error);
    error.dispose();
    return wordsFor(found, turn);
  };
  const run = (code: string, file: string, type: 'global' | 'module' = 'global'): string | undefined => {
    const result = vm.evalCode(code, file, { type });
    if (result.error) return fault(result.error);
    result.value.dispose();
    return undefined;
  };

  define(vm, 'door', (text) => {
    if (vm.typeof(text) !== 'string') return vm.newString('{"error":"Нужен текст"}');
    const length = vm.getProp(text, 'length').consume((handle) => vm.getNumber(handle));
    return vm.newString(length <= LONGEST ? door(vm.getString(text)) : '{"error":"Слишком много данных за один раз"}');
  });
  until = worked() + 10_000;
  const wrong = run(surroundings, 'vantiro', 'module');
  if (wrong) throw new Error(wrong);
  const hear = take(vm, 'hear');

  return {
    run,
    tell(text) {
      until = worked() + turn;
      stopped = false;
      const result = vm.newString(text).consume((handle) => vm.callFunction(hear, vm.undefined, handle));
      if (result.error) return fault(result.error);
      result.value.dispose();
      const jobs = runtime.executePendingJobs();
      if (jobs.error) return fault(jobs.error);
      // When an async function that nobody awaits is stopped for taking too long, the machine reports no error.
      return stopped ? wordsFor(INTERRUPTED, turn) : undefined;
    },
    memory: () => runtime.computeMemoryUsage().consume((usage) => vm.dump(usage).memory_used_size),
  };
}

function define(vm: QuickJSContext, name: string, run: (text: QuickJSHandle) => QuickJSHandle): void {
  vm.newFunction(name, run).consume((handle) => vm.setProp(vm.global, name, handle));
}

/** Takes something that only the surroundings need away from where scripts see it. */
function take(vm: QuickJSContext, name: string): QuickJSHandle {
  const found = vm.getProp(vm.global, name);
  vm.evalCode(`delete globalThis.${name}`).dispose?.();
  return found;
}

/** An error in words for whoever wrote the script, with the place where it happened. */
export function wordsFor(error: unknown, turn: number): string {
  const found = (error ?? {}) as Partial<Error>;
  // Whatever was thrown, its fields may be anything.
  const [name, message, stack] = [found.name ?? '', found.message ?? error, found.stack ?? ''].map((field) => clip(String(field)));
  if (message === INTERRUPTED) return `Скрипт остановлен: он считал дольше ${turn / 1000} с без перерыва`;
  if (message === 'out of memory') return NO_MEMORY;
  const place = stack.split('\n').filter((line) => line.trim() && !/vantiro|\(native\)/.test(line));
  return [name && !message.startsWith(name) ? `${name}: ${message}` : message, ...place].join('\n');
}
