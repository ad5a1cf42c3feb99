/*
 * Shows a sheet of role switches for one member and saves only the difference. The switches
 * themselves hold the user's choice, while `seen` holds the roles last known from the service.
 * Each reload merges the two and moves `seen` forward, and saving compares them.
 */
import { changesOf, merged } from '#common/merged';
import type { Face, Role } from '#common/types';
import { api } from '#core/api';
import { inTurn } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { $$, type Html, html } from '#kit/html';
import { flip } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { followChat } from './followchat';

interface Giving {
  chat: number;
  who: Face;
  roles: readonly Role[];
  held: readonly number[];
  /** The row of a role: with its number as `id`, and the act `role`. */
  row(role: Role, on: boolean): Html;
  /** Loads the member's present roles; undefined when they have left. */
  load(): Promise<readonly number[] | undefined>;
  onDone(): void;
}

/** Lets the user choose the roles of a member. Changes that others make meanwhile are shown and kept. */
export function giveRoles({ chat, who, roles, held, row, load, onDone }: Giving): void {
  const { body, el, close, signal } = sheet({
    title: `Роли · ${who.name}`,
    body: roles.length
      ? html`<div class="actions">${roles.map((role) => row(role, held.includes(role.id)))}</div>`
      : html`<p class="note">Ролей пока нет — создайте их в разделе «Роли»</p>`,
    foot: roles.length ? html`<button type="button" class="btn primary wide" data-act="save">Сохранить</button>` : undefined,
  });
  const boxes = $$('[data-act="role"]', body);
  const idOf = ({ dataset }: HTMLElement) => Number(dataset.id);
  // Held roles that aren't on offer have no switch. Leaving them out here keeps them from looking
  // like roles the user has switched off.
  const offered = (ids: readonly number[]) => ids.filter((id) => roles.some((role) => role.id === id));
  let seen = offered(held);
  const chosen = () => boxes.filter(({ ariaChecked }) => ariaChecked === 'true').map(idOf);
  const take = (now: readonly number[] | undefined) => {
    // A member who has left gives undefined, and the switches stay as they are.
    if (!now) return;
    // The merge needs the old `seen` to tell the user's changes from those of others, so `seen` is
    // replaced only after it.
    const wanted = merged(offered(now), seen, chosen());
    for (const box of boxes) box.ariaChecked = String(wanted.includes(idOf(box)));
    seen = offered(now);
  };
  followChat(chat, load, take, signal);
  const save = async () => {
    // With `seen` 1 and 2 and switches 2 and 3 on, the difference is that 3 was added and 1
    // removed.
    const changes = changesOf({ role_ids: seen }, { role_ids: chosen() });
    // The key names both member and chat, so saves for other members or chats have keys of their
    // own.
    await inTurn(`roles of ${who.id} in ${chat}`, () => api.post(`/api/chats/${chat}/members/${who.id}/roles`, changes));
    // Reached only when the request succeeds; after a failure the sheet stays open with the choice
    // intact.
    toast('Роли сохранены');
    close();
    onDone();
  };
  onActs(el, { role: (box) => void flip(box), save: (button) => void busy(button, save) });
}
