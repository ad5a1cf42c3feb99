/*
 * Fills a pane with a chat's members and offers actions for the one that is tapped. A tap leads
 * from the list to `memberMenu`, which takes the permitted actions from `choicesFor`, lets the
 * user pick one and runs it. Actions that change the membership fetch the chat again and then
 * reload the list through the `onChange` callback.
 */
import { kindName } from '#common/chats/kindname';
import type { ChatMember } from '#common/types';
import { type MemberChoice, memberList, risingChoices } from '#components/members';
import { owedText } from '#components/owed';
import { rankTag, roleTag } from '#components/ranks';
import { api } from '#core/api';
import { fetchChat } from '#core/chats/chats';
import { isMe } from '#core/state';
import { showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { html } from '#kit/html';
import { userItem } from '#kit/people';
import { actionSheet } from '#kit/sheet';
import { muteMember, openUser, reportSheet } from '#screens';
import type { About } from './about';

/** With more members than this, the list has a search field. */
const SEARCHED = 20;

/** Lists the members, beginning with the owner and administrators. */
export function drawMembers(about: About, pane: HTMLElement, signal: AbortSignal): void {
  const { chat } = about;
  // The search field needs more than 20 members: 20 gives none, 21 gives one, and an unknown count
  // is taken as 0.
  const list = memberList(pane, chat, {
    search: (chat.members_count ?? 0) > SEARCHED ? 'Поиск по имени' : undefined,
    // Reads `about.chat` anew for each row, while `chat` above stays the value from when the list
    // was drawn.
    row: (member) => userItem(member, { size: 44, end: html`${roleTag(about.chat, member)}${rankTag(member)}` }),
    acts: {
      open: (member) => {
        // A tap on the user's own row does nothing.
        if (!isMe(member)) return memberMenu(about, member, () => void list.reload());
      },
    },
    signal,
  });
}

/** The actions for a member that the user's rights allow. */
function choicesFor(about: About, member: ChatMember, onChange: () => void): (MemberChoice | false)[] {
  const { id, chat, moderates } = about;
  const { type } = chat;
  const [mine, theirs] = [chat.role === 'owner', member.role === 'owner'];
  const admin = member.role === 'admin';
  // The owner can't be removed, and an administrator only by the owner. For a moderating
  // administrator facing another one, `admin` is true and `mine` false, so the result is false.
  const mayRemove = moderates && !theirs && (!admin || mine);
  // The chat is fetched before the list reloads; if that fails, `onChange` doesn't run.
  const changed = async () => {
    await fetchChat(id);
    onChange();
  };
  const remove = async (title: string, text: string, button: string, request: () => Promise<unknown>) => {
    // Cancelling ends here, before any request. A failed request skips `changed` and rejects up to
    // `memberMenu`.
    if (!(await confirmDlg(title, text, button, true))) return;
    await request();
    await changed();
  };
  const { name } = member;
  return [
    { label: 'Открыть профиль', icon: 'user', value: () => openUser(member.id) },
    ...risingChoices(chat, member, () => void changed()),
    moderates && type === 'group' && !theirs && { label: 'Запретить писать', icon: 'micOff', value: () => muteMember(chat, member) },
    mayRemove && {
      label: 'Заблокировать',
      icon: 'ban',
      danger: true,
      // The text from `owedText` is awaited first, because it is part of the question in the
      // dialog.
      value: async () =>
        remove('Заблокировать?', `${name} будет удалён(а) и не сможет вернуться.${await owedText(chat, member.id)}`, 'Заблокировать', () =>
          api.post(`/api/chats/${id}/ban/${member.id}`),
        ),
    },
    mayRemove && {
      label: `Удалить ${kindName(chat).from}`,
      icon: 'userX',
      danger: true,
      value: async () =>
        remove('Удалить участника?', `${name}${await owedText(chat, member.id)}`, 'Удалить', () =>
          api.del(`/api/chats/${id}/members/${member.id}`),
        ),
    },
    { label: 'Пожаловаться', icon: 'flag', danger: true, value: () => reportSheet('user', member.id, name) },
  ];
}

async function memberMenu(about: About, member: ChatMember, onChange: () => void): Promise<void> {
  // Actions the user has no right to are `false` in the list and are dropped here.
  const choices = choicesFor(about, member, onChange).filter((choice) => !!choice);
  // A single action needs no menu.
  const run = choices.length > 1 ? await actionSheet(choices, member.name) : choices[0].value;
  try {
    // Awaited so that a rejection from the chosen action reaches the catch below. Without a choice
    // there is nothing to run.
    await run?.();
  } catch (error) {
    showError(error);
  }
}
