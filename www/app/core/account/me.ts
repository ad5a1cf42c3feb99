import type { Folder, Me } from '#common/types';
import { bus } from '../bus';
import { ls } from '../ls';
import { isCurrent } from '../net/session';
import { checkMe } from '../records';
import { differing, isNews, noteChanged } from '../since';
import { state } from '../state';
import { wished } from '../wishes';

const MOST_MARKS = 10;

/** Device marks stay after signing out: by them the service tells this device from a stranger's at the next sign-in. */
function noteMark({ device_mark: mark }: Me): void {
  const marks = ls.get<string[]>('device_marks', []);
  if (mark && !marks.includes(mark)) ls.set('device_marks', [mark, ...marks].slice(0, MOST_MARKS));
}

/** Takes over a record of the user from the service, except for fields that have changed since the request went out. */
export function keepMe(record: Me): void {
  if (!checkMe(record)) return;
  const old = state.me ?? record;
  const names = Object.keys({ ...old, ...record }) as (keyof Me)[];
  const from = (name: keyof Me) => (isNews('me', record, name) ? record : old);
  const me = Object.fromEntries(names.filter((name) => name in from(name)).map((name) => [name, from(name)[name]])) as unknown as Me;
  noteChanged('me', differing(old, me), record);
  state.me = me;
  if (isCurrent()) ls.set('me', me);
  noteMark(me);
  bus.emit('me:changed');
}

/** The folders of the chat list, with a change that the service hasn't confirmed yet. */
export const myFolders = (): Folder[] => wished('folders', state.me?.folders ?? []);
