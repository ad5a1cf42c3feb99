import { folded } from '#common/messages/plaintext';
import type { ChatMember } from '#common/types';
import { suggestions } from '#components/suggestions';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { loadMembers } from '#core/chats/chats';
import { isMe } from '#core/state';
import { avatar } from '#kit/avatar';
import { html } from '#kit/html';
import type { ChatView } from '../view';
import './typing.css';

const MOST = 6;
/** In larger groups only administrators can mention everybody. Servers have a right for it. */
const SMALL = 100;

/** A member to mention; "all" mentions everybody. */
type Callable = ChatMember | 'all';

/** The members that match the typed text. Of a large group only some are loaded, so the service searches the others. */
async function findMembers(view: ChatView, words: string): Promise<ChatMember[]> {
  const { id } = view;
  if (!view.chat.members) await loadMembers(id);
  const { members = [], members_count = 0 } = view.chat;
  const fits = ({ name, username, ...member }: ChatMember) =>
    !isMe(member) && !!username && (folded(username).startsWith(words) || folded(name).includes(words));
  const known = members.filter(fits);
  if (known.length >= MOST || !words || members_count <= members.length) return known.slice(0, MOST);
  const query = new URLSearchParams({ q: words, limit: '20' });
  const found = await api.get(`/api/chats/${id}/members?${query}`, { as: answers.members }).catch(() => []);
  const others = found.filter((member) => fits(member) && !known.some((one) => one.id === member.id));
  return [...known, ...others].slice(0, MOST);
}

async function find(view: ChatView, words: string): Promise<Callable[]> {
  const members = await findMembers(view, words);
  const mayCallAll = view.topic?.can_call_all ?? (view.isAdmin || (view.chat.members_count ?? 0) <= SMALL);
  return mayCallAll && ['all', 'всех'].some((name) => name.startsWith(words)) ? ['all', ...members] : members;
}

/** The index of the suggestion that Enter takes, or -1. A complete username is sent as it is, and "all" is never chosen by default. */
function likeliest(found: readonly Callable[], typed: string): number {
  const words = folded(typed);
  const people = found.filter((one) => one !== 'all');
  if (!words || people.some(({ username }) => username && folded(username) === words)) return -1;
  const begins = ({ name, username }: ChatMember) => [name, username].some((own) => own && folded(own).startsWith(words));
  return found.indexOf(people.find(begins) ?? people[0]);
}

/** Suggests members after an at sign. */
export const offerMentions = (view: ChatView, field: HTMLTextAreaElement): void =>
  suggestions<Callable>(field, field.closest<HTMLElement>('.c-box')!, {
    word: /(?:^|\s)@([\wа-яё]{0,32})$/i,
    wait: 0,
    find: (typed) => find(view, folded(typed)),
    row: (one) =>
      one === 'all'
        ? html`<span class="type-all">@</span><span class="type-who"><b class="name">@all</b><small class="name">Упомянуть всех участников</small></span>`
        : html`${avatar(one, 32)}<span class="type-who"><b class="name">${one.name}</b><small class="name">@${one.username}</small></span>`,
    text: (one) => `${one === 'all' ? one : one.username} `,
    first: likeliest,
    signal: view.signal,
  });
