/*
 * Draws the settings page for the security of the account and the device, and runs the action
 * behind each row. `findOut` collects what has to be asked for into `known`, and `content` draws
 * the score and the rows from it, while the application's lock is read anew at each drawing. A
 * press goes through `follow`, which lets one action run at a time and then loads and draws
 * everything again. A `resync` event does the same loading while the page is open.
 */
import type { TwoFactorState } from '#common/records/protection';
import { subPage } from '#components/subpage';
import { lockCfg } from '#core/account/applock';
import { bioAvailable } from '#core/account/biometrics';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { e2eSupported, initE2E, isThisDevice } from '#core/secret/devicekey';
import { state } from '#core/state';
import { type Act, showError } from '#kit/actions';
import { type Html, html } from '#kit/html';
import { row, switchRow } from '#kit/rows';
import { haptic } from '#kit/touch';
import { blacklistPage, changePassword, lockNow, sessionsPage } from '#screens';
import { changeCode, chooseTimeout, flipBio, timeoutLabel, turnCode } from './applock';
import { type Protection, score } from './score';
import { moveSecretChats } from './secretdevice';
import { twoFactorPage } from './twofactor';
import './protection.css';

/**
 * Without a lock only the switch is drawn, since the other rows act on an existing code. The
 * biometrics row also needs a device that supports it.
 */
function appRows(): Html {
  const lock = lockCfg();
  return html`
    <h2 class="section">Вход в приложение</h2>
    <div class="list">
      ${switchRow('lock', 'Код-пароль', !!lock, { icon: 'lock', tint: 'blue', sub: lock ? 'Включён' : 'Запрашивать код при открытии приложения' })}
      ${
        lock &&
        html`
          ${bioAvailable() && switchRow('bio', 'Отпечаток пальца', !!lock.bio, { icon: 'fingerprint', tint: 'green', sub: 'Разблокировка биометрией' })}
          ${row('timeout', 'Автоблокировка', { icon: 'timer', tint: 'orange', sub: timeoutLabel(lock) })}
          ${row('change', 'Сменить код-пароль', { icon: 'key', tint: 'violet' })}
          ${row('now', 'Заблокировать сейчас', { icon: 'lock', tint: 'grey' })}`
      }
    </div>`;
}

function accountRows({ twofa, codesLeft }: Protection): Html {
  // Compared with undefined so that 0 is still shown, as `Включён · резервных кодов: 0`. The
  // number is left out only when it isn't known.
  const on = `Включён${codesLeft === undefined ? '' : ` · резервных кодов: ${codesLeft}`}`;
  return html`
    <h2 class="section">Аккаунт</h2>
    <div class="list">
      ${row('twofa', 'Двухэтапный вход', {
        icon: 'shield',
        tint: 'green',
        sub: twofa ? on : 'Пароль + код из приложения-аутентификатора',
        value: html`<span class="tag">${twofa ? 'Вкл.' : 'Выкл.'}</span>`,
      })}
      ${row('devices', 'Устройства', { icon: 'server', tint: 'cyan', sub: 'Где выполнен вход в аккаунт' })}
      ${row('password', 'Сменить пароль', { icon: 'key', tint: 'orange' })}
      ${row('block', 'Чёрный список', { icon: 'block', tint: 'red', sub: 'Заблокированные пользователи' })}
    </div>`;
}

function secretRows({ secretChats }: Protection): Html {
  // Undefined means not known yet and must not be drawn as a no, which would invite the user to
  // move the chats here.
  const here =
    secretChats === undefined
      ? 'Станет известно, когда появится соединение'
      : secretChats
        ? 'Да — новые секретные чаты шифруются для этого устройства'
        : 'Нет — нажмите, чтобы перенести секретные чаты сюда';
  return html`
    <h2 class="section">Секретные чаты</h2>
    <div class="list">${
      e2eSupported()
        ? row('secret', 'Это устройство для секретных чатов', {
            icon: 'lock',
            tint: 'green',
            sub: here,
            value: secretChats && html`<span class="tag">Да</span>`,
          })
        : row('none', 'Секретные чаты', { icon: 'lock', tint: 'grey', sub: 'Доступны в приложении Vantiro для Android' })
    }</div>
    <p class="note">Сообщения секретных чатов шифруются на устройствах собеседников и не хранятся на сервере в открытом виде. Ключи хранятся только на этом устройстве.</p>`;
}

const content = (known: Protection): Html => html`${score(known)}${appRows()}${accountRows(known)}${secretRows(known)}`;

/**
 * Whether this device receives the secret chats. The account's first device takes them over shortly after its start,
 * so this waits for that.
 */
async function hasSecretChats(): Promise<boolean | undefined> {
  const { me } = state;
  // Without support there is no key to prepare, so the answer is no at once.
  if (!me || !e2eSupported()) return false;
  await initE2E(me);
  return isThisDevice(me);
}

async function findOut(): Promise<Protection> {
  const { me } = state;
  // Both are asked for at the same time. A failed request becomes null, so the page can still be
  // drawn without a connection.
  const [answer, secretChats] = await Promise.all([api.get<TwoFactorState>('/api/me/2fa').catch(() => null), hasSecretChats()]);
  // An answer wins even when it is false: `enabled: false` gives false although `me.twofa` is
  // true. Only without an answer does the user's own record decide, and then `codesLeft` stays
  // undefined.
  return { twofa: answer?.enabled ?? !!me?.twofa, codesLeft: answer?.backup_left, secretChats };
}

/** The page about the security of the account and this device. */
export function openProtection(): void {
  // Undefined until the first load ends, and a spinner is drawn meanwhile. Later loads keep the
  // old rows in place until the new state is there.
  let known: Protection | undefined;
  const page = subPage(
    'Конфиденциальность и защита',
    () => (known ? content(known) : html`<span class="spin sec-wait"></span>`),
    Object.fromEntries(
      Object.entries({
        lock: turnCode,
        bio: flipBio,
        timeout: chooseTimeout,
        change: changeCode,
        now: lockNow,
        twofa: twoFactorPage,
        devices: sessionsPage,
        password: changePassword,
        block: blacklistPage,
        secret: moveSecretChats,
        // This row replaces the one for secret chats where they aren't supported. It has an action
        // name like the others, so it gets a handler that does nothing.
        none: () => {},
      }).map(([name, run]): [string, Act] => [name, () => void follow(run)]),
    ),
  );

  const load = async () => {
    known = await findOut();
    // The page may have been closed while the requests were under way.
    if (!page.signal.aborted) page.draw();
  };
  let busy = false;
  const follow = async (run: () => unknown) => {
    // A press during a running action is dropped, not queued: a second tap on the lock switch
    // while the code is being entered doesn't start `turnCode` twice.
    if (busy) return;
    busy = true;
    haptic(8);
    try {
      // Awaiting suits both kinds of action, those that return a promise and those like `flipBio`
      // that finish at once.
      await run();
    } catch (error) {
      showError(error);
    } finally {
      // Cleared after an error too, or the page would ignore every later press.
      busy = false;
    }
    // Runs after a failed or cancelled action as well, so that the rows show the stored state and
    // not what was pressed.
    await load();
  };
  void load();
  // Bound to the page's signal, so a closed page stops loading on `resync`.
  bus.on('resync', load, { signal: page.signal });
}
