import type { Overwrite, Overwrites } from '../../www/app/views/server/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import { CHANNEL_RIGHTS, labelOf, type Right } from '../chats/rightnames';

const MOST = 500;

function entry(value: unknown, known: Overwrite | undefined, own: ReadonlySet<Right>): Overwrite {
  const sent = check.fields(value, 'Права');
  const keysOf = (list: unknown) => check.list(list ?? [], 'Права', 100).filter((key) => CHANNEL_RIGHTS.includes(key as never)) as string[];
  const deny = [...new Set(keysOf(sent.deny))];
  const allow = [...new Set(keysOf(sent.allow))].filter((key) => !deny.includes(key));
  const given = allow.find((key) => !known?.allow.includes(key) && !own.has(key as Right));
  if (given) refuse(403, `Нельзя выдать право, которого нет у вас: «${labelOf(given as never)}»`);
  return { allow, deny };
}

/** A set of a channel or category as a request brings it: whole, with the entries that nobody was shown. */
export function overwritesFrom(value: unknown, known: Overwrites | null | undefined, own: ReadonlySet<Right>): Overwrites | null {
  if (value === null) return null;
  const sent = check.fields(value, 'Права');
  const all = (what: 'roles' | 'users') => {
    const entries = Object.entries(check.fields(sent[what] ?? {}, 'Права')).filter(([id]) => /^\d{1,15}$/.test(id));
    if (entries.length > MOST) refuse(400, 'Слишком много отдельных прав');
    return Object.fromEntries(entries.map(([id, one]) => [id, entry(one, known?.[what][id], own)]));
  };
  return { everyone: entry(sent.everyone ?? {}, known?.everyone, own), roles: all('roles'), users: all('users') };
}
