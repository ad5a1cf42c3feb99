import { existsSync, readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { build, type Plugin, type Rolldown } from 'vite';

const ENDING = '?program';

/** `import engine from './engine/main.ts?program'` gives a program that runs somewhere else, with its own modules, as one text. */
export function programs(): Plugin {
  return {
    name: 'programs',
    enforce: 'pre',
    async load(id) {
      if (!id.endsWith(ENDING)) return null;
      const entry = id.slice(0, -ENDING.length);
      const folder = dirname(entry);
      for (const name of existsSync(folder) ? readdirSync(folder) : []) this.addWatchFile(join(folder, name));
      const result = await build({
        configFile: false,
        logLevel: 'warn',
        plugins: [programs()],
        build: {
          ssr: entry,
          write: false,
          minify: false,
          target: 'es2023',
        },
      });
      const [{ code }] = (result as Rolldown.RolldownOutput).output;
      return `export default ${JSON.stringify(code)};`;
    },
  };
}
