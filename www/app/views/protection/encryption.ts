/*
 * Builds the page that explains what is encrypted and offers to start a secret chat. Only the
 * banner at the top depends on the actual connection, through `isEncrypted`; the facts below it
 * are fixed texts drawn by `fact`. Pressing the start row leads through the picker of people to
 * `startSecretChat`.
 */
import { hero } from '#components/hero';
import { pickUsers } from '#components/pickers';
import { SERVER } from '#core/net/servers';
import { onActs } from '#kit/actions';
import { each, type Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { page } from '#kit/pages';
import { row } from '#kit/rows';
import { startSecretChat } from '#screens';
import './protection.css';

/**
 * `neutral` turns the tile grey instead of green, for a fact that isn't about end-to-end
 * protection.
 */
type Fact = [icon: IconName, title: string, text: string, neutral?: boolean];

/**
 * Nothing in the program checks these texts against its behaviour: a change in how chats are
 * stored or encrypted has to be repeated here by hand.
 */
const TALK: Fact[] = [
  [
    'lock',
    'Секретные чаты — сквозное шифрование',
    'Ключи создаются и хранятся только на ваших устройствах (ECDH P-256 + AES-GCM). Сервер пересылает зашифрованные данные и не может их прочитать — даже по запросу.',
  ],
  [
    'chat',
    'Обычные чаты, группы и каналы',
    'Шифруются при передаче (TLS) и хранятся на сервере — поэтому работают синхронизация между устройствами, поиск, история в группах, боты и пересылка.',
    true,
  ],
  [
    'flame',
    'Фото и видео «на один просмотр»',
    'Файл недоступен по ссылке и удаляется с сервера сразу после просмотра. На Android скриншоты во время просмотра запрещены.',
  ],
];

const ACCOUNT: Fact[] = [
  ['key', 'Пароли', 'Хранятся только в виде стойкого хэша scrypt с солью — узнать пароль из базы невозможно.'],
  [
    'fingerprint',
    'Ключи доступа и двухэтапный вход',
    'Ключ доступа (passkey) нельзя подсмотреть или выманить фишингом. Секреты приложения-аутентификатора хранятся в базе в зашифрованном виде (AES-256-GCM).',
  ],
  [
    'shield',
    'Резервные копии',
    'Ежедневные копии базы шифруются AES-256-GCM. Без ключа, который хранится отдельно, файл копии бесполезен.',
  ],
  ['lockFill', 'Код-пароль', 'На приложение и на отдельные чаты; скрытые чаты не видны в списке и не всплывают в поиске и уведомлениях.'],
];

/**
 * The fact is taken apart by position, so the order of its members matters. Without the fourth the
 * tile is green.
 */
const fact = ([name, title, text, neutral]: Fact): Html => html`
  <div class="item sec-fact"><span class="tile ${neutral ? 'grey' : 'green'}">${icon(name, 20)}</span><span class="grow">${title}<small>${text}</small></span></div>`;

/** Whether requests to a server are encrypted. An address without a scheme uses that of the page. */
export const isEncrypted = (server: string, pageIsSecure: boolean): boolean =>
  server.startsWith('https:') || (pageIsSecure && !server.startsWith('http:'));

/** The page about encryption in the application. */
export function encryptionPage(): void {
  // An `http:` server gives the red banner even when the page itself came over HTTPS. A server
  // address without a scheme gives the green one only on an HTTPS page.
  const good = isEncrypted(SERVER, location.protocol === 'https:');
  const body = h(html`
    <div class="page-body">
      ${
        good
          ? hero('lockFill', 'green', 'TLS (HTTPS) между вашим устройством и сервером', 'Соединение зашифровано')
          : hero('lock', 'red', 'Попросите администратора сервера подключить домен и HTTPS', 'Соединение без шифрования')
      }
      <h2 class="section">Переписка</h2><div class="list">${each(TALK, fact)}</div>
      <h2 class="section">Аккаунт и сервер</h2><div class="list">${each(ACCOUNT, fact)}</div>
      <div class="list sec-start">${row('start', 'Начать секретный чат', { icon: 'lock', tint: 'green', sub: 'Сквозное шифрование, только на этом устройстве' })}</div>
      <p class="note">Сквозное шифрование всех чатов сразу сделало бы невозможными синхронизацию истории на новых устройствах, поиск по сообщениям, ботов и большие группы — поэтому оно включается для отдельных разговоров.</p>
    </div>`);
  // The key `start` has to match the first argument of the row above, which names its action.
  onActs(body, {
    async start() {
      // Closing the picker without a choice may give no list. The empty one in its place leaves
      // `user` undefined, and nothing is started.
      const [user] = (await pickUsers({ title: 'Секретный чат с…', multiple: false, onlyPeople: true })) ?? [];
      if (user) await startSecretChat(user);
    },
  });
  page({ title: 'Шифрование', body });
}
