// notifications about messages, requests and news

import { lazy } from '#core/async';
import { bus } from '#core/bus';
import { markForWorker } from '#core/device/workermarks';
import { settings } from '#core/settings';

// These modules load with the first notification. `lazy` remembers them, since each `import()` has a cost and messages come often.
const messages = lazy(() => import('./messages'));
const load = lazy(() => import('./notices'));
bus.on('msg:notify', (news) => void messages().then(({ showMessage }) => showMessage(news)));
bus.on('ws:friend', (news) => void load().then(({ showFriend }) => showFriend(news)));
bus.on('ws:notify', (notice) => void load().then(({ showNotice }) => showNotice(notice)));

/** The settings that the worker got last. Dragging a slider changes the settings with every step. */
let sent = '';
const tellWorker = () => {
  const { preview, sounds, vibrate } = settings;
  if (sent === (sent = [preview, sounds, vibrate].join())) return;
  markForWorker('wordless', !preview);
  markForWorker('soundless', !sounds);
  markForWorker('still', !vibrate);
};
bus.on('start:online', tellWorker);
bus.on('settings', tellWorker);
bus.on('ws:mention', (mention) => void load().then(({ showMention }) => showMention(mention)));
