/*
 * Shows a switch for each basic right of all members, apart from the group with `administrator`,
 * and sends the changed ones to the service. The page starts from a fresh catalogue and takes in
 * newer values while it is open. It stays open after a save, so one visit can hold several saves,
 * each of which calls `onDone`.
 */
import type { Chat } from '#common/types';
import { followChat } from '#components/followchat';
import { rightLists, searchRights } from '#components/rightlists';
import { api } from '#core/api';
import { inTurn } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { $$, html } from '#kit/html';
import { page } from '#kit/pages';
import { flip, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { takeOver, touched } from '#kit/touched';
import { watchForm } from '#kit/unsaved';
import { permMeta, permsFor } from './catalogue';
import { pageIntro, saveFoot } from './parts';

/** Edits the rights that every member of a server has. Roles can only add rights, channels can also remove them. */
export async function editEveryone(chat: Chat, onDone = () => {}): Promise<void> {
  const known = await permsFor(chat);
  // The error already has its toast, so there is nothing left to show.
  if (!known) return;
  const { groups, perms, hints } = known;
  const unsaved = watchForm();
  const { el, signal } = page({
    title: 'Права всех участников',
    chat: chat.id,
    mayLeave: unsaved.mayLeave,
    body: html`
      <div class="page-body">
        ${pageIntro(
          'users',
          'Все участники',
          'Это не человек, а общая роль, которая есть у каждого на сервере. Здесь — базовые права всех участников. Роли добавляют права сверху, в каналах их можно запретить или разрешить отдельно.',
        )}
        ${rightLists(
          groups.filter(([, keys]) => !keys.includes('administrator')),
          {
            own: known.own,
            row: (key, disabled) => switchRow('flip', perms[key], known.everyone[key] === 1, { id: key, sub: hints[key], disabled }),
          },
        )}
      </div>
      ${saveFoot}`,
  });
  unsaved.begin(el);
  // Asks with `fresh`, because a reused answer could hide the very change that is being followed.
  followChat(
    chat.id,
    async () => (await permMeta(chat.id, true)).everyone,
    (now) => takeOver(el, now),
    signal,
  );
  searchRights(el);
  onActs(el, {
    flip: (element) => void flip(element),
    save: (button) =>
      void busy(button, async () => {
        // Reads all switches as 1 or 0. `touched` then reduces them to the changed ones: after a
        // click on `speak` alone, `{ speak: 1 }` is sent.
        const all = Object.fromEntries($$('[role="switch"]', el).map((right) => [right.dataset.id, right.ariaChecked === 'true' ? 1 : 0]));
        const send = () => api.post(`/api/servers/${chat.id}/everyone`, { perms: touched(el, all) });
        // The name holds the chat's id, so saves for different servers have different queues.
        await unsaved.save(() => inTurn(`everyone ${chat.id}`, send));
        toast('Права всех участников сохранены');
        haptic(15);
        onDone();
      }),
  });
}
