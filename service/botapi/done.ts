import type { Service } from '../base/service';
import type { BotUpdate, Done } from '../bots/updates';

/** What a script has done for an update so far. If its process breaks, the next one continues from there. */

interface DoneRow extends Done {
  id: number;
  bot_id: number;
  update_id: number;
}

declare module '../base/database' {
  interface Tables {
    bot_done: DoneRow;
  }
}

export const DONE = `ALTER TABLE bot_updates ADD COLUMN broke INTEGER NOT NULL DEFAULT 0;
CREATE TABLE bot_done (
  id INTEGER PRIMARY KEY,
  bot_id INTEGER NOT NULL,
  update_id INTEGER NOT NULL,
  of TEXT NOT NULL,
  name TEXT NOT NULL,
  was JSON,
  FOREIGN KEY (bot_id, update_id) REFERENCES bot_updates ON DELETE CASCADE
);
CREATE INDEX bot_done_by_update ON bot_done (bot_id, update_id);
CREATE INDEX bot_updates_by_age ON bot_updates (bot_id, paid, at);`;

/** An update that has broken so many processes is skipped until the script changes. */
export const PASSED_OVER = 2;

export function noteDone({ db }: Service, bot_id: number, update_id: number, { of, name, was }: Done): void {
  // An update that took too long is deleted already, and isn't tried again.
  if (db.get('bot_updates', bot_id, update_id)) db.add('bot_done', { bot_id, update_id, of, name, was });
}

export const doneFor = ({ db }: Service, bot: number, update: number): Done[] =>
  db.all<Done>`SELECT of, name, was FROM bot_done WHERE bot_id = ${bot} AND update_id = ${update} ORDER BY id`;

/**
 * Counts a process that broke during an update. Unless it is `sure` that the update was the cause, it gets a second try. Returns
 * the update if it is skipped from now on.
 */
export function noteBroken({ db }: Service, bot: number, update: number, sure: boolean): BotUpdate | undefined {
  const row = db.get('bot_updates', bot, update);
  const broke = sure ? PASSED_OVER : (row?.broke ?? 0) + 1;
  return row && db.change('bot_updates', row, { broke }).broke >= PASSED_OVER ? row.body : undefined;
}

/** After a change of the script, skipped updates get another try. */
export const forgetBroken = ({ db }: Service, bot: number): void =>
  void db.run`UPDATE bot_updates SET broke = 0 WHERE bot_id = ${bot} AND broke > 0`;
