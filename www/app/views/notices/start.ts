// what pops up: messages, requests, news

import { bus } from '#core/bus';

// What pops up loads with the first thing that does.
const load = () => import('./notices');
bus.on('msg:notify', (news) => void import('./messages').then(({ showMessage }) => showMessage(news)));
bus.on('ws:friend', (news) => void load().then(({ showFriend }) => showFriend(news)));
bus.on('ws:notify', (notice) => void load().then(({ showNotice }) => showNotice(notice)));
bus.on('ws:mention', (mention) => void load().then(({ showMention }) => showMention(mention)));
