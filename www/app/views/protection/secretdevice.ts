import { initE2E, isThisDevice } from '#core/secret/devicekey';
import { state } from '#core/state';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';

/** Makes this device the one that receives secret messages. */
export async function moveSecretChats(): Promise<void> {
  const text =
    'Новые секретные сообщения будут шифроваться для этого устройства. Сообщения, отправленные на другое устройство раньше, здесь не откроются.';
  const { me } = state;
  if (!me || !(await confirmDlg('Секретные чаты на этом устройстве', text, 'Использовать здесь'))) return;
  await initE2E(me, true);
  toast((await isThisDevice(me)) ? 'Готово' : 'Не удалось перенести секретные чаты. Попробуйте ещё раз');
}
