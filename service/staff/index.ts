import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area } from '../base/service';
import { tellChat } from '../chats/members';

/** People who look after the service itself. */

declare module '../people/tables' {
  interface UserRow {
    is_admin?: boolean;
  }
}

export default {
  needs: ['chats'],
  steps: ['ALTER TABLE users ADD COLUMN is_admin BOOL'],
  start(service) {
    const { db, events, routes } = service;

    events.on('me record', ({ record, user }) => {
      if (user.is_admin) record.is_admin = true;
    });

    routes.on('POST /api/admin/chats/:id/verify', ({ me, id, body }) => {
      if (!me.is_admin) refuse(403, 'Это могут только сотрудники сервиса');
      const chat = db.get('chats', id) ?? refuse(404, 'Чат не найден');
      const verified = check.flag(body.verified, 'Галочка');
      db.change('chats', chat, { verified });
      tellChat(service, id, 'chat', { id, verified });
      return { verified };
    });
  },
  seed(seed) {
    seed.service.db.change('users', seed.user('ilya'), { is_admin: true });
  },
} satisfies Area;
