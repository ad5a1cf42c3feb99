import type { Overwrite } from '#common/records/server';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import type { OverwriteTarget } from '../channels/overwrites';

/** Rights that a channel gives, takes, or leaves as they are on the server. */

/** What only counts in voice channels. */
const VOICE = new Set(
  'connect speak video stream use_vad priority_speaker mute_members deafen_members move_members set_voice_status'.split(' '),
);
/** What counts where people write. */
const TEXT = new Set(
  'send_messages send_media send_links add_reactions use_external_emoji use_stickers send_voice create_polls mention_all delete_messages pin_messages read_history bypass_slow'.split(
    ' ',
  ),
);
/** Of these, what counts in the chat beside a voice channel, too. */
const BESIDE_VOICE = new Set(['send_messages', 'read_history', 'send_media', 'add_reactions', 'send_links']);

/** Whether a right means anything in a channel of this kind. */
export const isShown = ({ kind, chKind }: OverwriteTarget, key: string): boolean => {
  if (kind === 'category') return true;
  if (chKind === 'voice' || chKind === 'video') return !TEXT.has(key) || BESIDE_VOICE.has(key);
  return !VOICE.has(key);
};

const STATES = [
  ['deny', 'Запретить', icon('close', 18)],
  ['neutral', 'По умолчанию', '/'],
  ['allow', 'Разрешить', icon('check', 18)],
] as const;
export type State = (typeof STATES)[number][0];

const stateOf = ({ allow, deny }: Overwrite, key: string): State =>
  deny.includes(key) ? 'deny' : allow.includes(key) ? 'allow' : 'neutral';

/** Sets one right of an entry. */
export function setState(entry: Overwrite, key: string, state: State): void {
  for (const side of ['allow', 'deny'] as const) entry[side] = entry[side].filter((other) => other !== key);
  if (state !== 'neutral') entry[state].push(key);
}

/** The row of a right, with its three buttons: `set` takes their values. */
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
