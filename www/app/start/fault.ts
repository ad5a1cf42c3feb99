import { api } from '#core/api';
import { cclear } from '#core/device/cache';
import { databaseWakes } from '#core/device/database';
import { ls } from '#core/ls';
import { type Act, onActs, reportedErrors } from '#kit/actions';
import { $, fill, type Html, h, html } from '#kit/html';

export function dropSplash(): void {
  const splash = $('.splash');
  splash?.classList.add('leave');
  setTimeout(() => splash?.remove(), 600);
}

/** Shown in place of the application when it can't start. */
function showFault(sign: string, title: string, text: string, other: Html | null = null, acts: Record<string, Act> = {}): void {
  const fault = h(html`
    <div class="empty start-fault">
      <span class="start-icon">${sign}</span><h3>${title}</h3><p>${text}</p>
      <button class="btn primary" data-act="again">Повторить</button>${other}
    </div>`);
  onActs(fault, { again: () => location.reload(), ...acts });
  dropSplash();
  fill($('#app')!, fault);
}

/** There is no connection, and no profile on the device. The start goes on when the service answers. */
export function showOfflineFault(reason: string): void {
  showFault('📡', 'Нет соединения', reason);
  const again = () =>
    void api.get('/api/me').then(
      () => location.reload(),
      () => setTimeout(again, 5000),
    );
  setTimeout(again, 1000);
}

/** Deletes local data, which may be the cause of the fault. The session, the code and everything that the user wrote stay. */
async function startAfresh(): Promise<void> {
  for (const key of ls.keys('')) if (!/^(token$|accounts$|applock|begun_|outbox_|order_|drafts?_|read_|vanish)/.test(key)) ls.del(key);
  await cclear();
  location.reload();
}

export function showStartFault(error: unknown): void {
  console.error('the start failed', error);
  // A module failed to load, as when a phone changes networks.
  if (error instanceof Error && reportedErrors.has(error)) return showOfflineFault('Приложение загрузилось не целиком');
  showFault(
    '🛠',
    'Не получилось запуститься',
    'Если повтор не поможет, сбросьте то, что сохранено на этом устройстве. Чаты загрузятся заново, вход и черновики останутся.',
    html`<button class="btn" data-act="afresh">Сбросить и запустить</button>`,
    { afresh: () => void startAfresh() },
  );
}

/** The browser's storage doesn't answer, so the session can't be read. The start goes on when it does. */
export function showStorageFault(signIn: () => unknown): void {
  showFault(
    '🗄',
    'Хранилище браузера не отвечает',
    'В нём лежит и ваш вход. Обычно помогает перезапустить браузер. С чатами всё в порядке: они на сервере.',
    html`<button class="btn" data-act="signIn">Войти заново</button>`,
    { signIn },
  );
  void databaseWakes()?.then(() => $('.start-fault') && location.reload());
}
