import type { Message } from '#common/types';
import { renderBar } from '../composer/bar';
import { updateRow } from '../list/draw';
import type { ChatView } from '../view';
import { openedIn, shownOf } from './shown';

const load = () => import('#core/secret/payload');

/** Decrypts a message and draws it anew, if its row is still there by then. */
export async function reveal(view: ChatView, message: Message): Promise<void> {
  const { id } = message;
  if (!id) return;
  const { decryptView } = await load();
  openedIn(view).set(id, await decryptView(message, view.id));
  // A draft from an earlier visit may answer it.
  if (view.writing.follow(shownOf(view, message))) renderBar(view);
  redraw(view, id);
}

function redraw(view: ChatView, id: number): void {
  const message = view.drawn.get(id);
  if (!message || view.signal.aborted) return;
  // What takes the place of a placeholder is mostly higher, and the end of the list is to stay in sight.
  view.place.followEnd();
  updateRow(view, message);
}

/** Asks again for the files that couldn't be had. */
export async function retryFiles(view: ChatView): Promise<void> {
  const { UNAVAILABLE } = await load();
  for (const [id, { text }] of openedIn(view)) {
    if (typeof id !== 'number' || text !== UNAVAILABLE.text) continue;
    openedIn(view).delete(id);
    redraw(view, id);
  }
}
