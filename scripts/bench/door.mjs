import { resolve } from 'node:path';
import { build } from 'vite';

/** Builds the application with exports that a measure can call: `import('/web/door.js')`. */
export async function buildWithDoor(...modules) {
  const exported = modules.map((file) => `export * from '${resolve('www/app', file)}';`).join(' ');
  await build({
    logLevel: 'warn',
    build: { outDir: '../dist/bench' },
    plugins: [
      {
        name: 'door',
        buildStart() {
          this.emitFile({ type: 'chunk', id: 'door', fileName: 'door.js', preserveSignature: 'strict' });
        },
        resolveId: (id) => (id === 'door' ? '\0door' : null),
        load: (id) => (id === '\0door' ? exported : null),
      },
    ],
  });
  return 'dist/bench';
}
