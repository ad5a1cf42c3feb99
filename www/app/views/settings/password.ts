import { askPassword } from '#components/askpassword';
import { api } from '#core/api';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $, html } from '#kit/html';
import { toast } from '#kit/toast';

export async function changePassword(): Promise<void> {
  await modal<{ old: string; password: string }>({
    title: 'Смена пароля',
    html: html`
      ${field('old', 'Текущий пароль', { type: 'password', autocomplete: 'current-password' })}
      ${field('password', 'Новый пароль (от 8 символов)', { type: 'password', autocomplete: 'new-password' })}`,
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Сменить',
        cls: 'primary',
        collect(dialog) {
          const value = (name: string) => $<HTMLInputElement>(`[name="${name}"]`, dialog)!.value;
          return { old: value('old'), password: value('password') };
        },
        async send(wanted) {
          await api.post('/api/me/password', wanted);
          toast('Пароль изменён');
        },
      },
    ],
  });
}

/** Takes everything of the user out of the service, once they have typed their password. */
export async function deleteAccount(): Promise<boolean> {
  const password = await askPassword('Удалить аккаунт?', {
    text: 'Все ваши сообщения, посты и данные будут удалены безвозвратно. Введите пароль для подтверждения.',
    button: 'Удалить',
    danger: true,
    send: (password) => api.del('/api/me', { password }),
  });
  return !!password;
}
