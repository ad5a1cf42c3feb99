import { defineConfig } from '@playwright/test';
import { findLightChromium } from './scripts/chromium.mjs';

export default defineConfig({
  testDir: 'tests',
  testMatch: '*.test.ts',
  fullyParallel: true,
  forbidOnly: !!process.env.CI,
  // A busy machine is no fault. What never comes ends a journey sooner, by the bounds below.
  timeout: 150_000,
  retries: 1,
  expect: { timeout: 15_000, toPass: { timeout: 60_000 } },
  use: {
    actionTimeout: 30_000,
    locale: 'ru-RU',
    viewport: { width: 390, height: 844 },
    // Pictures of every moment would cost a third of the time. The trace keeps the page itself.
    trace: { mode: 'retain-on-failure', screenshots: false },
    // On its first visit the worker fetches the whole application. Journeys that go on without a network allow it.
    serviceWorkers: 'block',
    // Everything is where it belongs at once, so a click needn't wait for it.
    contextOptions: { reducedMotion: 'reduce' },
    launchOptions: {
      executablePath: findLightChromium(),
      args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream', '--autoplay-policy=no-user-gesture-required'],
    },
  },
});
