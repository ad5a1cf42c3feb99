import { copyText } from '#kit/clipboard';

/**
 * What a tap on drawn text does by itself: hidden words show at the first one, code is copied. Answers whether it did
 * something. Links are the whole page's matter.
 */
export function tapText(target: Element): boolean {
  const hidden = target.closest('.spoiler:not(.on)');
  const code = target.closest('[data-copy]');
  hidden?.classList.add('on');
  if (code && !hidden) void copyText(code.textContent);
  return !!(hidden ?? code);
}
