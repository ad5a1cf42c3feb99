// what pops up: messages, requests, news

import { lazy } from '#core/async';
import { bus } from '#core/bus';
import { markForWorker } from '#core/device/workermarks';
import { settings } from '#core/settings';

// What pops up loads with the first thing that does. Messages come often, and each import() has its price.
const messages = lazy(() => import('./messages'));
const load = lazy(() => import('./notices'));
bus.on('msg:notify', (news) => void messages().then(({ showMessage }) => showMessage(news)));
bus.on('ws:friend', (news) => void load().then(({ showFriend }) => showFriend(news)));
bus.on('ws:notify', (notice) => void load().then(({ showNotice }) => showNotice(notice)));

/** What the worker was told last: a slider changes the settings with each of its steps. */
let told = '';
const tellWorker = () => {
  const { preview, sounds, vibrate } = settings;
  if (told === (told = [preview, sounds, vibrate].join())) return;
  markForWorker('wordless', !preview);
  markForWorker('soundless', !sounds);
  markForWorker('still', !vibrate);
};
bus.on('start:online', tellWorker);
bus.on('settings', tellWorker);
bus.on('ws:mention', (mention) => void load().then(({ showMention }) => showMention(mention)));
