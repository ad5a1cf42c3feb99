/*
 * Builds the `scheduled` table step by step, and brings over waiting texts from a journal if there
 * is one. The steps depend on their order, as later ones alter what earlier ones made.
 */
import type { Step } from '../base/steps';
import type { ScheduledRow } from '../messages/scheduled';

export const steps: Step[] = [
  `CREATE TABLE scheduled (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     text TEXT NOT NULL,
     topic_id INTEGER,
     saved_folder INTEGER,
     send_at INTEGER NOT NULL
   );
   CREATE INDEX scheduled_by_user ON scheduled (user_id, chat_id);
   CREATE INDEX scheduled_by_chat ON scheduled (chat_id);`,
  (db, journal) => {
    if (!journal) return;
    for (const row of journal.rows<ScheduledRow>('scheduled')) {
      db.add('scheduled', row);
      // Rows keep their ids, and the timer carries the same id, by which its handler finds the
      // text.
      db.add('timers', { name: 'scheduled message', key: String(row.id), at: row.send_at, data: row.id });
    }
    journal.keepCounting(db, 'scheduled');
  },
  'ALTER TABLE scheduled ADD COLUMN key TEXT;',
  'ALTER TABLE scheduled DROP COLUMN key;',
  'ALTER TABLE scheduled ADD COLUMN refused TEXT;',
];
