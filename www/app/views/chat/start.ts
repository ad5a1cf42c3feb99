import { ignore, lazy } from '#core/async';
import { bus } from '#core/bus';
import { loadAhead } from '#kit/shell';
import { openChat } from './screens';

bus.on('open:chat', (id) => void openChat(id));
bus.on('open:message', ({ chat_id, id }) => void openChat(chat_id, null, { jumpTo: id }));

// Nearly everybody opens a chat first, and on a slow line its many modules would take seconds to load at that moment.
loadAhead(() => import('./open'));
loadAhead(() => import('./menu/menu'));

const load = lazy(() => import('./composer/draftsync'));

let started = false;
bus.on('start:online', () => {
  started = true;
  void load().then(({ syncDrafts }) => syncDrafts());
});
bus.on('resync', () => started && void load().then(({ catchUpDrafts }) => catchUpDrafts()));
bus.on('outbox:refused', () => void load().then(({ tellMarked }) => tellMarked()));
bus.on('ws:draft', (draft) => void load().then(({ takeDraft }) => takeDraft(draft)));

bus.on('outbox:files', (waiting) => {
  // If the module doesn't load, the outbox has to try these files again later.
  const again = () => setTimeout(() => void import('#core/messages/outbox').then(({ endFiles }) => endFiles(waiting.key)), 5000);
  import('./sending/resume').then(({ resume }) => resume(waiting)).catch(again);
});
// If the module doesn't load, the next start asks the user.
bus.on('outbox:held', ({ waiting, error }) => {
  import('./sending/refused').then(({ letDecide }) => letDecide(waiting, error)).catch(ignore);
});
