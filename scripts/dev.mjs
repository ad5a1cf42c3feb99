/*
 * Runs the service and the client for development in one process. Vite answers paths under `/web/`
 * and passes the others on to the service, whose modules it also loads. A change to the service's
 * sources closes the running one and starts it again on the same port.
 */
import { createServer as createNetServer } from 'node:net';
import { join } from 'node:path';
import { install } from './prepare.mjs';

install();
const { createServer } = await import('vite');

/** A free port for the service. The page reaches it through the dev server. */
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
async function startAgain() {
  try {
    await service?.close();
    // If the next start fails, the closed service is not closed again or asked for its help.
    service = null;
    const { startService } = await vite.ssrLoadModule(join(folder, 'main.ts'));
    const { takeCommands } = await vite.ssrLoadModule(join(folder, 'base/commands.ts'));
    service = await startService({ port, data: process.env.DATA });
    takeCommands(service);
  } catch (error) {
    console.error('The service is not running:', error.message);
  }
}

const folder = join(import.meta.dirname, '../service');
await startAgain();
let turn;
vite.watcher.add(folder).on('all', (_event, file) => {
  // Files outside the folder count once the service has loaded them.
  const used = vite.environments.ssr.moduleGraph.getModulesByFile(file)?.size;
  if (!used && !file.startsWith(folder)) return;
  // Changes less than 200 ms apart cause one restart.
  clearTimeout(turn);
  turn = setTimeout(startAgain, 200);
});
await vite.listen();
vite.printUrls();
if (service) console.log((await vite.ssrLoadModule(join(folder, 'base/commands.ts'))).helpOf(service));
