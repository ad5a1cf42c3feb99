import { defineConfig } from 'vite';
import { appShell } from './scripts/app-shell.ts';
import { pdfFiles } from './scripts/pdf-files.ts';

export default defineConfig({
  root: 'www',
  base: '/web/',
  publicDir: false,
  plugins: [appShell(), pdfFiles()],
  server: { fs: { allow: ['..'] } },
  build: {
    outDir: '../dist/web',
    emptyOutDir: true,
    target: ['chrome120', 'safari18', 'firefox128'],
    // Small pictures and sounds stay files: inlined ones would weigh on the first paint.
    assetsInlineLimit: 0,
    // The table of screens names those that load at once too.
    rolldownOptions: { checks: { ineffectiveDynamicImport: false } },
  },
});
