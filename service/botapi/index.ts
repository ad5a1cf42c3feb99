/*
 * Sets up the tables for people's bots and, at the start, connects the listeners that feed them.
 */
import type { ReplyMarkup } from '#common/types';
import type { Area } from '../base/service';
import { BROADCASTS, broadcasts } from './broadcasts';
import { DONE } from './done';
import { passEvents } from './events';
import { INVOICES, passPayments } from './payments';
import { passPresses } from './presses';
import { servers } from './servers';

/** The API for people's bots. */

export { callBot } from './call';

/**
 * The order of the steps matters: `DONE` adds a column to `bot_updates` and an index over its
 * `paid` column, so it must follow the steps that create both.
 */
export default {
  needs: ['boosts', 'invites', 'invoices'],
  steps: [
    `CREATE TABLE bot_updates (
       bot_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
       id INTEGER NOT NULL,
       body JSON NOT NULL,
       at INTEGER NOT NULL,
       PRIMARY KEY (bot_id, id)
     ) WITHOUT ROWID;`,
    INVOICES,
    BROADCASTS,
    'ALTER TABLE bot_updates ADD COLUMN paid BOOL NOT NULL DEFAULT FALSE',
    'CREATE INDEX bot_invoices_by_bot ON bot_invoices (bot_id)',
    DONE,
  ],
  start(service) {
    const { db, events } = service;
    // Copies a keyboard into the draft only if the sender is a bot; from a person, it is ignored
    // here.
    events.on('sending', ({ member, draft, body }) => {
      if (body.reply_markup && db.get('users', member.user_id)?.is_bot) draft.reply_markup = body.reply_markup as ReplyMarkup;
    });
    passEvents(service);
    passPresses(service);
    passPayments(service);
    servers(service);
    broadcasts(service);
  },
} satisfies Area;
