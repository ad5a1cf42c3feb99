/*
 * Shows a switch for each right that a group's ordinary members can have, and lets a tap show its
 * effect before the service has answered. The tap becomes a wish, which isGiven puts before the
 * chat's record when it draws. Once the request succeeds, the new value is merged into the record.
 */
import { type GroupRight, RIGHTS } from '#common/chats/rights';
import type { Chat } from '#common/types';
import { lackNote } from '#components/rightlists';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { upsertChat } from '#core/chats/chats';
import { wish, wished } from '#core/wishes';
import { onActs, showError } from '#kit/actions';
import { type Html, h, html } from '#kit/html';
import type { IconName } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { switchRow } from '#kit/rows';
import { haptic } from '#kit/touch';
import type { Managed } from './types';

/** The rights of a group's members, in the order of the page. */
const ICONS: Record<GroupRight, IconName> = {
  send_messages: 'chat',
  send_media: 'image',
  add_members: 'addUser',
  pin_messages: 'pin',
  start_calls: 'phone',
};
const PERMS = Object.entries(ICONS) as [GroupRight, IconName][];

/**
 * The wish and the drawing must use the same key, or a pending flip wouldn't be seen.
 */
const thing = (id: number, key: string): string => `${key} of everybody in ${id}`;

/**
 * A pending wish comes first, then the chat's own perms, then the default in RIGHTS. A stored 0
 * stays off even where the default is 1, because ?? skips only null and undefined.
 */
const isGiven = ({ id, perms }: Chat, key: GroupRight): boolean => !!wished(thing(id, key), perms?.[key] ?? (RIGHTS[key].group as 0 | 1));

/**
 * Without my_perms nothing counts as lacking and the switches stay usable; with it, a right that
 * is 0 or missing disables its switch.
 */
const lacks = ({ my_perms }: Chat, key: GroupRight): boolean => !!my_perms && !my_perms[key];

const content = (chat: Chat): Html => html`
  <h2 class="section">Что могут участники</h2>
  <div class="list">${PERMS.map(([id, icon]) => switchRow('flip', RIGHTS[id].label, isGiven(chat, id), { id, icon, disabled: lacks(chat, id) }))}</div>
  ${PERMS.some(([key]) => lacks(chat, key)) && lackNote}
  <p class="note">Администраторы могут всё. Отдельных участников можно ограничить в списке участников.</p>`;

export function permsPage(managed: Managed): void {
  const { id } = managed;
  const body = h(html`<div class="page-body"></div>`);
  const { signal } = page({ title: 'Разрешения', body, chat: id });
  const draw = () => redraw(body, content(managed.chat));
  draw();
  bus.on(`chat:${id}`, draw, { signal });
  onActs(body, {
    flip({ dataset, ariaChecked }) {
      const key = dataset.id!;
      // The attribute still holds the state before the tap, so "true" means going from 1 to 0.
      const [from, to] = ariaChecked === 'true' ? [1, 0] : [0, 1];
      haptic(6);
      wish(thing(id, key), {
        from,
        to,
        async send() {
          await api.post(`/api/chats/${id}/perms`, { [key]: to });
          // The perms are read after the request, not before it, so another switch saved in the
          // meantime keeps its new value.
          upsertChat({ id, perms: { ...managed.chat.perms, [key]: to as 0 | 1 } });
        },
        show: draw,
      }).catch(showError);
    },
  });
}
