import { folded } from '#common/messages/plaintext';
import type { Tables } from '../base/database';
import type { Service } from '../base/service';
import { sql } from '../base/sql';
import { anyWith } from '../base/words';

const wordsOf = (text: string): string[] => folded(text).match(/[\p{L}\p{N}\p{M}]+/gu) ?? [];

/** People whom the owner of the contacts has labelled with these words. */
function labelled({ db }: Service, owner: number, text: string): number[] {
  const wanted = wordsOf(text);
  const fits = ({ name }: Tables['contacts']) => {
    const words = wordsOf(name);
    return wanted.every((word) => words.some((other) => other.startsWith(word)));
  };
  return db.all<Tables['contacts']>`SELECT * FROM contacts WHERE owner_id = ${owner}`.filter(fits).map(({ user_id }) => user_id);
}

/** A condition over `users`: the name, the username or the reader's label has these words. Null when there is no text. */
export function calledSo(service: Service, reader: number, text: string) {
  if (!text) return null;
  const words = anyWith(text);
  // The index of words has no emoji, but some names are nothing else.
  if (!words)
    return sql`(
      instr(users.name, ${text})
      OR users.id IN (SELECT user_id FROM contacts WHERE owner_id = ${reader} AND instr(name, ${text})))`;
  return sql`(
    users.id IN (SELECT rowid FROM users_words WHERE users_words MATCH ${words})
    OR users.id IN (SELECT value FROM json_each(${labelled(service, reader, text)})))`;
}
