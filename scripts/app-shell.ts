import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type HtmlTagDescriptor, type Plugin, type Rolldown, transformWithOxc } from 'vite';

const www = join(import.meta.dirname, '../www');

/** Files with addresses that others know: the configuration can be edited in place, the manifest names its icons, and payments end at their page. */
const FIXED = [
  'config.js',
  'manifest.json',
  'icon.svg',
  'pay/done.html',
  'pay/done.js',
  ...readdirSync(join(www, 'assets/pwa')).map((name) => `assets/pwa/${name}`),
];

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
    if (part.type === 'asset' && /inter-(basic|russian|ruble)-.*woff2$/.test(part.fileName)) files.add(part.fileName);
  }
  return [...files].sort();
}

/** What a signed-in user needs sets out with the page, not only when the first script has come and asks for it. */
function startEarly(bundle: Rolldown.OutputBundle, base: string): HtmlTagDescriptor[] {
  const app = Object.values(bundle).find((part) => part.type === 'chunk' && part.name === 'app') as Rolldown.OutputChunk;
  const scripts = [app.fileName, ...app.imports.filter((name) => bundle[name].name !== 'main')];
  const styles = [...(app.viteMetadata?.importedCss ?? [])];
  const link = (name: string, kind: Record<string, string>) => ({
    tag: 'link',
    // Behind the rest: whoever still has to sign in gets that screen first.
    injectTo: 'head' as const,
    attrs: { ...kind, fetchpriority: 'low', crossorigin: true, href: base + name },
  });
  return [
    ...scripts.map((name) => link(name, { rel: 'modulepreload' })),
    ...styles.map((name) => link(name, { rel: 'preload', as: 'style' })),
  ];
}

/** Puts the files with fixed names beside the built ones, and the worker with the list of what it keeps for a start without a network. */
export function appShell(): Plugin {
  let base = '/';
  return {
    name: 'app-shell',
    apply: 'build',
    enforce: 'post',
    applyToEnvironment: ({ name }) => name === 'client',
    configResolved(config) {
      base = config.base;
    },
    transformIndexHtml: { order: 'post', handler: (_page, { bundle }) => (bundle ? startEarly(bundle, base) : []) },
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
