import { createServer as createNetServer } from 'node:net';
import { join } from 'node:path';
import { install } from './prepare.mjs';

install();
const { createServer } = await import('vite');

/** A port of the service's own; the page reaches it through the address of the dev server. */
const port = await new Promise((done) => {
  const probe = createNetServer().listen(0, '127.0.0.1', () => {
    const found = probe.address().port;
    probe.close(() => done(found));
  });
});
const target = `http://127.0.0.1:${port}`;

const vite = await createServer({
  server: {
    host: process.env.HOST,
    port: Number(process.env.PORT ?? 5173),
    proxy: { '^/(?!web/)': { target, ws: true } },
  },
});

let service;
async function restart() {
  try {
    await service?.close();
    service = null;
    const { startService } = await vite.ssrLoadModule(join(import.meta.dirname, '../service/main.ts'));
    service = await startService({ port });
  } catch (error) {
    console.error('The service is not running:', error.message);
  }
}

await restart();
vite.watcher.on('change', (file) => {
  if (vite.environments.ssr.moduleGraph.getModulesByFile(file)?.size) void restart();
});
await vite.listen();
vite.printUrls();
