import { followChat } from '#components/followchat';
import { rightLists, searchRights } from '#components/rightlists';
import { roleChip, roleName } from '#components/rolechip';
import { api } from '#core/api';
import { quoted } from '#core/format';
import { merged } from '#core/merged';
import type { User } from '#core/types';
import { inTurn } from '#core/wishes';
import { busy, onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { confirmDlg } from '#kit/dialog';
import { $, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { fetchServer, type ServerBase } from '../base';
import { type OverwriteTarget, targetNow } from '../channels/overwrites';
import { serverMembers } from '../records';
import type { Overwrite, Overwrites } from '../types';
import { permsFor } from './catalogue';
import './rights.css';

/** What only counts in voice channels. */
const VOICE = new Set(
  'connect speak video stream use_vad priority_speaker mute_members deafen_members move_members set_voice_status'.split(' '),
);
/** What counts where people write. */
const TEXT = new Set(
  'send_messages send_media send_links add_reactions use_external_emoji use_stickers send_voice create_polls mention_all delete_messages pin_messages read_history bypass_slow'.split(
    ' ',
  ),
);
/** Of these, what counts in the chat beside a voice channel, too. */
const BESIDE_VOICE = new Set(['send_messages', 'read_history', 'send_media', 'add_reactions', 'send_links']);

const isShown = ({ kind, chKind }: OverwriteTarget, key: string): boolean => {
  if (kind === 'category') return true;
  if (chKind === 'voice' || chKind === 'video') return !TEXT.has(key) || BESIDE_VOICE.has(key);
  return !VOICE.has(key);
};

const STATES = [
  ['deny', 'Запретить', icon('close', 18)],
  ['neutral', 'По умолчанию', '/'],
  ['allow', 'Разрешить', icon('check', 18)],
] as const;
type State = (typeof STATES)[number][0];

const EVERYONE = '👥 Все участники';
const SIGNS = ' ✕\u00A0— запретить, /\u00A0— как у роли на сервере, ✓\u00A0— разрешить.';
const MOST_PEOPLE = 200;

const empty = (): Overwrite => ({ allow: [], deny: [] });
const stateOf = ({ allow, deny }: Overwrite, key: string): State =>
  deny.includes(key) ? 'deny' : allow.includes(key) ? 'allow' : 'neutral';

/** Whose rights they are: all members', a role's or a person's. */
type Who = 'everyone' | `${'roles' | 'users'} ${number}`;

/** Edits what a channel or category gives and takes, whatever people may do elsewhere on the server. */
export async function openOverwrites(server: ServerBase, target: OverwriteTarget): Promise<void> {
  const { id } = server.chat;
  const known = await permsFor(server.chat);
  if (!known) return;
  const whole = ({ overwrites }: OverwriteTarget): Overwrites => ({ everyone: empty(), roles: {}, users: {}, ...overwrites });
  /** What the changes are made from. It goes out with them, and with entries that nobody sees: those of roles that are gone. */
  let seen = whole(target);
  let set = structuredClone(seen);
  const keys = known.channel_keys.filter((key) => isShown(target, key));
  const groups = known.groups.map(([title, list]) => [title, list.filter((key) => keys.includes(key))] as const);
  const roles = [...known.roles].sort((a, b) => (a.position ?? 0) - (b.position ?? 0) || a.id - b.id);
  const people = new Map<number, User>();
  const isCategory = target.kind === 'category';
  let who: Who = 'everyone';

  const { el, signal, close } = page({
    chat: id,
    title: isCategory ? `Права категории ${quoted(target.title)}` : `Права: ${target.title}`,
    actions: html`<button type="button" class="icon-btn" data-act="save" aria-label="Сохранить" title="Сохранить">${icon('check')}</button>`,
    body: h(html`
      <div class="rights">
        <nav class="rights-who" aria-label="Роли и участники"></nav>
        <div class="rights-what"></div>
      </div>`),
  });
  const [list, grid] = ['.rights-who', '.rights-what'].map((part) => $(part, el)!);
  const searchAgain = searchRights(grid);

  const entryOf = (one: Who): Overwrite => {
    if (one === 'everyone') return set.everyone;
    const [kind, key] = one.split(' ') as ['roles' | 'users', string];
    set[kind][key] ??= empty();
    return set[kind][key];
  };
  const labelOf = (one: Who, chip = false): Html | string => {
    if (one === 'everyone') return EVERYONE;
    const [kind, key] = one.split(' ');
    if (kind === 'roles') {
      const role = roles.find((role) => role.id === Number(key))!;
      return (chip ? roleChip(role) : roleName(role)) ?? '';
    }
    const person = people.get(Number(key));
    return html`${avatar(person ?? { id: Number(key), name: 'Участник' }, 22)}<span class="name">${person?.name ?? 'Участник'}</span>`;
  };
  const drawWho = () => {
    const entries: Who[] = [
      'everyone',
      ...roles.filter((role) => set.roles[role.id]).map((role): Who => `roles ${role.id}`),
      ...Object.keys(set.users).map((key): Who => `users ${Number(key)}`),
    ];
    redraw(
      list,
      html`
        <h3>Роли и участники</h3>
        ${entries.map((one) => {
          const { allow, deny } = entryOf(one);
          return html`
            <button type="button" data-act="choose" data-id="${one}" class="${one === who && 'active'}" aria-pressed="${one === who}">${labelOf(one)}${allow.length + deny.length > 0 && html`<span class="badge muted">${allow.length + deny.length}</span>`}</button>`;
        })}
        <button type="button" data-act="add" class="rights-add">${icon('plus', 20)}Роль или участник</button>
        ${!isCategory && !!target.category && html`<button type="button" data-act="follow">${icon('refresh', 20)}Как в категории</button>`}`,
    );
  };
  const drawWhat = () => {
    const entry = entryOf(who);
    const isAll = who === 'everyone';
    const row = (key: string) => html`
      <div class="item" data-id="${key}">
        <span class="grow"><b>${known.perms[key]}</b>${known.hints[key] && html`<small>${known.hints[key]}</small>`}</span>
        <span class="rights-tri" role="group" aria-label="${known.perms[key]}">
          ${STATES.map(([state, label, sign]) => {
            const on = stateOf(entry, key) === state;
            return html`<button type="button" data-act="set" data-value="${state}" class="${on && 'active'}" aria-pressed="${on}" aria-label="${label}" title="${label}">${sign}</button>`;
          })}
        </span>
      </div>`;
    redraw(
      grid,
      html`
        <div class="rights-top"><b>${labelOf(who, true)}</b>${!isAll && html`<button type="button" class="btn ghost small danger" data-act="drop">${icon('trash', 18)}Убрать</button>`}</div>
        <p class="note">${isAll ? 'Общая роль «Все участники» — она есть у каждого. Права ролей и отдельных людей важнее.' : 'Важнее прав «Все участники». Права конкретного человека важнее прав ролей.'}${SIGNS}</p>
        ${rightLists(groups, { row })}`,
    );
    searchAgain();
  };
  const choose = (one: Who) => {
    who = one;
    entryOf(one);
    drawWho();
    drawWhat();
    $('.active', list)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  };

  const fetchPeople = async (): Promise<User[]> => {
    const { groups } = await api.get(`/api/servers/${id}/members`, { as: serverMembers, signal });
    const all = groups.flatMap(({ members }) => members);
    for (const person of all) people.set(person.id, person);
    return all;
  };
  const add = async () => {
    const offered = roles.filter((role) => !set.roles[role.id]);
    const picked = await actionSheet<Who | 'person'>(
      [
        ...offered.map(({ id, name }) => ({ label: name, icon: 'crown' as const, value: `roles ${id}` as Who })),
        { label: 'Участник…', sub: 'Особые права для одного человека', icon: 'user', value: 'person' },
      ],
      'Кому настроить права',
    );
    if (picked && picked !== 'person') return choose(picked);
    if (!picked) return;
    const members = await fetchPeople();
    const person = await actionSheet(
      members.slice(0, MOST_PEOPLE).map(({ id, name }) => ({ label: name, icon: 'user', value: id })),
      'Участник',
    );
    if (person) choose(`users ${person}`);
  };

  /** Sends the set; the page goes when the server shows what was saved, so that nobody edits an old one. */
  const send = async (body: { overwrites: Overwrites | null; seen?: object }, words: string) => {
    const content = $('.rights', el)!;
    content.inert = true;
    try {
      await inTurn(`rights ${id} ${target.kind} ${target.id ?? target.title}`, () =>
        isCategory
          ? api.post(`/api/servers/${id}/categories/overwrites`, { category: target.title, ...body })
          : api.patch(`/api/servers/${id}/channels/${target.id}`, body),
      );
      toast(words);
      haptic(15);
      await server.reload().catch(showError);
      close();
    } finally {
      content.inert = false;
    }
  };

  onActs(el, {
    choose: (element) => choose(element.dataset.id as Who),
    add: (button) => void busy(button, add),
    drop() {
      const [kind, key] = who.split(' ') as ['roles' | 'users', string];
      delete set[kind][key];
      choose('everyone');
    },
    set(button) {
      const key = button.closest<HTMLElement>('.item')!.dataset.id!;
      const entry = entryOf(who);
      for (const side of ['allow', 'deny'] as const) entry[side] = entry[side].filter((other) => other !== key);
      const state = button.dataset.value as State;
      if (state !== 'neutral') entry[state].push(key);
      haptic(5);
      drawWho();
      drawWhat();
    },
    follow: (button) =>
      void busy(button, async () => {
        const text = 'Свои права этого канала будут удалены — останутся права категории.';
        if (await confirmDlg('Синхронизировать с категорией?', text, 'Синхронизировать'))
          await send({ overwrites: null }, 'Канал синхронизирован с категорией');
      }),
    save: (button) => void busy(button, () => send({ overwrites: set, seen: { overwrites: seen } }, 'Права сохранены')),
  });
  choose('everyone');
  const take = (now: OverwriteTarget) => {
    set = structuredClone(merged(whole(now), seen, set));
    seen = whole(now);
    const [kind, key] = who.split(' ') as ['roles' | 'users', string];
    choose(who === 'everyone' || set[kind][key] ? who : 'everyone');
  };
  const load = async () => {
    await fetchServer(server);
    return targetNow(server, target);
  };
  followChat(id, load, take, signal);
  // Names and pictures of people come when they come.
  if (Object.keys(set.users).length)
    fetchPeople().then(
      () => choose(who),
      () => {},
    );
}
