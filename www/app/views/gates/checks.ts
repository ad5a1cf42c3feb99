import type { Me } from '#common/types';
import { keepMe } from '#core/account/me';
import { api } from '#core/api';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { untilAnswered } from '#core/net/untilanswered';
import { state } from '#core/state';
import { modal } from '#kit/dialog';
import { toast } from '#kit/toast';
import { emailGate } from './mail';

/** Shows the questions that the service has for the signed-in user, once after each start. */
export async function afterBoot(): Promise<void> {
  try {
    // The stored profile may be from the last visit.
    keepMe(await untilAnswered(() => api.get<Me>('/api/me')));
  } catch {
    return;
  }
  if (state.me?.mail_required && !(await emailGate())) return;
  if (state.me?.earn_asked === false) await offerEarning();
}

async function offerEarning(): Promise<void> {
  const join = await modal<boolean>({
    title: 'Хотите зарабатывать? 💸',
    text: 'В Vantiro есть общий чат, где за активное общение начисляются рубли на ваш кошелёк. Их можно вывести. Присоединиться?',
    buttons: [
      { label: 'Нет, спасибо', value: false },
      { label: 'Да, хочу', value: true, cls: 'primary' },
    ],
    unasked: true,
  });
  try {
    const { chat_id } = await api.post<{ chat_id?: number }>('/api/earn/choice', { join: !!join });
    if (state.me) keepMe({ ...state.me, earn_asked: true });
    if (!join || !chat_id) return;
    toast('Готово! Чат заработка появился в списке');
    after(400, () => bus.emit('open:chat', chat_id));
  } catch {
    // After a failure, the next start asks again.
  }
}
