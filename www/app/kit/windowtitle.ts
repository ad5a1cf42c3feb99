import { $, $$ } from './html';
import { isShut } from './overlays';

/** The window's title says where one is. Nothing is told of what a lock covers, nor of a page with `data-covert`. */
export function nameWindow(): void {
  const page = $$('#app > .page:not([inert])').at(-1);
  const place = page ? !('covert' in page.dataset) && page.ariaLabel : $('.tab.active')?.ariaLabel;
  document.title = place && !isShut() ? `${place} · Vantiro` : 'Vantiro';
}
