import { quoted } from '#common/format';
import { byItself } from '../base/context';
import type { Service } from '../base/service';
import { changeMedia, note, verb } from '../messages/posting';
import { bring } from './bringing';
import { dropExport, takeBack } from './leftovers';
import { tellReload } from './room';
import type { ImportRow } from './tables';

const nameOf = ({ source }: ImportRow['found']): string => (source === 'telegram' ? 'Telegram' : 'WhatsApp');

/** Long work: `inTurn` runs one job after another, `carry` imports a history, and `tellDone` sends the result to the user. */
export function carrier(service: Service) {
  const { db, realtime } = service;

  // One large file at a time keeps the service responsive.
  let last: Promise<unknown> = Promise.resolve();
  const inTurn = <T>(work: () => Promise<T>): Promise<T> => {
    const done = last.then(work);
    last = done.catch(() => {});
    return done;
  };

  /** Imports a history. If that fails, all its messages are removed again. */
  const carry = (row: ImportRow, undo: Partial<ImportRow>): Promise<void> => byItself(() => carryNow(row, undo));
  const carryNow = async (row: ImportRow, undo: Partial<ImportRow>): Promise<void> => {
    try {
      await inTurn(() => bring(service, row));
    } catch (error) {
      await takeBack(service, row);
      db.change('imports', row, undo);
      throw error;
    }
    const chat_id = row.chat_id as number;
    db.transaction(() => {
      // The message with the request may have a new id after the import.
      const now = db.change('imports', db.get('imports', row.id) as ImportRow, { state: 'done' });
      const newest = db.number`SELECT max(id) FROM messages WHERE import_id = ${row.id}`;
      db.run`UPDATE members SET read = max(read, ${newest}), away = NULL WHERE chat_id = ${chat_id}`;
      if (now.peer_id) changeMedia(service, now.message_id, { status: 'done' });
      else note(service, chat_id, `История перенесена из ${nameOf(row.found)}`);
      tellReload(service, chat_id);
      dropExport(service, row.upload);
    });
  };

  const tellDone = ({ user_id, peer_id, found }: ImportRow): void => {
    const peer = db.get('users', peer_id);
    const text = peer
      ? `${peer.name} ${verb(peer, 'подтвердил')}: переписка из ${nameOf(found)} теперь в вашем чате`
      : `${quoted(found.title)} из ${nameOf(found)} теперь в Vantiro`;
    realtime.send([user_id], 'notify', { kind: 'import_done', title: 'История перенесена', text });
  };

  return { inTurn, carry, tellDone };
}
