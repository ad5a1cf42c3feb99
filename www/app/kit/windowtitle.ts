import { $, $$ } from './html';
import { isShut } from './overlays';

/** Names the open page in the window's title, except while it is locked and for pages with `data-covert`. */
export function nameWindow(): void {
  const page = $$('#app > .page:not([inert])').at(-1);
  const place = page ? !('covert' in page.dataset) && page.ariaLabel : $('.tab.active')?.ariaLabel;
  document.title = place && !isShut() ? `${place} · Vantiro` : 'Vantiro';
}
