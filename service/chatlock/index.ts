/*
 * Keeps one code per person and two flags, `locked` and `hidden`, on that person's member rows.
 * Requests that need the code run in two steps: an asynchronous one proves it, and a plain one
 * then writes and tells the person's devices. `mustKnow` is the common proof behind checking,
 * changing and removing the code, lifting protection and losing a protected chat. Other areas take
 * part through events, which add the flags to chat records and ask for proof before a chat is
 * lost.
 */
import { LENGTHS } from '#common/limits';
import type { ChatLockState } from '#common/records/chatlock';
import type { Chat } from '#common/types';
import { hashPassword, isPassword } from '../auth/passwords';
import { type Proving, prove } from '../auth/proof';
import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body, OwnCall } from '../base/routes';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { chatFor } from '../chatlist/records';
import { ownPlace } from '../chats/access';
import type { ChatRow } from '../chats/tables';
import type { UserRow } from '../people/tables';

/** Locked chats open only with a code, hidden ones don't even show without it. It is one code for all chats and devices. */

interface ChatCodeRow {
  user_id: number;
  /** Salt and hash of the code. */
  code: string;
}

declare module '../base/database' {
  interface Tables {
    chat_codes: ChatCodeRow;
  }
}

declare module '../chats/tables' {
  interface MemberRow {
    locked?: boolean;
    hidden?: boolean;
  }
}

const steps: Step[] = [
  `CREATE TABLE chat_codes (
     user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     code TEXT NOT NULL
   );
   ALTER TABLE members ADD COLUMN locked BOOL;
   ALTER TABLE members ADD COLUMN hidden BOOL;`,
];

function start(service: Service): void {
  const { db, events, realtime, routes } = service;
  const attempts: Attempts = new Attempts();

  events.on('me record', ({ record, user }) => {
    record.chatlock = !!db.get('chat_codes', user.id);
  });
  events.on('leaving', ({ id }) => void db.delete('chat_codes', id));
  // Without a member row there are no flags to report, and the record stays as it is.
  events.on('chat record', ({ record, member }) => {
    if (member) Object.assign(record, { locked: !!member.locked, hidden: !!member.hidden });
  });

  const codeOf = (me: UserRow) => db.get('chat_codes', me.id)?.code;

  // Checks a given code against the stored hash. Comparing takes time, in which another device may
  // set a new code, so `still` gets a check that refuses with 409 once the stored hash is no
  // longer the one compared with.
  const mustKnow = ({ me, still }: Proving, pin: unknown): Promise<void> => {
    const kept = codeOf(me) ?? refuse(409, 'Сначала придумайте код для чатов');
    const given = check.text(pin, 'Код', LENGTHS.chatCode);
    still(() => codeOf(me) === kept || refuse(409, 'Код только что изменили на другом устройстве'));
    // The key names the person and not the chat or the request, so guesses made through different
    // routes count together.
    return attempts.trial(`code ${me.id}`, 'Неверный код', () => isPassword(given, kept));
  };

  // Somebody else with the unlocked phone must not delete a chat that they can't read.
  events.on('about to lose', ({ member, call, proofs }) => {
    // The promise is put among the `proofs` and not awaited here. A chat without protection adds
    // none.
    if (member.locked || member.hidden) proofs.push(mustKnow(call, call.body.pin));
  });

  routes.on(
    'GET /api/chatlock',
    ({ me }): ChatLockState => ({
      enabled: !!db.get('chat_codes', me.id),
      locked: db.number`SELECT count(*) FROM members WHERE user_id = ${me.id} AND locked`,
      hidden: db.number`SELECT count(*) FROM members WHERE user_id = ${me.id} AND hidden`,
    }),
  );

  const knows = (call: Proving & { body: Body }) => mustKnow(call, call.body.pin);

  routes.async('POST /api/chatlock/verify', knows);

  routes.async(
    'POST /api/chatlock/pin',
    async (call) => {
      const { me, body, still } = call;
      // At least 4 characters. The code stays text, so zeros in front count: 0042 is not 42.
      const pin = check.text(body.pin, 'Код', LENGTHS.chatCode, 4);
      if (!/^\d+$/.test(pin)) refuse(400, 'Код: только цифры');
      // `mustKnow` brings its own check for a code changed meanwhile, so only the case without a
      // code needs the one below.
      if (codeOf(me)) await mustKnow(call, body.old_pin);
      // Another device may have set a first code meanwhile.
      else still(() => codeOf(me) && refuse(409, 'Код только что изменили на другом устройстве'));
      return hashPassword(pin);
    },
    ({ me }, code) => {
      db.put('chat_codes', { user_id: me.id, code });
      realtime.send([me.id], 'chatlock', { enabled: true });
    },
  );

  // Both steps of the request below read the body through this, so the flag that was proved is the
  // one that gets written. If the body has both fields, `hidden` wins.
  const wantedIn = (body: Body) => {
    const kind = 'hidden' in body ? 'hidden' : 'locked';
    return { kind, on: check.flag(body[kind], 'Защита чата') } as const;
  };
  routes.async(
    'POST /api/chatlock/chat',
    async (call) => {
      // Only taking protection off needs the code. Turning it on is free, so a chat can be
      // protected quickly.
      if (!wantedIn(call.body).on) await knows(call);
    },
    ({ me, body }): Chat => {
      const id = check.id(body.chat_id, 'Чат');
      const { kind, on } = wantedIn(body);
      const { chat, member } = ownPlace(service, id, me);
      if (!codeOf(me)) refuse(409, 'Сначала придумайте код для чатов');
      // Only hiding is refused for the saved messages; they can be locked.
      if (on && kind === 'hidden' && chat.saved) refuse(400, 'Избранное нельзя скрыть');
      // Writes just the flag that was asked for, so a chat can be locked and hidden at once, and
      // lifting one leaves the other.
      db.change('members', member, { [kind]: on });
      // Sent to this device, too: the chat may be open in another tab.
      realtime.send([me.id], 'chat', { id, [kind]: on });
      if (on) realtime.send([me.id], 'chatlock', { enabled: true, chat_id: id });
      return chatFor(service, chat, me.id);
    },
  );

  // The list is built only after the code was proved, as it names the very chats that are hidden.
  routes.async('POST /api/chatlock/hidden', knows, ({ me }): Chat[] => {
    const hidden = db.all<ChatRow>`SELECT chats.* FROM members JOIN chats ON chats.id = chat_id WHERE user_id = ${me.id} AND hidden`;
    return hidden.map((chat) => chatFor(service, chat, me.id));
  });

  /** Removes the code, and unlocks all chats. */
  const end = ({ me }: OwnCall) => {
    db.delete('chat_codes', me.id);
    // Without a code nobody could lift these flags any more, so they go together with it. Rows
    // without either flag are left alone.
    db.run`UPDATE members SET locked = NULL, hidden = NULL WHERE user_id = ${me.id} AND (locked OR hidden)`;
    realtime.send([me.id], 'chatlock', { enabled: false });
  };

  routes.async('POST /api/chatlock/disable', knows, end);
  // For somebody who has forgotten the code: the account's password takes its place, and the same
  // `end` follows.
  routes.async('POST /api/chatlock/reset', (call) => prove(call, call.body.password), end);
}

export default { needs: ['auth', 'chats'], steps, start } satisfies Area;
