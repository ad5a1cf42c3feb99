import { ignore, lazy } from '#core/async';
import { bus } from '#core/bus';
import { goOnWith } from '#core/device/begunwork';
import { loadAhead } from '#kit/shell';
import { openChat } from './screens';

bus.on('open:chat', (id) => void openChat(id));
bus.on('open:message', ({ chat_id, id }) => void openChat(chat_id, null, { jumpTo: id }));

// What most people tap first: it is made of many parts, and a slow line would take seconds to bring them then.
loadAhead(() => import('./open'));
loadAhead(() => import('./menu/menu'));

const load = lazy(() => import('./composer/draftsync'));

let started = false;
// What is written on one device goes on with on another.
bus.on('start:online', () => {
  started = true;
  void load().then(({ syncDrafts }) => syncDrafts());
});
bus.on('resync', () => started && void load().then(({ catchUpDrafts }) => catchUpDrafts()));
bus.on('outbox:refused', () => void load().then(({ tellMarked }) => tellMarked()));
bus.on('ws:draft', (draft) => void load().then(({ takeDraft }) => takeDraft(draft)));

goOnWith('pack', async () => (await import('./panel/addpictures')).resumePictures);

bus.on('outbox:files', (waiting) => {
  // Should this part not load, the outbox may ask once more a little later.
  const again = () => setTimeout(() => void import('#core/messages/outbox').then(({ endFiles }) => endFiles(waiting.key)), 5000);
  import('./sending/resume').then(({ resume }) => resume(waiting)).catch(again);
});
// Should this part not load, the next start tries it once more.
bus.on('outbox:held', ({ waiting, error }) => {
  import('./sending/refused').then(({ letDecide }) => letDecide(waiting, error)).catch(ignore);
});
