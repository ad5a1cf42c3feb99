import { inBackground } from '#core/platform';
import { isStill } from './motion';
import { isScrolling } from './scrolling';

/** The colours of premium names come round once in this time, in ms. */
const ROUND = 4000;
/**
 * How often the colours move, in ms. Nobody sees the steps, and a CSS animation would redraw every frame while such a name is visible.
 */
const STEP = 100;

const sheet = new CSSStyleSheet();
sheet.insertRule('.nm {}');
document.adoptedStyleSheets.push(sheet);
const { style } = sheet.cssRules[0] as CSSStyleRule;
const names = document.getElementsByClassName('nm');

/** Whether a name is visible: not in another tab, under a page or scrolled away. The check that needs the layout comes last. */
function inSight(name: Element): boolean {
  if (name.closest('[inert], .tab:not(.active)')) return false;
  const { top, bottom } = name.getBoundingClientRect();
  return bottom > Math.max(0, top) && top < innerHeight;
}

/** After how many steps to look for visible names again: each search makes the browser lay out the page. */
const LOOKS = 10;

let step = 0;
let seen = false;
let place = 0;

setInterval(() => {
  if (inBackground() || isScrolling() || isStill() || document.documentElement.classList.contains('lite')) return;
  if (step++ % LOOKS === 0) seen = [...names].some(inSight);
  if (!seen) return;
  place = (place + STEP) % ROUND;
  style.backgroundPosition = `${(-200 * place) / ROUND}% 0`;
}, STEP);
