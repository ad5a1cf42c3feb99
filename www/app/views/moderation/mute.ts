/*
 * Restricts a member's writing in a chat, or lifts the restriction. A sheet gives the period in
 * minutes; a real period then needs a reason from a dialog, which sends the request itself, while
 * lifting is sent at once.
 */
import { quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { Chat, User } from '#common/types';
import { api } from '#core/api';
import { showError } from '#kit/actions';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $ } from '#kit/html';
import { type ActionItem, actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';

/**
 * Must not be 0: `muteMember` takes a falsy choice for a dismissed sheet.
 */
const LIFT = -1;

/** Values in minutes. */
const PERIODS: ActionItem<number>[] = [
  { label: 'На 1 час', icon: 'clock', value: 60 },
  { label: 'На 1 день', icon: 'clock', value: 1440 },
  { label: 'На неделю', icon: 'clock', value: 10_080 },
  { label: 'Навсегда', icon: 'lock', value: 525_600 },
  { label: 'Снять ограничение', icon: 'check', value: LIFT },
];

/**
 * Resolves with the trimmed reason, or null after Cancel.
 */
const askReason = (send: (reason: string) => Promise<unknown>): Promise<string | null> =>
  modal({
    title: 'Причина',
    html: field('reason', 'Причина (видна в чате)', { max: LENGTHS.reason }),
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Ограничить', cls: 'danger', send, collect: (dialog) => $<HTMLInputElement>('input', dialog)!.value.trim() },
    ],
  });

export async function muteMember(chat: Chat, member: User): Promise<void> {
  const minutes = await actionSheet(PERIODS, `Запретить ${member.name} писать в ${quoted(chat.title)}`);
  if (!minutes) return;
  const send = (reason: string) => api.post(`/api/chats/${chat.id}/mute/${member.id}`, { minutes, reason });
  if (minutes !== LIFT) {
    // An empty reason is valid, so the result is compared with null and not tested for truth.
    if ((await askReason(send)) !== null) toast('Пользователь ограничен');
    return;
  }
  try {
    // No dialog is open on this path to show a failure, hence the `catch` around it.
    await send('');
    toast('Ограничение снято');
  } catch (error) {
    showError(error);
  }
}
