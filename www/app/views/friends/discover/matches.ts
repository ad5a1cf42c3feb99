/*
 * Draws the outcome of a phone book search: a heading with the count, a long list of people and a
 * footer with the actions. The ids in `picked` are the state that these share: a tap on a row
 * changes the set, then redraws that row and the footer, and `add` sends whoever is still in it.
 * Once saved, the matches themselves are marked as contacts, so that rows and footer change from
 * the same data.
 */
import { plural } from '#common/format';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { resender } from '#core/net/resend';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { $, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { LongList } from '#kit/longlist';
import { vb } from '#kit/names';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { inviteFriends, openPrivate, openUser } from '#screens';
import { faces } from './faces';
import type { Match } from './lookup';

interface Options {
  matches: Match[];
  /** The number of entries in the phone book. */
  total: number;
  signal: AbortSignal;
  /** Goes back to the choice of phone books. */
  again(): void;
}

/**
 * Uses `||` because an entry without a name has an empty string here, which `??` would keep.
 */
const titleOf = ({ name, user }: Match): string => name || user.name;

/** Lists the people found, and saves those whom the user leaves ticked as contacts. */
export function showMatches(stage: HTMLElement, { matches, total, signal, again }: Options): void {
  // Everyone who is not yet a contact starts ticked: of 5 matches with 2 contacts among them, the
  // button shows (3).
  const picked = new Set(matches.filter(({ contact }) => !contact).map(({ user }) => user.id));
  const found = matches.length;
  fill(
    stage,
    html`
      <div class="page-body">
        <div class="known-hero">
          ${faces(matches.map(({ user }) => user))}
          <h2>${found ? `${plural(found, 'знакомый', 'знакомых', 'знакомых')} уже в Vantiro` : 'Пока никого не нашли'}</h2>
          <p>Проверено ${plural(total, 'контакт', 'контакта', 'контактов')}</p>
          ${!found && html`<p>Пригласите друзей — отправьте им ссылку на Vantiro.</p>`}
        </div>
        <div class="list"></div>
      </div>
      <footer class="known-foot"></footer>`,
  );
  const foot = $('.known-foot', stage)!;

  const row = (match: Match): Html => {
    const { user, contact } = match;
    const sub = [user.real_name ?? user.name, user.username && `@${user.username}`, contact && 'уже в контактах']
      .filter(Boolean)
      .join(' · ');
    // Only a row that can still be ticked is announced as a checkbox; that of a saved contact is a
    // plain button to the profile.
    const state =
      !contact && html`role="checkbox" aria-checked="${picked.has(user.id)}" aria-label="Добавить в контакты: ${titleOf(match)}"`;
    return html`
      <div class="item" data-id="${user.id}">
        <button type="button" class="item-main" ${state}>
          ${avatar(user, 44)}
          <span class="grow"><span class="line"><span class="name">${titleOf(match)}</span>${vb(user)}</span><small>${sub}</small></span>
          ${!contact && html`<span class="check"></span>`}
        </button>
        <button type="button" class="icon-btn" data-act="write" title="Написать" aria-label="Написать ${titleOf(match)}">${icon('chat')}</button>
      </div>`;
  };

  const list = new LongList<Match>($('.list', stage)!, {
    key: ({ user }) => user.id,
    row,
    acts: {
      open({ user, contact }) {
        if (contact) return openUser(user.id);
        haptic(6);
        // `delete` returns false when the id was not in the set, so this one line both unticks and
        // ticks.
        if (!picked.delete(user.id)) picked.add(user.id);
        list.refresh(user.id);
        drawFoot();
      },
      write: ({ user }) => openPrivate(user.id),
    },
    height: 60,
    signal,
  });

  const resend = resender();
  const add = async () => {
    const items = matches.filter(({ user }) => picked.has(user.id)).map((match) => ({ user_id: match.user.id, name: titleOf(match) }));
    // If this fails, nothing below runs, so the ticks stay for another try.
    const { added } = await resend(items, (key) => api.post<{ added: number }>('/api/contacts/bulk', { items, key }));
    toast(`Добавлено: ${added}`);
    haptic(15);
    bus.emit('contacts:changed');
    // Must come before `clear`, since `picked` is what tells which matches were saved.
    for (const match of matches) if (picked.has(match.user.id)) match.contact = true;
    picked.clear();
    list.show(matches);
    drawFoot();
  };

  const drawFoot = () => {
    const label = `Добавить в контакты${picked.size ? ` (${picked.size})` : ''}`;
    // The button goes away once nobody is left to add. When people are left but none is ticked, it
    // stays, disabled.
    const mayAdd = matches.some(({ contact }) => !contact);
    fill(
      foot,
      html`
        ${mayAdd && html`<button type="button" class="btn primary wide" data-act="add" ${!picked.size && html`disabled`}>${label}</button>`}
        ${!found && html`<button type="button" class="btn primary wide" data-act="invite">Пригласить</button>`}
        <button type="button" class="btn ghost wide" data-act="again">Проверить другие контакты</button>`,
    );
  };

  onActs(foot, { add: (button) => void busy(button, add), invite: () => void inviteFriends(), again });
  list.show(matches);
  drawFoot();
}
