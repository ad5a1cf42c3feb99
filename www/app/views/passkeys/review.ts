/*
 * Offers to delete the account's passkeys, all or none. It loads the list, ends silently when that
 * is empty, and names each key with its age so that the user can spot an unfamiliar one.
 */
import { ago, quoted } from '#common/format';
import { api } from '#core/api';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';
import { passkeys } from './sign';

/** Lists the passkeys after a change of the password, and offers to delete them. */
export async function reviewPasskeys(): Promise<void> {
  const { list } = await api.get('/api/passkeys', { as: passkeys });
  if (!list.length) return;
  const named = list.map(({ name, created_at }) => `${quoted(name || 'Ключ доступа')} (создан ${ago(created_at)})`);
  const text = `Без пароля в аккаунт по-прежнему можно войти с ключами: ${named.join(', ')}. Если среди них есть незнакомый или пароль знал кто-то ещё, удалите их.`;
  if (!(await confirmDlg('Удалить ключи доступа?', text, 'Удалить', true))) return;
  // Sends the ids the dialog has named, so a key added in the meantime isn't deleted unseen.
  await api.post('/api/passkeys/delete', { ids: list.map(({ id }) => id) });
  toast('Ключи доступа удалены');
}
