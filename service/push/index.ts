import { maskOf, previewText } from '../../www/app/core/preview';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { seeing } from '../chats/members';
import { chatFor } from '../chats/records';
import type { ChatRow } from '../chats/tables';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import type { PushKeys } from './encrypt';
import { PushSender } from './sender';
import { type SubscriptionRow, steps } from './tables';

/** What the worker of the application shows. */
interface Payload {
  title: string;
  body: string;
  icon?: string;
  tag: string;
  kind: 'message' | 'test';
  chat_id?: number;
}

const MOST_DEVICES = 20;

/** Only a push server of the open network: a subscription must not have this service knock at doors of its own house. */
function endpointOf(value: unknown): string {
  const address = check.text(value, 'Подписка', 2000, 1);
  const { protocol, hostname } = URL.canParse(address) ? new URL(address) : { protocol: '', hostname: '' };
  const isPublic = /\.[a-z][a-z\d-]*$/i.test(hostname) && !/\.(?:local|localhost|internal|lan|home|arpa)$/i.test(hostname);
  if (protocol !== 'https:' || !isPublic) refuse(400, 'Подписка: неверный адрес');
  return address;
}

function keysOf(value: unknown): PushKeys {
  const { p256dh, auth } = check.fields(value, 'Подписка');
  const keys = { p256dh: check.text(p256dh, 'Подписка', 100, 1), auth: check.text(auth, 'Подписка', 50, 1) };
  const point = Buffer.from(keys.p256dh, 'base64url');
  if (point.length !== 65 || point[0] !== 4 || Buffer.from(keys.auth, 'base64url').length !== 16) refuse(400, 'Подписка: неверные ключи');
  return keys;
}

/** A message as a notice tells of it. Of a protected chat it says nothing. */
function noticeFor(service: Service, chat: ChatRow, message: MessageRow, reader: number): Payload {
  const record = chatFor(service, chat, reader);
  const common = { tag: `chat-${chat.id}`, kind: 'message', chat_id: record.hidden ? undefined : chat.id } as const;
  const mask = maskOf(record);
  if (mask) return { ...common, title: mask.title, body: mask.text };
  const seen = messageFor(service, message, reader);
  const words = previewText(seen).slice(0, 300);
  const body = chat.type === 'group' && seen.sender ? `${seen.sender.name}: ${words}` : words;
  return { ...common, title: record.title, body, icon: (record.peer?.avatar ?? record.avatar) || undefined };
}

/** Those of some people who see the topic of a message, and haven't silenced it. */
const hearing = (service: Service, { chat_id, topic_id }: MessageRow, users: number[]): number[] =>
  seeing(service, chat_id, topic_id, users).filter((user_id) => !service.db.get('topic_places', chat_id, user_id, topic_id ?? 0)?.muted);

function start(service: Service): void {
  const { db, events, log, routes } = service;
  const sender = new PushSender(db);

  routes.on('GET /api/push/vapid', () => ({ key: sender.key }));

  routes.on('POST /api/push/subscribe', ({ me, session, body }) => {
    const subscription = check.fields(body.subscription, 'Подписка');
    const endpoint = endpointOf(subscription.endpoint);
    db.put('push_subscriptions', { endpoint, session_id: session.id, user_id: me.id, keys: keysOf(subscription.keys) });
    db.run`
      DELETE FROM push_subscriptions WHERE user_id = ${me.id} AND rowid NOT IN (
        SELECT rowid FROM push_subscriptions WHERE user_id = ${me.id} ORDER BY rowid DESC LIMIT ${MOST_DEVICES})`;
  });
  routes.on('POST /api/push/unsubscribe', ({ me, body }) => {
    db.run`DELETE FROM push_subscriptions WHERE user_id = ${me.id} AND endpoint = ${check.text(body.endpoint, 'Подписка', 2000)}`;
  });

  routes.async('POST /api/push/test', async ({ me }) => {
    const devices = db.all<SubscriptionRow>`SELECT * FROM push_subscriptions WHERE user_id = ${me.id}`;
    const payload: Payload = { title: 'Vantiro', body: 'Уведомления работают 🎉', tag: 'test', kind: 'test' };
    const taken = await Promise.all(devices.map((device) => sender.send(device, payload)));
    return { sent: taken.includes(true) };
  });

  events.on('posted', ({ chat, message }) => {
    if (message.type === 'system') return;
    const devices = db.all<SubscriptionRow>`
      SELECT push_subscriptions.* FROM push_subscriptions JOIN members USING (user_id)
      WHERE chat_id = ${chat.id} AND user_id IS NOT ${message.sender_id} AND muted IS NOT TRUE`;
    const readers = new Set(
      hearing(
        service,
        message,
        devices.map(({ user_id }) => user_id),
      ),
    );
    const letters = devices
      .filter(({ user_id }) => readers.has(user_id))
      .map((device) => ({ device, payload: noticeFor(service, chat, message, device.user_id) }));
    db.afterwards(() => {
      for (const { device, payload } of letters) sender.send(device, payload).catch((error) => log(`Push: ${error}`));
    });
  });
}

export default { needs: ['auth', 'messages'], steps, start } satisfies Area;
