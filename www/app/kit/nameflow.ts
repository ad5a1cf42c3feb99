import { inBackground } from '#core/platform';
import { isStill } from './motion';
import { isScrolling } from './scrolling';

/** The colours of names go round once in this time. */
const ROUND = 4000;
/**
 * The colours move in steps of so many ms, which nobody sees in colours this soft. An animation would have every frame drawn for
 * as long as one such name is in view.
 */
const STEP = 100;

const sheet = new CSSStyleSheet();
sheet.insertRule('.nm {}');
document.adoptedStyleSheets.push(sheet);
const { style } = sheet.cssRules[0] as CSSStyleRule;
const names = document.getElementsByClassName('nm');

/**
 * Whether the user can see a name: not on another tab, under a page or scrolled away. The question that needs the layout comes
 * last.
 */
function inSight(name: Element): boolean {
  if (name.closest('[inert], .tab:not(.active)')) return false;
  const { top, bottom } = name.getBoundingClientRect();
  return bottom > Math.max(0, top) && top < innerHeight;
}

/** After so many steps the names in sight are looked for again: each search has the browser lay out the page. */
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
