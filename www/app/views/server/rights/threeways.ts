import { RIGHTS, type Right } from '#common/chats/rights';
import type { Overwrite } from '#common/records/server';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import type { OverwriteTarget } from '../channels/overwrites';

/** Rights with three values: allowed, denied, or as on the server. */

/** Whether a right has a meaning in this kind of channel. Rights that this client doesn't know are always shown. */
export const isShown = ({ kind, chKind }: OverwriteTarget, key: string): boolean => {
  const { channels = 'both' } = RIGHTS[key as Right] ?? {};
  return kind === 'category' || channels === 'both' || channels === (chKind === 'voice' || chKind === 'video' ? 'voice' : 'text');
};

const STATES = [
  ['deny', 'Запретить', icon('close', 18)],
  ['neutral', 'По умолчанию', '/'],
  ['allow', 'Разрешить', icon('check', 18)],
] as const;
export type State = (typeof STATES)[number][0];

const stateOf = ({ allow, deny }: Overwrite, key: string): State =>
  deny.includes(key) ? 'deny' : allow.includes(key) ? 'allow' : 'neutral';

export function setState(entry: Overwrite, key: string, state: State): void {
  for (const side of ['allow', 'deny'] as const) entry[side] = entry[side].filter((other) => other !== key);
  if (state !== 'neutral') entry[state].push(key);
}

/** The row of a right with its three buttons. `set` gets the chosen value. */
export const threeWays = (
  { perms, hints }: Record<'perms' | 'hints', Record<string, string>>,
  key: string,
  entry: Overwrite,
  disabled: boolean,
): Html => html`
  <div class="item" data-id="${key}">
    <span class="grow"><b>${perms[key]}</b>${hints[key] && html`<small>${hints[key]}</small>`}</span>
    <span class="rights-tri" role="group" aria-label="${perms[key]}">
      ${STATES.map(([state, label, sign]) => {
        const on = stateOf(entry, key) === state;
        return html`<button type="button" data-act="set" data-value="${state}" class="${on && 'active'}" aria-pressed="${on}" aria-label="${label}" title="${label}" ${disabled && html`disabled`}>${sign}</button>`;
      })}
    </span>
  </div>`;
