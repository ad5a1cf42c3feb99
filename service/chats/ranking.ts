import { rightsWith } from '#common/chats/rights';
import { quoted } from '#common/format';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { sound } from '../base/sql';
import { changeOverwrites } from './overwriting';
import { ChatRights } from './rights';
import type { ChatRow, MemberRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** A member was made owner or administrator, got other rights as one, or lost that rank. */
    ranked: { chat: ChatRow; member: MemberRow };
  }
}

type Rank = Partial<Pick<MemberRow, 'role' | 'rights' | 'admin_title' | 'role_ids'>>;

/**
 * Whether a bot has its owner's limits (`by_owner`) after `giver` has changed its rank. It gets them when its owner gives it a
 * right. It loses them when somebody else does while it has none from its owner.
 */
function actsForOwner({ db }: Service, rights: ChatRights, member: MemberRow, rank: Rank, giver: number): boolean | undefined {
  const gained = rights.gained(member, rank);
  const bot = db.get('users', member.user_id);
  if (!bot?.owner_id || !gained.size) return member.by_owner;
  if (bot.owner_id === giver) return true;
  const plain: Rank = { role: 'member', role_ids: [] };
  if (!member.by_owner || !rights.gained({ ...member, ...plain }, member).size) return false;
  const owner = rights.of(db.get('members', member.chat_id, bot.owner_id));
  if ([...gained].some((right) => !owner.has(right)))
    refuse(403, `${quoted(bot.name)} может не больше, чем его владелец. Чтобы дать боту больше, уберите его и добавьте сами`);
  return true;
}

/** Changes a member's rank, roles and rights. Nothing else may write them. */
export function setRank(service: Service, chat: ChatRow, member: MemberRow, rank: Rank, giver?: { id: number }): MemberRow {
  const by_owner = giver ? actsForOwner(service, new ChatRights(service, chat), member, rank, giver.id) : member.by_owner;
  const changed = service.db.change('members', member, { ...rank, by_owner });
  if ('role' in rank) service.events.tell('ranked', { chat, member: changed });
  return changed;
}

/** Rights to keep order in a chat, which ordinary members never have. */
const KEEPING: ReadonlySet<string> = new Set(
  rightsWith(({ admins, group = 'never' }) => group === 'never' && admins !== 'all' && admins !== 'writers'),
);

/**
 * Takes all rights to keep order from everybody but the owner, as when a chat is sold. Roles with such rights stay, without
 * members.
 */
export function dismissKeepers(service: Service, chat: ChatRow, owner: MemberRow): ChatRow {
  const { db } = service;
  const rights = new ChatRights(service, chat);
  const keepers = [...rights.roles.values()].filter(({ perms }) => Object.keys(perms).some((key) => perms[key] && KEEPING.has(key)));
  const isKeeper = (id: number) => keepers.some((role) => role.id === id);
  const dismissed = db.all<MemberRow>`
    SELECT * FROM members
    WHERE chat_id = ${chat.id} AND user_id <> ${owner.user_id} AND (role <> 'member' OR json_array_length(${sound('role_ids')}) > 0)`.filter(
    ({ role, role_ids }) => role !== 'member' || role_ids?.some(isKeeper),
  );
  for (const member of dismissed) {
    const { role, role_ids } = member;
    const left = role_ids?.filter((id) => !isKeeper(id));
    if (role === 'member') setRank(service, chat, member, { role_ids: left });
    else setRank(service, chat, member, { role: 'member', rights: undefined, admin_title: null, role_ids: left });
  }
  // The author of a topic may rename and close it.
  db.run`
    UPDATE topics SET created_by = ${owner.user_id}
    WHERE chat_id = ${chat.id} AND created_by IN (SELECT value FROM json_each(${dismissed.map(({ user_id }) => user_id)}))`;
  if (owner.role !== 'owner') setRank(service, chat, owner, { role: 'owner' });
  const perms = chat.perms && Object.fromEntries(Object.entries(chat.perms).filter(([key]) => !KEEPING.has(key)));
  return changeOverwrites(service, db.change('chats', chat, { perms }), ({ allow, deny }) => ({
    allow: allow.filter((key) => !KEEPING.has(key)),
    deny,
  }));
}
