/*
 * Draws the security page as rows that lead elsewhere: nothing is changed here, and the shared
 * leads are passed as the page's actions unaltered. The subtitles show the present state of the
 * account, read from state.me at each drawing.
 */
import { hero } from '#components/hero';
import { subPage } from '#components/subpage';
import { state } from '#core/state';
import { type Html, html } from '#kit/html';
import { lead, leads, listOf } from './leads';
import './settings.css';

function content(): Html {
  // The empty object covers the moment when no user is loaded: the fields are then undefined and
  // the rows show their "not set" texts.
  const { email, email_verified, twofa, chatlock } = state.me ?? {};
  // The row for hidden chats appears once a chat password is set; until then its place holds
  // false, which listOf() accepts. The first row is present in both cases, so this list isn't
  // empty.
  const chats = listOf(
    lead('chatlock', 'Пароль на чаты', { icon: 'lock', tint: 'violet', sub: chatlock ? 'Включён' : 'Защитить отдельные чаты кодом' }),
    !!chatlock && lead('hiddenchats', 'Скрытые чаты', { icon: 'eyeOff', tint: 'grey', sub: 'Открываются по коду' }),
  );
  // An address that isn't verified is treated as no address: the email row shows it when
  // email_verified is set and otherwise says that none is linked.
  return html`
    ${hero('shield', 'green', 'Защита аккаунта: почта, пароль, вход по коду и устройства')}
    ${listOf(
      lead('email', 'Почта аккаунта', { icon: 'mail', tint: 'blue', sub: (email_verified && email) || 'Не привязана' }),
      lead('password', 'Сменить пароль', { icon: 'key', tint: 'orange' }),
      lead('passkeys', 'Ключи доступа', { icon: 'key', tint: 'cyan', sub: 'Вход без пароля — отпечатком или лицом' }),
      lead('protection', 'Двухэтапная проверка и код-пароль', {
        icon: 'fingerprint',
        tint: 'green',
        sub: twofa ? 'Двухэтапный вход включён' : 'Отпечаток, PIN-код, приложение-аутентификатор',
      }),
      lead('sessions', 'Устройства', { icon: 'devices', tint: 'violet', sub: 'Где выполнен вход' }),
      lead('qrscan', 'Вход по QR-коду', { icon: 'qr', tint: 'pink', sub: 'Войти на компьютере, отсканировав QR' }),
      lead('encinfo', 'Шифрование', { icon: 'shield', tint: 'green', sub: 'Как защищены ваши данные' }),
    )}
    <h2 class="section">Чаты</h2>${chats}
    <div class="set-after"></div>
    ${listOf(lead('delete', 'Удалить аккаунт', { icon: 'trash', tint: 'red', danger: true }))}`;
}

export function securityPage(): void {
  subPage('Безопасность', content, leads);
}
