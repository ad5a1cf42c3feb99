/*
 * Adds a bot to a chat, changes its rights there or removes it. configureBot first loads the
 * rights and, if need be, the bot's membership; from these it decides whether to offer a choice,
 * refuse with a message or open the rights form. Both ways of adding end in one inner send
 * function, which posts the change and stores the returned chat. Callers learn of success through
 * onDone, while failures outside the form are shown here.
 */
import { quoted } from '#common/format';
import type { Chat, ChatMember, RightMap, User } from '#common/types';
import { adminForm } from '#components/adminform';
import { api } from '#core/api';
import { ignore } from '#core/async';
import { fetchChat, upsertChat } from '#core/chats/chats';
import { all, checkMember, flag, object, record } from '#core/records';
import { inTurn } from '#core/wishes';
import { showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { html } from '#kit/html';
import { stillWanted } from '#kit/pages';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { wordsOf } from './words';

interface Rights {
  /**
   * Maps the key of each right to its label; the two maps below use the same keys for values.
   */
  admin_rights: Record<string, string>;
  admin_defaults: RightMap;
  my_rights: RightMap;
  can_add_admins: boolean;
}

const rightsAnswer = record<Rights>({ admin_rights: object, admin_defaults: object, my_rights: object, can_add_admins: flag }, [], {
  admin_rights: {},
  admin_defaults: {},
  my_rights: {},
  can_add_admins: false,
});

export const botsOf = ({ id }: Chat, signal?: AbortSignal): Promise<ChatMember[]> =>
  api.get(`/api/chats/${id}/members?bots=1`, { as: all(checkMember), signal });

/** These rights are off at first: the owner has to grant them deliberately. */
const CAREFUL = { manage_roles: 0, add_admins: 0 } satisfies RightMap;

const nameOf = ({ username, name }: User): string => (username ? `@${username}` : name);

/** Adds a bot to a group or channel, or edits its rights there. */
export async function configureBot(chat: Chat, found: User | ChatMember, onDone = () => {}): Promise<void> {
  // Taken before the first await, so that it can tell afterwards whether the user is still waiting
  // for this dialog.
  const wanted = stillWanted();
  let catalogue: Rights;
  let bot: Partial<ChatMember> & User = found;
  try {
    const known = 'role' in found && found.role;
    // Both requests run side by side. When the role is known the second is replaced by an empty
    // list, and the lookup below falls back to found.
    const [rights, there] = await Promise.all([api.get(`/api/chats/${chat.id}/roles`, { as: rightsAnswer }), known ? [] : botsOf(chat)]);
    catalogue = rights;
    bot = there.find(({ id }) => id === found.id) ?? found;
  } catch (error) {
    return wanted() ? showError(error) : undefined;
  }
  if (!wanted()) return;

  const words = wordsOf(chat);
  const isAdmin = bot.role === 'admin';
  // Any role other than admin or member, or none, counts as not being in the chat.
  const isThere = isAdmin || bot.role === 'member';
  const mayAppoint = chat.role === 'owner' || catalogue.can_add_admins;
  const send = async (body: object) => {
    const answer = await inTurn(`admin ${chat.id} ${bot.id}`, () =>
      api.post<{ chat?: Chat }>(`/api/chats/${chat.id}/bots`, { bot_id: bot.id, ...body }),
    );
    // Errors aren't caught in this function: each caller needs the rejection to skip its own
    // onDone.
    if (answer?.chat) upsertChat(answer.chat);
    haptic(15);
    toast(isAdmin ? 'Права бота сохранены' : `${bot.name} добавлен в ${quoted(chat.title)}`);
  };

  // The choice exists only in groups, and only while it has at least one entry. Channels and
  // present administrators go on to the form.
  if (chat.type === 'group' && !isAdmin && (mayAppoint || !isThere)) {
    const way = await actionSheet<'admin' | 'member'>(
      [
        mayAppoint && {
          label: 'Сделать администратором',
          sub: 'Сможет удалять спам, блокировать, приветствовать новичков',
          icon: 'admin',
          value: 'admin',
        },
        !isThere && { label: 'Добавить участником', sub: 'Только читает и отвечает на сообщения', icon: 'addUser', value: 'member' },
      ],
      `${bot.name} → ${chat.title}`,
    );
    if (way === 'member')
      try {
        // An empty body sends just the bot's id, without the admin flag.
        await send({});
        onDone();
      } catch (error) {
        showError(error);
      }
    // Also ends the member branch, whether it succeeded or failed, and a dismissed sheet.
    if (way !== 'admin') return;
  }
  if (!mayAppoint) return void toast(words.noRight);

  const { admin_rights, my_rights: own } = catalogue;
  // An administrator keeps its present rights. For a new one the careful zeros are spread last and
  // win: defaults of ban_users 1 and add_admins 1 start as 1 and 0.
  const given = isAdmin ? (bot.rights ?? catalogue.admin_defaults) : { ...catalogue.admin_defaults, ...CAREFUL };
  const { close } = adminForm(bot as ChatMember, {
    chat,
    title: isAdmin ? 'Права бота' : 'Добавить бота',
    about: `${nameOf(bot)} · ${isAdmin ? 'администратор' : words.future}`,
    label: 'Должность бота, например «Модератор» или «Помощник»',
    intro: html`<p class="note">${words.about}</p>`,
    heading: 'Что может бот',
    rights: admin_rights,
    given,
    own,
    isNew: !isAdmin,
    button: isAdmin ? 'Сохранить права' : chat.type === 'channel' ? 'Добавить в канал' : 'Добавить администратором',
    remove: isThere
      ? {
          label: `Удалить бота из ${words.of}`,
          act() {
            close();
            void removeBot(chat, bot, onDone);
          },
        }
      : undefined,
    async save(rank) {
      // A rejection here leaves the form open and onDone uncalled, so the same input can be sent
      // again.
      await send({ admin: true, ...rank });
      close();
      onDone();
    },
  });
}

/** Removes a bot from a group or channel, after a confirmation. */
export async function removeBot(chat: Chat, { id, name }: User, onDone = () => {}): Promise<void> {
  try {
    if (!(await confirmDlg(`Удалить ${quoted(name)}?`, `Бот перестанет работать в ${quoted(chat.title)}.`, 'Удалить', true))) return;
    await api.del(`/api/chats/${chat.id}/members/${id}`);
    toast('Бот удалён');
    // The bot is already gone at this point, so a failed refresh of the chat must not look like a
    // failed removal or hold back onDone.
    await fetchChat(chat.id).catch(ignore);
    onDone();
  } catch (error) {
    showError(error);
  }
}
