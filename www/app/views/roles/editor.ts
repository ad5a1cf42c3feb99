/*
 * Opens the sheet in which a role is created, changed or deleted. The form itself holds the state:
 * `isOn` reads the switches and rights, `tone` reads the colour, and both the preview and the save
 * start from them. While an existing role is open, `followChat` gets its latest record through
 * `load` and hands it to `takeOver`. A new role is posted whole, an existing one is patched with
 * what `touched` returns, and after either, or a deletion, `done` closes the sheet and tells the
 * caller.
 */
import { kindName } from '#common/chats/kindname';
import { quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { RoleCatalogue, RoleRecord } from '#common/records/roles';
import type { Chat } from '#common/types';
import { followChat } from '#components/followchat';
import { type RightGroup, rightLists, searchRights } from '#components/rightlists';
import { roleChip } from '#components/rolechip';
import { api } from '#core/api';
import { resender } from '#core/net/resend';
import { inTurn } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { choices } from '#kit/choices';
import { confirmDlg } from '#kit/dialog';
import { bindForm, field } from '#kit/form';
import { $, $$, colour, fill, html } from '#kit/html';
import { checkRow, flip, row, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { takeOver, touched } from '#kit/touched';
import { formSheet } from '#kit/unsaved';
import { fetchRoles, rightMap } from './catalogue';
import './roles.css';

/**
 * Paired by position with `COLOUR_NAMES`, which gives each button its label, so both lists must
 * keep the same length and order.
 */
const COLOURS = ['#ff8a1f', '#ff453a', '#ff2d92', '#bf5af2', '#5e5ce6', '#3d9bff', '#32ade6', '#30d158', '#a2845e', '#8e8e93'];
const COLOUR_NAMES = ['Оранжевый', 'Красный', 'Розовый', 'Фиолетовый', 'Синий', 'Голубой', 'Бирюзовый', 'Зелёный', 'Коричневый', 'Серый'];

/** The rights by group. Those without a group come last. */
function groupsOf({ role_perms, role_groups }: RoleCatalogue): RightGroup[] {
  const keys = Object.keys(role_perms);
  // Without groups from the service, all rights go under one heading.
  if (!role_groups) return [['Разрешения', keys]];
  const grouped = new Set(role_groups.flatMap(([, list]) => list));
  // A key that a group lists but `role_perms` lacks is dropped, as it would have no label. With
  // the rights `administrator` and `pin_messages` and one group of `administrator` and `unknown`,
  // the group keeps `administrator` and the last one gets `pin_messages`.
  return [
    ...role_groups.map(([title, list]): RightGroup => [title, list.filter((key) => key in role_perms)]),
    ['Другое', keys.filter((key) => !grouped.has(key))],
  ];
}

/** Creates a role, or edits or deletes one. */
export function roleEditor(chat: Chat, catalogue: RoleCatalogue, role: RoleRecord | null, onDone: () => void): void {
  const { role_perms, hints = {}, roles } = catalogue;
  // Only an explicit false locks the form, so a new role, which has no record, stays open to
  // changes.
  const locked = role?.editable === false;
  // A new role, or one without a colour, takes the next colour in the list by the number of roles:
  // with 12 roles, 12 % 10 = 2 gives the third.
  const color = role?.color ?? COLOURS[roles.length % COLOURS.length];
  const { el, close, signal } = formSheet({
    title: role ? 'Роль' : 'Новая роль',
    full: true,
    body: html`
      <form class="form role-form">
        <div class="role-view"></div>
        ${locked && html`<p class="note">Эта роль выше вашей или равна ей — изменить её нельзя.</p>`}
        <div class="role-names">
          ${field('name', 'Название роли', { value: role?.name, max: LENGTHS.role })}
          ${field('icon', 'Значок', { value: role?.icon, max: LENGTHS.emoji })}
        </div>
        <div class="role-tones" role="radiogroup" aria-label="Цвет" data-name="color">
          ${COLOURS.map((value, i) => html`<button type="button" role="radio" data-value="${value}" aria-checked="${value === color}" aria-label="${COLOUR_NAMES[i]}" style="--c:${value}"></button>`)}
        </div>
        <div class="list">
          ${switchRow('flip', 'Показывать отдельно', !!role?.hoist, { id: 'hoist', sub: 'Участники с этой ролью — отдельной группой в списке' })}
          ${switchRow('flip', 'Можно упоминать через @', role?.mentionable !== false, { id: 'mentionable' })}
        </div>
        ${rightLists(groupsOf(catalogue), {
          search: catalogue.server,
          own: locked ? undefined : catalogue.own,
          row: (key, disabled) => checkRow('flip', role_perms[key], !!role?.perms[key], { id: key, sub: hints[key], disabled }),
        })}
        <p class="note">Роль действует только в ${quoted(chat.title)}. Разрешения добавляются к общим разрешениям ${kindName(chat).of} — например, участник с ролью сможет писать, даже если остальным писать запрещено.</p>
        ${role && html`<div class="list">${row('remove', 'Удалить роль', { icon: 'trash', danger: true })}</div>`}
      </form>`,
    foot: html`<button type="button" class="btn primary wide">${role ? 'Сохранить' : 'Создать роль'}</button>`,
  });
  const form = $<HTMLFormElement>('form', el)!;
  // Rights share the `data-id` space with `hoist` and `mentionable`, so no right may have one of
  // those two keys. A row that isn't in the form counts as off.
  const isOn = (id: string): boolean => $(`[data-id="${id}"]`, form)?.ariaChecked === 'true';
  // `preview` is defined further down, so this callback must not run before the function has got
  // there.
  const tones = choices($('.role-tones', form)!, () => preview());
  /** The role's colour may not be among the choices. */
  const tone = () => tones.value ?? color;
  const preview = () => {
    const [name, icon] = ['name', 'icon'].map((field) => (form.elements.namedItem(field) as HTMLInputElement).value.trim());
    const view = $('.role-view', form)!;
    view.style.setProperty('--c', colour(tone()));
    fill(view, roleChip({ name: name || 'Новая роль', icon, color: tone() })!);
  };
  preview();
  form.addEventListener('input', preview);
  searchRights(form);
  // The keys of the result match the names and `data-id` values in the form, which is why the
  // rights are spread beside the name and colour. A role that has since been deleted gives an
  // empty object.
  const load = async () => {
    const now = (await fetchRoles(chat, signal)).roles.find(({ id }) => id === role?.id);
    return now ? { ...now.perms, name: now.name, icon: now.icon, color: now.color, hoist: now.hoist, mentionable: now.mentionable } : {};
  };
  if (role) followChat(chat.id, load, (now) => takeOver(form, now), signal);

  const path = `/api/chats/${chat.id}/roles`;
  // Made once per sheet, outside `submit`, so that a second press after a lost answer can repeat
  // the key of the first.
  const resend = resender();
  // Closes the sheet before calling `onDone`, because the caller may open another one there, as
  // `pickRole` does.
  const done = (words: string) => {
    close();
    toast(words);
    onDone();
  };
  onActs(form, {
    flip: (element) => void flip(element),
    remove: (button) =>
      void busy(button, async () => {
        const text = `У всех, кому она выдана, роль ${quoted(role!.name)} пропадёт.`;
        if (!(await confirmDlg('Удалить роль?', text, 'Удалить', true))) return;
        // The same turn name as in `submit`, so a deletion waits for a save of this role that is
        // still under way.
        await inTurn(`role ${role!.id}`, () => api.del(`${path}/${role!.id}`));
        done('Роль удалена');
      }),
  });
  // The button is in the foot of the sheet, outside the form, so it is looked up from `el`.
  const button = $<HTMLButtonElement>('.sheet-foot .btn', el)!;
  bindForm(form, {
    button,
    check: ({ name }) => ({ name: !name && 'Введите название' }),
    async submit({ name, icon }) {
      // Every known right gets a 1 or a 0, including those that are off.
      const perms = rightMap(Object.keys(role_perms), isOn);
      const look = { name, icon, color: tone(), hoist: isOn('hoist'), mentionable: isOn('mentionable') };
      const body = { ...look, perms };
      // The rights go through `touched` separately, since they are one level deeper in the request
      // than the name and colour.
      const changes = { ...touched(form, look), perms: touched(form, perms) };
      if (role) await inTurn(`role ${role.id}`, () => api.patch(`${path}/${role.id}`, changes));
      else await resend(body, (key) => api.post(path, { ...body, key }));
      // Reached only if the request succeeded. A failure leaves the sheet open with what the user
      // has entered.
      done(role ? 'Роль сохранена' : 'Роль создана');
    },
  });
  // A role that the user can't edit can still be read and searched.
  if (locked) for (const control of [button, ...$$<HTMLInputElement>('button, input:not([type="search"])', form)]) control.disabled = true;
}
