import { inBackground } from '#core/platform';
import { isStill } from './motion';

/** The colours of names go round once in this time. */
const ROUND = 4000;
/** In colours this soft nobody sees the steps. An animation would have every frame drawn for as long as one such name is in view. */
const STEP = 100;

const sheet = new CSSStyleSheet();
sheet.insertRule('.nm {}');
document.adoptedStyleSheets.push(sheet);
const { style } = sheet.cssRules[0] as CSSStyleRule;
const names = document.getElementsByClassName('nm');

setInterval(() => {
  if (inBackground() || isStill() || document.documentElement.classList.contains('lite')) return;
  // Those on other tabs are hidden.
  if ([...names].every((name) => name.closest('.tab:not(.active)'))) return;
  style.backgroundPosition = `${(-200 * (Date.now() % ROUND)) / ROUND}% 0`;
}, STEP);
