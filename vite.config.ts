import { defineConfig, type Plugin } from 'vite';
import { appShell } from './scripts/app-shell.ts';
import { floors } from './scripts/floors.mjs';
import { lateStyles } from './scripts/late-styles.ts';
import { leanStart } from './scripts/lean-start.ts';
import { pdfFiles } from './scripts/pdf-files.ts';
import { programs } from './scripts/programs.ts';

/** Areas of the service that stand on each other fail its build. */
const serviceFloors: Plugin = {
  name: 'service-floors',
  apply: (_, { isSsrBuild }) => !!isSsrBuild,
  buildStart: () => void floors(),
};

export default defineConfig({
  root: 'www',
  base: '/web/',
  publicDir: false,
  plugins: [serviceFloors, appShell(), lateStyles(), leanStart(), pdfFiles(), programs()],
  server: { fs: { allow: ['..'] } },
  build: {
    outDir: '../dist/web',
    emptyOutDir: true,
    target: ['chrome120', 'safari18', 'firefox128'],
    // All of these fetch ahead by themselves.
    modulePreload: { polyfill: false },
    // Small pictures and sounds stay files: inlined ones would weigh on the first paint.
    assetsInlineLimit: 0,
    // Kilobytes of what takes PDF files apart, which loads when a marked one is saved.
    chunkSizeWarningLimit: 700,
    rolldownOptions: {
      // The table of screens names those that load at once too.
      checks: { ineffectiveDynamicImport: false, circularDependency: true },
      // Modules that import each other fail the build; what libraries do is theirs. The linter takes a screen that another one loads
      // later for such a ring.
      onLog(level, log, handle) {
        if (log.code !== 'CIRCULAR_DEPENDENCY') handle(level, log);
        else if (!log.message.includes('node_modules')) throw new Error(log.message);
      },
      output: {
        // Each with all that it imports: what every start needs, also that of the sign-in screen, what the first tab adds to that, and
        // the table of screens, which names every file that any of them needs.
        codeSplitting: {
          groups: [
            { name: 'main', test: /app\/main\.ts$|core\/account\/auth\.ts$|kit\/(icons|logo|motion|resting)\.ts$/, priority: 2 },
            { name: 'app', test: /start\/app\.ts$|views\/feed\/tab\.ts$/, priority: 1 },
            { name: 'screens', test: /app\/screens\.ts$/ },
          ],
        },
      },
    },
  },
});
