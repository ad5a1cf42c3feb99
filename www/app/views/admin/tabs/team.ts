/*
 * Draws the staff list with a form for giving a role, and sends role changes to the server. `read`
 * turns an answer into a `StaffTeam`, `content` makes the markup, and `teamAdmin` keeps the latest
 * team in a local variable that its handlers share. Both actions go through `change`, which posts
 * and then loads the list again, so the page shows what the server holds and not a local guess.
 */
import { own } from '#common/own';
import type { StaffMember, StaffRole, StaffTeam } from '#common/records/admin';
import { api, isUnanswered } from '#core/api';
import { ignore, latest } from '#core/async';
import { all, type Fields, object, PERSON, record, text, word } from '#core/records';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { field, selectField } from '#kit/form';
import { $, each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import type { StaffTab, Tab } from '../tab';

/**
 * A role outside this table gets the grey `#888` through the fallback in `memberRow`.
 */
const COLOURS: Record<StaffRole, string> = { owner: '#ff6a00', admin: '#ff3b30', moderator: '#5856d6', support: '#34c759' };

const members = all(
  record<StaffMember>({ ...(PERSON as Fields<StaffMember>), role: word, role_name: text }, ['id'], { name: '', role_name: '' }),
);
/**
 * Gives undefined when the answer isn't an object. Missing `roles` become an empty object, so
 * `content` and the action sheet can list them without a check.
 */
const read = (value: unknown): StaffTeam | undefined => {
  const team = object<StaffTeam>(value);
  return team && { roles: object<StaffTeam['roles']>(team.roles) ?? {}, staff: members(team.staff)! };
};

const memberRow = ({ role, role_name, ...user }: StaffMember): Html => {
  const who = html`
    ${avatar(user, 42)}<span class="grow"><b class="name">${user.name}</b><small class="name">@${user.username}</small></span>
    <span class="tag" style="--c:${own(COLOURS, role) ?? '#888'}">${role_name}</span>`;
  // The owner can only be changed in the service's console.
  return role === 'owner'
    ? html`<div class="item">${who}</div>`
    : html`<button type="button" class="item" data-act="member" data-id="${user.id}">${who}</button>`;
};

/**
 * The first key of `roles` is preselected, so the server's order decides which role the form
 * offers at first.
 */
const content = ({ roles, staff }: StaffTeam): Html => html`
  <p class="note">Администратор — всё, кроме назначения других администраторов. Модератор — жалобы и блокировки. Поддержка — отвечает пользователям в чате поддержки.</p>
  <div class="card adm-form">
    ${field('username', 'Логин пользователя', { max: 64, plain: true })}
    ${selectField('role', 'Роль', Object.entries(roles) as [string, string][], Object.keys(roles)[0])}
    <button type="button" class="btn primary" data-act="give">${icon('addUser', 20)}Назначить</button>
  </div>
  <h2 class="section">Команда<small>${staff.length}</small></h2>
  <div class="list">${each(staff, memberRow)}</div>`;

/** The staff and their roles. */
async function teamAdmin(box: HTMLElement, { signal, onNews }: Tab): Promise<void> {
  let team: StaffTeam;
  const begin = latest();
  const load = async () => {
    const newest = begin();
    const answer = await api.get('/api/admin/staff', { as: read, signal });
    // Several loads can overlap, for example one from news and one after a change. Only the newest
    // may draw, or a slow old answer would overwrite a fresh team.
    if (signal.aborted || !newest()) return;
    team = answer;
    redraw(box, content(team));
  };
  // The first load comes before the handlers are attached, so `team` has a value whenever `member`
  // reads it. If this load fails, the lines below don't run.
  await load();
  onNews(load);

  const change = (button: HTMLElement, body: object, done: string, then?: () => void) =>
    busy(button, async () => {
      // An error that did get an answer starts a reload in the background, whose own failure is
      // ignored. The error is then thrown again, which skips the success toast and `then`.
      await api.post('/api/admin/staff', body).catch((error) => {
        // Another staff member may have changed the team.
        if (!isUnanswered(error)) load().catch(ignore);
        throw error;
      });
      toast(done);
      // Runs only after a successful post, so a refused login stays in the field for correction.
      then?.();
      await load();
    });
  onActs(
    box,
    {
      async give(button) {
        const [username, role] = ['username', 'role'].map((name) => $<HTMLInputElement>(`[name="${name}"]`, box)!);
        await change(button, { username: username.value.trim(), role: role.value }, 'Роль назначена', () => {
          username.value = '';
        });
      },
      async member(button) {
        // `data-id` is a string and the ids are numbers, hence the conversion.
        const member = team.staff.find(({ id }) => id === Number(button.dataset.id));
        if (!member || member.role === 'owner') return;
        const chosen = await actionSheet<string>(
          [
            ...Object.entries(team.roles).map(([value, label]) => ({ label, icon: 'shield' as const, value })),
            { label: 'Убрать из команды', icon: 'userX', value: 'none', danger: true },
          ],
          member.name,
        );
        // A dismissed sheet sends nothing. The sheet's value `none` becomes `role: null`, which
        // asks the server to remove the member, while `support` is sent as it is.
        if (chosen && !signal.aborted) await change(button, { user_id: member.id, role: chosen === 'none' ? null : chosen }, 'Сохранено');
      },
    },
    { signal },
  );
}

export default {
  key: 'team',
  title: 'Команда',
  icon: 'shieldAccount',
  sub: 'Роли администраторов, модераторов и поддержки',
  place: ['Главное', 3],
  duty: 'service',
  news: 'team',
  draw: teamAdmin,
} satisfies StaffTab;
