import { lazy } from '#core/async';
import { bus } from '#core/bus';
import { openChat } from './screens';

bus.on('open:chat', (id) => void openChat(id));

const load = lazy(() => import('./composer/draftsync'));

// What is written on one device goes on with on another.
bus.on('start:online', () => void load().then(({ syncDrafts }) => syncDrafts()));
bus.on('ws:draft', (draft) => void load().then(({ takeDraft }) => takeDraft(draft)));
