import { $$ } from './html';
import { toast } from './toast';

/** Messages that a foreign page in a frame may send: so many at once, and then so many a second. Animations send some 100. */
const AT_ONCE = 1000;
const A_SECOND = 200;

const talkers = new WeakMap<Window, { left: number; at: number }>();

function isTooMuch(page: Window): boolean {
  const now = performance.now();
  const { left, at } = talkers.get(page) ?? { left: AT_ONCE, at: now };
  const rest = Math.min(AT_ONCE, left + ((now - at) / 1000) * A_SECOND) - 1;
  talkers.set(page, { left: rest, at: now });
  return rest < 0;
}

/** Removes the frame of a page that floods the application with messages, which would freeze it. Its owner gets `expelled`. */
function guard(event: MessageEvent): void {
  let page = event.source as Window | null;
  if (!page || page === window || !('parent' in page)) return;
  // Frames inside a page count as that page.
  while (page.parent && page.parent !== window && page.parent !== page) page = page.parent;
  if (!isTooMuch(page)) return;
  const frame = $$('iframe').find((one) => (one as HTMLIFrameElement).contentWindow === page);
  if (!frame) return;
  event.stopImmediatePropagation();
  frame.dispatchEvent(new Event('expelled'));
  frame.remove();
  toast('Страница закрыта: она мешала Vantiro работать');
}
addEventListener('message', guard, { capture: true });
