import type { Chat } from '#common/types';
import { prove } from '../auth/proof';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { changePlace } from '../chatlist/places';
import { mayMeet } from '../chats/access';
import { join } from '../chats/members';
import { type MemberRow, secretPairOf } from '../chats/tables';
import { note, verb } from '../messages/posting';
import type { UserRow } from '../people/tables';
import { uploaded } from '../uploads/files';

/** Secret chats with end-to-end encryption. The service only has public keys and encrypted messages. */

interface KeyRow {
  user_id: number;
  /** The public key of the device with the secret chats, as a JSON Web Key. */
  pub: string;
}

declare module '../base/database' {
  interface Tables {
    device_keys: KeyRow;
  }
}

const steps: Step[] = [
  `CREATE TABLE device_keys (
     user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     pub TEXT NOT NULL
   )`,
];

function parse(text: string, what: string): Record<string, unknown> {
  try {
    return check.fields(JSON.parse(text), what);
  } catch {
    return refuse(400, `${what}: неверные данные`);
  }
}

function publicKey(value: unknown): string {
  const pub = check.text(value, 'Ключ', 1000, 1);
  const { kty, crv, x, y, d } = parse(pub, 'Ключ');
  // `d` would be the private key, which must never be stored here.
  if (kty !== 'EC' || crv !== 'P-256' || typeof x !== 'string' || typeof y !== 'string' || d !== undefined) refuse(400, 'Ключ не подходит');
  return pub;
}

function isSame(one: string, other: string): boolean {
  const [a, b] = [parse(one, 'Ключ'), parse(other, 'Ключ')];
  return a.x === b.x && a.y === b.y;
}

function start(service: Service): void {
  const { db, events, routes } = service;

  const keyOf = (userId: number) => db.get('device_keys', userId)?.pub;
  const noteNewKey = (user: UserRow) => {
    const chats = db.values<number>`
      SELECT id FROM chats CROSS JOIN members ON chat_id = id
      WHERE pair > 'secret ' AND pair < 'secret!' AND user_id = ${user.id}
        AND NOT EXISTS (SELECT 1 FROM members AS either WHERE either.chat_id = id AND either.away)`;
    for (const id of chats)
      note(service, id, `${user.name} ${verb(user, 'сменил')} устройство для секретных чатов: ключи шифрования новые`);
  };

  routes.async(
    'PUT /api/keys',
    async (call) => {
      const known = keyOf(call.me.id);
      call.still(({ id }) => keyOf(id) === known || refuse(409, 'Секретные чаты уже на другом устройстве'));
      // Whoever replaces the key reads all that is written from then on, and a stolen session must not be enough for that.
      if (known && !isSame(known, publicKey(call.body.pub))) await prove(call, call.body.password);
    },
    ({ me, body }) => {
      const [known, pub] = [keyOf(me.id), publicKey(body.pub)];
      if (known && isSame(known, pub)) return;
      db.put('device_keys', { user_id: me.id, pub });
      if (known) noteNewKey(me);
    },
  );
  routes.on('GET /api/users/:id/key', ({ id }) => ({ pub: db.get('device_keys', id)?.pub ?? '' }));

  routes.on('POST /api/secret', ({ me, body }): Chat => {
    const user = db.get('users', check.id(body.user_id, 'Пользователь')) ?? refuse(404, 'Пользователь не найден');
    if (user.id === me.id || user.is_bot) refuse(400, 'Секретный чат бывает только с другим человеком');
    const pair = secretPairOf(me.id, user.id);
    const known = db.number`SELECT id FROM chats WHERE pair = ${pair}`;
    if (known) return changePlace(service, db.get('members', known, me.id) as MemberRow, { away: false });
    const chat = db.add('chats', { type: 'secret', title: '', pair });
    const own = join(service, chat.id, me.id);
    mayMeet(service, chat, own);
    // The other person gets the chat with its first message.
    join(service, chat.id, user.id, { away: true });
    return changePlace(service, own, {});
  });

  events.on('chat record', ({ record, chat }) => {
    if (chat.type === 'secret') Object.assign(record, { secret: true, avatar: record.peer?.avatar, color: record.peer?.color });
  });

  // Newer secret messages name their file beside the encrypted text. For older ones, a file is kept as long as its uploader has any
  // such message, and stickers and GIFs, which anybody may have sent, as long as there is one at all.
  events.on('files unnamed', ({ files }) => {
    const found = new Map<number, boolean>();
    const mayHave = (sender: number): boolean =>
      !!db.number`
        SELECT 1 FROM messages CROSS JOIN chats ON chats.id = chat_id
        WHERE sender_id = ${sender} AND chats.type = 'secret' AND messages.type = 'enc' AND media IS NULL LIMIT 1`;
    const anybodyHas = (): boolean =>
      !!db.number`
        SELECT 1 FROM chats CROSS JOIN messages ON chat_id = chats.id
        WHERE pair > 'secret ' AND pair < 'secret!' AND messages.type = 'enc' AND media IS NULL LIMIT 1`;
    for (const file of files) {
      if (!file.kept) continue;
      const sender = file.name === 'secret.bin' ? file.user_id : 0;
      if (!found.has(sender)) found.set(sender, sender ? mayHave(sender) : anybodyHas());
      if (found.get(sender)) files.delete(file);
    }
  });

  events.on('sending', ({ chat, draft }) => {
    if (chat.type !== 'secret' && draft.type !== 'enc') return;
    if (chat.type !== 'secret') refuse(400, 'Зашифрованное сообщение можно отправить только в секретный чат');
    if (draft.type !== 'enc') refuse(400, 'В секретный чат попадает только зашифрованное');
    const { iv, ct } = parse(draft.text ?? '', 'Сообщение');
    if (typeof iv !== 'string' || typeof ct !== 'string') refuse(400, 'Сообщение не зашифровано');
  });
}

export default {
  needs: ['messages'],
  steps,
  start,
  // An encrypted text is about four times as long as the original.
  kinds: {
    enc: {
      // The encrypted file is kept as long as the message.
      check: (service, { url }) => (url ? { url: uploaded(service, url).url } : undefined),
      longest: 100_000,
    },
  },
} satisfies Area;
