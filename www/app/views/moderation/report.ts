import { api } from '#core/api';
import { showError } from '#kit/actions';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $ } from '#kit/html';
import type { IconName } from '#kit/icons';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import type { Reason, Reported } from './types';

const REASONS: { value: Reason; label: string; icon: IconName }[] = [
  { value: 'spam', label: 'Спам', icon: 'megaphone' },
  { value: 'fraud', label: 'Мошенничество', icon: 'coins' },
  { value: 'abuse', label: 'Оскорбления и травля', icon: 'flag' },
  { value: 'violence', label: 'Насилие', icon: 'flame' },
  { value: 'porn', label: 'Порнография', icon: 'eyeOff' },
  { value: 'drugs', label: 'Наркотики', icon: 'shield' },
  { value: 'fake', label: 'Фейковый аккаунт', icon: 'user' },
  { value: 'copyright', label: 'Нарушение авторских прав', icon: 'copy' },
  { value: 'other', label: 'Другое', icon: 'more' },
];

const ON: Record<Reported, string> = { message: 'сообщение', post: 'пост', user: 'пользователя', chat: 'сообщество' };

const askComment = (): Promise<string | null> =>
  modal({
    title: 'Жалоба',
    text: 'Опишите, что не так (необязательно). Модераторы рассмотрят жалобу и примут меры.',
    html: field('comment', 'Комментарий', { lines: true, max: 500 }),
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Отправить', cls: 'primary', collect: (dialog) => $<HTMLTextAreaElement>('textarea', dialog)!.value.trim() },
    ],
  });

export async function reportSheet(kind: Reported, id: number, title = ''): Promise<void> {
  const reasons = REASONS.filter(({ value }) => value !== 'fake' || kind === 'user');
  const reason = await actionSheet(reasons, `Пожаловаться на ${ON[kind]}${title && ` «${title}»`}`);
  const comment = reason && (await askComment());
  if (!reason || comment === null) return;
  try {
    await api.post('/api/reports', { kind, id, reason, comment });
    haptic(20);
    toast('Спасибо! Жалоба отправлена модераторам');
  } catch (error) {
    showError(error);
  }
}
