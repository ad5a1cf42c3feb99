/*
 * Lets the user pick the whole server or one channel, then shows which rights a member has there.
 * The names and groups come from the catalogue, the rights themselves from the service, and both
 * meet in a list that can't be edited. Closing the menu or going elsewhere ends the check without
 * a sheet.
 */
import type { PermsCheck } from '#common/records/server';
import type { User } from '#common/types';
import { rightLists } from '#components/rightlists';
import { api } from '#core/api';
import { object, record } from '#core/records';
import { showError } from '#kit/actions';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { stillWanted } from '#kit/pages';
import { actionSheet, sheet } from '#kit/sheet';
import type { ServerBase } from '../base';
import { KIND, kindOf } from '../channels/grouping';
import { permMeta } from './catalogue';
import './rights.css';

/**
 * Only `perms` is required; `topic` may be missing, and the title is then just the member's name.
 */
const checkAnswer = record<PermsCheck>({ perms: object, topic: object }, ['perms']);

const WHOLE = 'server';

/** Shows the rights that a member really has, on the whole server or in one channel. */
export async function checkPerms({ chat: { id }, data }: ServerBase, member: User): Promise<void> {
  // Without loaded server data the menu still offers the whole server.
  const where = await actionSheet<number | typeof WHOLE>(
    [
      { label: 'Сервер целиком', icon: 'server', value: WHOLE },
      ...(data?.channels ?? []).map((channel) => ({ label: channel.title, icon: KIND[kindOf(channel)].icon, value: channel.id })),
    ],
    `Где проверить права: ${member.name}`,
  );
  if (where === null) return;
  const wanted = stillWanted();
  try {
    // For the whole server, `topic` is left out: 0 is the general channel.
    const query = new URLSearchParams({ user: String(member.id), ...(where !== WHOLE && { topic: String(where) }) });
    // The catalogue may be some seconds old here, since only its names and groups are used. The
    // member's rights are asked for anew.
    const [known, answer] = await Promise.all([permMeta(id), api.get(`/api/servers/${id}/check?${query}`, { as: checkAnswer })]);
    if (!wanted()) return;
    const { topic, perms } = answer;
    sheet({
      title: topic ? `${member.name} · ${topic.title}` : member.name,
      full: true,
      body: rightLists(known.groups, {
        search: false,
        // A right that the answer doesn't name counts as missing, just like one that is false.
        row: (key) => html`
          <div class="${perms[key] ? 'item right-given' : 'item right-missing'}">
            <i role="img" aria-label="${perms[key] ? 'Разрешено' : 'Запрещено'}">${icon(perms[key] ? 'check' : 'close', 20)}</i>
            <span class="grow">${known.perms[key]}</span>
          </div>`,
      }),
    });
  } catch (error) {
    showError(error);
  }
}
