import { api } from '#core/api';
import { latest } from '#core/async';
import { loadMembers } from '#core/chats';
import { isMe } from '#core/state';
import type { ChatMember } from '#core/types';
import { avatar } from '#kit/avatar';
import { type Html, html } from '#kit/html';
import { typeOver } from '../composer/field';
import type { ChatView } from '../view';
import { offers } from './offers';

/** An at sign after a blank, and the beginning of a name. */
export const CALL = /(?<=^|\s)@([\wа-яё]{0,32})$/i;

const MOST = 6;
/** Larger groups let only their administrators call everybody. */
const SMALL = 100;

const row = (name: string, face: Html, title: string, about: string): Html =>
  html`<button class="item" data-name="${name}">${face}<span class="grow"><b class="name">${title}</b><small class="name">${about}</small></span></button>`;

/** The members whom the words may mean. Of a large group only the first ones are here; the service knows the others. */
async function find({ id, chat }: ChatView, words: string): Promise<ChatMember[]> {
  const fits = ({ name, username, ...member }: ChatMember) =>
    !isMe(member) && !!username && (username.toLowerCase().startsWith(words) || name.toLowerCase().includes(words));
  const known = (chat.members ?? []).filter(fits);
  if (known.length >= MOST || !words || (chat.members_count ?? 0) <= (chat.members?.length ?? 0)) return known;
  const query = new URLSearchParams({ q: words, limit: '20' });
  const found = await api.get<ChatMember[]>(`/api/chats/${id}/members?${query}`).catch(() => []);
  return [...known, ...found.filter((member) => fits(member) && !known.some(({ id: one }) => one === member.id))];
}

/** Offers the members of a group or channel while somebody types an at sign and a name. */
export function offerMentions(view: ChatView, field: HTMLTextAreaElement, list: HTMLElement): void {
  const begin = latest();
  const before = () => field.value.slice(0, field.selectionStart);
  const { show, close } = offers(list, field, ({ dataset }) => {
    const call = CALL.exec(before());
    if (!call) return;
    // What follows has a blank of its own already.
    const end = field.selectionStart + Number(field.value[field.selectionStart] === ' ');
    typeOver(field, `@${dataset.name} `, call.index, end);
  });

  const offer = async () => {
    const current = begin();
    const words = CALL.exec(before())?.[1].toLowerCase();
    if (words === undefined) return close();
    if (!view.chat.members) await loadMembers(view.id);
    const members = (await find(view, words)).slice(0, MOST);
    if (!current()) return;
    const everybody = (view.isAdmin || (view.chat.members_count ?? 0) <= SMALL) && ['all', 'всех'].some((name) => name.startsWith(words));
    if (!members.length && !everybody) return close();
    const all = everybody && row('all', html`<span class="type-all">@</span>`, '@all', 'Упомянуть всех участников');
    // A whole name is there to be sent, and nobody calls everybody by mistake.
    const typed = !words || members.some(({ username }) => username?.toLowerCase() === words);
    const first = typed || !members.length ? undefined : Number(everybody);
    show(html`${all}${members.map((member) => row(member.username!, avatar(member, 32), member.name, `@${member.username}`))}`, first);
  };
  field.addEventListener('input', () => void offer());
  void offer();
}
