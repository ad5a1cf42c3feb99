import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { type Plugin, type Rolldown, transformWithOxc } from 'vite';

const www = join(import.meta.dirname, '../www');

/** Files with addresses that others know: the configuration can be edited in place, the manifest names its icons. */
const FIXED = ['config.js', 'manifest.json', 'icon.svg', ...readdirSync(join(www, 'assets/pwa')).map((name) => `assets/pwa/${name}`)];

/** The scripts and styles of the application itself; a library that one screen loads for itself waits for its first use. */
function ownFiles(bundle: Rolldown.OutputBundle): string[] {
  const files = new Set<string>();
  const add = (name: string) => {
    const part = bundle[name];
    if (files.has(name) || part?.type !== 'chunk') return;
    files.add(name);
    part.imports.forEach(add);
  };
  for (const part of Object.values(bundle)) {
    if (part.type === 'chunk' && part.moduleIds.some((id) => !id.includes('node_modules'))) add(part.fileName);
    if (part.type === 'asset' && part.fileName.endsWith('.css')) files.add(part.fileName);
    if (part.type === 'asset' && /inter-(latin|cyrillic)-opsz-.*woff2$/.test(part.fileName)) files.add(part.fileName);
  }
  return [...files].sort();
}

/** Puts the files with fixed names beside the built ones, and the worker with the list of what it keeps for a start without a network. */
export function appShell(): Plugin {
  return {
    name: 'app-shell',
    apply: 'build',
    enforce: 'post',
    applyToEnvironment: ({ name }) => name === 'client',
    async generateBundle(_options, bundle) {
      const built = ownFiles(bundle);
      const page = bundle['index.html'];
      const release = createHash('sha256').update(built.join());
      if (page?.type === 'asset') release.update(page.source);
      for (const fileName of FIXED) {
        const source = readFileSync(join(www, fileName));
        release.update(source);
        this.emitFile({ type: 'asset', fileName, source });
      }
      const worker = await transformWithOxc(readFileSync(join(www, 'sw.ts'), 'utf8'), 'sw.ts');
      const head = `const RELEASE = '${release.digest('hex').slice(0, 12)}';\nconst BUILT = ${JSON.stringify(built)};\n`;
      this.emitFile({ type: 'asset', fileName: 'sw.js', source: head + worker.code });
    },
  };
}

/** While parts are still being written, what isn't there yet fails when it is used, not when it is named. */
export function tolerateMissing(): Plugin {
  const app = join(www, 'app');
  const fileOf = (name: string, importer: string) => {
    if (name.startsWith('.')) return `${join(dirname(importer), name)}.ts`;
    return join(app, name.startsWith('#views/') ? `${name.slice(1)}/index.ts` : `${name.slice(1)}.ts`);
  };
  /** Stands for what others import from the file and the code doesn't export. */
  const standIns = (file: string, code: string) => {
    const names = new Set<string>();
    for (const importer of readdirSync(app, { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.ts'))) {
      const text = readFileSync(join(app, importer), 'utf8');
      for (const [, list, from] of text.matchAll(/^import \{([^}]*)\} from '([#.][^']*)'/gm)) {
        if (fileOf(from, join(app, importer)) !== file) continue;
        for (const name of list.split(',')) names.add(name.trim().replace(/ as .*/, ''));
      }
    }
    const heads = [...code.matchAll(/^export (?:async )?(?:const|let|function|class|enum) ([\w$]+)|^export \{([^}]*)\}/gm)];
    const exported = new Set(heads.flatMap(([, name, list]) => name ?? list.split(',').map((entry) => entry.trim().replace(/.* as /, ''))));
    if (code.includes('export *')) return '';
    return [...names]
      .filter((name) => name && !name.startsWith('type ') && !exported.has(name))
      .map((name) => {
        const message = `Not there yet: ${name} in ${relative(app, file)}`;
        return `\nconst missing_${name} = () => { throw new Error('${message}'); }; export { missing_${name} as ${name} };`;
      })
      .join('');
  };
  return {
    name: 'tolerate-missing',
    enforce: 'pre',
    async resolveId(name, importer, options) {
      if (!importer?.startsWith(app) || !/^[#.]/.test(name)) return null;
      const found = await this.resolve(name, importer, { ...options, skipSelf: true }).catch(() => null);
      return found ?? `\0missing:${fileOf(name, importer)}`;
    },
    load(id) {
      if (id.startsWith('\0missing:')) return standIns(id.slice(9), '') || 'export {}';
    },
    transform(code, id) {
      if (id.startsWith(app) && id.endsWith('.ts')) return { code: code + standIns(id, code), map: null };
    },
    configureServer(server) {
      server.watcher.on('add', () => {
        server.moduleGraph.invalidateAll();
        server.ws.send({ type: 'full-reload' });
      });
    },
  };
}
