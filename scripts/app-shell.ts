import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type HtmlTagDescriptor, type Plugin, type Rolldown, transformWithOxc } from 'vite';

const www = join(import.meta.dirname, '../www');

/**
 * Files whose names others rely on. The configuration can be edited after the build, the manifest names the icons, and the payment
 * provider links to `pay/done`.
 */
const FIXED = [
  'config.js',
  'manifest.json',
  'icon.svg',
  'pay/done.html',
  'pay/done.js',
  ...readdirSync(join(www, 'assets/pwa')).map((name) => `assets/pwa/${name}`),
];

/** The scripts and styles of the application, without libraries that load on first use. */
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

/** Preloads what signed-in users need along with the page: otherwise the first script would have to ask for it. */
function startEarly(bundle: Rolldown.OutputBundle, base: string): HtmlTagDescriptor[] {
  const app = Object.values(bundle).find((part) => part.type === 'chunk' && part.name === 'app') as Rolldown.OutputChunk;
  const scripts = [app.fileName, ...app.imports.filter((name) => bundle[name].name !== 'main')];
  const styles = [...(app.viteMetadata?.importedCss ?? [])];
  const link = (name: string, kind: Record<string, string>) => ({
    tag: 'link',
    // At low priority, so that the sign-in screen comes first.
    injectTo: 'head' as const,
    attrs: { ...kind, fetchpriority: 'low', crossorigin: true, href: base + name },
  });
  return [
    ...scripts.map((name) => link(name, { rel: 'modulepreload' })),
    ...styles.map((name) => link(name, { rel: 'preload', as: 'style' })),
  ];
}

/** Adds the files with fixed names, and gives the worker the list of files for starting offline. */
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
