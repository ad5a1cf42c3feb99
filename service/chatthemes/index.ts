/*
 * Keeps one theme per chat in a column that it adds to `chats`, and puts it into chat records as
 * they are built. A change is stored first, then told to the chat, then returned as the caller's
 * own record.
 */
import * as check from '../base/check';
import type { Seed } from '../base/seed';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { chatFor } from '../chatlist/records';
import { mayMeet, ownChat } from '../chats/access';
import { privateChat, tellChat } from '../chats/members';
import { need } from '../chats/rights';

declare module '../chats/tables' {
  interface ChatRow {
    theme?: string | null;
  }
}

const steps: Step[] = ['ALTER TABLE chats ADD COLUMN theme TEXT'];

function start(service: Service): void {
  const { db, events, routes } = service;

  events.on('chat record', ({ record, chat }) => {
    record.theme = chat.theme ?? null;
  });

  routes.on('POST /api/chats/:id/theme', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    need(service, chat, member, 'change_info', 'Тему чата меняют администраторы');
    mayMeet(service, chat, member);
    // A falsy value such as null removes the theme.
    const theme = body.theme ? check.text(body.theme, 'Тема', 40) : null;
    const changed = db.change('chats', chat, { theme });
    tellChat(service, id, 'chat', { id, theme });
    // Built from `changed`, the row that `db.change` gave back, because `chat` was read before the
    // change.
    return chatFor(service, changed, me.id);
  });
}

function seed(seed: Seed): void {
  const { service } = seed;
  const talk = privateChat(service, seed.user('anya').id, seed.user('sonya').id);
  service.db.change('chats', talk, { theme: 'lavender' });
}

export default { needs: ['messages'], steps, start, seed } satisfies Area;
