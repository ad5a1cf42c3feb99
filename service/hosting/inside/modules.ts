import { dirOf, tidyPath } from '../paths';
import { load, post } from './door';
import { watched } from './watched';

interface Module {
  exports: unknown;
}

const loaded = new Map<string, Module>();

/** The path of a module: its name may lack the ending, or be that of a folder with an `index.js`. */
function find(name: string, from: string): string {
  if (!/^\.{0,2}\//.test(name))
    throw new Error(`Пакета ${name} здесь нет. Положите код библиотеки в проект и подключите файл: require('./lib/${name}')`);
  const path = tidyPath(name, dirOf(from)) ?? '';
  for (const file of [path, `${path}.js`, `${path}.json`, `${path}.cjs`, path ? `${path}/index.js` : 'index.js']) {
    try {
      if (file && post({ t: 'read', path: file }) !== undefined) return file;
    } catch {
      // There is no such file, so the next possible path is tried.
    }
  }
  throw new Error(`Не найден файл ${name}, который подключает ${from}`);
}

export function requireFrom(from: string): (name: string) => unknown {
  return (name) => {
    const path = find(String(name), from);
    const known = loaded.get(path);
    if (known) return known.exports;
    const module: Module = { exports: {} };
    loaded.set(path, module);
    try {
      if (path.endsWith('.json')) module.exports = JSON.parse(String(post({ t: 'read', path })));
      else load(path, false)(requireFrom(path), module, module.exports, path, dirOf(path), watched);
    } catch (error) {
      loaded.delete(path);
      throw error;
    }
    return module.exports;
  };
}

/** Runs the first file, which can use `await` outside of functions. */
export async function runFirst(path: string): Promise<void> {
  const module: Module = { exports: {} };
  loaded.set(path, module);
  await load(path, true)(requireFrom(path), module, module.exports, path, dirOf(path), watched);
}
