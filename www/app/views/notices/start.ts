// what pops up: messages, requests, news

import { lazy } from '#core/async';
import { bus } from '#core/bus';

// What pops up loads with the first thing that does. Messages come often, and each import() has its price.
const messages = lazy(() => import('./messages'));
const load = lazy(() => import('./notices'));
bus.on('msg:notify', (news) => void messages().then(({ showMessage }) => showMessage(news)));
bus.on('ws:friend', (news) => void load().then(({ showFriend }) => showFriend(news)));
bus.on('ws:notify', (notice) => void load().then(({ showNotice }) => showNotice(notice)));
bus.on('ws:mention', (mention) => void load().then(({ showMention }) => showMention(mention)));
