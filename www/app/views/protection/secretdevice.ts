import type { Me } from '#common/types';
import { askPassword } from '#components/askpassword';
import { takeOver } from '#core/secret/devicekey';
import { state } from '#core/state';
import { toast } from '#kit/toast';

/** Makes this device the one that receives secret messages. */
export async function moveSecretChats(): Promise<void> {
  const text =
    'Новые секретные сообщения будут шифроваться для этого устройства. Сообщения, отправленные на другое устройство раньше, здесь не откроются.';
  const { me } = state;
  const send = (password: string) => takeOver(me as Me, password);
  if (me && (await askPassword('Секретные чаты на этом устройстве', { text, button: 'Использовать здесь', send }))) toast('Готово');
}
