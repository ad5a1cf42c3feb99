/*
 * Edits which rights a channel or category allows or denies to all members, to roles and to single
 * people. One side of the page lists who has an entry, the other shows the rights of the one
 * chosen in `who`. Edits change `set` in place and both sides are drawn again from it, while
 * `seen` keeps the state that the edits started from. News from the service is merged into `set`,
 * and a save sends both, then reloads the server and closes the page.
 */
import { quoted } from '#common/format';
import { merged } from '#common/merged';
import type { Overwrite, Overwrites } from '#common/records/server';
import type { User } from '#common/types';
import { followChat } from '#components/followchat';
import { rightLists, searchRights } from '#components/rightlists';
import { api } from '#core/api';
import { inTurn } from '#core/wishes';
import { busy, onActs, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { $, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { fetchServer, type ServerBase } from '../base';
import { type OverwriteTarget, targetNow } from '../channels/overwrites';
import { serverMembers } from '../records';
import { permsFor } from './catalogue';
import { isShown, type State, setState, threeWays } from './threeways';
import { nameOf, pickWho, type Who } from './whoserights';
import './rights.css';

/**
 * The no-break spaces keep each sign on one line with its dash.
 */
const SIGNS = ' ✕\u00A0— запретить, /\u00A0— как у роли на сервере, ✓\u00A0— разрешить.';
/**
 * A function, because entries are changed in place and must not share their lists.
 */
const empty = (): Overwrite => ({ allow: [], deny: [] });

/** Edits the rights in a channel or category, which add to those on the server or remove some. */
export async function openOverwrites(server: ServerBase, target: OverwriteTarget): Promise<void> {
  const { id } = server.chat;
  const known = await permsFor(server.chat);
  if (!known) return;
  // Fills in the missing parts, so that the rest can rely on all three. With `overwrites` null,
  // the result is an empty entry for everyone and no roles or users.
  const whole = ({ overwrites }: OverwriteTarget): Overwrites => ({ everyone: empty(), roles: {}, users: {}, ...overwrites });
  /**
   * The rights as the page last got them. They are sent with the changes, so that the service can merge. They also keep
   * entries of deleted roles, which aren't shown.
   */
  let seen = whole(target);
  // A deep copy: edits to `set` must not reach `seen`, or the changes could no longer be told from
  // what was there.
  let set = structuredClone(seen);
  // Drops rights that don't suit the target, such as `create_polls` in a voice channel.
  const keys = known.channel_keys.filter((key) => isShown(target, key));
  const groups = known.groups.map(([title, list]) => [title, list.filter((key) => keys.includes(key))] as const);
  // Sorts a copy by position, a missing one counting as 0, and by id where positions are equal.
  const roles = [...known.roles].sort((a, b) => (a.position ?? 0) - (b.position ?? 0) || a.id - b.id);
  // Filled by `fetchPeople`; empty until then, even if `set` has entries for people.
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

  // Finds the entry of one choice, so `roles 1` leads to `set.roles[1]`. A missing entry is
  // created, so even a read can add one to `set`.
  const entryOf = (one: Who): Overwrite => {
    if (one === 'everyone') return set.everyone;
    const [kind, key] = one.split(' ') as ['roles' | 'users', string];
    set[kind][key] ??= empty();
    return set[kind][key];
  };
  const labelOf = (one: Who, chip?: boolean) => nameOf(one, roles, people, chip);
  const drawWho = () => {
    // Lists only roles that the catalogue knows. An entry of a deleted role stays in `set` and
    // gets saved, but has no button here.
    const entries: Who[] = [
      'everyone',
      ...roles.filter((role) => set.roles[role.id]).map((role): Who => `roles ${role.id}`),
      ...Object.keys(set.users).map((key): Who => `users ${Number(key)}`),
    ];
    redraw(
      list,
      html`
        <h3 aria-level="2">Роли и участники</h3>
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
    redraw(
      grid,
      html`
        <div class="rights-top"><b>${labelOf(who, true)}</b>${!isAll && html`<button type="button" class="btn ghost small danger" data-act="drop">${icon('trash', 18)}Убрать</button>`}</div>
        <p class="note">${isAll ? 'Общая роль «Все участники» — она есть у каждого. Права ролей и отдельных людей важнее.' : 'Важнее прав «Все участники». Права конкретного человека важнее прав ролей.'}${SIGNS}</p>
        ${rightLists(groups, { own: known.own, row: (key, disabled) => threeWays(known, key, entry, disabled) })}`,
    );
    // The rows have just been drawn again, so the search must be applied to them anew.
    searchAgain();
  };
  const choose = (one: Who) => {
    who = one;
    // Creates the entry before the list is drawn, so that a role just picked appears there with no
    // rights set yet.
    entryOf(one);
    drawWho();
    drawWhat();
    $('.active', list)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  };

  const fetchPeople = async (): Promise<User[]> => {
    // `signal` ties the request to the page.
    const { groups } = await api.get(`/api/servers/${id}/members`, { as: serverMembers, signal });
    const all = groups.flatMap(({ members }) => members);
    for (const person of all) people.set(person.id, person);
    return all;
  };
  /** Saves the rights. The page closes only after the server's record has them: opened again, it must not show old ones. */
  const send = async (body: { overwrites: Overwrites | null; seen?: object }, words: string) => {
    const content = $('.rights', el)!;
    // Blocks the rights while the request runs, as an edit made now wouldn't be part of it.
    content.inert = true;
    try {
      // The general channel has id 0, which `??` keeps; only a target without an id is named by
      // its title.
      await inTurn(`rights ${id} ${target.kind} ${target.id ?? target.title}`, () =>
        isCategory
          ? api.post(`/api/servers/${id}/categories/overwrites`, { category: target.title, ...body })
          : api.patch(`/api/servers/${id}/channels/${target.id}`, body),
      );
      toast(words);
      haptic(15);
      // The rights are already saved at this point, so a failed reload is shown but doesn't keep
      // the page open.
      await server.reload().catch(showError);
      close();
    } finally {
      // After a failed request the page is still open with its edits, and must be usable again for
      // another try.
      content.inert = false;
    }
  };

  onActs(el, {
    choose: (element) => choose(element.dataset.id as Who),
    add: (button) =>
      void busy(button, async () => {
        const picked = await pickWho(
          roles.filter((role) => !set.roles[role.id]),
          fetchPeople,
        );
        if (picked) choose(picked);
      }),
    drop() {
      // `who` is a role or a person here, because the button isn't drawn for everyone.
      const [kind, key] = who.split(' ') as ['roles' | 'users', string];
      delete set[kind][key];
      choose('everyone');
    },
    set(button) {
      const key = button.closest<HTMLElement>('.item')!.dataset.id!;
      // Changes the entry inside `set`. Both sides are drawn again, since the count beside the
      // name may change too.
      setState(entryOf(who), key, button.dataset.value as State);
      haptic(5);
      drawWho();
      drawWhat();
    },
    follow: (button) =>
      void busy(button, async () => {
        const text = 'Свои права этого канала будут удалены — останутся права категории.';
        // Null in place of rights removes the channel's own ones, so that it follows its category.
        // Unsaved edits are dropped with them.
        if (await confirmDlg('Синхронизировать с категорией?', text, 'Синхронизировать'))
          await send({ overwrites: null, seen: { overwrites: seen } }, 'Канал синхронизирован с категорией');
      }),
    save: (button) => void busy(button, () => send({ overwrites: set, seen: { overwrites: seen } }, 'Права сохранены')),
  });
  choose('everyone');
  // Takes in a newer record without losing edits: `merged` gets the new state, the one the edits
  // started from, and the edited one. `seen` may move on only afterwards, as the merge needs its
  // old value.
  const take = (now: OverwriteTarget) => {
    set = structuredClone(merged(whole(now), seen, set));
    seen = whole(now);
    const [kind, key] = who.split(' ') as ['roles' | 'users', string];
    // The chosen entry may be gone after the merge. Choosing it again would create it anew through
    // `entryOf`, so the page goes back to everyone.
    choose(who === 'everyone' || set[kind][key] ? who : 'everyone');
  };
  const load = async () => {
    await fetchServer(server);
    return targetNow(server, target);
  };
  // `target` may come from an old record, so the current one is looked up in freshly fetched
  // server data each time.
  followChat(id, load, take, signal);
  // The names of people aren't needed for editing, so a failure is ignored.
  if (Object.keys(set.users).length)
    fetchPeople().then(
      () => choose(who),
      () => {},
    );
}
