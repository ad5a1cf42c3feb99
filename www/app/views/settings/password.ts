/*
 * Holds the dialogs for changing the password and for deleting the account. Deletion goes in two
 * steps, first the money left in the wallet and then the password, and a refusal at either step
 * stops it. deleteAccount reports the outcome as a boolean and leaves signing out to its caller.
 */
import { coins } from '#common/money';
import { askPassword } from '#components/askpassword';
import { refreshBalance } from '#core/account/wallet';
import { api } from '#core/api';
import { modal } from '#kit/dialog';
import { during } from '#kit/during';
import { field } from '#kit/form';
import { $, html } from '#kit/html';
import { toast } from '#kit/toast';
import { openWallet, reviewPasskeys } from '#screens';

export async function changePassword(): Promise<void> {
  const changed = await modal<{ old: string; password: string }>({
    title: 'Смена пароля',
    html: html`
      ${field('old', 'Текущий пароль', { type: 'password', autocomplete: 'current-password' })}
      ${field('password', 'Новый пароль (от 8 символов)', { type: 'password', autocomplete: 'new-password' })}`,
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Сменить',
        cls: 'primary',
        // Reads the inputs by the names given to field() above. The object it returns is the body
        // that send() posts, so its keys must match what the service expects.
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
  // Cancelling gives null, so the passkeys are brought up for review just after a real change.
  if (changed) await reviewPasskeys();
}

/** Warns about money in the wallet, which would be lost with the account. Returns whether to go on. */
async function leavesMoney(): Promise<boolean> {
  const wallet = await during('Проверяем счёт…', () => refreshBalance());
  // An unknown balance counts as a reason to stop: without this the account could be deleted along
  // with money the user wasn't told about.
  if (!wallet) {
    toast('Не удалось проверить счёт. Попробуйте ещё раз');
    return false;
  }
  const { balance: rubles } = wallet;
  if (rubles <= 0) return true;
  const choice = await modal<'wallet' | 'leave'>({
    title: `На счёте ${coins(rubles)}`,
    text: 'Вместе с аккаунтом эти деньги пропадут. Сначала выведите их или переведите друзьям.',
    buttons: [
      { label: 'Всё равно удалить', value: 'leave', cls: 'danger' },
      { label: 'Вывести деньги', value: 'wallet', cls: 'primary' },
    ],
  });
  if (choice === 'wallet') void openWallet();
  // Going on takes an explicit 'leave'. Choosing the wallet opens it and returns false, so the
  // deletion ends there.
  return choice === 'leave';
}

/** Deletes the account, after asking for its password. */
export async function deleteAccount(): Promise<boolean> {
  if (!(await leavesMoney())) return false;
  const password = await askPassword('Удалить аккаунт?', {
    text: 'Все ваши сообщения, посты и данные будут удалены безвозвратно. Введите пароль для подтверждения.',
    button: 'Удалить',
    danger: true,
    // The request is made from within the password prompt, with the password just typed.
    send: (password) => api.del('/api/me', { password }),
  });
  // Reduces the result to a boolean, so the password itself isn't passed on to the caller.
  return !!password;
}
