// Draws the PNG icons in www/assets/pwa from www/icon.svg. Run it after changing that file.
import { readFileSync } from 'node:fs';
import { chromium } from 'playwright';
import { findChromium } from './chromium.mjs';

const tile = readFileSync('www/icon.svg', 'utf8');
// The system cuts the icon into its own shape, so the background fills the square.
const full = tile.replace(/ rx="230"/g, '').replace(/\s*<rect x="6".*\/>/, '');
const [mark] = tile.match(/d="M3 18[^"]*"/);
const white = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-4 -4 108 108"><path fill="#fff" ${mark}/></svg>`;

const ICONS = {
  'icon-192': [tile, 192],
  'icon-512': [tile, 512],
  'maskable-512': [full, 512],
  'apple-touch-icon': [full, 180],
  'badge-96': [white, 96],
};

const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage();
for (const [name, [drawing, size]] of Object.entries(ICONS)) {
  await page.setViewportSize({ width: size, height: size });
  await page.setContent(`<style>body { margin: 0 } svg { display: block; width: 100vw }</style>${drawing}`);
  await page.screenshot({ path: `www/assets/pwa/${name}.png`, omitBackground: true });
}
await browser.close();
