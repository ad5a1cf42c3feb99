/*
 * Asks in a dialog whether to connect again; a falsy answer, such as the null of the first button,
 * changes nothing.
 */
import { socket } from '#core/net/socket';
import { modal } from './dialog';

export async function offerReconnect(): Promise<void> {
  const again = await modal({
    title: 'Соединение',
    text: 'Подключаемся к Vantiro. Если связь плохая, приложение само переключится на запасной сервер.',
    buttons: [
      { label: 'Закрыть', value: null },
      { label: 'Переподключить', cls: 'primary' },
    ],
  });
  if (again) socket.reconnectNow();
}
