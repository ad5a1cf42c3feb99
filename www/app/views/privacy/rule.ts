/*
 * Shows one privacy rule with its audience and its two lists of exceptions, and saves changes to
 * them. The audience is read from the user's settings at each drawing, while the people in the
 * lists are loaded separately, because `state.me` holds only their ids. Until they have arrived,
 * the page shows numbers taken from those ids. Changes of the lists and reloads prompted by
 * `me:changed` share one queue per rule, so each one starts from the result of the one before.
 */
import { isSame } from '#common/merged';
import { AUDIENCES, audienceOf } from '#common/people/privacy';
import type { Audience, PrivacyRule, User } from '#common/types';
import { pickUsers } from '#components/pickers';
import { AUDIENCE_NAMES } from '#components/privacylabel';
import { subPage } from '#components/subpage';
import { changeMe, privacyNow, setPrivacy } from '#core/account/changeme';
import * as answers from '#core/answers';
import { api } from '#core/api';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { record } from '#core/records';
import { state } from '#core/state';
import { inTurn } from '#core/wishes';
import { busy, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { choices } from '#kit/choices';
import { $, each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { choiceRow, row } from '#kit/rows';
import { TEXTS } from './texts';

type Side = 'allow' | 'deny';
type Lists = Record<Side, User[]>;
const checkLists = record<Lists>({ allow: answers.people, deny: answers.people }, ['allow', 'deny']);

const other = (side: Side): Side => (side === 'allow' ? 'deny' : 'allow');

/**
 * `extreme` is the audience with which a side matters most, and the one that makes the other side
 * pointless. With "all", for example, `deny` shows "Все, кроме…" while `allow` is hidden.
 */
const SIDES = {
  allow: { title: 'Всегда разрешать', icon: 'plus', tint: 'green', extreme: 'nobody', instead: 'Никто, кроме…' },
  deny: { title: 'Никогда не разрешать', icon: 'block', tint: 'red', extreme: 'all', instead: 'Все, кроме…' },
} as const;

const personRow = (side: Side, user: User): Html => html`
  <div class="item">
    ${avatar(user, 36)}
    <span class="grow"><span class="name">${user.name}</span>${user.username && html`<small>@${user.username}</small>`}</span>
    <button type="button" class="icon-btn" data-act="remove" data-id="${user.id}" data-value="${side}"
      aria-label="Убрать ${user.name} из исключений">${icon('close', 20)}</button>
  </div>`;

/** The page of one privacy rule: its audience and exceptions. */
export function privacyKeyPage(rule: PrivacyRule): void {
  // A rule that has no texts still gets a page, with its key as the title and a general question.
  const { title, question, hint } = TEXTS[rule] ?? { title: rule, question: 'Кто может' };
  /** The exceptions; undefined until they have loaded. */
  let lists: Lists | undefined;

  const load = async (): Promise<Lists> => {
    const all = await api.get('/api/me/privacy/exceptions', { as: record<Partial<Record<PrivacyRule, Lists>>>({ [rule]: checkLists }) });
    // A rule that is missing from the answer has no exceptions. If the request fails, this line
    // isn't reached and `lists` keeps its value.
    lists = all[rule] ?? { allow: [], deny: [] };
    return lists;
  };

  const sideList = (side: Side): Html | false => {
    const { title, icon, tint, extreme, instead } = SIDES[side];
    const audience = audienceOf(privacyNow(), rule);
    // With "everybody", nobody needs to be allowed, and with "nobody", none can be excluded.
    if (audience === SIDES[other(side)].extreme) return false;
    const people = lists?.[side] ?? [];
    const count = lists ? people.length : (state.me?.privacy?.exc?.[rule]?.[side].length ?? 0);
    // A number wins over words: two people give "2 чел.". An empty `deny` reads "Все, кроме…" with
    // the audience "all", and "Добавить пользователей" with "contacts".
    const sub = count ? `${count} чел.` : audience === extreme ? instead : 'Добавить пользователей';
    return html`<div class="list">${row('add', title, { icon, tint, sub, id: side })}${each(people, (user) => personRow(side, user))}</div>`;
  };

  const content = (): Html => html`
    <h2 class="section" id="privacy-question">${question}</h2>
    <div class="list" role="radiogroup" aria-labelledby="privacy-question">
      ${AUDIENCES.map((audience) =>
        choiceRow(audience, AUDIENCE_NAMES[audience], audience === audienceOf(privacyNow(), rule), {
          sub: audience === 'contacts' && 'Люди из ваших контактов и друзья',
        }),
      )}
    </div>
    ${hint && html`<p class="note">${hint}</p>`}
    <h2 class="section">Исключения</h2>
    ${sideList('allow')}${sideList('deny')}
    <p class="note">Исключения сильнее основного правила: «Никогда» запрещает даже друзьям, «Всегда» разрешает, даже если выбрано «Никто».</p>`;

  // The service and `state.me` know the exceptions as ids, so lists of people are reduced to these
  // before they are sent or compared.
  const idsOf = ({ allow, deny }: Lists) => ({ allow: allow.map(({ id }) => id), deny: deny.map(({ id }) => id) });

  /**
   * Sends a change of the exceptions. Changes run one after another, and the old lists go along for the service to
   * merge. If it refuses, they stay as they were.
   */
  const change = (edit: (lists: Lists) => Lists): Promise<void> =>
    inTurn(`exceptions ${rule}`, async () => {
      // Read inside the turn, not when the button is tapped, because an earlier change may have
      // replaced the lists meanwhile. If Anna and Boris are removed quickly, the second change
      // starts from lists without Anna.
      const before = lists ?? (await load());
      const changed = edit(before);
      await changeMe({ privacy: { exc: { [rule]: { ...idsOf(changed), seen: idsOf(before) } } } });
      // Reached only after the service has accepted the change, so a refusal leaves the lists and
      // the page untouched.
      lists = changed;
      draw();
    });

  const add = async (button: HTMLElement, side: Side) => {
    // The picker needs the lists to leave out people who are already there. If they can't be
    // loaded, `busy` gives nothing and the picker stays closed.
    const known = lists ?? (await busy(button, load));
    if (!known) return;
    // People on the other side can still be picked; they then change sides.
    const exclude = [state.me?.id ?? 0, ...known[side].map(({ id }) => id)];
    const picked = await pickUsers({ title: SIDES[side].title, button: 'Добавить', exclude });
    if (!picked?.length) return;
    const ids = new Set(picked.map(({ id }) => id));
    // Works with `now` instead of `known`, since the lists may have changed while the picker was
    // open.
    await change((now) => {
      // Nobody may stand on both sides. If user 2 is in `deny` and gets picked for `allow`, the
      // result is 2 in `allow` and an empty `deny`.
      const others = now[other(side)].filter(({ id }) => !ids.has(id));
      return side === 'allow' ? { allow: [...now.allow, ...picked], deny: others } : { allow: others, deny: [...now.deny, ...picked] };
    });
  };

  const { draw, signal } = subPage(
    title,
    content,
    {
      add: (element) => add(element, element.dataset.id as Side),
      remove(element) {
        const { id, value } = element.dataset;
        const side = value as Side;
        void busy(element, () => change((now) => ({ ...now, [side]: now[side].filter((user) => user.id !== Number(id)) })));
      },
    },
    (body) =>
      choices($('[role="radiogroup"]', body)!, (audience) => {
        setPrivacy(rule, audience as Audience, draw).catch(showError);
      }),
  );
  /** Another device may have changed the exceptions. */
  const follow = () =>
    void inTurn(`exceptions ${rule}`, async () => {
      const now = state.me?.privacy?.exc?.[rule] ?? { allow: [], deny: [] };
      // Lists that haven't loaded are left to the first load or to the next change. The user's own
      // change is already in `lists` when this turn comes, so the ids agree and no request is
      // needed.
      if (!lists || isSame(now, idsOf(lists))) return;
      await load();
      // The page may have been closed during the request.
      if (!signal.aborted) draw();
    }).catch(ignore);
  bus.on('me:changed', follow, { signal });
  load().then(
    () => signal.aborted || draw(),
    // After a failure, the exceptions load when the user wants to change them.
    () => {},
  );
}
