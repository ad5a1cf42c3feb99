import { bus } from './bus';
import { ls } from './ls';
import { checkMe } from './records';
import { isCurrent } from './session';
import { state } from './state';
import type { Me } from './types';

/** The service's answer to a change or load of the user's own record takes the place of the old one. */
export function keepMe(me: Me): void {
  if (!checkMe(me)) return;
  state.me = me;
  if (isCurrent()) ls.set('me', me);
  bus.emit('me:changed');
}
