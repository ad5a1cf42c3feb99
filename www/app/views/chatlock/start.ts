import { bus } from '#core/bus';

// What was open here before another tab or device protected it is to be shut as well.
bus.on('ws:chat', ({ locked, hidden }) => (locked || hidden) && void import('./opened'));
bus.on('ws:chatlock', ({ enabled }) => void import('./code').then(({ codeChanged }) => codeChanged(enabled)));
