/*
 * Registers the browsers that want notifications and sends them pushes about messages and calls.
 * An event leads to tellAway, which finds the devices of the chat's members, narrows the readers,
 * makes a payload for each device and sends them one after another in the background. Payloads
 * depend on the reader, because a chat may be locked or hidden for one member and open for
 * another. The tag ties pushes together, so that the end of a call can remove its ringing.
 */
import { setImmediate as pause } from 'node:timers/promises';
import { isNews } from '#common/messages/content';
import { maskOf, previewText } from '#common/messages/preview';
import type { Message } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Happenings, Service } from '../base/service';
import { chatFaceFor } from '../chatlist/records';
import { seeing } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { messageForEach } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { faceOf } from '../people/records';
import type { PushKeys } from './encrypt';
import { PushSender } from './sender';
import { type SubscriptionRow, steps } from './tables';

/** The content of a push, for the client's service worker. */
interface Payload {
  title: string;
  body: string;
  icon?: string;
  tag: string;
  /** 'over' removes the notification with this tag. */
  kind: 'message' | 'call' | 'over' | 'test';
  chat_id?: number;
  /** Needed to open the right topic. */
  message_id?: number;
}

const MOST_DEVICES = 20;

/** Accepts only addresses on the open internet: a subscription must not make this service call into its own network. */
function endpointOf(value: unknown): string {
  // An address that can't be parsed gets an empty protocol and is refused below with the others,
  // instead of throwing here.
  const address = check.text(value, 'Подписка', 2000, 1);
  const { protocol, hostname } = URL.canParse(address) ? new URL(address) : { protocol: '', hostname: '' };
  // The last part of the name must follow a dot and begin with a letter, which rules out localhost
  // and numeric addresses such as 10.0.0.1. Endings used inside private networks are refused as
  // well.
  const isPublic = /\.[a-z][a-z\d-]*$/i.test(hostname) && !/\.(?:local|localhost|internal|lan|home|arpa)$/i.test(hostname);
  if (protocol !== 'https:' || !isPublic) refuse(400, 'Подписка: неверный адрес');
  return address;
}

function keysOf(value: unknown): PushKeys {
  const { p256dh, auth } = check.fields(value, 'Подписка');
  const keys = { p256dh: check.text(p256dh, 'Подписка', 100, 1), auth: check.text(auth, 'Подписка', 50, 1) };
  const point = Buffer.from(keys.p256dh, 'base64url');
  // An uncompressed P-256 point is the byte 4 and two coordinates of 32 bytes, 65 in all. Checking
  // it here keeps a malformed key from failing later, when a push is encrypted.
  if (point.length !== 65 || point[0] !== 4 || Buffer.from(keys.auth, 'base64url').length !== 16) refuse(400, 'Подписка: неверные ключи');
  return keys;
}

/** The common fields of a notification, with the title and text masked for a protected chat. */
function about(service: Service, chat: ChatRow, reader: number) {
  // Without a membership row both flags are undefined, and the chat counts as neither locked nor
  // hidden.
  const { locked, hidden } = service.db.get('members', chat.id, reader) ?? {};
  const common: Pick<Payload, 'chat_id'> = { chat_id: hidden ? undefined : chat.id };
  const mask = maskOf({ locked, hidden });
  const masked: Payload | null = mask && { ...common, tag: `chat-${chat.id}`, kind: 'message', title: mask.title, body: mask.text };
  return { face: chatFaceFor(service, chat, reader), hidden, common, masked };
}

function noticeFor(service: Service, chat: ChatRow, id: number, seen: (reader: number) => Message, reader: number): Payload {
  const { face, hidden, common: place, masked } = about(service, chat, reader);
  // A message id is given only for a chat with topics that isn't hidden. Elsewhere it is undefined
  // and JSON leaves it out.
  const common = { ...place, message_id: chat.forum && !hidden ? id : undefined };
  // Returns before the message is rendered for the reader, so neither its words nor an icon get
  // into the payload.
  if (masked) return { ...masked, ...common };
  const message = seen(reader);
  // Only the words are cut to 300; the sender's name is put before them afterwards.
  const words = previewText(message, reader).slice(0, 300);
  const body = chat.type === 'group' && message.sender ? `${message.sender.name}: ${words}` : words;
  const icon = (face.peer?.avatar ?? face.avatar) || undefined;
  return { ...common, tag: `chat-${chat.id}`, kind: 'message', title: face.title, body, icon };
}

/** The push for a call. From a protected chat, it doesn't say who calls. */
function ringFor(service: Service, chat: ChatRow, { call, from, video }: Happenings['calling'], reader: number): Payload {
  const { face, common, masked } = about(service, chat, reader);
  const body = video ? 'Входящий видеозвонок' : 'Входящий звонок';
  // The 'over' push builds its tag from the same call id. If the two forms differed, the ringing
  // would stay on the screen.
  const ring = { ...common, tag: `call-${call}`, kind: 'call', body } as const;
  if (masked) return { ...ring, title: masked.title };
  const caller = faceOf(service, from, reader);
  // A chat of two shows the caller's name alone, a group shows both, as in "Поход: Анна".
  return { ...ring, title: chat.pair ? caller.name : `${face.title}: ${caller.name}`, icon: caller.avatar || undefined };
}

/** Those of `users` who see the topic of a message and haven't muted it. */
const notMuted = (service: Service, { chat_id, topic_id }: MessageRow, users: number[]): number[] =>
  seeing(service, chat_id, topic_id, users).filter((user_id) => !service.db.get('topic_places', chat_id, user_id, topic_id ?? 0)?.muted);

function start(service: Service): void {
  const { db, events, routes } = service;
  const sender = new PushSender(db);

  routes.on('GET /api/push/vapid', () => ({ key: sender.key }));

  routes.on('POST /api/push/subscribe', ({ me, session, body }) => {
    const subscription = check.fields(body.subscription, 'Подписка');
    const endpoint = endpointOf(subscription.endpoint);
    // The endpoint stands for the browser. When another person signs in there and subscribes, the
    // row passes to them, and the former owner's messages no longer go to that browser.
    db.put('push_subscriptions', { endpoint, session_id: session.id, user_id: me.id, keys: keysOf(subscription.keys) });
    // Keeps the 20 rows with the highest rowid: the twenty-first subscription pushes out the one
    // with the lowest.
    db.run`
      DELETE FROM push_subscriptions WHERE user_id = ${me.id} AND rowid NOT IN (
        SELECT rowid FROM push_subscriptions WHERE user_id = ${me.id} ORDER BY rowid DESC LIMIT ${MOST_DEVICES})`;
  });
  routes.on('POST /api/push/unsubscribe', ({ me, body }) => {
    // Both conditions are needed: knowing an endpoint isn't enough to remove the subscription of
    // someone else.
    db.run`DELETE FROM push_subscriptions WHERE user_id = ${me.id} AND endpoint = ${check.text(body.endpoint, 'Подписка', 2000)}`;
  });

  routes.async('POST /api/push/test', async ({ me }) => {
    const devices = db.all<SubscriptionRow>`SELECT * FROM push_subscriptions WHERE user_id = ${me.id}`;
    const payload: Payload = { title: 'Vantiro', body: 'Уведомления работают 🎉', tag: 'test', kind: 'test' };
    const taken = await Promise.all(devices.map((device) => sender.send(device, payload)));
    // One device that took the push is enough. With no devices the list is empty and the answer is
    // false.
    return { sent: taken.includes(true) };
  });

  /** Sends a push to the devices of a chat's members, made for each reader. `among` selects the readers. */
  const tellAway = (
    chat: ChatRow,
    from: number | undefined,
    among: (users: number[]) => number[],
    payloadFor: (reader: number) => Payload,
    keep?: number,
  ) => {
    // Gives one row per device, so a person with two browsers appears twice. IS NOT also works
    // when there is no sender: a comparison with != against NULL would select nobody.
    const devices = db.all<SubscriptionRow>`
      SELECT push_subscriptions.* FROM push_subscriptions JOIN members USING (user_id)
      WHERE chat_id = ${chat.id} AND user_id IS NOT ${from} AND muted IS NOT TRUE`;
    const readers = new Set(among(devices.map(({ user_id }) => user_id)));
    // The payloads are made at once and only the sending waits, so they show the state at the time
    // of the event.
    const letters = devices
      .filter(({ user_id }) => readers.has(user_id))
      .map((device) => ({ device, payload: payloadFor(device.user_id) }));
    // Encrypting is slow and a large group has many devices, so other requests run in between.
    const sendAll = async () => {
      for (const { device, payload } of letters) {
        await pause();
        // The database may have been closed during the pause, and the sender works with it.
        if (db.closed) return;
        // The answer isn't awaited, so one slow push server doesn't hold up the other devices.
        void sender.send(device, payload, keep);
      }
    };
    db.afterwards(() => void sendAll());
  };

  events.on('posted', ({ chat, message }) => {
    if (!isNews(message)) return;
    const among = (users: number[]) => notMuted(service, message, users);
    const seen = messageForEach(service, message);
    tellAway(chat, message.sender_id, among, (reader) => noticeFor(service, chat, message.id, seen, reader));
  });

  events.on('calling', (ring) => {
    const chat = db.get('chats', ring.chat_id);
    // A muted topic doesn't silence a call; the muting of the whole chat still does, through the
    // query in tellAway.
    const all = (users: number[]) => users;
    // Dividing by 1000 turns a ring of 45000 milliseconds into 45 seconds, so the push needn't be
    // kept longer than the call rings.
    if (chat) tellAway(chat, ring.from.id, all, (reader) => ringFor(service, chat, ring, reader), Math.round(ring.lasts / 1000));
  });
  // With a user_id, the ringing ends on that person's devices alone, for example after joining
  // from one of them. Without it, it ends for the whole chat, and since no sender is given, the
  // caller's devices are included.
  events.on('ring over', ({ call, chat_id, user_id }) => {
    const chat = db.get('chats', chat_id);
    const payload: Payload = { title: '', body: '', tag: `call-${call}`, kind: 'over' };
    if (chat)
      tellAway(
        chat,
        undefined,
        (users) => (user_id ? users.filter((user) => user === user_id) : users),
        () => payload,
        60,
      );
  });
}

export default { needs: ['auth', 'calls'], steps, start } satisfies Area;
