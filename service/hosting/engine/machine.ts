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
/** The engine's memory at the start. */
const FIRST = 16 * 1024 * 1024;

/**
 * The stack of scripts. It must be smaller than that of the process: only then a deep recursion ends in an error instead of a
 * crash.
 */
const STACK = 256 * 1024;

/** The longest message from a script. */
const LONGEST = 8 * 1024 * 1024;

/** The processor time that this process has used, in ms. Real time would stop good scripts on a busy machine. */
export const worked = (): number => {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
};

export interface Machine {
  /** Passes a message to the script, and runs it until it has to wait. Returns an error if there was one. */
  post: (text: string) => string | undefined;
  /** Runs code while the script may be waiting for something. */
  run: (code: string, file: string) => string | undefined;
  memory: () => number;
}

const INTERRUPTED = 'interrupted';
const NO_MEMORY = 'Скрипту не хватило памяти';

/** When no memory is left for a message, the library would overwrite the engine. This makes it fail instead. */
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
  /** The longest time without a pause, in ms. */
  turn: number;
}

/**
 * Starts a JavaScript engine for one script, compiled to WebAssembly. The script can only reach `door`, which takes and returns
 * JSON texts. `surroundings` runs first and defines `receive`, which gets all messages.
 */
export async function startMachine(surroundings: string, door: (text: string) => string, { memory: most, turn }: Brakes): Promise<Machine> {
  // Some objects get past the engine's own limit, but never past the end of this memory.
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
  const receive = take(vm, 'receive');

  return {
    run,
    post(text) {
      until = worked() + turn;
      stopped = false;
      const result = vm.newString(text).consume((handle) => vm.callFunction(receive, vm.undefined, handle));
      if (result.error) return fault(result.error);
      result.value.dispose();
      const jobs = runtime.executePendingJobs();
      if (jobs.error) return fault(jobs.error);
      // If the stopped code was an async function that nobody awaits, the engine reports no error.
      return stopped ? wordsFor(INTERRUPTED, turn) : undefined;
    },
    memory: () => runtime.computeMemoryUsage().consume((usage) => vm.dump(usage).memory_used_size),
  };
}

function define(vm: QuickJSContext, name: string, run: (text: QuickJSHandle) => QuickJSHandle): void {
  vm.newFunction(name, run).consume((handle) => vm.setProp(vm.global, name, handle));
}

/** Reads a global that only the surroundings need, and hides it from the script. */
function take(vm: QuickJSContext, name: string): QuickJSHandle {
  const found = vm.getProp(vm.global, name);
  vm.evalCode(`delete globalThis.${name}`).dispose?.();
  return found;
}

/** An error as a text for the script's author, with its position. */
export function wordsFor(error: unknown, turn: number): string {
  const found = (error ?? {}) as Partial<Error>;
  // Scripts can throw anything.
  const [name, message, stack] = [found.name ?? '', found.message ?? error, found.stack ?? ''].map((field) => clip(String(field)));
  if (message === INTERRUPTED) return `Скрипт остановлен: он считал дольше ${turn / 1000} с без перерыва`;
  if (message === 'out of memory') return NO_MEMORY;
  const place = stack.split('\n').filter((line) => line.trim() && !/vantiro|\(native\)/.test(line));
  return [name && !message.startsWith(name) ? `${name}: ${message}` : message, ...place].join('\n');
}
