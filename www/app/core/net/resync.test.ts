import { expect, test } from 'vitest';
import { Line, service, until } from '../standin';
import { state } from '../state';
import { firstChats } from './resync';
import { socket } from './socket';

test('a start that has a list to show asks for the chats once, over the connection', async () => {
  state.me = { id: 1, name: 'Я' };
  state.chatsLoaded = true;
  socket.open();
  const loading = firstChats();
  expect(service.open).toEqual([]);
  Line.last.accept();
  await until(() => expect(service.open.length).toBeGreaterThan(0));
  (await service.next('GET /api/chats')).answer([]);
  await loading;
  // `ws:open` also runs `catchUp`, which skips its own load because `starting` is still true then.
  expect(service.log.filter((line) => line === 'GET /api/chats')).toHaveLength(1);

  // With `starting` false again, reopening makes `catchUp` load the chats.
  Line.last.close();
  await until(() => expect(Line.last.readyState).toBe(0));
  Line.last.accept();
  (await service.next('GET /api/chats')).answer([]);
});
