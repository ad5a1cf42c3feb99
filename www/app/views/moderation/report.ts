/*
 * Takes a complaint in two steps: a sheet with the reasons, then a dialog for an optional comment.
 * The dialog sends the request itself through the callback it gets, and the thanks appear only
 * after that has succeeded.
 */
import { quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import { REASONS, type Reason } from '#common/people/reasons';
import type { Reported } from '#common/records/moderation';
import { api } from '#core/api';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $ } from '#kit/html';
import type { IconName } from '#kit/icons';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';

/**
 * Typed by `Reason`, so a new reason won't compile until it has an icon here.
 */
const SIGNS: Record<Reason, IconName> = {
  spam: 'megaphone',
  fraud: 'coins',
  abuse: 'flag',
  violence: 'flame',
  porn: 'eyeOff',
  drugs: 'shield',
  fake: 'user',
  copyright: 'copy',
  other: 'more',
};

const ON: Record<Reported, string> = { message: 'сообщение', post: 'пост', user: 'пользователя', chat: 'сообщество' };

const askComment = (send: (comment: string) => Promise<unknown>): Promise<string | null> =>
  modal({
    title: 'Жалоба',
    text: 'Опишите, что не так (необязательно). Модераторы рассмотрят жалобу и примут меры.',
    html: field('comment', 'Комментарий', { lines: true, max: LENGTHS.report }),
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Отправить', cls: 'primary', send, collect: (dialog) => $<HTMLTextAreaElement>('textarea', dialog)!.value.trim() },
    ],
  });

export async function reportSheet(kind: Reported, id: number, title = ''): Promise<void> {
  // Drops `fake` unless a person is reported: a post or chat is offered the other reasons, in the
  // order of `REASONS`.
  const fitting = (Object.keys(REASONS) as Reason[]).filter((value) => value !== 'fake' || kind === 'user');
  const reasons = fitting.map((value) => ({ value, label: REASONS[value], icon: SIGNS[value] }));
  // An empty title adds nothing, not even the space before the quotes.
  const reason = await actionSheet(reasons, `Пожаловаться на ${ON[kind]}${title && ` ${quoted(title)}`}`);
  if (!reason) return;
  const sent = await askComment((comment) => api.post('/api/reports', { kind, id, reason, comment }));
  // Null means cancelled. An empty string is a complaint without a comment and goes on to the
  // thanks.
  if (sent === null) return;
  haptic(20);
  toast('Спасибо! Жалоба отправлена модераторам');
}
