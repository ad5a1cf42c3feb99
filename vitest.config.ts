import { playwright } from '@vitest/browser-playwright';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import { findLightChromium } from './scripts/chromium.mjs';
import { programs } from './scripts/programs.ts';

const executablePath = findLightChromium();

/**
 * Lets the browser keep the application's modules for the length of a run. Each file of tests loads them anew, and would ask for
 * every one of some hundred whether it has changed.
 */
const keepModules: Plugin = {
  name: 'keep-modules',
  configureServer({ middlewares }) {
    if (!process.argv.includes('run')) return;
    middlewares.use(({ url = '' }, response, next) => {
      const setHeader = response.setHeader.bind(response);
      const lasts = /^\/(?:common|www\/(?:app|styles))\/[^?]*\.(?:ts|css)$/.test(url) && !url.endsWith('.test.ts');
      if (lasts) response.setHeader = (name, value) => setHeader(name, name === 'Cache-Control' ? 'max-age=3600' : value);
      next();
    });
  },
};

export default defineConfig({
  test: {
    projects: [
      {
        extends: './vite.config.ts',
        plugins: [keepModules],
        test: {
          name: 'browser',
          include: ['{www,common}/**/*.test.ts'],
          // Other tests may keep the machine busy. The setup gives the other ways to wait the same time.
          expect: { poll: { timeout: 30_000 } },
          setupFiles: ['./scripts/patience.ts', './scripts/freshdevice.ts'],
          testTimeout: 150_000,
          // What needed a second try is marked in the report.
          retry: 1,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            viewport: { width: 390, height: 844 },
            instances: [{ browser: 'chromium' }],
            provider: playwright({
              launchOptions: {
                executablePath,
                args: [
                  '--use-fake-device-for-media-stream',
                  '--use-fake-ui-for-media-stream',
                  '--autoplay-policy=no-user-gesture-required',
                ],
              },
            }),
          },
        },
      },
      {
        plugins: [programs()],
        test: {
          name: 'node',
          include: ['service/**/*.test.ts', 'scripts/**/*.test.ts'],
          environment: 'node',
          expect: { poll: { timeout: 30_000 } },
          // Each file has a service and a data folder of its own; the program itself needs to load only once a worker.
          isolate: false,
          testTimeout: 120_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
});
