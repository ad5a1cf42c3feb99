import { rightLists, searchRights } from '#components/rightlists';
import { api } from '#core/api';
import type { Chat } from '#core/types';
import { inTurn } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { html } from '#kit/html';
import { page } from '#kit/pages';
import { flip, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { standOf, whenChanged } from '#kit/unsaved';
import { permsFor } from './catalogue';
import { pageIntro, saveFoot } from './parts';

/** What every member of a server may do. Roles add to it, channels take away. */
export async function editEveryone(chat: Chat, onDone = () => {}): Promise<void> {
  const known = await permsFor(chat);
  if (!known) return;
  const { groups, perms, hints } = known;
  const everyone = { ...known.everyone };
  let mayLeave: ReturnType<typeof whenChanged> = () => null;
  const { el } = page({
    title: 'Права всех участников',
    chat: chat.id,
    mayLeave: () => mayLeave(),
    body: html`
      <div class="page-body">
        ${pageIntro(
          'users',
          'Все участники',
          'Это не человек, а общая роль, которая есть у каждого на сервере. Здесь — базовые права всех участников. Роли добавляют права сверху, в каналах их можно запретить или разрешить отдельно.',
        )}
        ${rightLists(
          groups.filter(([, keys]) => !keys.includes('administrator')),
          { row: (key) => switchRow('flip', perms[key], everyone[key] === 1, { id: key, sub: hints[key] }) },
        )}
      </div>
      ${saveFoot}`,
  });
  const watch = () => whenChanged(() => standOf(el));
  mayLeave = watch();
  searchRights(el);
  onActs(el, {
    flip(element) {
      everyone[element.dataset.id!] = flip(element) ? 1 : 0;
    },
    save: (button) =>
      void busy(button, async () => {
        const saved = watch();
        await inTurn(`everyone ${chat.id}`, () => api.post(`/api/servers/${chat.id}/everyone`, { perms: everyone }));
        mayLeave = saved;
        toast('Права всех участников сохранены');
        haptic(15);
        onDone();
      }),
  });
}
