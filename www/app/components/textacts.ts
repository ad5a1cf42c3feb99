import { copyText } from '#kit/clipboard';

/**
 * Handles taps on a text: shows spoilers and copies code. Returns whether it did. Links are handled for the whole page, in
 * `start/handlers.ts`.
 */
export function tapText(target: Element): boolean {
  const hidden = target.closest('.spoiler:not(.on)');
  const code = target.closest('[data-copy]');
  hidden?.classList.add('on');
  if (code && !hidden) void copyText(code.textContent);
  return !!(hidden ?? code);
}
