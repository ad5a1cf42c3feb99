import { existsSync } from 'node:fs';
import { build, type Plugin, type Rolldown } from 'vite';

const ENDING = '?program';

/**
 * `import engine from './engine/main.ts?program'` bundles a program with its modules into a text, to run in another process. The
 * paths of its sources are added to `files`.
 */
export function programs(files = new Set<string>()): Plugin {
  return {
    name: 'programs',
    enforce: 'pre',
    async load(id) {
      if (!id.endsWith(ENDING)) return null;
      const within = new Set<string>();
      const result = await build({
        configFile: false,
        logLevel: 'warn',
        plugins: [programs(within)],
        build: {
          ssr: id.slice(0, -ENDING.length),
          write: false,
          minify: false,
          target: 'es2023',
        },
      });
      const [{ code, moduleIds }] = (result as Rolldown.RolldownOutput).output;
      for (const file of [...moduleIds, ...within]) {
        if (!existsSync(file)) continue;
        files.add(file);
        this.addWatchFile(file);
      }
      return `export default ${JSON.stringify(code)};`;
    },
  };
}
