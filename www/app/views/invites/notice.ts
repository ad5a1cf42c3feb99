import { quoted } from '#common/format';
import type { Events } from '#core/events';
import { maskOf } from '#core/messages/preview';
import { state } from '#core/state';
import { toast } from '#kit/toast';

/** Tells whoever decides that somebody waits to be let in. Of a protected chat, nothing is named. */
export function tellRequest({ chat_id, title, user }: Events['ws:join_request']): void {
  const masked = maskOf(state.chats.get(chat_id) ?? {});
  toast(masked ? '🔒 Новая заявка на вступление' : `${user?.name || 'Кто-то'} хочет вступить в ${quoted(title)}`, 3500);
}
