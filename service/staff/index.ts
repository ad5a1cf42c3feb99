/*
 * Puts the staff area together: start hands one service to each registrar, then adds the staff's
 * marks to a user's own record and a route that gives or takes a chat's badge. That route stores
 * the flag, tells the chat and writes the log, in this order.
 */
import { quoted } from '#common/format';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area } from '../base/service';
import { tellChat } from '../chats/members';
import { logForStaff } from '../duty/log';
import { addresses } from './addresses';
import { markBanned } from './bans';
import { figures } from './figures';
import { forms } from './forms';
import { reports } from './reports';
import { requests } from './requests';
import { seedStaff } from './seed';
import { steps } from './tables';
import { commands, team } from './team';
import { users } from './users';

/** The staff's panel. */
export default {
  needs: ['friends', 'moderation', 'ownership', 'support', 'verification', 'wallet'],
  steps,
  start(service) {
    const { db, events, routes } = service;
    team(service);
    markBanned(service);
    users(service);
    addresses(service);
    requests(service);
    reports(service);
    forms(service);
    figures(service);

    events.on('me record', ({ record, user }) => {
      // People without a role get no such fields at all, so a client has to read a missing
      // is_admin as false.
      if (user.is_admin) record.is_admin = true;
      if (user.staff_role) record.staff_role = user.staff_role;
    });

    routes.on('POST /api/admin/chats/:id/verify', ({ me, id, body }) => {
      const chat = db.get('chats', id) ?? refuse(404, 'Чат не найден');
      const verified = check.flag(body.verified, 'Галочка');
      // A chat can't be the target of a log entry here, so its owner is, and the title goes into
      // the details.
      const target_id = db.number`SELECT user_id FROM members WHERE chat_id = ${id} AND role = 'owner'`;
      db.change('chats', chat, { verified });
      tellChat(service, id, 'chat', { id, verified });
      logForStaff(db, verified ? 'verify_give' : 'verify_remove', { by: me, target_id, details: [quoted(chat.title)] });
      return { verified };
    });
  },
  seed: seedStaff,
  commands,
} satisfies Area;
