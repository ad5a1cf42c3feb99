import { readdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { Plugin } from 'vite';

const manifest = createRequire(import.meta.url).resolve('pdfjs-dist/package.json');
const { version } = JSON.parse(readFileSync(manifest, 'utf8'));
const library = dirname(manifest);

/** Files that the PDF renderer loads while it draws: colour profiles, character maps, fonts and image decoders. */
const FOLDERS = ['cmaps', 'iccs', 'standard_fonts', 'wasm'];

/** The files by their path in the application. It contains the version, since a worker of another one refuses to work. */
const FILES = new Map([[`pdfjs/${version}/worker.js`, join(library, 'legacy/build/pdf.worker.min.mjs')]]);
for (const folder of FOLDERS) {
  for (const name of readdirSync(join(library, folder))) FILES.set(`pdfjs/${version}/${folder}/${name}`, join(library, folder, name));
}

/** Ships these files under fixed names, from which the renderer builds their addresses. */
export function pdfFiles(): Plugin {
  let base = '/';
  return {
    name: 'pdf-files',
    applyToEnvironment: ({ name }) => name === 'client',
    configResolved(config) {
      base = config.base;
    },
    configureServer({ middlewares }) {
      middlewares.use((request, response, next) => {
        const path = request.url?.split('?')[0] ?? '';
        const file = path.startsWith(base) && FILES.get(path.slice(base.length));
        if (!file) return next();
        response.setHeader('Content-Type', path.endsWith('.js') ? 'text/javascript' : 'application/octet-stream');
        response.end(readFileSync(file));
      });
    },
    generateBundle() {
      for (const [fileName, file] of FILES) this.emitFile({ type: 'asset', fileName, source: readFileSync(file) });
    },
  };
}
