/*
 * Edits a server's automatic moderation and keeps the open form in step with other managers'
 * changes. `settings` holds the state as the user has it: taps on switches and role chips go
 * straight into it, while text and selects stay in the form until `wanted` joins the two. `seen`
 * is the state last known from the service, and saving sends the changes between them. When
 * `followChat` delivers new settings, `take` brings them into both, but leaves alone the fields
 * that the user has touched.
 */
import { changesOf, merged } from '#common/merged';
import type { Automod } from '#common/records/server';
import type { Chat, Role } from '#common/types';
import { followChat } from '#components/followchat';
import { roleDot } from '#components/rolechip';
import { api } from '#core/api';
import { tapped } from '#core/chosen';
import { list, number, record, text } from '#core/records';
import { inTurn } from '#core/wishes';
import { onActs } from '#kit/actions';
import { bindForm, field, selectField, type Values, valuesOf } from '#kit/form';
import { $, $$, fill, type Html, h, html } from '#kit/html';
import { page } from '#kit/pages';
import { remote } from '#kit/remote';
import { flip, switchRow } from '#kit/rows';
import { skeletonList } from '#kit/states';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { takeOver, touchedIn } from '#kit/touched';
import { watchForm } from '#kit/unsaved';
import { pageIntro, saveFoot } from '../rights/parts';
import './automod.css';

/** The lists are required: a missing one would be saved as empty. */
const answer = record<Automod>({ words: list(text), link_allow: list(text), exempt_roles: list(number) }, [
  'words',
  'link_allow',
  'exempt_roles',
]);

type Choice = [value: string, label: string];

const MENTIONS: Choice[] = [['0', 'Без ограничения'], ...[2, 3, 5, 8, 10].map((most): Choice => [String(most), `Не больше ${most}`])];

/**
 * Integer keys of an object are listed in ascending order, however they are written, so the
 * penalties run from the shortest to the longest.
 */
const PENALTIES: Choice[] = [
  ['0', 'Только не отправлять сообщение'],
  ...Object.entries({ 1: '1 минута', 5: '5 минут', 10: '10 минут', 60: '1 час', 1440: '1 день', 10080: '1 неделя' }).map(
    ([minutes, label]): Choice => [minutes, `Не отправлять + запрет писать на ${label}`],
  ),
];

/**
 * The keys are also the ids of the switches and the names of the flags in the settings, so all
 * three have to change together.
 */
const FILTERS = {
  links: ['Ссылки', 'Блокировать ссылки на сайты'],
  invites: ['Приглашения', 'Ссылки на другие серверы, группы'],
  caps: ['КАПС', 'Сообщения почти целиком заглавными'],
  spam: ['Спам и флуд', 'Одинаковые сообщения подряд, больше 5 сообщений за 5 секунд'],
} as const;

type Flag = 'enabled' | 'notify' | keyof typeof FILTERS;

/** The lists as text for their fields. */
const listsOf = ({ words, link_allow }: Automod) => ({ words: words.join('\n'), link_allow: link_allow.join(', ') });

const form = (settings: Automod, roles: readonly Role[]): Html => html`
  <div class="page-body"><form class="form">
    ${pageIntro('shield', 'Автомодерация', 'Бот проверяет сообщения до отправки. Владелец, администраторы и роли-исключения не проверяются.')}
    <div class="list">${switchRow('flip', 'Включить автомодерацию', !!settings.enabled, { id: 'enabled' })}</div>
    <h2 class="section">Запрещённые слова</h2>
    <div class="automod-words">
      ${field('words', 'По одному в строке. «слово*» — ловит всё, что содержит «слово»', { value: listsOf(settings).words, lines: true, plain: true })}
    </div>
    <h2 class="section">Фильтры</h2>
    <div class="list">${Object.entries(FILTERS).map(([key, [label, sub]]) => switchRow('flip', label, !!settings[key as Flag], { id: key, sub }))}</div>
    <div class="automod-sites" ${!settings.links && html`hidden`}>
      ${field('link_allow', 'Разрешённые сайты (через запятую)', { value: listsOf(settings).link_allow, plain: true, hint: 'Например: example.com, example.org' })}
    </div>
    ${selectField('mentions', 'Упоминаний (@) в одном сообщении', MENTIONS, String(settings.mentions))}
    <h2 class="section">Что делать с нарушителем</h2>
    ${selectField('timeout', 'Действие', PENALTIES, String(settings.timeout))}
    <div class="list">${switchRow('flip', 'Сообщать модераторам', !!settings.notify, { id: 'notify', sub: 'Уведомление и запись в журнал действий' })}</div>
    ${
      roles.length > 0 &&
      html`
        <h2 class="section">Роли-исключения</h2>
        <div class="chips">${roles.map((role) => {
          const on = settings.exempt_roles.includes(role.id);
          return html`<button type="button" class="chip ${on && 'active'}" data-act="exempt" data-id="${role.id}" aria-pressed="${on}">${roleDot(role)}<span class="name">${role.name}</span></button>`;
        })}</div>`
    }
  </form></div>
  ${saveFoot}`;

/**
 * The lists stay text, as the fields hold them, but the selects give strings and need to become
 * numbers again. Flags and roles come from `settings`, where taps have put them.
 */
const wanted = (settings: Automod, { words, link_allow, mentions, timeout }: Values) => ({
  ...settings,
  words,
  link_allow,
  mentions: Number(mentions),
  timeout: Number(timeout),
});

/**
 * The class is more than looks: the `exempt` action reads it to tell which way a tap goes.
 */
function press(chip: HTMLElement, on: boolean): void {
  chip.classList.toggle('active', on);
  chip.ariaPressed = String(on);
}

/** The settings of automatic moderation: forbidden words, links and more, and what happens to the author. */
export function openAutomod({ id }: Pick<Chat, 'id'>, roles: readonly Role[] = []): void {
  const path = `/api/servers/${id}/automod`;
  const body = h(html`<div class="automod"></div>`);
  // `signal` is declared further down, so this must not be called before the page exists.
  const load = () => api.get(path, { as: answer, signal });
  const unsaved = watchForm();
  const { signal } = page({ title: 'Автомодерация', chat: id, body, mayLeave: unsaved.mayLeave });

  const answerTaps = (settings: Automod) => {
    const el = $<HTMLFormElement>('form', body)!;
    // Lists are sent together with their old text, so that the service can merge the words that two managers have added.
    let seen = wanted(settings, valuesOf(el));
    unsaved.begin(el);
    const take = (now: Automod) => {
      const isTouched = touchedIn(el);
      const shown = { ...now, ...listsOf(now) };
      const left = Object.entries(shown).filter(([name]) => !isTouched(name));
      // Roles are chips and not form fields, so they are combined from three sets: the service's
      // current one, the last one seen and the user's own.
      const exempt_roles = merged(now.exempt_roles, seen.exempt_roles, settings.exempt_roles);
      takeOver(el, shown);
      // A touched field keeps its old text here, so that a later save still compares the user's
      // text with what they started from.
      seen = { ...seen, ...Object.fromEntries(left), exempt_roles: now.exempt_roles };
      // The merged roles have to come last, since `left` can also carry the service's own set and
      // would overwrite them.
      Object.assign(settings, Object.fromEntries(left), { exempt_roles });
      for (const chip of $$('[data-act="exempt"]', el)) press(chip, exempt_roles.includes(Number(chip.dataset.id)));
      $('.automod-sites', el)!.hidden = !settings.links;
    };
    followChat(id, load, take, signal);
    onActs(el, {
      flip(element) {
        const key = element.dataset.id as Flag;
        // Kept as 1 or 0 at once, because `wanted` reads the flags from `settings` and not from
        // the form.
        settings[key] = flip(element) ? 1 : 0;
        if (key === 'links') $('.automod-sites', el)!.hidden = !settings.links;
      },
      exempt(chip) {
        settings.exempt_roles = tapped(settings.exempt_roles, Number(chip.dataset.id));
        press(chip, !chip.matches('.active'));
        haptic(6);
      },
    });
    bindForm(el, {
      button: $('.rights-foot .btn', body),
      async submit(values) {
        // Put together before the request, so that `seen` becomes exactly what was sent, even if a
        // switch is flipped meanwhile.
        const now = wanted(settings, values);
        await unsaved.save(() => inTurn(path, () => api.post(path, changesOf(seen, now))));
        // If the save rejects, this line isn't reached, and the next attempt is compared with the
        // old state again.
        seen = now;
        toast('Автомодерация сохранена');
        haptic(20);
      },
    });
  };
  remote(body, {
    load,
    draw(settings) {
      fill(body, form(settings, roles));
      answerTaps(settings);
    },
    waits: html`<div class="page-body">${skeletonList()}</div>`,
    signal,
  });
}
