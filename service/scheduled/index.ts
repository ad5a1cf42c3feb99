import type { Area } from '../base/service';
import { mayWrite, ownChat } from '../chats/access';
import { post } from '../messages/posting';
import type { UserRow } from '../people/tables';
import { type ScheduledRow, steps } from './tables';

export default {
  needs: ['messages'],
  steps,
  start(service) {
    const { db, timers } = service;
    timers.on('scheduled message', (id) => {
      const row = db.get('scheduled', id);
      if (!row) return;
      db.delete('scheduled', id);
      const { chat_id, text, topic_id, saved_folder, user_id } = row satisfies ScheduledRow;
      const { chat, member } = ownChat(service, chat_id, db.get('users', user_id) as UserRow);
      mayWrite(service, chat, member);
      post(service, { chat_id, sender_id: user_id, type: 'text', text, topic_id, saved_folder });
    });
  },
} satisfies Area;
