import type { Layout, ServerData } from '#common/records/server';
import type { Chat } from '#common/types';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { ckeepTopics } from '#core/device/cache';
import { inTurn } from '#core/wishes';
import { showError } from '#kit/actions';
import { serverData } from './records';

/** An open server, as shared by its page and the channel manager. Code that changes something on the server calls `reload` afterwards. */
export interface ServerBase {
  chat: Chat;
  /** Missing until the first answer. */
  data?: ServerData;
  render(): void;
  /** Fetches the server's record again and draws it. */
  reload(): Promise<void>;
}

/** The number of requests sent for a server, and the number of the one whose answer is shown. */
const requests = new WeakMap<ServerBase, { asked: number; shown: number }>();
const requestsOf = (server: ServerBase) => {
  if (!requests.has(server)) requests.set(server, { asked: 0, shown: 0 });
  return requests.get(server)!;
};

function take(server: ServerBase, data: ServerData): void {
  server.chat = data.chat = upsertChat(data.chat);
  server.data = data;
  void ckeepTopics(data.chat.id, data.channels);
}

/** Fetches a server's record. An answer that arrives after a newer one is dropped. The caller handles errors. */
export async function fetchServer(server: ServerBase): Promise<ServerData> {
  const count = requestsOf(server);
  const mine = ++count.asked;
  const data = await api.get(`/api/servers/${server.chat.id}`, { as: serverData });
  if (mine > count.shown) {
    count.shown = mine;
    take(server, data);
  }
  return server.data ?? data;
}

/**
 * Saves a new order of categories and channels. `change` gets the service's latest record, so the second of two quick
 * steps builds on the first. Returns whether the order was saved.
 */
export async function saveLayout(server: ServerBase, change: (data: ServerData) => Layout | null): Promise<boolean> {
  const { id } = server.chat;
  try {
    return await inTurn(`layout ${id}`, async () => {
      const layout = server.data && change(server.data);
      if (!layout) return false;
      const { categories, channels } = server.data!;
      const seen = { categories, channels: channels.map((one) => ({ id: one.id, category: one.category })) };
      const data = await api.post(`/api/servers/${id}/layout`, { ...layout, seen }, { as: serverData });
      const count = requestsOf(server);
      count.shown = ++count.asked;
      take(server, data);
      server.render();
      return true;
    });
  } catch (error) {
    showError(error);
    return false;
  }
}
