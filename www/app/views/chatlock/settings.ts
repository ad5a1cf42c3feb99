/*
 * Shows the settings page for the code on chats, with one of two bodies: an offer to turn the code
 * on, or the rows that manage an existing one. The choice follows `state.me.chatlock` at each
 * drawing, while the two numbers come from the chats in memory. The page draws itself again when a
 * number changes. On opening it asks the service once whether the code exists, and an answer that
 * differs from the known state goes to `codeChanged`.
 */
import type { ChatLockState } from '#common/records/chatlock';
import { hero } from '#components/hero';
import { subPage } from '#components/subpage';
import { bioAvailable } from '#core/account/biometrics';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { type Html, html } from '#kit/html';
import { flip, row, switchRow } from '#kit/rows';
import { changeCode, codeChanged, endCode, ensurePin, forgotFlow } from './code';
import { openHiddenChats } from './hidden';
import { bioEnabled, setBio } from './pad';
import './chatlock.css';

const WHAT =
  'Защитите отдельные чаты кодом или скройте их из списка. Код хранится на сервере в зашифрованном виде и действует на всех ваших устройствах.';

const withCode = ({ locked, hidden }: Omit<ChatLockState, 'enabled'>): Html => html`
  <div class="list">
    ${row('change', 'Сменить код', { icon: 'key', tint: 'orange' })}
    ${row('hidden', 'Скрытые чаты', { icon: 'eyeOff', tint: 'grey', sub: hidden ? `Скрыто: ${hidden}` : 'Нет скрытых чатов' })}
    ${bioAvailable() && switchRow('bio', 'Открывать отпечатком', bioEnabled(), { icon: 'fingerprint', tint: 'green', sub: 'Только на этом устройстве' })}
  </div>
  <p class="note">Защищено чатов: ${locked}. Чтобы защитить или скрыть чат, откройте его и нажмите ⋮ → «Защитить паролем» или «Скрыть чат». Код будет запрашиваться через 5 минут после ввода или после сворачивания приложения.</p>
  <div class="list lock-end">
    ${row('end', 'Выключить код', { icon: 'unlock', tint: 'red', sub: 'Все чаты станут обычными', danger: true })}
    ${row('forgot', 'Забыли код?', { icon: 'info', tint: 'grey', sub: 'Сброс паролем от аккаунта' })}
  </div>`;

const withoutCode = html`
  <div class="list">${row('make', 'Включить код для чатов', { icon: 'lock', tint: 'green', sub: '4–16 цифр' })}</div>`;

/** The numbers of protected and hidden chats. */
function protectedChats(): Omit<ChatLockState, 'enabled'> {
  // A chat with both flags counts in both numbers: one chat that is locked and hidden gives locked
  // 1 and hidden 1.
  const chats = [...state.chats.values()];
  return { locked: chats.filter(({ locked }) => locked).length, hidden: chats.filter(({ hidden }) => hidden).length };
}

export function openChatLockSettings(): void {
  let counts = protectedChats();
  // Reads `counts` and `state.me` anew at each call, so `counts` has to be assigned before
  // `draw()` is called.
  const render = () => html`${hero('lock', 'pink', WHAT)}${state.me?.chatlock ? withCode(counts) : withoutCode}`;
  const { draw, signal } = subPage('Пароль на чаты', render, {
    // The arrow keeps the pressed element, which the acts receive, from reaching `ensurePin` as an
    // argument.
    make: () => ensurePin(),
    change: changeCode,
    hidden: () => openHiddenChats(),
    bio: (element) => setBio(flip(element)),
    end: endCode,
    forgot: () => forgotFlow(),
  });

  bus.on(
    'chats',
    () => {
      // `protectedChats` builds a new object each time, so the old numbers stay intact for the
      // comparison.
      const before = counts;
      counts = protectedChats();
      // Every message changes a chat, but the page only depends on these numbers.
      if (before.locked !== counts.locked || before.hidden !== counts.hidden) draw();
    },
    { signal },
  );
  // The code may have been set or removed on another device. Without an answer, the known state stays.
  api.get<ChatLockState>('/api/chatlock', { signal }).then(
    ({ enabled }) => enabled === !!state.me?.chatlock || codeChanged(enabled),
    () => {},
  );
}
