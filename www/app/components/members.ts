import type { Chat, ChatMember } from '#common/types';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { isMe } from '#core/state';
import { readyToType } from '#kit/overlays';
import { userItem } from '#kit/people';
import { type Page, type RemoteList, remoteList } from '#kit/remotelist';
import { type ActionItem, sheet } from '#kit/sheet';
import { emptyState } from '#kit/states';
import { adminEditor, pickRole } from '#screens';

const PAGE = 100;

/** A page of a chat's members, the owner and administrators first. `query` searches them. */
async function membersOf(id: number, query = '', after?: number, signal?: AbortSignal): Promise<Page<ChatMember, number>> {
  const where = new URLSearchParams({ limit: String(PAGE), ...(query && { q: query }), ...(after && { after: String(after) }) });
  const items = await api.get(`/api/chats/${id}/members?${where}`, { as: answers.members, signal });
  return { items, next: items.length === PAGE ? items.at(-1)?.id : undefined };
}

/** Whether a member is the owner or an administrator. For a chat: whether the user is. */
export const isAdmin = ({ role }: Pick<Chat, 'role'>): boolean => role === 'owner' || role === 'admin';

export async function adminsOf(id: number, signal?: AbortSignal): Promise<ChatMember[]> {
  const admins: ChatMember[] = [];
  let after: number | null | '' | undefined;
  do {
    const { items, next } = await membersOf(id, '', after || undefined, signal);
    const found = items.filter(isAdmin);
    admins.push(...found);
    // Administrators come first, so after an ordinary member there are no more.
    after = found.length === items.length ? next : undefined;
  } while (after);
  return admins;
}

type ListOptions = Parameters<typeof remoteList<ChatMember, number>>[1];

/** The list of a chat's members. It reloads when somebody joins, leaves or changes roles. */
export function memberList(
  box: HTMLElement,
  { id, members_count, role }: Chat,
  options: Omit<ListOptions, 'load' | 'empty'>,
): RemoteList<ChatMember> {
  const list = remoteList<ChatMember, number>(box, {
    load: ({ query, after }) => membersOf(id, query, after, options.signal),
    empty: emptyState('users', 'Никого не найдено'),
    ...options,
  });
  const seen = { count: members_count, role };
  bus.on(
    `chat:${id}`,
    ({ members_count: count, role }) => {
      // When the owner changes, the role of a second member does, too.
      if (count !== seen.count || role !== seen.role) void list.reload();
      Object.assign(seen, { count, role });
    },
    { signal: options.signal },
  );
  bus.on('resync', () => void list.reload(), { signal: options.signal });
  return list;
}

interface PickOptions {
  title: string;
  /** The label of the search field. */
  search?: string;
  /** Which members can be chosen. The user never can. */
  fits?(member: ChatMember): boolean;
  /** The second line of a row. */
  sub?(member: ChatMember): string;
  /** Searches for people who aren't members, to be shown after them. */
  more?(query: string, signal: AbortSignal): Promise<ChatMember[]>;
  /** Shown when nobody is found. */
  nobody?: string;
}

export const nameLine = ({ username }: ChatMember): string => (username ? `@${username}` : '');

/** Lets the user choose another member of a chat. Null when they close the sheet. */
export function pickMember({ id }: Chat, options: PickOptions): Promise<ChatMember | null> {
  const { title, search = 'Поиск участников', fits = () => true, sub = nameLine, more, nobody = 'Никого не найдено' } = options;
  return new Promise((resolve) => {
    let picked: ChatMember | null = null;
    const { body, close, signal } = sheet({ title, full: true, onClose: () => resolve(picked) });
    const list = remoteList<ChatMember, number>(body, {
      search,
      look: 'actions',
      async load({ query, after }) {
        let page: Page<ChatMember, number>;
        let items: ChatMember[];
        // Nobody on a whole page may fit.
        do {
          page = await membersOf(id, query, after, signal);
          items = page.items.filter((member) => !isMe(member) && fits(member));
          after = page.next || undefined;
        } while (!items.length && after);
        if (query && more && !page.next) items.push(...(await more(query, signal)));
        return { items, next: page.next };
      },
      row: (member) => userItem(member, { size: 42, sub: sub(member) }),
      empty: emptyState('users', nobody),
      acts: {
        open(member) {
          picked = member;
          close();
        },
      },
      signal,
    });
    readyToType(list.input);
  });
}

export type MemberChoice = ActionItem<() => unknown>;

/** The promotions that the user can give a member: to administrator, or to a role. */
export function risingChoices(chat: Chat, member: ChatMember, onChange: () => void): (MemberChoice | false)[] {
  const { my_rights: rights, roles } = chat;
  const owns = chat.role === 'owner';
  const admin = member.role === 'admin';
  return [
    member.role !== 'owner' &&
      (owns || (!!rights?.add_admins && !admin)) && {
        label: admin ? 'Права администратора' : 'Назначить админом',
        icon: 'shield',
        value: () => adminEditor(chat, member, onChange),
      },
    // Members of servers have several roles, which this would remove.
    !chat.server &&
      (owns || !!rights?.manage_roles) && {
        label: member.role_id ? 'Изменить роль' : 'Выдать роль',
        sub: roles?.find(({ id }) => id === member.role_id)?.name,
        icon: 'star',
        value: () => pickRole(chat, member, onChange),
      },
  ];
}
