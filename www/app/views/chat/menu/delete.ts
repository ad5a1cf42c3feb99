import { plural } from '#common/format';
import type { Message } from '#common/types';
import { api } from '#core/api';
import { latest } from '#core/async';
import { showError } from '#kit/actions';
import { modal } from '#kit/dialog';
import { toast } from '#kit/toast';
import type { ChatView } from '../view';

/** The word for "everybody" in this chat. */
function everyone({ chat, isChannel }: ChatView): string {
  if (chat.type === 'private' || chat.type === 'secret') return 'у обоих';
  return isChannel ? 'у всех подписчиков' : 'у всех';
}

/** Whether the service lets the user delete these messages for everybody; undefined when it didn't answer. */
const mayForAll = (ids: number[]): Promise<boolean | undefined> =>
  // Without an answer in 4 seconds, the dialog offers only what is always allowed.
  api.post<{ for_all?: boolean }>('/api/messages/delete-check', { ids }, { signal: AbortSignal.timeout(4000) }).then(
    (answer) => !!answer.for_all,
    () => undefined,
  );

let ahead: { id: number; answer: Promise<boolean | undefined> } | undefined;

/** Asks while the menu of a message is still open, so that the dialog shows without delay. */
export function askAhead(id: number): void {
  ahead = { id, answer: mayForAll([id]) };
}

const begin = latest();

/** Asks for whom to delete the messages, and returns whether they were deleted. Their rows go with the service's frame. */
export async function deleteDialog(view: ChatView, messages: Message[]): Promise<boolean> {
  const ids = messages.map((message) => message.id).filter((id) => id !== null);
  if (!ids.length) return false;
  const current = begin();
  const known = ids.length === 1 && ahead?.id === ids[0] ? ahead.answer : undefined;
  ahead = undefined;
  const forAll = (await known) ?? (await mayForAll(ids));
  if (!current() || !view.onTop) return false;
  const cancel = { label: 'Отмена', value: null };
  const own = { label: 'Удалить у меня', value: 'me' as const, cls: forAll ? ('secondary' as const) : ('danger' as const) };
  const all = { label: `Удалить ${everyone(view)}`, value: 'all' as const, cls: 'danger' as const };
  const choice = await modal<'me' | 'all' | null>({
    title: ids.length === 1 ? 'Удалить сообщение?' : `Удалить ${plural(ids.length, 'сообщение', 'сообщения', 'сообщений')}?`,
    text: forAll ? 'Можно удалить только у себя или сразу у всех.' : 'Сообщение пропадёт только у вас.',
    buttons: view.chat.saved ? [cancel, { ...all, label: 'Удалить' }] : forAll ? [cancel, own, all] : [cancel, own],
  });
  if (!choice) return false;
  try {
    const { denied } = await api.post<{ denied?: number }>('/api/messages/delete', { ids, for_all: choice === 'all' });
    if (denied) toast(`Часть сообщений нельзя удалить у всех (${denied})`);
    return true;
  } catch (error) {
    showError(error);
    return false;
  }
}
