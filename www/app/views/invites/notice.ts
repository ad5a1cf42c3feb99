import { quoted } from '#common/format';
import type { Events } from '#core/events';
import { maskOf } from '#core/messages/preview';
import { state } from '#core/state';
import { toast } from '#kit/toast';

/** Tells an administrator about a request to join. For a protected chat, names are hidden. */
export function tellRequest({ chat_id, title, user }: Events['ws:join_request']): void {
  const masked = maskOf(state.chats.get(chat_id) ?? {});
  toast(masked ? '🔒 Новая заявка на вступление' : `${user?.name || 'Кто-то'} хочет вступить в ${quoted(title)}`, 3500);
}
