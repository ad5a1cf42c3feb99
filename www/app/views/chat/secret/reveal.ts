import type { Message } from '#common/types';
import { renderBar } from '../composer/bar';
import { updateRow } from '../list/draw';
import type { ChatView } from '../view';
import { openedIn, shownOf } from './shown';
import { foundAfterAll } from './unsure';

const load = () => import('#core/secret/payload');

/** Decrypts a message and redraws its row. */
export async function reveal(view: ChatView, message: Message): Promise<void> {
  const { id } = message;
  if (!id) return;
  const { decryptView } = await load();
  openedIn(view).set(id, { record: message, plain: await decryptView(message, view.id) });
  foundAfterAll(view, message);
  // A draft from an earlier visit may answer this message.
  if (view.writing.follow(shownOf(view, message))) renderBar(view);
  redraw(view, id);
}

export function redraw(view: ChatView, id: number): void {
  const message = view.drawn.get(id);
  if (!message || view.signal.aborted) return;
  // The decrypted message is usually higher than its placeholder, and the end of the list has to stay visible.
  view.place.followEnd();
  updateRow(view, message);
}

/** Tries again to load files that weren't available. */
export async function retryFiles(view: ChatView): Promise<void> {
  const { UNAVAILABLE } = await load();
  for (const [id, { plain }] of openedIn(view)) {
    if (typeof id !== 'number' || plain.text !== UNAVAILABLE.text) continue;
    openedIn(view).delete(id);
    redraw(view, id);
  }
}
