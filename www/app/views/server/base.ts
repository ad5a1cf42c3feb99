import type { Layout, ServerData } from '#common/records/server';
import type { Chat } from '#common/types';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { ckeepTopics } from '#core/device/cache';
import { inTurn } from '#core/wishes';
import { showError } from '#kit/actions';
import { serverData } from './records';

/**
 * A server on a screen, as the pages and sheets around it know it: the page of the server is one, the list that orders its
 * channels another. Whatever changes something there calls `reload` afterwards.
 */
export interface ServerBase {
  chat: Chat;
  /** Missing until the first answer. */
  data?: ServerData;
  /** Draws again from `data`. */
  render(): void;
  /** Asks for the server again, and draws it. */
  reload(): Promise<void>;
}

/** How many requests for a server have left, and which one's answer it shows. */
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

/** Asks for a server's record. Whoever calls says what went wrong. An answer that a later one has overtaken changes nothing. */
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
 * Saves another order of a server's categories and channels. It is made from what the service said last, so that of two quick
 * steps the second goes on from the first. Tells whether it was saved.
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
