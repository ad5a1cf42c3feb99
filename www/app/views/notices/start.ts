import { bus } from '#core/bus';

const load = () => import('./notices');

bus.on('ws:notify', (notice) => void load().then(({ showNotice }) => showNotice(notice)));
bus.on('ws:mention', (mention) => void load().then(({ showMention }) => showMention(mention)));
