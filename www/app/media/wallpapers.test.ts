/*
 * Checks which style text `wallpaperCss` gives for wallpaper names, including names that must fall
 * back to the default. The last test also puts the text on an element, because only the computed
 * style shows how the browser reads it. Storage, the class on the root element and the layer are
 * shared by all tests, so the hook resets them after each one.
 */
import '/www/styles/index.css';
import { afterEach, expect, test } from 'vitest';
import { mediaUrl } from '#core/address';
import { wallpaperCss } from './wallpapers';

const layer = document.createElement('div');

afterEach(() => {
  localStorage.removeItem('qx_shop_bgs');
  document.documentElement.classList.remove('lite');
  layer.remove();
});

const USUAL = 'background: var(--vq-wall)';

// A missing angle becomes NaN, and `Infinity` isn't finite either, so both rows expect `0deg`.
test.each([
  ['grad:#7a55ff,#2f9bff,160', 'background: linear-gradient(160deg, #7a55ff, #2f9bff)'],
  ['grad:#7A55FF,#2f9bff', 'background: linear-gradient(0deg, #7A55FF, #2f9bff)'],
  ['grad:#7a55ff,#2f9bff,Infinity', 'background: linear-gradient(0deg, #7a55ff, #2f9bff)'],
  ['grad:#75f,#2f9,160', USUAL],
  ['grad:red,#2f9bff;position:fixed,1', USUAL],
  ['none', 'background: var(--chat-bg, var(--bg2))'],
  ['shop:rain', 'background: linear-gradient(#123, #456)'],
  ['shop:sly', USUAL],
  ['shop:other', USUAL],
  ['shop:', USUAL],
  // Names of `Object.prototype` are no wallpapers.
  ['constructor', USUAL],
  ['shop:constructor', USUAL],
  ['custom', USUAL],
  // A picture from another server would tell its owner who sees it.
  ['custom:https://sly.example/eye.png', USUAL],
  ['custom://sly.example/eye.png', USUAL],
  ['custom:data:text/html,x', USUAL],
  ['nothing of ours', USUAL],
  ['', USUAL],
  [null, USUAL],
])('the wallpaper %s', (name, css) => {
  // `sly` is stored like an owned item, but its semicolon makes it no valid `background` value.
  localStorage.setItem('qx_shop_bgs', JSON.stringify({ rain: 'linear-gradient(#123, #456)', sly: 'red; position: fixed' }));
  expect(wallpaperCss(name)).toBe(css);
});

test('a picture of the service comes from where the service is', () => {
  expect(wallpaperCss('custom:/uploads/lake.jpg')).toContain(`url("${mediaUrl('/uploads/lake.jpg')}")`);
});

test('an address stays inside its style, and what moves brings its motion', () => {
  document.body.append(layer);
  layer.style.cssText = wallpaperCss('custom:data:image/png,");position:fixed;x:url("\n');
  const { backgroundImage, position } = getComputedStyle(layer);
  expect(backgroundImage).toContain('position:fixed');
  // `static` is the initial value, so the address has added no declaration of its own.
  expect(position).toBe('static');
  layer.style.cssText = wallpaperCss('anim_lava');
  expect(getComputedStyle(layer).animationName).toBe('wpDrift');
  // The inline style still names the animation, so only an `!important` rule can stop it.
  document.documentElement.classList.add('lite');
  expect(getComputedStyle(layer).animationName).toBe('none');
});
